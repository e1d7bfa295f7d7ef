// The ways in which an utterance without a command ends. `ctx` holds the request and its session.
#pragma once

#include <map>
#include <span>
#include <string>

#include "base/context.h"
#include "base/error.h"
#include "core/ports/services.h"
#include "core/request.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

using Model = core::Services::Model<core::Answer>;

// Why nobody answers when nothing has failed: there is no model, or it does not know.
struct NoAnswer : Error::Detail {};

// The kind of a model's failure, "other" for an unknown one; empty when nothing has failed.
std::string ModelFailure(const Error& error);

// Asks a model, which must be there, and waits for it as long as `limit`.
Result<core::Answer> AskModel(const Model& model, const Context& ctx, Duration limit,
                              const std::map<std::string, std::string>& routes = {},
                              std::span<const std::string> results = {});

// The answer of the web, which takes the `place` of its action; or the notice that it will follow, and then it does.
// An error with NoAnswer when the web has none, or nobody can search.
Result<Reply> FromWeb(const Road& road, const Context& ctx, int place);

Reply Told(const core::Answer& answer);

// Says that there is no answer for this reason, and what kesp can do instead. `failure` is the kind of an earlier
// failure; empty for none.
Reply CannotAnswer(const Parts& parts, const core::Request& request, const Error& error, std::string failure = "");

// Asks whether an agent is to have the utterance; where nobody can be asked, it gets a question at once. When no agent
// may have it, a question is told so. All else is kept.
Reply ForAgent(const Road& road, const Context& ctx, bool is_question, int place);

// What nothing could be done with is not lost. `failure` is the kind of a model's failure; empty for none.
Reply Kept(const core::Request& request, std::string reason, std::string failure = "");

}  // namespace kesp::pipeline
