/*
 * Turns the tokens of a German time expression into a Phrase, or into a German message that quotes
 * the word where reading stopped. ReadPhrase offers the current place to the readers in the order
 * of kReaders. One that fits notes its find in phrase_ and moves the place on, one that does not
 * returns false and leaves the words to the next. The readers work together through place_,
 * phrase_ and until_: a word such as "bis" only sets until_, and a later reader has to supply what
 * it points to.
 */
#include "lang/time/grammar.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/reader.h"

namespace kesp::lang::time {
namespace {

// The first that takes the next words decides what they are: "vor" is the event's before it is the clock's.
constexpr bool (Reader::* kReaders[])() = {
    &Reader::ReadFiller,     //
    &Reader::ReadCondition,  //
    &Reader::ReadSpecial,    //
    &Reader::ReadSeries,     //
    &Reader::ReadEvent,      //
    &Reader::ReadHoliday,    //
    &Reader::ReadUntil,      //
    &Reader::ReadFrom,       //
    &Reader::ReadSpan,       //
    &Reader::ReadOffset,     //
    &Reader::ReadPeriod,     //
    &Reader::ReadLength,     //
    &Reader::ReadClock,      //
    &Reader::ReadDaypart,    //
    &Reader::ReadDay,
};

// Compared with a token's text, so these are in lower case. What follows one of them is taken as
// the name of the event.
constexpr std::string_view kMeetings[] = {"termin",    "meeting",  "besprechung", "call",
                                          "telefonat", "gespräch", "treffen"};

constexpr struct {
  std::string_view word;
  // Must not be 0, which ReadEvent takes as "no routine".
  int hour;
} kRoutines[] = {
    {"mittagessen", 13},
};

// Said as "gestern" is.
constexpr Form kPast[] = {
    "am? letzten|vergangenen|vorigen W",
    "letzte|letzten|letztes|vergangene|vergangenen|vorige|vorigen woche|wochenende|monat|jahr",
};

}  // namespace

// A reader that returns true must have moved the place, or the loop would not end.
std::expected<Phrase, std::string> ReadPhrase(const Tokens& tokens, const Language& language) {
  if (tokens.size() == 0) return std::unexpected("leerer Ausdruck");
  Reader reader(tokens, language);
  while (!reader.AtEnd()) {
    if (!std::ranges::any_of(kReaders, [&reader](auto read) { return (reader.*read)(); })) {
      return std::unexpected("nicht verstanden: " + text::Quote(tokens[reader.place()].source));
    }
  }
  // "bis wenn" has no target either, but ReadCondition has marked it as unsupported, and that is
  // the better answer.
  if (reader.expects_end() && !reader.phrase().unsupported) return std::unexpected("„bis“ ohne Ziel");
  return std::move(reader.phrase());
}

bool Reader::ReadFiller() {
  if (Is(0, "spätestens", "spaetestens")) {
    until_ = true;
    return Take(1);
  }
  if (place_ == 0 && Is(0, "auf")) return Take(1);  // "auf sieben", cut from a sentence
  return Is(0, Word::kFiller) && Take(1);
}

bool Reader::ReadCondition() {
  if (!Is(0, "wenn", "falls", "sowie", "sobald")) return false;
  phrase_.unsupported = true;
  // Takes all that is left, so the words of the condition are not read as times.
  return Take(tokens_.size() - place_);
}

bool Reader::ReadSpecial() {
  // One special word for each phrase: the second "bald" of "bald bald" finds no reader.
  if (phrase_.special != Special::kNone) return false;
  for (const Form& form : kPast) {
    const Match match = Find(form);
    if (!match || NthWeekdayAt(match.length - 2)) continue;  // "am letzten Freitag im März"
    phrase_.special = Special::kPast;
    return Take(match.length);
  }
  // Whether or not "am" was said, length - 2 above is the place of "letzten": 3 - 2 = 1 with it, 2
  // - 2 = 0 without.
  if (!Is(0, Word::kSpecial)) return false;
  phrase_.special = static_cast<Special>(At(0).value);
  // "bis eod" is complete here, so until_ is cleared and ReadPhrase does not ask for a target.
  // After "bis später" it stays set, and the phrase is refused.
  if (phrase_.special == Special::kEod && until_) {
    until_ = false;
    phrase_.deadline = true;
  }
  return Take(1);
}

// An optional length, "vor" or "nach", an article, then a meeting or a routine. phrase_ stays as
// it was until all of this has matched, so later readers can still try "viertel vor 8".
bool Reader::ReadEvent() {
  const Said<Duration> offset = LengthAt(0);
  size_t k = offset.length;
  if (!Is(k, "vor", "nach") || !Is(k + 1, "dem", "der", "den")) return false;
  EventSpec event = {.before = Is(k, "vor")};
  if (offset) event.offset = offset.value;
  k += 2;

  for (const auto& [word, hour] : kRoutines) {
    if (Is(k, word)) event.routine = hour;
  }
  if (event.routine == 0 && !Contains(kMeetings, At(k).text)) return false;
  ++k;
  if (event.routine == 0) {
    if (Is(k, "mit")) ++k;
    // The name runs to a comma or the end, so "nach dem Meeting mit Anna, um 5" leaves the clock
    // to be read.
    for (; place_ + k < tokens_.size() && !Is(k, ","); ++k) {
      // "q3" is two tokens, but one word of the name.
      if (At(k).source.data() == At(k - 1).source.data()) continue;
      if (!event.name.empty()) event.name += ' ';
      event.name += At(k).source;
    }
  }
  phrase_.event = std::move(event);
  return Take(k);
}

bool Reader::ReadHoliday() {
  if (Is(0, "zwischen") && Is(1, "den") && Is(2, "jahren")) {
    phrase_.hol_rel = {.rel = Relation::kBetweenYears};
    return Take(3);
  }
  const bool over = Is(0, "über", "ueber");
  if (!over && !Is(0, "vor", "nach")) return false;
  const Relation relation = over ? Relation::kOver : Is(0, "vor") ? Relation::kBefore : Relation::kAfter;
  if (Is(1, Word::kHoliday)) {
    // The weekday has been read before and keeps its place in phrase_.day. Days -7 to -1 are the
    // week that ends before the holiday, 1 to 7 the one that begins after it, and off_days is the
    // first of them.
    if (!over && phrase_.day && phrase_.day->IsPlainWeekday()) {  // "Montag nach Ostern"
      phrase_.day->kind = DaySpec::Kind::kHoliday;
      phrase_.day->holiday = At(1).text;
      phrase_.day->off_days = relation == Relation::kBefore ? -7 : 1;
      return Take(2);
    }
    phrase_.hol_rel = {.rel = relation, .holiday = At(1).text};
    return Take(2);
  }
  if (over || !Is(1, "den") || !Is(2, "feiertagen")) return false;
  phrase_.hol_rel = {.rel = relation, .holiday = language_.christmas};
  return Take(3);
}

bool Reader::ReadUntil() {
  const Match match = Find("bis spätestens|spaetestens? zum|zur?");
  if (!match) return false;
  // Only a mark: the target is left to a reader that comes later, and ReadPhrase refuses the
  // phrase if none has used it.
  until_ = true;
  return Take(match.length);
}

bool Reader::ReadFrom() {
  if (Is(0, "ab")) phrase_.ab = true;
  return Is(0, "ab", "von", "vom") && Take(1);
}

bool Reader::InRange() const {
  // Only the token just before the place counts, so ask before taking the next words.
  const std::string_view before = place_ > 0 ? tokens_[place_ - 1].text : "";
  return before == "von" || before == "vom" || before == "ab" || before == "bis";
}

}  // namespace kesp::lang::time
