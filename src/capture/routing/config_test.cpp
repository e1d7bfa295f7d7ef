/*
 * Parses routing files given as text, resolves their routes and compares the outcome with expected
 * values or error texts. A file goes through Config::Parse, and Expand then resolves its routes
 * against the capture kinds that the caller passes. Describe flattens the resulting map into one
 * string, so that a whole expansion can be compared at once. Faults in the file are expected from
 * Parse, faults in what a route's key means from Expand. The wording of the errors is part of what
 * is checked, so changing a message means changing its row here.
 */
#include "capture/routing/config.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/log.h"
#include "base/text.h"
#include "capture/config/config.h"

namespace kesp::capture::routing {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::StartsWith;

// "note.create=note.*(journal,notes) …": each routed capability with its key and the targets of its legs.
std::string Describe(const std::map<std::string, Routed>& expanded) {
  std::vector<std::string> routes;
  // The map is ordered by capability, so the text does not depend on the order of the routes in
  // the file.
  for (const auto& [capability, route] : expanded) {
    std::vector<std::string> names;
    // Mirrors stand among the names unmarked, in the order of the route: a leg to journal and a
    // mirror to notebook give "(journal,notebook)".
    for (const Route& leg : route.legs) names.push_back(leg.to);
    routes.push_back(Format("{}={}({})", capability, route.key, text::Join(names, ",")));
  }
  return text::Join(routes, " ");
}

// The routes name "journal" although the targets do not declare it, which works because that name
// is predefined.
TEST(RoutingConfig, ReadsTargetsAndRoutes) {
  const Result<Config> config = Config::Parse(R"({
        "targets": {
          "notebook": {"kind": "markdown", "dir": "~/Notes", "path": "{kind}/{date}.md", "entry": "- {time} {text}"},
          "office": {"kind": "linear", "team": "OFFICE", "key_file": "~/.config/kesp/linear-key"},
          "shelf": {
            "kind": "webhook",
            "url": "https://shelf.example/captures",
            "token_env": "SHELF_TOKEN",
            "timeout": "5s",
            "traits": ["due", "body"]
          }
        },
        "routes": {
          "todo.create": [
            {"to": "office", "when": {"speaker": "alex", "device": ["desk", "laptop"]}},
            {"to": "journal"},
            {"to": "shelf", "mirror": true}
          ],
          "note.create": [{"to": "notebook"}],
          "idea.create": [{"to": "journal"}, {"to": "notebook", "mirror": true}],
          "capture.*": [{"to": "notebook", "when": {"language": "de"}}]
        }
      })");
  // An ASSERT, because the lines below reach into the result, which holds no value after a
  // failure. The error is read only when the assertion fails.
  ASSERT_TRUE(config) << config.error().text();
  // The path is relative, so the test needs a working directory that has config/ in it. The
  // capture kinds of that file, diary and repair, show up in the expected text below, which has to
  // follow when they change.
  const auto captures = config::Config::Load("config/capture.example.json");
  ASSERT_TRUE(captures) << captures.error().text();

  const auto expanded = config->Expand(captures->Capabilities());
  ASSERT_TRUE(expanded) << expanded.error().text();
  // "capture.*" yields one entry for each capture kind and stays visible as its key. Capabilities
  // without a route, such as "inbox" here, are not in the map at all.
  EXPECT_EQ(Describe(*expanded),
            "capture.diary=capture.*(notebook) capture.repair=capture.*(notebook) idea.create=idea.create(journal,"
            "notebook) note.create=note.create(notebook) todo.create=todo.create(office,journal,shelf)");

  // Targets come sorted by name: notebook is 0, office 1 and shelf 2. A std::get of the wrong kind
  // throws, which fails the test as well.
  ASSERT_EQ(config->targets.size(), 3u);
  EXPECT_EQ(std::get<MarkdownSpec>(config->targets[0].kind).dir, "~/Notes");
  // "users" must stay absent here instead of becoming an empty map, since the program's own users
  // apply only without one.
  EXPECT_EQ(std::get<LinearSpec>(config->targets[1].kind).users, std::nullopt);
  const WebhookSpec& webhook = std::get<WebhookSpec>(config->targets[2].kind);
  EXPECT_EQ(webhook.timeout, 5s);
  EXPECT_THAT(webhook.traits.value(), ElementsAre("due", "body"));

  const std::vector<Route>& legs = config->routes.at("todo.create");
  // A single string in the file becomes a list of one, so later code has just one form to handle.
  EXPECT_THAT(legs[0].when.value().speaker, ElementsAre("alex"));
  EXPECT_THAT(legs[0].when.value().device, ElementsAre("desk", "laptop"));
  EXPECT_EQ(legs[1].when.has_value(), false);
  EXPECT_TRUE(legs[2].mirror);
}

TEST(RoutingConfig, TellsEmptyFromAbsent) {
  // An empty token_file counts as unset and so does not clash with token_env, and the scheme of a
  // URL may be in capitals. The name made of digits has 40 characters, the longest that is
  // accepted: one of 41 is refused among the broken files below.
  const Result<Config> config = Config::Parse(R"({
      "targets": {
        "a": {"kind": "webhook", "url": "HTTPS://a.example", "traits": [], "token_file": "", "token_env": "A"},
        "0123456789012345678901234567890123456789": {"kind": "linear", "team": "T", "key_env": "K", "users": {}}},
      "routes": {"inbox": [{"to": "a", "when": {}}, {"to": "a", "when": {"speaker": []}}, {"to": "a", "when": null}]}})");
  ASSERT_TRUE(config) << config.error().text();
  // Digits sort before letters, so the linear target comes first although the file has it second.
  EXPECT_THAT(std::get<LinearSpec>(config->targets[0].kind).users.value(), IsEmpty());
  EXPECT_THAT(std::get<WebhookSpec>(config->targets[1].kind).traits.value(), IsEmpty());
  // An empty object gives a filter that matches everything, and null gives no filter. Both let
  // every request through, yet the two stay distinct.
  EXPECT_TRUE(config->routes.at("inbox")[0].when);
  EXPECT_FALSE(config->routes.at("inbox")[2].when);
  EXPECT_TRUE(Config::Parse("{}"));
}

// A repeated name is no error: the last one wins, and each repetition is warned of.
TEST(RoutingConfig, WarnsOfNamesThatStandTwice) {
  // Has to exist before Parse runs, whose warnings it collects.
  log::Capture log;
  const Result<Config> config =
      Config::Parse(R"({"routes": {"inbox": [{"to": "a"}], "inbox": [{"to": "b", "to": "c"}]}})");
  ASSERT_TRUE(config) << config.error().text();
  // "a" loses to the second "inbox", and within that "b" loses to the second "to". No target "c"
  // is declared, which Parse lets pass.
  EXPECT_EQ(config->routes.at("inbox").at(0).to, "c");
  std::vector<std::string> names;
  // The first field of such a warning holds the place in the file, with an index for an element of
  // a list.
  for (const log::Record& record : log.Take()) names.push_back(record.fields.at(0).value);
  EXPECT_THAT(names, ElementsAre("routes.inbox", "routes.inbox[0].to"));
}

// Some files have several faults, and their rows pin down which one is told: "key" rather than
// "password", a secret rather than the missing kind, and a bad timeout rather than the missing
// url.
TEST(RoutingConfig, NamesTheFaultOfABrokenFile) {
  // "…" stands for the reader's own words.
  const struct {
    // Places in the expected texts count from zero, so the second leg, the one without "to", is
    // "inbox"[1].
    std::string_view file, fault;
  } kFiles[] = {
      {" \n", "…"},
      {R"({"routes": {"inbox": [{"to": 7}]}})", "…"},
      {R"({"routes": {"inbox": [{"to": "a", "when": {"room": "x"}}]}})", "…"},
      {"{} {}", "trailing data after the JSON object"},
      {R"({"routes": {"inbox": [{"to": "a", "when": {"device": 7}}]}})", "…expected a string or a list of strings"},
      {R"({"routes": {"inbox": [{"to": "a", "when": {"device": [7]}}]}})", "…expected a string or a list of strings"},

      {R"({"targets": {"Journal": {}}})", R"(target name "Journal": use lower-case letters, digits, - and _)"},
      {R"({"targets": {"_a": {}}})", R"(target name "_a": use lower-case letters, digits, - and _)"},
      {R"({"targets": {"01234567890123456789012345678901234567890": {}}})",
       R"(target name "01234567890123456789012345678901234567890": use lower-case letters, digits, - and _)"},
      {R"({"targets": {"journal": {}}})", R"(target name "journal" is predefined)"},

      {R"({"routes": {"inbox": []}})", R"(routes "inbox": empty list)"},
      {R"({"routes": {"inbox": [{"to": "a"}, {"mirror": true}]}})", R"(routes "inbox"[1]: "to" missing)"},
      {R"({"routes": {"inbox": [{"to": "a", "when": {"speaker": ""}}]}})",
       R"(routes "inbox"[0]: when.speaker: empty value)"},
      {R"({"routes": {"inbox": [{"to": "a", "when": {"language": ["de", " "]}}]}})",
       R"(routes "inbox"[0]: when.language: empty value)"},
  };
  // Everything behind "target \"a\": ", for files with this one target.
  const struct {
    // The target is put in as the value of "a", so it can be any JSON, even null.
    std::string_view target, fault;
  } kTargets[] = {
      {"null", "…"},
      {R"({"kind": "markdown", "dir": "/notes", "token": ""})",
       R"("token": secrets never go into routing.json; use token_file or token_env)"},
      {R"({"password": "x", "key": "y"})", R"("key": secrets never go into routing.json; use key_file or key_env)"},
      {R"({"password": "x"})", R"("password": secrets never go into routing.json; use token_file or token_env)"},
      {R"({"kind": 7})", R"("kind" missing (webhook, markdown or linear))"},
      {R"({"kind": "mail"})", R"(unknown kind "mail" (webhook, markdown or linear))"},

      {R"({"kind": "webhook", "url": "https://a.example", "dir": "/notes"})", "…"},
      {R"({"kind": "webhook"})", R"(url "": an http(s) URL is required)"},
      {R"({"kind": "webhook", "url": "ftp://a.example"})", R"(url "ftp://a.example": an http(s) URL is required)"},
      {R"({"kind": "webhook", "url": "a.example/x"})", R"(url "a.example/x": an http(s) URL is required)"},
      {R"({"kind": "webhook", "url": "https:///x"})", R"(url "https:///x": an http(s) URL is required)"},
      {R"({"kind": "webhook", "url": "https://"})", R"(url "https://": an http(s) URL is required)"},
      {R"({"kind": "webhook", "url": "https://a.example", "token_file": "a", "token_env": "b"})",
       "token_file and token_env are exclusive"},
      {R"({"kind": "webhook", "timeout": 5})", R"(timeout: expected a duration string such as "5s")"},
      {R"({"kind": "webhook", "timeout": "0s"})", R"(invalid duration "0s")"},
      {R"({"kind": "webhook", "timeout": "5"})", R"(timeout: invalid duration "5")"},

      {R"({"kind": "markdown"})", "dir missing"},
      {R"({"kind": "linear"})", "team missing"},
      {R"({"kind": "linear", "team": "T"})", "exactly one of key_file or key_env is required"},
      {R"({"kind": "linear", "team": "T", "key_file": "a", "key_env": "b"})",
       "exactly one of key_file or key_env is required"},
  };

  // A failed ASSERT leaves only this lambda, so the remaining rows still run. For that the lambda
  // must return nothing.
  const auto check = [](const std::string& file, std::string_view prefix, std::string fault) {
    const Result<Config> config = Config::Parse(file);
    ASSERT_FALSE(config) << file;
    const std::string_view kOwnWords = "…";
    const bool open = fault.starts_with(kOwnWords);
    // Both size() and erase() count bytes, so the whole character goes, however many bytes it
    // takes. Of a lone "…" nothing remains, and only the prefix is then checked.
    if (open) fault.erase(0, kOwnWords.size());
    // A full text is held at both ends, which leaves no room for words before or after it. An open
    // one must start with the prefix and end with the rest of the fault, while the middle is free.
    EXPECT_THAT(config.error().text(), StartsWith(std::string(prefix) + (open ? "" : fault))) << file;
    EXPECT_THAT(config.error().text(), EndsWith(fault)) << file;
  };
  for (const auto& [file, fault] : kFiles) check(std::string(file), "", std::string(fault));
  for (const auto& [target, fault] : kTargets) {
    // Doubled braces come out as single ones: the target null gives {"targets": {"a": null}}.
    check(Format(R"({{"targets": {{"a": {}}}}})", target), "target \"a\": ", std::string(fault));
  }
  EXPECT_EQ(Config::Load("/nowhere/routing.json").error().text(), "No such file or directory");
}

TEST(RoutingConfig, FindsTheCapabilitiesThatKeysMean) {
  const struct {
    // The kinds are given with b before a to show both orders: routes come out sorted, while the
    // error texts list the kinds as given.
    std::vector<std::string> keys, kinds;
    std::string_view expected;  // the routes, or the error
  } cases[] = {
      {{"todo.*", "todo.create"}, {}, "todo.complete=todo.*(todo.*) todo.create=todo.create(todo.create)"},
      {{"todo.*", "todo.create", "todo.complete"},
       {},
       "todo.complete=todo.complete(todo.complete) todo.create=todo.create(todo.create)"},
      {{"capture.*"}, {"capture.b", "capture.a"}, "capture.a=capture.*(capture.*) capture.b=capture.*(capture.*)"},
      {{"capture.*"}, {}, R"("capture.*" matches no routable capability)"},
      {{"todo*"},
       {"capture.b", "capture.a"},
       R"("todo*" cannot be routed (routable: todo.create, todo.complete, query.todos, note.create, )"
       "idea.create, list.add, query.list, reminder.create, inbox, capture.b, capture.a)"},
      {{".*"}, {}, R"(".*": only one trailing wildcard of the form "todo.*" is supported)"},
      {{"*.*"}, {}, R"("*.*": only one trailing wildcard of the form "todo.*" is supported)"},
      {{"capture.x"},
       {"capture.b", "capture.a"},
       R"("capture.x" is no capture kind of capture.json (known: capture.b, capture.a))"},
      {{"capture.x"},
       {},
       R"("capture.x" is no capture kind of capture.json (known: none: capture.json declares no own kinds))"},
  };
  for (const auto& [keys, kinds, expected] : cases) {
    Config config;
    // The only leg is named like its key, so Describe shows which route a capability took. The
    // routes are set without Parse, which leaves the checks of Expand alone at work.
    for (const std::string& key : keys) config.routes[key] = {{.to = key, .mirror = false, .when = {}}};
    const auto expanded = config.Expand(kinds);
    EXPECT_EQ(expanded ? Describe(*expanded) : expanded.error().text(), expected);
  }
}

}  // namespace
}  // namespace kesp::capture::routing
