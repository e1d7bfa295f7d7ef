/*
 * Prepares a message to a person before it is sent or asked about. SpeakDirectly rewrites the
 * reported text as the recipient should hear it, while Restrain and KeepToChannel change a
 * decision already made by the policy, and both only towards more care. They work in place on the
 * command and the decision, so later steps see the changed parameters, features and rules.
 */
#include "pipeline/road/message.h"

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/reported.h"

namespace kesp::pipeline {
namespace {

constexpr char kUnsure[] = "wording_unsure";

// Whether the person is said "du" to. "Frag Anna, …" names a friend, "Frag Frau Berg, …" nobody may know whom.
bool IsInformal(const core::PersonValue& person, std::string_view said) {
  // For the class "private" the words used decide: of "Anna Berg", "Anna" is informal and "Frau
  // Berg" is not. A name of one word proves nothing and stays formal.
  if (words::IsInformal(person.person_class)) return true;
  const std::vector<std::string_view> names = text::Words(person.name);
  return person.person_class == "private" && names.size() > 1 && text::EqualIgnoringCase(names.front(), said);
}

}  // namespace

// The last word of "per E-Mail".
std::string ChannelOf(const Command& message) {
  constexpr std::string_view kMail[] = {"mail", "email", "mails", "e-mail", "emails", "e-mails"};
  const std::string said = text::Lower(message.Said("channel"));
  const std::vector<std::string_view> words = text::Words(said);
  // Empty means that no channel was asked for, and KeepToChannel then leaves the decision alone.
  if (words.empty()) return "";
  const std::string_view word = text::Trim(words.back(), ".,:;");
  // "per E-Mail." gives "mail", as do the other spellings; a channel that is not in the list is
  // returned in lower case as it was said.
  return std::string(Contains(kMail, word) ? "mail" : word);
}

void SpeakDirectly(Command& message) {
  core::Params& params = message.action.params;
  const std::string text = params.Text("text");
  if (text.empty()) return;
  // Without a resolved person the message is worded formally.
  const bool is_informal = message.person && IsInformal(*message.person, message.Said("person"));
  const Language& language = message.language;
  words::Wording wording = words::InDirectSpeech(message.intent, text, is_informal, *language.words, *language.speech);
  params.Set("text", std::move(wording.text));
  std::vector<std::string>& features = message.intent.features;
  // The check keeps the mark single when the same command is worded again.
  if (wording.unsure && !Contains(features, kUnsure)) features.emplace_back(kUnsure);
}

void Restrain(core::Decision& decision, const core::MessageLevel& least, std::string_view rule, bool interactive) {
  constexpr std::string_view kLevels = "SVJE";  // the most careful last
  constexpr core::Verdict kMayGo[] = {core::Verdict::kExecute, core::Verdict::kExecuteMarked,
                                      core::Verdict::kDraft};  // after a yes
  // The position in kLevels is the rank. A decision at "V" (1) with "J" (2) as the least is
  // raised, one at "E" (3) stays. Verdicts that ask, reject or go to the inbox are not touched, as
  // they send nothing.
  if (!Contains(kMayGo, decision.verdict) || kLevels.find(decision.level) >= kLevels.find(least)) return;
  decision.verdict = core::Verdict::kDraft;
  // Nobody can say yes to a request that is not interactive, so it gets the most careful level;
  // the rule noted below still names the least one.
  decision.level = interactive ? least : "E";
  decision.rules.push_back(Format("{}{}", rule, least));
}

// A yes would send it, too, but what is open must be asked first.
void KeepToChannel(Command& message, core::Decision& decision) {
  const std::string channel = ChannelOf(message);
  const bool would_go = decision.verdict != core::Verdict::kReject && decision.verdict != core::Verdict::kInbox;
  // A missing part, no person or a doubtful one keeps the decision as it is, so that the question
  // about it is still asked.
  const bool is_open = !message.missing.empty() || !message.person ||
                       core::Rank(message.person->certainty) >= core::Rank(core::certainty::kAmbiguous);
  if (channel.empty() || !would_go || is_open) return;
  message.action.params.Set("channel", channel);
  // Keeps the user's own words beside the normalized channel.
  message.action.params.Set("route_missing", message.Said("channel"));
  decision.verdict = core::Verdict::kDraft;
  decision.level = "E";
  decision.reason = Format("channel {} asked for, but no channel routing reaches it: kept as a draft", channel);
  decision.rules.emplace_back("H7");
}

}  // namespace kesp::pipeline
