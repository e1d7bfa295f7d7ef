#include "base/http/client.h"

#include <curl/curl.h>
#include <fcntl.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <new>
#include <optional>
#include <utility>
#include <vector>

#include "base/http/address.h"
#include "base/tasks.h"
#include "base/text.h"

namespace kesp::http {
namespace {

constexpr size_t kReadAhead = 256 << 10;  // bytes of a body that wait for their reader
constexpr long kIdleConnections = 32;
constexpr long kIdleSeconds = 90;

template <auto kFree>
struct Free {
  void operator()(auto* resource) const { kFree(resource); }
};
using Multi = std::unique_ptr<CURLM, Free<curl_multi_cleanup>>;
using Easy = std::unique_ptr<CURL, Free<curl_easy_cleanup>>;
using Lines = std::unique_ptr<curl_slist, Free<curl_slist_free_all>>;
using Url = std::unique_ptr<CURLU, Free<curl_url_cleanup>>;

// One exchange, shared by its caller and the thread that carries it out.
struct Transfer {
  Request request;
  bool follow_redirects = false;
  std::optional<Reach> reach;                  // of the server that was asked first
  Lines lines;                                 // the request's headers
  std::array<char, CURL_ERROR_SIZE> reason{};  // in libcurl's words
  bool headed = false;                         // the header that began last is there to its end
  Easy easy;                                   // the thread's alone once it has started

  std::mutex mutex;  // guards what stands below
  std::condition_variable_any changed;
  bool answered = false;  // from then on `status` and `headers` stay as they are
  int status = 0;
  Headers headers;
  std::string body;  // what waits for the reader
  bool paused = false;
  std::string piece;  // of the request's body, which waits for the server
  bool sent = false;  // the last piece has been there
  bool ended = false;
  std::optional<Error> failure;

  // The first end counts. With `mutex` held.
  void End(std::optional<Error> error) {
    if (ended) return;
    ended = true;
    failure = std::move(error);
    changed.notify_all();
  }
};

// Takes status and headers over from libcurl, once they are those of the final answer. With the transfer's mutex held.
void Answer(Transfer& transfer) {
  if (transfer.answered || !transfer.headed) return;
  long status = 0;
  curl_easy_getinfo(transfer.easy.get(), CURLINFO_RESPONSE_CODE, &status);
  if (status < 200) return;
  transfer.status = static_cast<int>(status);
  for (curl_header* header = nullptr;
       (header = curl_easy_nextheader(transfer.easy.get(), CURLH_HEADER, -1, header)) != nullptr;) {
    transfer.headers.push_back({header->name, header->value});
  }
  transfer.answered = true;
  transfer.changed.notify_all();
}

size_t OnHeader(const char* line, size_t, size_t size, void* user) {
  auto& transfer = *static_cast<Transfer*>(user);
  const std::string_view text(line, size);  // may also be a trailer
  if (text.starts_with("HTTP/")) transfer.headed = false;
  if (text.find_first_not_of("\r\n") == std::string_view::npos) transfer.headed = true;
  if (!transfer.follow_redirects) {
    const std::unique_lock lock(transfer.mutex);
    Answer(transfer);
  }
  return size;
}

size_t OnBody(const char* data, size_t, size_t size, void* user) {
  auto& transfer = *static_cast<Transfer*>(user);
  const std::unique_lock lock(transfer.mutex);
  if (transfer.ended) return CURL_WRITEFUNC_ERROR;
  Answer(transfer);
  transfer.paused = transfer.body.size() >= kReadAhead;
  if (transfer.paused) return CURL_WRITEFUNC_PAUSE;
  transfer.body.append(data, size);
  transfer.changed.notify_all();
  return size;
}

size_t OnUpload(char* into, size_t, size_t size, void* user) {
  auto& transfer = *static_cast<Transfer*>(user);
  const std::unique_lock lock(transfer.mutex);
  if (transfer.piece.empty()) return transfer.sent ? 0 : CURL_READFUNC_PAUSE;
  const size_t count = transfer.piece.copy(into, size);
  transfer.piece.erase(0, count);
  if (transfer.piece.empty()) transfer.changed.notify_all();
  return count;
}

// Knows the server that is about to be asked. One out there must not send us to ask something of the house, such as a
// door opener that obeys whoever reaches it.
int OnServer(void* user, char* ip, char*, int, int) {
  auto& transfer = *static_cast<Transfer*>(user);
  const Reach reach = ReachOf(ip);
  if (!transfer.reach) transfer.reach = reach;
  return reach < *transfer.reach ? CURL_PREREQFUNC_ABORT : CURL_PREREQFUNC_OK;
}

// A child process that inherits a connection would keep it open after we have closed it.
curl_socket_t OpenSocket(void*, curlsocktype, curl_sockaddr* address) {
  return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
}

Error FailureOf(CURLcode code, const char* reason) {
  switch (code) {
    case CURLE_OPERATION_TIMEDOUT: return Error("connection timed out", DeadlinePassed());
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_PEER_FAILED_VERIFICATION:
      return Error(*reason != '\0' ? reason : curl_easy_strerror(code), NotConnected());
    case CURLE_ABORTED_BY_CALLBACK: return Error("redirected into the house", ConnectionFailed());
    default:  // its reason may hold an address, or a proxy's password
      return Error(curl_easy_strerror(code), ConnectionFailed());
  }
}

struct Address {
  std::string scheme;
  std::string host;
  std::string server;  // with its port

  // All of it that errors may tell: paths, too, hold secrets.
  std::string Shown() const { return scheme + "://" + server; }
};

Result<Address> ParseAddress(const std::string& url) {
  const auto unprintable = [](unsigned char c) { return c <= ' ' || c == 0x7F; };
  const size_t colon = url.find(':');
  const bool has_host = colon != std::string::npos && url.compare(colon, 3, "://") == 0 && url[colon + 3] != '/';
  const Url parsed(curl_url());  // takes the path for the host after one or three slashes
  if (!has_host || std::ranges::any_of(url, unprintable) ||
      curl_url_set(parsed.get(), CURLUPART_URL, url.c_str(), 0) != CURLUE_OK) {
    return Error("malformed address");
  }
  const auto part = [&parsed](CURLUPart name) -> std::string {
    char* text = nullptr;
    curl_url_get(parsed.get(), name, &text, 0);
    const std::unique_ptr<char, Free<curl_free>> owned(text);
    return text != nullptr ? text : "";
  };
  const std::string scheme = part(CURLUPART_SCHEME);
  if (scheme != "http" && scheme != "https") return Error("not an address of http or https");
  const std::string host = part(CURLUPART_HOST);
  const std::string port = part(CURLUPART_PORT);
  return Address{scheme, host, host + (port.empty() ? "" : ":" + port)};
}

Lines ToLines(const Request& request) {
  Lines lines;
  const auto add = [&lines](const std::string& line) { lines.reset(curl_slist_append(lines.release(), line.c_str())); };
  for (const Header& header : request.headers) {
    add(header.value.empty() ? header.name + ";" : header.name + ": " + header.value);
  }
  add("Expect:");  // or libcurl waits for permission before it sends a large body
  if (Find(request.headers, "Content-Type").empty()) add("Content-Type:");
  return lines;
}

void SetMethod(CURL* easy, const Request& request) {
  const std::string& method = request.method;
  if (method == "HEAD") {
    curl_easy_setopt(easy, CURLOPT_NOBODY, 1L);
    return;
  }
  if (!request.pieces && (!request.body.empty() || method == "POST" || method == "PUT" || method == "PATCH")) {
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, request.body.c_str());
    if (method == "POST") return;
  } else if (method == "GET") {
    return;
  }
  curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, method.c_str());
}

std::shared_ptr<Transfer> Prepare(Request request, const Client::Options& options, bool direct) {
  auto transfer = std::make_shared<Transfer>();
  transfer->request = std::move(request);
  if (transfer->request.pieces) transfer->request.once = true;  // nobody can give them again
  transfer->follow_redirects = options.follow_redirects && !transfer->request.once;
  transfer->lines = ToLines(transfer->request);
  transfer->easy.reset(curl_easy_init());  // the first one initialises libcurl, safely from any thread
  if (!transfer->easy) throw std::bad_alloc();
  CURL* const easy = transfer->easy.get();

  SetMethod(easy, transfer->request);
  if (transfer->request.pieces) {
    curl_easy_setopt(easy, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(easy, CURLOPT_READFUNCTION, OnUpload);
    curl_easy_setopt(easy, CURLOPT_READDATA, transfer.get());
  }
  curl_easy_setopt(easy, CURLOPT_URL, transfer->request.url.c_str());
  curl_easy_setopt(easy, CURLOPT_HTTPHEADER, transfer->lines.get());
  curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);  // a call never waits for another's reader
  if (transfer->request.once) curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);  // a used one that breaks is replaced
  if (direct) curl_easy_setopt(easy, CURLOPT_PROXY, "");
  curl_easy_setopt(easy, CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
  curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, transfer->follow_redirects ? 1L : 0L);
  curl_easy_setopt(easy, CURLOPT_MAXREDIRS, 10L);
  curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(easy, CURLOPT_PREREQFUNCTION, OnServer);
  curl_easy_setopt(easy, CURLOPT_PREREQDATA, transfer.get());

  curl_easy_setopt(easy, CURLOPT_SSLVERSION, CURL_SSLVERSION_TLSv1_2);
  curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);  // whose authorities would count beside those of the file
  if (!options.authorities.empty()) curl_easy_setopt(easy, CURLOPT_CAINFO, options.authorities.c_str());

  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);  // or the end of one call waits for its name, and all others with it
  curl_easy_setopt(easy, CURLOPT_TCP_KEEPALIVE, 1L);  // notices a server that vanished in a call without a limit
  curl_easy_setopt(easy, CURLOPT_MAXAGE_CONN, kIdleSeconds);

  curl_easy_setopt(easy, CURLOPT_OPENSOCKETFUNCTION, OpenSocket);
  curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, transfer->reason.data());
  curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, OnHeader);
  curl_easy_setopt(easy, CURLOPT_HEADERDATA, transfer.get());
  curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, OnBody);
  curl_easy_setopt(easy, CURLOPT_WRITEDATA, transfer.get());
  return transfer;
}

}  // namespace

// The transfers of all clients, carried out by one thread that no caller's code runs on.
class Transfers final {
 public:
  // The one that all clients use; it ends with the last of them.
  static std::shared_ptr<Transfers> Shared() {
    static std::mutex mutex;  // guards `shared`
    static std::weak_ptr<Transfers> shared;
    std::unique_lock lock(mutex);
    std::shared_ptr<Transfers> transfers = shared.lock();
    if (!transfers) shared = transfers = std::make_shared<Transfers>();
    return transfers;
  }

  void Start(std::shared_ptr<Transfer> transfer) {
    std::unique_lock lock(mutex_);
    if (!started_) {
      multi_.reset(curl_multi_init());
      if (!multi_) throw std::bad_alloc();
      curl_multi_setopt(multi_.get(), CURLMOPT_MAXCONNECTS, kIdleConnections);
      tasks_.Loop("http client", [this](const Context& ctx) { Run(ctx); });
      started_ = true;
    }
    lock.unlock();
    Post([this, transfer = std::move(transfer)] {
      running_.emplace(transfer->easy.get(), transfer);
      curl_multi_add_handle(multi_.get(), transfer->easy.get());
    });
  }

  // Goes on with a paused transfer.
  void Resume(std::shared_ptr<Transfer> transfer) {
    Post([transfer = std::move(transfer)] {
      if (transfer->easy) curl_easy_pause(transfer->easy.get(), CURLPAUSE_CONT);
    });
  }

  // Ends a transfer that nobody waits for any more.
  void Drop(std::shared_ptr<Transfer> transfer) {
    Post([this, transfer = std::move(transfer)] { Remove(*transfer); });
  }

 private:
  void Post(std::function<void()> step) {
    const std::unique_lock lock(mutex_);
    steps_.push_back(std::move(step));
    curl_multi_wakeup(multi_.get());
  }

  void Run(const Context& ctx) {
    constexpr int kHour = 3'600'000;
    const std::stop_callback wake(ctx.token(), [this] { curl_multi_wakeup(multi_.get()); });
    while (ctx.Alive()) {
      TakeSteps();
      int running = 0;
      curl_multi_perform(multi_.get(), &running);
      TakeResults();
      curl_multi_poll(multi_.get(), nullptr, 0, kHour, nullptr);
    }
    while (!running_.empty()) Remove(*running_.begin()->second);
  }

  void TakeSteps() {
    std::vector<std::function<void()>> steps;
    {
      const std::unique_lock lock(mutex_);
      steps.swap(steps_);
    }
    for (const std::function<void()>& step : steps) step();
  }

  void TakeResults() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(multi_.get(), &left)) {
      CURLcode code = message->data.result;
      const std::shared_ptr<Transfer> transfer = running_.at(message->easy_handle);
      {
        const std::unique_lock lock(transfer->mutex);
        if (code == CURLE_OK) Answer(*transfer);
        if (code == CURLE_OK && !transfer->answered) code = CURLE_GOT_NOTHING;  // libcurl takes half a header for whole
        transfer->End(code == CURLE_OK ? std::nullopt : std::optional(FailureOf(code, transfer->reason.data())));
      }
      Remove(*transfer);
    }
  }

  void Remove(Transfer& transfer) {
    if (!transfer.easy) return;
    const Easy easy = std::move(transfer.easy);
    curl_multi_remove_handle(multi_.get(), easy.get());
    running_.erase(easy.get());
  }

  std::mutex mutex_;  // guards `steps_` and the start
  bool started_ = false;
  std::vector<std::function<void()>> steps_;
  Multi multi_;
  std::map<CURL*, std::shared_ptr<Transfer>> running_;  // the thread's alone
  Tasks tasks_;
};

struct Reader::Call {
  ~Call() { transfers->Drop(transfer); }

  // Waits until `ready` or until the transfer has ended, which it does with the context.
  template <class Ready>
  void Await(std::unique_lock<std::mutex>& lock, Ready ready) {
    Result<> alive = ctx.Alive();  // a body that never pauses must not outlast it
    if (alive) alive = Wait(until_next, lock, transfer->changed, [&] { return transfer->ended || ready(); });
    if (!alive) transfer->End(std::move(alive).error());
  }

  // Hands over the pieces of the request's body. A server that has answered wants no more of them.
  void Upload(std::unique_lock<std::mutex>& lock) {
    while (!transfer->sent && !transfer->ended) {
      lock.unlock();
      std::string piece = transfer->request.pieces();
      lock.lock();
      transfer->sent = piece.empty() || transfer->answered;
      transfer->piece = std::move(piece);
      transfers->Resume(transfer);
      Await(lock, [this] { return transfer->piece.empty() || transfer->answered; });
    }
  }

  const std::shared_ptr<Transfers> transfers;
  const std::shared_ptr<Transfer> transfer;
  const std::string name;  // "GET https://example.org", for errors
  const Context ctx;
  Context until_next;  // until when the next piece has to be there
};

Reader::Reader(std::unique_ptr<Call> call) : call_(std::move(call)) {}
Reader::Reader(Reader&& other) noexcept = default;
Reader& Reader::operator=(Reader&& other) noexcept = default;
Reader::~Reader() = default;

int Reader::status() const { return call_->transfer->status; }
const Headers& Reader::headers() const { return call_->transfer->headers; }

Result<std::string> Reader::Read() {
  Transfer& transfer = *call_->transfer;
  std::unique_lock lock(transfer.mutex);
  call_->Await(lock, [&] { return !transfer.body.empty(); });
  if (transfer.body.empty() && transfer.failure) return Wrap(call_->name, *transfer.failure);
  call_->until_next = call_->ctx;
  if (std::exchange(transfer.paused, false)) call_->transfers->Resume(call_->transfer);
  return std::exchange(transfer.body, {});
}

Result<std::string> Reader::Read(const Context& ctx) {
  Cancellation either(ctx);
  const std::stop_callback ended(call_->until_next.token(), [&either] { either.Cancel(); });
  call_->until_next = either.context().Until(call_->until_next.deadline());
  return Read();
}

bool IsAddress(const std::string& url) { return ParseAddress(url).has_value(); }

std::string ServerOf(const std::string& url) {
  const Result<Address> address = ParseAddress(url);
  return address ? address->server : "";
}

bool KeepsSecrets(const std::string& url, bool allow_http) {
  const Result<Address> address = ParseAddress(url);
  return address && (allow_http || address->scheme == "https" || IsThisMachine(address->host));
}

Error RefusalOf(std::string_view service, const Response& answer, std::string_view secret, size_t length) {
  const std::string said = text::Without(answer.body, secret);
  return Error(Format("{}: HTTP {}: {}", service, answer.status, text::First(text::Trim(said), length)),
               Refused(answer.status));
}

Result<Response> OrPartial(Result<Response> answer) {
  const Partial* const partial = answer ? nullptr : answer.error().As<Partial>();
  return partial != nullptr ? partial->response : answer;
}

Client::Client() : Client(Options()) {}
Client::Client(Options options) : options_(std::move(options)), transfers_(Transfers::Shared()) {}

Context Client::Limited(const Context& ctx) const {
  return options_.limit > Duration() ? ctx.Within(options_.limit) : ctx;
}

Result<Response> Client::Fetch(const Context& ctx, Request request) const {
  const Context limited = Limited(ctx);
  Reader reader = TRY(Start(limited, limited, std::move(request)));
  Response response{.status = reader.status(), .headers = reader.headers()};
  for (;;) {
    Result<std::string> piece = reader.Read();
    if (piece && piece->empty()) return response;
    if (piece) response.body += *piece;
    if (response.body.size() > options_.cap) {
      response.body.resize(options_.cap);
      piece = Error(reader.call_->name + ": answer too large");
    }
    if (!piece) {
      const Error begun("the answer had begun", Partial(std::move(response)));
      return Error::Because(piece.error().text(), {piece.error(), begun});
    }
  }
}

Result<Reader> Client::Open(const Context& ctx, Request request) const {
  return Start(ctx, Limited(ctx), std::move(request));
}

Result<Reader> Client::Start(const Context& ctx, const Context& until_first_byte, Request request) const {
  if (!IsToken(request.method)) return Error("malformed method");
  const Address address = TRY(Wrap(request.method, ParseAddress(request.url)));
  std::string name = request.method + " " + address.Shown();
  for (const Header& header : request.headers) {
    if (!IsValid(header)) return Error(name + ": malformed header " + text::Quote(header.name));
  }
  TRY(Wrap(name, ctx.Alive()));

  std::shared_ptr<Transfer> transfer = Prepare(std::move(request), options_, IsThisMachine(address.host));
  transfers_->Start(transfer);
  auto call = std::make_unique<Reader::Call>(transfers_, transfer, std::move(name), ctx, until_first_byte);
  std::unique_lock lock(transfer->mutex);
  if (transfer->request.pieces) call->Upload(lock);
  call->Await(lock, [&] { return transfer->answered; });
  if (!transfer->answered) return Wrap(call->name, *transfer->failure);
  lock.unlock();
  return Reader(std::move(call));
}

Result<Stream> Connect(const Context& ctx, const std::string& host, uint16_t port) {
  TRY(ctx.Alive());
  const Easy owned(curl_easy_init());
  CURL* const easy = owned.get();
  if (easy == nullptr) throw std::bad_alloc();
  const std::string url = Format("http://{}:{}", host.contains(':') ? "[" + host + "]" : host, port);
  std::array<char, CURL_ERROR_SIZE> reason{};
  curl_easy_setopt(easy, CURLOPT_URL, url.c_str());
  curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);
  curl_easy_setopt(easy, CURLOPT_PROXY, "");
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);
  curl_easy_setopt(easy, CURLOPT_OPENSOCKETFUNCTION, OpenSocket);
  curl_easy_setopt(easy, CURLOPT_ERRORBUFFER, reason.data());
  // Asked about once a second.
  const curl_xferinfo_callback has_ended = [](void* context, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<const Context*>(context)->Alive() ? 0 : 1;
  };
  curl_easy_setopt(easy, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(easy, CURLOPT_XFERINFOFUNCTION, has_ended);
  curl_easy_setopt(easy, CURLOPT_XFERINFODATA, &ctx);
  if (ctx.deadline() != Monotonic::time_point::max()) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(ctx.deadline() - Monotonic::now());
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, std::max<long>(left.count(), 1));
  }

  const CURLcode code = curl_easy_perform(easy);
  if (code == CURLE_ABORTED_BY_CALLBACK) TRY(ctx.Alive());
  if (code != CURLE_OK) return FailureOf(code, reason.data());
  curl_socket_t socket = CURL_SOCKET_BAD;
  curl_easy_getinfo(easy, CURLINFO_ACTIVESOCKET, &socket);
  file::Handle own(fcntl(socket, F_DUPFD_CLOEXEC, 0));  // libcurl closes its own
  if (own.get() < 0) return file::SystemError("connect", host);
  return Stream(std::move(own), host, nullptr);
}

}  // namespace kesp::http
