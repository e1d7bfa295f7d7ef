/*
 * Answers the calls that read cards, late answers, agent tasks and journal entries, and those that
 * change or promote an entry or ring. Most begin by checking that the component they need is
 * there, then narrow the result to what the calling device may see. What a device may not see is
 * answered as if it did not exist. Both journals, the notebook and the feedback, are treated as
 * one through JournalOf and JournalEntries.
 */
#include "api/read.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "api/late_answers.h"
#include "base/contains.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

constexpr int kTasks = 20;
constexpr int kCards = 50;
constexpr int kMostCards = 500;

// The body of a ring call. Ring itself insists only on the text.
struct Announcement {
  std::string id;
  std::string text;
  std::string language;
};
JSON_FIELDS(Announcement,
            Field("id", &Announcement::id),
            Field("text", &Announcement::text),
            Field("lang", &Announcement::language))

const std::string& OwnerOf(const capture::Entry& entry) { return entry.source.empty() ? entry.device : entry.source; }

// The journal that holds this entry; null when none does, or when the device may not see it.
capture::Journal* JournalOf(const Call& call, std::string_view id) {
  for (capture::Journal* journal : {call.components.journal, call.components.feedback}) {
    const capture::Journal::EntryPtr entry = journal != nullptr ? journal->Get(id) : nullptr;
    // The first journal that has the id decides; when its entry is hidden from the device, the
    // second is not searched.
    if (entry != nullptr) return call.device.Sees(OwnerOf(*entry)) ? journal : nullptr;
  }
  return nullptr;
}

// The same words for an entry that is missing and one that is hidden, so the reply does not tell
// which it was.
Error UnknownEntry() { return Refuse(404, "unknown entry"); }

// Makes an issue of an idea or a note, and gives the entry, which is done then.
Result<capture::Journal::EntryPtr> Promote(const Context& ctx, capture::Journal& journal, const capture::Entry& entry,
                                           capture::linear::Target& linear) {
  const std::string said = entry.MainText();
  // Made up from the entry, so that the issue is created in the name of the device, language and
  // time of the original sentence, not of the caller.
  const core::Request request = {.id = "promote-" + entry.id,
                                 .text = entry.utterance,
                                 .language = entry.lang,
                                 .device = entry.device,
                                 .recorded_at = entry.at,
                                 .origin = {.name = entry.device}};
  // An entry whose main text is blank is sent with the sentence as it was spoken.
  const core::Action action = {.capability = "todo.create",
                               .params = {{"content", text::Trim(said).empty() ? entry.utterance : said}}};
  // The key depends on the entry alone, so a second try carries the same one. On failure TRY
  // leaves here, before the entry is marked, and it can be promoted later.
  const std::string issue = TRY(linear.Execute(ctx.With(request), "promote:" + entry.id, action));
  return journal.Set(entry.id, {.done = true, .ref = issue});
}

}  // namespace

Answer OneCard(const Call& call) {
  const store::Cards::CardPtr card = call.components.cards.Card(call.request.Value("id"));
  // A card of another device gets the same reply as an unknown id.
  if (card == nullptr || !call.device.Sees(card->device)) return Refuse(404, "unknown request");
  return json::ToValue(*card);
}

Answer RecentCards(const Call& call) {
  constexpr int64_t kAll = 1 << 30;
  const int limit = NumberOf(call.request, "limit", kMostCards, kCards);
  json::Array cards;
  // Asks for practically all cards, because the limit counts only visible ones: if the newest 50
  // belonged to others, a device that asked for just 50 would get none.
  for (const store::Cards::CardPtr& card : call.components.cards.RecentCards(kAll)) {
    if (std::ssize(cards) == limit) break;
    if (call.device.Sees(card->device)) cards.push_back(json::ToValue(*card));
  }
  return cards;
}

Answer TakeLate(const Call& call) {
  std::string_view device = call.device.name;
  // Only a device with `trust_origin` may name another; for the rest the parameter is ignored and
  // they get their own answers.
  if (const std::string_view other = call.request.Query("device"); call.device.trust_origin && !other.empty()) {
    if (!call.device.Owns(other)) return Refuse(403, "not your device");
    device = other;
  }
  // Whoever only looks at the headers, or has left, would lose them.
  json::Array answers;
  // Has to come before Take, which removes what it returns.
  if (call.components.late == nullptr || call.request.method != "GET" || !call.ctx.Alive()) return answers;
  for (const LateAnswer& answer : call.components.late->Take(device)) answers.push_back(json::ToValue(answer));
  return answers;
}

Answer AgentTasks(const Call& call) {
  json::Array tasks;
  if (call.components.agent_tasks == nullptr) return tasks;
  // No limit here either, for the same reason as with the cards: the 20 are counted after the
  // check of who may see them.
  for (const core::Task& task : call.components.agent_tasks->Recent("", std::numeric_limits<int>::max())) {
    if (std::ssize(tasks) == kTasks) break;
    if (call.device.Sees(task.device)) tasks.push_back(json::ToValue(task));
  }
  return tasks;
}

Answer JournalEntries(const Call& call) {
  std::vector<capture::Journal::EntryPtr> entries;
  for (const capture::Journal* journal : {call.components.journal, call.components.feedback}) {
    if (journal != nullptr) std::ranges::move(journal->List(""), std::back_inserter(entries));
  }
  // Newest first over both journals. Being stable, it leaves entries of the same time in the order
  // they were gathered, the notebook's before the feedback's.
  std::ranges::stable_sort(entries, std::greater(), [](const auto& entry) { return entry->at; });
  json::Array visible;
  for (const capture::Journal::EntryPtr& entry : entries) {
    if (call.device.Sees(OwnerOf(*entry))) visible.push_back(json::ToValue(*entry));
  }
  return visible;
}

Answer ChangeEntry(const Call& call) {
  if (call.components.journal == nullptr) return Refuse(501, "notebook not configured");
  const std::string body = TRY(ReadBody(call.request));
  const Result<capture::Change> change = json::Read<capture::Change>(body);
  if (!change) return Refuse(400, "json expected");
  const std::string_view id = call.request.Value("id");
  // Also the check of rights: nothing is written unless the device may see the entry.
  capture::Journal* const journal = JournalOf(call, id);
  if (journal == nullptr) return UnknownEntry();
  const Result<capture::Journal::EntryPtr> changed = journal->Set(id, *change);
  if (changed) return json::ToValue(**changed);
  // The entry can vanish between the lookup and the change, and that is a 404 like any other
  // unknown id.
  if (changed.error().Is<capture::UnknownEntry>()) return UnknownEntry();
  return changed.error();
}

Answer PromoteEntry(const Call& call) {
  constexpr std::string_view kPromoted[] = {"idea.create", "note.create"};
  if (call.components.linear == nullptr || call.components.journal == nullptr) {
    return Refuse(501, "linear not configured");
  }
  const std::string_view id = call.request.Value("id");
  capture::Journal* const journal = JournalOf(call, id);
  // Looked up a second time, as JournalOf gives only the journal; null covers both a journal not
  // found and an entry gone since.
  const capture::Journal::EntryPtr entry = journal != nullptr ? journal->Get(id) : nullptr;
  if (entry == nullptr) return UnknownEntry();
  // A repeated call gets the entry as it is, and no second issue is made.
  if (!entry->ref.empty()) return json::ToValue(*entry);  // promoted before
  if (!Contains(kPromoted, entry->capability)) return Refuse(422, "this entry cannot be promoted");
  const auto promoted = Promote(call.ctx, *journal, *entry, *call.components.linear);
  if (promoted) return json::ToValue(**promoted);
  // The cause goes to the log; the caller learns only that it failed.
  log::Warn("promote", {{"id", id}, {"err", promoted.error()}});
  return Refuse(502, "promotion failed");
}

Answer Ring(const Call& call) {
  if (!call.components.ring) return Refuse(501, "ring calls not configured");
  const Result<Announcement> said = ReadJson<Announcement>(call.request);
  // Text of nothing but spaces counts as none.
  if (!said || text::Trim(said->text).empty()) return Refuse(400, "text required");
  // The device's name keeps equal ids of two devices apart: id "7" from "hall" becomes "hall:7".
  // Without an id the key stays empty, not "hall:".
  const std::string key = said->id.empty() ? "" : call.device.name + ":" + said->id;
  const Result<bool> dry_run = call.components.ring(call.ctx, key, said->text, said->language);
  // The flag tells the caller whether this was only a dry run; "ok" is true in both cases.
  if (dry_run) return json::Object{{"ok", true}, {"dry_run", *dry_run}};
  log::Warn("ring", {{"device", call.device.name}, {"err", dry_run.error()}});
  return Refuse(502, "ring call failed");
}

}  // namespace kesp::api
