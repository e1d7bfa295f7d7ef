#include "pipeline/verify/messages.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/clauses.h"
#include "pipeline/verify/features.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/message_request.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/reported.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::u32string_view kLooseMarks = U",:;–—-";  // at the ends of a message
constexpr std::string_view kMessage = "message.send";

bool IsMessage(const Intent& intent) { return intent.capability == kMessage; }

// Whether words of an intent stand in the utterance, and all of them at places that are `inside`.
template <class Inside>
bool OnlyWhere(Scene& scene, const Intent& intent, const Inside& inside) {
  bool found = false;
  for (const auto& [slot, said] : intent.spans) {
    const std::vector<Span>& places = scene.Places(said);
    if (!std::ranges::all_of(places, inside)) return false;
    found = found || !places.empty();
  }
  return found;
}

bool OnlyIn(Scene& scene, const Intent& intent, const Span& part) {
  return OnlyWhere(scene, intent, [&](const Span& place) { return part.Holds(place); });
}

// Whether a clause commands or asks something of its own. Only at the start of a sentence it may not.
bool IsCommand(const Scene& scene, const Span& clause) {
  return scene.utterance.SentenceOf(clause.start).start < clause.start ||
         OwnCommand(scene, clause.In(scene.utterance.text));
}

// Whether a command beside this part, and beside the messages, was not understood: no intent has words in it.
bool LeavesCommand(Scene& scene, const Span& part) {
  return std::ranges::any_of(scene.clauses(), [&](const Span& clause) {
    return !part.Holds(clause) && !scene.InTextOf(kMessage, clause) && IsCommand(scene, clause) &&
           std::ranges::none_of(scene.intents, [&](const Intent& intent) { return StandsIn(scene, intent, clause); });
  });
}

// What the recipient gets: the words before the next command. All that follows a colon is dictated, unless something
// else was understood in it.
Span TextOf(Scene& scene, const MessageRequest& request) {
  const std::string_view utterance = scene.utterance.text;
  const bool is_dictated = text::Trim(utterance.substr(request.text)).starts_with(':');
  Span words = {request.text, request.clause.end};
  for (const Span& clause : scene.clauses()) {
    if (clause.start < words.end) continue;
    const auto has_words = [&](const Intent& intent) { return StandsIn(scene, intent, clause); };
    if (std::ranges::any_of(scene.intents, has_words)) break;
    if (!is_dictated && IsCommand(scene, clause)) break;
    words.end = clause.end;
  }
  const std::string_view said = WithoutMarks(words.In(utterance), kLooseMarks);
  const auto start = static_cast<size_t>(said.data() - utterance.data());
  return {start, start + said.size()};
}

// "Sag Anna morgen ab" tells her nothing, nor do "Schreib Anna auf" and "Sag Anna nichts davon". Behind a mark or
// "dass" all is told.
bool IsTold(const Scene& scene, const MessageRequest& request, const Span& text) {
  constexpr std::string_view kNothing[] = {"nicht", "nichts", "nothing"};
  const std::span<const Token> words = scene.utterance.Within(text);
  if (words.empty() || request.is_parted) return !words.empty();
  if (Contains(kNothing, words.front().word)) return false;
  const auto belongs_to_verb = [&](const Token& token) {
    return scene.words["verify:note_particle"].Is(token.word) || scene.words["verify:particle"].Is(token.word);
  };
  return !belongs_to_verb(words.front()) && !belongs_to_verb(words.back());
}

// Whether an intent has the recipient in it and understood the sentence in another way: "Sag Anna morgen ab".
bool Names(const Intent& intent, std::string_view person) {
  return std::ranges::any_of(intent.spans, [&](const auto& span) {
    return span.first != "person" && !words::Places(span.second, person).empty();
  });
}

// Whether the model found somebody else than the request names, and is wrong: not in the utterance, or in the text.
// Whom it found behind a correction stays.
bool IsWrong(Scene& scene, std::string_view person, const MessageRequest& request) {
  if (request.is_corrected) return true;
  return request.is_sure && std::ranges::all_of(scene.Places(person), [&](const Span& place) {
           const Span between = {request.person.end, place.start};
           return request.person.end <= place.start &&
                  !scene.words["verify:correction"].In(between.In(scene.utterance.text));
         });
}

// The request that this message comes from. Most often it names the same recipient. Of one message alone the recipient
// may be wrong, and one without any comes from where its text stands.
std::optional<MessageRequest> RequestOf(Scene& scene, const Intent& message) {
  const std::string_view person = Said(message, "person");
  std::vector<MessageRequest> requests = MessageRequests(scene, person);
  const std::vector<Span>& places = scene.Places(Said(message, "text"));
  const auto has_text = [&](const MessageRequest& request) {
    return std::ranges::any_of(places, [&](const Span& place) { return request.clause.Holds(place); });
  };
  const auto known = std::ranges::find_if(requests, &MessageRequest::is_known);
  if (known != requests.end()) {
    // "Frag Anna, ob …, und schreib Max, dass Anna kommt": the second is for Max.
    const auto other = std::ranges::find_if(requests, has_text);
    const bool has_own = known->is_parted && !scene.utterance.Within({known->text, known->clause.end}).empty();
    const bool is_other = other != requests.end() && other->is_sure && !other->is_known && !has_text(*known);
    return has_own && is_other ? *other : *known;
  }

  const bool is_alone = std::ranges::count_if(scene.intents, IsMessage) == 1;
  std::erase_if(requests, [&](const MessageRequest& request) {
    return !person.empty() && !(is_alone && IsWrong(scene, person, request));
  });
  const auto around = std::ranges::find_if(requests, has_text);
  if (around != requests.end()) return *around;
  return requests.size() == 1 ? std::optional(requests.front()) : std::nullopt;
}

void RepairRecipient(Scene& scene, Intent& message, const MessageRequest& request) {
  if (request.is_known) return;
  if (Said(message, "person").empty()) {
    scene.Note("V01", "recipient from the utterance");
  } else if (request.is_corrected) {
    scene.Note("V05", "recipient after the correction");
  } else {
    scene.Note("V01", "recipient after the verb");
    message.spans.erase("text");  // may begin behind the wrong one: "Schreib Anna Peter kommt"
  }
  message.spans["person"] = request.person.In(scene.utterance.text);
}

// Fills an empty text, and cuts the request off one that begins with it: "Schreib Anna, dass ich komme".
void RepairText(Scene& scene, Intent& message, const MessageRequest& request) {
  const auto is_command = [&](const Span& place) {
    return request.clause.start <= place.start && place.start < request.text;
  };
  const std::vector<Span>& places = scene.Places(Said(message, "text"));
  Span text = TextOf(scene, request);
  if (!Said(message, "text").empty()) {
    if (places.empty() || !std::ranges::all_of(places, is_command)) return;
    text.end = std::max(text.start, places.front().end);
  }
  const std::string_view words = WithoutMarks(text.In(scene.utterance.text), kLooseMarks);
  message.spans.erase("text");
  if (words.empty()) return;
  message.spans["text"] = words;
  scene.Note("V01", "text from the utterance");
}

// Whether all that follows is for the recipient: "Schreib Anna: ruf Oma an und kauf Milch", "Tell Max to …".
bool IsForRecipient(const Scene& scene, const Span& text) {
  const std::span<const Token> before = scene.utterance.Within({0, text.start});
  return before.empty() || before.back().word == "to" ||
         HasMark(Span{before.back().place.end, text.start}.In(scene.utterance.text), U":");
}

// Whether a clause of a message is plainly for kesp, and neither asks nor tells the recipient: "… und mach das Licht
// aus", but not "… und mach dir das Licht an". Short words such as "an" stand in many other sentences.
bool IsForKesp(const Scene& scene, const Span& clause) {
  constexpr std::string_view kRecipient[] = {"dein", "deine", "deinen", "dich", "dir", "du", "you", "your"};
  constexpr size_t kShort = 3;
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  const auto steers = [&](const Token& token) {
    return scene.words["verify:reminder_word"].Is(token.word) ||
           (token.word.size() > kShort && scene.words["verify:device_word"].Is(token.word));
  };
  return !CommandIn(scene, clause).asks && std::ranges::any_of(tokens, steers) &&
         std::ranges::none_of(tokens, [&](const Token& token) { return Contains(kRecipient, token.word); });
}

// "… that I'm late and turn off the lights" ends before the lights when these were understood as well, and is doubted
// when they were not. To-dos and things to buy may be for the recipient, unless the message is reported.
void EndBeforeCommand(Scene& scene, Intent& message) {
  constexpr std::string_view kForBoth[] = {"list.add", "todo.create"};
  const std::string_view utterance = scene.utterance.text;
  const bool is_reported = words::LeadingClause(Said(message, "text"), scene.words).has_value();
  const std::vector<Span> clauses = Clauses(scene.utterance, {}, scene.words);
  for (const Span& place : scene.Places(Said(message, "text"))) {
    if (!is_reported && IsForRecipient(scene, place)) continue;
    size_t end = place.start;
    for (const Span& clause : clauses) {
      const auto commands = [&](const Intent& intent) {
        return !IsMessage(intent) && (is_reported || !Contains(kForBoth, intent.capability)) &&
               OnlyIn(scene, intent, clause);
      };
      const bool is_inside = clause.start > place.start && place.Holds(clause);
      if (is_inside && std::ranges::any_of(scene.intents, commands)) {
        message.spans["text"] = Span{place.start, end}.In(utterance);
        scene.Note("V01", "text before the next command");
        return scene.Divide();
      }
      if (is_inside && IsForKesp(scene, clause)) {
        scene.Demote(message, "V01", "a command in the text");
        return;
      }
      end = std::max(end, clause.end);
    }
  }
}

// Takes "mit einem Herz" off the end of a text that says more.
std::string WithoutEmoji(std::string_view text, std::string_view emoji) {
  constexpr std::string_view kJoining[] = {"a",     "an",    "and", "ein", "eine", "einem",
                                           "einen", "einer", "mit", "und", "with"};
  const std::vector<Span> places = words::Places(text, emoji);
  if (places.empty() || !WithoutMarks(text.substr(places.back().end), U".!").empty()) return std::string(text);
  const std::vector<Token> tokens = words::Tokens(text.substr(0, places.back().start));
  std::span<const Token> rest = tokens;
  while (!rest.empty() && Contains(kJoining, rest.back().word)) rest = rest.first(rest.size() - 1);
  if (rest.empty()) return std::string(text);
  const size_t end = rest.size() < tokens.size() ? tokens[rest.size()].place.start : places.back().start;
  return std::string(WithoutMarks(text.substr(0, end), U","));
}

// Takes from the words around a message which account it leaves from, and the emoji that it ends with.
void TakeVia(Scene& scene, Intent& message) {
  if (!scene.background.message_via) return;
  const std::string_view utterance = scene.utterance.text;
  const std::vector<Span>& places = scene.Places(Said(message, "text"));
  Span part = {0, utterance.size()};
  if (!places.empty()) {
    const Span& text = places.front();
    part = {scene.ClauseOf(text.start).start, std::max(text.end, scene.ClauseOf(text.end - 1).end)};
  }
  for (const auto& [slot, said] : scene.background.message_via(part.In(utterance))) {
    if (!Said(message, slot).empty()) continue;
    message.spans[slot] = said;
    if (slot == "emoji") message.spans["text"] = WithoutEmoji(Said(message, "text"), said);
    scene.Note("V30", slot + " from the utterance");
  }
}

// Tells a text in reported speech from one that goes out as it is. A model may leave the "dass" before it out.
void FindReported(Scene& scene, Intent& message) {
  const std::string_view text = Said(message, "text");
  std::optional<words::ReportedClause> clause = words::LeadingClause(text, scene.words);
  if (!clause) {
    for (const Span& place : scene.Places(text)) {
      const std::span<const Token> before = scene.utterance.Within({0, place.start});
      if (before.empty() || !scene.words["verify:reported"].Is(before.back().word)) continue;
      clause = words::ReportedClause{before.back().word, std::string(text)};
    }
  }
  if (!clause) return;
  message.spans["clause"] = std::move(clause->word);
  message.spans["reported"] = std::move(clause->content);
  scene.Note("V01", "reported speech");
}

// The word that opens the command in which the intent stands.
std::string_view VerbOf(Scene& scene, const Intent& intent) {
  const std::span<const Token> words = CommandIn(scene, ClauseOf(scene, intent)).words;
  return words.empty() ? "" : std::string_view(words.front().word);
}

// Whether this stands in a message, behind the words that ask for it. What is said before them may also be a command:
// "Move lunch to three and tell Tom".
bool IsDictated(Scene& scene, const Span& part) {
  return std::ranges::any_of(scene.intents, [&](const Intent& intent) {
    return IsMessage(intent) && std::ranges::any_of(scene.Places(Said(intent, "text")), [&](const Span& text) {
             const Span before = {scene.utterance.SentenceOf(text.start).start, text.start};
             return text.Holds(part) && scene.words["verify:message_verb"].In(before.In(scene.utterance.text));
           });
  });
}

// Whether the intent was only dictated. Where another command was not understood, it may be that one's: "…, dass wir
// Milch brauchen, und setz sie auf die Liste".
bool IsOnlyDictated(Scene& scene, const Intent& intent) {
  return !IsMessage(intent) && !scene.OnlyAnswers(intent) &&
         OnlyWhere(scene, intent, [&](const Span& place) { return IsDictated(scene, place); }) &&
         !LeavesCommand(scene, {});
}

// Whether one intent has behind the correction what the other has before it and nowhere else, but in longer words:
// "milk, I mean oat milk".
bool IsPutRight(Scene& scene, const Intent& earlier, const Intent& later, const Span& correction) {
  for (const auto& [slot, said] : earlier.spans) {
    const std::string_view right = Said(later, slot);
    if (text::EqualIgnoringCase(text::Trim(said), right)) continue;
    const std::vector<Span>& places = scene.Places(said);
    const std::vector<Span>& longer = scene.Places(right);
    const auto is_gone = [&](const Span& place) {
      return place.end <= correction.start ||
             std::ranges::any_of(longer, [&](const Span& other) { return other.Holds(place); });
    };
    if (places.empty() || places.front().end > correction.start || !std::ranges::all_of(places, is_gone)) return false;
  }
  bool is_other = false;
  for (const auto& [slot, said] : later.spans) {
    if (text::EqualIgnoringCase(text::Trim(said), Said(earlier, slot))) continue;
    const std::vector<Span>& places = scene.Places(said);
    if (places.empty() || places.back().start < correction.end) return false;
    is_other = true;
  }
  return is_other;
}

// Whether nothing else was said between an intent and the correction: of "Milch und Brot, nein, Butter" the milk stays.
bool IsRightBefore(Scene& scene, const Intent& intent, const Span& correction) {
  size_t end = 0;
  for (const auto& [slot, said] : intent.spans) {
    for (const Span& place : scene.Places(said)) {
      if (place.end <= correction.start) end = std::max(end, place.end);
    }
  }
  const std::span<const Token> between = scene.utterance.Within({end, correction.start});
  return between.empty() || (!Contains(kConnectors, between.front().word) &&
                             !HasMark(Span{end, between.front().place.start}.In(scene.utterance.text)));
}

// Makes the message of a request, in the place of one intent at most. Where one names the recipient, the model had
// something else in mind.
bool PutMessage(Scene& scene, const MessageRequest& request) {
  const std::string_view utterance = scene.utterance.text;
  const std::string_view person = request.person.In(utterance);
  const Span text = TextOf(scene, request);
  const Span whole = {request.clause.start, text.end};
  if (!request.is_sure || !IsTold(scene, request, text) || LeavesCommand(scene, whole)) return false;
  if (std::ranges::any_of(scene.intents, [&](const Intent& intent) { return Names(intent, person); })) return false;

  const auto is_inside = [&](const Intent& intent) {
    return scene.clauses().size() <= 1 || OnlyIn(scene, intent, whole);
  };
  const auto is_said_before = [&](const Intent& intent) { return StandsIn(scene, intent, {0, whole.start}); };
  if (std::ranges::count_if(scene.intents, is_inside) > 1) return false;
  auto place = std::ranges::find_if(scene.intents, is_inside);
  const bool is_new = place == scene.intents.end();
  if (!is_new && scene.OnlyAnswers(*place) && place->capability != "calc") return false;

  scene.Note("V04", Format("message instead of {}", is_new ? "out_of_scope" : place->capability));
  if (is_new) place = scene.intents.emplace(std::ranges::find_if_not(scene.intents, is_said_before));
  *place = {.capability = std::string(kMessage),
            .spans = {{"person", std::string(person)}, {"text", std::string(text.In(utterance))}}};
  if (!request.channel.empty()) place->spans["channel"] = request.channel;
  if (!request.is_parted) scene.Demote(*place, "V04", "may be no message");  // "Tell Max a story"
  return true;
}

}  // namespace

void MessageFromVerb(Scene& scene) {
  if (std::ranges::any_of(scene.intents, IsMessage)) return;
  for (const MessageRequest& request : MessageRequests(scene, "")) {
    if (PutMessage(scene, request)) return;
  }
}

void MessageChecks(Scene& scene, Intent& intent) {
  if (!IsMessage(intent)) return;
  const std::optional<MessageRequest> request = RequestOf(scene, intent);
  if (request) {
    RepairRecipient(scene, intent, *request);
    RepairText(scene, intent, *request);
    if (Said(intent, "channel").empty() && !request->channel.empty()) intent.spans["channel"] = request->channel;
  }
  EndBeforeCommand(scene, intent);
  if (Said(intent, "person").empty()) scene.Demote(intent, "V01", "no recipient");
  if (Said(intent, "text").empty()) {
    scene.Demote(intent, "V01", "no text");
    return;
  }
  constexpr std::string_view kReact[] = {"react", "reagier", "reagiere"};  // "… auf Annas Nachricht mit einem Herz"
  const std::string_view verb = VerbOf(scene, intent);
  if (scene.background.message_via && Contains(kReact, verb)) {
    scene.Demote(intent, "V31", "a reaction, not a message");
  }
  TakeVia(scene, intent);
  FindReported(scene, intent);
  Features(scene, intent, verb);
}

void InsideMessage(Scene& scene) {
  std::vector<Intent> kept;
  for (const Intent& intent : scene.intents) {
    if (IsOnlyDictated(scene, intent)) {
      scene.Note("V04", intent.capability + " is the message text");
    } else {
      kept.push_back(intent);
    }
  }
  scene.intents = std::move(kept);
}

void Superseded(Scene& scene) {
  for (const Span& correction : scene.corrections) {
    const std::vector<Intent> all = scene.intents;
    std::erase_if(scene.intents, [&](const Intent& earlier) {
      const bool is_replaced =
          IsRightBefore(scene, earlier, correction) && std::ranges::any_of(all, [&](const Intent& later) {
            return later.capability == earlier.capability && IsPutRight(scene, earlier, later, correction);
          });
      if (is_replaced) scene.Note("V05", earlier.capability + " corrected away");
      return is_replaced;
    });
  }
}

}  // namespace kesp::pipeline::verify
