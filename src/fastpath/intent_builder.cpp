/*
 * Turns the captures a template took from an utterance into the named spans of an intent, or into
 * a refusal with a guard code and a reason. Build starts from the plain spans, checks time and
 * content captures, then replaces the time slot's span with what AddTitle makes of it. AddTitle
 * looks for a time phrase; if it finds one to cut out, AddPieces splits the slot around it once
 * PartlyUnderstood has no objection. Text and tokens are handled side by side: Within maps a piece
 * of text back to its tokens by address, so pieces must stay views of the utterance's own text,
 * never copies.
 */
#include "fastpath/intent_builder.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "fastpath/time_words.h"
#include "fastpath/wording.h"

namespace kesp::fastpath {
namespace {

constexpr std::string_view kSeparators = ",;:";

// "person1" is a person.
std::string SpanName(std::string_view capture) { return std::string(text::TrimEnd(capture, "0123456789")); }

// For Build itself, whose direct refusals share one guard code; AddTitle and its helpers return a
// Refusal with their own code.
std::unexpected<Refusal> Refuse(std::string reason) { return std::unexpected(Refusal{"G12", std::move(reason)}); }

// With the closing courtesies, which were dictated too.
Tokens ToTheEnd(const Utterance& utterance, Tokens run) {
  // The run must point into this utterance's tokens, since the new end is taken from the same
  // array.
  return Tokens(run.data(), utterance.tokens.data() + utterance.tokens.size());
}

// The tokens of the run that begin in this part of the text.
Tokens Within(Tokens run, std::string_view part) {
  const auto first_from = [&](const char* at) {
    // A binary search by address: it relies on the tokens standing in text order and on the part
    // being cut from the same text.
    return std::ranges::partition_point(run, [&](const Token& token) { return token.raw.data() < at; });
  };
  // Half-open: a token that starts exactly where the part ends is left out, and so is one that
  // starts before the part and reaches into it. An empty part gives an empty run.
  return Tokens(first_from(part.data()), first_from(part.data() + part.size()));
}

bool IsBehindColon(const Utterance& utterance, Tokens run) {
  // The first comparison keeps the look back from reading in front of the first token.
  return run.data() != utterance.tokens.data() && run.data()[-1].IsColon();
}

// Whether the words are more than the "at" that "at Christmas" left behind. Unless they were said on purpose, "please"
// and "list" are not enough either.
bool SaysSomething(Tokens run, bool on_purpose) {
  // An empty run, or one of punctuation alone, says nothing, even on purpose.
  return std::ranges::any_of(run, [&](const Token& token) {
    return !token.punctuation && !token.word.In(List::kDanglingEnds) &&
           (on_purpose || !token.word.In(List::kNoContent));
  });
}

// "nach dem Essen", "at the office", "3 times a day", and not "an den Müll", "to call Anna"
bool TellsWhen(Tokens reminder, const Lexicon& lexicon) {
  // The run must not be empty. A word such as "to" can be both a dangling end and a title lead;
  // the lead wins, so "to call Anna" is no time.
  const Token& first = reminder.front();
  return first.IsNumber() || (first.word.In(List::kDanglingEnds) && !Contains(lexicon.title_leading, first.norm) &&
                              !Contains(lexicon.reminder_leading, first.norm));
}

}  // namespace

core::Intent IntentBuilder::Plain(const Taken& taken) const {
  core::Intent intent{.capability = taken.form.capability};
  for (const Capture& capture : taken.captures) {
    // Captures such as "_l" help a pattern match but leave no span. As the trailing digits are cut
    // off, two captures can share a name; emplace then keeps the first one.
    if (!capture.name.starts_with('_')) intent.spans.emplace(SpanName(capture.name), SpanOf(taken, capture));
  }
  return intent;
}

std::expected<core::Intent, Refusal> IntentBuilder::Build(const Taken& taken, const std::optional<Dictation>& dictation,
                                                          const Time& reference) const {
  const Template& form = taken.form;
  const bool dictated = dictation && dictation->long_one;
  core::Intent intent = Plain(taken);
  intent.features = form.features;
  intent.verbatim = form.verbatim;
  for (const Capture& capture : taken.captures) {
    if (capture.name == "time") {
      const auto time = TimeOf(taken, capture, reference);
      // Null means that other words were found, while an empty phrase means that no time was
      // given, which some templates allow.
      if (!time) return Refuse("more than a time where only a time is expected");
      intent.spans["time"] = *time;
      // "Show still planned" ends here: the intent carries no time span rather than an empty one.
      if (time->empty()) intent.spans.erase("time");
    } else if (capture.kind != nullptr && capture.name != form.time_slot &&
               (capture.kind->content == Content::kFree || capture.kind->content == Content::kTitle)) {
      // The time slot is left out above because AddTitle judges its content after the time has
      // been cut away.
      const bool on_purpose = dictated || IsBehindColon(taken.utterance, capture.run);
      if (!SaysSomething(capture.run, on_purpose)) return Refuse("empty content");
    }
  }

  if (const Capture* capture = taken.Find(form.time_slot)) {
    // The raw slot goes first; AddTitle then writes spans such as "time" and "title" in its place.
    intent.spans.erase(SpanName(capture->name));
    const Slot slot = dictated ? DictatedSlot(taken.utterance, *dictation, intent)
                               : Slot{.text = SpanOf(taken, *capture),
                                      .run = capture->run,
                                      .on_purpose = IsBehindColon(taken.utterance, capture->run)};
    // A refusal drops the whole intent, so it does no harm that spans such as "body" were already
    // set.
    if (auto refusal = AddTitle(slot, taken, reference, intent)) return std::unexpected(*std::move(refusal));
  } else if (dictated) {
    const Tokens all = ToTheEnd(taken.utterance, dictation->run);
    // Overwrites the span from Plain with everything up to the end, courtesies and final mark
    // included.
    intent.spans[SpanName(dictation->capture)] = Wording(taken.utterance, all, FinalMarks::kKept);
  }
  return intent;
}

IntentBuilder::Slot IntentBuilder::DictatedSlot(const Utterance& utterance, const Dictation& dictation,
                                                core::Intent& intent) {
  Tokens first = ToTheEnd(utterance, dictation.run);
  if (dictation.RunsOn()) {
    // first_sentence is the index at which the second sentence starts: "The milk tomorrow. And
    // thank you." gives the body "And thank you." and leaves "The milk tomorrow" for the title.
    const Tokens body = first.Part(dictation.first_sentence, first.size());
    intent.spans["body"] = Wording(utterance, body, FinalMarks::kKept);
    first = first.Part(0, dictation.first_sentence);
  }
  return {.text = Wording(utterance, first, FinalMarks::kDropped), .run = first, .dictated = true, .on_purpose = true};
}

Tokens IntentBuilder::WithCourtesies(const Taken& taken, const Capture& capture) const {
  const Tokens all = ToTheEnd(taken.utterance, capture.run);
  // Compares addresses, not words. A capture that ends before the last spoken word, such as the
  // item in "add milk to my list", has no claim to courtesies behind the list.
  if (&capture.run.back() != &taken.utterance.Spoken().back()) return capture.run;
  const Content content = capture.kind->content;
  if (content == Content::kFree) return all;
  if (content == Content::kMessage && (taken.form.verbatim || IsBehindColon(taken.utterance, capture.run))) return all;
  // An appointment's slot gets no courtesies back: "Book a dinner at 10 thanks" has none in its
  // title, while "Remind me to say thank you" needs them.
  const bool own_task = capture.name == taken.form.time_slot && taken.form.time_kind != core::TimeKind::kAppointment;
  if (content != Content::kMessage && !own_task) return capture.run;

  // "please" also opens a request to the assistant, so it is never part of what was said.
  size_t size = capture.run.size();
  // Adds one word at a time and stops at punctuation, a sentence end or a polite prefix. "say
  // thank you please" grows from "say" to "say thank you". The look back at size - 1 needs a run
  // of at least one token.
  while (size < all.size() && !all[size].punctuation && !all.Part(size - 1, size + 1).HasSentenceEnd() &&
         !Contains(language_.lexicon.polite_prefixes, all[size].norm)) {
    ++size;
  }
  return all.Part(0, size);
}

std::string_view IntentBuilder::SpanOf(const Taken& taken, const Capture& capture) const {
  // A single word, such as the "that" of a clause, is no text of its own.
  const bool is_text = capture.kind != nullptr && capture.kind->content != Content::kNone && capture.kind->max != 1;
  // Names, single words and captures without a kind keep their raw text; the rest goes through
  // Wording.
  if (!is_text) return text::Trim(RawText(taken.utterance, capture.run));
  const bool message = capture.kind->content == Content::kMessage;
  std::string_view text =
      Wording(taken.utterance, WithCourtesies(taken, capture), message ? FinalMarks::kKept : FinalMarks::kDropped);
  // "Could you tell Anna to call me?" and "Could you tell Anna I'm late?" ask the assistant, not Anna.
  const Tokens run = capture.run;
  const bool opens_question = run.front().word.In(List::kQuestionWords) || run.front().word.In(List::kQuestionVerbs);
  const bool dictated = IsBehindColon(taken.utterance, run);
  // A clause word makes it reported speech, so the question mark belongs to the polite request.
  // Without one, a message that opens like a question or stands behind a colon keeps its mark.
  const bool asked =
      message && taken.utterance.polite && (taken.Find("clause") != nullptr || !(opens_question || dictated));
  return asked ? text::Trim(text::TrimEnd(text, "?")) : text;
}

std::optional<std::string_view> IntentBuilder::TimeOf(const Taken& taken, const Capture& capture,
                                                      const Time& reference) const {
  const std::string_view said = text::Trim(RawText(taken.utterance, capture.run));
  const TimeCapture expected = taken.form.time_capture;
  // Without an extractor nothing can be checked, so the words pass as they are.
  if (expected == TimeCapture::kAnything || time_ == nullptr) return said;

  // Lets a bare hour be found: "10" is searched as "at 10".
  const std::string lead =
      expected == TimeCapture::kTimeOrHour ? std::string(language_.lexicon.hour_lead) + " " : std::string();
  const auto found = time_->FindTime(lead + std::string(said), taken.form.time_kind, reference);
  if (!found && expected != TimeCapture::kTimeOrNothing) return std::nullopt;
  // Takes the lead off the offsets again. With "at 10" found at 0 to 5 and a lead of 3, they
  // become 0 and 2, which is "10"; an offset inside the lead becomes 0.
  const auto place = [&](size_t offset) { return std::max(offset, lead.size()) - lead.size(); };
  // The empty phrase is cut from said rather than made from nothing, because Within needs an
  // address inside the text.
  const std::string_view phrase =
      found ? said.substr(place(found->start), place(found->end) - place(found->start)) : said.substr(0, 0);

  const Tokens time = Within(capture.run, phrase);
  const auto is_filler = [](const Token& token) { return token.word.In(List::kTimeFillers); };
  // With an empty phrase the two ranges cover the whole capture between them, so "still planned"
  // passes and "forgotten" does not.
  const bool alone = std::all_of(capture.run.begin(), time.begin(), is_filler) &&
                     std::all_of(time.end(), capture.run.end(), is_filler);
  return alone ? std::optional(phrase) : std::nullopt;
}

std::string_view IntentBuilder::Title(std::string_view text, const Template& form, bool dictated) const {
  text = Trimmed(text, kSeparators);
  const bool reminder = form.time_kind == core::TimeKind::kReminder;
  // Strips one leading word per round: "about the rubbish" loses "about", which counts for
  // reminders alone, then "the". The result may be empty, and callers must check for that. Long
  // dictations keep their words.
  while (!dictated && !text.empty()) {
    const std::string_view first = text.substr(0, text.find_first_of(" ,"));
    const std::string word = text::Lower(first);
    const Lexicon& lexicon = language_.lexicon;
    if (!Contains(lexicon.title_leading, word) && !(reminder && Contains(lexicon.reminder_leading, word))) break;
    text = Trimmed(text.substr(first.size()), kSeparators);
  }
  return text;
}

std::string_view IntentBuilder::WithoutTimeLead(std::string_view before) const {
  for (const std::string_view lead : language_.lexicon.time_leads) {
    // Trimmed anew for each lead, as the last removal may have left a space. The leads are tried
    // once, in their listed order.
    before = text::Trim(before);
    // The minimum keeps the subtraction from wrapping when the text is shorter than the lead.
    const size_t start = before.size() - std::min(before.size(), lead.size());
    // With a lead "on", the end of "salmon" must stay.
    const bool is_whole = start == 0 || before[start - 1] == ' ';
    if (is_whole && text::EqualIgnoringCase(before.substr(start), lead)) before.remove_suffix(lead.size());
  }
  return before;
}

// The slot's run must not be empty. A null result means that the spans were written, not that a
// time was found.
std::optional<Refusal> IntentBuilder::AddTitle(const Slot& slot, const Taken& taken, const Time& reference,
                                               core::Intent& intent) const {
  const Template& form = taken.form;
  const Token& first = slot.run.front();
  if (!slot.on_purpose && first.word.In(List::kConjunctions)) {
    return Refusal{"G12", "title begins with " + Quote(first.raw)};  // "Remind Anna and Bob …" is for both
  }
  if (!form.no_time && taken.Find("time") == nullptr) {
    if (time_ == nullptr) {
      // Whether this is a reminder or a to-do depends on there being a time, so the choice cannot
      // be left open. Other templates pass the slot on in one piece.
      if (form.time_decides) return Refusal{"G12", "reminder vs. to-do needs a time extractor"};
      intent.spans["time_and_title"] = slot.text;
      return std::nullopt;
    }
    if (const auto found = time_->FindTime(slot.text, form.time_kind, reference)) {
      const std::string_view phrase = slot.text.substr(found->start, found->end - found->start);
      const bool series = Within(slot.run, phrase).AnyIn(List::kRecurrence);
      // In a long dictation a series stays part of the title, "swim every Monday", unless the time
      // decides the capability.
      if (!slot.dictated || form.time_decides || !series) return AddPieces(slot, phrase, form, reference, intent);
    }
    // Reached when no time was found or a dictated series was left in place. Outside deadlines, an
    // hour or day number still in the slot means that a time was missed.
    if (form.time_kind != core::TimeKind::kDeadline &&
        (HoldsHour(slot.run, language_.lexicon) || std::ranges::any_of(slot.run, &Token::IsDayNumber))) {
      return Refusal{"G12", "a time that was not understood"};  // "24. März 19 Uhr"
    }
    if (form.time_decides) {
      // A task without a time would never remind of "the flight an hour before".
      if (slot.run.AnyIn(List::kOpenTimes) || TellsWhen(slot.run, language_.lexicon)) {
        return Refusal{"G12", "a time that was not understood"};
      }
      intent.capability = "todo.create";
    }
  }
  // The null check also guards TimeIn, which uses the extractor without asking.
  const Capture* time = slot.on_purpose || time_ == nullptr ? nullptr : taken.Find("time");
  // "by friday at 10 swim" is refused because the second time touches the first; in "by friday
  // swim tomorrow" the later one stays in the title.
  if (time != nullptr && FollowsDirectly(time->run, TimeIn(slot, slot.text, form, reference))) {
    return Refusal{"G08", "more than one time expression"};  // "Task for tomorrow at 8 …"
  }
  const std::string_view title = Title(slot.text, form, slot.dictated);
  if (!SaysSomething(Within(slot.run, title), slot.on_purpose)) return Refusal{"G12", "empty title"};
  intent.spans["title"] = title;
  return std::nullopt;
}

Tokens IntentBuilder::TimeIn(const Slot& slot, std::string_view part, const Template& form,
                             const Time& reference) const {
  const auto found = time_->FindTime(part, form.time_kind, reference);
  // The offsets count from the start of the part, not of the slot.
  return found ? Within(slot.run, part.substr(found->start, found->end - found->start)) : Tokens();
}

bool IntentBuilder::TellsMore(Tokens time, const Slot& slot, std::string_view part, const Template& form,
                              const Time& reference) const {
  const bool names_day = NamesDay(time);
  if (names_day && HoldsNumber(time)) return false;  // "tomorrow at 8", "in ten minutes"
  // A time without a day, such as "at 10", is incomplete if a day stands elsewhere in the slot.
  if (!names_day && HoldsDay(Within(slot.run, part))) return true;
  // What leads to a title would only cost time.
  const Tokens other = TimeIn(slot, Title(part, form, slot.dictated), form, reference);
  if (other.empty()) return false;
  // If the found time names no day, another time is enough to refuse. If it does, the other must
  // follow directly or, unless said on purpose, be a time with a number but no day.
  return !names_day || FollowsDirectly(time, other) || (!slot.on_purpose && !NamesDay(other) && HoldsNumber(other));
}

std::optional<Refusal> IntentBuilder::PartlyUnderstood(Tokens time, const Slot& slot, std::string_view before,
                                                       std::string_view after, const Template& form,
                                                       const Time& reference) const {
  const Lexicon& lexicon = language_.lexicon;
  const Tokens ahead = Within(slot.run, before);
  const Tokens behind = Within(slot.run, after);
  // Checked ahead of the exit for dictations, so "a Christmas tree" is refused there too.
  if (BelongsToNextWord(time, behind, lexicon)) return Refusal{"G12", "the time may belong to the next word"};
  if (slot.dictated) return std::nullopt;

  const bool hour_left = !slot.on_purpose && (HoldsHour(ahead, lexicon) || HoldsHour(behind, lexicon));
  if (hour_left || GoesOn(time, behind, lexicon) || TellsMore(time, slot, before, form, reference) ||
      TellsMore(time, slot, after, form, reference)) {
    return Refusal{"G08", "more than one time expression"};
  }
  const Token* const last = ahead.LastWord();
  const bool counts_from = last != nullptr && last->word.In(List::kOpenTimes);  // "before Friday"
  if (!slot.on_purpose && (counts_from || HoldsSpan(ahead) || HoldsSpan(behind))) {
    return Refusal{"G12", "the time is only partly understood"};
  }
  if (form.time_decides && TellsWhenItHappens(time, slot.run, lexicon)) {
    return Refusal{"G12", "the time is that of what is told"};
  }
  // A single word ahead is the time's own preposition, as in "at Christmas", and is fine.
  if (form.time_decides && ahead.size() > 1 && TellsWhen(ahead, lexicon)) {
    return Refusal{"G12", "a time that was not understood"};  // "nach dem Essen am Montag"
  }
  // A series word inside the time was understood. One left outside was not: in "every second
  // Friday" the phrase "Friday" alone would lose the repetition.
  if (time.AnyIn(List::kRecurrence) || (!ahead.AnyIn(List::kRecurrence) && !behind.AnyIn(List::kRecurrence))) {
    return std::nullopt;
  }
  return Refusal{"G12", "series word left in the title: the time is only partly understood"};
}

std::optional<Refusal> IntentBuilder::AddPieces(const Slot& slot, std::string_view phrase, const Template& form,
                                                const Time& reference, core::Intent& intent) const {
  // Valid because the phrase is a view into slot.text.
  const size_t start = static_cast<size_t>(phrase.data() - slot.text.data());
  std::string_view before = slot.text.substr(0, start);
  std::string_view after = slot.text.substr(start + phrase.size());
  const Tokens time = Within(slot.run, phrase);
  // Must run before the trimming below, which removes words that these checks look at.
  if (auto refusal = PartlyUnderstood(time, slot, before, after, form, reference)) return refusal;
  if (before.ends_with('(')) before.remove_suffix(1);
  if (after.starts_with(')')) after.remove_prefix(1);
  // The time lead comes off the end first, then the title leads off the front: "about rubbish for"
  // becomes "rubbish".
  before = Title(WithoutTimeLead(before), form, slot.dictated);
  after = Title(after, form, slot.dictated);

  const Tokens words_before = Within(slot.run, before);
  // The run of a short slot ends before the closing courtesies, although its text may include
  // them. So "thank you" behind "tomorrow at 8" has no tokens here and makes no title_rest.
  const Tokens words_after = Within(slot.run, after);
  const auto opens =
      std::ranges::find_if_not(words_after, [](const Token& token) { return token.word.In(List::kCourtesies); });
  if (!slot.on_purpose && opens != words_after.end() && opens->word.In(List::kNegations)) {
    return Refusal{"G07", "negation opens the title " + Quote(opens->raw)};
  }
  // Must come before the check for an empty title: a bare time is a valid reminder, but "about
  // Christmas" is not.
  if (form.time_decides && text::Trim(slot.text) == text::Trim(phrase)) {
    intent.spans["time"] = text::Trim(phrase);  // "Erinnere mich um 18 Uhr": of what is asked back
    return std::nullopt;
  }
  if (!SaysSomething(words_before, slot.on_purpose) && !SaysSomething(words_after, slot.on_purpose)) {
    return Refusal{"G12", "empty title"};
  }
  // More lenient than the check above: once one side has content, words such as "list" on the
  // other side are kept too. Being true, it also ensures that back() has a token.
  const bool has_before = SaysSomething(words_before, true);
  if (has_before && words_before.back().word.In(List::kDanglingEnds) && words_before.back().word.In(List::kTextLeads)) {
    return Refusal{"G12", "the time belongs to the title"};  // "ask Anna about [Saturday]"
  }
  intent.spans["time"] = text::Trim(phrase);
  // Text on both sides is kept apart: "call Friday Anna" gives the title "call" and the title_rest
  // "Anna".
  intent.spans["title"] = has_before ? before : after;
  if (has_before && SaysSomething(words_after, true)) intent.spans["title_rest"] = after;
  return std::nullopt;
}

}  // namespace kesp::fastpath
