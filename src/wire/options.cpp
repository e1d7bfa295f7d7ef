/*
 * Turns environment variables into Options through one table, and derives reduced options for
 * tests and for cases from the same table. Each row ties a variable to a form, which points at a
 * member of Options, and to a scope. FromEnvironment goes through the rows in order and lets the
 * type of the form choose the Read overload; a value that cannot be used leads to a warning, not
 * to a failed start. ForTests and ForCases reset or copy members by scope, whatever their type.
 */
#include "wire/options.h"

#include <limits>
#include <string_view>
#include <variant>

#include "base/environment.h"
#include "base/expression.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/log.h"
#include "base/number.h"
#include "base/text.h"

namespace kesp::wire {
namespace {

// How a variable is written, and the option that it sets. What cannot be used leaves the option as it is.
struct Text {
  // Each form calls its pointer `option`; the generic lambdas in ForTests and ForCases rely on
  // that name.
  std::string Options::* option;
};
struct Word {  // that the whole expression fits, in any letter case
  std::string Options::* option;
  // Needs no anchors or outer group, since Read adds both.
  const char* expression;
  std::string_view wanted;          // the same, for people
  std::string_view otherwise = {};  // stands in for another word
};
struct Address {  // of a service. It may hold a secret, and is never shown.
  std::string Options::* option;
  bool may_be_subject = false;  // of the bus, as in "nats:work"
};
struct Path {  // "~/" stands for the home folder
  std::string Options::* option;
};
struct SecretFile {  // a file that holds the value; it gives way to a value that is known already
  std::string Options::* option;
  std::string_view name;
};
struct Number {
  int64_t Options::* option;
  // Negative numbers are refused unless a row allows them, as those with -1 do.
  int64_t smallest = 0;
  int64_t largest = std::numeric_limits<int64_t>::max();
};
struct Span {
  Duration Options::* option;
  Duration unit;
};
struct Switch {
  bool Options::* option;
  // These are the words for false and true, so a row can give them a meaning: for
  // KESP_NATS_STREAMS, "create" is false and "existing" is true.
  std::string_view off = "0";
  std::string_view on = "1";
};
struct List {  // separated by commas
  std::vector<std::string> Options::* option;
};
struct Names {  // alternatives as in "claude|codex"
  std::vector<std::string> Options::* option;
};
struct Pairs {  // as in "alex=17,mira=18"
  std::map<std::string, std::string> Options::* option;
};

// Which applications take over a setting of the real one. Those for cases have no more than those for tests.
enum class Scope { kReal, kTests, kCases };

struct Setting {
  std::string_view variable;
  std::variant<Text, Word, Address, Path, SecretFile, Number, Span, Switch, List, Names, Pairs> form;
  // A new row belongs to the real application alone unless it says otherwise, so forgetting the
  // scope keeps a setting out of tests.
  Scope scope = Scope::kReal;
};

// Short names for the table below. Its order matters where two rows set the same option: a
// SecretFile gives way only to a value that an earlier row has set.
constexpr Scope kInTests = Scope::kTests;
constexpr Scope kInCases = Scope::kCases;

// A key stands before the file that may hold it instead.
constexpr Setting kSettings[] = {
    {"KESP_DATA_DIR", Path{&Options::data_dir}},
    {"KESP_CARDS_IN_MEMORY", Number{&Options::cards_in_memory, -1}, kInTests},
    {"KESP_KEEP_AUDIO_DAYS", Span{&Options::keep_audio, std::chrono::days(1)}, kInTests},
    {"KESP_KEEP_CARDS_DAYS", Span{&Options::keep_cards, std::chrono::days(1)}, kInTests},

    {"KESP_CAPTURE", Path{&Options::capture_path}, kInCases},
    {"KESP_ROUTING", Path{&Options::routing_path}},
    {"KESP_PROVIDERS", Path{&Options::providers_path}, kInCases},
    {"KESP_CALLS", Path{&Options::calls_path}, kInTests},
    {"KESP_CHANNELS", Path{&Options::channels_path}, kInTests},
    {"KESP_CALENDAR", Path{&Options::calendar_path}, kInTests},
    {"KESP_MESSAGING", Path{&Options::messaging_path}, kInTests},
    {"KESP_MAIL", Path{&Options::mail_path}, kInTests},
    {"KESP_CODER", Path{&Options::coder_path}},
    {"KESP_HOMEASSISTANT_CONFIG", Path{&Options::home_assistant_config}, kInTests},

    {"KESP_TIMEZONE", Text{&Options::timezone}, kInTests},
    {"KESP_LOCATION", Text{&Options::location}, kInTests},
    {"KESP_REGION", Text{&Options::region}, kInTests},
    {"KESP_MAPS", Word{&Options::maps, "apple|google|off", "apple, google or off", "apple"}, kInTests},
    {"KESP_AGENT_NAMES", Names{&Options::agent_names}, kInTests},
    {"KESP_CODER_NAMES", Names{&Options::coder_names}, kInTests},

    {"KESP_LLM_URL", Address{&Options::llm_url}, kInCases},
    {"KESP_LLM_KEY", Text{&Options::llm_key}, kInCases},
    {"KESP_LLM_MODELS", List{&Options::llm_models}, kInCases},
    {"KESP_ROUTER", Switch{&Options::router, "off", "on"}, kInTests},
    {"KESP_STT_URL", Address{&Options::stt_url}, kInTests},
    {"KESP_STT_KEY", Text{&Options::stt_key}, kInTests},
    {"KESP_STT_MODEL", Text{&Options::stt_model}, kInTests},
    {"KESP_STT_HINTS", Text{&Options::stt_hints}, kInTests},
    {"KESP_STT_LANGUAGE", Word{&Options::stt_language, "[a-z]{2,3}(-[a-z]{2})?", "a code such as de"}, kInTests},
    {"KESP_TTS_CACHE_MB", Number{&Options::tts_cache_mb, -1, 1 << 20}, kInTests},

    {"KESP_LINEAR_KEY", Text{&Options::linear_key}},
    {"KESP_LINEAR_KEY_FILE", SecretFile{&Options::linear_key, "linear key file"}},
    {"KESP_LINEAR_TEAM", Text{&Options::linear_team}},
    {"KESP_LINEAR_USERS", Pairs{&Options::linear_users}},
    {"KESP_LINEAR_POLISH", Word{&Options::linear_polish, "description|off", "description or off"}},
    {"KESP_ZEDEDA_URL", Address{&Options::zededa_url, true}},
    {"KESP_ZEDEDA_KEY", Text{&Options::zededa_key}},
    {"KESP_ZEDEDA_KEY_FILE", SecretFile{&Options::zededa_key, "zededa key file"}},

    {"KESP_NTFY_URL", Address{&Options::ntfy_url}},
    {"KESP_NTFY_TOKEN_FILE", SecretFile{&Options::ntfy_token, "ntfy token file"}},
    {"KESP_SEND_TO_ME", Word{&Options::send_to_me, "ntfy|off|late:.+", "ntfy, late:<device> or off", "off"}, kInTests},
    {"KESP_REMIND_LATE", Switch{&Options::remind_late}, kInTests},
    {"KESP_REMIND_CALL", Switch{&Options::remind_call}},
    {"KESP_EVENT_HEADS_UP_MIN", Span{&Options::event_heads_up, std::chrono::minutes(1)}, kInTests},
    {"KESP_F9_SILENT", Switch{&Options::bare_hour_reminder_silent}, kInTests},
    {"KESP_RING_WEBHOOK_URL", Address{&Options::ring_webhook_url}},
    {"KESP_RING_WEBHOOK_TOKEN_FILE", SecretFile{&Options::ring_webhook_token, "ring webhook token file"}},
    {"KESP_RING_EVERY_SEC", Span{&Options::ring_every, std::chrono::seconds(1)}, kInTests},
    {"KESP_RING_REPEAT", Number{&Options::ring_repeats}, kInTests},

    {"KESP_NATS_URL", Text{&Options::nats_url}},
    {"KESP_NATS_CREDS", Path{&Options::nats_creds}},
    {"KESP_NATS_USER", Text{&Options::nats_user}},
    {"KESP_NATS_PASSWORD_FILE", Path{&Options::nats_password_file}},
    {"KESP_NATS_TLS_CERT", Path{&Options::nats_tls_cert}},
    {"KESP_NATS_TLS_KEY", Path{&Options::nats_tls_key}},
    {"KESP_NATS_TLS_CA", Path{&Options::nats_tls_ca}},
    {"KESP_NATS_INBOX_PREFIX", Text{&Options::nats_inbox_prefix}},
    {"KESP_NATS_JETSTREAM", Switch{&Options::nats_jetstream}},
    {"KESP_NATS_REPLICAS", Number{&Options::nats_replicas, 1, 5}},
    {"KESP_NATS_STREAMS", Switch{&Options::nats_existing_streams, "create", "existing"}},
};

// Of a value that cannot be used. `otherwise` is used in its place; empty for nothing.
std::string Refusal(std::string_view variable, std::string_view wanted, std::string_view otherwise) {
  // For KESP_MAPS this gives "KESP_MAPS must be apple, google or off; using apple".
  return Format("{} must be {}; {}", variable, wanted,
                otherwise.empty() ? "it counts as not set" : Format("using {}", otherwise));
}

// The number that the value gives, or `usual` after a warning.
int64_t ReadNumber(std::string_view variable, std::string_view value, const Number& form, int64_t usual) {
  // Both limits are included. With 1 to 5 for KESP_NATS_REPLICAS, "5" is taken, while "7" and
  // "many" bring a warning and `usual`.
  const std::optional<int64_t> number = ParseNumber<int64_t>(value);
  if (number && form.smallest <= *number && *number <= form.largest) return *number;
  // Without an upper limit the warning names only the smallest number, not the largest that
  // int64_t can hold.
  const bool is_open = form.largest == std::numeric_limits<int64_t>::max();
  const std::string range =
      is_open ? Format("a whole number from {}", form.smallest) : Format("{} to {}", form.smallest, form.largest);
  // A usual value of 0 is reported as "not set" and not as a number in use.
  log::Warn(Refusal(variable, range, usual == 0 ? "" : std::to_string(usual)), {{"value", value}});
  return usual;
}

void Read(const Text& form, std::string_view, std::string_view value, Options& options) {
  options.*form.option = value;
}

void Read(const Word& form, std::string_view variable, std::string_view value, Options& options) {
  // The group keeps the anchors around all alternatives; without it, "^apple|google|off$" would
  // also match "apples". The value is stored as it was written, so "Google" fits and keeps its
  // capital letter.
  const bool fits = Expression(Format("(?i)^(?:{})$", form.expression)).In(value);
  if (!fits) log::Warn(Refusal(variable, form.wanted, form.otherwise), {{"value", value}});
  options.*form.option = fits ? value : form.otherwise;
}

void Read(const Address& form, std::string_view variable, std::string_view value, Options& options) {
  // Only a row that sets may_be_subject takes something like "nats:work"; for other addresses it
  // is refused.
  if (http::IsAddress(std::string(value)) || (form.may_be_subject && value.starts_with("nats:"))) {
    options.*form.option = value;
  } else {
    // The value is left out of this warning, unlike in the others, because an address may carry a
    // secret.
    log::Warn(Refusal(variable, "an address that begins with http:// or https://", ""));
  }
}

void Read(const Path& form, std::string_view, std::string_view value, Options& options) {
  options.*form.option = file::ExpandHome(std::string(value));
}

void Read(const SecretFile& form, std::string_view, std::string_view value, Options& options) {
  // The key in its own variable wins, and the file is then not even read.
  if (!(options.*form.option).empty()) return;
  const Result<std::string> secret = Secret(std::string(value), "");
  // The warning carries the name of the file's purpose and the error. The option stays empty, and
  // the start goes on.
  if (!secret) return log::Warn(form.name, {{"err", secret.error()}});
  options.*form.option = *secret;
}

void Read(const Number& form, std::string_view variable, std::string_view value, Options& options) {
  // The option's present value serves as the usual one, so a refused number leaves the default in
  // place.
  options.*form.option = ReadNumber(variable, value, form, options.*form.option);
}

void Read(const Span& form, std::string_view variable, std::string_view value, Options& options) {
  // The number counts units: KESP_RING_EVERY_SEC=30 is 30 times one second. The default Number()
  // allows anything from 0 up, and a refused value counts as 0 here.
  options.*form.option = Times(form.unit, ReadNumber(variable, value, Number(), 0));
}

void Read(const Switch& form, std::string_view variable, std::string_view value, Options& options) {
  bool& option = options.*form.option;
  // Lower case lets "ON" and "True" pass. "true" and "false" work for every switch, besides the
  // words of its row.
  const std::string word = text::Lower(value);
  if (word == form.on || word == "true") {
    option = true;
  } else if (word == form.off || word == "false") {
    option = false;
  } else {
    // The option keeps its value, and the warning names the word which that value stands for.
    log::Warn(Refusal(variable, Format("{} or {}", form.off, form.on), option ? form.on : form.off), {{"value", word}});
  }
}

void Read(const List& form, std::string_view, std::string_view value, Options& options) {
  options.*form.option = Items(value);
}

void Read(const Names& form, std::string_view, std::string_view value, Options& options) {
  // "Claude|Codex" becomes "claude" and "codex".
  options.*form.option = Items(text::Lower(value), "|");
}

void Read(const Pairs& form, std::string_view variable, std::string_view value, Options& options) {
  for (const std::string& item : Items(value)) {
    // Only the first sign splits, so "a=b=c" maps "a" to "b=c". An item without a sign is left
    // out, and the others still count.
    const size_t sign = item.find('=');
    if (sign == item.npos) {
      log::Warn(Format("{} must be pairs such as name=id; leaving one out", variable), {{"value", item}});
      continue;
    }
    // The view avoids copying while cutting and is valid only as long as `item`. When a name comes
    // twice, the later pair replaces the earlier.
    const std::string_view pair = item;
    (options.*form.option)[std::string(text::Trim(pair.substr(0, sign)))] = text::Trim(pair.substr(sign + 1));
  }
}

}  // namespace

// Starts from the defaults of Options, so a variable that is missing or empty changes nothing.
Options FromEnvironment() {
  Options options;
  for (const Setting& setting : kSettings) {
    const std::string value = Variable(std::string(setting.variable));
    if (value.empty()) continue;
    // The lambda is compiled for each form in the variant, so a new form without a Read overload
    // does not compile.
    std::visit([&](const auto& form) { Read(form, setting.variable, value, options); }, setting.form);
  }
  return options;
}

// Takes settings away: rows for the real application alone go back to their defaults, and options
// that the table does not name stay as given. Callers that need such a setting in a test must put
// it back afterwards.
Options ForTests(Options options) {
  static const Options kUnset;
  for (const Setting& setting : kSettings) {
    // This comparison, like the one in ForCases, relies on the order of the enumerators: kReal,
    // kTests, kCases.
    if (setting.scope >= Scope::kTests) continue;
    // Assigning from default Options restores each member's own default, which need not be empty
    // or zero.
    std::visit([&](const auto& form) { options.*form.option = kUnset.*form.option; }, setting.form);
  }
  options.test = true;
  return options;
}

// Works the other way round from ForTests: it begins with fresh Options and copies only the rows
// for cases. An option outside the table is lost unless it is named here, as the directory path
// and the languages are.
Options ForCases(const Options& options) {
  Options few = {.directory_path = options.directory_path, .languages = options.languages};
  for (const Setting& setting : kSettings) {
    if (setting.scope < Scope::kCases) continue;
    std::visit([&](const auto& form) { few.*form.option = options.*form.option; }, setting.form);
  }
  return few;
}

}  // namespace kesp::wire
