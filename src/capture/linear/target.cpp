/*
 * Carries out spoken to-dos against Linear. Execute runs each action through the done log under
 * its key. Create turns the capture into a Note, sends it as a Draft whose id is computed from
 * team and key, and may then hand the Note to a background polish that rewrites the issue.
 * Complete first fixes which open issue is meant and then closes it. Query and Delegate go to the
 * client without the log.
 */
#include "capture/linear/target.h"

#include <algorithm>
#include <utility>

#include "base/hash.h"
#include "base/language.h"
#include "base/log.h"
#include "base/text.h"
#include "capability/stored.h"
#include "capture/capture.h"
#include "capture/linear/title.h"
#include "core/request.h"

namespace kesp::capture::linear {
namespace {

using std::chrono::seconds;

constexpr size_t kLongestTitle = 200;  // characters
constexpr size_t kLongestWork = 80;    // characters in the title of an agent's work
// The ten characters of an ISO date, which is also how much of a longer timestamp is kept as the
// due date.
constexpr size_t kDate = std::string_view("2026-12-31").size();
constexpr seconds kFindLimit(2);
constexpr seconds kPolishLimit(20);

// The ellipsis comes on top of the limit: 81 characters cut to 80 give 80 and "…". Text that fits
// comes back unchanged, which the constructor of Note relies on.
std::string Cut(std::string_view text, size_t characters) {
  const std::string_view first = text::First(text, characters);
  return std::string(first) + (first.size() < text.size() ? "…" : "");
}

// The issue that a spoken title means.
Result<OpenIssue> Choose(const std::vector<OpenIssue>& issues, std::string_view title) {
  // In the order of the issues, so that the place found among the titles is also the place of the
  // issue.
  std::vector<std::string> titles;
  for (const OpenIssue& issue : issues) titles.push_back(issue.title);
  const size_t place = TRY(Wrap("linear", capability::FindTitle(titles, title, "issue")));
  return issues[place];
}

// The name of the device that was spoken to, which the action may know better than the request.
std::string DeviceOf(const Context& ctx, const core::Action& action) {
  const std::string& name = action.params.values()["origin"]["name"].TextOrEmpty();
  if (!name.empty()) return name;
  // A context need not carry a request; the device is then left out of the description.
  const core::Request* request = ctx.Get<core::Request>();
  return request != nullptr ? request->origin.name : "";
}

}  // namespace

// What an issue is written from, now and by the polish.
struct Target::Note {
  Note(const Capture& capture, std::string origin);

  std::string Description(std::string_view polished, const Zone& zone) const;

  std::string title;
  std::string body;
  std::string device;
  std::string language;
  // Quoted in the description and the measure for a polished title. Without it there is no polish.
  std::string utterance;
  Time at;
};

Target::Note::Note(const Capture& capture, std::string origin)
    : title(capture.title),
      body(capture.body),
      device(std::move(origin)),
      language(capture.language),
      utterance(capture.utterance),
      at(capture.at) {
  if (!title.empty()) return;
  title = Cut(capture.text, kLongestTitle);
  // Only a title that was cut differs from the text. With 201 characters the title holds 200 and
  // "…", and the whole text goes before the body so that nothing is lost.
  if (title != capture.text) body = capture.text + (body.empty() ? "" : "\n\n") + body;
}

// Builds the whole text anew each time, since the polish replaces the description instead of
// adding to it. The first call passes an empty `polished`.
std::string Target::Note::Description(std::string_view polished, const Zone& zone) const {
  const bool english = IsEnglish(language);
  std::string description;
  // The blank line after each part also keeps the "---" below from turning the part into a
  // Markdown heading.
  for (const std::string_view part : {std::string_view(body), polished}) {
    if (!part.empty()) description += Format("{}\n\n", part);
  }
  if (!description.empty()) description += "---\n";
  if (!utterance.empty()) description += Format("**{}:** „{}“\n\n", english ? "Dictated" : "Diktiert", utterance);

  if (!device.empty()) description += device + " · ";
  if (at.IsSet()) {
    const CivilSecond said = at.In(zone).Reading();
    description +=
        Format("{:02}.{:02}.{:04}, {:02}:{:02} · ", said.day(), said.month(), said.year(), said.hour(), said.minute());
  }
  return description + (english ? "by voice (kesp)" : "per Sprache (kesp)");
}

std::unique_ptr<KeyLog> OpenDoneLog(const file::FolderLock& folder, std::string_view name) {
  Result<std::unique_ptr<KeyLog>> log = KeyLog::Open(folder, name);
  if (log) return *std::move(log);
  log::Error("linear: reading the done log failed; retries may create duplicates",
             {{"path", folder.Path(name)}, {"err", log.error()}});
  // An empty log instead of null, because Execute and Complete use `done_` without a check.
  return std::make_unique<KeyLog>();
}

std::string IssueId(std::string_view team, std::string_view key) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  // The zero characters keep team and key apart: "ab" with "c" hashes differently from "a" with
  // "bc". Any change here gives a retried action a new id, and so a second issue.
  std::string id = Sha256Hex(Format("kesp{}{}{}{}", '\0', team, '\0', key)).substr(0, 32);
  id[12] = '4';  // version and variant of a random UUID
  // Maps the digit to one of 8, 9, a and b: "f" is 15, 15 % 4 is 3, and 8 + 3 gives "b".
  id[16] = kDigits[8 + kDigits.find(id[16]) % 4];
  // Each position counts the hyphens already inserted, so the order must stay ascending. The
  // result has groups of 8, 4, 4, 4 and 12 digits.
  for (const size_t hyphen : {8, 13, 18, 23}) id.insert(hyphen, 1, '-');
  return id;
}

Target::Target(std::shared_ptr<Client> client, std::unique_ptr<KeyLog> done, Tasks& tasks, Options options)
    : client_(std::move(client)), done_(std::move(done)), options_(std::move(options)), tasks_(tasks) {}

Result<std::string> Target::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  // One limit around everything, so that the several requests of an action share it instead of
  // each getting its own.
  const Context limited = ctx.Within(options_.limit);
  return done_->Once(limited, key, [&] {
    return action.capability == "todo.complete" ? Complete(limited, key, action) : Create(limited, key, action);
  });
}

Result<std::string> Target::Create(const Context& ctx, std::string_view key, const core::Action& action) {
  const Capture capture = From(ctx, key, action, {}, [] { return Time(); });
  const std::string user = UserOf(capture.person);
  // Whoever names nobody means themselves, and needs no account for that.
  if (user.empty() && !capture.person.empty() && capture.person != capture.speaker) {
    // Marked as final, since trying again would find no account either.
    return Error("linear: no Linear user for " + text::Quote(capture.person), capability::Failure("no_account", true));
  }
  Note note(capture, DeviceOf(ctx, action));
  // The due date is cut to its day: "2027-01-16T18:00:00+01:00" becomes "2027-01-16", while a bare
  // "18:00" is too short to hold a date and leaves it empty.
  const Draft draft = {
      .id = IssueId(client_->team(), key),
      .title = note.title,
      .description = note.Description("", options_.zone),
      .assignee = user,
      .due = capture.due.size() < kDate ? "" : capture.due.substr(0, kDate),
  };
  std::string issue = TRY(CreateOrFind(ctx, draft));
  // Comes last because it moves the note away. The identifier is returned without waiting for the
  // polish.
  if (options_.polish && options_.polish_mode != "off" && !note.utterance.empty()) Polish(ctx, issue, std::move(note));
  return issue;
}

// An earlier attempt may have made the issue although its answer was lost. Then it is found even when the caller has
// given up meanwhile.
Result<std::string> Target::CreateOrFind(const Context& ctx, const Draft& draft) {
  Result<std::string> created = client_->Create(ctx, draft);
  if (created) return created;
  // Detached from the caller, whose cancellation would otherwise end this search at once. It looks
  // for the id that every attempt with this key shares.
  std::optional<std::string> existing = client_->Find(ctx.Detached(tasks_).Within(kFindLimit), draft.id);
  if (existing) return *std::move(existing);
  // The error of the creation tells more than that of the search, which is dropped.
  return created;
}

// The choice is remembered before the issue is closed: when the answer is lost, the next attempt must not choose again
// among those still open.
Result<std::string> Target::Complete(const Context& ctx, std::string_view key, const core::Action& action) {
  std::string identifier;
  // An entry of its own beside the one Execute makes for the key. If closing fails, only this one
  // remains, and the next attempt gets the same id without choosing.
  const std::string id = TRY(done_->Once(ctx, Format("closing:{}", key), [&]() -> Result<std::string> {
    const std::vector<OpenIssue> open = TRY(client_->Open(ctx, UserOf(action.params.Text("person"))));
    const OpenIssue issue = TRY(Choose(open, action.params.Text("title")));
    identifier = issue.identifier;
    return issue.id;
  }));
  // Empty when the id came from the log and the function above did not run. If the lookup fails,
  // the id itself has to serve.
  if (identifier.empty()) identifier = client_->Find(ctx, id).value_or(id);
  TRY(client_->Complete(ctx, id));
  return identifier;
}

void Target::Polish(const Context& ctx, std::string issue, Note note) {
  const bool keeps_title = options_.polish_mode == "description";
  // Captures copies and the shared client but never `this`, as the target may be gone before the
  // task ends. The detached call outlasts its caller.
  tasks_.Go("linear polish", [client = client_, polish = options_.polish, zone = options_.zone, keeps_title,
                              call = ctx.Detached(tasks_).Within(kPolishLimit), issue = std::move(issue),
                              note = std::move(note)](const Context&) {
    const Result<Wording> wording = polish(call, note.language, note.utterance, note.title);
    if (!wording) return;  // the issue stays as it was said
    const std::string_view proposed = text::Trim(wording->title);
    // An empty proposal is not faithful either, so the spoken title stays. Both views point into
    // objects that live until the update is done.
    const std::string_view title = !keeps_title && IsFaithful(proposed, note.utterance) ? proposed : note.title;
    (void)client->Update(call, issue, title, note.Description(text::Trim(wording->description), zone));
  });
}

Result<std::vector<std::string>> Target::Query(const Context& ctx, const core::Action& action) {
  std::vector<OpenIssue> issues = TRY(client_->Open(ctx.Within(options_.limit), UserOf(action.params.Text("person"))));
  // Issues without a date sort last because false comes before true. ISO dates sort correctly as
  // text, and the stable sort keeps the service's order among equals.
  std::ranges::stable_sort(issues, {}, [](const OpenIssue& issue) { return std::pair(issue.due.empty(), issue.due); });
  std::vector<std::string> lines;
  for (const OpenIssue& issue : issues) lines.push_back(issue.title + "|" + issue.due);
  return lines;
}

Result<std::string> Target::Delegate(const Context& ctx, std::string_view agent, std::string_view text,
                                     std::string_view requester) {
  const std::string user = UserOf(agent);
  // Checked before any request, so that no issue is made that nobody would work on.
  if (user.empty()) return Error("linear: no Linear user for agent " + text::Quote(agent));
  // The requester stays the assignee and the agent becomes the delegate. The description quotes
  // the full text, so a cut title loses nothing. No key is involved here, so nothing ties a
  // repeated call to the first.
  return client_->Create(ctx, {
                                  .title = Cut(text, kLongestWork),
                                  .description = Format("Per Sprache beauftragt von {}:\n\n> {}", requester, text),
                                  .assignee = UserOf(requester),
                                  .delegate = user,
                              });
}

// Empty both for an unknown name and for one listed with an empty user; callers treat the two
// alike.
std::string Target::UserOf(std::string_view name) const {
  const auto user = options_.users.find(std::string(name));
  return user != options_.users.end() ? user->second : "";
}

}  // namespace kesp::capture::linear
