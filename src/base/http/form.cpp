#include "base/http/form.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <utility>

#include "base/hash.h"
#include "base/http/media_type.h"
#include "base/http/url.h"
#include "base/text.h"

namespace kesp::http {
namespace {

constexpr size_t kMaxParts = 1000;
constexpr size_t kMaxHeader = 16 << 10;  // of one part
constexpr size_t kLarge = 1 << 20;       // from here on a part gets all its memory at once, and is not moved any more
constexpr std::string_view kBlankLine = "\r\n\r\n";

// What browsers write in a name for the characters that would end it.
constexpr std::pair<std::string_view, char> kEscapes[] = {{"%22", '"'}, {"%0D", '\r'}, {"%0A", '\n'}};

std::string Unescape(std::string_view name) {
  std::string text;
  while (!name.empty()) {
    const auto* escape = std::ranges::find_if(kEscapes, [&](const auto& each) { return name.starts_with(each.first); });
    const bool found = escape != std::end(kEscapes);
    text += found ? escape->second : name.front();
    name.remove_prefix(found ? escape->first.size() : 1);
  }
  return text;
}

// Also for backslashes, which some services read as the start of an escape.
std::string Escape(std::string_view name) {
  std::string text;
  for (const char c : name) {
    if (c == '"' || c == '\\' || IsControl(c)) {
      text += Format("%{:02X}", static_cast<unsigned char>(c));
    } else {
      text += c;
    }
  }
  return text;
}

// Takes a multipart body apart as it arrives.
class Multipart final {
 public:
  Multipart(Incoming& request, std::string_view boundary)
      : request_(request), length_(request.BodyLength()), boundary_("\r\n--" + std::string(boundary)) {}

  Result<> ReadInto(Form& form) {
    std::string preamble;
    TRY(ReadContent(preamble));
    for (size_t count = 0; !Rest().starts_with("--"); ++count) {
      if (count == kMaxParts) return Error("form with too many parts");
      TRY(ReadPart(form));
    }
    (void)TRY(request_.ReadAll());  // or the connection could serve no further request
    return {};
  }

 private:
  Result<> ReadPart(Form& form) {
    std::string header;
    TRY(ReadUntil(kBlankLine, header));
    if (header.size() > kMaxHeader) return Error("form with a header too large");
    std::string content;
    TRY(ReadContent(content));
    for (const std::string_view line : text::Split(header, "\r\n")) {
      const size_t colon = std::min(line.find(':'), line.size());
      if (!text::EqualIgnoringCase(line.substr(0, colon), "Content-Disposition")) continue;
      const std::optional<MediaType> disposition = ParseMediaType(line.substr(std::min(colon + 1, line.size())));
      if (!disposition) return Error("form with a malformed header");
      std::string name = Unescape(Find(disposition->parameters, "name"));
      std::string file_name = Unescape(Find(disposition->parameters, "filename"));
      if (file_name.empty()) {
        form.fields.push_back({std::move(name), std::move(content)});
      } else {
        form.files.push_back({std::move(name), std::move(file_name), std::move(content)});
      }
      break;
    }
    return {};
  }

  // Reads up to the next boundary, and so far beyond it that it is seen what follows: "--" after the last part.
  Result<> ReadContent(std::string& content) {
    for (;;) {
      TRY(ReadUntil(boundary_, content));
      while (Rest().size() < 2) TRY(ReadOn());
      if (Rest().starts_with("--") || Rest().starts_with("\r\n")) return {};
      content += boundary_;  // the start of another one, which belongs to a form inside
    }
  }

  // Moves what stands before `mark` to `text`, and passes over the mark.
  Result<> ReadUntil(std::string_view mark, std::string& text) {
    for (;;) {
      const size_t found = Rest().find(mark);
      const size_t begun = Rest().size() - std::min(Rest().size(), mark.size() - 1);  // the mark may begin from here on
      const size_t size = std::min(found, begun);
      if (text.size() > kLarge && text.capacity() < length_) text.reserve(length_);
      text += Rest().substr(0, size);
      position_ += size;
      if (found != std::string_view::npos) {
        position_ += mark.size();
        return {};
      }
      TRY(ReadOn());
    }
  }

  Result<> ReadOn() {
    const std::string piece = TRY(request_.Read());
    if (piece.empty()) return Error("form cut off");
    bytes_.erase(0, std::exchange(position_, 0));
    bytes_ += piece;
    return {};
  }

  std::string_view Rest() const { return std::string_view(bytes_).substr(position_); }

  Incoming& request_;
  const size_t length_;
  const std::string boundary_;
  std::string bytes_ = "\r\n";  // before a boundary that begins the body
  size_t position_ = 0;
};

}  // namespace

Form::File* Form::FileIn(std::string_view field) {
  const auto found = std::ranges::find(files, field, &File::field);
  return found != files.end() ? &*found : nullptr;
}

Result<Form> ReadForm(Incoming& request) {
  const std::optional<MediaType> media = ParseMediaType(Find(request.headers, "Content-Type"));
  const std::string_view boundary = media ? Find(media->parameters, "boundary") : "";
  Form form;
  if (media && media->type == "multipart/form-data" && !boundary.empty()) {
    TRY(Multipart(request, boundary).ReadInto(form));
  } else if (media && media->type == "application/x-www-form-urlencoded") {
    const std::string body = TRY(request.ReadAll());
    std::optional<std::vector<Parameter>> fields = ReadQuery(body);
    if (!fields) return Error("malformed form");
    form.fields = *std::move(fields);
  } else {
    return Error("not a form");
  }
  form.fields.insert(form.fields.end(), request.query.begin(), request.query.end());
  return form;
}

void SetForm(Request& request, std::span<const Part> parts) {
  const std::string boundary = NewId();
  const auto add = [](size_t sum, const Part& part) { return sum + part.content.size() + part.file_name.size() + 200; };
  request.body.clear();
  request.body.reserve(std::accumulate(parts.begin(), parts.end(), size_t{0}, add));  // a recording is not copied again
  for (const Part& part : parts) {
    request.body += Format("--{}\r\nContent-Disposition: form-data; name=\"{}\"", boundary, Escape(part.name));
    if (!part.file_name.empty()) {
      request.body += Format("; filename=\"{}\"\r\nContent-Type: application/octet-stream", Escape(part.file_name));
    }
    request.body += "\r\n\r\n";
    request.body += part.content;
    request.body += "\r\n";
  }
  request.body += "--" + boundary + "--\r\n";
  request.headers.push_back({"Content-Type", "multipart/form-data; boundary=" + boundary});
}

}  // namespace kesp::http
