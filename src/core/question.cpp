/*
 * Gives Choice and Question their JSON form, with the request, intent and action nested in the
 * question.
 */
#include "core/question.h"

#include "base/json_fields.h"

namespace kesp::core {

// Without kOmitEmpty a field is written even when empty, so `unasked`, `intent` and `expires` are
// there in every stored question.
JSON_FIELDS(Choice,
            Field("label", &Choice::label),
            Field("value", &Choice::value))

JSON_FIELDS(Question,
            Field("slot", &Question::slot, kOmitEmpty),
            Field("choices", &Question::choices, kOmitEmpty),
            Field("takes_all", &Question::takes_all, kOmitEmpty),
            Field("text", &Question::text, kOmitEmpty),
            Field("unasked", &Question::unasked),
            Field("request", &Question::request),
            Field("said", &Question::said, kOmitEmpty),
            Field("intent", &Question::intent),
            Field("action", &Question::action),
            Field("expires", &Question::expires))

}  // namespace kesp::core
