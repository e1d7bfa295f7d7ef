/*
 * Reads short spoken answers by their words. Read goes through the tokens phrase by phrase and
 * collects flags, from which ReadAnswer, AsksToWait and AnswersOnly draw their verdicts; the words
 * of the open question count as a yes when they are repeated. The other functions cut out the part
 * of an utterance that matters: what holds after a correction, what a message shall say, or what
 * fills a slot. Corrected, BehindNo and Dictated return views, so the utterance must outlive their
 * results.
 */
#include "pipeline/words/answer.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/words/answer_words.h"

namespace kesp::pipeline::words {
namespace {

// Whether a yes is all that is wanted.
bool WantsYes(const core::Question& question) { return question.slot.empty() || question.choices.size() == 1; }

// "Senden" of "An Mira: „Komm runter“. Senden"; all of a text that ends with a quotation.
std::string_view BehindQuote(std::string_view text) {
  // The furthest end of a quotation mark wins. Places are in bytes and the curly marks take
  // several, hence the size of the mark instead of 1.
  size_t start = 0;
  for (const std::string_view quote : {"“", "”", "\""}) {
    if (const size_t place = text.rfind(quote); place != text.npos) start = std::max(start, place + quote.size());
  }
  return start == text.size() ? text : text.substr(start);
}

// The words that answer a question as a yes does when they repeat it: for "Soll ich Mama anrufen?" these are "anrufen",
// "ruf" and "an", and "Mama"; for "Delete the meeting?" it is "delete". Whoever calls "Mira!" while a message to her is
// read back does not send it.
std::vector<std::string> AskedFor(const core::Question& question, const Phrases& beside) {
  static const Phrases asking(kAsking);
  const size_t mark = question.text.rfind('?');
  if (mark == std::string::npos || !WantsYes(question)) return {};
  const std::string_view text = BehindQuote(std::string_view(question.text).substr(0, mark));
  const std::vector<Span> sentences = Split(text);
  const std::vector<Token> tokens = Tokens(sentences.empty() ? "" : sentences.back().In(text));
  if (tokens.empty()) return {};

  std::vector<std::string> words = {tokens.back().word};
  for (const Token& token : std::span(tokens).subspan(asking.At(tokens)) | std::views::take(2)) {
    words.push_back(token.word);
  }
  // Makes the imperative from the infinitive: "anrufen" loses "en", then "an" is split off, which
  // leaves "ruf" and adds "rufe". The view points into the token, not into the list of words,
  // which may move its strings as it grows.
  if (std::string_view verb = tokens.back().word; verb.ends_with("en")) {
    verb.remove_suffix(2);
    const auto* const particle =
        std::ranges::find_if(kParticles, [verb](std::string_view start) { return verb.starts_with(start); });
    const bool parts = particle != std::end(kParticles);
    words.emplace_back(parts ? *particle : "ab");  // "Schick ab", but "Schließ ab" does not unlock
    if (parts) verb.remove_prefix(particle->size());
    words.emplace_back(verb);
    words.push_back(words.back() + "e");
  }
  // Words such as "die" or "it" would otherwise turn into a yes merely because the question
  // contains them.
  std::erase_if(words, [&](const std::string& word) { return beside.Is(word); });
  return words;
}

// What an answer says when it says nothing else.
struct Said {
  bool yes = false;
  bool no = false;
  bool wait = false;
  bool neither = false;  // "Danke"
  bool not_now = false;  // "Vielleicht", "Später"
  bool more = false;     // something behind all that
};

Said Read(std::span<const Token> rest, const core::Question& question, const Lexicon& lexicon) {
  static const Phrases yes_phrases(kYes), no_phrases(kNo), keep(kKeep), beside_phrases(kBeside), things(kThings),
      drop(kDrop), wait(kWait), neither(kNeither), not_now(kNotNow), go_on(kGoOn), next_one(kNextOne);
  constexpr size_t kLongest = 20;  // in words
  // No other flag is set here, so a long utterance is read as something other than an answer.
  if (rest.size() > kLongest) return {.more = true};
  const bool list = question.intent.capability == "system.next";
  const bool mails = question.action.capability == "query.mail";  // "the next one" is one of them
  const std::vector<std::string> asked_for = AskedFor(question, beside_phrases);
  Said said;
  while (!rest.empty()) {
    const size_t repeated = Contains(asked_for, rest.front().word) ? 1 : 0;
    // "Cancel" is also a no. To "Cancel all 3 alarms?" it is a yes only behind another yes; alone
    // it refuses.
    const bool cancels = said.yes && repeated > 0 && rest.front().word == "cancel";  // "Yes, cancel it"
    // "Lösch es" refuses to send a message, but agrees when deleting was the question. While a
    // list is read out, neither deleting nor keeping is a no.
    const size_t refused = std::max({no_phrases.At(rest), list || repeated > 0 ? 0 : drop.At(rest),
                                     list || !WantsYes(question) ? 0 : keep.At(rest)});
    const size_t said_no = cancels ? 0 : refused;
    const size_t said_yes =
        std::max({yes_phrases.At(rest), repeated, list ? go_on.At(rest) : 0, list && !mails ? next_one.At(rest) : 0});
    const size_t said_wait = wait.At(rest);
    const size_t said_neither = neither.At(rest);
    const size_t said_not_now = not_now.At(rest);
    const size_t beside = std::max({beside_phrases.At(rest), list ? 0 : things.At(rest), lexicon["greeting"].At(rest),
                                    lexicon["noise:filler"].At(rest), lexicon["courtesy"].At(rest)});
    // The longest phrase decides: "Lass es so" matches "lass" as a no with one word and "lass es
    // so" as a yes with three, so it is a yes. Several kinds of the same length all set their
    // flags, except that a no beats a yes.
    const size_t count = std::max({said_no, said_yes, said_wait, said_neither, said_not_now, beside});
    said.more = count == 0;
    // Has to come before the flags are set: at a count of zero every comparison below would hold,
    // and the loop would not move on.
    if (said.more) break;
    said.no = said.no || said_no == count;
    said.yes = said.yes || (said_yes == count && said_no < count);
    said.wait = said.wait || said_wait == count;
    said.neither = said.neither || said_neither == count;
    said.not_now = said.not_now || said_not_now == count;
    rest = rest.subspan(count);
  }
  return said;
}

// "Freitag, ähm, um drei" is "Freitag um drei". English "um" is a sound, too, and German "um" is none.
std::string WithoutHesitation(std::string_view utterance, const Lexicon& lexicon) {
  std::string spoken;
  const auto add = [&](std::string_view part) {
    // Takes away the commas that stood around the sound, so that the parts join with one space.
    part = text::Trim(part, " ,");
    if (!part.empty()) spoken.append(spoken.empty() ? "" : " ").append(part);
  };
  size_t start = 0;
  for (const Token& token : Tokens(utterance)) {
    // The list holds the sounds of both languages, and the lexicon tells which of them are fillers
    // here. Without the second check a German "um drei" would lose its "um".
    if (!Contains(kHesitation, token.word) || !lexicon["noise:filler"].Is(token.word)) continue;
    add(utterance.substr(start, token.place.start - start));
    start = token.place.end;
  }
  add(utterance.substr(start));
  return spoken;
}

}  // namespace

Answer ReadAnswer(std::string_view utterance, const core::Question& question, const Lexicon& lexicon) {
  static const Phrases asking_back(kAskingBack);
  const std::vector<Token> tokens = Tokens(utterance);
  const Said said = Read(tokens, question, lexicon);
  const bool list = question.intent.capability == "system.next";
  const bool asks_back = text::Trim(utterance).ends_with('?') || asking_back.At(tokens) > 0;  // "Ist das richtig?"
  // The order of these checks is the rule. "Ja, ruf sie an" is unclear, while "Nein, schreib ihr
  // morgen" and "Okay, wie wird das Wetter?" are left to be read as something else, as is "Ja,
  // Lena" when there are several to choose from.
  if (said.more) return said.yes && !said.no && !asks_back && WantsYes(question) ? Answer::kUnclear : Answer::kOther;
  // A no outweighs all that stands beside it: "Nein, warte" and "Ja nein, lass mal" both refuse.
  // Waiting in turn outweighs a yes, as in "Ja, Moment".
  if (said.no) return Answer::kNo;
  if (said.wait) return Answer::kOther;
  if (said.yes) return (asks_back || said.not_now) && !list ? Answer::kUnclear : Answer::kYes;
  return (said.neither || said.not_now) && WantsYes(question) && !list ? Answer::kUnclear : Answer::kOther;
}

bool AsksToWait(std::string_view utterance, const Lexicon& lexicon) {
  // An empty question has no words to repeat, so only the fixed phrases count. A yes may stand
  // beside the wait.
  const Said said = Read(Tokens(utterance), {}, lexicon);
  return said.wait && !said.no && !said.more;
}

bool AnswersOnly(std::string_view utterance, const Lexicon& lexicon) {
  const std::vector<Token> tokens = Tokens(utterance);
  // Posing as a list lets "Weiter" count as a yes. It also keeps "Termin" and "lösch" from being
  // skipped or taken for a no, so "Termin machen" and "Lösch das" remain commands.
  const Said said = Read(tokens, {.intent = {.capability = "system.next"}}, lexicon);
  // A no takes at least one token, so front() is not reached for an empty utterance.
  const bool refuses =
      said.no && Contains(kCorrecting, tokens.front().word);  // "Falsch" finds fault with what was done
  return (refuses || (said.yes && !said.no)) && !said.more;
}

bool TakesDictation(const core::Question& question) {
  constexpr std::string_view kSlots[] = {"text", "title", "content"};
  return question.choices.empty() && Contains(kSlots, question.slot);
}

std::string_view Corrected(std::string_view utterance) {
  const std::vector<Token> tokens = Tokens(utterance);
  // Looks from the end, so the last correction wins. With 5 tokens i runs from 4 to 2 and the
  // words tested are 3 to 1: the first is left out because a no at the start stays, the last
  // because nothing follows it.
  for (size_t i = tokens.size(); i-- > 2;) {
    if (Contains(kCorrecting, tokens[i - 1].word)) return utterance.substr(tokens[i].place.start);
  }
  if (tokens.empty() || !Contains(kNotThis, tokens[0].word)) return utterance;
  const size_t comma = utterance.rfind(',');
  // Without a comma the place is npos, and a comma behind the last word has nothing after it; both
  // leave the utterance whole.
  return comma < tokens.back().place.start ? text::Trim(utterance.substr(comma + 1)) : utterance;
}

std::string_view BehindNo(std::string_view utterance) {
  const std::vector<Token> tokens = Tokens(utterance);
  if (tokens.size() < 2) return utterance;
  // Here the no reaches up to a comma, so dropping one word would leave the very thing that was
  // refused.
  if (Contains(kNotThis, tokens[0].word)) return Corrected(utterance);
  return Contains(kCorrecting, tokens[0].word) ? utterance.substr(tokens[1].place.start) : utterance;
}

std::string_view Dictated(std::string_view utterance) {
  // The first form that matches wins. The first keeps "dass", "ob" or "that" in the message, so it
  // has to stand before the last, which drops "that" behind "say". The second needs a comma or
  // colon; without one, "Sag ihr bitte Bescheid" is no dictation.
  static const Expression forms[] = {
      Expression(
          R"((?is)^\s*(?:schreibe?|sage?|antworte|say|write)(?:\s+(?:ihr|ihm|ihnen))?(?:\s+(?:bitte|einfach|lieber|besser))?)"
          R"((?:\s*[,:]\s*|\s+)((?:dass|ob|that)\s.*)$)"),
      Expression(
          R"((?is)^\s*(?:schreibe?|sage?|antworte|say|write)(?:\s+(?:ihr|ihm|ihnen))?(?:\s+(?:bitte|einfach|lieber|besser))?)"
          R"(\s*[,:]\s*(\S.*)$)"),
      Expression(R"((?is)^\s*(?:(?:actually|instead|just|please|rather)[\s,]+)*)"
                 R"((?:(?:tell|text|write)\s+(?:her|him|them)|say)\s+(?:that\s+)?(\S.*)$)")};
  for (const Expression& form : forms) {
    if (const std::optional<Match> match = form.Find(utterance)) return (*match)[1];
  }
  return "";
}

std::string Title(std::string_view utterance, const Lexicon& lexicon) {
  static const Expression kLead(R"((?i)^(?:an\s+((?:den|die|das|meinen?|unseren?)\s)|(?:to|about)\s+))");
  std::string title = WithoutHesitation(utterance, lexicon);
  const std::vector<Token> tokens = Tokens(title);
  const auto said = std::ranges::find_if_not(tokens | std::views::reverse,
                                             [](const Token& token) { return Contains(kPlease, token.word); });
  // Nothing but "bitte" and the like: the title is then what was said, so "Bitte." stays "Bitte.".
  if (said == tokens.rend()) return std::string(text::Trim(utterance));
  // The places of the tokens belong to the title as it was, so the end is cut before the beginning
  // changes.
  if (said != tokens.rbegin()) title.resize(said->place.end);
  // The article stays: "An die Wäsche" becomes "die Wäsche", and "to do the laundry" becomes "do
  // the laundry". "An Oma denken!" has no article and keeps its "An".
  if (const auto lead = kLead.Find(title)) title.replace(0, (*lead)[0].size(), std::string((*lead)[1]));
  title.erase(title.find_last_not_of(" .,") + 1);
  return title;
}

std::string Filling(std::string_view utterance, std::string_view slot, const Lexicon& lexicon) {
  const std::string spoken = WithoutHesitation(Corrected(utterance), lexicon);
  const auto is_empty = [&](const Token& token) {
    if (slot == "person" && Contains(kNames, token.word)) return false;
    return Contains(kPlease, token.word) || lexicon["noise:filler"].Is(token.word) ||
           (slot == "duration" && Contains(kBesideLength, token.word));
  };
  // These words go at the front only; those of is_empty go at both ends.
  const auto leads = [&](const Token& token) {
    return is_empty(token) || (slot == "person" && Contains(kBeforeName, token.word)) ||
           (slot == "area" && Contains(kBeforeArea, token.word));
  };
  const std::vector<Token> tokens = Tokens(spoken);
  const auto first = std::ranges::find_if_not(tokens, leads);
  if (first == tokens.end()) return std::string(text::Trim(utterance));
  // Finds a token for certain: whatever does not lead is not empty either. For the same reason it
  // cannot lie before the first one.
  const Token& last = *std::ranges::find_if_not(tokens | std::views::reverse, is_empty);
  const size_t start = first == tokens.begin() ? 0 : first->place.start;
  // Signs that are no tokens survive when no word is cut off behind them: "50 %" keeps its "%".
  const size_t end = &last == &tokens.back() ? spoken.size() : last.place.end;
  const std::string_view filling = std::string_view(spoken).substr(start, end - start);
  return std::string(text::TrimEnd(filling, " .,!?"));
}

}  // namespace kesp::pipeline::words
