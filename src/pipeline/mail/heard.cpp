/*
 * Remembers which mails a device has told of and works out which one a later phrase means. After
 * folds each action of a finished card into a new Heard, by way of Told, Listed and With, and
 * hands back the old pointer when no mail was told of. Later commands fetch that state with
 * HeardOn, which lets it lapse, and ask it through Find, CurrentOf, IsOfSeveral and WrittenBy.
 * Places are indexes into Heard::items, so new mails are put behind the old ones and never between
 * them.
 */
#include "pipeline/mail/heard.h"

#include <algorithm>
#include <chrono>
#include <span>
#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "core/list.h"
#include "people/names.h"
#include "people/phonetic.h"
#include "pipeline/road/recent.h"
#include "pipeline/words/choice.h"

namespace kesp::pipeline {
namespace {

// Measured between recording times, not by the clock, and used by both HeardOn and After. Exactly
// 15 minutes still count.
constexpr std::chrono::minutes kRemembered(15);

constexpr size_t kFound = 3;  // of a search are told

// Find compares the normalised word with these lists, so entries must be spelt in normalised form.
// The empty one stands for a command that names no place.
constexpr std::string_view kThis[] = {"", "diese", "dieser", "dieses", "this"};
constexpr std::string_view kNext[] = {"naechste", "naechsten", "next"};
constexpr std::string_view kLast[] = {"letzte", "letzten", "letzter", "letztes", "last", "latest"};
constexpr std::string_view kLastButOne[] = {"vorletzte", "vorletzten"};

// "Stadtwerke" is a word of "Stadtwerke Köln"; "Max" is none of "Maximilian Ott", but short for it.
enum class Fit { kWord, kShort };

// Simon is not short for Simone, nor Daniel for Daniela.
bool IsShortFor(std::string_view name, std::string_view sender) {
  constexpr size_t kLeftOut = 3;  // letters at least
  if (!sender.starts_with(name)) return false;
  sender.remove_prefix(name.size());
  // Counts the letters up to the next space or the end: "max" leaves "imilian" of "maximilian
  // ott", which is 7 and enough, while "simon" leaves just the "e" of "simone".
  return std::min(sender.find(' '), sender.size()) >= kLeftOut;
}

bool Names(std::string_view term, const mail::Item& item, Fit fit) {
  if (term.contains('@')) return text::EqualIgnoringCase(term, item.email);
  const bool is_domain = term.contains('.') && !term.contains(' ');
  // The "@" in front keeps "b.de" from matching an address at "ab.de". A term that fails here is
  // still tried as a name.
  if (is_domain && text::Lower(item.email).ends_with("@" + text::Lower(term))) return true;
  const std::string name = people::Normalize(term);
  const std::string sender = people::Normalize(item.from);
  // An empty name is the beginning of every sender and would pass as short for nearly all of them.
  if (name.empty()) return false;
  // The spaces around both sides make whole words match at the edges too: " ott " is in "
  // maximilian ott ", " max " is not.
  return fit == Fit::kWord ? Format(" {} ", sender).contains(Format(" {} ", name)) : IsShortFor(name, sender);
}

// The places of the sender's mails; of all without one.
std::vector<size_t> PlacesOf(std::span<const mail::Item> items, const Sender* sender) {
  std::vector<size_t> places;
  // Short forms are tried only when no mail fits by whole word, so a sender called Max keeps
  // Maximilian out. The places come out in ascending order, which the search for the next one in
  // Find relies on.
  for (const Fit fit : {Fit::kWord, Fit::kShort}) {
    for (size_t i = 0; i < items.size(); ++i) {
      const auto names = [&](std::string_view term) { return Names(term, items[i], fit); };
      if (sender == nullptr || std::ranges::any_of(sender->match, names)) places.push_back(i);
    }
    if (!places.empty()) break;
  }
  return places;
}

// The mails of an action without their texts, and how many of them were spoken.
Heard Listed(const core::Params& params) {
  Heard heard = {.items = params.List<mail::Item>("mails")};
  const auto offset = static_cast<size_t>(params.Int("offset"));
  // Counted from the start of the list, not of the chunk: an offset of 5 and a chunk of 5 give 10.
  heard.spoken = offset + core::ListChunk(offset, heard.items.size());
  return heard;
}

// One mail was told of. What was heard before keeps its places.
Heard With(const mail::Item& item, const Heard* before) {
  Heard heard = before != nullptr ? *before : Heard();
  const auto known = std::ranges::find(heard.items, item.id, &mail::Item::id);
  // Taken before the push_back, which can invalidate the iterator. An unknown mail gets the old
  // size as its place, so behind three mails it becomes 3, where it is then put.
  heard.current = static_cast<size_t>(known - heard.items.begin());
  if (known == heard.items.end()) heard.items.push_back(item);
  heard.spoken = std::max<size_t>(heard.spoken, 1);
  return heard;
}

// Nothing for an action that told of no mail, or only when one came.
std::optional<Heard> Told(const core::Action& action, const Heard* before) {
  const core::Params& params = action.params;
  if (action.status != core::status::kDone || params.Flag("ended")) return std::nullopt;
  if (action.capability == "mail.ask") {
    const auto source = params.As<mail::Item>("source");
    return source ? std::optional(With(*source, before)) : std::nullopt;
  }
  if (action.capability != "query.mail" && action.capability != "mail.search") return std::nullopt;
  const bool is_full = params.Text("what") == "full";
  // A list replaces what was heard before, whereas a single mail is added to it by With.
  if (Heard heard = Listed(params); !heard.items.empty()) {
    if (is_full) heard.current = 0;
    if (is_full) heard.spoken = 1;
    if (action.capability == "mail.search") heard.spoken = std::min(heard.items.size(), kFound);
    return heard;
  }
  const auto read = is_full ? params.As<mail::Item>("mail") : std::nullopt;
  return read ? std::optional(With(*read, before)) : std::nullopt;
}

}  // namespace

JSON_FIELDS(Sender,
            Field("name", &Sender::name),
            Field("match", &Sender::match))

std::optional<size_t> Heard::Find(std::string_view place, const Sender* sender) const {
  const std::vector<size_t> places = PlacesOf(items, sender);
  if (places.empty()) return std::nullopt;
  const std::string word = people::Normalize(place);
  if (Contains(kThis, word)) return current && Contains(places, *current) ? *current : places.front();
  if (Contains(kNext, word)) {
    // The first place behind the current one, even if that is not among the sender's: with places
    // 0, 2 and 5, a current 3 leads to 5, and a current 5 to nothing.
    const auto next = current ? std::ranges::upper_bound(places, *current) : places.begin();
    return next == places.end() ? std::nullopt : std::optional(*next);
  }
  if (sender != nullptr && Contains(kLast, word)) {
    // By date and not by place, because mails added by With stand at the end whatever their age.
    return *std::ranges::max_element(places, {}, [this](size_t each) { return items[each].date; });
  }
  // Without a sender, places holds every index and the last one means the last that was spoken:
  // with 5 of 12 spoken, the last but one is index 3.
  const size_t count = sender != nullptr ? places.size() : spoken;
  if (Contains(kLastButOne, word)) return count > 1 ? std::optional(places[count - 2]) : std::nullopt;
  const bool is_last = Contains(kLast, word);
  const std::string words[] = {word};
  // An ordinal may reach beyond what was spoken, but "last" may not.
  const std::optional<size_t> named = words::PlaceAmong(words, is_last ? count : places.size());
  return named ? std::optional(places[*named]) : std::nullopt;
}

std::shared_ptr<const Heard> HeardOn(const Command& command) {
  std::shared_ptr<const Heard> heard = command.session().heard;
  const bool is_over = heard != nullptr && command.request().recorded_at - heard->at > kRemembered;
  return is_over ? nullptr : heard;
}

bool IsChatLast(const Command& command, const Heard* heard) {
  constexpr std::chrono::minutes kChatRemembered(10);
  const auto& chat = command.session().messages;
  // With equal times the mails win, and without heard mails a recent chat is enough.
  return chat != nullptr && !chat->items.empty() && command.request().recorded_at - chat->at <= kChatRemembered &&
         (heard == nullptr || chat->at > heard->at);
}

// The pointer leads into `heard` and is good only as long as that lives, which is why WrittenBy
// returns a copy.
const mail::Item* CurrentOf(const Heard& heard) {
  if (heard.current) return &heard.items[*heard.current];
  return heard.items.size() == 1 ? &heard.items.front() : nullptr;
}

bool IsOfSeveral(const Heard& heard) {
  // Mails that were found but not yet spoken do not count, and the span must not be longer than
  // the list.
  const auto told = std::span(heard.items).first(std::min(heard.spoken, heard.items.size()));
  return CurrentOf(heard) == nullptr && std::ranges::any_of(told, [&](const mail::Item& item) {
           return !text::EqualIgnoringCase(item.email, told.front().email);
         });
}

bool IsAnother(const Parts& parts, const Command& command) {
  const std::vector<std::string> recent = RecentPeople(parts, command.request(), command.session());
  const bool has_mail_writer = command.session().writer != nullptr;
  return !recent.empty() && !(has_mail_writer && recent.front() == command.session().writer->person);
}

std::optional<mail::Item> WrittenBy(const Parts& parts, const Command& command, const core::PersonValue& person) {
  // Somebody with an id is known to the directory and can be addressed without the mail.
  if (!person.id.empty() || person.stage != people::ToText(people::Stage::kPronoun)) return std::nullopt;
  if (IsAnother(parts, command)) return std::nullopt;
  const std::shared_ptr<const Heard> heard = HeardOn(command);
  if (heard == nullptr || IsChatLast(command, heard.get())) return std::nullopt;
  const mail::Item* const current = CurrentOf(*heard);
  return current != nullptr ? std::optional(*current) : std::nullopt;
}

std::shared_ptr<const Heard> After(const core::Card& card, std::shared_ptr<const Heard> before) {
  const bool is_over = before != nullptr && card.recorded_at - before->at > kRemembered;
  if (is_over) before = nullptr;
  // Each action builds on the one before, so a mail read by the second joins the list told by the
  // first.
  for (const core::Action& action : card.actions) {
    std::optional<Heard> heard = Told(action, before.get());
    if (!heard) continue;
    for (mail::Item& item : heard->items) item.text.clear();
    heard->at = card.recorded_at;
    // A new object each time: whoever still holds the former one keeps it unchanged, and
    // Mail::Finished sees by the pointer that something was heard.
    before = std::make_shared<const Heard>(*std::move(heard));
  }
  return before;
}

}  // namespace kesp::pipeline
