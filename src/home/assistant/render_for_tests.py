"""Renders the template on standard input as Home Assistant of some age does, for the home in the file.

render_for_tests.py HOME AGE: "new" knows all functions, "floors" none of hidden entities, "old" none of floors.
"""

import json
import sys

from jinja2 import StrictUndefined
from jinja2.sandbox import ImmutableSandboxedEnvironment

with open(sys.argv[1], encoding="utf-8") as file:
    home = json.load(file)["home"]
age = sys.argv[2]
areas = {area["id"]: area for area in home["areas"]}
floors = {floor["id"]: floor for floor in home["floors"]}
entities = {entity["entity_id"]: entity for entity in home["entities"]}


class States:
    """All states, and those of one domain as an attribute."""

    def __iter__(self):
        return iter(entities.values())

    def __getattr__(self, domain):
        return [entity for id, entity in entities.items() if id.startswith(domain + ".")]


environment = ImmutableSandboxedEnvironment(undefined=StrictUndefined)
environment.globals.update(
    states=States(),
    areas=lambda: list(areas),
    area_name=lambda id: areas[id]["name"],
    area_entities=lambda id: [entity for entity in entities if entities[entity].get("area") == id],
)
if age != "old":
    environment.globals.update(
        floors=lambda: list(floors),
        floor_name=lambda id: floors[id]["name"],
        floor_id=lambda id: areas[id].get("floor"),
    )
if age == "new":
    environment.globals.update(
        is_hidden_entity=lambda id: entities[id].get("hidden", False),
        device_id=lambda id: entities[id].get("device"),
        device_entities=lambda device: [id for id in entities if entities[id].get("device") == device],
    )
print(environment.from_string(sys.stdin.read()).render())
