/*
 * Checks the German and English sentences for calendar events. The helpers build the parameters
 * that an action carries: events as JSON, the event that the user meant, a requested time. Each
 * test passes a table to ExpectSaid, for what became of an action, or to ExpectAsked, for the
 * question before it; a row holds the action, the German sentence and the English one. The
 * expected words are relative to a present on March 11, 2026, in Central European Time, so
 * changing a date in a row can change its words too.
 */
#include "core/event.h"
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kError;
using core::status::kInbox;
using core::status::kRejected;

// value() is taken without a check, so only a well-formed RFC 3339 text belongs here. The end
// stays unset, which suits events told without a length.
core::Event At(std::string title, std::string_view start) {
  return {.title = std::move(title), .start = ParseRfc3339(start).value()};
}

// Writes the events as the JSON that the sentences read back with List<core::Event>, so these rows
// exercise that conversion as well.
json::Value Events(const std::vector<core::Event>& events) {
  json::Array list;
  for (const core::Event& event : events) list.push_back(json::ToValue(event));
  return list;
}

// With the event that the user meant: „Planung“, tomorrow at ten.
Params Planning(json::Object more = {}) {
  // The resolved event is added to what the row gives. Its title ends in a bracket, so the
  // sentences that quote it also check the shortening to „Planung“; 09:00 UTC is the 10 o'clock of
  // the expected texts.
  Params params(std::move(more));
  params.Set("resolved", "Planung (Büro)");
  params.Set("resolved_start", "2026-03-12T09:00:00Z");
  return params;
}

// The shape of a request's time parameter when it has an hour. It is unrelated to Grammar::To,
// which words a target.
json::Value To(std::string_view start) { return json::Object{{"start", start}}; }

// Finished actions. A move is told from the stored event, else from the requested time, else as a
// bare "Verschoben." For a creation without a stored event Event gives nothing, so that row
// expects the general sentence.
TEST(Events, WhatBecameOfThem) {
  // Two days ahead of the present, where the languages part: German says "übermorgen", English
  // names the weekday.
  const json::Value stored = json::ToValue(At("Zahnarzt", "2026-03-13T09:30:00+01:00"));
  const json::Value people = json::Array{"Eva", "Max", "Ida"};
  // One more than Notice lists by name, so these four are told as a number while the three above
  // are named.
  const json::Value crowd = json::Array{"Eva", "Max", "Ida", "Ole"};
  // Deletion is checked with notify set and attendees given, and still no message to them is
  // expected; the same parameters on a cancellation add one.
  ExpectSaid({
      {Done("event.create", {{"stored", stored}}), "Termin übermorgen um 9 Uhr 30 eingetragen.",
       "Added to your calendar on Friday at 9:30 AM."},
      {Done("event.create", {{"stored", stored}, {"invited", "Eva"}}),
       "Termin übermorgen um 9 Uhr 30 eingetragen, Eva ist eingeladen.",
       "Added to your calendar on Friday at 9:30 AM; Eva is invited."},
      {Done("event.create", {{"stored", stored}, {"invited", "Eva, Max"}}),
       "Termin übermorgen um 9 Uhr 30 eingetragen, Eva und Max sind eingeladen.",
       "Added to your calendar on Friday at 9:30 AM; Eva and Max are invited."},
      {Done("event.create", {{"stored", stored}, {"dry_run", true}}),
       "Testmodus: Ich würde den Termin übermorgen um 9 Uhr 30 eintragen.",
       "Test mode: I would add it to your calendar on Friday at 9:30 AM."},
      {Done("event.create", {{"time", To("2026-03-12T15:00:00+01:00")}}), "Termin morgen um 15 Uhr eingetragen.",
       "Added to your calendar tomorrow at 3 PM."},

      {Done("event.move", Planning({{"stored", stored}})), "Verschoben: „Zahnarzt“ ist jetzt übermorgen um 9 Uhr 30.",
       "Moved: \"Zahnarzt\" is now on Friday at 9:30 AM."},
      {Done("event.move", Planning({{"time", To("2026-03-16T00:00:00+01:00")}, {"all_day", true}})),
       "Verschoben: „Planung“ ist jetzt am Montag.", "Moved: \"Planung\" is now on Monday."},
      {Done("event.move", Planning({{"time", To("2026-04-03T11:00:00+02:00")}, {"dry_run", true}})),
       "Testmodus: Ich würde „Planung“ auf den 3. April um 11 Uhr verschieben.",
       "Test mode: I would move \"Planung\" to April 3 at 11 AM."},
      {Done("event.move", Planning()), "Verschoben.", "Moved."},

      {Done("event.cancel", Planning({{"notify", true}, {"attendees", people}})),
       "Abgesagt: „Planung“ morgen um 10 Uhr. Eva, Max und Ida bekommen eine Absage.",
       "Cancelled: \"Planung\" tomorrow at 10 AM. Eva, Max and Ida get a cancellation."},
      {Done("event.cancel", Planning({{"notify", true}, {"attendees", crowd}})),
       "Abgesagt: „Planung“ morgen um 10 Uhr. Die 4 Teilnehmer bekommen eine Absage.",
       "Cancelled: \"Planung\" tomorrow at 10 AM. The 4 attendees get a cancellation."},
      {Done("event.delete", Planning({{"notify", true}, {"attendees", people}})),
       "Gelöscht: „Planung“ morgen um 10 Uhr.", "Deleted: \"Planung\" tomorrow at 10 AM."},
      {Done("event.delete", Planning({{"dry_run", true}})), "Testmodus: Ich würde „Planung“ morgen um 10 Uhr löschen.",
       "Test mode: I would delete \"Planung\" tomorrow at 10 AM."},
      {Done("event.delete"), "Gelöscht.", "Deleted."},
  });
}

// Failures first, then requests left in the inbox, then rejections. The rows whose failure is
// not_found show how its meaning depends on the action: with a resolved start the event is gone,
// without one the calendar is unknown.
TEST(Events, WhatDidNotWork) {
  // bad_request has no row in kFailures, so the general calendar sentence is expected; for
  // query.calendar the same failure gives the still more general one.
  core::Action queued = Of("event.delete", kError, Planning({{"failure", "bad_request"}}));
  queued.retry = true;
  ExpectSaid({
      {queued, "Das hat im Kalender nicht geklappt. Ich versuche es nochmal.",
       "That didn't work in the calendar. I'll try again."},
      {Of("event.move", kError, Planning({{"failure", "not_found"}})), "Den Termin gibt es im Kalender nicht mehr.",
       "That event isn't in the calendar anymore."},
      {Of("event.create", kError, {{"failure", "not_found"}}), "Diesen Kalender kenne ich nicht.",
       "I don't know that calendar."},
      {Of("query.calendar", kError, {{"failure", "not_found"}}), "Diesen Kalender kenne ich nicht.",
       "I don't know that calendar."},
      {Of("query.calendar", kError, {{"failure", "bad_request"}}), "Das hat nicht geklappt.", "That didn't work."},

      {Of("event.create", kInbox, {{"why", "invitee"}, {"invite", "Eva"}}),
       "Wen genau soll ich einladen? „Eva“ finde ich nicht mit Mail-Adresse. Ich hab's in den Eingangskorb gelegt.",
       "Who exactly should I invite? I can't find \"Eva\" with an e-mail address. I put it in your inbox."},
      {Of("event.move", kInbox, Planning({{"why", "event_read_only"}, {"organizer", "Eva"}})),
       "„Planung“ ist eine Einladung von Eva, die kann ich nicht ändern. Ich hab's in den Eingangskorb gelegt.",
       "\"Planung\" is an invitation from Eva; I can't change it. I put it in your inbox."},
      {Of("event.move", kInbox, Planning({{"why", "event_read_only"}})),
       "„Planung“ kann ich nicht ändern. Ich hab's in den Eingangskorb gelegt.",
       "I can't change \"Planung\". I put it in your inbox."},
      {Of("event.delete", kInbox, Planning({{"why", "needs_yes"}})),
       "Termine lösche ich nur nach Rückfrage. Ich hab's in den Eingangskorb gelegt.",
       "I only delete events after asking. I put it in your inbox."},
      {Of("event.move", kInbox), "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},

      {Of("event.cancel", kRejected, {{"why", "not_found"}, {"query", "zahnarzt"}, {"when", "morgen "}}),
       "Ich finde morgen keinen Termin „Zahnarzt“.", "I can't find \"zahnarzt\" morgen."},
      {Of("event.cancel", kRejected, {{"why", "not_found"}, {"search_days", 14}}),
       "Ich finde in den nächsten 14 Tagen keinen passenden Termin.",
       "I can't find a matching event in the next 14 days."},
  });
}

TEST(Events, WhatIsInTheCalendar) {
  core::Event trip = At("Ausflug", "2026-03-12T00:00:00+01:00");
  // With this flag the midnight start is not spoken: the trip is told as "morgen", without an
  // hour.
  trip.all_day = true;
  const std::vector<core::Event> one = {At("Planung", "2026-03-12T10:00:00+01:00")};
  // One above the three that are named. The untitled event comes third, so „Ohne Titel“ is still
  // heard, and the last one is only counted.
  const std::vector<core::Event> four = {trip, one.front(), At("", "2026-03-12T14:00:00+01:00"),
                                         At("Chor", "2026-03-12T19:30:00+01:00")};
  const json::Value at = "2026-03-12T10:00:00+01:00";
  // In the row with from and to the period spans five days, so each event is told with its day;
  // the other lists give at most the hour. The user's own wording is not translated, hence
  // "morgen" in English answers.
  ExpectSaid({
      {Done("query.event_search"), "Ich finde in den nächsten 30 Tagen keinen passenden Termin.",
       "I can't find a matching event in the next 30 days."},
      {Done("query.event_search", {{"events", Events(one)}}), "„Planung“ ist morgen um 10 Uhr.",
       "\"Planung\" is tomorrow at 10 AM."},
      {Done("query.event_search", {{"events", Events(four)}}),
       "Ich finde 4 passende Termine: „Ausflug“ morgen, „Planung“ morgen um 10 Uhr und „Ohne Titel“ morgen um 14 Uhr. "
       "Und weitere.",
       "I found 4 matching events: \"Ausflug\" tomorrow, \"Planung\" tomorrow at 10 AM and \"Untitled\" tomorrow at 2 "
       "PM. And more."},

      {Done("query.free_time", {{"at", at}, {"when", "morgen um 10"}}), "Ja, morgen um 10 Uhr bist du frei.",
       "Yes, you're free tomorrow at 10 AM."},
      {Done("query.free_time", {{"when", "morgen"}}), "Ja, morgen hast du keine Termine.",
       "Yes, you have nothing morgen."},
      {Done("query.free_time", {{"at", at}, {"events", Events(one)}}), "Nein, morgen um 10 Uhr hast du „Planung“.",
       "No, tomorrow at 10 AM you have \"Planung\"."},
      {Done("query.free_time", {{"events", Events(one)}}), "Nein, dann hast du einen Termin: 10 Uhr „Planung“.",
       "No, then you have one event: 10 AM \"Planung\"."},
      {Done("query.free_time", {{"when", "diese Woche"},
                                {"from", "2026-03-11T00:00:00+01:00"},
                                {"to", "2026-03-16T00:00:00+01:00"},
                                {"events", Events({trip, four.back()})}}),
       "Nein, diese Woche hast du 2 Termine: morgen „Ausflug“ und morgen 19 Uhr 30 „Chor“.",
       "No, diese Woche you have 2 events: tomorrow \"Ausflug\" and tomorrow 7:30 PM \"Chor\"."},
      {Done("query.free_time", {{"when", "morgen"}, {"events", Events(four)}}),
       "Nein, morgen hast du 4 Termine: „Ausflug“, 10 Uhr „Planung“ und 14 Uhr „Ohne Titel“.",
       "No, morgen you have 4 events: \"Ausflug\", 10 AM \"Planung\" and 2 PM \"Untitled\"."},
  });
}

// Where the parameters are not enough, the general question is expected: for a creation without
// guests and a move without a new time. Done serves to build the rows because Asked does not look
// at the status.
TEST(Events, Questions) {
  const json::Value people = json::Array{"Eva"};
  // Five days ahead, still within reach of the weekday names, so no date is told.
  const json::Value monday = To("2026-03-16T11:00:00+01:00");
  ExpectAsked({
      {Done("event.create", {{"title", "Planung"}, {"invited", "Eva, Max"}, {"time", monday}}),
       "„Planung“ am Montag um 11 Uhr eintragen und Eva und Max einladen?",
       "Add \"Planung\" on Monday at 11 AM and invite Eva and Max?"},
      {Done("event.create", {{"title", "Ausflug"}, {"invited", "Eva"}, {"time", json::Object{{"date", "2026-03-16"}}}}),
       "„Ausflug“ am Montag eintragen und Eva einladen?", "Add \"Ausflug\" on Monday and invite Eva?"},
      {Done("event.create", {{"title", "Planung"}}), "„Planung“ – soll ich das so machen?",
       "\"Planung\" – should I go ahead?"},
      {Done("event.move", Planning({{"time", monday}, {"notify", true}, {"attendees", people}})),
       "„Planung“ morgen um 10 Uhr auf Montag um 11 Uhr verschieben? Eva bekommt eine Nachricht.",
       "Move \"Planung\" tomorrow at 10 AM to Monday at 11 AM? Eva gets an update."},
      {Done("event.move", Planning()), "Soll ich das so machen?", "Should I go ahead?"},
      {Done("event.cancel", Planning({{"notify", true}})),
       "„Planung“ morgen um 10 Uhr absagen? Die Teilnehmer bekommen eine Absage.",
       "Cancel \"Planung\" tomorrow at 10 AM? The attendees get a cancellation."},
      {Done("event.delete", Planning({{"attendees", people}})),
       "„Planung“ morgen um 10 Uhr löschen? Die Teilnehmer bekommen keine Nachricht.",
       "Delete \"Planung\" tomorrow at 10 AM? The attendees won't be told."},
      {Done("event.delete", Planning()), "„Planung“ morgen um 10 Uhr löschen?",
       "Delete \"Planung\" tomorrow at 10 AM?"},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
