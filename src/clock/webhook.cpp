/*
 * Turns the first ring of an item into one JSON POST and reports an error when the endpoint cannot
 * be reached or answers with a status of 300 or more.
 */
#include "clock/webhook.h"

#include <utility>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::clock {
namespace {

struct Document {
  std::string id;
  std::string kind;
  std::string name;
  Time at;
  std::string device;
  std::string device_name;
  std::string area;
  std::string language;
  std::string text;
  bool late = false;
};

// What has kOmitEmpty is left out when empty; the other five are written every time, `late` as
// false too.
JSON_FIELDS(Document,
            Field("id", &Document::id),
            Field("kind", &Document::kind),
            Field("name", &Document::name, kOmitEmpty),
            Field("at", &Document::at),
            Field("device", &Document::device),
            Field("device_name", &Document::device_name, kOmitEmpty),
            Field("area", &Document::area, kOmitEmpty),
            Field("lang", &Document::language, kOmitEmpty),
            Field("text", &Document::text, kOmitEmpty),
            Field("late", &Document::late))

}  // namespace

Result<> Webhook::Send(const Context& ctx, const Ring& ring) const {
  // A later ring counts as success, so the caller need not tell it apart.
  if (ring.count != 1) return {};
  const Item& item = ring.item;
  // `at` gets the time at which it rings, `end`, and not the item's own `at`, which differs after
  // a snooze.
  const Document document = {.id = item.id,
                             .kind = item.kind,
                             .name = item.name,
                             .at = item.end,
                             .device = item.device,
                             .device_name = item.device_name,
                             .area = item.area,
                             .language = item.language,
                             .text = options_.text ? options_.text(item) : "",
                             .late = ring.late};
  http::Request request = http::PostJson(options_.url, json::Write(document));
  http::Authorize(request, options_.token);

  const Result<http::Reader> answer = options_.client.Open(ctx, std::move(request));
  if (!answer) return Wrap("ring webhook", answer.error());
  // Redirects count as failures too.
  if (answer->status() >= 300) return Error(Format("ring webhook: status {}", answer->status()));
  return {};
}

}  // namespace kesp::clock
