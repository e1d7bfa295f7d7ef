/*
 * Works out which person, chat or message a sentence about chat messages means. An object is made
 * for one command and looks at the messages its session remembers, provided they were read out
 * recently; otherwise both lists stay empty and every question about heard messages ends in
 * nothing. Names go to the directory first and then to the contacts of the book, and a pronoun
 * falls back on recent people and at last on the writer heard last. Where several answers are
 * possible the result stays uncertain, so that the caller asks. The free functions hold the rules
 * about ids, certainty and the way of a message that the callers share.
 */
#include "pipeline/messaging/meant.h"

#include <algorithm>
#include <memory>
#include <ranges>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "messaging/names.h"
#include "pipeline/road/recent.h"
#include "pipeline/words/choice.h"

namespace kesp::pipeline {
namespace {

using core::MessageRef;
using core::PersonValue;
using core::certainty::kSure;

constexpr char kExact[] = "exact";

// Compares only the beginning, so each stage that starts like this counts.
bool IsPronoun(const PersonValue& person) { return person.stage.starts_with("pronoun"); }

// Whether people of the directory only sound or look like the name.
bool IsNamed(const PersonValue& person) {
  // A smaller rank is surer. Somebody ambiguous still counts as named, so the choices of the
  // directory win over contacts. A mere likeness does not, and a contact of that name may take its
  // place.
  constexpr std::string_view kAlike[] = {"fuzzy", "phonetic", "phonetic_fuzzy"};
  return core::Rank(person.certainty) <= core::Rank(core::certainty::kAmbiguous) && !Contains(kAlike, person.stage);
}

// A name as it is said in a sentence, without what is none of it: "die Familiengruppe" and "Gruppe Familie" are the
// group "familie".
struct Bare {
  std::string name;
  bool is_group = false;
};

// "die Familiengruppe" leaves "familien" and marks a group; the joining letter is left for
// Contacts to take off. "die Gruppe" leaves an empty name that is still marked.
Bare Strip(std::string_view said) {
  // The order matters: "gruppenchat" has to come off before "chat" is tried, or
  // "familiengruppenchat" would leave "familiengruppen".
  constexpr std::string_view kGroups[] = {"gruppe", "gruppenchat", "chat", "group"};
  constexpr std::string_view kLeading[] = {"an", "das", "dem", "den", "der", "die", "in", "our", "the", "to", "unsere"};
  const std::string normalized = messaging::NormalizeName(said);
  Bare bare;
  std::vector<std::string> words;
  for (std::string_view word : text::Words(normalized)) {
    // The loop goes on after a hit, so "chatgruppe" loses first "gruppe" and then "chat", and
    // nothing is left of it.
    for (const std::string_view group : kGroups) {
      if (!word.ends_with(group)) continue;
      word.remove_suffix(group.size());
      bare.is_group = true;
    }
    // These words are dropped wherever they stand, not only in front.
    if (!word.empty() && !Contains(kLeading, word)) words.emplace_back(word);
  }
  bare.name = text::Join(words, " ");
  return bare;
}

}  // namespace

Meant::Meant(const Road& road, const messaging::Config& config, const messaging::Book& book, const Command& command)
    : road_(road), config_(config), book_(book), command_(command) {
  const std::shared_ptr<const core::MessageContext>& messages = command.session().messages;
  if (messages == nullptr) return;
  const Duration age = command.request().recorded_at - messages->at;
  // Messages that were read out too long ago are treated as if there were none.
  if (age > road.parts().windows.pronoun) return;
  // These are views into the message context of the session, which has to stay alive and unchanged
  // as long as this object is used.
  heard_ = messages->items;
  // Without a list of its own, what was heard is the list, so HeardAt can always count in this
  // one.
  listed_ = messages->listed.empty() ? heard_ : std::span(messages->listed);
}

PersonValue Meant::Person(std::string_view name) const {
  // An id is taken at its word and never goes through the search for names.
  if (IsContact(name)) return ById(name, "");
  PersonValue person = road_.Person(command_, name, core::PersonPurpose::kMessage);
  if (IsPronoun(person) && !IsFound(person)) {
    const std::vector<std::string> recent = RecentPeople(road_.parts(), command_.request(), command_.session());
    // The road left the pronoun open, but the person spoken of last is one whom only chats know.
    if (!recent.empty() && IsContact(recent.front())) {
      PersonValue named = ById(recent.front(), "");
      // The stage is kept so that callers can still see that a pronoun was said.
      named.stage = person.stage;
      return named;
    }
    // If mails were heard last, or somebody else was spoken of last, the pronoun does not mean the
    // writer of a chat message. An empty first entry is nobody and does not count.
    const bool is_another = IsMailLast(command_.session()) || (!recent.empty() && !recent.front().empty());
    const std::optional<MessageRef> last = is_another ? std::nullopt : LastHeard();
    if (!last) return person;
    PersonValue writer = Sender(*last);
    writer.stage = person.stage;
    return writer;
  }
  // Contacts are only tried for a name that the directory does not have or merely finds similar.
  if (IsNamed(person) || IsPronoun(person)) return person;
  const std::vector<messaging::Contact> contacts = Contacts(name);
  if (contacts.empty()) return person;
  if (contacts.size() == 1) return ById(contacts.front().id, contacts.front().name);
  // Several contacts share the name. They become the choices that AskWho offers.
  person = {.person_class = "unknown",
            .certainty = core::certainty::kAmbiguous,
            .stage = "contact",
            .reason = "several contacts"};
  for (const messaging::Contact& contact : contacts) person.candidates.push_back({contact.name, contact.id});
  return person;
}

// Goes from strict to loose: the name as said, then without articles and words for a group, then
// without a joining letter. The first step that finds something ends the search.
std::vector<messaging::Contact> Meant::Contacts(std::string_view name) const {
  std::vector<messaging::Contact> contacts = book_.Named(name);
  if (!contacts.empty()) return contacts;
  const auto [bare, is_group] = Strip(name);
  if (bare.empty()) return {};
  contacts = book_.Named(bare);
  // "Vereinsgruppe" was stripped to "vereins", which nobody is called; without the last letter it
  // is "verein". Only done when the name alone found nothing, since a group may really end in n or
  // s.
  const bool is_joined = is_group && (bare.ends_with('n') || bare.ends_with('s'));  // "Vereinsgruppe"
  if (contacts.empty() && is_joined) contacts = book_.Named(std::string_view(bare).substr(0, bare.size() - 1));
  // Whoever says "Gruppe" does not mean a person of the same name.
  if (is_group) std::erase_if(contacts, [](const messaging::Contact& contact) { return !contact.group; });
  return contacts;
}

// The result is sure in any case, because an id was given. What is looked up here is only the name
// and the class.
PersonValue Meant::ById(std::string_view id, std::string_view name) const {
  PersonValue person = {.id = std::string(id), .name = std::string(name), .certainty = kSure, .stage = kExact};
  if (IsContact(id)) {
    const std::vector<const messaging::Endpoint*> chats = book_.Of(id);
    if (person.name.empty() && !chats.empty()) person.name = chats.front()->name;
    person.person_class = id.starts_with("group:") ? "group" : config_.discovered_class;
    return person;
  }
  PersonValue known = road_.Person(command_, id, core::PersonPurpose::kMessage);
  // The directory was asked with the id as if it were a name and may answer with somebody else, so
  // the answer counts only if the id is the same.
  if (known.id == id) return known;
  person.person_class = "private";
  return person;
}

PersonValue Meant::Sender(const MessageRef& message) const {
  if (!message.person.empty()) return ById(message.person, message.name);
  const messaging::Endpoint* const chat = book_.Find(message.endpoint);
  // Without a known chat the id stays empty, which IsFound takes as nobody.
  return chat != nullptr ? ById(chat->person, chat->name) : PersonValue{.certainty = core::certainty::kNotUnderstood};
}

std::optional<MessageRef> Meant::HeardAt(std::string_view place) const {
  constexpr std::string_view kNext[] = {"naechste", "naechsten", "next"};
  constexpr std::string_view kThis[] = {"diese", "this"};
  const std::vector<std::string> words = words::AnswerTokens(place);
  // "Diese" alone is the message heard last and needs no counting.
  if (!heard_.empty() && words.size() == 1 && Contains(kThis, words.front())) return heard_.back();
  std::span<const MessageRef> among = listed_;
  // "The next one" goes on from what was heard, but only if the list holds more than that.
  if (heard_.size() < listed_.size() && words.size() == 1 && Contains(kNext, words.front())) {
    const auto current = std::ranges::find(listed_, heard_.back().message, &MessageRef::message);
    // With five listed and the first two heard, the third to the fifth remain, and the place is
    // counted from the third.
    among = {std::min(current + 1, listed_.end()), listed_.end()};
  }
  const std::optional<size_t> found = words::PlaceAmong(words, among.size());
  return found ? std::optional(among[*found]) : std::nullopt;
}

std::optional<MessageRef> Meant::LastHeard() const {
  if (heard_.empty()) return std::nullopt;
  const MessageRef& first = heard_.front();
  // In a single chat the newest message stands last, whoever wrote it.
  if (std::ranges::all_of(heard_, [&](const MessageRef& each) { return each.chat == first.chat; })) {
    return heard_.back();
  }
  const auto is_same = [&](const MessageRef& each) { return each.person == first.person; };
  // With several writers in several chats nobody can tell which is meant. Unknown writers do not
  // count as the same one.
  if (first.person.empty() || !std::ranges::all_of(heard_, is_same)) return std::nullopt;
  // A private chat goes before a group. If there are only groups, the first message is used.
  const std::optional<MessageRef> newest = Newest([](const MessageRef& each) { return !each.group; });
  return newest ? newest : WithoutDoubt(first);
}

std::optional<MessageRef> Meant::LastHeardFrom(std::string_view person) const {
  // Without this an empty id would match each message whose writer is unknown.
  if (person.empty()) return std::nullopt;
  return Newest([person](const MessageRef& each) { return each.person == person; });
}

std::optional<MessageRef> Meant::LastHeardAs(std::string_view name) const {
  const std::string said = messaging::NormalizeName(name);
  if (said.empty()) return std::nullopt;
  return Newest([&said](const MessageRef& each) {
    // Only messages without a known person are compared by name. Somebody heard as "Mia Berg" is
    // found by the full name or by "Mia".
    return each.person.empty() &&
           (messaging::NormalizeName(each.name) == said || messaging::FirstWord(each.name) == said);
  });
}

// Chats are read out with the newest one first, and the messages of each with the newest one last.
std::optional<MessageRef> Meant::Newest(const std::function<bool(const MessageRef&)>& is_meant) const {
  // The first hit names the newest chat, the search from the end then finds the newest message in
  // it. Of A1, A2, B1 the first hit is A1 and the result A2.
  const auto first = std::ranges::find_if(heard_, is_meant);
  if (first == heard_.end()) return std::nullopt;
  const auto newest_first = heard_ | std::views::reverse;
  const auto newest = std::ranges::find_if(
      newest_first, [&](const MessageRef& each) { return each.chat == first->chat && is_meant(each); });
  return WithoutDoubt(*newest);
}

MessageRef Meant::WithoutDoubt(MessageRef message) const {
  const messaging::Endpoint* const chat = book_.Find(message.endpoint);
  const bool is_doubtful = chat != nullptr && std::ranges::any_of(heard_, [&](const MessageRef& each) {
                             const messaging::Endpoint* const other =
                                 each.person == message.person ? book_.Find(each.endpoint) : nullptr;
                             return other != nullptr && messaging::MayBeTwoPeople(*chat, *other);
                           });
  // The person and the name stay. Only the chat and the message are taken away, so that nothing
  // goes to the wrong one of two people.
  if (is_doubtful) message.endpoint = message.message = "";
  return message;
}

// With no chat messages any mail was last. At the same time the chats win.
bool IsMailLast(const core::Session& session) {
  return session.writer != nullptr && (session.messages == nullptr || session.writer->at > session.messages->at);
}

bool IsContact(std::string_view id) { return id.starts_with("contact:") || id.starts_with("group:"); }

// The word alone is enough: "der Chat" counts although no name is left.
bool IsGroup(std::string_view name) { return Strip(name).is_group; }

bool IsFound(const PersonValue& person) {
  // Stricter than IsNamed, which lets somebody ambiguous pass.
  return !person.id.empty() && core::Rank(person.certainty) < core::Rank(core::certainty::kAmbiguous);
}

// Without candidates the question is an open one. Messages::FoundNothing recognizes by this that
// the chats know nobody of the name.
Reply AskWho(Command command, const PersonValue& person) {
  command.action.reason = "person not certain";
  command.action.certainty = person.certainty;
  return Ask(command, {.slot = "person", .choices = person.candidates});
}

std::optional<messaging::Default> WayIn(const messaging::Config& config, const Command& command) {
  // Either part may be missing, which leaves a blank at one end for Trim to remove.
  const std::string account = Format("{} {}", command.Said("account"), command.Said("identity"));
  return config.ParseVia(command.Said("channel"), text::Trim(account));
}

Reply RefuseWay(Command command) {
  const std::string said =
      Format("{} {} {}", command.Said("account"), command.Said("identity"), command.Said("channel"));
  // Keeps the words that were said, so that the answer can name what nobody knows.
  command.action.params.Set("identity_unknown", text::OneLine(said));
  return End(command, core::status::kRejected, "no such account");
}

void ForgetWay(core::Intent& message) {
  // All four go together, or a remainder of the old way would be mixed with the new one.
  for (const char* const slot : {"account", "channel", "endpoint", "identity"}) message.spans.erase(slot);
}

std::optional<core::Intent> Rerouted(const messaging::Config& config, core::Intent message, std::string_view answer) {
  // Words of agreement or refusal may come first, then a preposition and at most three words.
  // "Nein, lieber per Signal bitte" gives "Signal", since the shortest match leaves "bitte"
  // outside. "Ich komme per Bahn" does not match, because "ich" is none of the leading words.
  static const Expression kWay(
      R"((?i)^(?:(?:nein|nee|no|ja|yes|ach|aber|but|doch|lieber|besser|bitte|actually|rather|better|please|)"
      R"(schicke?|send|es|sie|it)[\s,]+)*)"
      R"((?:per|über|via|auf|mit|vom|von|als|on|over|by|from|using|as\s+an?)\s+(\S+(?:\s+\S+){0,2}?))"
      R"((?:\s+(?:bitte|please|instead|stattdessen))?[.!]*$)");
  const std::optional<Match> said = kWay.Find(answer);
  if (!said) return std::nullopt;
  const bool is_mail = messaging::Canon((*said)[1]) == "mail";  // which somebody else sends
  // "Mit Anna" fits the pattern, too. What is no known way is left to be understood as another
  // kind of answer.
  if (!is_mail && !config.ParseVia("", (*said)[1])) return std::nullopt;
  ForgetWay(message);
  message.spans[is_mail ? "channel" : "identity"] = (*said)[1];
  return message;
}

}  // namespace kesp::pipeline
