/*
 * Gives a request and its origin their JSON form, and looks up what the device behind a request
 * can do.
 */
#include "core/request.h"

#include "base/contains.h"
#include "base/json_fields.h"

namespace kesp::core {

// Compares whole words of the list, and an empty list has none of them.
bool Origin::Has(std::string_view feature) const { return Contains(features, feature); }

// Origin has its own table because Request nests it under "origin". `mode` is written even when
// empty, while a false `room_public` is left out.
JSON_FIELDS(Origin,
            Field("connector", &Origin::connector),
            Field("device_id", &Origin::device_id, kOmitEmpty),
            Field("name", &Origin::name, kOmitEmpty),
            Field("area", &Origin::area, kOmitEmpty),
            Field("session", &Origin::session, kOmitEmpty),
            Field("features", &Origin::features, kOmitEmpty))

JSON_FIELDS(Request,
            Field("id", &Request::id),
            Field("text", &Request::text),
            Field("language", &Request::language, kOmitEmpty),
            Field("device", &Request::device),
            Field("speaker", &Request::speaker, kOmitEmpty),
            Field("mode", &Request::mode),
            Field("recorded_at", &Request::recorded_at),
            Field("room", &Request::room, kOmitEmpty),
            Field("room_public", &Request::room_public, kOmitEmpty),
            Field("origin", &Request::origin),
            Field("audio", &Request::audio, kOmitEmpty))

}  // namespace kesp::core
