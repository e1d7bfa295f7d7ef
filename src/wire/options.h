// The options of the whole program, as its environment and its flags give them.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "base/error.h"
#include "base/json.h"
#include "base/time.h"
#include "wire/shared_languages.h"

namespace kesp::agents::coder {
class Service;
}

namespace kesp::calendar {
class Source;
}
namespace kesp::core {
class Agent;
}
namespace kesp::messaging {
class Provider;
}
namespace kesp::models {
struct WebAnswer;
struct WebQuestion;
}  // namespace kesp::models

namespace kesp::wire {

struct Application;
struct Home;

// What is empty or zero is not set: its component is missing, or does as it does by default.
struct Options {
  // Files that people write.
  std::string directory_path = "config/directory.example.json";
  json::Array people;  // join those of the directory, written as there
  std::string capture_path;
  std::string routing_path;
  std::string providers_path;
  std::string calls_path;
  std::string channels_path;
  std::string calendar_path;
  std::string messaging_path;
  std::shared_ptr<messaging::Provider> networks;  // of another application; in place of those of the messaging file
  std::string mail_path;
  std::string coder_path;
  std::string home_assistant_config;
  std::string home_fixture;    // plays the home in place of Home Assistant
  std::shared_ptr<Home> home;  // of another application, which keeps it fresh; in place of Home Assistant's file

  std::string data_dir;  // without one everything stays in memory
  int64_t cards_in_memory = 0;
  Duration keep_audio{};  // how long recordings, cards and tasks stay; zero for ever
  Duration keep_cards{};

  std::string timezone;
  std::string location;  // the place that answers name
  std::string region;    // whose holidays count
  std::string maps;      // the service of route links, or "off"

  std::vector<std::string> agent_names;  // in lower case
  std::vector<std::string> coder_names;

  // Language models and speech, where no providers file names them.
  std::string llm_url;
  std::string llm_key;
  std::vector<std::string> llm_models;
  std::string llm_model;  // understands people in place of all models of the first service that does
  bool router = true;     // the answering model may plan several steps
  std::string stt_url;
  std::string stt_key;
  std::string stt_model;
  std::string stt_hints;
  std::string stt_language;
  int64_t tts_cache_mb = 50;  // 0 keeps no phrases

  std::string linear_key;
  std::string linear_team;
  std::map<std::string, std::string> linear_users;  // ids there by names here
  std::string linear_polish;
  std::string linear_url;  // the public service when empty

  std::string zededa_url;
  std::string zededa_key;

  // Reminders, timers and alarms, and who is told of them.
  std::string ntfy_url;
  std::string ntfy_token;
  std::string send_to_me;                  // "ntfy", "late:" and a device, or "off"
  bool remind_late = true;                 // also among the late answers of the device
  bool remind_call = false;                // also by a phone call
  Duration event_heads_up{};               // before an appointment
  bool bare_hour_reminder_silent = false;  // a bare hour is taken without saying how it was understood
  std::string ring_webhook_url;
  std::string ring_webhook_token;
  Duration ring_every{};
  int64_t ring_repeats = 0;

  // The bus; there is none without its URL.
  std::string nats_url;
  std::string nats_creds;
  std::string nats_user;
  std::string nats_password_file;
  std::string nats_tls_cert;
  std::string nats_tls_key;
  std::string nats_tls_ca;
  std::string nats_inbox_prefix;
  bool nats_jetstream = true;
  int64_t nats_replicas = 1;
  bool nats_existing_streams = false;  // none are made

  std::vector<std::shared_ptr<calendar::Source>> calendars;  // are read beside those of the files
  std::shared_ptr<agents::coder::Service> coder;             // in place of the one that the file describes
  std::vector<std::shared_ptr<core::Agent>> agents;          // take work beside those that are set up

  // Searches the web in place of the service that the file names.
  std::function<Result<models::WebAnswer>(const Context&, const models::WebQuestion&)> web;

  // All applications with copies of these options share what is compiled of the languages.
  std::shared_ptr<SharedLanguages> languages = std::make_shared<SharedLanguages>();

  // Changes an application that is only played, once all of its components stand. It has no plugins, and of the
  // providers file the language models alone.
  std::function<Result<>(Application&)> stage;

  Now now = SystemNow;
  bool test = false;  // nothing real is touched; only ForTests sets it
};

// What the variables "KESP_…" say. One that cannot be used logs a warning and leaves its option unset.
Options FromEnvironment();

// The options of an application that tries things out beside the real one: without the services that it would write to,
// and with everything in memory until it is given a folder of its own.
Options ForTests(Options options);

// The options of an application that plays a case: people, own captures and language models. The rest is up to the
// case.
Options ForCases(const Options& options);

}  // namespace kesp::wire
