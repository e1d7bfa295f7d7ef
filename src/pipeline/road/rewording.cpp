/*
 * Changes the text of a message by what is said after it was read back. Reworded and Extended both
 * start from ReadBack and strip phrases such as "nein" or "bitte" first. Reworded then tries one
 * kind of correction after another and takes the first that fits, while Extended appends a
 * sentence. They return nothing when the place to change is missing or ambiguous, so the text is
 * not changed by guesswork. SubjectIn, NamesTime and FindsFault read the utterance without
 * changing the message.
 */
#include "pipeline/road/rewording.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/number_words.h"
#include "base/text.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/reported.h"

namespace kesp::pipeline {
namespace {

using words::Span;
using words::Token;

// What was read back, without the emoji at its end.
std::string ReadBack(const Command& message) {
  const core::Params& params = message.action.params;
  if (params.Flag("composed")) return message.Said("text");  // by a model, which writes it anew
  if (std::string dictated = params.Text("dictated"); !dictated.empty()) return dictated;
  std::string text = params.Text("text");
  const std::optional<std::string> emoji = message.language.speech->Emoji(message.Said("emoji"));
  // The emoji is cut by its size in bytes, and only where the text really ends with it. The blank
  // before it goes with the Trim below.
  if (emoji && text.ends_with(*emoji)) text.resize(text.size() - emoji->size());
  return std::string(text::Trim(text));
}

bool IsNumber(std::string_view word) {
  // Any digit is enough, so "9:30" counts as well as "neun".
  return NumberOf(text::Lower(word)) || word.find_first_of("0123456789") != word.npos;
}

// What was said first has a capital letter, which "Um neun" and "Neun" do not keep within a text.
std::string Uncapitalized(std::string_view said) {
  constexpr std::string_view kSmall[] = {"am",    "an",  "auf", "bei", "beim",   "gegen",
                                         "heute", "im",  "in",  "ins", "morgen", "übermorgen",
                                         "um",    "zum", "at",  "on",  "today",  "tomorrow"};
  // Needs a text that begins with a word: front() has nothing to return for an empty one, and the
  // substr below counts from the start of `said`.
  const std::string_view first = text::Words(said).front();
  const std::string small = text::Lower(first);
  // Other words keep their capital, because a German noun such as "Café" needs it.
  return Contains(kSmall, small) || IsNumber(first) ? small + std::string(said.substr(first.size()))
                                                    : std::string(said);
}

// Replaces the bytes from place.start up to place.end. "Neun" for the span 13 to 17 of "Ich komme
// um acht" gives "Ich komme um neun". At the start of the text the replacement stays as it was
// said.
std::string With(std::string_view text, const Span& place, std::string_view instead) {
  return Format("{}{}{}", text.substr(0, place.start), place.start > 0 ? Uncapitalized(instead) : std::string(instead),
                text.substr(place.end));
}

// "Nein, ich komme um neun" begins as the text does.
bool IsWhole(std::string_view text, std::string_view said) {
  // Two equal words at the start and at least three in all: "Ich komme um neun" after "Ich komme
  // um acht" is taken as the whole new text. A shorter one could be a mere part.
  constexpr size_t kSame = 2;  // words
  const std::vector<Token> before = words::Tokens(text);
  const std::vector<Token> anew = words::Tokens(said);
  return anew.size() > kSame && before.size() >= kSame &&
         std::ranges::equal(before.begin(), before.begin() + kSame, anew.begin(), anew.begin() + kSame, {},
                            &Token::word, &Token::word);
}

// "Neun statt acht", "nicht acht, sondern neun", "ändere acht in neun"
std::optional<std::string> Exchanged(std::string_view text, std::string_view said) {
  // The forms differ in which side comes first, hence the named groups. For "Neun statt acht" the
  // second form gives right "Neun" and wrong "acht".
  static const Expression forms[] = {
      Expression(
          R"((?i)^(?:nicht|not)\s+(?P<wrong>[^,]+?)(?:\s*,\s*(?:(?:sondern|but)\s+)?|\s+sondern\s+)(?P<right>.+)$)"),
      Expression(R"((?i)^(?P<right>[^,]+?)(?:\s*,\s*(?:und\s+|and\s+)?(?:nicht|not)|\s*,?\s+(?:an)?statt|\s*,?\s+)"
                 R"(instead\s+of)\s+(?P<wrong>.+)$)"),
      Expression(R"((?i)^(?:ändere?|ersetze?|change|replace)\s+(?P<wrong>.+?)\s+(?:in|zu|durch|to|into|with)\s+)"
                 R"((?P<right>.+)$)"),
  };
  for (const Expression& form : forms) {
    const std::optional<Match> match = form.Find(said);
    if (!match) continue;
    const std::vector<Span> places = words::Places(text, (*match)["wrong"]);
    // With no place there is nothing to exchange, and with two it is open which one is meant.
    // Either way the next form gets its chance.
    if (places.size() == 1) return With(text, places.front(), (*match)["right"]);
  }
  return std::nullopt;
}

// A time phrase as it stands in a text: "morgen um acht" has a day and an hour, in either order.
struct Timed {
  // Both are pieces of the phrase that was passed in and not copies. AnotherTime relies on this to
  // find their place in the text.
  std::string_view day, hour;  // empty for none
};

Timed TimedBy(const Command& message, std::string_view phrase) {
  const auto resolved = [&](std::string_view part) {
    return message.language.times->Resolve(part, message.request().recorded_at, core::TimeKind::kAppointment);
  };
  const auto is_hour = [&](std::string_view part) {
    const core::TimeValue time = resolved(part);
    const auto has_clock = [](std::string_view reading) { return reading.contains(':'); };
    return time.start || std::ranges::any_of(time.alternatives, has_clock);  // "um acht" may be in the evening
  };
  // An hour is ruled out first, since a resolved hour may come with a date too.
  const auto is_day = [&](std::string_view part) { return !is_hour(part) && !resolved(part).date.empty(); };
  // Tries a cut before each word but the first. "morgen um acht" is cut before "um": "morgen"
  // resolves to a day and "um acht" to an hour, so the search ends there.
  for (const std::string_view word : text::Words(phrase)) {
    const std::string_view before = text::Trim(phrase.substr(0, static_cast<size_t>(word.data() - phrase.data())));
    const std::string_view rest = phrase.substr(static_cast<size_t>(word.data() - phrase.data()));
    if (before.empty()) continue;
    if (is_day(before) && is_hour(rest)) return {.day = before, .hour = rest};
    if (is_hour(before) && is_day(rest)) return {.day = rest, .hour = before};
  }
  // No cut gave both parts, so the phrase is a single hour, a single day or, with both empty,
  // neither.
  if (is_hour(phrase)) return {.day = "", .hour = phrase};
  return {.day = is_day(phrase) ? phrase : "", .hour = ""};
}

// "Um neun" and "neun", where the text has one time. Another hour leaves the day as it was.
std::optional<std::string> AnotherTime(const Command& message, std::string_view text, std::string_view said) {
  constexpr core::TimeKind kKind = core::TimeKind::kAppointment;
  const Time& now = message.request().recorded_at;
  const auto found = message.language.times->Extract(text, now, kKind);
  const size_t start = found ? text.find(found->phrase) : text.npos;
  // The checks build on each other: once start is valid, `found` is set and may be read. A second
  // time in the rest makes it unclear which one to change. An empty `said` has to stop here
  // because its first word is read below.
  if (said.empty() || start == text.npos || message.language.times->Extract(found->rest, now, kKind))
    return std::nullopt;
  const std::string_view phrase = text.substr(start, found->phrase.size());
  const Timed before = TimedBy(message, phrase);
  const std::vector<std::string_view> hour = text::Words(before.hour);
  // A bare "neun" borrows the first word of the old hour: "um acht" has two words and does not
  // begin with a number, so the new phrase becomes "um neun".
  const bool is_bare = hour.size() > 1 && IsNumber(text::Words(said).front()) && !IsNumber(hour.front());
  const std::string right = is_bare ? Format("{} {}", hour.front(), Uncapitalized(said)) : std::string(said);
  const Timed after = TimedBy(message, right);
  const bool is_whole = !after.day.empty() && !after.hour.empty();
  // What was said decides how much is replaced: day and hour replace the whole phrase, one of them
  // just its counterpart. In "Ich komme morgen um acht", "neun" gives only an hour, so "um acht"
  // is exchanged and "morgen" stays.
  const std::string_view wrong = is_whole ? phrase : after.hour.empty() ? before.day : before.hour;
  // A new day for a text that has just an hour finds no counterpart. This also keeps the empty
  // views of Timed, which do not point into the text, away from the subtraction below.
  if ((after.day.empty() && after.hour.empty()) || wrong.empty()) return std::nullopt;
  const auto place = static_cast<size_t>(wrong.data() - text.data());
  return With(text, {place, place + wrong.size()}, right);
}

// "Zwanzig", where the text has one number.
std::optional<std::string> AnotherNumber(std::string_view text, std::string_view said) {
  const auto is_number = [](const Token& token) { return IsNumber(token.word); };
  const std::vector<Token> tokens = words::Tokens(text);
  const auto number = std::ranges::find_if(tokens, is_number);
  // The count of exactly one also guarantees that `number` is not the end iterator when it is used
  // below. "Zwanzig" turns "Bring 10 Eier" into "Bring zwanzig Eier", but leaves a text with two
  // numbers alone.
  const bool is_one = text::Words(said).size() == 1 && IsNumber(said) && std::ranges::count_if(tokens, is_number) == 1;
  return is_one ? std::optional(With(text, number->place, said)) : std::nullopt;
}

// "Im Café" for "im Kino": all but the last word stands in the text, once.
std::optional<std::string> AnotherThing(std::string_view text, std::string_view said) {
  constexpr size_t kLongest = 3;  // in words
  const std::vector<Token> anew = words::Tokens(said);
  if (anew.size() < 2 || anew.size() > kLongest) return std::nullopt;
  // The lead ends where the last word but one ends: "Im" for "Im Café".
  const std::string_view lead = said.substr(0, anew[anew.size() - 2].place.end);
  const std::vector<Span> places = words::Places(text, lead);
  if (places.size() != 1) return std::nullopt;
  // The second argument shifts the spans, so that they count from the start of the text and not
  // from the end of the lead.
  const std::vector<Token> behind = words::Tokens(text.substr(places.front().end), places.front().end);
  if (behind.empty()) return std::nullopt;
  // In "Wir treffen uns im Kino" the span runs from "im" to the end of "Kino", and "im Café" takes
  // its place. The lead is replaced too, as it is part of `said`.
  return With(text, {places.front().start, behind.front().place.end}, said);
}

// "Und dass ich Brot mitbringe", "Schreib noch dazu: bis gleich". Empty for none.
std::string_view OneMore(std::string_view said) {
  // In each form the first group is what shall be added. The first form keeps "dass" or "ob" in
  // it, because WithText looks for a leading clause later.
  static const Expression forms[] = {
      Expression(R"((?i)^(?:und|and)\s+(?:auch\s+|also\s+)?((?:dass|daß|ob|that)\s.+)$)"),
      Expression(R"((?i)^(?:(?:und|and)\s+)?(?:schreibe?|sage?)\s+(?:(?:ihr|ihm|ihnen)\s+)?(?:noch|auch)(?:\s+dazu)?)"
                 R"((?:\s*[,:]\s*|\s+)(\S.*)$)"),
      Expression(
          R"((?i)^(?:und|and)\s+(?:schreibe?|sage?|tell|text|write)\s+(?:ihr|ihm|ihnen|her|him|them)(?:\s*[,:]\s*|\s+))"
          R"((\S.*)$)"),
      Expression(
          R"((?i)^(?:(?:und|and)\s+)?(?:füge?\s+(?:noch\s+)?hinzu|(?:also\s+)?add|also\s+say)\s*[,:]?\s+(\S.*)$)"),
  };
  for (const Expression& form : forms) {
    if (const std::optional<Match> match = form.Find(said)) return (*match)[1];
  }
  return "";
}

// With these people take something back, and with the others they only begin.
constexpr std::string_view kInstead =
    "nein|nee|nö|no|nope|quatsch|falsch|stimmt nicht|korrektur|correction|lieber|besser|eher|aber|but|ich "
    "meine?(?:te)?|i mean(?:t)?|make it|make that|"
    "rather";
constexpr std::string_view kBegin =
    "ja|yes|yeah|ok|okay|gut|ach|oh|äh|ähm|doch|erst|halt|eigentlich|warte|sorry|wait|actually|mach|sag|say";

std::string_view WithoutLead(std::string_view said) {
  // Takes off several such words in a row, each of which must be followed by a separator or the
  // end, so "Jahr" does not lose its "ja". "Nein, lieber neun bitte" is left as "neun". A mere
  // "nein" leaves an empty text, with which the callers must cope.
  static const Expression kLeading(Format(R"((?i)^(?:(?:{}|{})(?:[\s,:.]+|$))+)", kInstead, kBegin));
  if (const std::optional<Match> lead = kLeading.Find(said)) said.remove_prefix((*lead)[0].size());
  static const Expression kTrailing(
      R"((?i)(?:[\s,]+(?:bitte|stattdessen|meine?\s+ich|please|instead|draus))*[\s.!]*$)");
  // The pattern also matches nothing at all at the end of the text, so Find has a match for every
  // input and may be dereferenced.
  return said.substr(0, kTrailing.Find(said)->start());
}

}  // namespace

bool IsDictated(const core::Intent& message) {
  constexpr std::string_view kMessages[] = {"mail.compose", "mail.forward", "mail.reply", "message.send"};
  return Contains(kMessages, message.capability);
}

std::optional<std::string> Extended(const Command& message, std::string_view said) {
  const std::string_view more = OneMore(WithoutLead(text::Trim(said)));
  std::string text = ReadBack(message);
  if (more.empty() || text.empty()) return std::nullopt;
  // Works on a copy, so the message itself keeps its text if the addition is given up.
  Command added = message;
  // The addition is treated as a message of its own to the same person, also within a mail, so
  // that "dass ich Brot mitbringe" can be put into direct speech.
  added.intent = WithText({.capability = "message.send", .spans = {{"person", message.Said("person")}}}, more,
                          *message.language.words);
  added.action.params.Set("text", added.Said("text"));
  SpeakDirectly(added);
  // Better no addition than one whose wording is in doubt.
  if (added.intent.Has("wording_unsure")) return std::nullopt;
  // Joins two sentences: "Ich komme um acht" and "bis gleich" become "Ich komme um acht. Bis
  // gleich". A text that already ends a sentence gets no second mark. The check above makes sure
  // that back() has a character.
  if (!words::kSentenceEnds.contains(text.back())) text += '.';
  return Format("{} {}", text, text::Capitalized(added.action.params.Text("text")));
}

// The order matters: a named exchange says most clearly what is wrong, and a time is tried before
// a number, so that "neun" can replace "um acht" as an hour. AnotherThing comes last because it
// goes by the surrounding words alone.
std::optional<std::string> Reworded(const Command& message, std::string_view said) {
  const std::string text = ReadBack(message);
  if (text.empty()) return std::nullopt;
  const std::string_view instead = WithoutLead(text::Trim(said));
  if (IsWhole(text, instead)) return std::string(instead);
  if (auto exchanged = Exchanged(text, instead)) return exchanged;
  if (auto timed = AnotherTime(message, text, instead)) return timed;
  if (auto counted = AnotherNumber(text, instead)) return counted;
  return AnotherThing(text, instead);
}

bool NamesTime(const Command& message, std::string_view said) {
  constexpr size_t kLongest = 6;  // in words
  const auto has_time = [&](std::string_view text) {
    return message.language.times->Extract(text, message.request().recorded_at, core::TimeKind::kAppointment)
        .has_value();
  };
  // Both sides need a time, or there would be nothing to correct. The limit of six words keeps
  // longer utterances out that merely mention one.
  return text::Words(said).size() <= kLongest && has_time(said) && has_time(ReadBack(message));
}

std::string SubjectIn(std::string_view said) {
  // "Ändere den Betreff in Urlaub", "Betreff: Urlaub" and "Der Betreff soll Urlaub sein" all give
  // "Urlaub". The lazy group leaves a closing "sein" and the marks at the end outside the subject.
  static const Expression kSubject(
      R"((?i)^\s*(?:(?:nein|no|bitte|please|ändere?|setze?|mach|change|set|make|den|der|the)[\s,]+)*(?:betreff|subject)\s*)"
      R"((?::|(?:in|zu|auf|ist|soll|lautet|to|is|should\s+be)\s)\s*(?P<subject>.+?)(?:\s+(?:sein|heißen|lauten))?[\s.!]*$)");
  const std::optional<Match> match = kSubject.Find(said);
  return match ? std::string((*match)["subject"]) : "";
}

bool FindsFault(std::string_view said, bool is_question) {
  // Words of kBegin may come first but prove nothing: "Ok, lieber morgen" finds fault, "Ja, gut"
  // does not.
  static const Expression kWrong(
      Format(R"((?i)^\s*(?:(?:{})[\s,:.]+)*(?:{})(?:[\s,:.]|$)|(?:^|\s)(?:statt|sondern|stattdessen|instead)(?:\s|$))",
             kBegin, kInstead));
  static const Expression kChange(R"((?i)(?:^|\s)(?:ändern?|ändere|vertan|change|mistake)(?:[\s.?!]|$))");
  // A question may begin with "aber" without objecting to anything, so kWrong counts for
  // statements alone. "Kannst du das ändern?" asks for a change and counts as well.
  return kChange.In(said) || (!is_question && kWrong.In(said));
}

core::Intent WithText(core::Intent message, std::string_view text, const words::Lexicon& words) {
  // These and the doubt about the wording belong to the old text and would be applied to the new
  // one if they stayed.
  for (const char* const slot : {"clause", "reported"}) message.spans.erase(slot);
  std::erase(message.features, "wording_unsure");
  message.spans["text"] = text;
  if (message.capability != "message.send") return message;
  // For "dass ich Brot mitbringe" the introducing word goes into "clause" and the rest replaces
  // the text set above. Without such a clause the text stays as it was given.
  if (const std::optional<words::ReportedClause> clause = words::LeadingClause(text, words)) {
    message.spans["clause"] = clause->word;
    message.spans["text"] = clause->content;
  }
  return message;
}

}  // namespace kesp::pipeline
