/*
 * Posts a capture as one JSON document and reads the endpoint's id out of the answer. Execute goes
 * through the key log; when the log runs its function, From makes a Capture of the action,
 * Document turns that into text, and Post sends it with the key as a header. The status decides
 * whether the capture was taken, so a success without a readable id gives an empty id and no
 * error.
 */
#include "capture/webhook/target.h"

#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::capture::webhook {
namespace {

constexpr size_t kMostOfAnswer = 64 << 10;

constexpr std::string_view kKnownTraits[] = {
    "assignable", "due",  "reminder", "recurrence", "location", "duration",
    "attendees",  "body", "complete", "query",      "strike",
};

// What the capture says, …
struct Params : Capture {};
const json::Table& JsonTable(const Params*);

// "capability" is filled from inbox_capability here, while the outer document writes the capture's
// own capability under the same name.
JSON_FIELDS(Params,
            Field("title", &Params::title, kOmitEmpty),
            Field("body", &Params::body, kOmitEmpty),
            Field("content", &Params::content, kOmitEmpty),
            Field("text", &Params::text, kOmitEmpty),
            Field("person", &Params::person, kOmitEmpty),
            Field("person_name", &Params::person_name, kOmitEmpty),
            Field("list", &Params::list, kOmitEmpty),
            Field("due", &Params::due, kOmitEmpty),
            Field("end", &Params::end, kOmitEmpty),
            Field("rrule", &Params::rrule, kOmitEmpty),
            Field("reason", &Params::reason, kOmitEmpty),
            Field("capability", &Params::inbox_capability, kOmitEmpty),
            Field("fields", &Params::fields, kOmitEmpty))

// … and around it where it came from.
struct Payload : Capture {
  int version = 1;
  std::string target = {};
  Params params = {};
};
const json::Table& JsonTable(const Payload*);

// Fields without kOmitEmpty are written even when empty: a capture with nothing in it still has
// "params":{}.
JSON_FIELDS(Payload,
            Field("version", &Payload::version),
            Field("capability", &Payload::capability),
            Field("kind", &Payload::kind, kOmitEmpty),
            Field("key", &Payload::key),
            Field("target", &Payload::target),
            Field("params", &Payload::params),
            Field("request_id", &Payload::request_id, kOmitEmpty),
            Field("utterance", &Payload::utterance, kOmitEmpty),
            Field("speaker", &Payload::speaker, kOmitEmpty),
            Field("device", &Payload::device, kOmitEmpty),
            Field("connector", &Payload::connector, kOmitEmpty),
            Field("language", &Payload::language, kOmitEmpty),
            Field("at", &Payload::at))

std::string Document(const Capture& capture, const std::string& target) {
  Payload payload{capture};
  payload.target = target;
  // Both levels hold the whole capture; the two field tables decide what is written where.
  payload.params = {capture};
  // "capture.expense" keeps its kind "expense"; for "note.create" the kind is cleared and so left
  // out.
  if (!capture.capability.starts_with("capture.")) payload.kind.clear();
  // Drops the fraction of a second and the zone: 01:30:00.75+02:00 is written as 23:30:00Z of the
  // day before.
  payload.at = Time(capture.at.seconds());
  return json::Write(payload);
}

struct Answer {
  json::Raw id;
};
const json::Table& JsonTable(const Answer*);

JSON_FIELDS(Answer, Field("id", &Answer::id))

std::string IdIn(std::string_view body) {
  const Result<Answer> answer = json::Read<Answer>(body);
  if (!answer || answer->id.text.empty()) return "";
  const std::string& id = answer->id.text;
  if (id[0] >= '0' && id[0] <= '9') return id;  // as it was written, however long the number
  const Result<json::Value> value = json::Parse(id);
  return value ? value->TextOrEmpty() : "";
}

}  // namespace

Result<std::unique_ptr<Target>> Target::New(Options options) {
  for (const capability::Trait& trait : options.traits.value_or(std::vector<capability::Trait>())) {
    if (!Contains(kKnownTraits, trait)) return Error("unknown trait " + text::Quote(trait));
  }
  if (options.timeout <= Duration()) options.timeout = kTimeout;
  return std::unique_ptr<Target>(new Target(std::move(options)));
}

// Redirects are not followed: the client would ask the new address without the document, and take that for success.
Target::Target(Options options)
    : options_(std::move(options)), client_({.limit = options_.timeout, .cap = kMostOfAnswer}) {}

std::vector<capability::Trait> Target::Traits() const {
  // A configured list that is empty still counts as configured: the target then claims no traits.
  if (options_.traits) return *options_.traits;
  return {"due", "assignable", "body", "duration", "recurrence", "attendees", "location"};
}

Result<std::string> Target::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  // After a failure the same key posts again; after a success it does not, even when several
  // callers come at once.
  return options_.done->Once(ctx, key, [&] {
    const Capture capture = From(ctx, key, action, options_.names, options_.now);
    return Post(ctx, key, Document(capture, options_.name));
  });
}

Result<std::string> Target::Post(const Context& ctx, std::string_view key, std::string document) const {
  http::Request request = http::PostJson(options_.url, std::move(document));
  http::Authorize(request, options_.token);
  request.headers.push_back({"User-Agent", "kesp"});
  request.headers.push_back({"Idempotency-Key", std::string(key)});
  request.once = true;
  const std::string name = "webhook " + options_.name;
  // An answer that broke off after its status counts with what arrived of it; without a status the
  // call fails here.
  const http::Response response = TRY(Wrap(name, http::OrPartial(client_.Fetch(ctx, std::move(request)))));
  if (response.IsSuccess()) return IdIn(response.body);
  // Quotes at most 200 characters of the answer and blanks out the token, should the endpoint echo
  // it. Redirects end here too.
  return http::RefusalOf(name, response, options_.token, 200);
}

}  // namespace kesp::capture::webhook
