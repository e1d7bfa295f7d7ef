// What language models do for the pipeline: they understand, answer, plan, and search the web.
#include <algorithm>
#include <chrono>
#include <initializer_list>
#include <memory>
#include <utility>

#include "models/answer.h"
#include "models/plan.h"
#include "models/translate.h"
#include "models/wording.h"
#include "pipeline/web/web.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using RolePtr = std::shared_ptr<const models::Role>;

// Whoever gives a slow service more time waits for it.
void WaitFor(Duration limit, std::initializer_list<Duration*> windows) {
  // A window only grows: with a limit of 20 s, one of 5 s becomes 20 s and one of 30 s stays.
  for (Duration* const window : windows) *window = std::max(*window, limit);
}

// Picks one source for web search, in this order: a function from the options, the web provider,
// then the "answer_live" role. With none of them, services.search is left as it was.
void AddSearch(Application& app, const std::shared_ptr<const models::House>& house) {
  pipeline::Parts& parts = app.pipeline.parts();
  core::Services& services = parts.services;
  models::AskWeb ask = app.options.web;
  if (const auto web = app.providers.web; web != nullptr && !ask) {
    WaitFor(web->limit(), {&parts.windows.search});
    ask = [web](const Context& ctx, const models::WebQuestion& question) { return web->Ask(ctx, question); };
  }
  parts.windows.notice = app.providers.web_patience;
  // The search service and the Web stage share the same function; the live role below gets only
  // the service.
  if (ask) {
    services.search = [ask](const Context& ctx, const core::Inquiry& inquiry) {
      return models::FromWeb(ctx, ask, inquiry);
    };
    pipeline::Road& road = app.pipeline.road();
    road.Add(std::make_unique<pipeline::Web>(road, ask, app.providers.web_patience));
  } else if (const RolePtr live = app.providers.Find("answer_live")) {
    // The role gets at least ten seconds: a limit of 4 s becomes 10 s, and one of 25 s stays. The
    // window is widened to match, so that the pipeline does not give up before the call may end.
    constexpr std::chrono::seconds kPatience(10);
    const Duration limit = std::max<Duration>(kPatience, live->limit());
    WaitFor(limit, {&parts.windows.search});
    // Copying by value takes a share of the house although the parameter is a reference, so the
    // lambda stays valid after this function returns.
    services.search = [=](const Context& ctx, const core::Inquiry& inquiry) {
      return models::AnswerLive(ctx.Within(limit), *live, *house, inquiry);
    };
  }
}

}  // namespace

// Must run before AddModels and the other steps that look up roles in app.providers. If loading
// fails, the application's providers stay untouched.
Result<> AddProviders(Application& app) {
  Providers providers = TRY(LoadProviders(app.options, app.health, app.zone));
  app.providers = std::move(providers);
  return {};
}

// Fills in the services whose roles are configured and leaves the others alone, so an application
// without models is no error. Each role also widens the windows in which the pipeline waits for
// it.
Result<> AddModels(Application& app) {
  pipeline::Parts& parts = app.pipeline.parts();
  // The names of the people are gathered once, here, so they must be known before this call.
  const auto house = std::make_shared<const models::House>(models::House{.catalog = app.catalog,
                                                                         .people = app.people.Names(),
                                                                         .lists = parts.lists,
                                                                         .place = app.options.location,
                                                                         .zone = app.zone});
  if (const RolePtr role = app.providers.Find("llm")) {
    // The translator is built once and shared by all calls of the lambda.
    const auto translator = std::make_shared<const models::Translator>(*role, *house);
    parts.services.translate = [translator](const Context& ctx, const core::Inquiry& inquiry) {
      return translator->Translate(ctx, inquiry);
    };
    WaitFor(role->limit(), {&parts.windows.translator, &parts.windows.translator_one_way});
  }
  if (const RolePtr role = app.providers.Answering()) {
    WaitFor(role->limit(), {&parts.windows.answer, &parts.windows.compose});
    parts.services.answer = [=](const Context& ctx, const core::Inquiry& inquiry) {
      return models::Answer(ctx, *role, *house, inquiry);
    };
    // Planning uses the answering role too, but is offered only while the router option is on.
    if (app.options.router) {
      parts.services.plan = [=](const Context& ctx, const core::Inquiry& inquiry) {
        return models::MakePlan(ctx, *role, *house, inquiry);
      };
    }
  }
  AddSearch(app, house);
  return {};
}

// Without an answering role the polisher is an empty function. Otherwise it shares the role,
// passes a failure of the model on to its caller, and turns the ticket into the wording that the
// Linear capture takes.
capture::linear::Polisher TicketPolisher(const Application& app) {
  const RolePtr role = app.providers.Answering();
  if (role == nullptr) return {};
  return [role](const Context& ctx, const std::string& language, const std::string& dictation,
                const std::string& title) -> Result<capture::linear::Wording> {
    models::Ticket ticket = TRY(models::WordTicket(ctx, *role, language, dictation, title));
    return capture::linear::Wording{.title = std::move(ticket.title), .description = std::move(ticket.description)};
  };
}

}  // namespace kesp::wire
