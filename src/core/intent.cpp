/*
 * Looks up an intent's features and maps intents and understandings to JSON, with keys in the
 * order listed.
 */
#include "core/intent.h"

#include "base/contains.h"
#include "base/json_fields.h"

namespace kesp::core {

bool Intent::Has(std::string_view feature) const { return Contains(features, feature); }

// "spans" is written even when empty, as {}. Understanding::model has no entry below, so it stays
// out of the JSON.
JSON_FIELDS(Intent,
            Field("capability", &Intent::capability),
            Field("spans", &Intent::spans),
            Field("features", &Intent::features, kOmitEmpty),
            Field("verbatim", &Intent::verbatim, kOmitEmpty))

JSON_FIELDS(Understanding,
            Field("intents", &Understanding::intents),
            Field("path", &Understanding::path),
            Field("out_of_scope", &Understanding::out_of_scope, kOmitEmpty),
            Field("reply", &Understanding::reply, kOmitEmpty))

}  // namespace kesp::core
