/*
 * Joins compiled vocabulary with what one application knows, giving the language objects its
 * pipeline works with. For each source, the household's words are completed with the names of
 * agents and coders, compiled or fetched from the shared store, and the result is registered under
 * the language's code next to a loop that warms it. The compiled part is shared and constant,
 * while clock, zone, reach and the lookup of people belong to one application.
 */
#include "wire/languages.h"

#include <string>
#include <utility>

#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {

pipeline::Language MakeLanguage(std::shared_ptr<const Compiled> compiled, Surroundings surroundings) {
  const Source& source = compiled->source;
  // The zone given by the application wins; otherwise it is the home of the language, such as
  // Berlin for German.
  const Zone zone = surroundings.zone ? *surroundings.zone : Zone::Load(source.speech().home_zone).value();
  pipeline::Language language;
  language.times = std::make_unique<lang::time::Times>(
      source.times,
      lang::time::Options{.location = zone, .bare_hour_reminder_silent = surroundings.bare_hour_reminder_silent});
  language.speech = std::make_unique<lang::speech::Speech>(
      source.speech(), lang::speech::Settings{.zone = zone,
                                              .person = std::move(surroundings.person),
                                              .custom = compiled->own.speech,
                                              .now = std::move(surroundings.now)});
  language.words = compiled->words;
  language.duration = source.duration;
  language.mail_when = source.mail_when;
  language.zone = zone;
  // Asked before the next line moves the reach away.
  const bool has_chats = surroundings.reach.accounts.has_value();
  auto rules = std::make_unique<const Rules>(std::move(compiled), std::move(surroundings.reach));
  // The reference stays good when the pointer is moved below, because the rules themselves stay
  // where they are. The function must not be called after the language has lost its rules.
  if (has_chats) language.message_via = [&via = *rules](std::string_view text) { return via.MessageVia(text); };
  language.rules = std::move(rules);
  return language;
}

Result<> AddLanguages(Application& app) {
  for (const Source& source : Sources()) {
    const std::string code(source.code);
    OwnWords own = app.words[code];
    // Changes a copy; the words kept in the application stay as they were.
    own.agents = app.options.agent_names;
    own.coders = app.options.coder_names;
    const std::shared_ptr<const Compiled> compiled =
        TRY(Wrap("capture " + app.options.capture_path, app.options.languages->Get(source, own)));
    // The reach is copied as it stands now, so mail has to be added before the languages, or they
    // would not know of the mailboxes. People are held by reference and looked up at the time of
    // speaking.
    Surroundings surroundings = {
        .person = [&people = app.people](std::string_view id) { return people.NameOf(id); },
        .bare_hour_reminder_silent = app.options.bare_hour_reminder_silent,
        .reach = app.reach,
        .now = app.options.now,
    };
    // Without a configured timezone the zone stays empty, and MakeLanguage takes that of each
    // language.
    if (!app.options.timezone.empty()) surroundings.zone = app.zone;
    app.loops.push_back(
        {"warm " + code, [compiled, mail = app.reach.mail](const Context& ctx) { Warm(ctx, *compiled, mail); }});
    app.pipeline.parts().languages.emplace(code, MakeLanguage(compiled, std::move(surroundings)));
  }
  return {};
}

}  // namespace kesp::wire
