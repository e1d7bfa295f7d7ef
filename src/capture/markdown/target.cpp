#include "capture/markdown/target.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "capability/stored.h"
#include "capture/markdown/edit.h"

namespace kesp::capture::markdown {
namespace {

constexpr size_t kLongestSegment = 80;  // characters

// A capture with all that a template can ask for.
struct Values : Capture {
  Values(Capture capture, const Zone& zone, const Names& names) : Capture(std::move(capture)) {
    const std::string now = ToText(CivilMinute(at.In(zone).Reading()));
    date = now.substr(0, now.find(' '));
    time = now.substr(date.size() + 1);
    speaker_name = NameOf(names, speaker);
    if (const Result<Time> moment = ParseRfc3339(due)) due = ToText(CivilMinute(moment->In(zone).Reading()));
  }

  std::string date;
  std::string time;
  std::string speaker_name;
};

struct Placeholder {
  std::string_view name;
  std::string Values::* value;
  bool is_text = false;  // tells what was captured, not when, where or by whom
};

constexpr Placeholder kPlaceholders[] = {
    {"kind", &Values::kind},          {"date", &Values::date},       {"time", &Values::time},
    {"title", &Values::title, true},  {"text", &Values::text, true}, {"body", &Values::body, true},
    {"person", &Values::person_name}, {"due", &Values::due},         {"speaker", &Values::speaker_name},
    {"device", &Values::device},      {"id", &Values::key},          {"list", &Values::list},
};

constexpr std::string_view kFieldPrefix = "field.";

const Expression kPlace(R"(\{([^{}]*)\})");
const Expression kField(R"(^field\.[a-z][a-z0-9_]{0,31}$)");

const Placeholder* Find(std::string_view name) {
  const auto* found = std::ranges::find(kPlaceholders, name, &Placeholder::name);
  return found != std::end(kPlaceholders) ? found : nullptr;
}

std::string ValueOf(const Values& values, std::string_view name) {
  if (const Placeholder* placeholder = Find(name)) return values.*placeholder->value;
  const auto field = values.fields.find(std::string(name.substr(kFieldPrefix.size())));
  return field != values.fields.end() ? field->second : "";
}

// `form` with what `value_of` gives for the name in each placeholder.
template <class ValueOf>
std::string Fill(std::string_view form, ValueOf value_of) {
  std::string filled;
  size_t end = 0;
  for (const Match& place : kPlace.FindAll(form)) {
    filled += form.substr(end, place.start() - end);
    filled += value_of(place[1]);
    end = place.start() + place[0].size();
  }
  filled += form.substr(end);
  return filled;
}

Result<> CheckPlaceholders(std::string_view form) {
  for (const Match& place : kPlace.FindAll(form)) {
    if (Find(place[1]) != nullptr || kField.In(place[1])) continue;
    std::string known;
    for (const Placeholder& placeholder : kPlaceholders) known += Format("{{{}}}, ", placeholder.name);
    return Error(Format("unknown placeholder {} (known: {}{{field.<name>}})", place[0], known));
  }
  return {};
}

Result<> CheckPath(const std::string& form) {
  std::string path = Fill(form, [](std::string_view) { return "x"; });
  if (path.starts_with('/') || path.starts_with('~')) {
    return Error(Format("path {} must be relative to dir", text::Quote(form)));
  }
  std::ranges::replace(path, '\\', '/');
  const std::vector<std::string_view> parts = text::Split(path, "/");
  if (Contains(parts, "..")) {
    return Error(Format("path {} must not contain ..", text::Quote(form)));
  }
  return {};
}

// At most `longest` characters of `value`, as a part of a path: never empty, never "." or "..".
std::string Segment(std::string_view value, size_t longest) {
  std::string safe;
  while (!value.empty()) {
    const char32_t character = text::Next(value);
    const bool is_control = character < U' ' || (character >= 0x7F && character < 0xA0);
    if (is_control || (character == U'.' && safe.ends_with('.'))) continue;
    text::Append(safe, std::u32string_view(U"/\\:*?\"<>|").contains(character) ? U'-' : character);
  }
  std::string_view segment = text::Trim(safe);
  while (segment.starts_with('.')) segment.remove_prefix(1);
  while (segment.ends_with('.')) segment.remove_suffix(1);
  return segment.empty() ? "_" : std::string(text::First(segment, longest));
}

// The name of one file or folder. Where the system would refuse it for its length, the values in it get shorter, so
// that its ending stays.
std::string FileName(std::string_view form, const Values& values) {
  std::string name;
  for (size_t longest = kLongestSegment; longest > 0; --longest) {
    name = Fill(form, [&](std::string_view place) { return Segment(ValueOf(values, place), longest); });
    if (name.size() <= NAME_MAX) break;
  }
  return name;
}

// Where the capture goes, below the target's folder.
std::string PathFor(std::string form, const Values& values) {
  if (form.empty()) form = values.capability == "list.add" ? "{kind}/{list}.md" : "{kind}/{date}.md";
  std::filesystem::path path;
  for (const std::string_view part : text::Split(form, "/")) path /= FileName(part, values);
  std::string clean = path.lexically_normal();
  if (clean.ends_with('/')) clean.pop_back();
  return clean;
}

// The entry as the template has it; empty when the template has places for the text, and nothing to put there.
std::string FromTemplate(std::string form, const Values& values) {
  constexpr std::string_view kOpen = "[ ]";
  const size_t box = values.capability == "todo.complete" ? form.find(kOpen) : form.npos;
  if (box != form.npos) form.replace(box, kOpen.size(), "[x]");

  bool has_places = false;
  bool has_text = false;
  std::string entry = Fill(form, [&](std::string_view name) {
    std::string value = text::OneLine(ValueOf(values, name));
    const Placeholder* placeholder = Find(name);
    if (placeholder == nullptr || placeholder->is_text) {
      has_places = true;
      has_text = has_text || !value.empty();
    }
    return value;
  });
  return has_text || !has_places ? entry : "";
}

std::string BuiltIn(const Values& values) {
  std::string entry;
  if (values.kind == "todo" || values.kind == "list" || values.kind == "reminder") {
    entry = (values.capability == "todo.complete" ? "- [x] " : "- [ ] ") + text::OneLine(values.text);
    const std::string person = text::OneLine(values.person_name);
    if (!person.empty() && person != text::OneLine(values.speaker_name)) entry += " (for " + person + ")";
    if (!values.due.empty()) entry += " (due " + text::OneLine(values.due) + ")";
  } else {
    entry = "- " + values.time + " " + text::OneLine(values.text);
  }
  if (!values.body.empty()) entry += "\n  " + text::OneLine(values.body);
  return entry;
}

// Without blanks at the ends of lines, and with one line break at the very end.
std::string Finished(std::string_view entry) {
  std::string finished;
  for (std::string_view line : text::Split(entry, "\n")) {
    finished += text::TrimEnd(line, " \t");
    finished += '\n';
  }
  finished.resize(finished.find_last_not_of('\n') + 1);
  return finished + '\n';
}

// The newest of equal lines is the one that is meant.
Result<> Replace(std::string& content, const Target::Change& change) {
  if (!content.empty() && !content.ends_with('\n')) content += '\n';
  const size_t place = change.before.empty() ? content.size() : ("\n" + content).rfind("\n" + change.before);
  if (place == content.npos) {
    return Error(change.path + " was changed meanwhile", capability::Failure("not_found", true));
  }
  content.replace(place, change.before.size(), change.after);
  return {};
}

}  // namespace

Result<std::unique_ptr<Target>> Target::New(Options options) {
  if (options.folder.empty()) return Error("dir missing");
  TRY(CheckPlaceholders(options.path));
  TRY(CheckPlaceholders(options.entry));
  TRY(CheckPath(options.path));
  return std::unique_ptr<Target>(new Target(std::move(options)));
}

Result<std::string> Target::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  return Carry(ctx, key, action, [&]() -> Result<std::vector<Change>> {
    Change entry = TRY(Entry(From(ctx, key, action, options_.names, options_.now)));
    return std::vector{std::move(entry)};
  });
}

Result<std::string> Target::Carry(const Context& ctx, std::string_view key, const core::Action& action,
                                  const std::function<Result<std::vector<Change>>()>& plan) {
  constexpr size_t kMostSteps = 20;
  return options_.done->Once(ctx, key, [&]() -> Result<std::string> {
    std::vector<Change> changes = TRY(plan());
    TRY(Wrap("markdown " + options_.name, Apply(ctx, changes)));
    std::string path = changes.empty() ? "" : changes.front().path;
    const std::unique_lock lock(mutex_);
    steps_.push_back({action, std::move(changes)});
    if (steps_.size() > kMostSteps) steps_.pop_front();
    return path;
  });
}

Result<> Target::Undo(const Context& ctx, const core::Action& done) {
  std::unique_lock lock(mutex_);
  const auto is_meant = [&done](const Step& step) {
    return step.action.capability == done.capability && step.action.params.Text("list") == done.params.Text("list") &&
           capability::AnswerLine("", step.action.params) == capability::AnswerLine("", done.params);
  };
  const auto newest = std::find_if(steps_.rbegin(), steps_.rend(), is_meant);
  if (newest == steps_.rend()) return Error("markdown: nothing to take back", capability::Failure("", true));
  Step step = std::move(*newest);
  steps_.erase(std::next(newest).base());
  lock.unlock();

  std::vector<Change> back = step.changes;
  std::ranges::reverse(back);
  for (Change& change : back) std::swap(change.before, change.after);
  Result<> undone = Wrap("markdown " + options_.name, Apply(ctx, back));
  if (undone) return {};
  lock.lock();
  steps_.push_back(std::move(step));
  return undone;
}

// All changes of a file at once.
Result<> Target::Apply(const Context& ctx, const std::vector<Change>& changes) const {
  for (auto begin = changes.begin(); begin != changes.end();) {
    const auto end =
        std::find_if(begin, changes.end(), [&](const Change& change) { return change.path != begin->path; });
    TRY(markdown::Edit(ctx, options_.folder, begin->path, [&](std::string& content) -> Result<> {
      for (const Change& change : std::ranges::subrange(begin, end)) TRY(Replace(content, change));
      return {};
    }));
    begin = end;
  }
  return {};
}

std::string Target::PathOf(const Capture& capture) const {
  return PathFor(options_.path, Values(capture, options_.zone, options_.names));
}

Result<Target::Change> Target::Entry(const Capture& capture) const {
  const Values values(capture, options_.zone, options_.names);
  std::string path = PathFor(options_.path, values);
  if (path == ".") {
    return Error(Format("markdown {}: path {} leaves the directory", options_.name, text::Quote(path)));
  }
  std::string entry = options_.entry.empty() ? "" : FromTemplate(options_.entry, values);
  if (entry.empty()) entry = BuiltIn(values);
  return Change{.path = std::move(path), .before = "", .after = Finished(entry)};
}

}  // namespace kesp::capture::markdown
