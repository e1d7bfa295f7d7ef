// What models are told in each language. Nothing here is a pattern: values stand between or behind these texts.
#pragma once

#include <string_view>

namespace kesp::models {

// For a model that searches the web by itself.
struct WebPrompts {
  std::string_view task;  // up to the date
  std::string_view rules;

  std::string_view question;
  std::string_view news;
  std::string_view topic;
  std::string_view headlines;  // of a country …
  std::string_view and_world;
  std::string_view request;

  std::string_view months[12];
};

struct Prompts {
  // The tasks, as system messages.
  std::string_view translator;
  std::string_view knowledge;
  std::string_view live;  // answers from a search
  std::string_view router;
  std::string_view composer;  // makes one answer of several results
  std::string_view ticket;

  // Belongs to the tasks that answer, where the conversation so far is sent, too.
  std::string_view follow_up;

  WebPrompts web;

  // What stands in front of a value.
  std::string_view people;
  std::string_view lists;
  std::string_view now;
  std::string_view recent;  // actions
  std::string_view sentence;
  std::string_view user_in;  // a place
  std::string_view place;
  std::string_view conversation;
  std::string_view question;
  std::string_view routes;
  std::string_view results;

  std::string_view weekdays[7];  // from Monday on
};

extern const Prompts kGerman;
extern const Prompts kEnglish;

// The prompts for who speaks a language such as "en-US".
const Prompts& PromptsIn(std::string_view language);

}  // namespace kesp::models
