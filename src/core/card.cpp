/*
 * Maps a card and its nested trace to JSON through one field table per type. A card's table
 * reaches Trace, and that one reaches TierTrace as well as the Understanding table defined with
 * the intents. Entries stand in the order in which keys are written, and the round-trip test
 * compares whole texts, so moving, renaming or dropping one changes the stored form. A key without
 * kOmitEmpty appears even for a default value.
 */
#include "core/card.h"

#include "base/json_fields.h"

namespace kesp::core {

// A tier trace writes "tier" and "model_calls" even when they are empty or 0, so an answer made
// without a model still shows "model_calls":0, while a zero tokens_est leaves no key.
JSON_FIELDS(TierTrace,
            Field("tier", &TierTrace::tier),
            Field("plan", &TierTrace::plan, kOmitEmpty),
            Field("steps", &TierTrace::steps, kOmitEmpty),
            Field("model_calls", &TierTrace::model_calls),
            Field("tokens_est", &TierTrace::tokens_est, kOmitEmpty),
            Field("step_ms", &TierTrace::step_ms, kOmitEmpty),
            Field("fastpath_candidate", &TierTrace::fastpath_candidate, kOmitEmpty))

JSON_FIELDS(Trace,
            Field("fast_guard", &Trace::fast_guard, kOmitEmpty),
            Field("understood", &Trace::understood, kOmitEmpty),
            Field("refers_to", &Trace::refers_to, kOmitEmpty),
            Field("by", &Trace::by, kOmitEmpty),
            Field("utterance", &Trace::utterance, kOmitEmpty),
            Field("checks", &Trace::checks, kOmitEmpty),
            Field("uncovered", &Trace::uncovered, kOmitEmpty),
            Field("tier", &Trace::tier, kOmitEmpty))

JSON_FIELDS(Card,
            Field("request_id", &Card::request_id),
            Field("at", &Card::at),
            Field("text", &Card::text, kOmitEmpty),
            Field("audio", &Card::audio, kOmitEmpty),
            Field("device", &Card::device, kOmitEmpty),
            Field("speaker", &Card::speaker, kOmitEmpty),
            Field("recorded_at", &Card::recorded_at),
            Field("status", &Card::status),
            Field("path", &Card::path),
            Field("actions", &Card::actions),
            Field("spoken", &Card::spoken, kOmitEmpty),
            Field("question", &Card::question, kOmitEmpty),
            Field("expects_reply", &Card::expects_reply, kOmitEmpty),
            Field("trace", &Card::trace, kOmitEmpty),
            Field("versions", &Card::versions, kOmitEmpty),
            Field("timings", &Card::timings, kOmitEmpty),
            Field("test", &Card::test, kOmitEmpty))

}  // namespace kesp::core
