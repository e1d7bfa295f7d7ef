// The components of an application, in the order in which they are added. Each function has a source file of its own,
// or stands in build.cpp when it is short. None starts a thread.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/error.h"
#include "calendar/config.h"
#include "calendar/source.h"
#include "capture/linear/target.h"
#include "core/ports/agent.h"

namespace kesp::wire {

struct Application;

// The services of language models.
Result<> AddProviders(Application& app);

// The connection to NATS, where the options name a server, and what happens as events there.
Result<> AddBus(Application& app);

// The journal keeps what people tell; the inbox is a part of it.
Result<> AddJournal(Application& app);

// What failed for a passing reason is tried again, in a loop.
Result<> AddRetries(Application& app);

// What is older than its keep time is removed, in a loop.
Result<> AddRetention(Application& app);

// To-dos as issues of Linear, where a key says so, and work for the coding agent.
Result<> AddLinear(Application& app);

// What comes after its card waits for its device.
Result<> AddLateAnswers(Application& app);

// Notices on the user's phone, where there is a topic for them.
Result<> AddPhone(Application& app);

// Phone calls, as the calls file says.
Result<> AddCalls(Application& app);

// Timers and alarms, which ring in a loop.
Result<> AddClock(Application& app);

// What the journal is to remind of, in a loop.
Result<> AddReminders(Application& app);

// The devices of the home, where the options name one.
Result<> AddHome(Application& app);

// The agent gateway, and the channels file, which says what agents do beside work.
Result<> AddGateway(Application& app);

// The coding agent, and a watcher of its sessions in a loop.
Result<> AddCoder(Application& app);

// Words and kinds of the capture file.
Result<> AddCaptures(Application& app);

// The calendar of its own file, else of the channels file, and what people say about their events.
Result<> AddCalendar(Application& app);

// The mailboxes of the mail file.
Result<> AddMail(Application& app);

// The chats of the messaging file, which come before all other ways to write to somebody.
Result<> AddMessaging(Application& app);

// Targets compiled into this program.
Result<> AddPlugins(Application& app);

// The routing file. Whatever serves a capability by then does so where no route is for a request.
Result<> AddRouting(Application& app);

// The rules, the times and the speech of each language.
Result<> AddLanguages(Application& app);

// What recognisers may hear, with the words of the capture file, and the phrases that are kept.
Result<> AddSpeech(Application& app);

// What models do for the pipeline. They are told of all capabilities, people and lists, which are known by now.
Result<> AddModels(Application& app);

// Work for outside agents, where there is one. It comes after all other domains.
Result<> AddAgents(Application& app);

// What several of them use.

// The folder in which recordings are kept; empty without a data folder.
std::string RecordingsOf(const Application& app);

// Words the issues of Linear; empty without a model.
capture::linear::Polisher TicketPolisher(const Application& app);

// Sends the user what they want to have in writing, as it is, and gives the name of the channel. Empty without one.
using SendToMe = std::function<Result<std::string>(const Context&, std::string text)>;
SendToMe SenderToMe(Application& app);

// Such texts go this way, without the secrets in them.
void SetSenderToMe(Application& app, SendToMe send);

// The calendar as the channels file names it. It counts where there is no calendar file.
void AddCalendar(Application& app, const calendar::Section& section);

// One calendar for everything, in place of whatever there is.
void SetCalendar(Application& app, std::shared_ptr<calendar::Provider> calendar);

// The outside agent of this name; null when there is none.
core::Agent* FindAgent(const Application& app, std::string_view name);

// What ends in the inbox goes to this target.
void SetInbox(Application& app, std::shared_ptr<capability::Target> target);

// `log` is the file in the data folder that knows what was carried out.
std::shared_ptr<capture::linear::Target> MakeLinear(Application& app, capture::linear::Client::Options client,
                                                    std::map<std::string, std::string> users, std::string_view log);

}  // namespace kesp::wire
