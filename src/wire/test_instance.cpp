/*
 * Runs a disposable application beside the real one and replaces it as a whole. Reset builds a new
 * instance aside and swaps it in under `mutex_`; Serve copies the shared pointer under the same
 * lock and answers without it. Watch calls Reset while there is no instance, or once a changed one
 * has been left alone long enough.
 */
#include "wire/test_instance.h"

#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <utility>

#include "api/api.h"
#include "base/file.h"
#include "base/log.h"
#include "wire/devices.h"

namespace kesp::wire {
namespace {

constexpr Duration kKept = std::chrono::minutes(30);
constexpr Duration kRound = std::chrono::minutes(1);
constexpr Duration kPatience = std::chrono::seconds(5);  // with tasks that are to end

constexpr char kFolder[] = "kesp-test-";  // begins the names of the instances' folders

// Where the instances have their folders. In the real one's folder nobody else does: those that lie there are left from
// a program that was killed. What else is there may be somebody's own.
std::string PlaceFor(const std::string& data_folder) {
  std::error_code code;
  if (data_folder.empty()) return std::filesystem::temp_directory_path(code).string();
  std::string place = data_folder + "/test";
  // If the place cannot be opened, for instance because it does not exist yet, `code` is set and
  // the loop ends at once. A folder that cannot be removed does not stop the others from going.
  for (std::filesystem::directory_iterator entry(place, code), end; !code && entry != end; entry.increment(code)) {
    std::error_code ignored;
    if (entry->path().filename().string().starts_with(kFolder)) std::filesystem::remove_all(entry->path(), ignored);
  }
  return place;
}

Result<std::string> MakeFolder(const std::string& place) {
  TRY(file::MakeFolder(place));
  std::string path = Format("{}/{}XXXXXX", place, kFolder);
  // Replaces the six X in `path` itself, so the string returned below is the name of the new
  // folder.
  if (::mkdtemp(path.data()) == nullptr) return file::SystemError("mkdtemp", path);
  return path;
}

}  // namespace

// Whoever answers a request holds it. Memory and folder go with the last one.
struct TestInstance::Instance {
  explicit Instance(std::string path) : folder(std::move(path)) {}

  ~Instance() {
    // Null when building the application failed; then there is only the folder to remove.
    if (app != nullptr) {
      const std::vector<std::string> running = app->tasks.End(kPatience);
      for (const std::string& task : running) log::Warn("a task of the test mode does not end", {{"task", task}});
      // Given up on purpose: the application is leaked rather than destroyed under tasks that
      // still run. Its folder goes all the same.
      if (!running.empty()) (void)app.release();  // they use it
    }
    std::error_code code;
    std::filesystem::remove_all(folder, code);
    if (code) log::Warn("test folder not removed", {{"folder", folder}, {"err", code.message()}});
  }

  const std::string folder;
  std::unique_ptr<Application> app;
  // Declared after `app`, so it is destroyed before the application its components come from.
  std::optional<api::Api> api;
};

TestInstance::TestInstance(Options options, const api::Devices& devices)
    : place_(PlaceFor(options.data_dir)), options_(ForTests(std::move(options))), devices_(devices) {
  tasks_.Loop("test mode", [this](const Context& ctx) { Watch(ctx); });
}

Result<> TestInstance::Reset() {
  const std::lock_guard building(building_);
  std::string folder = TRY(MakeFolder(place_));
  // Owns the folder from here on, so that an error in Build removes it again on return.
  auto instance = std::make_shared<Instance>(std::move(folder));
  Options options = options_;
  options.data_dir = instance->folder;
  std::unique_ptr<Application> app = TRY(Build(std::move(options)));
  instance->app = std::move(app);
  api::Components components = ComponentsOf(*instance->app);
  // The request that calls this holds the old instance, which therefore lasts until its answer is
  // done.
  components.reset = [this] { return Reset(); };
  instance->api.emplace(devices_, std::move(components));
  Start(*instance->app);

  const std::lock_guard lock(mutex_);
  // The old instance is now in the local pointer, which is declared before `lock` and so destroyed
  // after `mutex_` is free. Its wait of up to five seconds for tasks thus does not hold up Serve.
  instance_.swap(instance);
  changed_ = false;
  return {};
}

void TestInstance::Serve(const Context& ctx, http::Incoming& request, http::Reply& reply) {
  std::shared_ptr<Instance> instance;
  {
    const std::lock_guard lock(mutex_);
    instance = instance_;
    // Reading does not put off the wiping; only other methods count as a change.
    if (request.method != "GET" && request.method != "HEAD") {
      changed_ = true;
      last_change_ = Monotonic::now();
    }
  }
  if (instance == nullptr) return api::SetError(reply, 503, "test mode not available");
  instance->api->Serve(ctx, request, reply);
}

void TestInstance::Watch(const Context& ctx) {
  while (Sleep(ctx, kRound)) {
    {
      const std::lock_guard lock(mutex_);
      const bool is_missing = instance_ == nullptr;
      // An unchanged instance stays however old it is. A changed one goes at the first round at
      // least 30 minutes after the last change.
      if (!is_missing && (!changed_ || Monotonic::now() - last_change_ < kKept)) continue;
      if (!is_missing) log::Info("test mode idle: wiping test data", {{"idle", kKept}});
    }
    // Called outside the block above because Reset takes `mutex_` itself and would otherwise
    // deadlock.
    if (const Result<> reset = Reset(); !reset) log::Error("test mode reset", {{"err", reset.error()}});
  }
}

}  // namespace kesp::wire
