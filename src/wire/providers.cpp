#include "wire/providers.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/contains.h"
#include "base/environment.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "models/service.h"
#include "voice/speech_services.h"
#include "voice/transcription.h"

namespace kesp::wire {
namespace {

using std::chrono::milliseconds;

constexpr char kCommon[] = "openai";  // the kind of service that speaks the common protocol of its role
constexpr char kElevenLabs[] = "elevenlabs";
constexpr char kApp[] = "kesp";

struct Entry {
  std::string kind;
  std::string url;
  std::string key_env;
  std::string key_file;
  std::string model;
  std::vector<std::string> models;  // in place of `model`
  std::string voice;
  std::string language;
  std::string format;
  bool zero_retention = false;
  json::Object extra;

  std::string key;  // when it is known already

  std::vector<std::string> Models() const { return models.empty() && !model.empty() ? std::vector{model} : models; }
};
JSON_FIELDS(Entry,
            Field("kind", &Entry::kind),
            Field("url", &Entry::url),
            Field("key_env", &Entry::key_env),
            Field("key_file", &Entry::key_file),
            Field("model", &Entry::model),
            Field("models", &Entry::models),
            Field("voice", &Entry::voice),
            Field("language", &Entry::language),
            Field("format", &Entry::format),
            Field("zero_retention", &Entry::zero_retention),
            Field("extra", &Entry::extra))

struct WebOptions {
  std::string country;
  std::string place;
  std::string engine;
  int64_t max_results = 0;
  std::string reasoning;
  int64_t max_tokens = 0;
};
JSON_FIELDS(WebOptions,
            Field("country", &WebOptions::country),
            Field("place", &WebOptions::place),
            Field("engine", &WebOptions::engine),
            Field("max_results", &WebOptions::max_results),
            Field("reasoning", &WebOptions::reasoning),
            Field("max_tokens", &WebOptions::max_tokens))

using Entries = std::vector<Entry>;

struct File {
  Entries stt;
  Entries tts;
  Entries llm;
  Entries answer;
  Entries answer_live;
  Entries mail;
  Entries polish;
  Entries web;
  WebOptions web_options;
  std::map<std::string, std::string> timeouts;
};
JSON_FIELDS(File,
            Field("stt", &File::stt),
            Field("tts", &File::tts),
            Field("llm", &File::llm),
            Field("answer", &File::answer),
            Field("answer_live", &File::answer_live),
            Field("mail", &File::mail),
            Field("polish", &File::polish),
            Field("web", &File::web),
            Field("web_options", &File::web_options),
            Field("timeouts", &File::timeouts))

struct RoleKind {
  const char* name;
  Entries File::* entries;
  Duration limit;              // of one service's answer
  bool hedges = false;         // somebody waits for each sentence: the next service starts beside a slow one
  bool keyless_first = false;  // an entry without its key may be of any kind
};

constexpr RoleKind kRoles[] = {
    {"llm", &File::llm, milliseconds(3000), true, true},     {"answer", &File::answer, milliseconds(3000)},
    {"answer_live", &File::answer_live, milliseconds(8000)}, {"mail", &File::mail, milliseconds(20'000)},
    {"polish", &File::polish, milliseconds(1200)},
};
constexpr const RoleKind& kUnderstands = kRoles[0];
constexpr std::string_view kHedge = "_hedge";  // follows the name of a role

// Whether the file may have a time of this name.
bool IsTimeout(std::string_view name) {
  constexpr std::string_view kOthers[] = {"stt", "tts", "web", "web_interim"};
  if (Contains(kOthers, name)) return true;
  if (name.ends_with(kHedge)) name.remove_suffix(kHedge.size());
  return std::ranges::any_of(kRoles, [name](const RoleKind& role) { return role.name == name; });
}

// Reads a file of entries into services.
class Builder final {
 public:
  Builder(const File& file, const Options& options, std::shared_ptr<models::Health> health, const Zone& zone)
      : file_(file), options_(options), health_(std::move(health)), zone_(zone) {
    for (const auto& [name, text] : file.timeouts) {
      const Result<Duration> limit = ParseDuration(text);
      const bool may_be_none = name.ends_with(kHedge) || name == "web_interim";
      if (!IsTimeout(name)) {
        WarnOfSettings("providers: no role has this timeout", {{"timeout", name}});
      } else if (limit && (may_be_none || *limit > Duration())) {
        limits_[name] = *limit;
      } else {
        WarnOfSettings("providers: not a duration such as 1.5s", {{"timeout", name}, {"value", text}});
      }
    }
  }

  Result<Providers> Build() {
    for (const RoleKind& role : kRoles) TRY(Add(role, file_.*role.entries));
    const bool is_named = !options_.llm_key.empty() && !options_.llm_models.empty();
    if (!options_.llm_url.empty() && !is_named) {
      WarnOfSettings("no language model: KESP_LLM_URL needs KESP_LLM_KEY and KESP_LLM_MODELS beside it");
    }
    if (built_.Find(kUnderstands.name) == nullptr && is_named) {
      // Where others do not know this wish, strict ones refuse whatever comes with it.
      const bool is_public =
          options_.llm_url.empty() || http::ServerOf(options_.llm_url) == http::ServerOf(models::kPublicUrl);
      TRY(Add(kUnderstands, {{.kind = kCommon,
                              .url = options_.llm_url,
                              .models = options_.llm_models,
                              .zero_retention = is_public,
                              .key = options_.llm_key}}));
    }
    if (options_.stage) return std::move(built_);
    built_.web_patience = Limit("web_interim", milliseconds(3500));
    TRY(AddWeb());
    TRY(AddRecognizer());
    TRY(AddSynthesizer());
    return std::move(built_);
  }

 private:
  Duration Limit(const std::string& name, Duration usual) const {
    const auto limit = limits_.find(name);
    return limit != limits_.end() ? limit->second : usual;
  }

  Pace PaceOf(const RoleKind& role) const {
    const Duration limit = Limit(role.name, role.limit);
    const Duration usual = role.hedges ? limit / 2 : Duration();
    const Duration hedge = Limit(Format("{}{}", role.name, kHedge), usual);
    return {.limit = limit, .hedge = hedge < Duration() ? usual : hedge};
  }

  // Empty when it is missing. Each file is read once, and so reported once.
  std::string KeyOf(const Entry& entry) {
    if (!entry.key.empty()) return entry.key;
    if (entry.key_file.empty()) return Variable(entry.key_env);
    const auto [key, is_new] = keys_.try_emplace(entry.key_file);
    if (is_new) {
      const Result<std::string> secret = Secret(entry.key_file, "");
      if (!secret) WarnOfSettings("providers: key file", {{"err", secret.error()}});
      key->second = secret.value_or("");
    }
    return key->second;
  }

  static bool LacksKey(const Entry& entry, std::string_view key) {
    return key.empty() && (!entry.key_env.empty() || !entry.key_file.empty());
  }

  static void WarnOfKeys(std::string_view role, const Entries& entries, bool are_missing) {
    if (!are_missing || entries.empty()) return;
    WarnOfSettings("providers: no service of the role has its key", {{"role", role}});
  }

  Result<> Add(const RoleKind& role, const Entries& entries) {
    std::vector<std::shared_ptr<const models::Model>> services;
    const std::string model = &role == &kUnderstands ? options_.llm_model : "";
    std::string first_url;
    for (Entry entry : entries) {
      std::string key = KeyOf(entry);
      const bool is_skipped = LacksKey(entry, key);
      if (is_skipped && role.keyless_first) continue;
      if (entry.kind != kCommon) {
        return Error(Format("unknown {} kind {}", role.name, text::Quote(entry.kind)));
      }
      if (is_skipped) continue;
      if (entry.Models().empty()) WarnOfSettings("providers: a service needs a model", {{"role", role.name}});
      if (services.empty()) first_url = entry.url;
      if (!model.empty() && entry.url == first_url) entry.models = {model};
      TRY(Describe(role.name, entry, models::kPublicUrl));
      services.push_back(std::make_shared<models::Service>(models::Service::Options{
          .url = entry.url,
          .key = std::move(key),
          .models = entry.Models(),
          .zero_retention = entry.zero_retention,
          .app = kApp,
          .extra = entry.extra,
          .serves = Format("{} {}", role.name, services.size() + 1),
      }));
    }
    WarnOfKeys(role.name, entries, services.empty());
    if (services.empty()) return {};
    built_.roles[role.name] = std::make_shared<models::Role>(models::Role::Options{
        .name = role.name, .models = std::move(services), .pace = PaceOf(role), .health = health_});
    return {};
  }

  // The first entry with a key serves.
  Result<> AddWeb() {
    for (Entry entry : file_.web) {
      if (entry.kind != models::WebSearch::kKind) {
        return Error(Format("unknown web kind {} (supported: {})", text::Quote(entry.kind), models::WebSearch::kKind));
      }
      if (entry.key_env.empty() && entry.key_file.empty()) {
        return Error("web: key_env or key_file required");
      }
      std::string key = KeyOf(entry);
      if (key.empty()) continue;
      if (entry.model.empty()) entry.model = models::WebSearch::kUsualModel;
      TRY(Describe("web", entry, models::kPublicUrl));
      const WebOptions& web = file_.web_options;
      built_.web = std::make_shared<models::WebSearch>(models::WebSearch::Options{
          .url = entry.url,
          .key = std::move(key),
          .model = entry.model,
          .engine = web.engine,
          .results = web.max_results,
          .reasoning = web.reasoning,
          .tokens = web.max_tokens,
          .zero_retention = entry.zero_retention,
          .country = web.country,
          .place = web.place,
          .zone = zone_,
          .limit = Limit("web", {}),
          .health = health_,
      });
      return {};
    }
    WarnOfKeys("web", file_.web, true);
    return {};
  }

  Result<> AddRecognizer() {
    std::vector<std::unique_ptr<voice::Recognizer>> services;
    for (const Entry& entry : file_.stt) {
      std::string key = KeyOf(entry);
      if (LacksKey(entry, key)) continue;
      if (entry.kind != kCommon) return Error("unknown stt kind " + text::Quote(entry.kind));
      TRY(Describe("stt", entry));
      services.push_back(std::make_unique<voice::Transcription>(voice::Transcription::Options{
          .url = entry.url, .key = std::move(key), .model = entry.model, .language = entry.language}));
    }
    WarnOfKeys("stt", file_.stt, services.empty());
    if (!services.empty()) {
      built_.recognizer = voice::InOrder(std::move(services), Limit("stt", milliseconds(10'000)));
    } else if (!options_.stt_url.empty()) {
      TRY(Describe("stt", {.kind = kCommon, .url = options_.stt_url, .model = options_.stt_model}));
      built_.recognizer = std::make_unique<voice::Transcription>(
          voice::Transcription::Options{.url = options_.stt_url,
                                        .key = options_.stt_key,
                                        .model = options_.stt_model,
                                        .language = text::Lower(options_.stt_language)});
    }
    return {};
  }

  Result<> AddSynthesizer() {
    const Duration limit = Limit("tts", milliseconds(8000));
    std::vector<std::unique_ptr<voice::Synthesizer>> services;
    for (Entry entry : file_.tts) {
      std::string key = KeyOf(entry);
      if (LacksKey(entry, key)) continue;
      if (entry.kind == kElevenLabs) {
        voice::ElevenLabs::Options service = {
            .key = std::move(key), .voice = entry.voice, .model = entry.model, .limit = limit};
        entry.url = service.url;
        services.push_back(std::make_unique<voice::ElevenLabs>(std::move(service)));
      } else if (entry.kind == kCommon) {
        services.push_back(std::make_unique<voice::OpenAi>(voice::OpenAi::Options{.url = entry.url,
                                                                                  .key = std::move(key),
                                                                                  .model = entry.model,
                                                                                  .voice = entry.voice,
                                                                                  .format = entry.format,
                                                                                  .limit = limit}));
      } else {
        return Error("unknown tts kind " + text::Quote(entry.kind));
      }
      TRY(Describe("tts", entry));
    }
    WarnOfKeys("tts", file_.tts, services.empty());
    if (!services.empty()) built_.synthesizer = voice::InOrder(std::move(services));
    return {};
  }

  // Of its address the server alone: the rest may hold secrets.
  Result<> Describe(const std::string& role, const Entry& entry, const std::string& usual_url = "") {
    const std::string server = http::ServerOf(entry.url.empty() ? usual_url : entry.url);
    if (server.empty()) return Error(Format("{}: url must begin with http:// or https://", role));
    const std::string models = text::Join(entry.Models(), ",");
    built_.described[role].push_back(text::OneLine(Format("{} {} {}", entry.kind, server, models)));
    return {};
  }

  const File& file_;
  const Options& options_;
  const std::shared_ptr<models::Health> health_;
  const Zone zone_;
  std::map<std::string, Duration> limits_;
  std::map<std::string, std::string> keys_;  // by their files
  Providers built_;
};

}  // namespace

std::shared_ptr<const models::Role> Providers::Find(std::string_view role) const {
  const auto found = roles.find(role);
  return found != roles.end() ? found->second : nullptr;
}

std::shared_ptr<const models::Role> Providers::Answering() const {
  for (const char* const name : {"answer", "llm", "answer_live"}) {
    if (std::shared_ptr<const models::Role> role = Find(name)) return role;
  }
  return nullptr;
}

Result<Providers> LoadProviders(const Options& options, std::shared_ptr<models::Health> health, const Zone& zone) {
  const std::string& path = options.providers_path;
  const std::string name = path.empty() ? "providers" : "providers " + path;
  const File file = TRY(path.empty() ? Result<File>(File()) : Wrap(name, ReadSettings<File>(path)));
  return Wrap(name, Builder(file, options, std::move(health), zone).Build());
}

}  // namespace kesp::wire
