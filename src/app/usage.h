// The text that explains the program's commands and settings.
#pragma once

#include <string_view>

namespace kesp::app {

// A raw string, shown just as it stands: line breaks and leading spaces count, and a closing
// parenthesis directly followed by a double quote would end it early. Nothing is parsed from it.
// Commands such as serve and understand keep their own lists of flags with short help, so a new
// flag or default has to be entered in both places. The usual port 8740, for example, stands here,
// in the help of -addr and in kUsualAddress. Being inline, it is one object however many files
// include it.
inline constexpr std::string_view kUsage = R"(usage:
  kesp serve      [-addr :8740] [-tls-addr :8743] [-tls-dir dir] [-devices file] [-directory file]
                  [-trusted-proxy ip,cidr] [-insecure-example-tokens]
                  also serves an isolated test mode under /test/ (POST /test/v1/reset wipes it)
  kesp token      print a fresh random device token
  kesp devices new [-name n] [-connector browser|rest|homeassistant] [-mode m] [-speaker id] [-test-only] …
                  print a ready devices.json with one device and a fresh token
  kesp understand [-test] [-directory file] [-mode one-way|interactive] [-at RFC3339] [-then "Folgesatz"]… "Satz"
  kesp eval       [-cases a.jsonl,b.jsonl] [-phase P0,P1] [-v]   golden sets, fast-path gate (see docs/evaluation.md)
                  [-llm] [-models a,b] [-repeat N] [-json f] [-report f.md] [-min-correct 0.95] [-max-p90 2s]
                  full run with the configured translator; never touches real targets
  kesp home index [-config homeassistant.json | -home fixture.json] [-area id] [-json] [-v]
                  the room index: spoken names, floor, main light, lamps, what is left out and why (read-only)
  kesp feedback   [-data dir]   list feedback with the request it refers to (test-case candidates)
  kesp matrix login  -homeserver URL -user NAME -password-file FILE [-device-name kesp] -out TOKENFILE
                  log in once, write the access token (0600) and the device id next to it
  kesp matrix whoami -homeserver URL -token-file FILE   kesp matrix logout -homeserver URL -token-file FILE
  kesp matrix status|verify|reset [-account a] [-request] [-expect "names"] [-yes]
                  end-to-end encryption device: state, emoji verification with Element, sign out and delete
  kesp voice-bench -url http://localhost:8740 -token-file f -wav speech.wav [-n 3] [-real] [-realtime]
                  latency of speech-to-text → text input → speak against a running instance

Environment (all optional):
  KESP_DATA_DIR                      durable cards, journal (ideas, notes …), recordings and retry queue
  KESP_TRUSTED_PROXY                 default of -trusted-proxy
  KESP_LLM_URL, KESP_LLM_KEY, KESP_LLM_MODELS   translator (OpenAI-compatible, comma list of models)
  KESP_STT_URL, KESP_STT_KEY, KESP_STT_MODEL    speech recognition (OpenAI-compatible Whisper, e.g. OVH)
  KESP_TTS_CACHE_MB=N                phrase cache of /v1/speak in $KESP_DATA_DIR/tts-cache (default 50, 0 = off)
  KESP_LINEAR_KEY, KESP_LINEAR_TEAM, KESP_LINEAR_USERS (alex=<id>,mira=<id>,coder=<id>)
  KESP_ZEDEDA_URL, KESP_ZEDEDA_KEY(_FILE)   Zededa gateway (/v1/responses); nats:<subject> = through a bridge
  KESP_CHANNELS                      channels.json: messages (and optionally the calendar) through an agent,
                                     follow-through deadlines (see README "Channels via an agent")
  KESP_CALENDAR                      calendar.json: a calendar kesp reads and writes itself (Google Calendar via a
                                     gateway token or OAuth, ICS feeds), see docs/configuration.md
  KESP_MESSAGING                     messaging.json: Matrix accounts, identities, bridges; kesp sends and reads
                                     messages itself (see docs/messaging.md)
  KESP_MAIL                          mail.json: Gmail accounts (gateway token or OAuth), delivery mode, limits; kesp
                                     reads, searches, answers and writes mail (see docs/mail.md)
  KESP_PROVIDERS                     providers.json with STT/TTS/LLM chains (preferred over the single-provider variables)
  KESP_NATS_URL, KESP_NATS_CREDS, KESP_NATS_TLS_CERT/_KEY/_CA, KESP_NATS_JETSTREAM=0
                                     NATS: events + commands (JetStream); request/reply on kesp.input.<device>
                                     for devices listed under "nats" in devices.json
  KESP_NATS_USER, KESP_NATS_PASSWORD_FILE, KESP_NATS_INBOX_PREFIX (_INBOX_kesp),
  KESP_NATS_REPLICAS=N, KESP_NATS_STREAMS=existing   user/password, reply inbox, stream replicas, never create streams
  KESP_NTFY_URL, KESP_NTFY_TOKEN_FILE ntfy topic URL (+ bearer token file) for due reminders
  KESP_SEND_TO_ME=ntfy|late:<device>|off  where "Schick mir das aufs Handy" goes (default ntfy when set)
  KESP_HOMEASSISTANT_CONFIG          Home Assistant control: url, token_file, aliases, modes (JSON, see README)
  KESP_REMIND_LATE=0                 do not deliver reminders on the late-answer channel (console/HA)
  KESP_EVENT_HEADS_UP_MIN=N          also notify N minutes before calendar events (default off)
  KESP_F9_SILENT=1                   bare-hour reminders without spoken assumption
  KESP_CALLS                         calls.json: contact sources + dialer for "Ruf Mira an" (default: directory, dry run)
  KESP_ROUTING                       routing.json: to-dos, notes, ideas, lists, inbox → journal, Linear, webhook,
                                     Markdown files or plugin targets, per speaker/device (default: built-in targets)
  KESP_CAPTURE                       capture.json: own keywords ("Merker", "Gedanke") and own capture kinds
                                     ("Tagebuch: …" → capture.diary, routable in routing.json)
  KESP_REMIND_CALL=1                 also deliver due reminders as a call to the own phone (dialer must announce)
  KESP_RING_WEBHOOK_URL              POST JSON {kind,name,at,device,…} when a timer/alarm starts ringing
  KESP_RING_WEBHOOK_TOKEN_FILE       optional bearer token file for the ring webhook
  KESP_RING_REPEAT=N, KESP_RING_EVERY_SEC=S   announce a ringing timer/alarm N times, S seconds apart (3, 60)
)";

}  // namespace kesp::app
