/*
 * Supplies the English words for talking about a home as one home::Vocabulary value: plain word
 * lists, tables that map a spoken word to a colour, a percentage or a property, and tables that
 * map one key to several names for a floor or room. It holds data only, with no matching logic;
 * lookups such as PercentOf or ColorOf belong to the vocabulary type. The test passes the result
 * through home::Merge before it asks anything, so a change to a table shows up in those lookups
 * and not here.
 */
#include "lang/en/home_words.h"

#include "home/palette.h"

namespace kesp::lang::en {

// Takes no input and builds a new value on each call. The colour constants come from
// home::palette, opened inside the function so that its short names don't spread through the
// namespace. Several spellings may share one constant: "cool", "cool white" and "cold white" each
// give kColdWhite. A new synonym therefore needs only another row, while a new colour needs a
// constant in the palette first.
home::Vocabulary HomeWords() {
  using namespace home::palette;
  // Designated initializers must follow the member order of home::Vocabulary, so a list can't be
  // moved freely. Tables overlap: "warm" is a colour (kWarmWhite) and also a temperature word, and
  // "basement" is both a floor and a room, so one word doesn't settle what is meant. Short and
  // long phrases live side by side, and the test expects "light blue" to give kLightBlue, not
  // kBlue. Numbers are percentages, with "half" as 50 and "full" as 100; "twenty-five" has its own
  // row because the table holds whole phrases, not parts to add up.
  return {
      .generic = {"light", "lights", "lamp", "lamps", "lighting"},
      .all = {"all", "every", "everything", "whole", "entire"},
      .plurals =
          {
              {"lamps", "lamp"},
              {"lights", "light"},
              {"spots", "spot"},
              {"bulbs", "bulb"},
          },
      .fillers = {"the", "my", "our", "a", "in", "on", "at", "of", "to", "please"},
      .device_nouns = {"lamp", "lamps", "light", "lights", "bulb", "bulbs", "spot", "spots", "strip", "plug", "outlet",
                       "fan", "heater"},
      .light_nouns = {"light", "lamp", "bulb"},
      .colors =
          {
              {"white", kWhite},
              {"neutral white", kWhite},
              {"warm white", kWarmWhite},
              {"warm", kWarmWhite},
              {"cool white", kColdWhite},
              {"cold white", kColdWhite},
              {"cool", kColdWhite},
              {"daylight", kDaylight},
              {"red", kRed},
              {"green", kGreen},
              {"blue", kBlue},
              {"yellow", kYellow},
              {"orange", kOrange},
              {"purple", kPurple},
              {"violet", kViolet},
              {"pink", kPink},
              {"turquoise", kTurquoise},
              {"cyan", kCyan},
              {"magenta", kMagenta},
              {"light blue", kLightBlue},
              {"dark blue", kDarkBlue},
          },
      .numbers =
          {
              {"zero", 0},
              {"five", 5},
              {"ten", 10},
              {"fifteen", 15},
              {"twenty", 20},
              {"twenty-five", 25},
              {"thirty", 30},
              {"forty", 40},
              {"fifty", 50},
              {"half", 50},
              {"sixty", 60},
              {"seventy", 70},
              {"seventy-five", 75},
              {"eighty", 80},
              {"ninety", 90},
              {"hundred", 100},
              {"one hundred", 100},
              {"full", 100},
          },
      .percent = {"percent", "%"},
      .kelvin = {"kelvin"},
      .brighter = {"brighter", "brighten", "up"},
      .darker = {"dimmer", "darker", "dim", "down"},
      .floor_words =
          {
              {"downstairs", {"ground floor", "downstairs", "level ground"}},
              {"upstairs", {"upstairs", "first floor", "second floor", "level upper"}},
              {"basement", {"basement", "cellar", "level basement"}},
              {"upper", {"upstairs", "level upper"}},
              {"lower", {"downstairs", "level ground"}},
          },
      .properties =
          {
              {"warm", "temperature"},
              {"hot", "temperature"},
              {"cold", "temperature"},
              {"temperature", "temperature"},
              {"degrees", "temperature"},
              {"humid", "humidity"},
              {"humidity", "humidity"},
          },
      .mode_suffixes = {"mode", "scene"},
      .on = {"on"},
      .off = {"off"},
      .pronouns = {"it", "them", "that", "those"},
      .room_words =
          {
              {"bath", {"bathroom", "bath"}},
              {"wc", {"toilet", "restroom", "loo", "wc", "powder room"}},
              {"hall", {"hallway", "hall", "corridor", "entrance"}},
              {"stairs", {"stairs", "staircase", "stairwell"}},
              {"living", {"living room", "lounge", "family room"}},
              {"kitchen", {"kitchen"}},
              {"bedroom", {"bedroom"}},
              {"office", {"office", "study", "home office"}},
              {"basement", {"basement", "cellar"}},
              {"garage", {"garage"}},
              {"workshop", {"workshop"}},
              {"room", {"room"}},
              {"dining", {"dining room"}},
              {"kids", {"kids room", "nursery", "children's room"}},
              {"guest", {"guest room"}},
              {"laundry", {"laundry", "laundry room", "utility room"}},
              {"garden", {"garden", "yard"}},
              {"terrace", {"terrace", "patio"}},
              {"balcony", {"balcony"}},
              {"attic", {"attic"}},
              {"storage", {"storage room", "storeroom"}},
          },
      .everywhere = {"everywhere", "house", "home", "apartment", "flat", "all rooms", "every room", "all the rooms"},
      .ceiling_words = {"ceiling", "ceiling light", "ceiling lamp", "main light", "overhead light"},
      .helper_words = {"auto", "automation", "automatic", "mode", "schedule", "child lock", "lock", "sensor", "motion",
                       "permit join"},
      .possessives = {"my", "our"},
      .opening_nouns =
          {
              {"window", "window"},
              {"windows", "window"},
              {"door", "door"},
              {"doors", "door"},
              {"gate", "gate"},
              {"gates", "gate"},
          },
      .anything = {"anything", "something"},
      .open = {"open"},
      .closed = {"closed", "shut"},
      .front_door = {"front door", "entrance door", "main door"},
  };
}

}  // namespace kesp::lang::en
