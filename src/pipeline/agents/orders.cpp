/*
 * Words what agents are told and reads what they say back. On the way out, RuleFor picks the rule
 * on outward actions and WithRule puts it behind the work, while StatusQuestion asks for lines
 * that begin with SENT, FAILED or WORKING. On the way back, ReadAnswer and ReceiptIn look for
 * these same words by way of Behind, so a word changed in the questions must change in the
 * readers, too.
 */
#include "pipeline/agents/orders.h"

#include <algorithm>
#include <utility>

#include "base/language.h"
#include "base/text.h"
#include "models/speakable.h"

namespace kesp::pipeline {
namespace {

// Sought anywhere in the lowered utterance, so entries must be in lower case. Umlauts are listed
// in both spellings, and "autonom" finds "autonome" as well.
constexpr std::string_view kAlone[] = {
    "autonom",      "selbstständig", "selbststaendig", "ohne rückfrage", "ohne rueckfrage", "ohne nachfrage",
    "eigenständig", "autonomously",  "on your own",    "without asking", "no questions",
};

struct Wording {
  std::string_view one_way;
  std::string_view interactive;
  std::string_view asks;
};

constexpr Wording kGerman = {
    .one_way =
        "[kesp] Dieser Auftrag kam von einem Gerät ohne Rückkanal: Rückfragen sind nicht möglich. "
        "Aktionen nach außen – Nachrichten, Mails, Anrufe, Käufe, Bestellungen, Löschungen – sind ohne "
        "Bestätigung des Nutzers verboten. Führe sie nicht aus, bereite höchstens einen Entwurf vor und melde "
        "das Ergebnis zurück.",
    .interactive =
        "[kesp] Aktionen nach außen – Nachrichten, Mails, Anrufe, Käufe, Bestellungen, Löschungen – sind "
        "ohne Bestätigung des Nutzers verboten. Frag vorher mit Empfänger und Inhalt und warte auf ein "
        "ausdrückliches Ja; sonst melde zurück, statt zu handeln.",
    .asks = "fragt",
};

constexpr Wording kEnglish = {
    .one_way =
        "[kesp] This task came from a device without a reply channel: questions are not possible. "
        "Outward actions – messages, mails, calls, purchases, orders, deletions – are forbidden without the "
        "user's confirmation. Do not carry them out; prepare a draft at most and report back.",
    .interactive =
        "[kesp] Outward actions – messages, mails, calls, purchases, orders, deletions – are forbidden "
        "without the user's confirmation. Ask first, naming recipient and content, and wait for an "
        "explicit yes; otherwise report back instead of acting.",
    .asks = "asks",
};

const Wording& WordingFor(const core::Request& request) { return IsEnglish(request.language) ? kEnglish : kGerman; }

// Agents write Markdown even when told not to. An answer that is nothing but a link stays one.
std::string ForEars(std::string_view answer) {
  std::string spoken = models::Speakable(answer, SIZE_MAX);
  return spoken.empty() ? std::string(answer) : spoken;
}

// What stands behind the word with which an answer begins: "builds" of "WORKING: builds". Nothing when it begins
// otherwise. Agents may write it in Markdown.
std::optional<std::string_view> Behind(std::string_view answer, std::string_view word) {
  constexpr std::string_view kMarks = " \t\r\n`*>";  // of Markdown
  constexpr std::string_view kBetween = " \t\r\n`*:";
  // "**WORKING:** builds" loses its leading stars here, the word next, and ":** " at the end,
  // which leaves "builds".
  answer = text::Trim(answer, kMarks);
  // Capitals matter: an answer that begins "Failed tests are fixed" is no failure.
  if (!answer.starts_with(word)) return std::nullopt;
  answer.remove_prefix(word.size());
  if (std::string_view rest = answer; !rest.empty()) {
    const char32_t next = text::Next(rest);
    // The word must end here: "SENTENCE" is not "SENT", nor is "FAILED_JOBS" a failure.
    if (text::IsLetter(next) || text::IsDigit(next) || next == U'_') return std::nullopt;
  }
  // A bare "SENT" has nothing behind it, so the search gives npos, and substr would throw on that.
  // With the size it yields an empty text, which still differs from nothing: the word was there.
  return answer.substr(std::min(answer.find_first_not_of(kBetween), answer.size()));
}

}  // namespace

// Autonomy follows from the words of the request, voice from its mode. Callers that know better,
// such as FollowUp and Send, set both afterwards.
core::AgentOptions OptionsFor(const core::Request& request, Duration wait) {
  const bool is_interactive = request.mode == core::mode::kInteractive;
  return {.wait = wait,
          .autonomous = WantsNoQuestions(request.text),
          .speaker = request.speaker,
          .device = request.device,
          .origin = text::OneLine(Format("{} {}", request.origin.name, request.origin.area)),
          .voice = is_interactive,
          .from = request};
}

bool WantsNoQuestions(std::string_view utterance) {
  const std::string said = text::Lower(utterance);
  return std::ranges::any_of(kAlone, [&](std::string_view phrase) { return said.contains(phrase); });
}

std::string RuleFor(const core::Request& request, const AgentRules& rules) {
  // An interactive user who says "ohne Rückfrage" gets the strict rule: to want no questions is
  // not to confirm outward actions.
  const bool is_alone = request.mode == core::mode::kOneWay || WantsNoQuestions(request.text);
  const Wording& own = WordingFor(request);
  // Trimmed, so that a configured text of mere blanks counts as empty and kesp's own rule holds.
  const std::string_view configured = text::Trim(is_alone ? rules.one_way : rules.interactive);
  return std::string(!configured.empty() ? configured : is_alone ? own.one_way : own.interactive);
}

std::string WithRule(std::string_view agent, std::string_view work, const core::Request& request,
                     const AgentRules& rules) {
  if (agent == "coder") return std::string(work);
  return Format("{}\n\n{}", text::Trim(work), RuleFor(request, rules));
}

// A message's answer is read by ReceiptIn, other work's by ReadAnswer. An agent that has not sent
// yet must not take the question for a new order, nor send twice, hence the last sentence for
// messages.
std::string StatusQuestion(const core::Task& task) {
  if (task.kind == "message") {
    return Format(
        "kesp status check for message task {}: was the message sent? Reply with exactly one line: SENT <message id> "
        "or FAILED <reason>. Do not send it again.",
        task.id);
  }
  return Format(
      "kesp status check for task {} ({}): if you are finished, reply with the result. If you are still working, reply "
      "with one line: WORKING <short status>. If you cannot do it, reply with one line: FAILED <reason>.",
      task.id, text::Quote(task.name));
}

std::string AsksBack(std::string_view agent, const core::Request& request) {
  return Format("{} {}:", text::Capitalized(agent), WordingFor(request).asks);
}

// The words at the start win over `asks` and over a question mark: "FAILED: wrong address?" is a
// failure, not a question. An answer without them is a result, "Which one?" a question, and an
// empty one a failure without a reason.
Answer ReadAnswer(std::string_view answer, bool asks) {
  answer = text::Trim(answer);
  if (answer.empty()) return {core::task_status::kFailed, ""};
  if (const auto news = Behind(answer, "WORKING")) return {core::task_status::kRunning, ForEars(*news)};
  if (const auto reason = Behind(answer, "FAILED")) return {core::task_status::kFailed, ForEars(*reason)};
  std::string spoken = ForEars(answer);
  // Looked for in the spoken text, as Markdown behind the question mark would hide it.
  asks = asks || spoken.ends_with('?');
  return {asks ? core::task_status::kWaiting : core::task_status::kDone, std::move(spoken)};
}

std::string WithReason(std::string_view failure, std::string_view reason) {
  return text::OneLine(Format("{} {}", failure, text::Capitalized(reason)));
}

std::string Broken(const Error& error) { return "agent failed: " + error.text(); }

// Goes through every line, as agents may write more than the one asked for. A later receipt
// replaces an earlier one: "FAILED timeout" followed by "SENT 42" counts as sent, with the id
// "42".
std::optional<Receipt> ReceiptIn(std::string_view answer) {
  std::optional<Receipt> last;
  for (const std::string_view line : text::Split(answer, "\n")) {
    if (const auto id = Behind(line, "SENT")) last = {.is_sent = true, .text = std::string(*id)};
    if (const auto reason = Behind(line, "FAILED")) last = {.text = std::string(*reason)};
  }
  return last;
}

}  // namespace kesp::pipeline
