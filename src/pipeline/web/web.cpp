/*
 * Answers a question for the web or a wish for news with the search function it was given. Handle
 * writes into the action what is asked for, then runs Ask at once, or through the road when
 * patience is above zero. Ask makes the reply from the result: the answer with its sources, an
 * error, or an entry in the inbox.
 */
#include "pipeline/web/web.h"

#include <string>
#include <utility>

namespace kesp::pipeline {

Web::Web(const Road& road, models::AskWeb search, Duration patience)
    : road_(road), search_(std::move(search)), patience_(patience) {}

std::optional<Reply> Web::Handle(Command command) const {
  core::Params& params = command.action.params;
  params.Set("kind", command.intent.capability == "query.news" ? "news" : "answer");
  for (const char* const slot : {"question", "topic"}) {
    if (std::string said = command.Said(slot); !said.empty()) params.Set(slot, std::move(said));
  }
  const auto ask = [this](Command asked) { return Ask(std::move(asked)); };
  return patience_ > Duration() ? road_.Later(command, patience_, ask) : ask(std::move(command));
}

Reply Web::Ask(Command command) const {
  const core::Request& request = command.request();
  const bool news = command.intent.capability == "query.news";
  // News passes over the question slot, so the whole request goes out with the topic beside it. A
  // web question whose slot is empty falls back to the request, too.
  const std::string question = news ? "" : command.Said("question");
  Result<models::WebAnswer> found = search_(command.ctx, {.text = question.empty() ? request.text : question,
                                                          .language = request.language,
                                                          .today = request.recorded_at,
                                                          .news = news,
                                                          .topic = command.Said("topic")});
  if (!found && !command.interactive()) {
    // This replaces the whole action: the kind and the slots that Handle had set are gone, and the
    // request's own words are what is filed.
    command.action = {.capability = "inbox", .params = {{"text", request.text}}};
    return End(command, core::status::kInbox, "answer failed: " + found.error().text());
  }
  if (!found) return Fail(command, Wrap("web answer", found.error()));

  core::Params& params = command.action.params;
  params.Set("text", std::move(found->text));
  if (!found->sources.empty()) params.Set("sources", std::move(found->sources));
  if (!found->queries.empty()) params.Set("queries", json::Array(found->queries.begin(), found->queries.end()));
  params.Set("answered_by", std::move(found->by));
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline
