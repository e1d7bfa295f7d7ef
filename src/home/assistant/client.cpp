#include "home/assistant/client.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/contains.h"
#include "base/each_of.h"
#include "base/http/url.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::home::assistant {
namespace {

constexpr size_t kLargestAnswer = 32 << 20;

// So many states are asked for one by one and at once; for more, all of the home come in one answer.
constexpr size_t kAtOnce = 8;

constexpr std::string_view kLastChanged = "last_changed";

// What a loaded home keeps of its entities' attributes. All others are of the moment.
constexpr std::string_view kKept[] = {
    "assumed_state", "current_humidity",      "current_temperature", "device_class",
    "entity_id",     "supported_color_modes", "unit_of_measurement",
};

// The template that the server renders to a Registry. Its functions came with the years, so older servers get only its
// first parts. A plain variable that is set inside a loop is forgotten after it, hence the namespace.
constexpr std::string_view kBegin = "{% set home = namespace(areas=[], floors=[], hidden=[], satellites=[]) %}";
constexpr std::string_view kParts[] = {
    R"({% for id in areas() %}
{% set floor = floor_id(id) if floor_id is defined else none %}
{% set area = {'id': id, 'name': area_name(id), 'floor': floor, 'entities': area_entities(id) | list} %}
{% set home.areas = home.areas + [area] %}
{% endfor %})",
    R"({% for id in floors() %}
{% set home.floors = home.floors + [{'id': id, 'name': floor_name(id)}] %}
{% endfor %})",
    R"({% for state in states if is_hidden_entity(state.entity_id) %}
{% set home.hidden = home.hidden + [state.entity_id] %}
{% endfor %}
{% for state in states.assist_satellite if device_id(state.entity_id) %}
{% set home.satellites = home.satellites + (device_entities(device_id(state.entity_id)) | list) %}
{% endfor %})",
};
constexpr std::string_view kEnd =
    "{{ {'areas': home.areas, 'floors': home.floors, 'hidden': home.hidden, 'satellites': home.satellites} | tojson }}";

std::string Template(size_t parts) {
  std::string text(kBegin);
  for (const std::string_view part : std::span(kParts).first(parts)) text += part;
  return text.append(kEnd);
}

struct ListedArea {
  Area area;
  std::vector<std::string> entities;
};
const json::Table& JsonTable(const ListedArea*);
JSON_FIELDS(ListedArea, Inline(&ListedArea::area), Field("entities", &ListedArea::entities))

// What the server knows of the home beside its states.
struct Registry {
  std::vector<ListedArea> areas;
  std::vector<Floor> floors;
  std::vector<std::string> hidden;      // entities by their ids
  std::vector<std::string> satellites;  // likewise, all those of the devices that are voice satellites
};
const json::Table& JsonTable(const Registry*);
JSON_FIELDS(Registry,
            Field("areas", &Registry::areas),
            Field("floors", &Registry::floors),
            Field("hidden", &Registry::hidden),
            Field("satellites", &Registry::satellites))

Entity ToEntity(const json::Value& state) {
  Entity entity = {.id = state["entity_id"].TextOrEmpty(), .state = state["state"].TextOrEmpty()};
  entity.attributes = state["attributes"].ObjectOrEmpty();
  const std::string& changed = state[kLastChanged].TextOrEmpty();
  if (!changed.empty() && entity.attributes.Find(kLastChanged) == nullptr) {
    entity.attributes.Set(std::string(kLastChanged), changed);
  }
  return entity;
}

Result<std::vector<Entity>> ToEntities(std::string_view answer) {
  const json::Value states = TRY(json::Parse(answer));
  if (states.List() == nullptr) return Error("no list of states");
  std::vector<Entity> entities;
  std::ranges::transform(*states.List(), std::back_inserter(entities), ToEntity);
  return entities;
}

// An entity's id without its domain.
std::string_view ObjectId(std::string_view id) { return id.substr(std::min(DomainOf(id).size() + 1, id.size())); }

// The words that both begin with, each with its "_".
std::string_view CommonWords(std::string_view one, std::string_view other) {
  const std::string_view common(one.begin(), std::ranges::mismatch(one, other).in1);
  return common.substr(0, common.rfind('_') + 1);
}

// How the object ids of each satellite begin, such as "kitchen_voice_": so do those of its entities that belong to
// another device. One word is too little for that, and so is the name of an area: its lamps begin with it as well.
std::vector<std::string_view> Beginnings(const Registry& registry) {
  const auto is_telling = [&registry](std::string_view words) {
    return std::ranges::count(words, '_') > 1 && std::ranges::none_of(registry.areas, [words](const ListedArea& each) {
             return each.area.id == words.substr(0, words.size() - 1);
           });
  };
  std::vector<std::string_view> beginnings;
  std::string_view last;
  for (const std::string& id : registry.satellites) {
    const std::string_view common = CommonWords(last, ObjectId(id));
    if (is_telling(common)) beginnings.push_back(common);
    last = is_telling(common) ? common : ObjectId(id);
  }
  return beginnings;
}

// The home of these entities, which get their places and what else the registry tells of them.
Snapshot Assemble(std::vector<Entity> entities, Registry registry) {
  std::unordered_map<std::string_view, std::string_view> areas;  // by entity; the first one counts
  for (const ListedArea& listed : registry.areas) {
    for (const std::string& id : listed.entities) areas.try_emplace(id, listed.area.id);
  }
  const std::unordered_set<std::string_view> hidden(registry.hidden.begin(), registry.hidden.end());
  const std::unordered_set<std::string_view> satellites(registry.satellites.begin(), registry.satellites.end());
  const std::vector<std::string_view> beginnings = Beginnings(registry);

  for (Entity& entity : entities) {
    const std::string& name = entity.attributes["friendly_name"].TextOrEmpty();
    entity.name = name.empty() ? entity.id : name;
    if (const auto area = areas.find(entity.id); area != areas.end()) entity.area = area->second;
    entity.hidden = hidden.contains(entity.id);
    entity.satellite =
        satellites.contains(entity.id) || std::ranges::any_of(beginnings, [&](std::string_view beginning) {
          return ObjectId(entity.id).starts_with(beginning);
        });
    std::vector<json::Member> kept;
    for (const json::Member& attribute : entity.attributes) {
      if (Contains(kKept, attribute.first)) kept.push_back(attribute);
    }
    entity.attributes = json::Object(std::move(kept));
  }

  Snapshot home = {.entities = std::move(entities), .floors = std::move(registry.floors)};
  for (ListedArea& listed : registry.areas) home.areas.push_back(std::move(listed.area));
  return home;
}

}  // namespace

Client::Client(Options options)
    : url_(http::WithoutSlash(std::move(options.url))),
      token_(std::move(options.token)),
      http_({.limit = options.limit, .cap = kLargestAnswer}) {}

Result<Snapshot> Client::Load(const Context& ctx) {
  std::vector<Entity> entities = TRY(AllStates(ctx));
  const std::string answer = TRY(Wrap("homeassistant areas", AskRegistry(ctx)));
  Registry registry = TRY(Wrap("homeassistant areas", json::Read<Registry>(answer)));
  return Assemble(std::move(entities), std::move(registry));
}

Result<std::vector<Entity>> Client::Send(const Context& ctx, const Call& call) {
  const std::string answer = TRY(Ask(ctx, {.method = "POST",
                                           .url = Format("/api/services/{}/{}", call.domain, call.service),
                                           .body = json::Write(call.data),
                                           .once = true}));
  return ToEntities(answer).value_or(std::vector<Entity>());  // the call has been carried out, whatever follows
}

std::vector<Result<Entity>> Client::States(const Context& ctx, std::span<const std::string> ids) {
  if (ids.size() <= kAtOnce) {
    return EachOf<Entity>(ctx, ids.size(), kAtOnce,
                          [&](const Context& life, size_t place) { return State(life, ids[place]); });
  }
  const Result<std::vector<Entity>> all = AllStates(ctx);
  if (!all) return std::vector<Result<Entity>>(ids.size(), all.error());
  std::unordered_map<std::string_view, const Entity*> known;
  for (const Entity& entity : *all) known.emplace(entity.id, &entity);
  std::vector<Result<Entity>> states;
  for (const std::string& id : ids) {
    if (const auto found = known.find(id); found != known.end()) {
      states.emplace_back(*found->second);
    } else {
      states.emplace_back(Error("homeassistant: no entity " + id, UnknownEntity()));
    }
  }
  return states;
}

// The body of the answer to a request, whose address begins with the path.
Result<std::string> Client::Ask(const Context& ctx, http::Request request) const {
  const std::string name = Format("homeassistant {} {}", request.method, request.url);
  const bool once = request.once;
  request.url.insert(0, url_);
  request.headers.push_back({"Content-Type", "application/json"});
  http::Authorize(request, token_);
  Result<http::Response> response = http_.Fetch(ctx, std::move(request));
  if (once) response = http::OrPartial(std::move(response));  // what was done must not be done again
  if (!response) return Wrap("homeassistant", std::move(response).error());
  if (response->IsSuccess()) return std::move(response->body);
  return Error(Format("{}: HTTP {}", name, response->status), http::Refused(response->status));
}

Result<std::vector<Entity>> Client::AllStates(const Context& ctx) const {
  const std::string answer = TRY(Ask(ctx, {.url = "/api/states"}));
  return Wrap("homeassistant states", ToEntities(answer));
}

Result<Entity> Client::State(const Context& ctx, const std::string& id) const {
  const Result<std::string> answer = Ask(ctx, {.url = "/api/states/" + id});
  if (!answer) {
    const auto* const refused = answer.error().As<http::Refused>();
    if (refused != nullptr && refused->status == 404) return Error(answer.error().text(), UnknownEntity());
    return answer.error();
  }
  const json::Value state = TRY(Wrap("homeassistant state of " + id, json::Parse(*answer)));
  Entity entity = ToEntity(state);
  if (entity.id != id) return Error("homeassistant: no state of " + id);
  return entity;
}

// What the template gives, as much of it as the server can render.
Result<std::string> Client::AskRegistry(const Context& ctx) const {
  for (size_t parts = std::size(kParts);; --parts) {
    Result<std::string> answer = Ask(
        ctx,
        {.method = "POST", .url = "/api/template", .body = json::Write(json::Object{{"template", Template(parts)}})});
    if (answer || parts == 1 || !answer.error().Is<http::Refused>()) return answer;
  }
}

}  // namespace kesp::home::assistant
