/*
 * Reads received messages out, marks them as read, looks up a person's document, and notes in the
 * session what was heard. The commands share a first step that narrows the selection by way, by a
 * message heard before and by person, or ends with a question or a refusal. Reading leaves its
 * groups in the action's parameters, and the note is made from those in a separate call. The
 * session then holds the list of heard messages, which the next note compares with its own.
 */
#include "pipeline/messaging/received.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "core/list.h"
#include "pipeline/messaging/meant.h"

namespace kesp::pipeline {
namespace {

using core::status::kDone;
using core::status::kError;
using core::status::kRejected;

// Whose messages are meant, and on which way they came. Gives how the command ends when that is not clear.
std::optional<Reply> Select(const Road& road, messaging::Service& chats, Command& command,
                            messaging::Selection& selection) {
  // The selection is filled step by step and keeps what it has when this returns early.
  // ReadMessages relies on that when it goes on with a name nobody is known by.
  const std::optional<messaging::Default> way = WayIn(chats.config(), command);
  if (!way) return RefuseWay(command);
  selection.way = *way;
  const Result<std::shared_ptr<const messaging::Book>> book = chats.GetBook(command.ctx);
  if (!book) return Fail(command, book.error());
  const Meant meant(road, chats.config(), **book, command);

  if (const std::string place = command.Said("ordinal"); !place.empty()) {
    constexpr std::string_view kNewest[] = {"letzte", "neueste", "last", "latest", "newest"};
    const std::optional<core::MessageRef> heard = meant.HeardAt(place);
    // "The last one" makes sense even if nothing was read before, so it passes without a message
    // and ScopeOf turns it into "latest". "The second one" needs a list that was heard, and is
    // rejected without one.
    if (!heard && !Contains(kNewest, text::Lower(place))) {
      return End(command, kRejected, "no message read before", "not_found");
    }
    if (heard) selection.chat = heard->chat;
    if (heard) selection.message = heard->message;
  }
  const std::string name = command.Said("person");
  if (name.empty()) return std::nullopt;
  const core::PersonValue person = meant.Person(name);
  if (!IsFound(person)) return AskWho(command, person);
  selection.person = person.id;
  command.action.params.Set("person", person.id);
  command.action.params.Set("person_name", person.name);
  return std::nullopt;
}

// Which of them: all new ones, the last one, or what one person wrote lately.
std::string ScopeOf(const Command& command, const messaging::Selection& selection) {
  // The order decides: a message picked by its place wins over a scope that was said, and that
  // over the rest. "Last" with nothing heard gives "latest", a person alone "recent", a person
  // with "all" gives "all", and nothing at all "new".
  if (!selection.message.empty()) return "all";
  if (std::string scope = command.Said("scope"); !scope.empty()) return scope;
  if (!command.Said("ordinal").empty()) return "latest";  // none was heard before
  if (selection.person.empty()) return "new";
  return command.intent.Has("all") ? "all" : "recent";
}

// The list that was heard before, when these are some of it: "Read the second one" is followed by "and the third".
std::vector<core::MessageRef> ListOf(const std::vector<core::MessageRef>& items, const core::MessageContext* before) {
  if (before == nullptr) return {};
  // The longer list is handed on from one reading to the next, so the one listed earlier goes
  // before what was read last.
  const std::vector<core::MessageRef>& list = before->listed.empty() ? before->items : before->listed;
  const auto is_listed = [&](const core::MessageRef& item) {
    return Contains(list | std::views::transform(&core::MessageRef::message), item.message);
  };
  // After hearing 1, 2 and 3, reading only 2 keeps the list 1, 2, 3, and reading 3 next still
  // finds it. As many items as before, or one that is not on the list, start a new list. No items
  // at all would also keep the old one, but NoteHeard does not call this then.
  return items.size() < list.size() && std::ranges::all_of(items, is_listed) ? list : std::vector<core::MessageRef>();
}

}  // namespace

Reply ReadMessages(const Road& road, messaging::Service& chats, Command command) {
  messaging::Selection selection;
  const std::optional<Reply> unclear = Select(road, chats, command, selection);
  // A question without choices means that the name fits nobody known. The chats are then searched
  // for the name itself, while every other unclear case ends the command at once.
  const bool is_unknown = unclear && unclear->question && unclear->question->choices.empty();
  if (is_unknown) selection.name = command.Said("person");
  if (unclear && selection.name.empty()) return *unclear;
  selection.scope = ScopeOf(command, selection);
  core::Params& params = command.action.params;
  params.Set("scope", selection.scope);
  if (!selection.way.empty()) params.Set("route_label", chats.config().Label(selection.way));
  Result<std::vector<messaging::Group>> groups = chats.Read(command.ctx, selection, road.parts().people.Names());
  if (!groups) return Fail(command, groups.error());
  const bool is_one = selection.scope == "latest" && !command.Said("ordinal").empty();
  // Three chats with one last message each give three groups, of which the first stays. The test
  // for empty matters, since resizing an empty list to one would add a blank group.
  if (is_one && !groups->empty()) groups->resize(1);  // of each chat's last ones the newest
  // The question who is meant was held back until here, and is asked only if the chats do not know
  // the name either.
  if (is_unknown && groups->empty()) return *unclear;
  json::Array list;
  for (const messaging::Group& group : *groups) list.push_back(json::ToValue(group));
  params.Set("groups", std::move(list));
  return ReadOut(command, groups->size());
}

Reply MarkRead(const Road& road, messaging::Service& chats, Command command) {
  messaging::Selection selection;
  if (std::optional<Reply> reply = Select(road, chats, command, selection)) return *std::move(reply);
  core::Params& params = command.action.params;
  // Set before test mode returns, so a dry run reports a count too.
  params.Set("count", 0);
  if (road.parts().test) {
    params.Set("dry_run", true);
    return End(command, kDone);
  }
  const Result<int64_t> count = chats.MarkRead(command.ctx, selection);
  if (!count) return Fail(command, count.error());
  params.Set("count", *count);
  return End(command, kDone);
}

Reply Summarize(const Road& road, messaging::Service& chats, Command command) {
  messaging::Selection selection;
  if (std::optional<Reply> reply = Select(road, chats, command, selection)) return *std::move(reply);
  // The document is looked up by the person's id, so without a name there is nothing to search
  // for.
  if (selection.person.empty()) return AskWho(command, {.certainty = core::certainty::kSure});
  const Result<messaging::Item> document = chats.Document(command.ctx, selection.person);
  if (!document) return Fail(command, document.error());
  command.action.params.Set("filename", document->message.filename);
  return End(command, kError, "no summarizer configured", "not_configured");
}

std::vector<messaging::Group> NoteHeard(const core::Action& action, const Time& at, core::Session& session) {
  std::vector<messaging::Group> groups = action.params.List<messaging::Group>("groups");
  // Limited to the number of groups, so an offset past the end gives an empty result. A negative
  // one turns into a huge number by the cast and ends up there too.
  const auto offset = std::min(static_cast<size_t>(action.params.Int("offset")), groups.size());
  // Everything from the first group up to the end of this chunk is kept for the note. With 10
  // groups, an offset of 3 and a chunk of 3, groups 1 to 6 are noted and 4 to 6 returned.
  groups.resize(offset + core::ListChunk(offset, groups.size()));
  auto heard = std::make_shared<core::MessageContext>(core::MessageContext{.at = at});
  for (const messaging::Group& group : groups) {
    for (const messaging::Item& item : group.items) {
      heard->items.push_back({.endpoint = group.endpoint.key,
                              .chat = group.endpoint.chat,
                              .message = item.message.id,
                              .person = item.person,
                              .name = item.name,
                              .group = group.endpoint.group});
    }
  }
  // If no message was read, the session keeps its former list and writer.
  if (!heard->items.empty()) {
    const std::vector<core::MessageRef>& items = heard->items;
    const auto is_same = [&](const core::MessageRef& item) { return item.person == items.front().person; };
    // The writer is set only if all messages come from the same person. With several it is stored
    // empty, which replaces an earlier one.
    const bool is_one = std::ranges::all_of(items, is_same);
    session.writer = std::make_shared<const core::Writer>(is_one ? items.front().person : "", at);
    // Must come before the session's messages are replaced, as it compares with the former ones.
    heard->listed = ListOf(items, session.messages.get());
    session.messages = std::move(heard);
  }
  // Groups read out earlier are dropped only now, after they have gone into the note.
  groups.erase(groups.begin(), groups.begin() + static_cast<ptrdiff_t>(offset));
  return groups;
}

}  // namespace kesp::pipeline
