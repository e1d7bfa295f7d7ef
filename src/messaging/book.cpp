/*
 * Works out who is behind each chat and answers questions about people and senders from that. A
 * chat is first described as an endpoint, then tied to a person by what the user said, the links
 * in the configuration, the phone number or the name; whoever stays unknown gets an id made from
 * the shown name. The book keeps all endpoints in one vector and indexes them by person and by
 * handle with pointers into it. Lookups rely on the order set up at construction, with the latest
 * chat of a person first.
 */
#include "messaging/book.h"

#include <algorithm>
#include <span>

#include "base/contains.h"
#include "base/text.h"
#include "messaging/names.h"

namespace kesp::messaging {
namespace {

// Begins the id of somebody who is not in the directory; the normalized name follows. Such ids
// share one map with those of the directory.
constexpr std::string_view kContact = "contact:";
constexpr std::string_view kGroup = "group:";

// A link of the messaging file in the forms that are compared.
struct Rule {
  // Brings the link into its compared form once, instead of again for each chat.
  Rule(const Link& of, std::span<const std::string> suffixes)
      : link(of),
        way{.identity = of.identity, .network = of.network},
        phone(PhoneDigits(of.phone)),
        name(NormalizeName(CleanName(of.name, suffixes))) {}

  bool NamesChat(const Endpoint& endpoint) const {
    if (link.chat.empty()) return false;
    // A link may give just the last part of a chat id: "42" fits "x/42", but not "x/142", because
    // the slash is compared too.
    return link.chat == endpoint.chat || link.chat == endpoint.alias || endpoint.chat.ends_with("/" + link.chat);
  }

  // One of handle, number or name is enough. Empty values match nothing, or a link without a
  // number would fit a chat without one.
  bool NamesPeer(const Endpoint& endpoint) const {
    return (!link.handle.empty() && text::EqualIgnoringCase(link.handle, endpoint.handle)) ||
           (!phone.empty() && phone == PhoneDigits(endpoint.phone)) ||
           (!name.empty() && name == NormalizeName(endpoint.name));
  }

  bool Fits(const Endpoint& endpoint) const {
    // A group is recognized by its chat alone, so one that is named after a person is not taken
    // for that person.
    return way.Fits(endpoint) && (NamesChat(endpoint) || (!endpoint.group && NamesPeer(endpoint)));
  }

  // Refers to the configuration, which must outlive the rule.
  const Link& link;
  const Default way;
  const std::string phone;
  const std::string name;
};

// The user's own account that a chat belongs to; empty when that cannot be told.
std::string IdentityOf(const std::vector<Identity>& identities, const Chat& chat) {
  const Identity* only = nullptr;
  int count = 0;
  for (const Identity& identity : identities) {
    if (identity.account != chat.account || identity.network != chat.network) continue;
    // The same login settles it, however many identities share the account and network.
    if (!chat.login.empty() && identity.login == chat.login) return identity.id;
    only = &identity;
    ++count;
  }
  // Without a matching login there must be exactly one candidate, and one side's login must be
  // unknown. Two identities on one account and network, or one with login "a" for a chat of "b",
  // give nothing.
  return count == 1 && (chat.login.empty() || only->login.empty()) ? only->id : "";
}

// The name comes from the chat, else from the peer, else from the handle. At most one of encrypted
// and e2ee is set: an end-to-end chat has the latter alone.
Endpoint Describe(const Chat& chat, const Config& config) {
  Endpoint endpoint{
      .network = chat.network,
      .identity = IdentityOf(config.identities, chat),
      .account = chat.account,
      .chat = chat.id,
      .group = chat.group,
      .encrypted = chat.encrypted && !chat.e2ee,
      .e2ee = chat.encrypted && chat.e2ee,
      .last_at = chat.last_at,
      .unread = chat.unread,
      .alias = chat.alias,
      .access = chat.access.empty() ? "full" : chat.access,
  };
  // What the user said about a chat is stored under this key, so its form must stay the same. A
  // "?" stands for an identity that could not be told.
  endpoint.key = (endpoint.identity.empty() ? "?" : endpoint.identity) + "|" + chat.id;
  endpoint.name = CleanName(chat.name, config.bridges.name_suffixes);
  if (!chat.peer) return endpoint;
  endpoint.handle = chat.peer->handle;
  endpoint.phone = chat.peer->phone;
  if (endpoint.name.empty()) endpoint.name = CleanName(chat.peer->name, config.bridges.name_suffixes);
  if (endpoint.name.empty()) endpoint.name = NameInHandle(endpoint.handle);
  return endpoint;
}

// Finds whose chat it is: what the user said comes before the messaging file, a number before the name that is shown.
void FindPerson(Endpoint& endpoint, const VoiceLink* said, std::span<const Rule> rules, const KnownPeople& people) {
  const auto belongs = [&endpoint](std::string_view person, std::string_view why) {
    endpoint.person = person;
    endpoint.linked = why;
  };
  if (said != nullptr && !said->person.empty() && !endpoint.group) return belongs(said->person, "voice");
  // The first link that fits wins, so their order in the configuration counts.
  const auto rule = std::ranges::find_if(rules, [&](const Rule& one) { return one.Fits(endpoint); });
  if (rule != rules.end()) return belongs(rule->link.person, "link");
  if (!endpoint.group) {
    if (const people::Entity* const person = people.ByPhone(endpoint.phone)) return belongs(person->id, "phone");
  }
  // Falls through on purpose: the name that was said replaces the shown one and is then looked up
  // in the directory. If it is found there, the tie counts as "voice", not as the weaker "name".
  if (said != nullptr && !said->name.empty()) {  // which says more than the name that is shown
    endpoint.name = said->name;
    endpoint.linked = "voice";
  }
  // A group gets its person from a link alone, never from its number or name.
  if (endpoint.group) return;
  if (const people::Entity* const person = people.ByName(endpoint.name)) {
    belongs(person->id, endpoint.linked.empty() ? "name" : "voice");
  }
}

bool IsContact(const Endpoint& endpoint) { return endpoint.person.starts_with(kContact); }

}  // namespace

// The same handle or the same number is enough. Two endpoints with neither are not the same peer,
// as nothing shows that they are.
bool IsSamePeer(const Endpoint& a, const Endpoint& b) {
  if (!a.handle.empty() && text::EqualIgnoringCase(a.handle, b.handle)) return true;
  const std::string phone = PhoneDigits(a.phone);
  return !phone.empty() && phone == PhoneDigits(b.phone);
}

// A tie through the shown name does not count, since anybody can have that name.
bool IsTied(const Endpoint& endpoint) { return !endpoint.linked.empty() && endpoint.linked != "name"; }

// True for two single chats on one network with different peers, unless both are firmly tied.
// Chats on different networks raise no doubt, as one person may well use both.
bool MayBeTwoPeople(const Endpoint& a, const Endpoint& b) {
  return !a.group && !b.group && a.network == b.network && !IsSamePeer(a, b) && !(IsTied(a) && IsTied(b));
}

// "@anna:home" gives "anna"; a handle without a colon is kept whole. The result points into the
// argument.
std::string_view NameInHandle(std::string_view handle) {
  if (handle.starts_with('@')) handle.remove_prefix(1);
  return handle.substr(0, handle.find(':'));
}

KnownPeople::KnownPeople(const people::Directory& directory) : directory_(directory) {
  // People go in before companies, and Add relies on that: a company that comes later does not
  // displace a person with the same number or name.
  for (const char* const kind : {people::kind::kPerson, people::kind::kCompany}) {
    for (const people::Entity* const owner : directory.Entities(kind)) AddNames(*owner);
  }
}

void KnownPeople::AddNames(const people::Entity& owner) {
  Add(by_name_, NormalizeName(owner.name), owner);
  for (const std::string& alias : owner.aliases) Add(by_name_, NormalizeName(alias), owner);
  for (const people::Phone& phone : owner.phones) Add(by_phone_, PhoneDigits(phone.number), owner);
  for (const people::Channel& channel : owner.channels) {
    const std::string_view network = Network(channel.kind);
    // An address counts as a phone number only on a known network other than matrix, and without
    // an "@".
    if (network.empty() || network == "matrix" || channel.address.contains('@')) continue;
    Add(by_phone_, PhoneDigits(channel.address), owner);
  }
}

// The number of a company that one person answers is that person's.
void KnownPeople::Add(Index& index, std::string key, const people::Entity& owner) {
  // Otherwise all owners whose number has no digits would meet under the empty key.
  if (key.empty()) return;
  const auto [known, is_new] = index.try_emplace(std::move(key), &owner);
  if (is_new || known->second == nullptr || known->second == &owner) return;
  // Two owners of the same kind make the key ambiguous. The null stays in the index, so a third
  // owner cannot claim it, and a lookup finds nobody instead of the wrong one.
  if (known->second->kind == owner.kind) known->second = nullptr;
}

// Null both for an unknown key and for an ambiguous one.
const people::Entity* KnownPeople::Find(const Index& index, const std::string& key) {
  const auto found = index.find(key);
  return found == index.end() ? nullptr : found->second;
}

// Lists are in the directory too, but they are nobody to write to as a person, so they count as
// not found.
const people::Entity* KnownPeople::Get(std::string_view id) const {
  const people::Entity* const entity = directory_.Get(id);
  return entity != nullptr && entity->kind != people::kind::kList ? entity : nullptr;
}

const people::Entity* KnownPeople::ByPhone(std::string_view number) const {
  return Find(by_phone_, PhoneDigits(number));
}

const people::Entity* KnownPeople::ByName(std::string_view name) const { return Find(by_name_, NormalizeName(name)); }

Book::Book(const std::vector<Chat>& chats, const KnownPeople& people, const std::map<std::string, VoiceLink>& links,
           const Config& config)
    : people_(people), config_(config) {
  // Needed during construction only; the rules refer to the links in the configuration.
  const std::vector<Rule> rules = [&config] {
    std::vector<Rule> all;
    for (const Link& link : config.links) all.emplace_back(link, config.bridges.name_suffixes);
    return all;
  }();
  endpoints_.reserve(chats.size());  // the others point into it
  for (const Chat& chat : chats) {
    Endpoint& endpoint = endpoints_.emplace_back(Describe(chat, config));
    const auto said = links.find(endpoint.key);
    FindPerson(endpoint, said == links.end() ? nullptr : &said->second, rules, people);
    if (endpoint.person.empty()) {
      // Unknown chats that show the same name share one id and thus look like one contact.
      // MayBeTwoPeople is there to tell such endpoints apart.
      endpoint.person = std::string(endpoint.group ? kGroup : kContact) + NormalizeName(endpoint.name);
    } else if (const people::Entity* const person = people.Get(endpoint.person); person != nullptr && !endpoint.group) {
      // The directory's name replaces the shown one, while a group keeps its own even when a link
      // ties it to a person.
      endpoint.name = person->name;
    }
    by_person_[endpoint.person].push_back(&endpoint);
    if (endpoint.group || endpoint.handle.empty()) continue;
    const Endpoint*& owner = by_handle_[text::Lower(endpoint.handle)];
    // The first endpoint with a handle owns it, but somebody from the directory or a link takes it
    // over from a mere contact.
    if (owner == nullptr || (IsContact(*owner) && !IsContact(endpoint))) owner = &endpoint;
  }
  // Latest first, chats of the same time in their given order. Named and NameOf take the front for
  // the current name.
  for (auto& [_, own] : by_person_) std::ranges::stable_sort(own, std::greater(), &Endpoint::last_at);
}

const Endpoint* Book::Find(std::string_view key) const {
  const auto found = std::ranges::find(endpoints_, key, &Endpoint::key);
  return found == endpoints_.end() ? nullptr : &*found;
}

std::vector<const Endpoint*> Book::Of(std::string_view person) const {
  const auto own = by_person_.find(person);
  return own == by_person_.end() ? std::vector<const Endpoint*>() : own->second;
}

// Looks among contacts and groups without an entry in the directory. Exact names win, and the
// search by first name starts only when there are none.
std::vector<Contact> Book::Named(std::string_view name) const {
  std::vector<Contact> contacts;
  const auto add = [&contacts](const auto& entry) {
    // Lists in the index are made by adding an endpoint, so there is a front.
    const Endpoint& endpoint = *entry.second.front();
    contacts.push_back({.id = entry.first, .name = endpoint.name, .group = endpoint.group});
  };
  const std::string wanted = NormalizeName(name);
  if (wanted.empty()) return contacts;
  for (const std::string_view kind : {kContact, kGroup}) {
    const auto exact = by_person_.find(std::string(kind) + wanted);
    if (exact != by_person_.end()) add(*exact);
  }
  if (!contacts.empty()) return contacts;
  // The space ends the first name: "anna" finds "anna berg" but not "annabell". The map is sorted,
  // so all matches follow one another from the lower bound. Groups are not searched this way.
  const std::string first = std::string(kContact) + wanted + " ";
  for (auto next = by_person_.lower_bound(first); next != by_person_.end() && next->first.starts_with(first); ++next) {
    add(*next);
  }
  return contacts;
}

// Contacts who might be this person of the directory, because they share the first word of the
// name or of an alias. For Anna Berg that includes an unknown "Anna K".
std::vector<const Endpoint*> Book::Similar(std::string_view person) const {
  std::vector<const Endpoint*> similar;
  const people::Entity* const entity = people_.Get(person);
  if (entity == nullptr) return similar;
  std::vector<std::string> names = {FirstWord(entity->name)};
  for (const std::string& alias : entity->aliases) names.push_back(FirstWord(alias));
  // Otherwise an alias without a word would match all contacts without a name.
  std::erase(names, "");
  for (const Endpoint& endpoint : endpoints_) {
    if (IsContact(endpoint) && Contains(names, FirstWord(endpoint.name))) similar.push_back(&endpoint);
  }
  return similar;
}

std::string Book::Label(const Endpoint& endpoint) const {
  std::string label = config_.Label(endpoint);
  const std::string_view peer = endpoint.phone.empty() ? NameInHandle(endpoint.handle) : endpoint.phone;
  // The label alone is not enough when another peer of the same person has it, too. Somebody with
  // two numbers on one network thus gets the number added to both.
  const bool is_shared = std::ranges::any_of(Of(endpoint.person), [&](const Endpoint* other) {
    return !other->group && !IsSamePeer(*other, endpoint) && config_.Label(*other) == label;
  });
  return is_shared && !endpoint.group && !peer.empty() ? Format("{} {}", label, peer) : label;
}

std::vector<const Endpoint*> Book::FindHandle(std::string_view spoken, const Default& way) const {
  const std::string name = NormalizeName(spoken);
  std::vector<const Endpoint*> found;
  for (const Endpoint& endpoint : endpoints_) {
    if (endpoint.group || !way.Fits(endpoint)) continue;
    // The words are compared with the shown name and with the name in the handle, both normalized,
    // and as they are with the full handle. The checks for empty input keep nameless endpoints
    // from matching it.
    const bool is_meant = (!name.empty() && (NormalizeName(endpoint.name) == name ||
                                             NormalizeName(NameInHandle(endpoint.handle)) == name)) ||
                          (!spoken.empty() && text::EqualIgnoringCase(endpoint.handle, spoken));
    if (is_meant) found.push_back(&endpoint);
  }
  return found;
}

const Endpoint* Book::OwnerOf(const std::string& handle) const {
  // The index has lower-case keys, so the handle must be lowered in the same way.
  const auto owner = by_handle_.find(text::Lower(handle));
  return owner == by_handle_.end() ? nullptr : owner->second;
}

std::string Book::NameOf(std::string_view person) const {
  // The directory comes first; for anybody else the name in their latest chat is used.
  if (const people::Entity* const entity = people_.Get(person)) return entity->name;
  const std::vector<const Endpoint*> own = Of(person);
  return own.empty() ? "" : own.front()->name;
}

std::string Book::SenderOf(const Endpoint& endpoint, const Message& message) const {
  // In a single chat the person of the chat is returned without looking at the message. In a group
  // the sender is known only if there is also a single chat with that handle.
  if (!endpoint.group) return endpoint.person;
  const Endpoint* const owner = OwnerOf(message.sender);
  return owner == nullptr ? "" : owner->person;
}

std::string Book::NameOfSender(const Endpoint& endpoint, const Message& message) const {
  if (!endpoint.group) return endpoint.name;
  if (const Endpoint* const owner = OwnerOf(message.sender)) return owner->name;
  const std::string shown = CleanName(message.sender_name, config_.bridges.name_suffixes);
  return shown.empty() ? std::string(NameInHandle(message.sender)) : shown;
}

bool Book::IsFrom(std::string_view person, const Endpoint& endpoint, const Message& message) const {
  // Asked for a group itself, all of its messages count, whoever wrote them.
  if (endpoint.person == person && person.starts_with(kGroup)) return true;
  // A known sender decides the matter either way. The shown name is compared only when nobody owns
  // the handle, so a member who merely shares the name is not mistaken for the person.
  if (const std::string sender = SenderOf(endpoint, message); !sender.empty()) return sender == person;
  const std::string name = NormalizeName(NameOf(person));
  return !name.empty() && name == NormalizeName(CleanName(message.sender_name, config_.bridges.name_suffixes));
}

bool Book::IsShownAs(std::string_view name, const Endpoint& endpoint, const Message& message) const {
  const std::string wanted = NormalizeName(name);
  // Meant for unknown members of groups. A single chat in the book has a person, if only a
  // contact, and so ends here.
  if (wanted.empty() || !SenderOf(endpoint, message).empty()) return false;
  const std::string shown = NameOfSender(endpoint, message);
  // "Anna" fits a sender shown as "Anna Berg", and so does the full name.
  return NormalizeName(shown) == wanted || FirstWord(shown) == wanted;
}

}  // namespace kesp::messaging
