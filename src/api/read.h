// What devices read of the past: cards, late answers, agents' tasks and the journal, which they also change.
#pragma once

#include "api/call.h"

namespace kesp::api {

Answer OneCard(const Call& call);         // GET /v1/requests/{id}
Answer RecentCards(const Call& call);     // GET /v1/cards
Answer TakeLate(const Call& call);        // GET /v1/late
Answer AgentTasks(const Call& call);      // GET /v1/tasks
Answer JournalEntries(const Call& call);  // GET /v1/journal
Answer ChangeEntry(const Call& call);     // PATCH /v1/journal/{id}
Answer PromoteEntry(const Call& call);    // POST /v1/journal/{id}/promote: makes an issue of it
Answer Ring(const Call& call);            // POST /v1/ring: announces a text by phone

}  // namespace kesp::api
