// A small Home Assistant on the loopback, for tests and benchmarks.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/http/service_for_tests.h"
#include "home/file_home.h"

namespace kesp::home::assistant {

// Serves a home from a file, which follows the orders that come.
class TestServer final {
 public:
  static constexpr char kToken[] = "hush";  // everybody else is refused

  using Render = std::function<http::Response(const std::string& text)>;

  // Without `render`, every template gives what the client asks for.
  explicit TestServer(const Fixture& fixture, Render render = {})
      : home_(fixture), render_(std::move(render)), registry_(Registry(fixture.home)) {
    // Started in the body, when all that `answer_` uses has been set up. The address is kept
    // because `Start` needs it after the service is gone.
    service_.emplace(answer_);
    url_ = service_->url();
  }

  std::string url() const { return url_; }

  // Nobody can connect between the two.
  void Stop() { service_.reset(); }
  void Start() { service_.emplace(answer_, std::nullopt, url_.substr(url_.rfind('/') + 1)); }

  // What was asked, and what shall go wrong; until the server stops.
  http::TestService& service() { return *service_; }

  // Looking has an effect: `FileHome::States` first lets all delayed states arrive.
  std::string StateOf(const std::string& id) { return home_.States({}, {{id}}).front().value().state; }

 private:
  // Builds what the template endpoint gives when there is no `render`. It is made once from the
  // fixture and holds ids, names and floors but no states, so orders never make it stale.
  static json::Value Registry(const Snapshot& home) {
    json::Array areas;
    json::Array hidden;
    json::Array satellites;
    for (const Area& area : home.areas) {
      json::Array entities;
      for (const Entity& entity : home.entities) {
        // An entity whose area is not among the areas of the home appears in none of these lists.
        if (entity.area == area.id) entities.emplace_back(entity.id);
      }
      // An area without a floor gets a default JSON value here, not an empty string.
      const json::Value floor = area.floor.empty() ? json::Value() : area.floor;
      areas.emplace_back(
          json::Object{{"id", area.id}, {"name", area.name}, {"floor", floor}, {"entities", std::move(entities)}});
    }
    for (const Entity& entity : home.entities) {
      if (entity.hidden) hidden.emplace_back(entity.id);
      if (entity.satellite) satellites.emplace_back(entity.id);
    }
    return json::Object{{"areas", std::move(areas)},
                        {"floors", json::ToValue(home)["floors"]},
                        {"hidden", std::move(hidden)},
                        {"satellites", std::move(satellites)}};
  }

  static json::Value State(const Entity& entity) {
    // A copy, so that the name can be added without changing the entity. One without a name keeps
    // its attributes as they are.
    json::Object attributes = entity.attributes;
    if (!entity.name.empty()) attributes.Set("friendly_name", entity.name);
    return json::Object{{"entity_id", entity.id},
                        {"state", entity.state},
                        {"attributes", std::move(attributes)},
                        {"last_changed", "2026-01-10T07:42:00.123456+00:00"},
                        {"context", json::Object{{"id", "01JH7"}, {"parent_id", {}}, {"user_id", {}}}}};
  }

  static http::Response States(const std::vector<Entity>& entities) {
    json::Array states;
    for (const Entity& entity : entities) states.push_back(State(entity));
    return {.body = json::Write(json::Value(std::move(states)))};
  }

  http::Response Answer(const http::Request& request) {
    // Checked before the path, so a wrong token gives 401 even where the path would give 404.
    if (http::Find(request.headers, "Authorization") != std::string("Bearer ") + kToken) return {.status = 401};
    const std::string_view path = request.url;
    constexpr std::string_view kState = "/api/states/";
    constexpr std::string_view kService = "/api/services/";
    // `Load` leaves delayed states waiting, so this list still shows the old ones. Asking for a
    // single entity, as below, makes them arrive.
    if (path == "/api/states") return States(home_.Load({})->entities);
    if (path.starts_with(kState)) {
      const std::string id(path.substr(kState.size()));
      const Result<Entity> entity = home_.States({}, {{id}}).front();
      return entity ? http::Response{.body = json::Write(State(*entity))} : http::Response{.status = 404};
    }
    const json::Value body = json::Parse(request.body).value();
    if (path == "/api/template") {
      return render_ ? render_(body["template"].TextOrEmpty()) : http::Response{.body = json::Write(registry_)};
    }
    if (!path.starts_with(kService)) return {.status = 404};
    const std::string_view service = path.substr(kService.size());
    const size_t slash = service.find('/');
    // "/api/services/light/turn_on" gives the domain "light" and the service "turn_on".
    const Call call = {.domain = std::string(service.substr(0, slash)),
                       .service = std::string(service.substr(slash + 1)),
                       .data = *body.Object()};
    // Lists just the entities that changed at once: a lamp that is already off is not in the reply
    // to another "turn_off", nor is a delayed one.
    return States(home_.Send({}, call).value());
  }

  FileHome home_;
  const Render render_;
  const json::Value registry_;
  const http::TestService::Answer answer_ = [this](const http::Request& request) { return Answer(request); };
  std::string url_;
  // Declared last and so destroyed first, while `answer_` and the home behind it still exist.
  std::optional<http::TestService> service_;
};

}  // namespace kesp::home::assistant
