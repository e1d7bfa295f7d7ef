/*
 * Recognises farewells, advertisements of mail programs and disclaimers by fixed German and
 * English patterns. For farewells a pattern captures what follows the greeting, and IsBare judges
 * whether that is a name or more words. CountAboveSignature applies both from the bottom of the
 * mail upwards and also looks at the lines around a hit. FindDisclaimer works on a single
 * paragraph, apart from the rest. Nothing is kept between calls.
 */
#include "mail/footer.h"

#include <algorithm>
#include <optional>

#include "base/expression.h"

namespace kesp::mail {
namespace {

// Must match the whole line, so a sentence that only mentions such words further on is left alone.
const Expression kAdvertisement(
    R"((?i)^(?:von (?:meinem|unterwegs)\b.{0,40} gesendet\.?|sent from my \S.*|sent from \S+(?: \S+)? (?:for|on) \S.*)"
    R"(|gesendet von \S.*|gesendet mit (?:der|dem) \S.*|diese nachricht wurde von meinem \S.* gesendet\.?)"
    R"(|(?:get|holen sie sich) outlook (?:for|für) \S.*|outlook für \S+ beziehen.*)$)");

// What stands behind the word is mostly a name; behind "Best" and its like it must be one.
const Expression kFarewell(
    R"((?i)^(?:(?:(?:(?:mit|ganz|danke?|und|&|\p{L}+e[mnr]?) +)*(?:gr(?:ü|ue)(?:ß|ss)en?|gru(?:ß|ss)))"
    R"(|lg|vg|mfg|herzlichst|hochachtungsvoll|(?:best|kind|warm|with kind|many thanks and|thanks and) regards|regards)"
    R"(|(?:with )?best wishes|cheers|(?:many )?thanks|sincerely yours|(?:yours )?(?:sincerely|faithfully)))"
    R"((?:[\s,.!]+(\S.{0,40})?)?)"
    R"(|(?:best|all the best|love|alles liebe|bussi|ciao)(?:[\s,.!]+(?-i:\p{Lu}).{0,40})?[\s,.!]*)$)");
const Expression kThanks(R"((?i)^(?:many )?thanks\b)");
const Expression kLowerCase(R"(^\p{Ll})");
// Either a word in lower case and a closing mark, as in "See you there.", or three words in lower
// case without one. "Tom Berger" is neither.
const Expression kSentence(R"((?:^|\s)\p{Ll}.*[.!?]$|(?:(?:^|\s)\p{Ll}\S*.*){3})");

const Expression kConfidential(R"((?i)vertraulich|confidential|privileged)");
const Expression kNotForYou(
    R"((?i)irrtümlich|irrtuemlich|nicht der richtige adressat|nicht der beabsichtigte empfänger|intended recipient)"
    R"(|in error|unberechtigte)");
const Expression kOtherFooter(
    R"((?i)(?:diese e-?mail|this e-?mail)[^\n]{0,120}(?:vertrauliche|confidential|auf viren|for viruses))"
    R"(|bitte denken sie an die umwelt|please consider the environment)");

bool IsSentence(std::string_view line) { return kSentence.In(line); }

// Whether nothing but a name stands behind the farewell.
bool IsBare(const Match& farewell) {
  // Empty also for "Best, Tom": that branch of the pattern captures nothing, as it asks for the
  // capital letter itself.
  const std::string_view behind = farewell[1];
  return behind.empty() || (!kLowerCase.In(behind) && !IsSentence(behind));
}

auto CountWritten(std::span<const std::string_view> lines) {
  return std::ranges::count_if(lines, [](std::string_view line) { return !line.empty(); });
}

}  // namespace

bool IsFarewell(std::string_view line) {
  const auto farewell = kFarewell.Find(line);
  return farewell && IsBare(*farewell);
}

size_t CountAboveSignature(std::span<const std::string_view> lines) {
  constexpr size_t kLongestSignature = 30;
  // The lowest index looked at: of 100 lines, 99 down to 70 are tried; of 12 lines, 11 down to 1.
  const size_t last = lines.size() - std::min(lines.size(), kLongestSignature);
  for (size_t i = lines.size(); i-- > std::max<size_t>(last, 1);) {  // a mail that begins with it says nothing else
    const auto farewell = kFarewell.Find(lines[i]);
    if (!farewell) continue;
    const bool is_last = std::ranges::none_of(lines.subspan(i + 1), IsSentence);
    const bool begins = !is_last && kThanks.In(lines[i]) && CountWritten(lines.first(i)) < 2;  // "Hi Eva, Thanks! …"
    // A bare farewell belongs to the signature and is cut off with it. One that says more is kept,
    // hence i + 1 below, but only if no sentence follows; otherwise the search goes on upwards.
    if (IsBare(*farewell) && !begins) return i;
    if (is_last) return i + 1;
  }
  return lines.size();
}

bool IsAdvertisement(std::string_view line) { return kAdvertisement.In(line); }

size_t FindDisclaimer(std::string_view paragraph) {
  constexpr size_t kNear = 400;
  const auto other = kOtherFooter.Find(paragraph);
  // npos is the largest size_t, so std::min below picks the other place whenever there is one.
  size_t found = other ? other->start() : paragraph.npos;
  for (size_t from = 0;;) {
    const auto confidential = kConfidential.Find(paragraph, from);
    const auto not_for_you = confidential ? kNotForYou.Find(paragraph, confidential->start()) : std::nullopt;
    if (!not_for_you) return found;
    if (not_for_you->start() - confidential->start() <= kNear) return std::min(found, confidential->start());
    // Skips each earlier word that is too far from this match to count. With "confidential" at 100
    // and "intended recipient" at 900, the search resumes at 500. The distance was above kNear, so
    // this cannot fall below zero and always moves forward.
    from = not_for_you->start() - kNear;
  }
}

}  // namespace kesp::mail
