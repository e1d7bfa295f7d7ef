// What the fast path is told of a language: words, patterns and a few checks. All of it is data that lives as long as
// the program; the functions it names may be called from many requests at once.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/ports/time_resolver.h"
#include "fastpath/token.h"

namespace kesp::fastpath {

struct Refusal;
struct Taken;

// Words in the form of Token::norm. In a list of phrases an entry is several words with single blanks between them.
using Words = std::vector<std::string_view>;

// How text becomes tokens.
struct Spelling {
  std::vector<std::pair<std::string_view, std::string_view>> words;   // other spellings of a word: "fuer" is "für"
  bool straight_apostrophes = false;                                  // "i’m" is "i'm"
  std::vector<std::pair<std::string_view, std::string_view>> merges;  // phrases that count as one word, tried in order
  Words abbreviations;                                                // a full stop behind them ends no sentence
  std::vector<std::pair<std::string_view, std::string_view>> punctuation;  // spoken: "doppelpunkt" is ":"
};

// The words by which an utterance is judged, once a template has matched its wording.
struct Lexicon {
  Words corrections;         // of oneself: "nee"
  Words correction_phrases;  // "ich meine"
  Words hedges;              // "vielleicht"
  Words hedge_phrases;
  Words negations;
  Words courtesies;         // may stand before a negation: "bitte"
  Words question_words;     // "wann"
  Words question_verbs;     // open a question for yes or no: "hast"
  Words imperatives;        // begin another command: "ruf"
  Words intent_words;       // announce one: "termin"
  Words conjunctions;       // join two commands: "und"
  std::string_view either;  // between two choices: "oder"

  // Who speaks of themselves, and how their verbs end: "ich komme und bringe Brot mit" is no order to bring some.
  std::pair<std::string_view, std::string_view> own_doing;
  std::string_view pause;  // before a number it corrects the one before: "warte"
  Words conditions;        // "wenn"
  Words calculations;      // phrases that ask for a number to be worked out: "wie viel"

  Words delete_verbs;  // never carried out on the fast path
  Words cancelled;     // make an appointment one that is off or elsewhere: "absagen", "postponed"
  Words event_words;   // alone they tell of no appointment in particular: "termin"
  Words being;         // tell what becomes of a thing, not what somebody does: "werden"

  Words day_words;    // "montag", "heute"
  Words clock_words;  // "um", "halb"
  Words time_words;   // tell when or how often, and never name a device: "jetzt", "minuten"
  Words numbers;      // as words, from one on without a gap
  Words hour_words;   // behind a number: "uhr"
  Words up_to;        // before the last day of several: "bis"

  Words dangling_ends;                                        // cannot end a title: "am"
  Words verb_ends;                                            // of those, what can end a message: "ich komme mit"
  std::vector<std::pair<std::string_view, Words>> particles;  // of a verb, such as "an" of "ruf"
  Words recurrence;                                           // make a series: "jeden"
  size_t max_words = 0;                                       // of an utterance that is no dictation; 0 for no limit

  Words text_leads;  // open no message, but tell how, when or whether it is sent: "nicht", "wegen"
  Words handling;    // tell what is done with a message, a note or a task that there is: "vorlesen"
  Words fate;        // open what became of it: "war"
  Words finished;    // end what is told of a task that is done: "erledigt"
  Words open_times;  // tell of a time that only a model may understand: "vorher"
  Words no_item;     // beside them stands no item of a list: "Ich will auf die Gästeliste"

  Words title_leading;           // cut from the start of a title: "das"
  Words reminder_leading;        // likewise of a reminder's, and first: "daran"
  std::string_view clause_lead;  // of those the one behind which somebody is told what happens: "dass"
  Words speakers;                // who speaks of himself there: "ich"
  Words no_content;              // alone they are no title and no note: "bitte", "anlegen"

  Words noun_times;    // begin a time phrase that may belong to the noun behind it: "christmas" in "christmas tree"
  Words noun_days;     // name a day, but in no time phrase: "morgige", "tomorrow's", "rosenmontag"
  Words time_leads;    // phrases that go with the time behind them: "für" in "für morgen", "und zwar"
  Words time_fillers;  // say nothing beside a time phrase: "noch"
  std::string_view hour_lead;  // makes a time of a mere hour: "um"

  Words polite_prefixes;   // phrases that trimming drops from the start of an utterance
  Words trailing_fillers;  // and from its end
  Words greetings;         // likewise from the start, though nobody asks for anything with them
};

// A set of words that slot checks ask for with Word::Is.
struct WordSet {
  Traits trait = 0;
  Words words;
};

// What the text of a slot is, for the guards and for the spans.
enum class Content {
  kNone,  // names, lists, times and the like
  kTitle,
  kMessage,  // what somebody is told; keeps its final "!", "." and "?"
  kFree,     // a dictation
};

// What a slot may hold. A slot, and a capture as far as its content goes, is of the kind that bears its name.
struct SlotKind {
  std::string_view name;
  size_t min = 1;  // tokens
  size_t max = 0;  // 0 for all that are left
  bool punctuation = false;
  Content content = Content::kNone;
  bool commands = false;  // is no content, yet "and" in it may begin a second command

  // Accepts a run, which is never empty; null accepts all. Without a `max` it takes the same time for every length.
  bool (*check)(Tokens run) = nullptr;
};

// Kinds of templates in the order in which they are tried.
enum class Group {
  kSystem,  // "stop" and the like, which no guard holds back
  kQuery,
  kCommand,  // own capture keywords stand before the language's own
};

// What the capture "time" of a template must be, time fillers aside. Without a time extractor it may be anything.
enum class TimeCapture {
  kAnything,
  kTime,
  kTimeOrHour,     // "10" is enough
  kTimeOrNothing,  // nothing but fillers is no time: "was habe ich noch vor"
};

// One way to say something. The first template that matches decides, whatever the guards then say.
struct Template {
  std::string id;
  std::string capability;
  Group group = Group::kCommand;
  std::vector<std::string> patterns;  // tried in order (pattern.h)
  std::vector<std::string> features = {};

  bool needs_context = false;  // only while a dialogue is open; of system templates alone
  bool verbatim = false;
  bool capture = false;  // a dictation, which may be long and run over several sentences

  std::string_view time_slot = {};  // this capture holds a title and perhaps a time phrase
  core::TimeKind time_kind = core::TimeKind::kDeadline;
  bool time_decides = false;  // without a time phrase it is a to-do
  bool no_time = false;       // the slot is all title

  TimeCapture time_capture = TimeCapture::kAnything;

  // May refuse what the guards let pass (objections.h has those that languages share).
  std::optional<Refusal> (*objection)(const Taken& taken) = nullptr;
};

// How own capture keywords are spoken. "<capkw>" in a pattern stands for the keywords of a kind.
struct CaptureForms {
  std::vector<std::string> content;  // free text follows
  std::vector<std::string> person;   // a person that it is for, and a title
  std::vector<std::string> due;      // a day, and a title
  std::vector<std::string> title;

  Words probes;        // ends of a sentence that begins with a keyword and must mean nothing yet, each with its blank
  Words common_words;  // cannot begin a keyword
};

struct Language {
  std::string_view code;
  Spelling spelling;
  Lexicon lexicon;
  std::vector<WordSet> word_sets;
  std::vector<std::pair<std::string_view, std::string>> rules;  // alternatives by the name that patterns give them
  std::vector<SlotKind> slot_kinds;
  std::vector<Template> templates;
  CaptureForms capture_forms;

  // Whether the utterance tells what was wrong with the last answer.
  bool (*feedback)(std::string_view text) = nullptr;
};

// The entries of all lists, in this order.
template <class T, class... More>
std::vector<T> Joined(std::vector<T> first, const More&... more) {
  (first.insert(first.end(), more.begin(), more.end()), ...);
  return first;
}

// "a|b", as patterns have it.
std::string Alternatives(std::span<const std::string_view> words);

// Null when the language has no such kind.
const SlotKind* FindKind(const Language& language, std::string_view name);

}  // namespace kesp::fastpath
