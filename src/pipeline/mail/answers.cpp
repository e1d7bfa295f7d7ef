/*
 * Turns the outcome of a mailbox question into a reply. Tell works on a copy of the command, puts
 * the results into its params and then takes one way out: a clarifying question, the offer of a
 * deeper search, the answer sent to the phone, the answer with the offer of the whole mail, or a
 * plain end. The params have to be filled first, because Spoken and ToShare work from the action
 * as it stands when they are called.
 */
#include "pipeline/mail/answers.h"

#include <string>
#include <utility>
#include <vector>

#include "mail/letter.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/share.h"

namespace kesp::pipeline {
namespace {

using core::status::kDone;

void ShowDocuments(const std::vector<mail::Document>& documents, core::Params& params) {
  json::Array read;
  json::Array scans;
  for (const mail::Document& document : documents) {
    // A scan without a file goes among the scans; one that has a file is listed with the
    // attachments that were read.
    const bool is_unreadable = document.scan && !document.file;
    (is_unreadable ? scans : read).emplace_back(document.name);
  }
  if (!read.empty()) params.Set("attachments_read", std::move(read));
  if (!scans.empty()) params.Set("scans", std::move(scans));
}

// Says what there is, and asks whether the user wants more. A yes carries `next` out.
Reply Offer(const Road& road, Command command, std::string_view offer, core::Intent intent, core::Action next) {
  command.action.status = kDone;
  command.action.params.Set("offer", offer);
  // Ask makes the question, and the lines below replace its words, status, intent and action. Both
  // callers check command.interactive() first, since reply.question is used here without a test.
  Reply reply = Ask(command, {.unasked = kDone});
  reply.say = Spoken(road.parts(), command.request(), {.action = command.action});
  reply.action.status = kDone;
  reply.question->intent = std::move(intent);
  reply.question->action = std::move(next);
  return reply;
}

std::string SendToPhone(const Parts& parts, const Command& command) {
  const std::optional<core::ShareItem> item = ToShare(parts, command.request(), command.action);
  if (!item || !parts.services.share) return "";
  // A test names a channel without sending, so Tell adds its rule V54 just as after a real
  // delivery.
  if (parts.test) return "test";
  const Result<json::Object> sent = Send(parts, command.ctx, *item);
  return sent ? std::string((*sent)["channel"].TextOrEmpty()) : "";
}

}  // namespace

Reply Tell(const Road& road, const Command& command, const mail::Question& question, const mail::Answer& answer) {
  Command told = command;
  core::Params& params = told.action.params;
  told.action.status = kDone;
  told.action.rules.insert(told.action.rules.end(), answer.rules.begin(), answer.rules.end());
  params.Set("found", answer.found);
  params.Set("considered", answer.considered);
  params.Set("tier", question.thread.empty() ? answer.budget.tier : "mail");
  params.Set("budget", json::ToValue(answer.budget));
  ShowDocuments(answer.documents, params);

  // Where nobody can be asked, the clarification is passed over and the command ends with whatever
  // was found.
  if (!answer.clarify.empty() && command.interactive()) {
    params.Set("clarify", answer.clarify);
    told.action.reason = "the mails give different answers";
    return Ask(told, {.slot = "clarification", .text = answer.clarify, .unasked = kDone});
  }
  if (!answer.found) {
    const bool may_offer = answer.offer_deep && question.clarification.empty() && command.interactive();
    // The yes carries `command` and not `told`, so that "found", "considered" and the other
    // results do not travel into the deeper search.
    if (may_offer) return Offer(road, told, "deep", command.intent, command.action);
    if (answer.offer_deep) params.Set("deep_possible", true);
    return End(told, kDone);
  }

  // An answer that was found must bring at least one source, as front() needs an element.
  const json::Value source = json::ToValue(mail::ItemOf(answer.sources.front()));
  params.Set("answer", answer.text);
  params.Set("source", source);
  if (!answer.citations.empty()) params.Set("citation", json::ToValue(answer.citations.front()));
  if (!answer.confidence.empty()) params.Set("confidence", answer.confidence);
  if (answer.model_read) params.Set("model_read", true);
  if (command.intent.Has("share")) {
    // Status and "answer" must be set by now, or ToShare gives nothing and "shared" stays empty.
    const std::string channel = SendToPhone(road.parts(), told);
    params.Set("shared", channel);
    if (!channel.empty()) told.action.rules.emplace_back("V54");
    return End(told, kDone);
  }
  if (!command.interactive()) return End(told, kDone);
  return Offer(road, told, "full", {.capability = "query.mail", .features = {"full"}},
               {.capability = "query.mail", .params = {{"mail", source}}, .certainty = core::certainty::kSure});
}

std::optional<core::ShareItem> ToShare(const Parts& parts, const core::Request& request, const core::Action& action) {
  const std::string answer = action.params.Text("answer");
  if (action.capability != "mail.ask" || action.status != kDone || answer.empty()) return std::nullopt;
  // Only the copy is marked, so the caller's action keeps its params while Spoken words the
  // source.
  core::Action source = action;
  source.params.Set("source_only", true);
  return core::ShareItem{.text = answer,
                         .source = Spoken(parts, request, {.action = std::move(source)}),
                         .kind = "mail",
                         .at = request.recorded_at};
}

}  // namespace kesp::pipeline
