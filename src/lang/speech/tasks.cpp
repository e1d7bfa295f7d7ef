// What an agent is at.
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// Turns the params of one agent action into a sentence. Said picks the wording by task_status and
// hands the silent case to Silent, which tells an unconfirmed message from other tasks.
class Task final : Grammar {
 public:
  Task(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar), params_(action.params), agent_(AgentName(action)), title_(params_.Text("task_name")) {}

  std::string Said() const {
    const std::string state = params_.Text("task_status");
    if (state == "running") {
      return Say("{} ist noch{} dran.", "{} is still working{}.", agent_, Led(" an „{}“", " on \"{}\"", title_));
    }
    // Silence is told without news, so it is settled before task_message is read.
    if (state == "silent") return Silent();
    const std::string message = params_.Text("task_message");
    // A message brings its own closing mark, so "Alles sauber." becomes ": Alles sauber." and only
    // an empty one needs the full stop.
    const std::string news = message.empty() ? "." : ": " + message;
    if (state == "waiting") return Say("{} wartet auf dich{}", "{} is waiting for you{}", agent_, news);
    if (state == "done") {
      return Say("{} ist fertig{}{}", "{} finished{}{}", agent_, Led(" mit „{}“", " \"{}\"", title_), news);
    }
    if (state == "failed") {
      return title_.empty() ? Say("Da ist etwas schiefgegangen.", "Something went wrong.")
                            : Say("Bei „{}“ ist etwas schiefgegangen.", "Something went wrong with \"{}\".", title_);
    }
    // A status that matched nothing above ends up here, "none" as well as an empty one.
    return Say("Gerade läuft nichts bei {}.", "{} has nothing running right now.", agent_);
  }

 private:
  std::string Silent() const {
    if (params_.Text("task_kind") == "message") {
      return Say("{} hat die Nachricht{} nicht bestätigt. Ob sie raus ist, weiß ich nicht.",
                 "{} did not confirm the message{}. I don't know whether it was sent.", agent_,
                 Led(" an {}", " to {}", Name(params_.Text("task_person"))));
    }
    return Say("{} hat sich{} nicht gemeldet.", "{} never got back to me{}.", agent_,
               Led(" zu „{}“", " about \"{}\"", title_));
  }

  // Must stay ahead of title_, which is read through it, as members are initialized in the order
  // they are declared. It refers into the action, which has to outlive the Task.
  const core::Params& params_;
  const std::string agent_;
  const std::string title_;
};

}  // namespace

std::string TellTasks(const Grammar& grammar, const core::Action& action) { return Task(grammar, action).Said(); }

}  // namespace kesp::lang::speech
