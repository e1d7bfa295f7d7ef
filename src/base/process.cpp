#include "base/process.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <stop_token>

#include "base/file.h"
#include "base/text.h"

namespace kesp::process {
namespace {

// A file in memory, which needs nobody to read or write it while the program runs.
Result<file::Handle> OpenMemory(const std::string& program) {
  file::Handle handle(::memfd_create("kesp", MFD_CLOEXEC));
  if (handle.get() < 0) return file::SystemError("run", program);
  return handle;
}

// A process of ours and those that it started itself, killed at the latest when this goes.
class Child final {
 public:
  explicit Child(pid_t id) : id_(id), handle_(static_cast<int>(::syscall(SYS_pidfd_open, id, 0))) {}

  ~Child() {
    if (id_ != 0) End();
  }

  Child(const Child&) = delete;
  Child& operator=(const Child&) = delete;

  // Waits until it has ended by itself; false when the context ends first.
  bool Await(const Context& ctx) const {
    const std::stop_callback cancel(ctx.token(), [this] { ::kill(-id_, SIGKILL); });
    pollfd end = {handle_.get(), POLLIN, 0};
    while (ctx.Alive()) {
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(ctx.deadline() - Monotonic::now()).count();
      if (::poll(&end, 1, static_cast<int>(std::clamp<int64_t>(left, 0, INT_MAX))) > 0) return ctx.Alive().has_value();
    }
    return false;
  }

  // Ends it if it still runs, and gives what waitpid(2) says of its end.
  int End() {
    ::kill(-id_, SIGKILL);
    int status = 0;
    while (::waitpid(id_, &status, 0) < 0 && errno == EINTR) {
    }
    id_ = 0;
    return status;
  }

 private:
  pid_t id_;
  const file::Handle handle_;  // readable once the process has ended
};

Result<pid_t> Start(std::vector<std::string> command, const file::Handle& input, const file::Handle& output) {
  std::vector<std::string> environment = {"LC_ALL=C.UTF-8"};
  posix_spawn_file_actions_t files;
  ::posix_spawn_file_actions_init(&files);
  ::posix_spawn_file_actions_adddup2(&files, input.get(), STDIN_FILENO);
  ::posix_spawn_file_actions_adddup2(&files, output.get(), STDOUT_FILENO);
  ::posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  ::posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
  posix_spawnattr_t attributes;
  ::posix_spawnattr_init(&attributes);
  ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
  pid_t id = 0;
  const int code =
      ::posix_spawnp(&id, command[0].c_str(), &files, &attributes, Words(command).data(), Words(environment).data());
  ::posix_spawnattr_destroy(&attributes);
  ::posix_spawn_file_actions_destroy(&files);
  errno = code;
  if (code != 0) return file::SystemError("run", command[0]);
  return id;
}

}  // namespace

std::vector<char*> Words(std::vector<std::string>& texts) {
  std::vector<char*> words;
  for (std::string& text : texts) words.push_back(text.data());
  words.push_back(nullptr);
  return words;
}

Result<std::string> Run(const Context& ctx, const std::vector<std::string>& command, const std::string& input,
                        const Limits& limits) {
  const Context within = ctx.Within(limits.time);
  const std::string& program = command.front();
  const file::Handle in = TRY(OpenMemory(program));
  const file::Handle out = TRY(OpenMemory(program));
  TRY(file::WriteAll(in, program, input));
  ::lseek(in.get(), 0, SEEK_SET);

  // prlimit(1) becomes the program after it has set the limits.
  std::vector<std::string> limited = {"prlimit", Format("--as={}", limits.memory), Format("--fsize={}", limits.output),
                                      "--core=0"};
  limited.insert(limited.end(), command.begin(), command.end());
  const pid_t id = TRY(Start(std::move(limited), in, out));
  Child child(id);
  const bool ended = child.Await(within);
  const int status = child.End();
  if (!ended) return Wrap(program, within.Alive()).error();
  if (status != 0) return Error(program + " failed");

  ::lseek(out.get(), 0, SEEK_SET);
  std::string written;
  TRY(file::Read(out, program, [&written](std::string_view piece) { written += piece; }));
  return written;
}

}  // namespace kesp::process
