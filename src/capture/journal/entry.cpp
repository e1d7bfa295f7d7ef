/*
 * Reads and changes the text of a journal entry and maps entries and changes to JSON. An entry
 * keeps the parameters of its action as they came, so its main text may stand under one of several
 * keys. MainText and SetText walk the same key list, which lets a new text be found again after
 * Apply.
 */
#include "capture/journal/entry.h"

#include <algorithm>
#include <iterator>

#include "base/json_fields.h"

namespace kesp::capture {
namespace {

// The order is the rule of precedence for reading and for writing alike.
constexpr const char* kTextKeys[] = {"content", "text", "title", "item"};

void SetText(core::Params& params, const std::string& text) {
  // Takes the first key that is present, whatever its value. With "text" as the number 7 and
  // "title" as "old", MainText reads "old" but the new text goes to "text", which then wins over
  // the title.
  const auto* key = std::ranges::find_if(kTextKeys, [&](const char* name) { return params.values().Find(name); });
  params.Set(key != std::end(kTextKeys) ? *key : "title", text);
}

}  // namespace

std::string Entry::MainText() const {
  for (const char* key : kTextKeys) {
    if (std::string text = params.Text(key); !text.empty()) return text;
  }
  return "";
}

void Entry::Apply(const Change& change) {
  done = change.done.value_or(done);
  // A change can delete but not bring back; Journal::Restore resets the flag before it calls
  // Apply.
  deleted = deleted || change.deleted;
  status = change.status.value_or(status);
  ref = change.ref.value_or(ref);
  if (change.text) SetText(params, *change.text);
  if (change.time) params.Set("time", *change.time);
}

JSON_FIELDS(Change,
            Field("done", &Change::done),
            Field("deleted", &Change::deleted),
            Field("status", &Change::status),
            Field("text", &Change::text),
            Field("ref", &Change::ref))

JSON_FIELDS(Entry,
            Field("id", &Entry::id),
            Field("key", &Entry::key),
            Field("capability", &Entry::capability),
            Field("params", &Entry::params, kNullEmpty),
            Field("at", &Entry::at),
            Field("utterance", &Entry::utterance, kOmitEmpty),
            Field("device", &Entry::device, kOmitEmpty),
            Field("audio", &Entry::audio, kOmitEmpty),
            Field("status", &Entry::status, kOmitEmpty),
            Field("done", &Entry::done, kOmitEmpty),
            Field("deleted", &Entry::deleted, kOmitEmpty),
            Field("lang", &Entry::lang, kOmitEmpty),
            Field("source", &Entry::source, kOmitEmpty),
            Field("fired", &Entry::fired, kOmitUnset),
            Field("missed", &Entry::missed, kOmitEmpty),
            Field("failed", &Entry::failed, kOmitEmpty),
            Field("ref", &Entry::ref, kOmitEmpty),
            Field("done_by", &Entry::done_by, kOmitEmpty))

}  // namespace kesp::capture
