/*
 * Builds the patterns that recognise English sentences about a coding agent: questions on its
 * progress, requests for a notification, and work to hand over. Shared pieces are joined with a
 * pattern made from the agent's names, and the results are registered with the caller's filter.
 * Group p captures a project. Group t captures work beside a project that the pattern itself
 * names, and group r captures work in which a project may still be mentioned.
 */
#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;

// Has to open a pattern: it ties the match to the start of the sentence and turns off case for
// what follows.
const std::string kStart = R"((?i)^(?:hey\s*,?\s+)?)";
// Brings its own leading space and may match nothing or several times, so it can be put between
// any two pieces.
const std::string kNow = R"((?:\s+(?:right\s+now|now|currently|at\s+the\s+moment|actually|today))*)";
// The name has 1 to 41 characters and is matched lazily, so that "project" or "repo" stays out of
// it: "the billing repo" gives "billing". Something that must match has to follow, such as kEnd,
// or the name would stop after its first character.
const std::string kProject = R"((?:the\s+)?(?P<p>[\p{L}\d][\p{L}\d .-]{0,40}?)(?:\s+(?:project|repo))?)";
const std::string kInProject = R"((?:\s+(?:in|on|with|for)\s+)" + kProject + ")?";
const std::string kNotify = R"((?:let\s+me\s+know|tell\s+me|notify\s+me|ping\s+me|give\s+me\s+a\s+shout)\s*,?\s+)"
                            R"((?:when|once|as\s+soon\s+as)\s+)";

// The first two questions name no agent, so they count whoever is asked about. Where kNow stands
// on both sides of the project, "right now" may come before or after it.
std::vector<std::string> Doing(const std::string& agent) {
  return {
      kStart + R"(what(?:'s|\s+is)\s+(?:running|going\s+on|happening))" + kNow + R"(\s+on\s+(?:the|our|my)\s+)" +
          R"((?:dev\s+server|dev-server|devserver|development\s+(?:server|machine|box)))" + kNow + kEnd,
      kStart + R"(what\s+are\s+we\s+(?:coding|programming|building|developing|working\s+on))" + kNow + kInProject +
          kNow + kEnd,
      kStart + R"(what(?:'s|\s+is)\s+)" + agent + R"(\s+(?:doing|working\s+on|up\s+to))" + kNow + kInProject + kNow +
          kEnd,
      kStart + R"(how\s+far(?:\s+along)?\s+is\s+)" + agent + kInProject + kNow + kEnd,
      kStart + R"(ask\s+)" + agent + R"(\s+(?:how\s+far(?:\s+along)?\s+(?:he|she|it)\s+is|)" +
          R"(what\s+(?:he|she|it)(?:'s|\s+is)\s+(?:doing|working\s+on)))" + kNow + kEnd,
  };
}

// The project may follow the agent or end the question, so group p occurs more than once in the
// pattern.
std::string Needs(const std::string& agent) {
  return kStart + R"((?:does\s+)" + agent + kInProject +
         R"(\s+need\s+(?:anything\s+from\s+me|me|my\s+(?:approval|input|help))|is\s+)" + agent + kInProject +
         R"(\s+waiting\s+(?:for|on)\s+me))" + kInProject + kNow + kEnd;
}

// Finds a project inside work text. "in" may introduce an unknown name, while "on", "for" and "to"
// need a known one, since "look for bugs" is plain work. The words under no_projects can't be a
// name: "log in again" must not yield a project "again".
const requests::ProjectWords kProjects = {
    .before = {"in", "on", "for", "to"},
    .before_any = {"in"},
    .no_projects = {"the",   "a",     "an",   "this", "that",  "my",   "his",    "her", "its",    "it",
                    "their", "our",   "your", "them", "line",  "file", "folder", "to",  "and",    "with",
                    "order", "again", "half", "two",  "three", "four", "five",   "ten", "german", "english"},
    .labels = {"project", "repo"},
    .article = "the",
};

}  // namespace

// The patterns belong to the filter passed in, and the sentences to be matched are built with that
// same filter.
requests::CoderWords CoderWords(requests::Filter& filter, std::span<const std::string> names) {
  const std::string agent = requests::NamesPattern(names);
  // A second request such as "and call" counts as a correction if a capital letter follows, which
  // suggests a person; "and call the API" remains work. A negation after "tell" must follow the
  // name directly: "tell X not to push" is caught, "tell X to not push" is work. Work needs at
  // least three characters, and its lazy match before kEnd leaves closing punctuation out. The
  // pattern for add_to consumes the verb, so addition puts it back: "retries" becomes "add
  // retries".
  return {
      .correction = filter.Add({kCorrection, R"((?i)\band\s+(?:then\s+)?(?:remind\b|)"
                                             R"((?:call|tell|ask|text|email)\s+(?-i:\p{Lu})))"}),
      .negation = filter.Add({R"((?i)^(?:tell|ask|have|let|get)\s+\S+(?:\s+code)?\s+(?:not|never)\b|\bdon'?t\b)"}),
      .doing = filter.Add(Doing(agent)),
      .done = filter.Add({kStart + R"((?:is|has)\s+)" + agent + kInProject +
                              R"(\s+(?:done|finished|ready|through)(?:\s+yet)?)" + kInProject + R"((?:\s+yet)?)" + kEnd,
                          kStart + R"(has\s+)" + agent + R"(\s+finished\s+)" + kProject + R"((?:\s+yet)?)" + kEnd}),
      .needs = filter.Add(
          {Needs(agent), kStart + R"((?:does\s+)" + agent + kInProject +
                             R"(\s+have\s+(?:a\s+question|questions|any\s+questions)(?:\s+for\s+me)?|)" +
                             R"(what\s+does\s+)" + agent + R"(\s+(?:need|want)(?:\s+from\s+me)?))" + kNow + kEnd}),
      .project_state = filter.Add(
          {kStart + R"((?:what(?:'s|\s+is)\s+the\s+(?:status|state)\s+(?:of|in|on|with)|how\s+is|how's)\s+)" +
           kProject + R"((?:\s+(?:going|doing))?)" + kNow + kEnd}),
      .notify_done = filter.Add(
          {kStart + kNotify + agent + kInProject + R"(\s+(?:is\s+)?(?:done|finished|through))" + kInProject + kEnd}),
      .notify_it = filter.Add(
          {kStart + kNotify + R"((?:he|she|it|that)(?:'s|\s+is|\s+has)?\s+(?:done|finished|through))" + kEnd}),
      .notify_needs = filter.Add(
          {kStart + kNotify + agent + kInProject +
           R"(\s+(?:needs\s+(?:me|something|anything|my\s+approval)|is\s+waiting\s+(?:for|on)\s+me))" + kEnd}),
      .tell_in = filter.Add({kStart + R"((?:tell|ask|get)\s+)" + agent + R"(\s+(?:in|on|for)\s+)" + kProject +
                             R"((?:\s+to\s+|\s*[:,]\s*)(?P<t>.{3,}?))" + kEnd}),
      .tell = filter.Add({kStart + R"((?:tell|ask|get)\s+)" + agent + R"(\s+to\s+(?P<r>.{3,}?))" + kEnd,
                          kStart + R"(tell\s+)" + agent + R"(\s+that\s+(?P<r>.{3,}?))" + kEnd,
                          kStart + R"(new\s+task\s+for\s+)" + agent + R"(\s*[:,]\s*(?P<r>.{3,}?))" + kEnd,
                          kStart + R"((?:have|let)\s+)" + agent + R"(\s+(?P<r>.{3,}?))" + kEnd}),
      .should = filter.Add({kStart + agent + R"(\s+should\s+(?P<r>.{3,}?))" + kEnd}),
      .project_task =
          filter.Add({kStart + R"((?:new|(?:create|make|add|open)\s+(?:a|an))\s+(?:task|ticket|issue)\s+for\s+)" +
                      kProject + R"(\s*[:,]\s*(?P<t>.{3,})$)"}),
      .add_to = filter.Add({kStart + R"(add\s+(?P<t>.{3,300}?)\s+to\s+)" + kProject + kEnd}),
      .projects = kProjects,
      .addition = [](std::string_view, const std::string& work) { return "add " + work; },
  };
}

}  // namespace kesp::lang::en
