/*
 * Reads an utterance in stages, from the cheapest to the dearest, and stops at the first that
 * settles it. Follow-ups about time, courtesy, noise and remarks on what was just done come first,
 * then the rules, then the model. The rules hand on a guard that says why they did not have the
 * last word, and the model's reading carries it along. If the model fails, a doubtful command from
 * the rules still counts. Understand finally runs PlaceTimes over whatever came out.
 */
#include "pipeline/road/understand.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/guard.h"
#include "pipeline/road/behind.h"
#include "pipeline/road/history.h"
#include "pipeline/road/message.h"
#include "pipeline/road/recent.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/guards.h"
#include "pipeline/words/reported.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

using Timings = std::map<std::string, Duration>;
namespace path = core::path;

// No intents at all do not count as asking, though `all_of` alone would say so.
bool OnlyAsks(const core::Understanding& understanding) {
  return !understanding.intents.empty() && std::ranges::all_of(understanding.intents, [](const core::Intent& intent) {
    return intent.capability.starts_with("query.");
  });
}

// Lives for one call of Understand and keeps references to its arguments. The context must hold
// both a request and a session, as they are dereferenced at once.
class Reader final {
 public:
  Reader(const Road& road, const Context& ctx, Timings& timings, const std::function<void()>& meanwhile)
      : road_(road),
        parts_(road.parts()),
        ctx_(ctx),
        request_(*ctx.Get<core::Request>()),
        session_(*ctx.Get<core::Session>()),
        language_(parts_.LanguageOf(request_)),
        is_interactive_(request_.mode == core::mode::kInteractive),
        is_follow_up_(is_interactive_ && parts_.services.answer && !session_.history.empty() &&
                      IsElliptic(request_.text)),
        timings_(timings),
        meanwhile_(meanwhile) {}

  // The order matters: each stage assumes that those before it have let the text pass. Returns
  // before the rules leave `timings` untouched.
  Reading Read() {
    if (is_interactive_) {
      if (auto question = TimeFollowUp(request_.text, session_.history)) return {.understanding = *std::move(question)};
    }
    if (words::IsCourtesy(request_.text, words())) {
      return Answered("courtesy", words::CourtesyAction(*language_.speech));
    }
    // "Ja" or "nein" is noise only when there is nothing it could continue; the other kinds are
    // noise in any case.
    const words::Noise noise = words::NoiseIn(request_.text, words());
    const bool is_noise = noise == words::Noise::kYesOrNo ? !MayContinue() : noise != words::Noise::kNone;
    if (is_noise) return Noise(std::string(ToText(noise)));
    if (is_interactive_) {
      if (auto meant = SaidBehind(road_, ctx_)) return {.understanding = *std::move(meant)};
    }

    Reading by_rules = ByRules();
    const bool is_understood = !by_rules.understanding.intents.empty();
    // No guard means that the rules are sure of every intent, so no model is called.
    if (is_understood && by_rules.guard.empty()) return by_rules;
    // Checked after the rules, so that a short text they do understand is not thrown away as a
    // fragment.
    if (!is_understood && words::IsFragment(request_.text, words()) && !MayContinue()) {
      return Answered("fragment", Dropped("fragment: short utterance starting with a conjunction"));
    }
    const bool answers_only = !is_understood && words::AnswersOnly(request_.text, words());
    if (answers_only && !MayContinue()) return Noise("filler");
    // Not called for a doubtful command, because there the rules have found something, nor when no
    // translator is there to wait for.
    if (!is_understood && parts_.services.translate) meanwhile_();
    Reading by_model = ByModel(by_rules.guard);
    if (!by_model.error) return by_model;
    if (is_understood) return by_rules;  // the doubtful command is better than none
    // A text that could only have been an answer is dropped as filler rather than reported as a
    // failure of the model. Here `noise` can only be a yes or no that was let through above.
    return answers_only || noise != words::Noise::kNone ? Noise("filler") : by_model;
  }

 private:
  const words::Lexicon& words() const { return *language_.words; }

  bool MayContinue() const { return pipeline::MayContinue(parts_, request_, session_); }

  static Reading Answered(std::string guard, core::Action answer) {
    return {.understanding = {.path = path::kSystem}, .guard = std::move(guard), .answer = std::move(answer)};
  }

  Reading Noise(const std::string& kind) const {
    core::Action dropped = Dropped("noise: " + kind);
    dropped.params.Set("noise", kind);
    return Answered("noise:" + kind, std::move(dropped));
  }

  // A discarded action with the reason in it; for one-way requests it is marked, as nobody there
  // waits for a reply.
  core::Action Dropped(std::string reason) const {
    core::Action dropped{.capability = "none", .status = core::status::kDiscarded, .reason = std::move(reason)};
    if (request_.mode == core::mode::kOneWay) dropped.params.Set("one_way", true);
    return dropped;
  }

  // What a model may know better comes with a guard.
  Reading ByRules() const {
    const Monotonic::time_point start = Monotonic::now();
    core::FastPath::Outcome outcome = language_.rules->Match(request_.text, {.reference = request_.recorded_at});
    timings_["fastpath"] = Monotonic::now() - start;

    // Nothing matched: the guard of the rules goes on alone, and the empty understanding tells
    // Read that they found no command.
    if (!outcome.understanding || outcome.understanding->intents.empty()) return {.guard = std::move(outcome.guard)};
    core::Understanding& understood = *outcome.understanding;
    const auto is_begun = [this](const core::Intent& intent) { return IsBegun(intent); };
    // Where no question can be answered, a command without its text is given up here, and the
    // model gets the whole utterance.
    if (!is_interactive_ && std::ranges::any_of(understood.intents, is_begun)) return {.guard = "unfinished"};
    // An elliptic question means something only with the history, so a reading by the rules would
    // miss what it is about.
    if (is_follow_up_ && OnlyAsks(understood)) return {.guard = "follow_up"};
    const bool steers = understood.intents.front().capability.starts_with("system.");
    understood.path = steers ? path::kSystem : path::kFastPath;
    // One weak intent makes the whole reading doubtful: with a clear to-do and an unclear message,
    // both go to the model. The intents are kept in case it fails.
    const bool suffices =
        std::ranges::all_of(understood.intents, [this](const core::Intent& intent) { return Suffices(intent); });
    return {.understanding = std::move(understood), .guard = suffices ? "" : "doubtful"};
  }

  // Whether the text is still to come: "Neue Notiz". Only who hears a question can answer it.
  bool IsBegun(const core::Intent& intent) const {
    // A capability without a slot for free text cannot be begun, so an empty slot name means no.
    const bool is_message = intent.capability == "message.send";
    const std::string_view slot = is_message ? "text" : words::CaptureSlot(intent.capability, parts_.catalog);
    return !slot.empty() && words::Said(intent, slot).empty();
  }

  // Whether the rules may have the last word.
  bool Suffices(const core::Intent& intent) const {
    // The inbox is where things go that fit nothing else, so the model may always look for
    // something better.
    if (intent.capability == "inbox") return false;
    if (intent.capability == "query.device_state") return KnowsArea(intent);
    if (intent.capability == "query.messages") return KnowsWriter(intent);
    return intent.capability != "message.send" || KnowsMessage(road_.Begin(ctx_, intent));
  }

  // Only an unknown area or no device value at all sends it to the model; other errors pass, as
  // the area was understood.
  bool KnowsArea(const core::Intent& intent) const {
    const std::optional<core::DeviceValue> devices = parts_.DevicesOf(intent, request_);
    return devices && devices->error != "area_not_found";
  }

  // "Was hat Mira geschrieben?" asks for messages, and "Was hat Goethe geschrieben?" does not.
  bool KnowsWriter(const core::Intent& intent) const {
    // The name is checked only for the latest or recent messages, and only if one was said.
    constexpr std::string_view kLately[] = {"latest", "recent"};
    return !Contains(kLately, words::Said(intent, "scope")) || words::Said(intent, "person").empty() ||
           Recipient(road_.Begin(ctx_, intent)).certainty == core::certainty::kSure;
  }

  core::PersonValue Recipient(const Command& message) const {
    return road_.Person(message, message.Said("person"), core::PersonPurpose::kMessage);
  }

  // What it says must be clear, and whoever gets it unread too.
  bool KnowsMessage(const Command& message) const {
    // The checks go from the loosest case to the strictest, and the first that decides wins. A
    // mail passes at once, and a message still without text needs only a sure recipient.
    if (ChannelOf(message) == "mail") return true;
    if (IsBegun(message.intent) && !message.Said("person").empty())
      return Recipient(message).certainty == core::certainty::kSure;  // the text is asked for
    if (words::InDirectSpeech(message.intent, message.Said("text"), true, words(), *language_.speech).unsure) {
      return false;
    }
    // If some domain reads the message back, its recipient is not checked here. Otherwise the
    // recipient must be sure and be the speaker or of the team; for anybody else the command
    // becomes doubtful.
    const auto reads_back = [&](const std::unique_ptr<Domain>& domain) { return domain->ReadsBack(message); };
    if (std::ranges::any_of(road_.domains(), reads_back)) return true;
    const core::PersonValue person = Recipient(message);
    return person.certainty == core::certainty::kSure &&
           (person.person_class == "self" || person.person_class == "team");
  }

  // Failure comes back as `error` in the reading, on which Read falls back to the rules. The guard
  // is passed through, so it still tells why the model was asked.
  Reading ByModel(std::string guard) const {
    if (!parts_.services.translate) {
      return {.understanding = {.path = path::kNone},
              .guard = std::move(guard),
              .error = Error("no translator configured")};
    }
    const Duration limit = is_interactive_ ? parts_.windows.translator : parts_.windows.translator_one_way;
    // Gathered before the clock starts, so that the noted time is the translator's alone.
    const std::vector<std::string> recent = RecentActions(parts_, request_);
    const Monotonic::time_point start = Monotonic::now();
    Result<core::Understanding> understood = Do("translator", [&] {
      return parts_.services.translate(ctx_.Within(limit),
                                       {.request = request_, .history = session_.history, .recent = recent});
    });
    timings_["translator"] = Monotonic::now() - start;

    Reading reading{.understanding = {.path = path::kTranslator}, .guard = std::move(guard)};
    if (!understood) {
      // The model's questions are dropped as well for a follow-up. This is no error, so Read
      // returns it as out of scope and does not fall back.
      reading.error = understood.error();
    } else if (is_follow_up_ && OnlyAsks(*understood)) {
      reading.understanding.out_of_scope = true;
      reading.guard = "follow_up";
    } else {
      reading.understanding = *std::move(understood);
      // Set again, because the assignment above replaced the whole understanding together with its
      // path.
      reading.understanding.path = path::kTranslator;
    }
    return reading;
  }

  // Initialised in this order: `language_` needs `parts_` and `request_`, and `is_follow_up_`
  // needs `is_interactive_`, `parts_`, `session_` and `request_`. Moving a member above what it
  // reads would use it before it is set.
  const Road& road_;
  const Parts& parts_;
  const Context& ctx_;
  const core::Request& request_;
  const core::Session& session_;
  const Language& language_;
  const bool is_interactive_;
  const bool is_follow_up_;  // says something only with the conversation before it, which an answerer hears
  Timings& timings_;
  const std::function<void()>& meanwhile_;
};

}  // namespace

Reading Understand(const Road& road, const Context& ctx, Timings& timings, const std::function<void()>& meanwhile) {
  Reading reading = Reader(road, ctx, timings, meanwhile).Read();
  PlaceTimes(*ctx.Get<core::Request>(), reading.understanding);
  return reading;
}

}  // namespace kesp::pipeline
