// What failed for a passing reason is tried again, and what cannot be done at all ends in the journal.
#include <chrono>
#include <string>
#include <utility>

#include "base/file.h"
#include "base/language.h"
#include "base/log.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/domain.h"
#include "voice/invented.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using store::RetryJob;

// Handed to the queue's Run by the loop that AddRetries adds; a direct call of Tick does not
// depend on it.
constexpr std::chrono::seconds kPeriod(30);

// Carries an action out anew under the key of its first attempt, and tells its card.
Result<> Redo(Application& app, const Context& ctx, const RetryJob& job) {
  // Checked before the dereferences below, because a queued job may carry no action, as those for
  // recordings do.
  if (!job.action) return Error("job without action");
  const pipeline::Road& road = app.pipeline.road();
  const auto place = static_cast<int>(job.index);
  // The job's request and an empty session are put into the context, so nothing of the
  // conversation going on by now gets in. The place is the action's position on its card; together
  // with the request it gives the command back its key.
  pipeline::Command command =
      road.Begin(ctx.With(job.request).With(core::Session()), {.capability = job.action->capability}, place);
  // Begin was told the capability alone; the parameters come from the stored action.
  command.action = *job.action;
  const pipeline::Reply reply = TRY(road.Try(command));
  // An action that ends in the inbox counts as a failed attempt here: the error goes back to the
  // queue and the card keeps what it said.
  if (reply.action.status == core::status::kInbox) return Error(reply.action.reason);

  // The reply replaces the action on the card, and a success also gets a new reason. job.attempts
  // counts the tries before this one: after one failed try it is 1, and the card reads "done on
  // attempt 2".
  app.stores.cards->Update(job.request.id, place, [&](core::Card&, core::Action& action) {
    action = reply.action;
    if (action.status == core::status::kDone) action.reason = Format("done on attempt {}", job.attempts + 1);
  });
  return {};
}

// "Deine Aufnahme „Milch kaufen“: Notiert."
std::string LateText(const core::Request& request, const core::Card& card) {
  // The language of the request decides, not that of the card; an action that said nothing is
  // reported as plainly done.
  const bool english = IsEnglish(request.language);
  const std::string_view done = english ? "Done." : "Erledigt.";
  const std::string_view said = card.spoken.empty() ? done : card.spoken;
  return english ? Format("Your recording “{}”: {}", request.text, said)
                 : Format("Deine Aufnahme „{}“: {}", request.text, said);
}

// Listens to a stored recording anew, and does what it says.
Result<> Listen(Application& app, const Context& ctx, const RetryJob& job) {
  const voice::Recognizer* const recognizer = app.providers.recognizer.get();
  if (recognizer == nullptr) return Error("speech recognition not configured");
  core::Request request = job.request;
  // Keeps the last part of the path, so the file is read from the recordings folder whatever the
  // job names. "a/b.wav" gives "b.wav"; without a slash rfind returns npos, npos + 1 wraps to 0,
  // and the whole name stays.
  const std::string file = job.file.substr(job.file.rfind('/') + 1);
  const std::string sound = TRY(file::Read(RecordingsOf(app) + "/" + file));
  // A failure returns from here with the job's request untouched, so the next attempt starts from
  // the same recording. The language goes along as the request has it, which may be empty.
  voice::Transcript heard = TRY(recognizer->Transcribe(
      ctx, {.data = sound, .name = file, .language = voice::LanguageOf(request.language), .hints = app.hints}));
  // Recognizers make up phrases for silence. Such a text must not reach the pipeline, and hearing
  // it again would not help, so the failure is marked as final and the recording is given up at
  // once.
  if (voice::IsInvented(heard.text)) return Error("no speech recognized", capability::Failure("", true));
  request.text = std::move(heard.text);
  // The recognizer's language only fills a gap; one that the request brought along is kept.
  if (request.language.empty()) request.language = std::move(heard.language);

  TRY(ctx.Alive());  // a stop leaves the job in the queue
  const core::Card card = app.pipeline.Handle(ctx, request);
  // The stored card is the proof that the request was handled. Without it the attempt counts as
  // failed, and the user is told nothing.
  if (app.stores.cards->Card(card.request_id) == nullptr) return Error("not handled");
  app.pipeline.parts().services.tell(request, LateText(request, card));
  return {};
}

// The user is asked to listen to it.
Result<> GiveUpListening(Application& app, const Context& ctx, const RetryJob& job) {
  // A recording has no action yet, so a note is made up that asks the user to listen. It serves
  // twice, as the journal's entry and as the one action on the card.
  const core::Request& request = job.request;
  const bool english = IsEnglish(request.language);
  const core::Action note = {
      .capability = "note.create",
      .params = {{"content", english ? "Recording could not be processed – please listen to it."
                                     : "Aufnahme konnte nicht verarbeitet werden – bitte anhören."}},
      .status = core::status::kError,
      .reason = job.error};
  // The journal comes first: if it cannot take the entry, the error returns before a card claims
  // that the matter is closed.
  TRY(app.stores.journal->RecordFailed(ctx.With(request), "failed:" + job.id, job.error, note));
  // The card is written whole instead of being updated, and it keeps the name of the recording, so
  // that the user can find what to listen to.
  app.stores.cards->SaveCard({.request_id = request.id,
                              .at = app.options.now(),
                              .audio = request.audio,
                              .device = request.device,
                              .speaker = request.speaker,
                              .recorded_at = request.recorded_at,
                              .status = core::status::kError,
                              .path = core::path::kNone,
                              .actions = {note},
                              .test = app.options.test});
  return {};
}

// What nobody tries again is kept in the journal, where its user finds it.
Result<> GiveUp(Application& app, const Context& ctx, const RetryJob& job) {
  // Must stand before the check below, since jobs for recordings come without an action.
  if (job.kind == store::retry_kind::kSpeech) return GiveUpListening(app, ctx, job);
  if (!job.action) return Error("job without action");
  // A delivery names its target in the reason, and its card is left alone: LaterOf in routing.cpp
  // queues it with the index -1, which is no place on a card.
  const bool is_routed = job.kind == store::retry_kind::kRoute;
  const std::string why = is_routed ? Format("not delivered to {}: {}", job.target, job.error) : job.error;
  TRY(app.stores.journal->RecordFailed(ctx.With(job.request), "failed:" + job.id, why, *job.action));
  if (is_routed) return {};
  // With retry off, the card no longer promises another attempt. Two failed attempts give "gave up
  // after 2 attempts (...); saved to the notebook", which holds because the journal has taken the
  // entry above.
  app.stores.cards->Update(job.request.id, static_cast<int>(job.index), [&](core::Card&, core::Action& action) {
    action.retry = false;
    action.reason = Format("gave up after {} attempts ({}); saved to the notebook", job.attempts, job.error);
  });
  return {};
}

}  // namespace

// Joins the pipeline to the queue at both ends: the hook puts failed actions in, and the handlers,
// chosen by the kind of the job, take them out. Deliveries of routes get their handler in
// routing.cpp. The callbacks refer to the application and its queue without owning them, so both
// must outlive the loops.
Result<> AddRetries(Application& app) {
  store::RetryQueue* const queue = app.stores.retry.get();
  if (queue == nullptr) return {};
  // The result tells the pipeline whether a later attempt is really in store; an action that could
  // not be queued is logged and reported as false.
  app.pipeline.parts().retry = [queue](const pipeline::Command& command, std::string_view target, const Error& error) {
    const Result<> queued = queue->Add({.id = command.Key(),
                                        .kind = store::retry_kind::kTarget,
                                        .request = command.request(),
                                        .action = command.action,
                                        .index = command.place,
                                        .target = std::string(target),
                                        .error = error.text()});
    if (!queued) log::Error("cannot queue an action", {{"key", command.Key()}, {"err", queued.error()}});
    return queued.has_value();
  };
  queue->Handle(store::retry_kind::kTarget,
                [&app](const Context& ctx, const RetryJob& job) { return Redo(app, ctx, job); });
  queue->Handle(store::retry_kind::kSpeech,
                [&app](const Context& ctx, const RetryJob& job) { return Listen(app, ctx, job); });
  // One function ends the jobs of all kinds, so GiveUp tells them apart itself.
  // capability::IsFinal goes along to tell the failures that no further attempt can mend.
  queue->GiveUp([&app](const Context& ctx, const RetryJob& job) { return GiveUp(app, ctx, job); }, capability::IsFinal);
  app.loops.push_back({"retry queue", [queue](const Context& ctx) { queue->Run(ctx, kPeriod); }});
  return {};
}

}  // namespace kesp::wire
