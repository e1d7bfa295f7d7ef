// The components of an application, in the order in which they are added. Each function has a source file of its own,
// or stands in build.cpp when it is short. None starts a thread.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/error.h"
#include "capture/linear/target.h"

namespace kesp::wire {

struct Application;

// The services of language models.
Result<> AddProviders(Application& app);

// The journal keeps what people tell; the inbox is a part of it.
Result<> AddJournal(Application& app);

// What failed for a passing reason is tried again, in a loop.
Result<> AddRetries(Application& app);

// What is older than its keep time is removed, in a loop.
Result<> AddRetention(Application& app);

// To-dos as issues of Linear, where a key says so, and work for the coding agent.
Result<> AddLinear(Application& app);

// Words and kinds of the capture file.
Result<> AddCaptures(Application& app);

// Targets compiled into this program.
Result<> AddPlugins(Application& app);

// The routing file. Whatever serves a capability by then does so where no route is for a request.
Result<> AddRouting(Application& app);

// The rules, the times and the speech of each language.
Result<> AddLanguages(Application& app);

// What models do for the pipeline. They are told of all capabilities, people and lists, which are known by now.
Result<> AddModels(Application& app);

// What several of them use.

// Words the issues of Linear; empty without a model.
capture::linear::Polisher TicketPolisher(const Application& app);

// What ends in the inbox goes to this target.
void SetInbox(Application& app, std::shared_ptr<capability::Target> target);

// `log` is the file in the data folder that knows what was carried out.
std::shared_ptr<capture::linear::Target> MakeLinear(Application& app, capture::linear::Client::Options client,
                                                    std::map<std::string, std::string> users, std::string_view log);

}  // namespace kesp::wire
