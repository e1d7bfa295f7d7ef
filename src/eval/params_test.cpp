/*
 * Runs CompareParams over a table of rows, each with the expected parameters, those of an action
 * and the line that their difference gives. Both sides are written as JSON and parsed in the loop,
 * so a new rule of comparison needs just a new row. A row's texts are printed when it fails, as
 * the rows have no names.
 */
#include "eval/params.h"

#include <gtest/gtest.h>

namespace kesp::eval {
namespace {

// The rows fix where the comparison is lenient and where it is not. "500€" equals "500 €", as a
// symbol is a word of its own, but "E-Mail" differs from "Email". Times are compared as written,
// without converting the offset: 08:00 at -05:00 matches a start of 08:00. The end of a span is
// exclusive, so `until` 12 March matches a `to` of midnight on the 13th. A duration of 29:40
// passes for 30 minutes, while 30:30 is reported as 30.5.
TEST(Params, AreComparedAsPeopleMeanThem) {
  const struct {
    std::string_view expected;
    std::string_view params;
    std::string_view diff;  // without its place; empty for none
  } cases[] = {
      {R"({"title": "Milch, Brot"})", R"({"title": "milch  brot!"})", ""},
      {R"({"title": "E-Mail an Mira"})", R"({"title": "e-mail an mira"})", ""},
      {R"({"title": "E-Mail"})", R"({"title": "Email"})", R"(title: want "E-Mail" got "Email")"},
      {R"({"title": "Miete 500 €"})", R"({"title": "Miete 500€"})", ""},
      {R"({"title": "Miete 500 $"})", R"({"title": "Miete 500 €"})", R"(title: want "Miete 500 $" got "Miete 500 €")"},
      {R"({"text": "ok 👎"})", R"({"text": "ok 👍"})", R"(text: want "ok 👎" got "ok 👍")"},
      {R"({"title": ["Müll", "den Müll"]})", R"({"item": "Den Müll"})", ""},
      {R"({"title": ["Müll", "Tonne"]})", "{}", R"(title: want one of ["Müll", "Tonne"] got "")"},
      {R"({"person": " Mira"})", R"({"person": "MIRA"})", ""},
      {R"({"time": "08:00", "due": "2026-03-12"})", R"({"time": {"start": "2026-03-12T08:00:30+01:00"}})", ""},
      {R"({"start": "2026-03-12T08:00"})", R"({"time": {"start": "2026-03-12T08:00:00-05:00"}})", ""},
      {R"({"time": "08:00"})", R"({"time": {"date": "2026-03-12", "type": "day"}})",
       R"(time: want "08:00" got "date=2026-03-12 type=day")"},
      {R"({"time": "08:00"})", "{}", R"(time: want "08:00" got "no time")"},
      {R"({"due": "2026-03-12", "all_day": true})", R"({"time": {"date": "2026-03-12"}})", ""},
      {R"({"from": "2026-03-12", "until": "2026-03-12"})",
       R"({"from": "2026-03-12T00:00:00+01:00", "to": "2026-03-13T00:00:00+01:00"})", ""},
      {R"({"duration_min": 30})",
       R"({"time": {"start": "2026-03-12T08:00:00+01:00", "end": "2026-03-12T08:29:40+01:00"}})", ""},
      {R"({"duration_min": 30})",
       R"({"time": {"start": "2026-03-12T08:00:00+01:00", "end": "2026-03-12T08:30:30+01:00"}})",
       R"(duration_min: want 30 got "30.5")"},
      {R"({"index": 2})", R"({"ordinal": "die zweite"})", ""},
      {R"({"index": 2})", R"({"ordinal": "the second one"})", ""},
      {R"({"index": 2})", R"({"index": 2.0})", ""},
      {R"({"index": 2})", R"({"index": "2"})", ""},
      {R"({"index": 2})", R"({"ordinal": "die letzte"})", R"(index: want 2 got "die letzte")"},
      {R"({"devices": ["light.b", "light.a"]})", R"({"entities": ["light.a", "light.b"]})", ""},
      {R"({"devices": ["light.b"]})", R"({"entities": ["light.a", "light.b"]})",
       R"(devices: want [light.b] got "[light.a,light.b]")"},
      {R"({"found": true})", R"({"found": false})", R"(found: want true got "false")"},
      {R"({"content": "Pilze"})", R"({"text": "Pilze", "body": "erfunden"})", R"(body: want none got "erfunden")"},
  };
  for (const auto& [expected, params, diff] : cases) {
    // The results of parsing are dereferenced unchecked, so both texts of a row have to be JSON
    // objects. The capability is the same on both sides, which leaves the parameters as the one
    // difference.
    const std::vector<std::string> lines =
        CompareParams(0, {.capability = "note.create", .params = *json::Parse(expected)->Object()},
                      {.capability = "note.create", .params = core::Params(*json::Parse(params)->Object())});
    // An empty `diff` stands for no lines at all, not for one empty line. The "#0 " comes from the
    // place 0 passed above.
    const std::vector<std::string> wanted =
        diff.empty() ? std::vector<std::string>() : std::vector{"#0 " + std::string(diff)};
    EXPECT_EQ(lines, wanted) << expected << " " << params;
  }
}

}  // namespace
}  // namespace kesp::eval
