/*
 * Checks the spoken answers for to-dos, lists and appointments word for word, in German and
 * English. Each row pairs an action with both expected sentences; small helpers build the actions
 * from items or events. Rows with an "offset" stand for the user asking to hear more, and reuse
 * the data of the first answer to show that nothing is repeated or lost. The expected sentences
 * depend on a fixed present, in which 2026-03-11 is today.
 */
#include "core/event.h"
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;

// "items" is set last, so it is present even when empty and replaces one given in `more`.
core::Action Open(std::string_view capability, const std::vector<std::string>& items, json::Object more = {}) {
  Params params(std::move(more));
  params.Set("items", json::Array(items.begin(), items.end()));
  return Done(capability, std::move(params));
}

// The rows cover both orders: German by urgency, English as given. The person "anna" is addressed
// as "Du", being the one who is answered, while "mama" is named.
TEST(Lists, Todos) {
  // One item is overdue, one is due today, and the bracketed shop must vanish from the title.
  // German therefore begins with "Steuer", although it is third in the list.
  const std::vector<std::string> five = {"Brot kaufen (Bäcker)", "Rad flicken|2026-03-11", "Steuer|2026-03-10",
                                         "Garten", "Oma anrufen"};
  // Five overdue and one without a day: German names just two of the five to leave room for "F",
  // and offset 3 then goes on with "C".
  const std::vector<std::string> late = {"A|2026-03-01", "B|2026-03-02", "C|2026-03-03",
                                         "D|2026-03-04", "E|2026-03-05", "F"};
  // Without "F" nothing competes for the third place, so three overdue titles are named at once.
  const std::vector<std::string> all_late(late.begin(), late.end() - 1);
  // Offset -1 turns into a huge unsigned number, is cut to the size of the list and so leaves
  // nothing to say.
  ExpectSaid({
      {Open("query.todos", five),
       "Du hast 5 offene To-dos. Überfällig: „Steuer“. Als Nächstes: „Brot kaufen“ und „Rad flicken“ (heute). "
       "Soll ich weiterlesen?",
       "You have 5 open items: Brot kaufen, Rad flicken, Steuer. Want more?"},
      {Open("query.todos", five, {{"offset", 3}}), "Außerdem: „Garten“, „Oma anrufen“.", "Also: Garten, Oma anrufen."},
      {Open("query.todos", five, {{"offset", -1}}), "", ""},
      {Open("query.todos", late),
       "Du hast 6 offene To-dos. 5 sind überfällig, zum Beispiel „A“ und „B“. Als Nächstes: „F“. Soll ich "
       "weiterlesen?",
       "You have 6 open items: A, B, C. Want more?"},
      {Open("query.todos", late, {{"offset", 3}}), "Außerdem: „C“, „D“, „E“.", "Also: D, E, F."},
      {Open("query.todos", all_late),
       "Du hast 5 offene To-dos. 5 sind überfällig, zum Beispiel „A“, „B“ und „C“. Soll ich weiterlesen?",
       "You have 5 open items: A, B, C. Want more?"},
      {Open("query.todos", all_late, {{"closed", true}}),
       "Du hast 5 offene To-dos. 5 sind überfällig, zum Beispiel „A“, „B“ und „C“.", "You have 5 open items: A, B, C."},
      {Open("query.todos", all_late, {{"offset", 3}}), "Außerdem: „D“, „E“.", "Also: D, E."},
      {Open("query.todos", {"Brot|2026-03-12"}, {{"person", "anna"}}),
       "Du hast ein offenes To-do. Als Nächstes: „Brot“.", "You have one open item: Brot."},
      {Open("query.todos", {"Brot", "Milch"}, {{"person", "mama"}}),
       "Mama hat 2 offene To-dos. Als Nächstes: „Brot“ und „Milch“.", "Mama has 2 open items: Brot, Milch."},
      {Open("query.todos", {}), "Du hast nichts offen.", "Nothing open."},
      {Open("query.todos", {}, {{"person", "mama"}}), "Mama hat nichts offen.", "Mama has nothing open."},
      {Open("query.todos", {}, {{"topic", "Garten"}}), "Dazu ist nichts offen.", "Nothing open about that."},
  });
}

TEST(Lists, WhatStandsOnThem) {
  // An empty part behind the bar and one that is no day must both leave the title intact. Nine
  // items make three full excerpts, so offset 6 no longer asks and offset 9 is silent.
  const std::vector<std::string> nine = {"A|", "B | id 7", "C", "D", "E", "F", "G", "H", "I"};
  ExpectSaid({
      {Open("query.list", nine), "9: A, B, C. Mehr?", "You have 9 open items: A, B, C. Want more?"},
      {Open("query.list", nine, {{"offset", 3}}), "Außerdem: D, E, F. Mehr?", "Also: D, E, F. Want more?"},
      {Open("query.list", nine, {{"offset", 6}}), "Außerdem: G, H, I.", "Also: G, H, I."},
      {Open("query.list", nine, {{"offset", 9}}), "", ""},
      {Done("query.calendar"), "Nichts offen.", "Nothing open."},
  });
}

TEST(Lists, Appointments) {
  // value() throws if a start time cannot be parsed, so a mistyped date fails the test.
  const auto at = [](std::string title, std::string_view start, bool all_day = false) {
    return json::ToValue(
        core::Event{.title = std::move(title), .start = ParseRfc3339(start).value(), .all_day = all_day});
  };
  const json::Array one = {at("Ausflug", "2026-03-12T00:00:00+01:00", true)};
  // These span four days, and the second has no title. The first excerpt ends after "Essen", so
  // offset 3 begins with "Chor".
  const json::Array five = {at("Standup", "2026-03-12T09:00:00+01:00"), at("", "2026-03-12T10:30:00+01:00"),
                            at("Essen", "2026-03-13T12:00:00+01:00"), at("Chor", "2026-03-14T19:00:00+01:00"),
                            at("Lauf", "2026-03-15T08:00:00+01:00")};
  // The offset changes from +01:00 to +02:00, so this day lasts 23 hours. It must still count as a
  // single day, which is why the answers leave out day names.
  const json::Object day = {{"from", "2026-03-29T00:00:00+01:00"}, {"to", "2026-03-30T00:00:00+02:00"}};
  // The parameters are taken by value, so `day` and `week` stay unchanged for the other rows.
  const auto with = [](json::Object params, const json::Array& events, json::Object more = {}) {
    for (const auto& [key, value] : more) params.Set(key, value);
    params.Set("events", events);
    return Done("query.calendar", Params(std::move(params)));
  };
  const json::Object week = {{"from", "2026-03-11T00:00:00+01:00"}, {"to", "2026-03-16T00:00:00+01:00"}};
  // "when" is told back as it was said, hence "Morgen" in the English answer too. With "next" the
  // day is named even though the range is a single day.
  ExpectSaid({
      {with(day, one, {{"when", "morgen"}}), "Morgen hast du einen Termin: Ausflug.",
       "Morgen, you have one appointment: Ausflug."},
      {with(day, five),
       "Heute hast du 5 Termine: 9 Uhr Standup, 10 Uhr 30 ohne Titel, 12 Uhr Essen. Soll ich weiterlesen?",
       "Today, you have 5 appointments: 9 AM Standup, 10:30 AM untitled, 12 PM Essen. Want me to keep going?"},
      {with(week, five, {{"offset", 3}}), "Außerdem: am Samstag 19 Uhr Chor, am Sonntag 8 Uhr Lauf.",
       "Also: on Saturday 7 PM Chor, on Sunday 8 AM Lauf."},
      {with(day, one, {{"next", true}, {"filter", "customer"}}), "Deine nächsten Kundentermine: morgen Ausflug.",
       "Your next customer appointments: tomorrow Ausflug."},
      {with(day, {}, {{"filter", "customer"}}), "Heute hast du keine Kundentermine.",
       "You have no customer appointments today."},
      {with(day, {}, {{"next", true}}), "Du hast keine anstehenden Termine.", "You have no upcoming appointments."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
