/*
 * Keeps a device's short memory of the conversation and reads the next utterance against it.
 * Recall fetches the session and drops what is too old; once a card is finished, NoteHeard and
 * AddTurn write what was said, switched and answered into the session they are given, and saving
 * it is left to their caller. IsElliptic, MayContinue and TimeFollowUp then judge whether a new
 * utterance leans on that memory. PlaceTimes works on the understanding instead and settles the
 * city of each question that depends on one.
 */
#include "pipeline/road/history.h"

#include <algorithm>
#include <memory>
#include <ranges>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/guard.h"
#include "base/text.h"
#include "facts/cities.h"
#include "pipeline/words/guards.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/slots.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline {
namespace {

// AddTurn drops the oldest turn when a fourth one comes in.
constexpr size_t kMostTurns = 3;

// What answers a question. Other commands are no conversation.
constexpr std::string_view kAnswers[] = {"chat.reply", "query.news", "query.time", "query.web"};

// What a question for the time may ask that is the same in every city.
constexpr std::string_view kWithoutPlace[] = {"date_of",    "day_of",        "days_until", "holiday_next",
                                              "holiday_on", "holidays_next", "school_next"};

// SwitchedBy notes devices for these commands alone, so a done action of another kind leaves the
// devices noted before in place.
constexpr std::string_view kSwitched[] = {"device.off", "device.on", "light.set"};

// The longer ones first.
constexpr std::string_view kOpeners[] = {
    "und was ist mit ",
    "und wie ist es mit ",
    "und wie sieht es mit ",
    "was ist mit ",
    "wie ist es mit ",
    "und ",
    "and what about ",
    "and how about ",
    "what about ",
    "how about ",
    "and ",
};

// What is about the conversation and no part of it: "Danke", "Wie bitte?"
bool IsAside(const core::Card& card) {
  // Looks at the first action alone; a card without actions is an aside by its path or not at all.
  return card.path == core::path::kSystem || (!card.actions.empty() && card.actions.front().capability == "feedback");
}

// The clause that asks for the time: in "Wie spät ist es, und mach das Licht im Bad aus" no place is asked about.
std::string_view TimeQuestion(std::string_view text) {
  // A clause ends at a punctuation mark or at "und" or "and" with white space on both sides, so
  // "Hund" or "Sand" does not cut it.
  static const Expression kEnds(R"([.,;:!?]|\s(?:und|and)\s)");
  const auto asks = [](std::string_view clause) {
    return std::ranges::any_of(words::Tokens(clause), words::IsTimeWord, &words::Token::word);
  };
  size_t start = 0;
  for (const Match& end : kEnds.FindAll(text)) {
    const std::string_view clause = text.substr(start, end.start() - start);
    if (asks(clause)) return clause;
    // Continues behind the separator. For ", und " the comma ends one clause and " und " the next,
    // which is empty and asks nothing.
    start = end.start() + end[0].size();
  }
  // When no earlier clause has a time word, the last one is returned unchecked, which is also the
  // whole text if nothing separates it.
  return text.substr(start);
}

bool IsDone(const core::Action& action) { return action.status == core::status::kDone; }

// Whether the action told something that the speaker may want on the phone. Lists of mails and messages are no such
// thing, a mail read out in full is.
bool HasTold(const core::Action& action) {
  const std::string_view capability = action.capability;
  if (!IsDone(action) || capability == "query.messages") return false;
  if (capability == "query.mail") return action.params.Text("what") == "full";
  // A chat reply that says it cannot help is marked with "cannot" and gives the speaker nothing
  // worth sharing.
  if (capability == "chat.reply") return !action.params.Flag("cannot");
  return capability.starts_with("query.");
}

// Whether it holds what others wrote to the user.
bool IsPrivate(const core::Card& card, const core::Session& before) {
  constexpr std::string_view kPrivate[] = {"mail.ask", "mail.search", "query.mail", "query.messages"};
  return std::ranges::any_of(card.actions, [&](const core::Action& action) {
    if (!IsDone(action)) return false;
    // A repetition is as private as what it repeats. Without this, "Wie bitte?" after a mail would
    // clear the mark, and the next "Wie bitte?" could read the mail out in a public room.
    return action.capability == "system.repeat" ? before.last_is_private : Contains(kPrivate, action.capability);
  });
}

}  // namespace

core::Session Recall(const Parts& parts, const core::Request& request) {
  const Time now = parts.now();
  core::Session session = parts.sessions.Get(core::SessionKey(request), now).value_or(core::Session());
  // Goes over pointers to both members so that each can be reset in place. A question that expires
  // exactly now still counts.
  for (std::shared_ptr<const core::Question>* const question : {&session.question, &session.closed}) {
    if (*question != nullptr && (*question)->expires < now) *question = nullptr;
  }
  std::erase_if(session.history, [&](const core::Turn& turn) { return now - turn.at > parts.windows.dialog; });
  return session;
}

std::shared_ptr<const core::DeviceRef> SwitchedBy(const core::Action& action, const Time& at) {
  std::vector<std::string> entities = action.params.Texts("entities");
  // Handed-over and failed actions switch nothing yet, and without entities there is nothing that
  // "es" could refer to.
  if (!IsDone(action) || !Contains(kSwitched, action.capability) || entities.empty()) return nullptr;
  return std::make_shared<const core::DeviceRef>(
      core::DeviceRef{.entities = std::move(entities), .where = action.params.Text("spoken_where"), .at = at});
}

// A card without words keeps the last words, their privacy mark and the item to share as they
// were; devices and domains are noted all the same.
void NoteHeard(const Road& road, const Context& ctx, const core::Card& card, core::Session& session) {
  if (!card.spoken.empty()) {
    // Must come before the session's mark is changed elsewhere: for a repetition IsPrivate reads
    // the old value of the very field that is set here.
    session.last_is_private = IsPrivate(card, session);
    session.last_spoken = card.spoken;
    if (!IsAside(card) && std::ranges::any_of(card.actions, HasTold)) {
      session.share = std::make_shared<core::ShareItem>(
          core::ShareItem{.text = card.spoken, .kind = "answer", .at = card.recorded_at});
    }
  }
  for (const core::Action& action : card.actions) {
    // Later actions overwrite earlier ones, so after "Licht an und Heizung aus" the last action
    // that SwitchedBy accepts is what remains.
    if (auto switched = SwitchedBy(action, card.recorded_at)) session.last_device = std::move(switched);
  }
  for (const std::unique_ptr<Domain>& domain : road.domains()) {
    // The result is dropped on purpose: an error from one domain does not keep the next from
    // noting its part.
    const Result<> noted = Do("finished", [&] { domain->Finished(ctx, card, session); });
  }
}

Reply SayAgain(const Command& command) {
  const core::Session& session = command.session();
  // The mark belongs to the last words as a whole, so one private action on a card withholds all
  // that the card said.
  if (session.last_is_private && !command.is_private()) {
    return End(command, core::status::kRejected, "only for the owner, not from a public room", "private");
  }
  Reply reply = End(command, core::status::kDone);
  reply.say = session.last_spoken;
  return reply;
}

bool IsAnswer(const core::Action& action) { return Contains(kAnswers, action.capability); }

// Three outcomes: an aside or a handed-over answer leaves the history alone, a spoken answer that
// is done extends it, and everything else clears it. A card with two actions clears it, too, since
// a follow-up could not tell which one it means.
void AddTurn(const core::Request& request, const core::Card& card, const Time& now, core::Session& session) {
  if (IsAside(card)) return;
  std::vector<core::Turn>& history = session.history;
  if (request.mode != core::mode::kInteractive || card.actions.size() != 1) return history.clear();
  const core::Action& action = card.actions.front();
  // Has to stand before the next check, which would take the unfinished answer for the end of the
  // conversation and clear the turns. Road::Settle calls this method again when the answer is
  // there.
  if (IsAnswer(action) && action.status == core::status::kHandedOver) return;  // it is added with its answer
  if (!IsDone(action) || !IsAnswer(action) || card.spoken.empty()) return history.clear();
  history.push_back({.question = request.text,
                     .answer = card.spoken,
                     .capability = action.capability,
                     .what = action.params.Text("what"),
                     .at = now});
  if (history.size() > kMostTurns) history.erase(history.begin());
}

bool IsElliptic(std::string_view utterance) {
  std::string text = text::Lower(text::OneLine(utterance));
  // Commas go first so that "Und, was ist mit morgen?" still begins with one of the openers.
  std::erase(text, ',');
  // With nothing but such characters the search gives npos, and adding one makes it 0, so the text
  // becomes empty and matches no opener.
  text.erase(text.find_last_not_of(" ?.!") + 1);
  // The order of the openers decides the count: "und wie ist es mit tokio" leaves one word behind
  // its long opener, but five behind "und ", which would be too many.
  const auto* const opener =
      std::ranges::find_if(kOpeners, [&](std::string_view opener) { return text.starts_with(opener); });
  if (opener == std::end(kOpeners)) return false;
  constexpr size_t kMostWords = 3;  // behind the opener
  const size_t words = text::Words(std::string_view(text).substr(opener->size())).size();
  // "Und morgen?" has one word behind "und " and is elliptic; "Und mach das Licht aus" has four
  // and stands for itself.
  return words > 0 && words <= kMostWords;
}

bool MayContinue(const Parts& parts, const core::Request& request, const core::Session& session) {
  // Holding the pointer keeps the card alive during the call below, which gets null when there is
  // no such card.
  const store::Cards::CardPtr last = parts.cards.Card(session.last_card);
  return words::MayContinue(request, session, last.get(), parts.windows.dialog);
}

// Gives nothing unless the last turn was about the time and the utterance names a known city, so
// that other readings can still be tried. The zone is not set here; PlaceTimes does that.
std::optional<core::Understanding> TimeFollowUp(std::string_view utterance, std::span<const core::Turn> history) {
  if (history.empty() || history.back().capability != "query.time") return std::nullopt;
  const std::string_view place = facts::FollowUp(utterance);
  if (facts::Lookup(place) == nullptr) return std::nullopt;
  // What was asked last is asked again for the new place, and a turn that did not say counts as a
  // question for the time of day.
  const std::string& what = history.back().what;
  core::Intent intent{.capability = "query.time",
                      .spans = {{"place", std::string(place)}, {"what", what.empty() ? "time" : what}}};
  return core::Understanding{.intents = {std::move(intent)}, .path = core::path::kFastPath};
}

void PlaceTimes(const core::Request& request, core::Understanding& understanding) {
  const bool is_alone = understanding.intents.size() == 1;
  for (core::Intent& intent : understanding.intents) {
    // A date or a holiday is left as it is, so a word that looks like an unknown place cannot put
    // such a question out of scope.
    if (intent.capability != "query.time" || Contains(kWithoutPlace, words::Said(intent, "what"))) continue;
    const auto said = intent.spans.find("place");
    // Beside other commands only the clause about the time is searched; otherwise "im Bad" of a
    // lamp could be taken for the city.
    const std::string_view question = is_alone ? std::string_view(request.text) : TimeQuestion(request.text);
    // A place that was already understood goes before one found in the text. With neither, the
    // question keeps no place and no zone.
    const std::string place(said != intent.spans.end() ? std::string_view(said->second) : facts::PlaceIn(question));
    if (place.empty()) continue;
    const facts::City* city = facts::Lookup(place);
    if (city == nullptr && !is_alone) continue;  // what else was said is not lost for it
    if (city == nullptr) {
      // Replaces the understanding that the loop is walking over: `intent` and `said` are gone
      // after it, so the method has to return at once. Path and model are kept, the intents are
      // not.
      understanding = {.path = understanding.path, .out_of_scope = true, .model = understanding.model};
      return;
    }
    // Overwrites the spoken form with the city's name in the request's language.
    intent.spans["place"] = city->Name(request.language);
    intent.spans["zone"] = city->zone;
  }
}

}  // namespace kesp::pipeline
