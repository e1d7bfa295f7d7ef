#include "mail/senders.h"

#include <algorithm>
#include <functional>
#include <map>
#include <span>
#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "mail/kind.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

using people::Joined;
using people::Normalize;

constexpr int64_t kDays = 730;  // how far back people are remembered
constexpr size_t kMostMails = 15;
constexpr size_t kMostFromSender = 25;

// What stands in front of a name; the last ones not where somebody is written to.
constexpr std::string_view kTitles[] = {"herr", "herrn",     "frau", "dr",  "doktor", "med",   "prof",
                                        "mr",   "professor", "mrs",  "ms",  "doctor", "firma", "die",
                                        "der",  "das",       "dem",  "den", "the"};
constexpr std::span kPersonalTitles = std::span(kTitles).first(12);

// Where anybody can have an address: such a domain is no firm.
constexpr std::string_view kFreeMail[] = {
    "aol.com",        "freenet.de",  "gmail.com",  "gmx.at",      "gmx.ch",   "gmx.de",    "gmx.net",
    "googlemail.com", "hotmail.com", "hotmail.de", "icloud.com",  "live.com", "mail.de",   "mailbox.org",
    "outlook.com",    "outlook.de",  "posteo.de",  "t-online.de", "web.de",   "yahoo.com", "yahoo.de",
};

// "Herr Dr. Weber" is "Weber"; a title alone stays.
std::string WithoutTitles(std::string_view name, std::span<const std::string_view> titles) {
  const std::vector<std::string_view> words = text::Words(name);
  auto first = words.begin();
  while (words.end() - first > 1 && Contains(titles, Normalize(*first))) ++first;
  return text::Join(std::vector<std::string>(first, words.end()), " ");
}

std::string DomainOf(std::string_view address) {
  const size_t at = address.rfind('@');
  return at == std::string_view::npos ? "" : text::Lower(address.substr(at + 1));
}

// Whether somebody is called exactly so, by their name or in front of the "@".
bool IsCalled(const Address& address, std::string_view spoken) {
  const std::string name = Normalize(WithoutTitles(spoken, kPersonalTitles));
  if (name.empty()) return false;
  const std::string local = Normalize(std::string_view(address.email).substr(0, address.email.find('@')));
  return name == Normalize(WithoutTitles(address.name, kPersonalTitles)) || name == local ||
         Joined(name) == Joined(local);
}

// Whether whole words of `text` are these; both are normalized.
bool HasWords(std::string_view text, std::string_view words) {
  return Format(" {} ", text).contains(Format(" {} ", words));
}

// Whether it may be the name of somebody: also their first or their last name alone, and where their mails show no
// name, what stands in front of the "@".
bool NameFits(const Address& address, std::string_view spoken) {
  if (IsCalled(address, spoken)) return true;
  const std::string name = Normalize(WithoutTitles(spoken, kPersonalTitles));
  const std::string shown = Normalize(WithoutTitles(address.name, kPersonalTitles));
  const std::string full = shown.empty() ? Normalize(address.email.substr(0, address.email.find('@'))) : shown;
  const std::vector<std::string_view> words = text::Words(full);
  return words.size() > 1 &&
         (name == words.front() || name == words.back() || (name.contains(' ') && HasWords(full, name)));
}

// Whether the spoken name is that of a firm with this domain.
bool NamesDomain(std::string_view domain, std::string_view spoken) {
  const std::string name = Joined(WithoutTitles(spoken, kTitles));
  const std::string firm = Joined(domain.substr(0, domain.find('.')));
  return name.size() > 3 && firm.starts_with(name);
}

bool SenderFits(const Address& address, std::string_view spoken) {
  if (NameFits(address, spoken)) return true;
  const std::string name = Normalize(WithoutTitles(spoken, kTitles));
  if (text::CountCharacters(name) <= 2) return false;
  return HasWords(Normalize(address.name), name) || NamesDomain(DomainOf(address.email), spoken);
}

// The addresses of a person of the directory, preferred ones first.
std::vector<Address> AddressesOf(const people::Entity& person) {
  std::vector<Address> preferred;
  std::vector<Address> others;
  for (const people::Channel& channel : person.channels) {
    const bool is_mail = channel.kind == "mail" || channel.kind == "email";
    if (!is_mail || channel.address.empty()) continue;
    (channel.preferred ? preferred : others).push_back({.name = person.name, .email = text::Lower(channel.address)});
  }
  if (preferred.size() == 1) return preferred;
  preferred.insert(preferred.end(), others.begin(), others.end());
  return preferred;
}

// Everybody with this name whom the user had mail from, or has written to. `fits` compares it.
Result<std::vector<Address>> Correspondents(const Context& ctx, const Service& service, const std::string& account,
                                            std::string_view name, bool (*fits)(const Address&, std::string_view)) {
  std::vector<Address> found;
  const std::string searched = WithoutTitles(name, kPersonalTitles);
  if (searched.empty()) return found;
  const auto offer = [&](const Address& address) {
    const std::string email = text::Lower(text::Trim(address.email));
    const bool is_known = std::ranges::find(found, email, &Address::email) != found.end();
    if (email.empty() || is_known || !fits(address, name)) return;
    if (service.IsOwn(ctx, account, email) || IsProgram(email)) return;
    found.push_back({.name = address.name, .email = email});
  };

  Provider& provider = service.provider();
  const Query received = {.from = {searched}, .newer_than_days = kDays};
  const Found from = TRY(provider.Search(service.Patient(ctx), account, received, kMostMails));
  for (const Message& message : from.messages) {
    if (!message.IsAutomatic() && !message.own) offer(message.from);
  }
  const Query sent = {.to = {searched}, .newer_than_days = kDays, .sent = true};
  const Found to = TRY(provider.Search(service.Patient(ctx), account, sent, kMostMails));
  for (const Message& message : to.messages) {
    std::ranges::for_each(message.to, offer);
    std::ranges::for_each(message.cc, offer);
  }
  return found;
}

// One for all mails with the same address or the same name, with all of its addresses. A stranger who has the name of
// somebody whom the user knows is another one.
std::vector<SenderCandidate> Grouped(const std::vector<Address>& senders) {
  std::vector<SenderCandidate> groups;
  std::map<std::string, size_t> places;  // in `groups`, by address and by normalized name
  for (const Address& sender : senders) {
    const std::string name = Normalize(sender.Label());
    auto known = places.find(sender.email);
    if (known == places.end() && !name.empty()) known = places.find(name);
    const size_t place = known == places.end() ? groups.size() : known->second;
    if (place == groups.size()) groups.push_back({.name = sender.name});
    SenderCandidate& group = groups[place];
    ++group.count;
    if (!Contains(group.match, sender.email)) group.match.push_back(sender.email);
    places.insert_or_assign(sender.email, place);
    if (!name.empty()) places.insert_or_assign(name, place);
  }
  return groups;
}

// The domain that all of them share, when it belongs to a firm and the spoken name is that of the firm; else empty.
std::string FirmOf(const std::vector<std::string>& addresses, std::string_view spoken) {
  const std::string domain = DomainOf(addresses.front());
  const bool is_firm = !Contains(kFreeMail, domain) && NamesDomain(domain, spoken) &&
                       std::ranges::all_of(addresses, [&](const auto& other) { return DomainOf(other) == domain; });
  return is_firm ? domain : "";
}

// One for all of them when they are people of the firm that the spoken name means.
void JoinFirm(std::string_view spoken, std::vector<SenderCandidate>& candidates) {
  if (candidates.size() < 2) return;
  SenderCandidate firm = {.name = candidates.front().name};
  for (const SenderCandidate& candidate : candidates) {
    firm.match.insert(firm.match.end(), candidate.match.begin(), candidate.match.end());
    firm.count += candidate.count;
  }
  if (!FirmOf(firm.match, spoken).empty()) candidates = {std::move(firm)};
}

}  // namespace

JSON_FIELDS(SenderCandidate,
            Field("name", &SenderCandidate::name),
            Field("match", &SenderCandidate::match),
            Field("domain", &SenderCandidate::domain, kOmitEmpty),
            Field("count", &SenderCandidate::count))

std::string SenderCandidate::Label() const {
  if (text::Trim(name).empty()) return text::Join(match, ", ");
  return domain.empty() ? name : Format("{} ({})", name, domain);
}

Result<Recipients> FindRecipients(const Context& ctx, const Service& service, const std::string& account,
                                  std::string_view person, std::string_view spoken) {
  const people::Entity* const known = service.people().Get(person);
  if (known != nullptr) {
    std::vector<Address> own = AddressesOf(*known);
    if (!own.empty()) return Recipients{std::move(own), "directory"};
    std::vector<Address> namesakes = TRY(Correspondents(ctx, service, account, known->name, NameFits));

    // "Carla" is short for Carla Lenz then, and no other Carla is meant.
    const bool is_short = HasWords(Normalize(known->name), Normalize(WithoutTitles(spoken, kPersonalTitles)));
    if (!namesakes.empty() || is_short) return Recipients{std::move(namesakes), "history"};
  }
  const auto fits = known == nullptr ? NameFits : IsCalled;
  std::vector<Address> addresses = TRY(Correspondents(ctx, service, account, spoken, fits));
  return Recipients{std::move(addresses), "history"};
}

Result<std::vector<SenderCandidate>> FindSenders(const Context& ctx, const Service& service, const std::string& account,
                                                 std::string_view spoken) {
  const std::string searched = WithoutTitles(spoken, kTitles);
  if (searched.empty()) return std::vector<SenderCandidate>();
  const Query query = {.from = {searched}, .newer_than_days = kDays};
  const Found found = TRY(service.provider().Search(service.Patient(ctx), account, query, kMostFromSender));
  std::vector<Address> senders;
  for (const Message& message : found.messages) {
    const bool is_known = Contains(senders, message.from);
    if (message.own || !SenderFits(message.from, spoken)) continue;
    if (is_known || !service.IsOwn(ctx, account, message.from.email)) senders.push_back(message.from);
  }

  std::vector<SenderCandidate> candidates = Grouped(senders);
  JoinFirm(spoken, candidates);
  for (SenderCandidate& candidate : candidates) {
    candidate.domain = DomainOf(candidate.match.front());
    const std::string firm = candidate.match.size() > 1 ? FirmOf(candidate.match, spoken) : "";
    if (!firm.empty()) candidate.match = {firm};
  }
  std::ranges::stable_sort(candidates, std::greater(), &SenderCandidate::count);

  const std::string name = Normalize(searched);
  const auto is_called = [&](const SenderCandidate& candidate) { return Normalize(candidate.name) == name; };
  if (name.contains(' ') && std::ranges::any_of(candidates, is_called)) {
    std::erase_if(candidates, std::not_fn(is_called));
  }
  return candidates;
}

}  // namespace kesp::mail
