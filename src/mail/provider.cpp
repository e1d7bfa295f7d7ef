/*
 * Runs several searches as one, and puts failures of mail and of its models into one common form.
 */
#include "mail/provider.h"

#include <set>
#include <utility>

#include "base/json_fields.h"
#include "models/failure.h"

namespace kesp::mail {

JSON_FIELDS(Sender,
            Field("email", &Sender::email),
            Field("name", &Sender::name),
            Field("signature_html", &Sender::signature_html))

JSON_FIELDS(Sent,
            Field("id", &Sent::id),
            Field("thread_id", &Sent::thread, kOmitEmpty),
            Field("draft", &Sent::draft, kOmitEmpty))

Result<std::vector<Message>> Provider::SearchAll(const Context& ctx, const std::string& account,
                                                 const std::vector<Query>& queries, size_t limit) {
  std::vector<Message> messages;
  std::set<std::string> known;
  // The first search that fails ends the loop, and what earlier ones found is lost. Messages keep
  // the order of the queries, not that of their dates.
  for (const Query& query : queries) {
    Found found = TRY(Search(ctx, account, query, limit));
    for (Message& message : found.messages) {
      if (known.insert(message.id).second) messages.push_back(std::move(message));
    }
  }
  return messages;
}

Error Failed(std::string_view kind, std::string_view message, bool final, int status) {
  return capability::Failed("mail", kind, message, final, status);
}

Error ModelFailed(const Error& error) {
  // Of these failures only exhausted credit is final. A timeout carries no HTTP status, and a kind
  // that is not named here becomes "unavailable".
  const std::string kind = models::KindOf(error);
  if (kind == "credit") return Failed(kind, "the model provider's credit is exhausted", true, 402);
  if (kind == "rate_limited") return Failed(kind, "the mail model is rate limited", false, 429);
  if (kind == "timeout") return Failed(kind, "the mail model did not answer in time");
  return Failed("unavailable", "the mail model did not answer");
}

}  // namespace kesp::mail
