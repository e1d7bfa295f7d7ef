/*
 * Ties the members of the bridge's types to their JSON keys, and tells which session states are
 * known. The quoted keys are the format shared with the bridge, so a member can be renamed freely,
 * but a key only together with the other side.
 */
#include "agents/coder/provider.h"

#include "base/contains.h"
#include "base/json_fields.h"

namespace kesp::agents::coder {

JSON_FIELDS(Project,
            Field("name", &Project::name),
            Field("aliases", &Project::aliases, kOmitEmpty),
            Field("request", &Project::request, kOmitEmpty))

JSON_FIELDS(ListedProject, kNoOtherKeys, Inline(&ListedProject::project))

JSON_FIELDS(Session,
            Field("project", &Session::project),
            Field("id", &Session::id, kOmitEmpty),
            Field("state", &Session::state),
            Field("since", &Session::since),
            Field("last_activity", &Session::last_activity),
            Field("summary", &Session::summary, kOmitEmpty))

JSON_FIELDS(Snapshot,
            Field("at", &Snapshot::at),
            Field("projects", &Snapshot::projects),
            Field("sessions", &Snapshot::sessions))

JSON_FIELDS(Request,
            Field("id", &Request::id),
            Field("project", &Request::project),
            Field("text", &Request::text),
            Field("speaker", &Request::speaker, kOmitEmpty),
            Field("language", &Request::language, kOmitEmpty))

JSON_FIELDS(Receipt,
            Field("kind", &Receipt::kind),
            Field("project", &Receipt::project),
            Field("ref", &Receipt::ref, kOmitEmpty))

bool IsKnown(std::string_view state) {
  // Service::Look turns a state that is not listed here into "working", so a new one must be added
  // here to get through. It also needs a row in the urgency table of sessions.cpp, or it has no
  // event and sorts last.
  constexpr std::string_view kStates[] = {state::kWorking,  state::kNeedsInput, state::kNeedsApproval,
                                          state::kFinished, state::kFailed,     state::kEnded};
  return Contains(kStates, state);
}

}  // namespace kesp::agents::coder
