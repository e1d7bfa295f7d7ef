#include "fastpath/intent_builder.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/text.h"
#include "fastpath/wording.h"

namespace kesp::fastpath {
namespace {

constexpr std::string_view kSeparators = ",;:";

// "person1" is a person.
std::string SpanName(std::string_view capture) {
  return std::string(capture.substr(0, capture.find_last_not_of("0123456789") + 1));
}

std::unexpected<Refusal> Refuse(std::string reason) { return std::unexpected(Refusal{"G12", std::move(reason)}); }

bool IsOneOf(std::string_view word, const Words& words) { return std::ranges::find(words, word) != words.end(); }

// With the closing courtesies, which were dictated too.
Tokens ToTheEnd(const Utterance& utterance, Tokens run) {
  return Tokens(run.data(), utterance.tokens.data() + utterance.tokens.size());
}

// The tokens of the run that begin in this part of the text.
Tokens Within(Tokens run, std::string_view part) {
  const auto first_from = [&](const char* at) {
    return std::ranges::partition_point(run, [&](const Token& token) { return token.raw.data() < at; });
  };
  return Tokens(first_from(part.data()), first_from(part.data() + part.size()));
}

bool HasAny(Tokens run, List list) {
  return std::ranges::any_of(run, [&](const Token& token) { return token.word.In(list); });
}

// Whether a part of a title holds more than the "at" of "at Christmas" or what is no word of its own.
bool IsPiece(Tokens run) {
  return std::ranges::any_of(
      run, [](const Token& token) { return !token.punctuation && !token.word.In(List::kDanglingEnds); });
}

bool SaysSomething(Tokens run) {
  return std::ranges::any_of(run, [](const Token& token) {
    return !token.punctuation && !token.word.In(List::kDanglingEnds) && !token.word.In(List::kNoContent);
  });
}

// "am Montag" of "am Montag noch"; all of a run that is nothing else.
Tokens WithoutTimeFillers(Tokens run) {
  while (run.size() > 1 && run.front().word.In(List::kTimeFillers)) run = run.Part(1, run.size());
  while (run.size() > 1 && run.back().word.In(List::kTimeFillers)) run = run.Part(0, run.size() - 1);
  return run;
}

// "christmas" in "christmas tree" is no time.
bool BelongsToNextWord(Tokens phrase, Tokens behind) {
  return !phrase.empty() && phrase.front().word.In(List::kNounTimes) && !behind.empty() &&
         !behind.front().punctuation && !behind.front().word.In(List::kTimeLinks);
}

}  // namespace

core::Intent IntentBuilder::Plain(const Taken& taken) const {
  core::Intent intent{.capability = taken.form.capability};
  for (const Capture& capture : taken.captures) {
    if (!capture.name.starts_with('_')) intent.spans.emplace(SpanName(capture.name), SpanOf(taken, capture));
  }
  return intent;
}

std::expected<core::Intent, Refusal> IntentBuilder::Build(const Taken& taken, const std::optional<Dictation>& dictation,
                                                          const Time& reference) const {
  const Template& form = taken.form;
  const bool dictated = dictation && dictation->long_one;
  for (const Capture& capture : taken.captures) {
    const bool free = capture.kind != nullptr && capture.kind->content == Content::kFree;
    if (free && !dictated && !SaysSomething(capture.run)) return Refuse("empty content");
  }
  if (!IsAllTime(taken, reference)) return Refuse("more than a time where only a time is expected");

  core::Intent intent = Plain(taken);
  if (const Capture* time = taken.Find("time"); time != nullptr && form.whole_time) {
    intent.spans["time"] = RawText(taken.utterance, WithoutTimeFillers(time->run));
  }
  intent.features = form.features;
  intent.verbatim = form.verbatim;
  const Capture* capture = taken.Find(form.time_slot);
  if (capture == nullptr) {
    if (dictated) {
      const Tokens all = ToTheEnd(taken.utterance, dictation->run);
      intent.spans[SpanName(dictation->capture)] = Wording(taken.utterance, all, FinalMarks::kKept);
    }
    return intent;
  }

  intent.spans.erase(SpanName(capture->name));
  const Slot slot = dictated ? DictatedSlot(taken.utterance, *dictation, intent)
                             : Slot{.text = SpanOf(taken, *capture), .run = capture->run};
  if (auto refusal = AddTitle(slot, taken, reference, intent)) return std::unexpected(*std::move(refusal));
  return intent;
}

IntentBuilder::Slot IntentBuilder::DictatedSlot(const Utterance& utterance, const Dictation& dictation,
                                                core::Intent& intent) {
  Tokens first = ToTheEnd(utterance, dictation.run);
  if (dictation.RunsOn()) {
    const Tokens body = first.Part(dictation.first_sentence, first.size());
    intent.spans["body"] = Wording(utterance, body, FinalMarks::kKept);
    first = first.Part(0, dictation.first_sentence);
  }
  return {.text = Wording(utterance, first, FinalMarks::kDropped), .run = first, .dictated = true};
}

Tokens IntentBuilder::WithCourtesies(const Taken& taken, const Capture& capture) const {
  const Tokens all = ToTheEnd(taken.utterance, capture.run);
  if (&capture.run.back() != &taken.utterance.Spoken().back()) return capture.run;
  const Content content = capture.kind->content;
  const bool behind_colon = capture.run.data() != taken.utterance.tokens.data() && capture.run.data()[-1].IsColon();
  if (content == Content::kFree || (content == Content::kMessage && (taken.form.verbatim || behind_colon))) return all;
  const bool own_task = capture.name == taken.form.time_slot && taken.form.time_kind != core::TimeKind::kAppointment;
  if (content != Content::kMessage && !own_task) return capture.run;

  // "please" also opens a request to the assistant, so it is never part of what was said.
  size_t size = capture.run.size();
  while (size < all.size() && !all[size].punctuation && !all.Part(size - 1, size + 1).HasSentenceEnd() &&
         !IsOneOf(all[size].norm, language_.lexicon.polite_prefixes)) {
    ++size;
  }
  return all.Part(0, size);
}

std::string_view IntentBuilder::SpanOf(const Taken& taken, const Capture& capture) const {
  // A single word, such as the "that" of a clause, is no text of its own.
  const bool is_text = capture.kind != nullptr && capture.kind->content != Content::kNone && capture.kind->max != 1;
  if (!is_text) return text::Trim(RawText(taken.utterance, capture.run));
  const bool message = capture.kind->content == Content::kMessage;
  std::string_view text =
      Wording(taken.utterance, WithCourtesies(taken, capture), message ? FinalMarks::kKept : FinalMarks::kDropped);
  // "Could you tell Anna to call me?" asks the assistant, not Anna.
  const bool asked = message && taken.utterance.polite && taken.Find("clause") != nullptr;
  return asked ? text::Trim(text.substr(0, text.find_last_not_of('?') + 1)) : text;
}

bool IntentBuilder::IsAllTime(const Taken& taken, const Time& reference) const {
  const std::optional<std::string_view>& lead = taken.form.whole_time;
  const Capture* capture = taken.Find("time");
  if (!lead || time_ == nullptr || capture == nullptr) return true;
  const auto timeless = [&](const Token& token) { return IsOneOf(token.norm, language_.lexicon.timeless); };
  const Tokens run = WithoutTimeFillers(capture->run);
  if (std::ranges::all_of(run, timeless)) return true;

  std::string text(*lead);
  if (!text.empty()) text += ' ';
  const size_t start = text.size();
  text += RawText(taken.utterance, run);
  const auto phrase = time_->FindTime(text, taken.form.time_kind, reference);
  return phrase && phrase->start <= start && phrase->end == text.size();
}

std::string_view IntentBuilder::Title(std::string_view text, const Template& form, bool dictated) const {
  text = Trimmed(text, kSeparators);
  const bool reminder = form.time_kind == core::TimeKind::kReminder;
  while (!dictated && !text.empty()) {
    const std::string_view first = text.substr(0, text.find_first_of(" ,"));
    const std::string word = text::Lower(first);
    const Lexicon& lexicon = language_.lexicon;
    if (!IsOneOf(word, lexicon.title_leading) && !(reminder && IsOneOf(word, lexicon.reminder_leading))) break;
    text = Trimmed(text.substr(first.size()), kSeparators);
  }
  return text;
}

std::string_view IntentBuilder::WithoutTimeLead(std::string_view before) const {
  before = text::Trim(before);
  const std::string_view last = before.substr(before.find_last_of(' ') + 1);
  if (IsOneOf(text::Lower(last), language_.lexicon.time_leads)) before.remove_suffix(last.size());
  return before;
}

std::optional<Refusal> IntentBuilder::AddTitle(const Slot& slot, const Taken& taken, const Time& reference,
                                               core::Intent& intent) const {
  const Template& form = taken.form;
  const bool no_time = form.no_time || taken.Find("time") != nullptr;
  if (!no_time && time_ == nullptr && form.time_decides) {
    return Refusal{"G12", "reminder vs. to-do needs a time extractor"};
  }
  if (!no_time && time_ != nullptr) {
    if (const auto found = time_->FindTime(slot.text, form.time_kind, reference)) {
      const std::string_view phrase = slot.text.substr(found->start, found->end - found->start);
      const bool series = HasAny(Within(slot.run, phrase), List::kRecurrence);
      if (!slot.dictated || form.time_decides || !series) return AddPieces(slot, phrase, taken, intent);
    }
    if (form.time_decides) intent.capability = "todo.create";
  }
  const std::string_view title = Title(slot.text, form, slot.dictated);
  if (title.empty() || (!slot.dictated && !SaysSomething(Within(slot.run, title)))) {
    return Refusal{"G12", "empty title"};
  }
  const bool whole = !no_time && time_ == nullptr;
  intent.spans[whole ? "time_and_title" : "title"] = whole ? slot.text : title;
  return std::nullopt;
}

std::optional<Refusal> IntentBuilder::AddPieces(const Slot& slot, std::string_view phrase, const Taken& taken,
                                                core::Intent& intent) const {
  const size_t start = static_cast<size_t>(phrase.data() - slot.text.data());
  std::string_view before = slot.text.substr(0, start);
  std::string_view after = slot.text.substr(start + phrase.size());
  const Tokens time = Within(slot.run, phrase);
  if (BelongsToNextWord(time, Within(slot.run, after))) return Refusal{"G12", "the time may belong to the next word"};
  if (before.ends_with('(') && after.starts_with(')')) {
    before.remove_suffix(1);
    after.remove_prefix(1);
  }
  const size_t bracket = before.find_last_of("()");
  if (bracket != before.npos && before[bracket] == '(')
    return Refusal{"G12", "the time is only a part of what stands in brackets"};

  before = Title(WithoutTimeLead(before), taken.form, slot.dictated);
  after = Title(after, taken.form, slot.dictated);
  const Tokens words_before = Within(slot.run, before);
  const Tokens words_after = Within(slot.run, after);
  if (!slot.dictated && !HasAny(time, List::kRecurrence) &&
      (HasAny(words_before, List::kRecurrence) || HasAny(words_after, List::kRecurrence))) {
    return Refusal{"G12", "series word left in the title: the time is only partly understood"};
  }
  const auto counts = [&](Tokens piece) { return slot.dictated ? IsPiece(piece) : SaysSomething(piece); };
  if (!counts(words_before) && !counts(words_after)) return Refusal{"G12", "empty title"};

  intent.spans["time"] = text::Trim(phrase);
  intent.spans["title"] = IsPiece(words_before) ? before : after;
  if (IsPiece(words_before) && IsPiece(words_after)) intent.spans["title_rest"] = after;
  return std::nullopt;
}

}  // namespace kesp::fastpath
