/*
 * Lists the events of a calendar feed, fetched over HTTP or read from a file. List gets the whole
 * text, hands it to the ics reader with the window, and stamps each event with the feed's name.
 * Addresses may hold secrets, so names and errors are made to do without them.
 */
#include "calendar/feed.h"

#include <utility>

#include "base/file.h"
#include "base/text.h"
#include "calendar/ics/events.h"

namespace kesp::calendar {
namespace {

constexpr size_t kMostBytes = 16 << 20;  // what a server sends beyond is cut off

std::string NameOf(const std::string& url) {
  const std::string server = http::ServerOf(url);
  return server.empty() ? "ics:file" : "ics:" + server;
}

// Without the address, which may be a secret.
Error NoAnswer(Error error) {
  constexpr char kText[] = "ics fetch failed";
  // A passed deadline is kept out of this case and travels on as the cause, so that it is still
  // told as a timeout.
  const bool is_away = error.Is<http::ConnectionFailed>() && !error.Is<DeadlinePassed>();
  return is_away ? Error(kText, capability::Failure("unavailable", false)) : Error::Because(kText, {std::move(error)});
}

}  // namespace

Feed::Feed(Options options)
    : options_(std::move(options)),
      name_(NameOf(options_.url)),
      client_({.limit = options_.limit, .follow_redirects = true}) {}

Result<std::vector<core::Event>> Feed::List(const Context& ctx, const core::Window& window) {
  // One deadline spans both fetching and parsing.
  const Context limited = ctx.Within(options_.limit);
  const bool is_address = options_.url.starts_with("http://") || options_.url.starts_with("https://");
  const std::string text = TRY(is_address ? Fetch(limited) : ReadFile());
  std::vector<core::Event> events = TRY(ics::ReadEvents(limited, text, options_.zone, window));
  for (core::Event& event : events) event.source = name_;
  return events;
}

Result<std::string> Feed::Fetch(const Context& ctx) const {
  Result<http::Reader> answer = client_.Open(ctx, {.url = options_.url});
  if (!answer) return NoAnswer(std::move(answer).error());
  // Other answers are read as a feed: a 204 has no text and gives no events.
  if (const int status = answer->status(); status >= 400) {
    return Error(Format("ics: HTTP {}", status),
                 capability::Failure(status == 401 ? "auth" : "unavailable", false, status));
  }
  std::string text;
  while (text.size() < kMostBytes) {
    const std::string piece = TRY(answer->Read());
    // An empty piece marks the end of the answer.
    if (piece.empty()) return text;
    text += piece;
  }
  // The last piece may reach beyond the limit.
  text.resize(kMostBytes);
  return text;
}

Result<std::string> Feed::ReadFile() const {
  Result<std::string> text = file::Read(file::ExpandHome(options_.url));
  // An address of another kind holds secrets, too.
  if (!text && options_.url.contains("://")) {
    // With the address taken out, the error reads "open …: No such file or directory".
    return Error::Because(text::Without(text.error().text(), options_.url), {text.error()});
  }
  return text;
}

}  // namespace kesp::calendar
