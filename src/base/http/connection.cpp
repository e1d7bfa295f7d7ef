#include "base/http/connection.h"

// Beast asserts more than it needs: a last chunk that arrives in small pieces would end the process.
#define BOOST_DISABLE_ASSERTS
#include <algorithm>
#include <array>
#include <boost/beast/http/basic_parser.hpp>
#include <boost/beast/http/status.hpp>
#include <ctime>
#include <limits>
#include <utility>

#include "base/guard.h"
#include "base/http/url.h"
#include "base/text.h"

namespace kesp::http {
namespace {

namespace beast = boost::beast;
using beast::http::error;
using boost::system::error_code;
using std::chrono::seconds;

constexpr size_t kSkip = 64 << 10;  // the longest body that is read only to keep the connection

// The headers of an answer that the server alone can tell. A handler that passes on the answer of another server brings
// that one's.
constexpr std::string_view kOwnHeaders[] = {"Connection", "Content-Length", "Date", "Keep-Alive", "Transfer-Encoding"};

// The payload of a message that cannot be understood: the status that says so to the client.
struct Malformed : Error::Detail {
  explicit Malformed(int answer) : status(answer) {}
  int status;
};

// Takes one request apart. A piece of the body lies in `piece` after each step that brought one.
class Parser final : public beast::http::basic_parser<true> {
 public:
  explicit Parser(size_t limit) : size_left_(limit) {
    header_limit(static_cast<uint32_t>(limit));
    body_limit(std::numeric_limits<uint64_t>::max());
  }

  bool http11() const { return http11_; }

  std::string method;
  std::string target;
  Headers headers;
  std::string piece;

 private:
  using Field = beast::http::field;
  using Text = beast::string_view;

  void on_request_impl(beast::http::verb, Text word, Text address, int version, error_code&) override {
    method = std::string(word);
    target = std::string(address);
    http11_ = version >= 11;
  }

  void on_field_impl(Field field, Text name, Text value, error_code& code) override {
    const size_t size = name.size() + value.size() + 4;
    if (size > size_left_) {
      code = error::header_limit;
      return;
    }
    size_left_ -= size;
    if (is_header_done()) return;  // a trailer
    if (field == Field::host) ++hosts_;
    // A body of unknown form has no sure end: what follows could be taken for another request.
    if (field == Field::transfer_encoding && (!http11_ || !beast::iequals(value, "chunked"))) {
      code = error::bad_transfer_encoding;
    }
    headers.push_back({std::string(name), std::string(value)});
  }

  void on_header_impl(error_code& code) override {
    if (hosts_ > 1 || (http11_ && hosts_ == 0)) code = error::bad_field;
  }

  size_t on_body_impl(Text bytes, error_code&) override {
    piece.append(bytes.data(), bytes.size());
    return bytes.size();
  }

  size_t on_chunk_body_impl(uint64_t, Text bytes, error_code& code) override { return on_body_impl(bytes, code); }

  void on_response_impl(int, Text, int, error_code&) override {}
  void on_body_init_impl(const boost::optional<uint64_t>&, error_code&) override {}
  void on_chunk_header_impl(uint64_t, Text, error_code&) override {}
  void on_finish_impl(error_code&) override {}

  size_t size_left_;  // for headers and trailers
  size_t hosts_ = 0;
  bool http11_ = false;
};

// What a client sends, fed to the parser of the current request.
class Input final {
 public:
  Input(Stream& stream, size_t limit) : stream_(stream), limit_(limit) {}

  bool empty() const { return bytes_.empty(); }
  bool midway() const { return midway_; }  // whether a message is not yet read to its end

  // Moves the parser on by its next step, reading more where it needs that.
  Result<> Advance(Parser& parser, Monotonic::time_point until) {
    midway_ = true;
    for (;;) {
      if (!bytes_.empty()) {
        error_code code;
        bytes_.erase(0, parser.put(boost::asio::const_buffer(bytes_.data(), bytes_.size()), code));
        if (!code) {
          midway_ = !parser.is_done();
          return {};
        }
        if (code == error::header_limit) return Error("request header too large", Malformed(431));
        if (code != error::need_more || bytes_.size() > limit_) return Error("malformed request", Malformed(400));
      }
      std::array<char, 16 << 10> fresh;
      const size_t size = TRY(stream_.Read(fresh, until));
      if (size == 0) return Error("request cut off");
      bytes_.append(fresh.data(), size);
    }
  }

 private:
  Stream& stream_;
  const size_t limit_;
  std::string bytes_;
  bool midway_ = false;
};

// Reads "/path?query", also behind the "http://host" that clients write for a proxy.
bool ReadTarget(std::string_view target, Incoming& request) {
  if (target.starts_with("http://") || target.starts_with("https://")) {
    target.remove_prefix(std::min(target.find('/', target.find("://") + 3), target.size()));
    if (target.empty()) target = "/";
  }
  if (!target.starts_with('/')) return false;
  const size_t mark = std::min(target.find('?'), target.size());
  for (const std::string_view part : text::Split(target.substr(1, mark - 1), "/")) {
    std::optional<std::string> segment = DecodeSegment(part);
    if (!segment) return false;
    request.segments.push_back(*std::move(segment));
  }
  std::optional<std::vector<Parameter>> query = ReadQuery(target.substr(std::min(mark + 1, target.size())));
  if (query) request.query = *std::move(query);
  return query.has_value();
}

bool IsOwn(const Header& header) {
  return std::ranges::any_of(kOwnHeaders,
                             [&](std::string_view own) { return text::EqualIgnoringCase(header.name, own); });
}

std::string Lines(const Headers& headers) {
  std::string lines;
  for (const Header& header : headers) {
    const size_t value = lines.size() + header.name.size() + 2;
    lines += header.name + ": " + header.value;
    // A value may come from a client: a line break in it must not begin another header.
    std::replace_if(lines.begin() + static_cast<ptrdiff_t>(value), lines.end(), IsControl, ' ');
    lines += "\r\n";
  }
  return lines + "\r\n";
}

std::string Reason(int status) {
  return std::string(beast::http::obsolete_reason(static_cast<beast::http::status>(status)));
}

std::string Head(int status, Headers headers) {
  headers.push_back({"Date", Date(time(nullptr))});
  return Format("HTTP/1.1 {} {}\r\n", status, Reason(status)) + Lines(headers);
}

// The request as handlers see it, with the rest of its body still to come.
class IncomingRequest final : public Incoming {
 public:
  IncomingRequest(Stream& stream, Input& input, Parser& parser, Monotonic::time_point until)
      : stream_(stream), input_(input), parser_(parser), until_(until) {
    peer = stream.peer();
    secure = stream.secure();
  }

  Result<> ReadHeader(Monotonic::time_point until) {
    while (!parser_.is_header_done()) TRY(input_.Advance(parser_, until));
    method = parser_.method;
    headers = std::move(parser_.headers);
    invited_ = !http11() || !text::EqualIgnoringCase(Find(headers, "Expect"), "100-continue");
    if (!ReadTarget(parser_.target, *this)) return Error("malformed address", Malformed(400));
    return {};
  }

  // What the client sent, whatever handlers made of the request.
  bool http11() const { return parser_.http11(); }
  bool wants_body() const { return parser_.method != "HEAD"; }

  Result<std::string> Read() override {
    if (failure_) return *failure_;
    Result<std::string> piece = Next();
    if (!piece) failure_ = piece.error();
    return piece;
  }

  // Says when the answer begins whether the connection can serve another request after it: what is left of the body
  // must be short and sure to come.
  bool CanGoOn() {
    const bool invited = std::exchange(invited_, true);
    if (failure_ || !parser_.keep_alive()) return false;
    return parser_.is_done() || (invited && parser_.content_length_remaining().value_or(kSkip + 1) <= kSkip);
  }

  // Passes over what the handler left of the body.
  Result<> Skip() {
    while (!parser_.is_done()) TRY(input_.Advance(parser_, until_));
    return {};
  }

 private:
  Result<std::string> Next() {
    if (!Fits(parser_.content_length_remaining().value_or(0))) return TooLarge();
    if (!parser_.is_done() && !std::exchange(invited_, true)) {
      TRY(stream_.Write("HTTP/1.1 100 Continue\r\n\r\n", until_));
    }
    parser_.piece.clear();
    while (parser_.piece.empty() && !parser_.is_done()) TRY(input_.Advance(parser_, until_));
    if (!Fits(parser_.piece.size())) return TooLarge();
    read_ += parser_.piece.size();
    return std::move(parser_.piece);
  }

  bool Fits(uint64_t more) const { return read_ <= body_limit && more <= body_limit - read_; }

  static Error TooLarge() { return Error("request body too large", BodyTooLarge()); }

  Stream& stream_;
  Input& input_;
  Parser& parser_;
  const Monotonic::time_point until_;
  bool invited_ = true;  // whether the client sends the body without being asked to
  size_t read_ = 0;      // of the body
  std::optional<Error> failure_;
};

class Answer final : public Reply {
 public:
  Answer(Stream& stream, IncomingRequest& request, const Event& closing, Monotonic::time_point until)
      : stream_(stream), request_(request), closing_(closing), until_(until) {}

  bool begun() const { return framing_ != Framing::kNone; }
  bool goes_on() const { return goes_on_; }  // whether the connection can serve another request

  Result<> Flush() override {
    const Framing open = request_.http11() ? Framing::kChunks : Framing::kToTheEnd;
    std::string out = begun() ? "" : Begin(length ? Framing::kLength : open);
    AddBody(out);
    return Send(out);
  }

  // Sends what is left.
  void Finish() {
    const bool whole = length || trailers.empty() || !request_.http11();
    std::string out = begun() ? "" : Begin(whole ? Framing::kLength : Framing::kChunks);
    AddBody(out);
    if (framing_ == Framing::kChunks && !bodiless_) out += "0\r\n" + Lines(trailers);
    until_ = std::max(until_, Monotonic::now() + seconds(1));  // a handler may say that it ran out of time
    (void)Send(out);
    if (missing_ > 0) BreakOff();
  }

  // Lets the client see that the answer has no end.
  void BreakOff() {
    goes_on_ = false;
    if (framing_ == Framing::kToTheEnd) stream_.Cut();  // chunks lack their last one, a known length its rest
  }

 private:
  enum class Framing { kNone, kLength, kChunks, kToTheEnd };

  std::string Begin(Framing framing) {
    framing_ = framing;
    const bool empty = status < 200 || status == 204 || status == 304;  // these never have a body
    bodiless_ = empty || !request_.wants_body();
    goes_on_ = request_.CanGoOn() && !closing_.is_set() && framing != Framing::kToTheEnd;
    Headers all = headers;
    std::erase_if(all, IsOwn);
    const bool left_out = !request_.wants_body() && body.empty() && !length;  // a GET may well bring one
    if (framing == Framing::kLength && !empty && !left_out) {
      const uint64_t size = length.value_or(body.size());
      all.push_back({"Content-Length", std::to_string(size)});
      if (!bodiless_) missing_ = size;
    }
    if (framing == Framing::kChunks && !empty) all.push_back({"Transfer-Encoding", "chunked"});
    if (!goes_on_) all.push_back({"Connection", "close"});
    if (goes_on_ && !request_.http11()) all.push_back({"Connection", "keep-alive"});
    return Head(status, std::move(all));
  }

  void AddBody(std::string& out) {
    std::string piece = std::exchange(body, {});
    if (bodiless_ || piece.empty()) return;
    if (framing_ == Framing::kLength) {
      piece.resize(std::min<uint64_t>(piece.size(), missing_));  // more would pass for the next answer
      missing_ -= piece.size();
    }
    if (framing_ == Framing::kChunks) out += Format("{:x}\r\n", piece.size());
    out += piece;
    if (framing_ == Framing::kChunks) out += "\r\n";
  }

  Result<> Send(std::string_view out) {
    Result<> sent = stream_.Write(out, until_);
    if (sent) return sent;
    goes_on_ = false;
    stream_.Cut();  // or the end of a body could follow one that lacks a piece
    return sent;
  }

  Stream& stream_;
  IncomingRequest& request_;
  const Event& closing_;
  Monotonic::time_point until_;
  Framing framing_ = Framing::kNone;
  bool bodiless_ = false;
  uint64_t missing_ = 0;  // of the length that the client was told
  bool goes_on_ = false;
};

// Answers a message that no handler can be given, if somebody may still read the answer.
void Refuse(Stream& stream, const Error& error) {
  const auto* malformed = error.As<Malformed>();
  if (malformed == nullptr && !error.Is<DeadlinePassed>()) return;
  const int status = malformed != nullptr ? malformed->status : 408;
  const std::string body = Reason(status) + "\n";
  const Headers headers = {{"Content-Type", "text/plain; charset=utf-8"},
                           {"Content-Length", std::to_string(body.size())},
                           {"Connection", "close"}};
  (void)stream.Write(Head(status, headers) + body, Monotonic::now() + seconds(1));
}

void Handle(const Context& ctx, const Handler& handler, IncomingRequest& request, Answer& reply) {
  const Result<> handled = Do("http " + request.method + " " + request.Path(), [&] { handler(ctx, request, reply); });
  if (handled) return reply.Finish();
  if (reply.begun()) return reply.BreakOff();
  reply.status = 500;
  reply.headers = {{"Content-Type", "text/plain; charset=utf-8"}};
  reply.body = Reason(500) + "\n";
  reply.length.reset();
  reply.trailers.clear();
  reply.Finish();
}

}  // namespace

void Converse(const Context& ctx, Stream& stream, const Handler& handler, const Limits& limits, const Event& closing) {
  Input input(stream, limits.header_size);
  bool goes_on = stream.Await(Monotonic::now() + limits.header, closing);
  while (goes_on) {
    const Monotonic::time_point begin = Monotonic::now();
    Parser parser(limits.header_size);
    IncomingRequest request(stream, input, parser, begin + limits.request);
    if (const Result<> read = request.ReadHeader(begin + limits.header); !read) {
      Refuse(stream, read.error());
      break;
    }
    const Context call = ctx.Within(limits.answer);
    Answer reply(stream, request, closing, call.deadline());
    Handle(call, handler, request, reply);
    goes_on =
        reply.goes_on() && request.Skip() && (!input.empty() || stream.Await(Monotonic::now() + limits.idle, closing));
  }
  stream.Close(Monotonic::now() + seconds(input.midway() ? 1 : 0));
}

}  // namespace kesp::http
