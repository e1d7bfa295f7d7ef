#include "pipeline/road/verified.h"

#include <string>
#include <utility>

#include "pipeline/road/history.h"
#include "pipeline/road/recent.h"
#include "pipeline/verify/verify.h"

namespace kesp::pipeline {

std::vector<core::Action> Verify(const Parts& parts, const Context& ctx, core::Understanding& understanding,
                                 core::Trace& trace) {
  const core::Request& request = *ctx.Get<core::Request>();
  const Language& language = parts.LanguageOf(request);
  const std::vector<std::string> recent = RecentPeople(parts, request);
  const verify::Background background = {.request = request,
                                         .words = *language.words,
                                         .times = *language.times,
                                         .people = parts.people,
                                         .catalog = parts.catalog,
                                         .recent = recent,
                                         .lists = parts.lists,
                                         .agents = parts.agents,
                                         .may_continue = MayContinue(parts, request, *ctx.Get<core::Session>())};

  verify::Verified content = verify::GuardContent(understanding, background, trace);
  verify::Verified captures = verify::CaptureChecks(content.understanding, background, trace);
  understanding = std::move(captures.understanding);
  std::vector<core::Action> actions = std::move(content.actions);
  actions.insert(actions.end(), captures.actions.begin(), captures.actions.end());
  return actions;
}

}  // namespace kesp::pipeline
