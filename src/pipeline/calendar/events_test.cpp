/*
 * Plays dialogues through a whole House and compares each spoken answer, then looks at what the
 * calendar holds or which writes it has recorded. The fixture's calendar joins three sources: one
 * that can be made to fail, the user's own in memory, which takes the changes, and a feed.
 * Requests are made on Wednesday, 11 March 2026, so "morgen" is the 12th. Within a test the state
 * goes on from line to line and from one Expect to the next: a line may answer the question before
 * it or move what an earlier one has moved, so their order matters.
 */
#include "pipeline/calendar/events.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "calendar/memory.h"
#include "calendar/source_for_tests.h"
#include "calendar/target.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

// By the clocks of Berlin, where 11 March 2026 is a Wednesday: "2026-03-12T09:00", or a day.
Time At(std::string_view reading) {
  // Ten characters are a day and get midnight. The "Z" only satisfies the parser: just the reading
  // is taken over and set in Berlin's zone, so "2026-03-12T09:00" is nine o'clock there, not in
  // UTC.
  const std::string_view rest = reading.size() == 10 ? "T00:00:00Z" : ":00Z";
  return Time::At(ParseRfc3339(Format("{}{}", reading, rest)).value().Reading(), kBerlin);
}

// A start without a clock time makes an all-day event. The end is exclusive: from "2026-03-16" to
// "2026-03-18" covers the 16th and the 17th.
core::Event Event(std::string title, std::string_view from, std::string_view to,
                  std::vector<std::string> attendees = {}) {
  return {.title = std::move(title),
          .start = At(from),
          .end = At(to),
          .all_day = from.size() == 10,
          .attendees = std::move(attendees)};
}

// As PolicyForTests, but what is cancelled or deleted needs a yes.
class Careful final : public core::Decider {
 public:
  core::Decision Decide(const core::DecideInput& input) const override {
    core::Decision decision = usual_.Decide(input);
    const std::string& capability = input.intent.capability;
    const bool removes = capability == "event.cancel" || capability == "event.delete";
    // Only a plain go-ahead is replaced, so a stricter verdict of the usual policy stands. Outside
    // a dialogue the yes cannot be asked for, and the command goes to the inbox.
    if (removes && decision.verdict == core::Verdict::kExecute) {
      const bool can_ask = input.request.mode == core::mode::kInteractive;
      decision = {.verdict = can_ask ? core::Verdict::kAsk : core::Verdict::kInbox, .rules = {"M05"}};
    }
    return decision;
  }

 private:
  const PolicyForTests usual_;
};

// What is said, how a model reads it where the rules do not, and what kesp answers.
struct Line {
  const char* said;
  // The capability, then each slot with its words, parted by bars: "event.move | event den
  // Zahnarzt | time um 10".
  const char* intent;
  const char* answer;
};

class EventsTest : public testing::Test {
 protected:
  EventsTest() {
    constexpr std::string_view kCapabilities[] = {"event.cancel",   "event.create",   "event.delete",
                                                  "event.move",     "query.calendar", "query.event_search",
                                                  "query.free_time"};
    // One target serves all of them, so a Handler finds in the same object both the events and the
    // right to change them.
    for (const std::string_view capability : kCapabilities) house_.targets.Bind(std::string(capability), target_);
    house_.road().Add(std::make_unique<Events>(house_.road()));
  }

  void Expect(const std::vector<Line>& dialogue, const std::string& language = "de",
              const core::Mode& mode = core::mode::kInteractive) {
    // `intent_` is set before the request is handled, because the translator reads it at the
    // moment it is called. All lines go to the same house, which is how "Nein" or "Das zweite"
    // finds the question it answers.
    for (const auto& [said, intent, answer] : dialogue) {
      intent_ = intent;
      core::Request request = house_.Request(said);
      request.language = language;
      request.mode = mode;
      EXPECT_EQ(house_.Handle(request).spoken, answer) << said;
    }
  }

  // "Zahnarzt 2026-03-12T15:00..2026-03-12T16:00"
  std::string Stored(std::string_view title) const {
    for (const core::Event& event : *own_->List({}, {At("2026-01-01"), At("2027-01-01")})) {
      // The first event of this title is told, so the tests ask for titles that occur once.
      if (event.title != title) continue;
      // Sixteen characters reach up to the minutes and leave out seconds and offset.
      return Format("{}..{}", Rfc3339(event.start).substr(0, 16), Rfc3339(event.end).substr(0, 16));
    }
    return "";
  }

  // Source and provider at once: what a dialogue changes here is found by its next lines, and
  // Writes() tells which changes were made.
  const std::shared_ptr<calendar::Memory> own_ = std::make_shared<calendar::Memory>();
  // Read anew whenever the feed is asked, as is `failure_` by its source, so a test can set both
  // between two dialogues.
  std::vector<core::Event> feed_;
  std::optional<Error> failure_;  // of the user's own calendar

 private:
  using Sources = std::vector<std::shared_ptr<calendar::Source>>;

  // Made after `own_`, which it shares, and before `target_`, which takes it over; the order of
  // the members has to stay so.
  const Sources sources_ = {
      std::make_shared<calendar::TestSource>("state",
                                             [this](const Context&) -> Result<std::vector<core::Event>> {
                                               // This source never has events of its own. It is
                                               // there to fail while the others still answer.
                                               if (failure_) return *failure_;
                                               return std::vector<core::Event>();
                                             }),
      own_,
      std::make_shared<calendar::TestSource>("feed", [this](const Context&) { return feed_; }),
  };
  // Changes go to `own_` alone, so events of the feed can be found but not changed.
  const std::shared_ptr<calendar::Target> target_ = std::make_shared<calendar::Target>(calendar::Target::Options{
      .sources = sources_,
      .provider = own_,
      .address = [](const std::string& id) { return id + "@example.org"; },
      .zone = kBerlin,
  });
  std::string intent_;
  // Declared before `house_`, which is given its address.
  const Careful policy_;
  House house_{[this](Parts& parts) {
                 parts.services.translate = [this](const Context&, const core::Inquiry&) {
                   return Result<core::Understanding>({.intents = {Read(intent_)}});
                 };
               },
               &policy_};
};

TEST_F(EventsTest, KnowWhichEventIsMeant) {
  own_->Add(Event("Zahnarzt Dr. Weber", "2026-03-12T09:00", "2026-03-12T10:00"));
  // The 13th is the Friday of the dialogue. "Um 8" has to find this event at 20 o'clock, and so
  // does its name together with a wrong hour, 19.
  own_->Add(Event("Abendessen", "2026-03-13T20:00", "2026-03-13T22:00"));
  own_->Add(Event("Teammeeting", "2026-03-18T10:00", "2026-03-18T11:00"));
  own_->Add(Event("Teammeeting", "2026-03-25T10:00", "2026-03-25T11:00"));
  // "Autowerkstatt" fits this title only loosely, so the move is asked about although nobody else
  // takes part.
  own_->Add(Event("Auto waschen", "2026-03-14T11:00", "2026-03-14T12:00"));
  own_->Add(Event("Meeting mit Anna", "2026-04-02T11:00", "2026-04-02T12:00"));
  // Anna is a guest here but part of the title above; "das Meeting mit Anna" has to find the one
  // above alone.
  own_->Add(Event("Konzert", "2026-04-03T20:00", "2026-04-03T22:00", {"Anna"}));
  // The first move takes a Teammeeting from the 18th to the 19th, which is why the question after
  // it and the search for the next one name the 19th. "Das am 25." then picks the other, and its
  // Friday is the 27th, not the 13th.
  Expect({
      // Nothing else is at three, and a name counts more than the hour.
      {"Verschieb den Termin morgen um 15 Uhr auf 17 Uhr",
       "event.move | event den Termin morgen um 15 Uhr | time 17 Uhr",
       "Ich finde morgen um 15 Uhr keinen passenden Termin."},
      {"Sag den Termin am Freitag um 8 ab", "", "„Abendessen“ übermorgen um 20 Uhr absagen?"},
      {"Nein", "", "Okay, verworfen."},
      {"Wann ist das Abendessen am Freitag um 19 Uhr?",
       "query.event_search | event das Abendessen am Freitag um 19 Uhr", "„Abendessen“ ist übermorgen um 20 Uhr."},
      {"Verschieb das Teammeeting nächste Woche auf Donnerstag",
       "event.move | event das Teammeeting nächste Woche | time Donnerstag",
       "Verschoben: „Teammeeting“ ist jetzt am 19. März um 10 Uhr."},
      {"Verschieb das Teammeeting auf Freitag", "",
       "Meinst du „Teammeeting“ am 19. März um 10 Uhr oder „Teammeeting“ am 25. März um 10 Uhr?"},
      {"Das am 25.", "", "Verschoben: „Teammeeting“ ist jetzt am 27. März um 10 Uhr."},
      {"Sag den 9-Uhr-Termin ab", "event.cancel | event den 9-Uhr-Termin",
       "„Zahnarzt Dr. Weber“ morgen um 9 Uhr absagen?"},
      {"Nein", "", "Okay, verworfen."},
      {"Wann ist das nächste Teammeeting?", "query.event_search | event das nächste Teammeeting",
       "„Teammeeting“ ist am 19. März um 10 Uhr."},
      {"Sag das Meeting mit Anna ab", "", "„Meeting mit Anna“ am 2. April um 11 Uhr absagen?"},
      {"Nein", "", "Okay, verworfen."},
      {"Verschieb die Autowerkstatt auf Montag", "",
       "„Auto waschen“ am Samstag um 11 Uhr auf Montag um 11 Uhr verschieben?"},
      {"Nein", "", "Okay, verworfen."},
  });
  // Ids count in the order of adding, so these are the two Teammeetings. All else was answered
  // with "Nein" and must not have been written.
  EXPECT_EQ(own_->Writes(), (std::vector<std::string>{"update mem-3", "update mem-4"}));
}

TEST_F(EventsTest, TellWhetherThereIsTime) {
  // Over by the time of the requests, so "heute noch" has to be free in spite of it.
  own_->Add(Event("Frühstück", "2026-03-11T08:00", "2026-03-11T09:00"));
  // Tells "ab 15 Uhr" from "um 15 Uhr": the first window reaches on to the film at 17, the second
  // ends before it.
  own_->Add(Event("Kino", "2026-03-13T17:00", "2026-03-13T19:00"));
  own_->Add(Event("Messe", "2026-03-19", "2026-03-21"));
  // The last two lines belong together: without a time the question is "Wann?", and "Freitagabend"
  // alone completes it.
  Expect({
      {"Hab ich nächste Woche Zeit?", "", "Nein, nächste Woche hast du einen Termin: am 19. März „Messe“."},
      {"Bin ich am Freitag ab 15 Uhr frei?", "", "Nein, am Freitag ab 15 Uhr hast du einen Termin: 17 Uhr „Kino“."},
      {"Bin ich am Freitag um 15 Uhr frei?", "", "Ja, übermorgen um 15 Uhr bist du frei."},
      {"Bin ich heute noch frei?", "", "Ja, heute hast du keine Termine."},
      {"Hab ich Zeit?", "query.free_time", "Wann?"},
      {"Freitagabend", "", "Nein, Freitagabend hast du einen Termin: 17 Uhr „Kino“."},
  });
}

TEST_F(EventsTest, MoveWhatWasSaid) {
  // Two hours long, which each move has to keep unless another length is said.
  own_->Add(Event("Zahnarzt", "2026-03-12T09:00", "2026-03-12T11:00"));
  own_->Add(Event("Urlaub", "2026-03-16", "2026-03-18"));
  // The Zahnarzt goes from the 12th at 9 to 15 o'clock, then to 8, and by a week to the 19th. Ten
  // days earlier would be the 9th, before the day of the request, so "Wann?" comes again, still
  // for the same event; one day earlier gives the 18th.
  Expect({
      {"Verschieb den Zahnarzt auf morgen Nachmittag", "", "Um wie viel Uhr?"},
      {"Um drei", "", "Verschoben: „Zahnarzt“ ist jetzt morgen um 15 Uhr."},
      {"Verschieb den Zahnarzt auf 8 Uhr", "", "Verschoben: „Zahnarzt“ ist jetzt morgen um 8 Uhr."},
      {"Verschieb den Zahnarzt auf Montag oder Dienstag", "event.move | event den Zahnarzt | time Montag oder Dienstag",
       "Wann?"},
      {"Nein", "", "Okay, verworfen."},
      {"Verschieb den Zahnarzt um eine Woche", "event.move | event den Zahnarzt | time um eine Woche",
       "Verschoben: „Zahnarzt“ ist jetzt am 19. März um 8 Uhr."},
      {"Verschieb den Zahnarzt", "event.move | event den Zahnarzt", "Wann?"},
      {"Zehn Tage früher", "", "Wann?"},
      {"Einen Tag früher", "", "Verschoben: „Zahnarzt“ ist jetzt am 18. März um 8 Uhr."},
      {"Verschieb den Urlaub auf Dienstag", "", "Verschoben: „Urlaub“ ist jetzt am Dienstag."},
  });
  // Still two hours, after four moves.
  EXPECT_EQ(Stored("Zahnarzt"), "2026-03-18T08:00..2026-03-18T10:00");
  // Two days as before: Tuesday the 17th and the 18th, with the exclusive end on the 19th.
  EXPECT_EQ(Stored("Urlaub"), "2026-03-17T00:00..2026-03-19T00:00");
  Expect({{"Mach den Zahnarzt um 10, eine halbe Stunde lang",
           "event.move | event den Zahnarzt | time um 10 | duration eine halbe Stunde",
           "Verschoben: „Zahnarzt“ ist jetzt am 18. März um 10 Uhr."},
          {"Verschieb den Urlaub auf 14 Uhr", "", "Verschoben: „Urlaub“ ist jetzt am Dienstag um 14 Uhr."}});
  // The half hour that was said replaces the two hours.
  EXPECT_EQ(Stored("Zahnarzt"), "2026-03-18T10:00..2026-03-18T10:30");
  // With a clock time the all-day event becomes one of an hour on its own day, instead of keeping
  // its length of two days.
  EXPECT_EQ(Stored("Urlaub"), "2026-03-17T14:00..2026-03-17T15:00");
}

TEST_F(EventsTest, CreateWhatWasSaid) {
  // The lines about the Grillen form one command. "Carla" takes the place of Wibbi while Anna and
  // Peter are kept, then Peter is asked about, and only the final "Ja" creates the event. Ben ends
  // in the inbox without a question.
  Expect({
      {"Termin morgen um 10 Workshop für drei Stunden", "", "Termin morgen um 10 Uhr eingetragen."},
      {"Termin Urlaub über Ostern", "", "Termin am 3. April für 4 Tage eingetragen."},
      {"Termin Geburtstag von Helga am 3. Mai", "", "Termin am 3. Mai eingetragen."},
      {"Termin Messe ab Montag für drei Tage", "", "Termin am Montag für 3 Tage eingetragen."},
      {"Termin Umzug ab Montag ganztägig", "", "Termin am Montag eingetragen."},
      {"Termin beim Friseur morgen um 9", "", "Termin morgen um 9 Uhr eingetragen."},
      {"Termin Budget für April morgen um 8 im Vereinskalender", "", "Diesen Kalender kenne ich nicht."},
      {"Lade Anna, Wibbi und Peter zum Grillen morgen um 18 Uhr ein",
       "event.create | title Grillen | time morgen um 18 Uhr | invite Anna, Wibbi und Peter", "Meinst du Wibke?"},
      {"Nein, Carla", "", "Meinst du Peter Alt oder Peter Neu?"},
      {"Den zweiten", "", "„Grillen“ morgen um 18 Uhr eintragen und Anna, Carla und Peter_neu einladen?"},
      {"Ja", "", "Termin morgen um 18 Uhr eingetragen, Anna, Carla und Peter_neu sind eingeladen."},
      {"Lade Ben zum Grillen morgen um 18 Uhr ein", "event.create | title Grillen | time morgen um 18 Uhr | invite Ben",
       "Wen genau soll ich einladen? „Ben“ finde ich nicht mit Mail-Adresse. Ich hab's in den Eingangskorb gelegt."},
  });
  EXPECT_EQ(Stored("Workshop"), "2026-03-12T10:00..2026-03-12T13:00");
  // Good Friday, 3 April, to Easter Monday, the 6th: four days, with the exclusive end on the 7th.
  EXPECT_EQ(Stored("Urlaub"), "2026-04-03T00:00..2026-04-07T00:00");
  EXPECT_EQ(Stored("Messe"), "2026-03-16T00:00..2026-03-19T00:00");
  EXPECT_EQ(Stored("Umzug"), "2026-03-16T00:00..2026-03-17T00:00");
  // Without a length an event takes an hour, and where only "beim Friseur" is said the title keeps
  // the word "Termin".
  EXPECT_EQ(Stored("Termin beim Friseur"), "2026-03-12T09:00..2026-03-12T10:00");
}

// Other people's events, those of feeds, and calendars that are away.
TEST_F(EventsTest, ChangeOnlyWhatMayBeChanged) {
  // Because of Anna every move of this event needs a yes, and the question says that she gets an
  // update.
  own_->Add(Event("Planung", "2026-03-12T09:00", "2026-03-12T10:00", {"Anna"}));
  core::Event invitation = Event("Elternabend", "2026-03-13T19:00", "2026-03-13T20:00");
  invitation.read_only = true;
  invitation.organizer = "Eva";
  own_->Add(invitation);
  // Two of the same name, so that the speaker first has to choose and only then hears that the
  // chosen one cannot be changed.
  feed_ = {Event("Training", "2026-03-12T18:00", "2026-03-12T19:00"),
           Event("Training", "2026-03-14T18:00", "2026-03-14T19:00")};
  Expect(
      {
          {"Move the planning to Friday", "event.move | event Planung | time Friday",
           "Move \"Planung\" tomorrow at 9 AM to Friday at 9 AM? Anna gets an update."},
          {"Yes", "", "Moved: \"Planung\" is now on Friday at 9 AM."},
      },
      "en");
  Expect({
      {"Sag den Elternabend ab", "",
       "„Elternabend“ ist eine Einladung von Eva, die kann ich nicht ändern. Ich hab's in den Eingangskorb gelegt."},
      {"Sag das Training ab", "", "Meinst du „Training“ morgen um 18 Uhr oder „Training“ am Samstag um 18 Uhr?"},
      {"Das zweite", "",
       "Dein Kalender ist nur lesbar, ändern kann ich darin nichts. Ich hab's in den Eingangskorb gelegt."},
  });
  // Nobody can be asked in this mode, so both commands go to the inbox, each with its own
  // explanation.
  Expect(
      {
          {"Verschieb die Planung auf Montag", "",
           "Termine mit anderen verschiebe ich nur nach Rückfrage. Ich hab's in den Eingangskorb gelegt."},
          {"Sag die Planung ab", "", "Termine sage ich nur nach Rückfrage ab. Ich hab's in den Eingangskorb gelegt."},
      },
      "de", core::mode::kOneWay);
  // From here on one source fails. Neither "free" nor "not found" may be concluded from the
  // sources that still answer.
  failure_ = calendar::Failed("auth", "expired");
  Expect({
      {"Bin ich morgen frei?", "", "Der Kalender lässt mich nicht rein, die Anmeldung muss erneuert werden."},
      {"Sag die Planung ab", "", "Der Kalender lässt mich nicht rein, die Anmeldung muss erneuert werden."},
  });
  // The move with Anna's update is the only write; the refused, the noted and the failed commands
  // have left no trace in the calendar.
  EXPECT_EQ(own_->Writes(), std::vector<std::string>{"update mem-1 notify"});
}

// Without a calendar events are only noted, and can be asked for.
TEST(Events, PromiseNothingWithoutACalendar) {
  // No calendar target is bound, so `caps_` stays empty: Create goes on and the event is noted,
  // while Change refuses.
  House house;
  house.road().Add(std::make_unique<Events>(house.road()));
  // The first line makes the event that the second one finds, so both need the same house.
  const std::pair<const char*, const char*> dialogue[] = {
      {"Termin morgen um 10 Zahnarzt", "Termin morgen um 10 Uhr eingetragen."},
      {"Bin ich morgen um 10 frei?", "Nein, morgen um 10 Uhr hast du „Zahnarzt“."},
      {"Verschieb den Zahnarzt auf Freitag",
       "Dafür ist bei mir kein Kalender angebunden. Ich hab's in den Eingangskorb gelegt."},
  };
  for (const auto& [said, answer] : dialogue) EXPECT_EQ(house.Handle(house.Request(said)).spoken, answer) << said;
}

}  // namespace
}  // namespace kesp::pipeline
