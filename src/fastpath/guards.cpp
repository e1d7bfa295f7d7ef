/*
 * Looks for signs that a matched utterance means something else, and answers with a refusal, made
 * of a guard's id and a reason, or with nothing. Guards::Meaning first builds a Reading, which
 * tells for each token what content it belongs to, then runs the checks in a fixed order and
 * returns the first refusal. For capture templates FindDictation finds the dictated end of the
 * utterance, Head cuts the match back to its first sentence, which Meaning can then judge, and
 * Later reads how the further sentences begin. Tokens are told apart by address throughout, so
 * these views must all point into the same token storage.
 */
#include "fastpath/guards.h"

#include <algorithm>
#include <functional>

#include "base/contains.h"
#include "base/text.h"
#include "fastpath/time_words.h"

namespace kesp::fastpath {
namespace {

// The checks write their ids as literals, so an id changed here has to be changed there, too.
// GuardCatalogue promises the order.
constexpr GuardInfo kCatalogue[] = {
    {"G01", "empty", "empty or single-word utterance that is not a system intent"},
    {"G02", "self-correction",
     "correction words of the language (nee, ich meine / no wait, scratch that …) outside free content"},
    {"G03", "multiple intents", "'und'/','/'dann' followed by an imperative verb or an intent keyword"},
    {"G04", "question", "question word, verb-first question or '?' outside a message body for a non-query intent"},
    {"G05", "verb bracket", "separable-verb particle at the end swallowed by content ('sag … ab')"},
    {"G06", "hedge", "uncertainty words (vielleicht, eventuell, könnte …) outside free content"},
    {"G07", "negation", "negation in the command part ('leg keinen Termin an')"},
    {"G08", "multiple times", "two day anchors or two clock times in one title-like span"},
    {"G09", "fragment", "starts with an ellipsis or content ends with a dangling word ('Termin mit dem Kunden am')"},
    {"G10", "too long", "more words than the fast path accepts (lifted for capture commands, C01)"},
    {"G11", "multiple sentences",
     "a sentence terminator before the last word (brain dump; lifted for capture commands, C01)"},
    {"G12", "unresolvable span", "no title left after cutting the time, or a needed extractor is missing"},
    {"G13", "delete", "delete/cancel verbs never run on the fast path"},
    {"G14", "condition", "conditional trigger (wenn, sobald / if, once …) in a command or title"},
    {"G15", "calculation", "a calculation request inside a message body – numbers are computed in code (10 R4)"},
};

// What a token is part of.
struct Role {
  Content content = Content::kNone;
  // Set by captures whose name does not begin with '_'. To Negation, a token without it belongs to
  // the command.
  bool captured = false;
  bool commands = false;  // "and" here may begin a second command, although this is no content
};

// A match as the checks of its meaning look at it.
struct Reading {
  // Both references and the token pointers are borrowed, so a Reading must not outlive the match
  // or the lexicon.
  const Taken& taken;
  const Lexicon& lexicon;
  Tokens tokens;
  std::vector<Role> roles;  // one for each token
  const Token* last;        // the last word; null when there is none
  bool query;

  // The index comes from the token's address: pass an element of `tokens`, not a copy.
  Content ContentOf(const Token& token) const { return roles[static_cast<size_t>(&token - tokens.data())].content; }
};

// Where contents overlap, the capture that starts later tells more of the token.
std::vector<Role> Roles(const Taken& taken) {
  std::vector<Capture> captures = taken.captures;
  // The order by start lets the later capture overwrite the content below. The sort is stable, so
  // of two that start at the same token the one listed later wins.
  std::ranges::stable_sort(captures, {}, [](const Capture& capture) { return capture.run.data(); });
  std::vector<Role> roles(taken.tokens.size());
  for (const auto& [name, kind, run] : captures) {
    for (Role& role : std::span(roles).subspan(static_cast<size_t>(run.data() - taken.tokens.data()), run.size())) {
      role.captured = role.captured || !name.starts_with('_');
      // A capture without a kind still marks its tokens as captured, but says nothing of their
      // content.
      if (kind == nullptr) continue;
      role.commands = role.commands || kind->commands;
      // A slot without content of its own, such as a time inside a title, leaves the outer content
      // in place.
      if (kind->content != Content::kNone) role.content = kind->content;
    }
  }
  return roles;
}

// Collects what the checks share. `query` lifts the question check and lets a question open with a
// word that is also a condition, such as "wann".
Reading Read(const Taken& taken, const Lexicon& lexicon) {
  const std::string_view capability = taken.form.capability;
  return {.taken = taken,
          .lexicon = lexicon,
          .tokens = taken.tokens,
          .roles = Roles(taken),
          .last = taken.tokens.LastWord(),
          .query = capability.starts_with("query.") || capability == "agent.status"};
}

// The first of the next two tokens in one of the lists.
const Token* CommandBehind(Tokens tokens, size_t at, std::initializer_list<List> lists) {
  // Two tokens let one word stand between: in ", neuer Termin" the command is found, in "und Brot
  // Käse ruf" it is not. The bound by size covers a joint at the very end.
  for (size_t i = at + 1; i < std::min(at + 3, tokens.size()); ++i) {
    const Word& word = tokens[i].word;
    if (std::ranges::any_of(lists, [&](List list) { return word.In(list); })) return &tokens[i];
  }
  return nullptr;
}

// "Schreib Anna: ich hole dich ab"
bool IsDictated(const Reading& reading) {
  const Capture* text = reading.taken.Find("text");
  // Looks at the token before the capture, so a message template must have something in front of
  // {text}. The capability is tested first for that reason.
  return text != nullptr && reading.taken.form.capability == "message.send" && text->run.data()[-1].IsColon();
}

// Whether the token is the answer that opens a dictated message, or the comma behind it: "Schreib Anna: ja, mach ich"
bool IsAnswer(const Reading& reading, const Token& token) {
  // The distance is below 2 for the text's first two tokens, but negative for those in front of
  // it, which the second comparison shuts out. IsDictated has already made sure that the capture
  // exists.
  return IsDictated(reading) && &token - reading.taken.Find("text")->run.data() < 2 &&
         &token >= reading.taken.Find("text")->run.data();
}

// "Schreib Anna, ich komme und bringe Brot mit"
bool IsOwnDoing(const Reading& reading, const Token& joint, const Token& verb) {
  const auto& [speaker, ending] = reading.lexicon.own_doing;
  const Capture* text = reading.taken.Find("text");
  // With the pair "ich" and "e", the text begins with "ich" and "bringe" stands right behind
  // "und", so the speaker goes on telling what they do. A word between the two, or an empty
  // speaker in the lexicon, rules this out.
  return text != nullptr && !speaker.empty() && reading.ContentOf(joint) == Content::kMessage &&
         text->run.front().norm == speaker && &verb == &joint + 1 && verb.norm.ends_with(ending);
}

// Goes through the tokens in order, so the first doubtful one decides between G02 and G06. Free
// content may hold such words, and "Schreib Anna: nee, ..." is an answer rather than a correction.
std::optional<Refusal> DoubtfulWord(const Reading& reading) {
  for (const Token& token : reading.tokens) {
    if (reading.ContentOf(token) == Content::kFree || IsAnswer(reading, token)) continue;
    if (token.word.In(List::kCorrections)) return Refusal{"G02", "self-correction word " + Quote(token.raw)};
    if (token.word.In(List::kHedges)) return Refusal{"G06", "uncertainty word " + Quote(token.raw)};
  }
  return std::nullopt;
}

// Refuses a negation that may turn the command itself around; within a message or free content it
// passes. In a title its place decides: "Aufgabe nicht rauchen" is refused because nothing of the
// title stands before "nicht", while "Aufgabe Milch nicht vergessen" passes.
std::optional<Refusal> Negation(const Reading& reading) {
  Content before = Content::kNone;
  for (size_t i = 0; i < reading.tokens.size(); ++i) {
    const Token& token = reading.tokens[i];
    const auto& [content, captured, commands] = reading.roles[i];
    if (token.word.In(List::kNegations)) {
      if (!captured) return Refusal{"G07", "negation in the command " + Quote(token.raw)};
      if (content == Content::kTitle && before != Content::kTitle) {
        return Refusal{"G07", "negation opens the title " + Quote(token.raw)};
      }
      // "Sag den Termin mit Anna nicht ab", "hak den Müll nicht ab"
      const bool before_command = i + 1 < reading.tokens.size() && !reading.roles[i + 1].captured;
      if (content == Content::kNone || (content == Content::kTitle && before_command)) {
        return Refusal{"G07", "negation of the command " + Quote(token.raw)};
      }
    }
    // Skipping "bitte" keeps `before` as it was, so that "Aufgabe bitte nicht rauchen" still
    // counts as a title that opens with a negation.
    if (!token.word.In(List::kCourtesies)) before = content;  // "Erinner mich bitte nicht an den Müll"
  }
  return std::nullopt;
}

// Looks behind each conjunction or comma for the start of another command. Tokens outside any
// content are skipped unless their slot allows for commands.
std::optional<Refusal> SecondCommand(const Reading& reading) {
  for (size_t i = 0; i < reading.tokens.size(); ++i) {
    const Token& token = reading.tokens[i];
    const auto& [content, captured, commands] = reading.roles[i];
    if (content == Content::kNone && !commands) continue;
    if ((!token.word.In(List::kConjunctions) && token.norm != ",") || IsAnswer(reading, token)) continue;
    // Imperatives are common in notes, so there only intent words count: "Notiz Milch und ruf an"
    // passes, "Notiz Milch und Termin" does not.
    const Token* command = content == Content::kFree
                               ? CommandBehind(reading.tokens, i, {List::kIntentWords})
                               : CommandBehind(reading.tokens, i, {List::kIntentWords, List::kImperatives});
    if (command == nullptr || IsOwnDoing(reading, token, *command)) continue;
    return Refusal{"G03", "second intent after " + Quote(token.raw) + ": " + Quote(command->raw)};
  }
  return std::nullopt;
}

std::optional<Refusal> Question(const Reading& reading) {
  if (reading.query) return std::nullopt;
  const Token* question = reading.tokens.LastQuestion();
  // A polite request may end in a question mark, as in "Kannst du Aufgabe Milch?", and so may a
  // message. A mark in free content is refused.
  if (question != nullptr && !reading.taken.utterance.polite && reading.ContentOf(*question) != Content::kMessage) {
    return Refusal{"G04", "question mark outside a message body"};
  }
  const Token& first = reading.tokens.front();
  // The utterance must have at least one token. Its first word is judged even where the question
  // mark was excused.
  if (!first.word.In(List::kQuestionWords) && !first.word.In(List::kQuestionVerbs)) return std::nullopt;
  return Refusal{"G04", "starts like a question " + Quote(first.raw)};
}

std::optional<Refusal> VerbBracket(const Reading& reading) {
  if (IsDictated(reading)) return std::nullopt;
  // Where the template itself took the particle, as "sag {event} ab" does, it lies outside all
  // content and the bracket is closed properly. In "Sag Anna das Treffen ab" the message swallowed
  // it.
  if (reading.last == nullptr || reading.ContentOf(*reading.last) == Content::kNone) return std::nullopt;
  const Token& verb = reading.tokens.front();
  for (const auto& [word, particles] : reading.lexicon.particles) {
    if (word != verb.norm || !Contains(particles, reading.last->norm)) continue;
    return Refusal{"G05", "verb bracket " + Quote(Format("{} … {}", verb.raw, reading.last->raw))};
  }
  return std::nullopt;
}

// Judges the last word, not the last token, so a closing period does not hide it: "Sag Anna ich
// komme am." is refused.
std::optional<Refusal> DanglingEnd(const Reading& reading) {
  if (reading.last == nullptr || !reading.last->word.In(List::kDanglingEnds)) return std::nullopt;
  const Content content = reading.ContentOf(*reading.last);
  if (content == Content::kNone || content == Content::kFree) return std::nullopt;
  // In a message some of these words may end a sentence as part of its verb; the lexicon lists
  // them in verb_ends.
  if (content == Content::kMessage && Contains(reading.lexicon.verb_ends, reading.last->norm)) return std::nullopt;
  return Refusal{"G09", "ends with a dangling word " + Quote(reading.last->raw)};
}

std::optional<Refusal> Condition(const Reading& reading) {
  for (const Token& token : reading.tokens) {
    if (!token.word.In(List::kConditions)) continue;
    // Compares addresses, so that just the opening word of a query is excused. In "Wann ist das
    // wenn es geht" the "wenn" is still refused.
    if (reading.query && &token == &reading.tokens.front() && token.word.In(List::kQuestionWords)) continue;
    const Content content = reading.ContentOf(token);
    // Messages and free content may state conditions, since they are passed on as words.
    if (content != Content::kNone && content != Content::kTitle) continue;
    return Refusal{"G14", "conditional trigger " + Quote(token.raw)};
  }
  return std::nullopt;
}

// "um acht, um halb neun"
size_t CountClocks(Tokens run, const Lexicon& lexicon) {
  size_t clocks = 0;
  for (size_t i = 0; i < run.size(); ++i) {
    if (!run[i].word.In(List::kClockWords)) continue;
    const Token* next = i + 1 < run.size() ? &run[i + 1] : nullptr;
    // Counts a chain of clock words once, at its last one: in "um halb 8" the "um" is skipped and
    // "halb" counts. A clock word that ends the run counts as well.
    const bool goes_on = next != nullptr && next->word.In(List::kClockWords);  // "um halb 8"
    const bool leads_to_place = next != nullptr && run[i].norm == lexicon.hour_lead && !next->IsNumber();
    clocks += !goes_on && !leads_to_place;  // "at the dentist"
  }
  return clocks;
}

// "Schreib Anna, dass ich um acht komme, warte, um neun". What stands behind a colon is dictated word for word.
std::optional<Refusal> SecondThought(const Reading& reading) {
  const Capture* text = reading.taken.Find("text");
  if (text == nullptr || reading.taken.form.capability != "message.send") return std::nullopt;
  if (text->run.data()[-1].IsColon()) return std::nullopt;
  const auto corrects_number = [&](const Token& a, const Token& b) {
    return a.norm == reading.lexicon.pause && b.IsNumber();  // "um acht, warte, neun"
  };
  // The lexicon's pause directly before a number adds one time, however often it occurs. Together
  // with one clock this makes two and is refused; alone it passes.
  const bool corrected = std::ranges::adjacent_find(text->run, corrects_number) != text->run.end();
  if (CountClocks(text->run, reading.lexicon) + corrected < 2) return std::nullopt;
  return Refusal{"G08", "more than one time in a message"};
}

// Refuses two days or two clocks in the slot from which a single time is to be cut, or else in the
// event. One of each is a single time: "Montag um halb 8" counts 1 and 1.
std::optional<Refusal> TwoTimes(const Reading& reading) {
  const Capture* slot = reading.taken.Find(reading.taken.form.time_slot);
  // If the form takes no time, or the time had a slot of its own, further ones belong to the
  // title: "Aufgabe für Freitag: Montag und Dienstag planen".
  if (slot != nullptr && (reading.taken.form.no_time || reading.taken.Find("time") != nullptr)) return std::nullopt;
  if (slot == nullptr) slot = reading.taken.Find("event");
  if (slot == nullptr) return std::nullopt;
  // "Am 1. und 15." is one time, but not before a month.
  const auto is_further = [&](const Token& token) {
    // The distance of 2 keeps both looks back within the slot. In "Am 1. und 15." the 15. follows
    // a conjunction and a day number and is not counted; a capitalized word behind it, such as a
    // month, makes it count.
    const bool follows = &token - slot->run.data() >= 2 && (&token)[-1].word.In(List::kConjunctions);
    const bool ends = &token == &slot->run.back() || !(&token)[1].capitalized;
    return follows && ends && (&token)[-2].IsDayNumber();
  };
  // Nor are "von Montag bis Freitag" and "vom 3. bis zum 10." two times of an appointment, unless it has hours.
  const bool takes_days =
      reading.taken.form.time_kind == core::TimeKind::kAppointment && !HoldsHour(slot->run, reading.lexicon);
  const auto ends_days = [&](const Token& token) {
    const size_t at = static_cast<size_t>(&token - slot->run.data());
    // Looks back over two tokens, fewer at the start of the slot, so that "bis zum 10." is found
    // as well as "bis Freitag".
    return takes_days && std::ranges::any_of(slot->run.Part(at - std::min<size_t>(at, 2), at), [&](const Token& word) {
             return Contains(reading.lexicon.up_to, word.norm);
           });
  };
  const auto days = std::ranges::count_if(slot->run, [&](const Token& token) {
    const bool names_day = token.word.In(List::kDayWords) || (token.IsDayNumber() && !is_further(token));
    return names_day && !ends_days(token);
  });
  if (days <= 1 && CountClocks(slot->run, reading.lexicon) <= 1) return std::nullopt;
  return Refusal{"G08", "more than one time expression"};
}

// The order decides which guard is named when several apply, as Meaning stops at the first
// refusal.
constexpr std::optional<Refusal> (*kChecks[])(const Reading&) = {
    Negation, SecondCommand, Question, VerbBracket, DanglingEnd, Condition, SecondThought,
};

}  // namespace

// Has external linkage through the extern declaration in the header; without that, a const at
// namespace scope would be local to its translation unit.
const GuardInfo kCaptureCommand = {
    "C01", "capture command",
    "utterance starts with the prefix of a capture template (to-do, idea, note): G10/G11 are lifted; meaning guards "
    "read only the prefix and the first content sentence; further sentences are kept verbatim (to-do: span \"body\"); "
    "a later sentence that opens with a conjunction plus a command (G03) or with a self-correction (G02) still "
    "declines"};

std::span<const GuardInfo> GuardCatalogue() { return kCatalogue; }

// Takes the form's own slot if it was captured, else the free content that starts first. The
// result is a view of the match's tokens, and the captured run must not be empty.
std::optional<Dictation> FindDictation(const Taken& taken) {
  if (!taken.form.capture) return std::nullopt;
  const Capture* dictated = taken.Find(taken.form.time_slot);
  if (dictated == nullptr) {
    for (const Capture& capture : taken.captures) {
      if (capture.kind == nullptr || capture.kind->content != Content::kFree) continue;
      if (dictated == nullptr || capture.run.data() < dictated->run.data()) dictated = &capture;
    }
  }
  if (dictated == nullptr) return std::nullopt;
  const Tokens run = dictated->run;
  const bool to_the_end = &run.back() == &taken.tokens.back();
  // A dictation needs a prefix before it and has to reach the last token. In "Milch. Brot notiz"
  // the content stands first, so the utterance is not treated as dictated.
  if (run.data() == taken.tokens.data() || !to_the_end) return std::nullopt;

  const auto end = std::ranges::find(run, true, &Token::ends_sentence);
  // A sentence end counts if a word follows it, so "Liste Milch." has one sentence, with or
  // without stray punctuation behind it. The + 1 below keeps the ending token in the first
  // sentence.
  const bool more = end != run.end() && &*end < run.LastWord();
  const size_t first_sentence = more ? static_cast<size_t>(end - run.begin()) + 1 : run.size();
  return Dictation{.capture = dictated->name, .run = run, .first_sentence = first_sentence, .long_one = more};
}

// Copies no tokens: the result starts at the same address as the match, so positions taken from
// addresses still hold, and it must not outlive those tokens.
Taken Head(const Taken& taken, const Dictation& dictation) {
  const Token* const end = dictation.run.data() + dictation.first_sentence;
  Taken head{.utterance = taken.utterance,
             .form = taken.form,
             .pattern = taken.pattern,
             .tokens = Tokens(taken.tokens.data(), end),
             .captures = {}};
  for (const Capture& capture : taken.captures) {
    const Token* const start = capture.run.data();
    // Captures that start behind the cut are dropped; one that crosses it is shortened to end
    // there.
    if (start < end)
      head.captures.push_back({capture.name, capture.kind, Tokens(start, std::min(end, start + capture.run.size()))});
  }
  return head;
}

// Splits the phrases into word ids once, so that each search compares numbers. The texts remain
// views of the lexicon and are used in the reasons, so the language has to outlive this object.
Guards::Guards(const Language& language, const Vocabulary& vocabulary) : language_(language) {
  const auto phrases = [&](const Words& texts) {
    std::vector<Phrase> phrases;
    for (const std::string_view text : texts) {
      Phrase& phrase = phrases.emplace_back(Phrase{.text = text});
      for (const std::string_view word : text::Words(text)) phrase.words.push_back(vocabulary.Find(word).id);
    }
    return phrases;
  };
  corrections_ = phrases(language.lexicon.correction_phrases);
  hedges_ = phrases(language.lexicon.hedge_phrases);
  calculations_ = phrases(language.lexicon.calculations);
}

// The order of the list decides which phrase is returned, not the place in the utterance. A run
// counts if all its tokens do, so a phrase that reaches into free content is no match for a
// command.
const Guards::Phrase* Guards::Find(const std::vector<Phrase>& phrases, Tokens tokens,
                                   const std::function<bool(const Token&)>& counts) {
  for (const Phrase& phrase : phrases) {
    // Adding on the left avoids a subtraction that would wrap around when the phrase is longer
    // than the utterance.
    for (size_t i = 0; i + phrase.words.size() <= tokens.size(); ++i) {
      const Tokens run = tokens.Part(i, i + phrase.words.size());
      if (phrase.Begins(run) && std::ranges::all_of(run, counts)) return &phrase;
    }
  }
  return nullptr;
}

bool Guards::Phrase::Begins(Tokens tokens) const {
  // The sizes are compared first because first() must not ask for more tokens than there are.
  return words.size() <= tokens.size() && std::ranges::equal(words, tokens.first(words.size()), {}, {},
                                                             [](const Token& token) { return token.word.id; });
}

std::optional<Refusal> Guards::Length(Tokens tokens) const {
  // A maximum of 0 means no limit. Words are counted, not tokens, so commas cost nothing.
  const size_t max = language_.lexicon.max_words;
  if (max > 0 && tokens.CountWords() > max) return Refusal{"G10", "too many words for the fast path"};
  const Token* last = tokens.LastWord();
  // Cuts off what stands behind the last word, so that a closing period, or ".,", does not count
  // as a second sentence.
  if (last == nullptr || !Tokens(tokens.data(), last + 1).HasSentenceEnd()) return std::nullopt;
  return Refusal{"G11", "more than one sentence"};
}

// Single words come before phrases and both before the structural checks; two times are looked for
// last. Corrections and hedges are sought outside free content, calculations just inside messages.
// Unlike the single words, the phrases are not excused at the start of a dictated message.
std::optional<Refusal> Guards::Meaning(const Taken& taken) const {
  const Reading reading = Read(taken, language_.lexicon);
  const auto command = [&](const Token& token) { return reading.ContentOf(token) != Content::kFree; };
  const auto message = [&](const Token& token) { return reading.ContentOf(token) == Content::kMessage; };

  if (auto refusal = DoubtfulWord(reading)) return refusal;
  if (const Phrase* phrase = Find(corrections_, reading.tokens, command)) {
    return Refusal{"G02", "self-correction " + Quote(phrase->text)};
  }
  if (const Phrase* phrase = Find(hedges_, reading.tokens, command)) {
    return Refusal{"G06", "uncertainty " + Quote(phrase->text)};
  }
  for (const auto check : kChecks) {
    if (auto refusal = check(reading)) return refusal;
  }
  if (const Phrase* phrase = Find(calculations_, reading.tokens, message)) {
    return Refusal{"G15", "calculation request " + Quote(phrase->text)};
  }
  return TwoTimes(reading);
}

// Reads just the openings of later sentences, so hedges, negations and questions further on stay
// part of the dictation. Without a second sentence first_sentence equals the run's size and the
// loop does not start.
std::optional<Refusal> Guards::Later(const Dictation& dictation) const {
  const Tokens run = dictation.run;
  for (size_t i = dictation.first_sentence; i < run.size(); ++i) {
    // The index is at least 1, since a first sentence holds at least one token.
    if (!run[i - 1].ends_sentence) continue;
    const Token& first = run[i];
    constexpr std::string_view kCorrected = "dictated sentence opens with a self-correction ";
    if (first.word.In(List::kCorrections)) return Refusal{"G02", Format("{}{}", kCorrected, Quote(first.raw))};
    const auto phrase =
        std::ranges::find_if(corrections_, [&](const Phrase& it) { return it.Begins(run.Part(i, run.size())); });
    if (phrase != corrections_.end()) return Refusal{"G02", Format("{}{}", kCorrected, Quote(phrase->text))};
    if (!first.word.In(List::kConjunctions)) continue;
    // Own keywords count here besides the lists that SecondCommand uses. "Und neuer Termin." is
    // refused, while "Und Brot." goes on to the next sentence.
    const Token* command = CommandBehind(run, i, {List::kIntentWords, List::kImperatives, List::kOwnKeywords});
    if (command == nullptr) continue;
    return Refusal{"G03", "chained command after the dictation " + Quote(Format("{} {}", first.raw, command->raw))};
  }
  return std::nullopt;
}

}  // namespace kesp::fastpath
