/*
 * Loads the messaging settings, fills in what was left out and refuses what contradicts itself, so
 * that the rest can rely on known words and existing identities. Load reads the file and hands it
 * to Complete, which goes through the sections in a fixed order and stops at the first error.
 * Networks are rewritten to one spelling on the way, which later comparisons depend on. The
 * remaining methods only read the finished config: they find an identity, turn spoken words into a
 * way to send, name such a way, and list the rooms and contacts that an account's scope adds.
 */
#include "messaging/config.h"

#include <algorithm>
#include <initializer_list>
#include <set>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "messaging/names.h"

namespace kesp::messaging {
namespace {

using text::Quote;

// Used when the config has no ghosts of its own. A user id such as "@whatsapp_49171:example.org"
// fits the last pattern; SMS has two possible prefixes.
constexpr std::pair<std::string_view, std::string_view> kGhosts[] = {
    {"signal", "^@signal_"},
    {"sms", "^@(gmessages|sms)_"},
    {"telegram", "^@telegram_"},
    {"whatsapp", "^@whatsapp_"},
};
// The colon ends the name part of the user id, so "@signalbot:example.org" fits and
// "@signalbot2:example.org" does not.
constexpr std::string_view kBots =
    "^@(whatsapp|telegram|signal|gmessages|meta|instagram|facebook|discord|slack|googlechat|twitter|linkedin|bluesky|"
    "imessage|sms)bot:";

constexpr std::pair<std::string_view, std::string_view> kSpokenNetworks[] = {
    {"matrix", "Matrix"}, {"signal", "Signal"}, {"sms", "SMS"}, {"telegram", "Telegram"}, {"whatsapp", "WhatsApp"},
};

// An unknown network comes back as it was given. That view points into the argument, so the caller
// must keep the argument alive or copy the result.
std::string_view SpokenNetwork(std::string_view network) {
  const auto* const found =
      std::ranges::find(kSpokenNetworks, network, &std::pair<std::string_view, std::string_view>::first);
  return found == std::end(kSpokenNetworks) ? network : found->second;
}

// A network that messaging does not know keeps its name, in lower case.
std::string CanonicalNetwork(std::string_view name) {
  // Network gives nothing for a name it does not know; " Threema " then becomes "threema".
  const std::string_view network = Network(name);
  return network.empty() ? text::Lower(text::Trim(name)) : std::string(network);
}

// One of a few words: the first of them when the file has none.
Result<> Choose(std::string_view key, std::string& word, std::initializer_list<std::string_view> words,
                std::string_view wanted = {}) {
  // The default is written into the caller's member, so the finished config never has an empty
  // word here. The comparison is exact: "Full" is refused where "full" is wanted.
  if (word.empty()) word = *words.begin();
  if (Contains(words, word)) return {};
  return Error(Format("{} {}{}", key, Quote(word), wanted));
}

constexpr std::string_view kFullOrUnread = " (want full or unread)";

// A config with a fixture and no provider means memory.
Result<> CompleteProvider(Config& config) {
  // Has to come before Choose, which would turn an empty provider into "matrix" and then ask for
  // accounts.
  if (config.provider.empty() && !config.fixture.empty()) config.provider = "memory";
  TRY(Choose("provider", config.provider, {"matrix", "memory"}, " (want matrix or memory)"));
  if (config.provider == "matrix" && config.accounts.empty()) return Error("provider matrix needs accounts");
  if (config.provider == "memory" && config.fixture.empty()) return Error("provider memory needs a fixture");
  return {};
}

// The networks are replaced by their known spelling, because CheckScopes compares them with those
// of the identities letter by letter. An unknown one is an error here, whereas an identity may
// have one.
Result<> CompleteScope(Scope& scope) {
  for (std::string& network : scope.networks) {
    const std::string_view known = Network(network);
    if (known.empty() || known == "matrix") {
      return Error(Format("scope network {} is not a bridged network", Quote(network)));
    }
    network = known;
  }
  // Only the first character is checked: "!" begins a room id and "#" an alias in Matrix.
  for (const std::string& room : scope.rooms) {
    if (!room.starts_with('!') && !room.starts_with('#')) {
      return Error(Format("scope room {} is no room id or alias", Quote(room)));
    }
  }
  for (const std::string& contact : scope.contacts) {
    if (!contact.starts_with('@') || !contact.contains(':')) {
      return Error(Format("scope contact {} is no user id", Quote(contact)));
    }
  }
  return {};
}

// Checks the optional parts only where they are there; a missing scope or e2ee stays missing.
Result<> CompleteAccess(Account& account) {
  if (account.scope) TRY(CompleteScope(*account.scope));
  // There is no default for a single chat: an empty value is refused, while an empty `access` of
  // the account becomes "full".
  for (const auto& [chat, access] : account.access_for) {
    if (access != "full" && access != "unread") {
      return Error(Format("access_for {}: {}{}", Quote(chat), Quote(access), kFullOrUnread));
    }
  }
  TRY(Choose("access", account.access, {"full", "unread"}, kFullOrUnread));
  if (account.e2ee) {
    TRY(Choose("e2ee send_trust", account.e2ee->send_trust, {"cross_signed", "verified", "all"},
               " (want cross_signed, verified or all)"));
    // Only asks that a file is named; whether it can be read is not tested here.
    if (account.e2ee->pickle_key_file.empty()) {
      return Error("e2ee needs pickle_key_file (the key is never in the config)");
    }
  }
  return Choose("read_receipts", account.read_receipts, {"private", "public"}, " (want private or public)");
}

Result<> CompleteAccounts(std::vector<Account>& accounts) {
  // Holds views into the accounts' own names, which works because the loop neither renames an
  // account nor resizes the list.
  std::set<std::string_view> names;
  for (Account& account : accounts) {
    const std::string name = "account " + Quote(account.name);
    TRY(Wrap(name, CompleteAccess(account)));
    // Chats are written as account and room with "/" between them, and RoomsOf splits
    // "home/!abc:example.org" there. A slash in the name would make that ambiguous.
    if (account.name.empty() || account.name.contains('/')) {
      // Each earlier account has put exactly one name into the set, so its size plus one is the
      // position of this one: two names mean "account 3".
      return Error(Format("account {} needs a name without \"/\"", names.size() + 1));
    }
    if (!names.insert(account.name).second) return Error(name + " twice");
    if (account.homeserver.empty() || account.user_id.empty()) return Error(name + " needs homeserver and user_id");
    if (account.access_token_file.empty()) {
      return Error(name + " needs access_token_file (the token is never in the config)");
    }
    if (!http::KeepsSecrets(account.homeserver, account.allow_http)) {
      return Error(name + ": homeserver must be https (or allow_http on a private network)");
    }
  }
  return {};
}

// What bridges know an identity by tells its chats from those of the others.
void CompleteLogin(Identity& identity, const Bridges& bridges) {
  // A login given in the config is kept.
  if (!identity.login.empty()) return;
  // An entry with content in either map is enough, and the login becomes the identity's own id:
  // with "office" in login_spaces, the identity "office" gets the login "office". An empty entry
  // counts as none.
  for (const auto& logins : {bridges.login_spaces, bridges.login_ghosts}) {
    const auto login = logins.find(identity.id);
    if (login != logins.end() && !login->second.empty()) identity.login = identity.id;
  }
}

// Every name, as it is compared, with the identity that has it.
using Names = std::map<std::string, std::string>;

// Names are compared as NormalizeName leaves them, so two spellings of one name clash as well. The
// identity's own name may come again among its aliases.
Result<> TakeNames(const Identity& identity, Names& names) {
  std::vector<std::string> own = {identity.name};
  own.insert(own.end(), identity.aliases.begin(), identity.aliases.end());
  for (const std::string& name : own) {
    // try_emplace does not replace an entry, so this is the first owner of the name, or this
    // identity if the name was free.
    const std::string& owner = names.try_emplace(NormalizeName(name), identity.id).first->second;
    if (owner != identity.id) {
      return Error(Format("{} names both identity {} and {}", Quote(name), Quote(owner), Quote(identity.id)));
    }
  }
  return {};
}

// Each identity is completed before it is compared with the ones before it, which are complete
// already. A network spelled in two ways therefore still counts as the same one.
Result<> CompleteIdentities(Config& config) {
  if (config.identities.empty()) return Error("no identities");
  Names names;
  for (size_t i = 0; i < config.identities.size(); ++i) {
    Identity& identity = config.identities[i];
    const std::span before(config.identities.data(), i);
    const std::string name = "identity " + Quote(identity.id);
    // Must come before the comparison of logins below, or two identities that only the bridges
    // tell apart would be refused as the same.
    CompleteLogin(identity, config.bridges);
    identity.network = CanonicalNetwork(identity.network);

    if (identity.id.empty()) return Error(Format("identity {} has no id", i + 1));
    // FindIdentity returns the first one with this id; if that is another object, the id has been
    // used before.
    if (config.FindIdentity(identity.id) != &identity) return Error(name + " twice");
    if (identity.account.empty() || identity.network.empty()) return Error(name + " needs account and network");
    // With the memory provider the account may be any name, since that provider needs no accounts.
    if (config.provider == "matrix" && std::ranges::count(config.accounts, identity.account, &Account::name) == 0) {
      return Error(Format("{} names unknown account {}", name, Quote(identity.account)));
    }
    // Done before TakeNames, so that an id standing in for a name also clashes with the names of
    // others.
    if (identity.name.empty()) identity.name = identity.id;
    const auto login = [](const Identity& of) { return std::tie(of.account, of.network, of.login); };
    // Account, network and login together make a login. Two WhatsApp identities of one account
    // pass with the logins "a" and "b", but not when both have none.
    const auto same = std::ranges::find(before, login(identity), login);
    if (same != before.end()) {
      return Error(
          Format("identities {} and {} are the same login (give each a login)", Quote(same->id), Quote(identity.id)));
    }
    TRY(TakeNames(identity, names));
  }
  // None at all is allowed. The config file calls this field "default".
  if (std::ranges::count(config.identities, true, &Identity::usual) > 1) return Error("more than one default identity");
  return {};
}

// An identity whose chats its account may not see would be silent for ever.
Result<> CheckScopes(const Config& config) {
  // Needs the spelling that CompleteAccounts and CompleteIdentities have given the networks.
  for (const Identity& identity : config.identities) {
    for (const Account& account : config.accounts) {
      if (account.name != identity.account || !account.scope) continue;
      const Scope& scope = *account.scope;
      // Rooms, contacts or links may let in chats of any network, which cannot be judged from
      // here. So only a scope of nothing but networks is held against the identity: one with
      // "signal" alone fails for a WhatsApp identity.
      const bool has_more = !scope.rooms.empty() || !scope.contacts.empty() || scope.linked;
      if (has_more || Contains(scope.networks, identity.network)) continue;
      return Error(Format("identity {}: the scope of account {} includes no {} rooms", Quote(identity.id),
                          Quote(account.name), identity.network));
    }
  }
  return {};
}

// The login maps must name existing identities, because CompleteLogin looks them up by id and
// would pass over a misspelled one without a word.
Result<> CompleteBridges(Config& config) {
  Bridges& bridges = config.bridges;
  for (const auto& [key, logins] :
       {std::pair("login_spaces", &bridges.login_spaces), {"login_ghosts", &bridges.login_ghosts}}) {
    for (const auto& [identity, login] : *logins) {
      if (!config.FindIdentity(identity)) return Error(Format("{} names unknown identity {}", key, Quote(identity)));
    }
  }
  if (bridges.receiver_field.empty()) bridges.receiver_field = "fi.mau.receiver";
  // Only a missing list gets the defaults. An empty one in the file stays empty, which is how to
  // turn them off; the same goes for the bots below.
  if (!bridges.ghosts) bridges.ghosts.emplace(std::begin(kGhosts), std::end(kGhosts));
  for (const auto& [network, pattern] : *bridges.ghosts) {
    // Compiling the patterns here makes a bad one an error at loading, with the network in the
    // message.
    TRY(Wrap("ghost pattern of " + network, Expression::Check(pattern)));
  }
  if (!bridges.bots) bridges.bots = {std::string(kBots)};
  for (const std::string& pattern : *bridges.bots) {
    TRY(Wrap("bot pattern " + Quote(pattern), Expression::Check(pattern)));
  }
  return {};
}

// An unknown network is kept in lower case, as for identities; an unknown identity is an error.
Result<> CompleteDefaults(Config& config) {
  for (auto& [person, way] : config.defaults) {
    if (!way.identity.empty() && !config.FindIdentity(way.identity)) {
      return Error(Format("default of {} names unknown identity {}", Quote(person), Quote(way.identity)));
    }
    way.network = CanonicalNetwork(way.network);
  }
  return {};
}

// A link needs somebody to lead to and at least one mark to know the chat by. Links have no names,
// so errors count them from 1.
Result<> CompleteLinks(Config& config) {
  for (size_t i = 0; i < config.links.size(); ++i) {
    Link& link = config.links[i];
    const std::string name = Format("link {}", i + 1);
    if (link.person.empty() || (link.chat.empty() && link.handle.empty() && link.phone.empty() && link.name.empty())) {
      return Error(name + " needs person and chat, handle, phone or name");
    }
    if (!link.identity.empty() && !config.FindIdentity(link.identity)) {
      return Error(Format("{} names unknown identity {}", name, Quote(link.identity)));
    }
    const std::string_view network = Network(link.network);
    // An empty network means no restriction and stays empty. A word that Network does not know is
    // refused instead of being treated as empty, which would widen the link to other networks.
    if (network.empty() && !link.network.empty()) return Error(Format("{}: network {}", name, Quote(link.network)));
    link.network = network;
  }
  return {};
}

// Takes either case and leaves one capital letter: "s" becomes "S", and nothing, "v" or "j"
// becomes "J".
Result<> CompleteLevel(std::string& level) {
  const std::string lower = text::Lower(level);
  if (lower.empty() || lower == "v" || lower == "j") {
    level = "J";  // "V" does not stop a message that is plainly said
  } else if (lower == "s" || lower == "e") {
    level = lower == "s" ? "S" : "E";
  } else {
    return Error(Format("min_level {} (want S, J or E)", Quote(level)));
  }
  return {};
}

// The order matters: the provider is settled before the identities, which look for their accounts
// only with matrix, and both accounts and identities are done before CheckScopes compares their
// networks.
Result<> Complete(Config& config) {
  TRY(CompleteProvider(config));
  TRY(CompleteAccounts(config.accounts));
  TRY(CompleteIdentities(config));
  TRY(CheckScopes(config));
  TRY(CompleteBridges(config));
  TRY(CompleteDefaults(config));
  TRY(CompleteLinks(config));
  TRY(CompleteLevel(config.min_level));
  TRY(Choose("mark_read", config.mark_read, {"never", "when_spoken"}, " (want never or when_spoken)"));
  return Choose("discovered_class", config.discovered_class, {"private", "customer", "private_trusted"});
}

// The identity whose name the words end with; the longest name wins, and null when two have it.
const Identity* FindSpoken(const std::vector<Identity>& identities, std::string_view words) {
  // The space in front of both sides makes only whole words match: "my office" ends with "
  // office", "backoffice" does not. It also lets a name match that is all that was said.
  const std::string spoken = " " + NormalizeName(words);
  const Identity* found = nullptr;
  size_t longest = 0;
  bool is_tie = false;
  for (const Identity& identity : identities) {
    std::vector<std::string> names = {identity.name, identity.id};
    names.insert(names.end(), identity.aliases.begin(), identity.aliases.end());
    for (const std::string& name : names) {
      const std::string known = NormalizeName(name);
      // Shorter names than the best so far are passed over; one of equal length goes on, as it may
      // make a tie.
      if (known.empty() || known.size() < longest || !spoken.ends_with(" " + known)) continue;
      // Two names of one length that end the same words are the same name. If another identity has
      // it, that is a tie, and it remains one until a longer name matches: after a tie on "work",
      // a match on "blue work" clears it. An identity whose id equals its name does not tie with
      // itself.
      is_tie = known.size() == longest && (is_tie || found != &identity);
      found = &identity;
      longest = known.size();
    }
  }
  return is_tie ? nullptr : found;
}

// Keeps the order in which the entries first came.
void AddOnce(std::vector<std::string>& list, std::string_view text) {
  if (!Contains(list, text)) list.emplace_back(text);
}

}  // namespace

// An empty field fits anything, so a Default with neither field fits each endpoint.
bool Default::Fits(const Endpoint& endpoint) const {
  return (identity.empty() || identity == endpoint.identity) && (network.empty() || network == endpoint.network);
}

Result<Config> Config::Load(const std::string& path) {
  Config config = TRY(ReadSettings<Config>(path, json::Rest::kIgnored));
  TRY(Complete(config));
  // A relative fixture is meant from the folder of the config file, not from the working
  // directory: "chats.json" named in "/etc/kesp/messaging.json" becomes "/etc/kesp/chats.json".
  if (!config.fixture.empty() && !config.fixture.starts_with('/')) {
    config.fixture = file::Parent(path) + "/" + config.fixture;
  }
  return config;
}

// The names and aliases, trimmed and in lower case. An id is among them only where it stands in
// for a missing name, and repeated words stay in.
std::vector<std::string> Config::Words() const {
  std::vector<std::string> words;
  const auto add = [&words](std::string_view name) {
    const std::string word = text::Lower(text::Trim(name));
    if (!word.empty()) words.push_back(word);
  };
  for (const Identity& identity : identities) {
    add(identity.name);
    std::ranges::for_each(identity.aliases, add);
  }
  return words;
}

// The pointer leads into `identities` and holds only until that list is changed. A loaded config
// has no empty id, so an empty one gives null.
const Identity* Config::FindIdentity(std::string_view id) const {
  const auto found = std::ranges::find(identities, id, &Identity::id);
  return found == identities.end() ? nullptr : &*found;
}

// Gives nothing when the two contradict each other, or when the identity is neither one of the
// user's nor a network.
std::optional<Default> Config::ParseVia(std::string_view channel, std::string_view identity) const {
  const std::string network(Network(channel));
  // With no identity said, the channel alone decides; an empty network leaves the way open.
  if (text::Trim(identity).empty()) return Default{.identity = "", .network = network};
  const std::string named(Network(identity));
  // Only when the words are the network's name and nothing more. With further words, FindSpoken
  // gets to look for an account first.
  const bool is_network = named == NormalizeName(identity);  // "auf WhatsApp", though one account may be called so
  if (const Identity* const own = is_network ? nullptr : FindSpoken(identities, identity)) {
    // An own WhatsApp account together with the channel Signal gives nothing, rather than letting
    // one of them win.
    if (!network.empty() && network != own->network) return std::nullopt;
    return Default{.identity = own->id, .network = own->network};
  }
  // No single account was found, so the words can still help by naming a network, provided that it
  // agrees with the channel.
  if (named.empty() || (!network.empty() && network != named)) return std::nullopt;
  return Default{.identity = "", .network = named};
}

std::string Config::Label(const Endpoint& endpoint) const {
  const std::string network(SpokenNetwork(endpoint.network));
  const Identity* const identity = FindIdentity(endpoint.identity);
  if (identity == nullptr) return network;
  // Avoids saying the network twice: "WhatsApp Work" stands alone, while "Office" becomes
  // "WhatsApp Office".
  const bool says_network = NormalizeName(identity->name).contains(NormalizeName(network));
  return says_network ? identity->name : network + " " + identity->name;
}

// Borrows the other Label through an endpoint with just these two fields. A known identity brings
// its own network, which goes before that of the way.
std::string Config::Label(const Default& way) const {
  const Identity* const identity = FindIdentity(way.identity);
  return Label(Endpoint{.network = identity ? identity->network : way.network, .identity = way.identity});
}

// The rooms of the scope come first, then those of the links if the scope asks for them. Without a
// scope the list is empty.
std::vector<std::string> Config::RoomsOf(const Account& account) const {
  std::vector<std::string> rooms;
  if (!account.scope) return rooms;
  for (const std::string& room : account.scope->rooms) AddOnce(rooms, room);
  if (!account.scope->linked) return rooms;
  for (const Link& link : links) {
    const std::string_view chat = link.chat;
    // For the account "home", "home/!abc:example.org" gives "!abc:example.org". A link with
    // another account in front fits neither branch and is left out; one without an account goes to
    // each account whose scope includes links.
    if (chat.starts_with(account.name + "/")) {
      AddOnce(rooms, chat.substr(account.name.size() + 1));
    } else if (chat.starts_with('!') || chat.starts_with('#')) {
      AddOnce(rooms, chat);
    }
  }
  return rooms;
}

// Works like RoomsOf, but a handle has no account in front, so linked handles go to each account
// that includes links.
std::vector<std::string> Config::ContactsOf(const Account& account) const {
  std::vector<std::string> contacts;
  if (!account.scope) return contacts;
  for (const std::string& contact : account.scope->contacts) AddOnce(contacts, contact);
  if (!account.scope->linked) return contacts;
  for (const Link& link : links) {
    // Only whole user ids can be contacts of a scope; other handles are passed over.
    if (link.handle.starts_with('@')) AddOnce(contacts, link.handle);
  }
  return contacts;
}

// Ties the settings to their keys in the file; a new setting needs its line here, or it cannot be
// set there. Identity::usual has the key "default", a word that C++ does not allow as a member's
// name.
JSON_FIELDS(Default, kNoOtherKeys,
            Field("identity", &Default::identity, kOmitEmpty),
            Field("network", &Default::network, kOmitEmpty))

JSON_FIELDS(Scope, kNoOtherKeys,
            Field("networks", &Scope::networks),
            Field("rooms", &Scope::rooms),
            Field("contacts", &Scope::contacts),
            Field("linked", &Scope::linked))

JSON_FIELDS(Encryption, kNoOtherKeys,
            Field("pickle_key_file", &Encryption::pickle_key_file),
            Field("store", &Encryption::store),
            Field("send_trust", &Encryption::send_trust))

JSON_FIELDS(Account, kNoOtherKeys,
            Field("name", &Account::name),
            Field("homeserver", &Account::homeserver),
            Field("user_id", &Account::user_id),
            Field("access_token_file", &Account::access_token_file),
            Field("device_id", &Account::device_id),
            Field("allow_http", &Account::allow_http),
            Field("scope", &Account::scope),
            Field("access", &Account::access),
            Field("access_for", &Account::access_for),
            Field("read_receipts", &Account::read_receipts),
            Field("redact_secrets_off", &Account::redact_secrets_off),
            Field("e2ee", &Account::e2ee))

JSON_FIELDS(Identity, kNoOtherKeys,
            Field("id", &Identity::id),
            Field("name", &Identity::name),
            Field("aliases", &Identity::aliases),
            Field("account", &Identity::account),
            Field("network", &Identity::network),
            Field("login", &Identity::login),
            Field("default", &Identity::usual))

JSON_FIELDS(Bridges, kNoOtherKeys,
            Field("receiver_field", &Bridges::receiver_field),
            Field("ghosts", &Bridges::ghosts),
            Field("name_suffixes", &Bridges::name_suffixes),
            Field("login_spaces", &Bridges::login_spaces),
            Field("login_ghosts", &Bridges::login_ghosts),
            Field("bots", &Bridges::bots))

JSON_FIELDS(Link, kNoOtherKeys,
            Field("person", &Link::person),
            Field("chat", &Link::chat),
            Field("handle", &Link::handle),
            Field("phone", &Link::phone),
            Field("name", &Link::name),
            Field("identity", &Link::identity),
            Field("network", &Link::network))

JSON_FIELDS(Config, kNoOtherKeys,
            Field("provider", &Config::provider),
            Field("fixture", &Config::fixture),
            Field("accounts", &Config::accounts),
            Field("identities", &Config::identities),
            Field("bridges", &Config::bridges),
            Field("links", &Config::links),
            Field("defaults", &Config::defaults),
            Field("min_level", &Config::min_level),
            Field("mark_read", &Config::mark_read),
            Field("publish_content", &Config::publish_content),
            Field("discovered_class", &Config::discovered_class),
            Field("state_file", &Config::state_file))

}  // namespace kesp::messaging
