/*
 * Asks a chat completions service over HTTP and turns its response into what was said. Ask builds
 * the body from the options, the prompt and what its purpose allows, Send repeats the call once if
 * the temperature is refused, and Post does the transfer and has it counted. Options stay as they
 * are after construction; what calls share beyond them is the memory that this service refuses a
 * temperature, so later calls leave it out from the start.
 */
#include "models/service.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/hash.h"
#include "base/http/url.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "models/failure.h"
#include "models/usage.h"

namespace kesp::models {
namespace {

// 2 MiB, as the shift starts from 2 and not from 1.
constexpr size_t kLargestAnswer = 2 << 20;

// What calls of a purpose send beside their prompt; those of others send nothing.
struct Custom {
  std::string_view purpose;
  bool models = false;  // all names, for the service to choose among
  bool extra = false;   // the fields that the user added
  bool strict = false;  // whoever would ignore one of the fields must not answer in the service's name
  bool title = false;   // how we call ourselves
};

// A purpose that is missing here, such as "structure", gets none of the extras, not even the
// user's own fields.
constexpr Custom kCustoms[] = {
    {.purpose = "translator", .models = true, .extra = true, .strict = true, .title = true},
    {.purpose = "json", .models = true, .extra = true, .strict = true, .title = true},
    {.purpose = "router", .extra = true, .strict = true, .title = true},
    {.purpose = "answer", .extra = true},
};

Custom CustomOf(std::string_view purpose) {
  const auto found = std::ranges::find(kCustoms, purpose, &Custom::purpose);
  return found != std::end(kCustoms) ? *found : Custom{};
}

struct Text {
  std::string content;
};
JSON_FIELDS(Text, Field("content", &Text::content))

struct Choice {
  Text message;
  std::string finish_reason;
};
JSON_FIELDS(Choice, Field("message", &Choice::message), Field("finish_reason", &Choice::finish_reason))

struct Answer {
  std::string model;
  std::vector<Choice> choices;
};
JSON_FIELDS(Answer, Field("model", &Answer::model), Field("choices", &Answer::choices))

json::Value Parts(const std::string& text, const std::vector<File>& files) {
  json::Array parts = {json::Object{{"type", "text"}, {"text", text}}};
  for (const File& file : files) {
    // Files travel inside the JSON as data URLs: a type of "application/pdf" gives
    // "data:application/pdf;base64," and then the encoded bytes.
    const json::Object content = {{"filename", file.name},
                                  {"file_data", "data:" + file.type + ";base64," + Base64(file.data)}};
    parts.push_back(json::Object{{"type", "file"}, {"file", content}});
  }
  return parts;
}

json::Array Messages(const Prompt& prompt) {
  json::Array messages;
  for (const Message& message : prompt.messages) {
    // Files go with the last message only. It is recognized by its address, so the loop must keep
    // iterating by reference; a copy would never match.
    const bool with_files = !prompt.files.empty() && &message == &prompt.messages.back();
    const json::Value content = with_files ? Parts(message.text, prompt.files) : json::Value(message.text);
    messages.push_back(json::Object{{"role", message.role}, {"content", content}});
  }
  return messages;
}

json::Object Body(const Service::Options& options, const Prompt& prompt, const Custom& custom) {
  // The first model is taken unchecked, so the caller has to make sure that there is one, as Ask
  // does. The order below matters: later steps overwrite fields set by earlier ones.
  json::Object body = {{"model", options.models.front()},
                       {"messages", Messages(prompt)},
                       {"temperature", prompt.temperature},
                       {"max_tokens", prompt.tokens}};
  if (prompt.form) {
    json::Object form = {{"name", prompt.form->name}, {"strict", true}};
    form.Set("schema", prompt.form->schema);  // large, so copied only once
    json::Object format = {{"type", "json_schema"}};
    format.Set("json_schema", std::move(form));
    body.Set("response_format", std::move(format));
  }
  if (!prompt.files.empty()) {
    const json::Object reader = {{"id", "file-parser"}, {"pdf", json::Object{{"engine", "native"}}}};
    body.Set("plugins", json::Array{reader});
  }
  // With a single model the list would say no more than "model" does.
  if (custom.models && options.models.size() > 1) {
    body.Set("models", json::Array(options.models.begin(), options.models.end()));
  }

  // The user's fields come after ours and win over them; null takes a field out. An extra of
  // {"temperature": null} thus sends no temperature at all, and Send then has nothing to retry
  // without.
  const json::Object extra = custom.extra ? options.extra : json::Object();
  for (const auto& [name, value] : extra) {
    if (value.IsNull()) {
      body.Remove(name);
    } else {
      body.Set(name, value);
    }
  }
  if (options.zero_retention) {
    // Starts from the user's own provider settings, so that choices such as an order survive, and
    // comes after the extras, so that they can't undo the retention settings. Anything there that
    // is not an object is replaced.
    json::Object provider = extra["provider"].ObjectOrEmpty();
    provider.Set("data_collection", "deny");
    provider.Set("zdr", true);
    if (custom.strict) provider.Set("require_parameters", true);
    body.Set("provider", std::move(provider));
  }
  return body;
}

bool RefusesTemperature(const http::Response& response) {
  const std::string body = text::Lower(response.body);
  // This message doesn't say which parameter was the trouble, so the temperature is tried as the
  // cause.
  if (response.status == 404) return body.contains("no endpoints found that can handle the requested parameters");
  return response.status == 400 && body.contains("temperature") &&
         (body.contains("unsupported") || body.contains("not support"));
}

}  // namespace

Service::Service(Options options) : options_(std::move(options)), client_({.limit = {}, .cap = kLargestAnswer}) {
  if (options_.url.empty()) options_.url = kPublicUrl;
  // Post appends "/chat/completions", which would otherwise follow a double slash.
  options_.url = http::WithoutSlash(std::move(options_.url));
}

Result<Said> Service::Ask(const Context& ctx, const Prompt& prompt) const {
  // Body and Label both use the first model, so this check must stay ahead of them.
  if (options_.models.empty()) return Error(prompt.purpose + ": not configured");
  const http::Response response = TRY(Send(ctx, prompt, Body(options_, prompt, CustomOf(prompt.purpose))));
  // Any status but 200 is a failure here, including those that Post recovered from a broken
  // transfer.
  if (response.status != 200) return Refusal(prompt.purpose, response.status, response.body, options_.key);

  const Answer answer = TRY(Wrap(prompt.purpose + ": response", json::Read<Answer>(response.body)));
  if (answer.choices.empty()) return Error(prompt.purpose + ": empty response");
  const Choice& choice = answer.choices.front();
  // Only the first choice is used. A missing finish reason counts as finished, while one like
  // "length" marks the answer as cut, which ReadJson refuses.
  return Said{.text = std::string(text::Trim(choice.message.content)),
              .model = Label(answer.model),
              .cut = !choice.finish_reason.empty() && choice.finish_reason != "stop"};
}

// What the service answers, of any status. When it refuses the temperature, it is asked again without one.
Result<http::Response> Service::Send(const Context& ctx, const Prompt& prompt, json::Object body) const {
  if (refuses_temperature_) body.Remove("temperature");
  Result<http::Response> response = Post(ctx, prompt, body);
  // Returns at once when nothing arrived, when no temperature was sent or when the complaint is
  // another one. As the repeat goes out without a temperature, there is never a third call.
  if (!response || body.Find("temperature") == nullptr || !RefusesTemperature(*response)) return response;
  refuses_temperature_ = true;
  body.Remove("temperature");
  return Post(ctx, prompt, body);
}

// Of a refusal that breaks off or never ends, what arrived is enough.
Result<http::Response> Service::Post(const Context& ctx, const Prompt& prompt, const json::Object& body) const {
  http::Request request = http::PostJson(options_.url + "/chat/completions", json::Write(body));
  http::Authorize(request, options_.key);
  if (CustomOf(prompt.purpose).title && !options_.app.empty()) request.headers.push_back({"X-Title", options_.app});

  Result<http::Response> response = client_.Fetch(ctx, std::move(request));
  if (!response) {
    const auto* begun = response.error().As<http::Partial>();
    // A partial 200 remains an error, because its JSON would be incomplete. A partial 400 becomes
    // an ordinary response, so Send can still find a complaint about the temperature in it and Ask
    // can report the refusal. After a cancellation nobody wants either.
    const bool is_refusal = begun != nullptr && begun->response.status != 200 && !response.error().Is<Cancelled>();
    response = is_refusal ? begun->response : Wrap(prompt.purpose, std::move(response));
  }
  // Stands after the recovery above, so a refusal that broke off is counted with its real status.
  // Each call counts, so a repeat for the temperature shows up twice.
  Count(ctx, response);
  return response;
}

void Service::Count(const Context& ctx, const Result<http::Response>& response) const {
  // The meter comes with the context and is optional; without one nothing is counted. A call that
  // brought no response is added with status 0 and an empty body.
  const auto* const meter = ctx.Get<std::shared_ptr<UsageMeter>>();
  if (meter == nullptr) return;
  const std::string caller = Format("{} {}", options_.serves, http::ServerOf(options_.url));
  (*meter)->Add(caller, response ? response->status : 0, response ? response->body : "");
}

// The model that answered, marked when it looks things up on the web.
std::string Service::Label(const std::string& answered) const {
  // The service may have picked another model than the first, so its own word goes first; the
  // configured name fills in when it gives none.
  const std::string& model = answered.empty() ? options_.models.front() : answered;
  const bool searches = options_.extra.Find("plugins") != nullptr || model.starts_with("perplexity/");
  return searches ? model + " +web" : model;
}

}  // namespace kesp::models
