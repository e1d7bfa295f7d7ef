/*
 * Finds the contact and number that a request means, and hands calls and announcements to the
 * dialer. Find goes straight to one source for a Ref; otherwise it asks the sources in turn until
 * one settles the matter, and remembers lesser results on the way. Dial and Announce check or
 * clean their input first and then go through a Once by key, each with its own, so a repeated
 * request does not ring twice.
 */
#include "calls/calls.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/text.h"

namespace kesp::calls {
namespace {

// A language goes out among other settings of the call, which it must not add to.
std::string PlainLanguage(std::string_view language) {
  constexpr std::string_view kPlain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
  // Cut at the first other character rather than filtered: "de,X=1" gives "de", not "deX1".
  return std::string(language.substr(0, language.find_first_not_of(kPlain)));
}

// The only hit of a source, which may have left the numbers out.
Result<Contact> Whole(const Context& ctx, ContactSource& source, Contact hit) {
  if (!hit.numbers.empty()) return hit;
  Contact whole = TRY(source.Get(ctx, hit.id));
  // Some sources give no name for an id; the search result still has it.
  if (whole.name.empty()) {
    whole.name = std::move(hit.name);
    whole.org = std::move(hit.org);
  }
  // Only the search compared names, so its doubt has to be carried over.
  whole.doubtful = hit.doubtful;
  return whole;
}

// `phone` is as in Find.
Result<Callee> Pick(Contact contact, std::string_view phone) {
  const std::string chosen = CleanNumber(phone);
  // Whatever does not clean to a number is taken as words for a label.
  if (chosen.empty()) return PickNumber(std::move(contact), ParseLabel(phone));
  // Both sides are cleaned, as the source may have "0171 3" where the user was told 01713.
  const auto number =
      std::ranges::find(contact.numbers, chosen, [](const Number& own) { return CleanNumber(own.number); });
  if (number == contact.numbers.end()) return Error("chosen number no longer exists");
  // With the others gone, neither a label nor a preferred number can lead away from the chosen
  // one.
  contact.numbers = {*number};
  return PickNumber(std::move(contact), "");
}

}  // namespace

// Null when it is no Ref of a contact.
ContactSource* Calls::SourceOf(std::string_view ref) const {
  // The first colon counts, as ids may contain some: "service:a:1" is "a:1" of "service".
  const size_t colon = ref.find(':');
  if (colon == ref.npos) return nullptr;
  const auto source = std::ranges::find(options_.sources, ref.substr(0, colon),
                                        [](const auto& candidate) { return candidate->Name(); });
  return source != options_.sources.end() ? source->get() : nullptr;
}

Result<Callee> Calls::Find(const Context& ctx, std::string_view who, std::string_view phone) {
  if (ContactSource* const source = SourceOf(who)) {
    Contact contact = TRY(source->Get(ctx, who.substr(who.find(':') + 1)));
    return Pick(std::move(contact), phone);
  }
  const Query query = ParseName(who);
  if (query.name.empty()) return Nobody();

  std::optional<NoNumber> without_number;
  std::optional<Error> failure;
  for (const std::shared_ptr<ContactSource>& source : options_.sources) {
    Result<std::vector<Contact>> hits = Wrap(source->Name(), source->Search(ctx, query));
    if (!hits) {
      // A failed source does not stop the search; the first failure is kept in case nothing else
      // turns up.
      if (!failure) failure = hits.error();
    } else if (hits->size() == 1) {
      Contact contact = TRY(Wrap(source->Name(), Whole(ctx, *source, std::move(hits->front()))));
      Callee callee = TRY(Pick(std::move(contact), phone));
      auto* const none = std::get_if<NoNumber>(&callee);
      // A contact without a number is not final, since a later source may know one for the same
      // name.
      if (none == nullptr) return callee;
      if (!without_number) without_number = std::move(*none);
    } else if (hits->size() > 1 && !without_number) {
      // Left out once an earlier source had a single match, whose missing number is the better
      // answer.
      return WhichContact{*std::move(hits)};
    }
  }
  // A known contact without a number goes before a failure, and a failure before "nobody", which
  // would be a claim about a source that gave no answer.
  if (without_number) return *std::move(without_number);
  if (failure) return *std::move(failure);
  return Nobody();
}

Result<std::string> Calls::Dial(const Context& ctx, const Call& call) {
  // Checked ahead of the Once, so a bad number never takes up its key. Empty needs its own test,
  // as it cleans to itself.
  if (CleanNumber(call.number) != call.number || call.number.empty()) return Error("number format is not allowed");
  return dialled_.Do(ctx, call.key, [&] { return options_.dialer->Dial(ctx, call); });
}

Result<std::string> Calls::Announce(const Context& ctx, Announcement announcement) {
  constexpr size_t kLongest = 300;  // in characters
  // White space is joined first, so that it does not use up the 300 characters.
  announcement.text = text::First(text::OneLine(announcement.text), kLongest);
  announcement.language = PlainLanguage(announcement.language);
  if (announcement.text.empty()) return Error("empty announcement");
  const auto announce = [&] { return options_.dialer->Announce(ctx, announcement); };
  // Without a key each announcement is made; they would otherwise all share the empty one.
  return announcement.key.empty() ? announce() : announced_.Do(ctx, announcement.key, announce);
}

}  // namespace kesp::calls
