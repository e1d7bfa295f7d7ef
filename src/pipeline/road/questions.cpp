/*
 * Decides what becomes of an utterance without a command, from a few facts settled at
 * construction: its sentence class, whether it is a clear question, and which model would be
 * asked. Begin may start that model early on a task of its own; the later Answer then waits for
 * this call instead of making another. Statements are kept without a model, a mixed utterance
 * keeps its note first, and the rest takes the quick reply or what the model says. The model's
 * answer may be plain text, a plan to carry out, a web search or an offer to an agent; failures
 * end in Unanswered.
 */
#include "pipeline/road/questions.h"

#include <algorithm>
#include <utility>

#include "base/guard.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/backed.h"
#include "pipeline/road/history.h"
#include "pipeline/road/plan.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline {
namespace {

using words::SentenceClass;

// A greeting, or the answer to no question: "Hallo kesp", "Weiter".
bool SaysNothing(std::string_view utterance, const words::Lexicon& words) {
  return words::IsSmallTalk(utterance, 0) || words::AnswersOnly(utterance, words) ||
         words.WithoutGreeting(words::Tokens(utterance)).empty();
}

// Two words say little. Where nobody hears an answer, they were meant to be kept: "Milch holen".
SentenceClass SentenceOf(const core::Request& request, bool says_nothing, const words::Lexicon& words) {
  const SentenceClass sentence = words::Classify(request.text, words);
  // Applies to one-way devices alone: a real greeting stays small talk there, and elsewhere short
  // utterances keep their class.
  const bool is_note = sentence == SentenceClass::kSmallTalk && !says_nothing && request.mode == core::mode::kOneWay;
  return is_note ? SentenceClass::kStatement : sentence;
}

// Something handed over counts only if the action is itself an answer.
bool IsTold(const Reply& reply) {
  const core::Status& status = reply.action.status;
  return status == core::status::kDone || (status == core::status::kHandedOver && IsAnswer(reply.action));
}

}  // namespace

// The members build on one another in the order in which the class declares them: the words before
// says_nothing_, that before sentence_, and is_planned_ before the model and the routes.
// Reordering the declarations would read values not yet set. In a mixed utterance the note takes
// place 0, so answers start at 1.
Answerer::Answerer(const Road& road, const Context& ctx, core::Card& card)
    : road_(road),
      parts_(road.parts()),
      ctx_(ctx),
      request_(*ctx.Get<core::Request>()),
      words_(*parts_.LanguageOf(request_).words),
      says_nothing_(SaysNothing(request_.text, words_)),
      sentence_(SentenceOf(request_, says_nothing_, words_)),
      is_question_(words::IsClearQuestion(request_.text, words_)),
      is_planned_(is_question_ && parts_.services.plan),
      first_(sentence_ == SentenceClass::kMixed ? 1 : 0),
      model_(is_planned_ ? parts_.services.plan : parts_.services.answer),
      routes_(is_planned_ ? Routes(road, ctx) : std::map<std::string, std::string>()),
      card_(card) {}

void Answerer::Begin() {
  if (!model_ || sentence_ == SentenceClass::kStatement) return;
  Early& early = early_.emplace(ctx_.Detached(parts_.tasks));
  // The window runs from here, not from the moment someone waits for the outcome.
  early.end = Monotonic::now() + parts_.windows.answer;
  // It may run on for a moment when the request is over.
  const auto ask = [&model = model_, ctx = early.call.context(), limit = parts_.windows.answer, routes = routes_,
                    outcome = early.outcome](const Context&) mutable {
    // The task works on its own copies of the context, the routes and the queue handle, since it
    // may outlast this object; the model is held by reference and must live longer than the task.
    outcome.TryPush({AskModel(model, ctx, limit, routes)});
  };
  const Result<> begun = Do("early answer", [&] { parts_.tasks.Go("early answer", ask); });
  // Without early_ Ask calls the model directly, so a task that could not start costs only the
  // head start.
  if (!begun) early_.reset();
}

void Answerer::Check(core::Understanding& understanding) const {
  DropUnbacked(parts_, request_, is_question_, model_ != nullptr, understanding, *card_.trace);
}

// The order matters: a mixed utterance is taken before the quick reply, which would otherwise be
// returned without the note being kept.
std::vector<Reply> Answerer::Answer(const core::Understanding& understanding) {
  card_.trace->utterance = words::ToText(sentence_);
  if (sentence_ == SentenceClass::kStatement) return {Kept(request_, "dictation, not a question")};
  if (sentence_ == SentenceClass::kMixed) return Mixed();
  if (std::string reply = QuickReply(understanding); !reply.empty()) {
    card_.trace->by["answer"] = understanding.model;
    return {Told({.text = std::move(reply)})};
  }
  Result<std::vector<Reply>> replies = FromModel();
  return replies ? *std::move(replies) : Unanswered(replies.error());
}

std::vector<Reply> Answerer::Answer(const Error& error) {
  card_.trace->utterance = words::ToText(sentence_);
  const std::string failure = capability::FailureKind(error);
  // Without the translator nobody can tell whether this was a command, so anything but a question
  // or a greeting is kept rather than answered.
  if (!is_question_ && !says_nothing_) return {Kept(request_, "translator unavailable: " + error.text(), failure)};
  card_.trace->checks.emplace_back("V57:question answered without the translator");
  Result<std::vector<Reply>> replies = FromModel();
  return replies ? *std::move(replies) : Unanswered(replies.error(), failure);
}

// Whoever only asked or greeted has said nothing that could be lost, unless nobody waits for an answer any more.
std::vector<Reply> Answerer::Unanswered(const Error& error, std::string failure) const {
  if (ctx_.Alive()) {
    if (std::string reply = OfItself(); !reply.empty()) return {Told({.text = std::move(reply)})};
    if (is_question_) {
      card_.trace->checks.emplace_back("V57:question not filed");
      return {CannotAnswer(parts_, request_, error, std::move(failure))};
    }
    if (says_nothing_) {
      return {{.action = {.capability = "none", .status = core::status::kDiscarded, .reason = "says nothing"}}};
    }
  }
  return {Kept(request_, model_ ? "answer failed: " + error.text() : "out of scope", ModelFailure(error))};
}

// What needs no model: a greeting is given back, and who asks for the name hears it. Empty for all else.
std::string Answerer::OfItself() const {
  if (request_.mode != core::mode::kInteractive) return "";
  if (says_nothing_) {
    const std::vector<words::Span> greetings = words_["greeting:back"].Find(request_.text);
    // The first greeting found is returned in the speaker's own words: if "hallo" is found in
    // "hallo kesp", the reply is "Hallo!".
    return greetings.empty() ? "" : text::Capitalized(greetings.front().In(request_.text)) + "!";
  }
  const std::span<const std::string> name = parts_.LanguageOf(request_).speech->Words("self:answer");
  // Closing marks and spaces are cut off first, so that they do not spoil the comparison with the
  // known phrases.
  return is_question_ && !name.empty() && words_["question:self"].Is(text::TrimEnd(request_.text, " ?!."))
             ? name.front()
             : "";
}

// The note in it is kept, whether or not its question has an answer.
std::vector<Reply> Answerer::Mixed() {
  std::vector<Reply> replies = {Kept(request_, "dictation with a question")};
  Result<std::vector<Reply>> answers = FromModel();
  // All or nothing: if one of three replies is not told, none is added and the note stands alone.
  if (answers && std::ranges::all_of(*answers, IsTold)) std::ranges::move(*answers, std::back_inserter(replies));
  return replies;
}

// Whoever gave it knows neither the conversation nor the news.
std::string Answerer::QuickReply(const core::Understanding& understanding) const {
  // An empty result sends the caller on to the model. Where no answering model exists the reply is
  // passed on unchecked.
  if (understanding.reply.empty() || !parts_.services.answer) return understanding.reply;
  if (!ctx_.Get<core::Session>()->history.empty()) return "";
  if (!words_["verify:world_news"].In(request_.text)) return understanding.reply;
  card_.trace->checks.emplace_back("V35:quick reply to a news question dropped");
  return "";
}

// To be called once for each object: an early outcome is taken out of its queue and would not be
// there a second time.
Result<std::vector<Reply>> Answerer::FromModel() {
  if (!model_) return Error("nobody answers", NoAnswer());
  core::Trace& trace = *card_.trace;
  const Monotonic::time_point start = Monotonic::now();
  const Result<core::Answer> answer = Ask();
  const Duration took = Monotonic::now() - start;
  // After an early start this is only the time spent waiting here, not the model's whole run.
  card_.timings[is_planned_ ? "router" : "answer"] = took;
  if (is_planned_) {
    // Set before the error test, so a failed call is traced too, and before Follow, because
    // carrying out a plan dereferences the tier. The tokens of a composed answer are later added
    // to those set below.
    trace.tier = {.tier = "T2", .model_calls = 1, .step_ms = {{"route", Milliseconds(took)}}};
    if (card_.path == core::path::kNone) card_.path = core::path::kTranslator;
  }
  if (!answer) return answer.error();
  trace.checks.insert(trace.checks.end(), answer->checks.begin(), answer->checks.end());
  if (!answer->model.empty()) trace.by["answer"] = answer->model;
  if (trace.tier) {
    trace.tier->plan = answer->kind;
    trace.tier->tokens_est = answer->tokens;
  }
  return Follow(*answer);
}

Result<core::Answer> Answerer::Ask() {
  if (!early_) return AskModel(model_, ctx_, parts_.windows.answer, routes_);
  // Waits for what is left of the window: with 8 seconds and 3 gone since Begin, 5 remain. If
  // nothing comes, TRY returns the error to the caller.
  const Early::Outcome outcome = TRY(early_->outcome.Pop(ctx_.Until(early_->end)));
  return outcome.answer;
}

Result<std::vector<Reply>> Answerer::Follow(const core::Answer& answer) {
  const std::string_view kind = answer.kind;
  if (kind == "answer" && !answer.text.empty()) return std::vector{Told(answer)};
  // Stands before all that acts, so a greeting can get a text but starts no steps, search or
  // agent.
  if (says_nothing_) return Error("nothing to answer", NoAnswer());
  if (is_planned_ && (kind == "steps" || kind == "live")) {
    std::vector<Reply> replies = CarryOut(road_, ctx_, answer, first_, card_);
    if (!replies.empty()) return replies;
    return Error("no step of the plan answers", NoAnswer());
  }
  // Reached without a planning model only, as a planned live answer has returned above. A search
  // that finds no answer falls through to the agent; other errors are returned.
  if (kind == "live") {
    Result<Reply> found = FromWeb(road_, ctx_, first_);
    if (found) return std::vector{*std::move(found)};
    if (!found.error().Is<NoAnswer>()) return found.error();
  }
  if (kind == "live" || kind == "agent") return std::vector{ForAgent(road_, ctx_, is_question_, first_)};
  return Error("no answer", NoAnswer());
}

}  // namespace kesp::pipeline
