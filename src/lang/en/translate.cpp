/*
 * Turns an English time phrase into German in stages, all on one string. The phrase is folded and
 * loses its end marks and hyphens; then TranslateNouns exchanges phrases, numbers and nouns and
 * sets a blank on both sides of every word. The table of regex rules reworks months, days, clock
 * times and series in its own order, so that later rules read what earlier ones wrote.
 * TranslateRest comes last and handles slash dates, articles and connectives. The steps share one
 * Translation, in which they leave the chosen readings, an error and the second reading of a date.
 */
#include "lang/en/translate.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "lang/en/time_words.h"
#include "lang/time/tokens.h"
#include "lang/time/words.h"

namespace kesp::lang::en {
namespace {

using time::Classify;
using time::English;
using time::IsDigit;
using time::TakeWord;
using time::Word;

Word KindOf(std::string_view word) { return Classify(word, English()).word; }
// The rewrites also call this for minute groups that matched nothing and count on 0 for them:
// "5pm" has to become 17:00.
int NumberOf(std::string_view digits) { return Classify(digits, English()).value; }

// Keeps the view and copies no characters, so `rule` must outlive the Translation, as the literals
// passed here do.
void AddRule(Translation& translation, std::string_view rule) {
  if (!Contains(translation.rules, rule)) translation.rules.push_back(rule);
}

// A time of 24 hours. The "h" tells it from a clock of twelve until the end.
std::string FixedTime(int hour, int minute) { return Format("{}h{:02}", hour, minute); }

// The shortest form is "9h00", with the "h" third from the end. The digit in front is needed too,
// since "other" also has its "h" in that place.
bool IsFixedTime(std::string_view word) {
  return word.size() >= 4 && word[word.size() - 3] == 'h' && IsDigit(word.front());
}

// German leaves the half of the day open when it says a time in words alone.
std::string SpokenClock(int hour, int minute) {
  // The hour that "halb" and "vor" count towards. After 12 comes 1: 12 % 12 + 1 is 1, so 12:30 is
  // "um halb 1", and 11 % 12 + 1 is 12.
  const int next = hour % 12 + 1;
  switch (minute) {
    case 0: return Format("um {}", hour);
    case 15: return Format("um viertel nach {}", hour);
    case 30: return Format("um halb {}", next);
    case 45: return Format("um viertel vor {}", next);
    default: break;
  }
  // 5:20 is "um 20 nach 5"; 5:40 is 60 - 40 before the next hour, "um 20 vor 6".
  return minute < 30 ? Format("um {} nach {}", minute, hour) : Format("um {} vor {}", 60 - minute, next);
}

// "march 5" and "5 march" are "5. märz". Of two numbers the second is an hour, but not in "at 9 march 5".
std::string RewriteDate(const Match& match, Translation&) {
  const bool hour_first = match.Has("at") && match.Has("day") && match.Has("number");
  if (hour_first) {
    return Format("{} {} {}. {}{} ", match["at"], match["day"], match["number"], match["month"], match["year"]);
  }
  // Without "at" the number in front is the day. `rest` goes back with its own blanks, so "9 march
  // 5" gives "9. märz 5", and the 5 is left to be the hour.
  if (match.Has("day")) return Format("{} {}. {}{}", match["at"], match["day"], match["month"], match["rest"]);
  // A month alone stays as it is for the later rules on its beginning, middle and end.
  if (!match.Has("number")) return std::string(match[0]);
  // The match has taken the blank behind the number or year. It is written again here, or the next
  // word would stick to the date.
  return Format("{} {}. {}{} ", match["at"], match["number"], match["month"], match["year"]);
}

// "7 in the evening" is "7pm".
std::string RewriteDaypart(const Match& match, Translation& translation) {
  const int hour = NumberOf(match[1]);
  const std::string_view daypart = match[3];
  // "12 morgens" is left open instead of being made noon or midnight.
  if (hour < 1 || hour > 12 || (hour == 12 && daypart == "morgens")) return std::string(match[0]);
  if (hour == 12 && daypart == "nachts") {  // the midnight that ends the day
    // The am and pm results below get this code from RewriteHalfOfDay. A time that is already
    // fixed passes that rule by, so the code is added here.
    AddRule(translation, "US-C1");
    return " " + FixedTime(24, NumberOf(match[2]));
  }
  // Night before six is early: 3 gives "3:00am" and 11 gives "11:00pm". RewriteHalfOfDay comes
  // later in the table and turns both into fixed times.
  const bool is_early = daypart == "morgens" || (daypart == "nachts" && hour < 6);
  return Format(" {}:{:02}{}", hour, NumberOf(match[2]), is_early ? "am" : "pm");
}

// "7 to 9pm" begins in the evening, "9 to 5pm" in the morning: within the twelve hours before its end.
std::string RewriteStart(const Match& match, Translation&) {
  const int hour = NumberOf(match[1]);
  if (hour < 1 || hour > 12) return std::string(match[0]);
  // Modulo 12 makes twelve the first hour of its half. "7 to 9pm" has 7 < 9, the same half, so
  // 7pm. "9 to 5pm" fails 9 < 5, so the other half, 9am. "12 to 1pm" has 0 < 1, so 12pm.
  const bool same_half = hour % 12 < NumberOf(match[4]) % 12;
  // Only the start gets a new "am" or "pm"; the end keeps its own inside match[5].
  return Format(" {}{}{} {} {}{}", hour, match[2], same_half == (match[6] == "p") ? "pm" : "am", match[3], match[4],
                match[5]);
}

// Settles "5pm" or "12:30am" as a time of 24 hours. An hour outside 1 to 12 sets the error and
// stays in the text, as in "13pm". match[0] begins with a blank, so the message has none of its
// own after the colon.
std::string RewriteHalfOfDay(const Match& match, Translation& translation) {
  const int hour = NumberOf(match[1]);
  const int minute = NumberOf(match[2]);
  if (hour < 1 || hour > 12 || minute > 59) {
    translation.error = Format("invalid clock time:{}", match[0]);
    return std::string(match[0]);
  }
  AddRule(translation, "US-C1");
  if (match[3] == "a" && hour == 12 && minute == 0) return " mitternacht";
  // hour % 12 turns 12 into 0 before the half is added: "12:30am" is 0h30, "12pm" is 12h00 and
  // "5pm" is 17h00.
  return " " + FixedTime(hour % 12 + (match[3] == "p" ? 12 : 0), minute);
}

// Meets only times that no "am" or "pm" has settled, as the "h" keeps the others out of its
// pattern. Hours 1 to 12 become words that leave the half of the day open; 0 and 13 to 23 have one
// meaning and stay in digits.
std::string RewriteClock(const Match& match, Translation& translation) {
  const int hour = NumberOf(match[1]);
  const int minute = NumberOf(match[2]);
  if (hour > 23 || minute > 59) {
    translation.error = Format("invalid clock time: {}", match[0]);
    return std::string(match[0]);
  }
  return hour == 0 || hour > 12 ? Format("{}:{:02}", hour, minute) : SpokenClock(hour, minute);
}

// "quarter to five", "at ten to five".
std::string RewriteBefore(const Match& match, Translation&) {
  // The quarter rule has an empty first group, so that minutes and hour have the same group
  // numbers in each pattern that leads here.
  const int minutes = match[2] == "quarter" ? 15 : NumberOf(match[2]);
  const int hour = NumberOf(match[3]);
  // The hour before 5 is 28 % 24 = 4. Before 1 it is 12 and not 0, because RewriteClock takes 0:45
  // for a time of 24 hours but leaves the half of 12:45 open. "quarter to 1" thus becomes "12:45"
  // and then "um viertel vor 1".
  return Format("{}{}:{}{}", match[1], hour == 1 ? 12 : (hour + 23) % 24, 60 - minutes, match[4]);
}

// The pattern may name any DAY and any MONTH.
Expression Pattern(std::string text) {
  constexpr std::string_view kNames[][2] = {
      {"DAY", "montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag"},
      {"MONTH", "januar|februar|märz|april|mai|juni|juli|august|september|oktober|november|dezember"},
  };
  for (const auto& [name, words] : kNames) {
    const size_t place = text.find(name);
    // Only the first DAY and the first MONTH are replaced, and by bare alternatives. A pattern can
    // therefore hold each name once and needs a group around it.
    if (place != std::string::npos) text.replace(place, name.size(), words);
  }
  return Expression(std::move(text));
}

// The place in the table is part of a rule's meaning. In "at 10 to 11am" the am rules first make
// "10h00 to 11h00", a span, and the later rule for "at 10 to 5" no longer fits. Moved ahead of
// them, it would read 10:50. Check the neighbours before moving or adding a rule.
struct Rule {
  std::array<std::string_view, 4> clues;  // one of them is in every text that fits; a digit when there is none
  Expression pattern;
  std::string_view replacement;                                  // $1 is what the first group holds
  // Has to give back all that the match covers, outer blanks included, because Apply drops the
  // whole matched stretch.
  std::string (*rewrite)(const Match&, Translation&) = nullptr;  // in place of a replacement
  bool of_ringing = false;                                       // only for reminders and alarms
};

// They work one after the other on a text in which nouns are German, numbers digits, and words stand between blanks.
const Rule kRules[] = {
    // Series by the month
    {{"monat "},
     Pattern(R"(\b(?:the |every )?(\d)\. and (?:the )?(\d)\. (DAY)s? (?:of|in) (?:the|every|each) monat\b)"),
     "jeden $1. und $2. $3 im monat"},
    {{"monat "},
     Pattern(R"(\b(?:the |every )?(\d\.|last) (DAY)s? (?:of|in) (?:the|every|each) monat\b)"),
     "jeden $1 $2 im monat"},
    {{"monat "}, Pattern(R"(\b(?:every|each) monat (?:on )?(?:the )?(\d\.|last) (DAY)\b)"), "jeden $1 $2 im monat"},
    {{"monat "}, Pattern(R"(\b(?:every|each) monat (?:on )?(?:the )?(\d{1,2}\.) )"), "jeden monat am $1 "},
    {{"monat "},
     Pattern(R"(\b(?:the )?(\d{1,2}\.) and (?:the )?(\d{1,2}\.) (?:of|in) (?:the|every|each) monat\b)"),
     "jeden monat am $1 und $2"},
    {{"monat "}, Pattern(R"(\b(?:the )?(\d{1,2}\.) (?:of|in) (?:every|each) monat\b)"), "jeden monat am $1"},

    // Days
    {{"after next "}, Pattern(R"(\b(DAY) after next\b)"), "übernächsten $1"},
    {{"from now "},
     Pattern(R"(\b(an?|eine halbe|\d+) (minuten?|stunden?|tag(?:en)?|wochen?|monat(?:en)?|jahr(?:en)?) from now\b)"),
     "in $1 $2"},
    {{"from ", "after "},
     Pattern(R"(\b(a|\d+) (tag(?:en)?|wochen?|monat(?:en)?|jahr(?:en)?) (?:from|after) )"
             R"(((?:next |this )?(?:DAY)|heute|morgen|übermorgen)\b)"),
     "$3 in $1 $2"},
    {{". of "}, Pattern(R"(\b(\d{1,2}\.) of (MONTH)\b)"), "$1 $2"},
    {{},
     Pattern(R"((?P<at> (?:at|around))?(?: (?P<day>\d{1,2})\.?)? (?P<month>MONTH)\b)"
             R"((?P<rest>(?: (?P<number>\d{1,2})\.?(?:(?: ,)?(?P<year> \d{4}))? )?))"),
     "",
     RewriteDate},
    {{"from ", "after "},
     Pattern(R"(\b(a|\d+) (tag(?:en)?|wochen?) (?:from|after) +(?:the )?(\d{1,2}\.(?: (?:MONTH))?) )"),
     "am $3 in $1 $2 "},
    {{"early ", "of "}, Pattern(R"(\b(?:early|beginning of|start of) (MONTH)\b)"), "anfang $1"},
    {{"mid"}, Pattern(R"(\b(?:mid|middle of) (MONTH)\b)"), "mitte $1"},
    {{"late ", "of "}, Pattern(R"(\b(?:late|end of) (MONTH)\b)"), "ende $1"},
    {{"spätestens "}, Pattern(R"(^ (?:by )?(.+) spätestens $)"), " by $1 "},

    // Times of day
    {{"half "}, Pattern(R"(\bhalf (?:past|after) (\d{1,2})([ ap]))"), "$1:30$2"},
    {{"quarter "}, Pattern(R"(\b(?:a )?quarter (?:past|after) (\d{1,2})([ ap]))"), "$1:15$2"},
    {{"quarter "}, Pattern(R"(\b()(?:a )?(quarter) (?:to|of|till|before) (\d{1,2})([ ap]))"), "", RewriteBefore},
    {{"past ", "after "}, Pattern(R"(\b5(?: minuten)? (?:past|after) (\d{1,2})([ ap]))"), "$1:05$2"},
    {{"past ", "after "}, Pattern(R"(\b(10|20|25)(?: minuten)? (?:past|after) (\d{1,2})([ ap]))"), "$2:$1$3"},
    {{"to ", "of ", "till ", "before "},
     Pattern(R"((^ |\b(?:at|around|by|heute|morgen|DAY) )(5|10|20|25)(?: minuten)? )"
             R"((?:to|of|till|before) (\d{1,2})([ ap]))"),
     "",
     RewriteBefore,
     true},
    {{"0 "}, Pattern(R"(\b(\d{1,2}) 0 (\d)\b)"), "$1:0$2"},
    {{}, Pattern(R"(^ (\d{1,2}) ([0-5]\d) $)"), " $1:$2 "},
    {{}, Pattern(R"(\b(at|by|from|until|till|to|around) (\d{1,2})[ .]([0-5]\d) )"), "$1 $2:$3 "},
    {{"heute abends "}, Pattern(R"(\bheute abends (at|around) ([1-3])\b)"), "heute nachts $1 $2"},
    {{"heute abends "}, Pattern(R"(\b([1-3](?::\d{2})?) heute abends\b)"), "$1 heute nachts"},
    {{"s "}, Pattern(R"( (\d{1,2})(?::(\d{2}))? (morgens|nachmittags|abends|nachts)\b)"), "", RewriteDaypart},
    {{"m "},
     Pattern(R"( (\d{1,2})((?::\d{2})?) (to|bis|and|until|till) (\d{1,2})((?::\d{2})? ?([ap])\.?m\b))"),
     "",
     RewriteStart},
    {{"m "}, Pattern(R"( (\d{1,2})(?:[:. ](\d{2}))? ?([ap])\.?m\b)"), "", RewriteHalfOfDay},
    {{"to ", "of ", "till ", "before "},
     Pattern(R"(\b((?:at|around|by) )(5|10|20|25)(?: minuten)? (?:to|of|till|before) (\d{1,2})( ))"),
     "",
     RewriteBefore},
    {{"to "}, Pattern(R"(^ (\d{1,2}(?:[:h]\d{2})?) to )"), " from $1 to "},
    {{"between "}, Pattern(R"(\bbetween (?:the )?(\S+) and (?:the )?(\S+))"), "from $1 to $2"},
    {{":"}, Pattern(R"(\b(\d{1,2}):(\d{2})\b)"), "", RewriteClock},

    // Calendar weeks, but not "next week nine oh five"
    {{"woche "}, Pattern(R"(\bwoche (\d{1,2}) )"), "kw $1 "},

    // Series by other lengths
    {{"every "}, Pattern(R"(\bevery (\d+) (?:wochen? )?(?:on )?(DAY)s?\b)"), "alle $1 wochen am $2"},
    {{"every "}, Pattern(R"(\bevery (\d+) tag(?:en)?\b)"), "alle $1 tage"},
    {{"every "}, Pattern(R"(\bevery (\d+) wochen?\b)"), "alle $1 wochen"},
    {{"every "}, Pattern(R"(\bevery (\d+) monat(?:en)?\b)"), "alle $1 monate"},
};

// Spares the regex search when no clue is there. A clue that is wrong for some fitting text
// silently turns the rule off for it. Clues may count on the blank behind the last word: "m "
// finds "5pm" at the end of the text.
bool MayFit(const Rule& rule, std::string_view text) {
  if (rule.clues.front().empty()) return std::ranges::any_of(text, IsDigit);
  // Unfilled places in the array are empty, and every text contains an empty string, so they must
  // not count.
  return std::ranges::any_of(rule.clues,
                             [text](std::string_view clue) { return !clue.empty() && text.contains(clue); });
}

void AppendReplacement(std::string_view replacement, const Match& match, std::string& text) {
  for (size_t place = 0; place < replacement.size(); ++place) {
    if (replacement[place] == '$') {
      // Exactly one digit belongs to the "$", so groups go up to 9 and what follows is plain text:
      // "$1:0$2" makes "9:05" of 9 and 5.
      text += match[static_cast<size_t>(replacement[++place] - '0')];
    } else {
      text += replacement[place];
    }
  }
}

// Puts the text together anew from the stretches between the matches and what replaces them. All
// matches are found first, so a rule does not read its own output.
void Apply(const Rule& rule, std::string& text, Translation& translation) {
  if (!MayFit(rule, text)) return;
  const std::vector<Match> matches = rule.pattern.FindAll(text);
  if (matches.empty()) return;
  std::string rewritten;
  size_t copied = 0;
  for (const Match& match : matches) {
    // start() counts in the old text, which must stay unchanged until the loop is done.
    rewritten.append(text, copied, match.start() - copied);
    if (rule.rewrite) {
      rewritten += rule.rewrite(match, translation);
    } else {
      AppendReplacement(rule.replacement, match, rewritten);
    }
    copied = match.start() + match[0].size();
  }
  text = rewritten.append(text, copied);
}

// A hyphen joins words as in "twenty-five"; between others it means "to".
std::string WithoutHyphens(std::string_view text) {
  constexpr std::string_view kJoined[] = {"twenty", "thirty", "forty", "fifty", "mid", "all"};
  std::string words;
  words.reserve(text.size());
  for (const char character : text) {
    const auto ends_text = [&words](std::string_view word) { return words.ends_with(word); };
    if (character != '-') {
      words += character;
    } else {
      // The blanks make "bis" a word of its own: "9-5" becomes "9 bis 5", while "mid-march"
      // becomes "mid march" for the month rules.
      words += std::ranges::any_of(kJoined, ends_text) ? " " : " bis ";
    }
  }
  return words;
}

// "21st" without its letters.
std::string_view DigitsOfOrdinal(std::string_view word) {
  constexpr std::string_view kEndings[] = {"st", "nd", "rd", "th"};
  if (word.size() < 3 || word.size() > 4 || !Contains(kEndings, word.substr(word.size() - 2))) return "";
  const std::string_view digits = word.substr(0, word.size() - 2);
  // The ending alone proves nothing: "and" ends in "nd", but "a" is no number.
  return KindOf(digits) == Word::kNumber ? digits : "";
}

// Takes an ordinal or a number in words off `rest` and gives it in digits: "twenty-first" is "21.".
std::string TakeNumber(std::string_view& rest) {
  // A copy, so that `rest` is untouched when no number stands here and TranslateNouns can try the
  // same word as a noun.
  std::string_view behind = rest;
  const std::string_view word = TakeWord(behind);
  const std::string_view digits = DigitsOfOrdinal(word);
  std::optional<Numeral> number = digits.empty() ? FindNumeral(word) : Numeral{NumberOf(digits), true};
  if (word == "20" || word == "30") number = Numeral{NumberOf(word)};  // "20 first"
  if (!number) return "";
  rest = behind;
  // Below twenty no second word is taken, so "nine thirty" stays "9 30" for the clock rules.
  // "twenty first" is 20 + 1 and becomes an ordinal through "first".
  if (number->value >= 20 && !number->is_ordinal) {
    const std::optional<Numeral> ones = FindNumeral(TakeWord(behind));
    // Any other word stays in `rest` for the next round, because `rest` moves past it only inside
    // this branch.
    if (ones && ones->value > 0 && ones->value < 10) {
      number = Numeral{number->value + ones->value, ones->is_ordinal};
      rest = behind;
    }
  }
  return Format("{}{}", number->value, number->is_ordinal ? "." : "");
}

// The text that the rules work on.
std::string TranslateNouns(std::string_view rest) {
  // Together with the blank that `add` puts behind each word, this lets patterns ask for a blank
  // on either side even at the ends of the text.
  std::string text = " ";
  const auto add = [&text](std::string_view words) { text.append(words) += ' '; };
  while (true) {
    // Phrases go first, since the steps below would take away their first word alone.
    if (const std::string_view phrase = TakePhrase(rest); !phrase.empty()) {
      add(phrase);
      continue;
    }
    if (const std::string number = TakeNumber(rest); !number.empty()) {
      add(number);
      continue;
    }
    const std::string_view word = TakeWord(rest);
    if (word.empty()) return text;
    // The last character is a blank, so the one before it ends the previous word. "nine oh five"
    // becomes "9 0 5", which a rule then joins to "9:05".
    const bool follows_digit = text.size() > 1 && IsDigit(text[text.size() - 2]);
    add(word == "oh" && follows_digit ? "0" : FindNoun(word).value_or(word));  // "nine oh five"
  }
}

// What one word adds to the text and to the alternative. TranslateRest uses it for ordinary words
// too, with `day_first` empty.
struct Date {
  std::string text;
  std::string day_first;  // the other reading, if there is one
};

// "3/4", "3/4/26". The United States write the month first.
Date ReadDate(std::string_view word, Translation& translation) {
  // The word must contain a "/", as the caller checks, because a second part is read below.
  const std::vector<std::string_view> parts = text::Split(word, "/");
  const auto is_number = [](std::string_view part) { return part.size() <= 4 && KindOf(part) == Word::kNumber; };
  // Words such as "and/or" pass through without an error. Four characters leave room for a full
  // year.
  if (parts.size() > 3 || !std::ranges::all_of(parts, is_number)) return {std::string(word), ""};

  const int first = NumberOf(parts[0]);
  const int second = NumberOf(parts[1]);
  const int year = parts.size() == 3 ? NumberOf(parts[2]) : 0;
  // A year below 100 counts from 2000, so 26 is 2026. Without a year this is empty, and "3/4"
  // still ends in its dot: "4.3.".
  const std::string end = parts.size() == 3 ? std::to_string(year < 100 ? 2000 + year : year) : "";
  const auto german = [&end](int day, int month) { return Format("{}.{}.{}", day, month, end); };
  const auto is_month = [](int number) { return number >= 1 && number <= 12; };
  const auto is_day = [](int number) { return number >= 1 && number <= 31; };

  if (is_month(first) && is_day(second)) {
    AddRule(translation, "US-D1");
    // "3/4" gives "4.3." and the other reading "3.4.". "3/14" has no second reading because 14 is
    // no month, and "5/5" has none because both would be the same.
    return {german(second, first), is_month(second) && first != second ? german(first, second) : ""};
  }
  if (is_day(first) && is_month(second)) {
    translation.day_first = true;
    AddRule(translation, "US-D3");
    return {german(first, second), ""};
  }
  // "14/13" fits neither order. The word stays in the text, so a caller has to look at the error
  // as well.
  translation.error = Format("invalid date: {}", word);
  return {std::string(word), ""};
}

// Words whose German depends on the next one.
std::string_view TranslateWord(std::string_view word, std::string_view next) {
  constexpr std::string_view kCounted[] = {"minute", "stunde", "halbe", "tag", "woche", "monat", "jahr", "quarter"};
  constexpr std::string_view kEvents[] = {"meeting", "call", "termin", "mittagessen"};
  if (word == "at" || word == "@") {
    // SpokenClock brings its own "um", so "at 5:45" would otherwise start with "um" twice.
    const bool has_preposition = next == "um" || next == "mitternacht" || FindConnective(next) == "gegen";
    return has_preposition ? "" : "um";
  }
  if (word == "in" && KindOf(next) == Word::kMonth) return "im";
  // Before a length the article is a count: "in a week" is "in 1 woche". Elsewhere it is dropped.
  if (word == "a" || word == "an") return Contains(kCounted, next) ? "1" : "";
  if (word == "the") return KindOf(next) == Word::kOrdinal ? "den" : Contains(kEvents, next) ? "dem" : "";
  return FindConnective(word).value_or(word);
}

void Add(std::string_view word, std::string& text) {
  // Dropped words arrive here as empty and must not leave a second blank.
  if (word.empty()) return;
  if (!text.empty()) text += ' ';
  text += word;
}

// What the rules have left.
void TranslateRest(std::string_view rest, Translation& translation) {
  for (std::string_view word = TakeWord(rest), next; !word.empty(); word = next) {
    next = TakeWord(rest);
    const bool is_date = word.contains('/');
    Date date = is_date ? ReadDate(word, translation) : Date{std::string(TranslateWord(word, next)), ""};
    // The colon may come back only now that the rules are done; before, RewriteClock would have
    // turned "5h30" into "um halb 6".
    if (IsFixedTime(word)) date.text[word.size() - 3] = ':';
    Add(date.text, translation.text);
    // The alternative is built in full beside the text: "on 3/4 at 5pm" gives "4.3. um 17:00" and
    // "3.4. um 17:00".
    Add(date.day_first.empty() ? date.text : date.day_first, translation.alternative);
  }
  // Equal texts mean that no date had a second reading.
  if (translation.alternative == translation.text) translation.alternative.clear();
}

}  // namespace

Translation Translate(std::string_view phrase, core::TimeKind kind) {
  std::string folded = time::Fold(phrase);
  // For a phrase of nothing but marks the search gives npos, and npos + 1 is 0, so " ?! " becomes
  // empty.
  folded.resize(folded.find_last_not_of(" .!?") + 1);  // "at 5." is no fifth
  std::string text = TranslateNouns(WithoutHyphens(folded));
  Translation translation;
  const bool rings = kind == core::TimeKind::kReminder || kind == core::TimeKind::kAlarm;
  for (const Rule& rule : kRules) {
    if (rings || !rule.of_ringing) Apply(rule, text, translation);
  }
  TranslateRest(text, translation);
  return translation;
}

}  // namespace kesp::lang::en
