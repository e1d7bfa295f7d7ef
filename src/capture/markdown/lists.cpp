#include "capture/markdown/lists.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

#include "base/contains.h"
#include "base/text.h"
#include "capability/stored.h"

namespace kesp::capture::markdown {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kOpen = "[ ]";

// What a line says behind its empty box; empty for any other line.
std::string_view OpenThing(std::string_view line) {
  line = text::Trim(line);
  const bool is_open = line.size() > 2 && std::string_view("-*+").contains(line[0]) && line[1] == ' ' &&
                       line.substr(2).starts_with(kOpen);
  return is_open ? text::Trim(line.substr(2 + kOpen.size())) : "";
}

// The list that a file is for; empty for the one with what was added to no list in particular.
std::string ListOn(const fs::path& page) {
  std::string name = page.stem();
  return name == "_" ? "" : name;
}

// The Markdown files of the folder; none when it is missing.
Result<std::vector<std::string>> PagesIn(const fs::path& folder) {
  std::vector<std::string> names;
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end; entry.increment(failure)) {
    std::error_code ignored;
    const bool is_page = entry->path().extension() == ".md" && fs::is_regular_file(entry->symlink_status(ignored));
    if (is_page) names.push_back(entry->path().filename());
  }
  if (failure && failure != std::errc::no_such_file_or_directory) {
    return Error(Format("open {}: {}", folder.string(), failure.message()));
  }
  std::ranges::sort(names);
  return names;
}

}  // namespace

bool Lists::Fit(const markdown::Target& target) {
  return target.options().path.empty() && target.options().entry.empty();
}

std::vector<capability::Trait> Lists::Traits() const {
  std::vector<capability::Trait> traits = target_->Traits();
  traits.insert(traits.end(), {"query", "strike"});
  return traits;
}

Result<std::vector<Lists::Thing>> Lists::OpenOn(const std::string& list) const {
  const fs::path own = target_->PathOf({.capability = "list.add", .kind = "list", .list = list});
  const capability::Question question({.capability = "query.list", .params = {{"list", ListOn(own)}}});
  std::vector<Thing> things;
  const std::vector<std::string> pages = TRY(PagesIn(target_->options().folder / own.parent_path()));
  for (const std::string& page : pages) {
    if (!question.IsAbout({{"list", ListOn(page)}})) continue;
    const std::string path = own.parent_path() / page;
    const std::string content = TRY(file::Read(target_->options().folder + "/" + path));
    for (const std::string_view line : text::Split(content, "\n")) {
      const std::string_view thing = OpenThing(line);
      if (thing.empty()) continue;
      std::string ticked(line);
      ticked.replace(ticked.find(kOpen), kOpen.size(), "[x]");
      things.push_back({std::string(thing), {path, Format("{}\n", line), ticked + "\n"}});
    }
  }
  return things;
}

Result<std::string> Lists::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  if (action.capability == "list.add") return target_->Execute(ctx, key, action);
  Result<std::string> done = target_->Carry(ctx, key, action, [&]() -> Result<std::vector<markdown::Target::Change>> {
    std::vector<Thing> things = TRY(OpenOn(action.params.Text("list")));
    if (action.capability == "list.remove") {
      std::vector<std::string> titles;
      for (const Thing& thing : things) {
        if (std::string title = text::Lower(thing.text); !Contains(titles, title)) titles.push_back(std::move(title));
      }
      const size_t meant = TRY(Wrap(Name(), capability::FindTitle(titles, action.params.Text("title"), "item")));
      std::erase_if(things, [&](const Thing& thing) { return text::Lower(thing.text) != titles[meant]; });
    }
    std::vector<markdown::Target::Change> ticks;
    for (Thing& thing : things) ticks.push_back(std::move(thing.tick));
    return ticks;
  });
  if (done || action.capability != "list.clear") return done;
  // A later try would take away what was added since.
  return capability::Final(done.error());
}

Result<std::vector<std::string>> Lists::Query(const Context&, const core::Action& action) {
  constexpr size_t kLongest = 200;  // characters: anything may stand in the files
  const std::vector<Thing> things = TRY(OpenOn(action.params.Text("list")));
  std::vector<std::string> lines;
  for (const Thing& thing : things) lines.push_back(text::Truncate(thing.text, kLongest));
  return lines;
}

}  // namespace kesp::capture::markdown
