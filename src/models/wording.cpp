/*
 * Asks a language model to turn dictation into a to-do ticket or a corrected chat message. Both
 * functions put the dictation between triple quotes in the user message, ask for a JSON object by
 * schema and read the reply into a struct through its field table. The ticket's instructions come
 * from the prompts of the given language, while the chat message has one English instruction and
 * learns the language from the user message.
 */
#include "models/wording.h"

#include "base/json_fields.h"
#include "base/text.h"
#include "models/ask_json.h"
#include "models/prompts.h"
#include "models/schema.h"

namespace kesp::models {
namespace {

constexpr char kPolish[] =
    "You correct a dictated chat message before it is sent. "
    "Fix spelling, punctuation, capitalisation and obvious speech-recognition slips. "
    "Keep the wording: the same words in the same order, the same tone, the same language (German stays German, "
    "English stays English, informal stays informal). "
    "Never add content, greetings, names, numbers, links, emoji or formatting; never make it formal; never answer it. "
    "Plain text only, no markdown. "
    R"(Answer as JSON {"text": "<the corrected message>"}.)";

struct Polished {
  std::string text;
};
JSON_FIELDS(Polished, Field("text", &Polished::text))

}  // namespace

JSON_FIELDS(Ticket, Field("title", &Ticket::title), Field("description", &Ticket::description))

Result<Ticket> WordTicket(const Context& ctx, const Role& role, const std::string& language,
                          const std::string& dictation, const std::string& title) {
  // The schema spells out the same keys as the field table of Ticket, so a key renamed in one must
  // change in the other.
  const json::Value schema = schema::ObjectOf({{"title", schema::Of("string")}, {"description", schema::Of("string")}});
  const Prompt prompt = {
      .purpose = "structure",
      .messages = {{"system", std::string(PromptsIn(language).ticket)},
                   {"user", Format("Diktat: \"\"\"{}\"\"\"\nBisheriger Titel: {}", dictation, title)}},
      .form = Form{"ticket", schema},
  };
  return role.Ask<Ticket>(ctx, prompt, ReadRecord<Ticket>);
}

Result<std::string> Polish(const Context& ctx, const Role& role, const std::string& language,
                           const std::string& dictation) {
  const JsonQuestion question = {.name = "polish",
                                 .system = kPolish,
                                 .user = Format("Language: {}\nDictation: \"\"\"{}\"\"\"", language, dictation),
                                 .schema = schema::ObjectOf({{"text", schema::Of("string")}}),
                                 .tokens = 400};
  // A failed question or an unreadable reply goes back to the caller as an error; raw model text
  // never stands in for the message.
  Polished polished = TRY(AskJson<Polished>(ctx, role, question));
  // The text is a member of a local, which a plain return would copy.
  return std::move(polished.text);
}

}  // namespace kesp::models
