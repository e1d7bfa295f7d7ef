/*
 * Feeds made-up statuses, bodies and errors to Refusal, KindOf and AllFailed. The tests check
 * which kind comes out, what text is shown, and that neither the key nor the content of a mail
 * gets into it.
 */
#include "models/failure.h"

#include <gtest/gtest.h>

#include "base/context.h"
#include "base/http/client.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::models {
namespace {

// The form that Complaint reads: the text under "message" within "error".
std::string Body(std::string_view message) {
  return json::Write(json::Object{{"error", json::Object{{"message", message}}}});
}

TEST(ModelFailures, TellWhatTheOwnerCanDo) {
  // The same status appears with different messages where the words decide, as for 403 and 429.
  // For 401 and 503 the word "credit" must change nothing.
  const struct {
    int status;
    std::string said;
    std::string kind;
  } cases[] = {
      {402, "", "credit"},
      {403, "Das Guthaben ist aufgebraucht", "credit"},
      {403, "Key limit exceeded (total limit)", "credit"},
      {403, "Insufficient balance", "credit"},
      {403, "Insufficient permissions: missing scope model.request", "auth"},
      {403, "Not for you", "auth"},
      {401, "No credit for this key", "auth"},
      {429, "You exceeded your current quota", "credit"},
      {429, "You have EXCEEDED YOUR monthly budget", "credit"},
      {429, "Rate limit exceeded: 20 requests per minute", "rate_limited"},
      {429, "This would exceed your rate-limit; you exceeded your share", "rate_limited"},
      {429, "Slow down", "rate_limited"},
      {503, "Out of credit", "server"},
      {404, "No such model", "request"},
      {302, "", "other"},
  };
  for (const auto& [status, said, kind] : cases) {
    const Error error = Refusal("answer", status, Body(said), "sk-1");
    EXPECT_EQ(KindOf(error), kind) << status << " " << said;
    // These messages are short and do not contain the key, so they come back whole. An empty one
    // leaves no colon behind the kind.
    EXPECT_EQ(error.text(), Format("answer: HTTP {} ({}){}{}", status, kind, said.empty() ? "" : ": ", said));
  }
}

TEST(ModelFailures, ShowNoKeyAndNoMail) {
  // In the second case 155 letters and the 9 of the key make 164, more than the 160 that are kept.
  // Shortening first would show "sk-se". Bodies without a message in the usual form give none, so
  // nothing of them is shown.
  const struct {
    std::string purpose;
    std::string body;
    std::string message;
  } cases[] = {
      {"answer", Body("Wrong key sk-secret."), "Wrong key …."},
      {"answer", Body(std::string(155, 'x') + "sk-secret"), std::string(155, 'x') + "…"},
      {"answer", Body(std::string(200, 'x')), std::string(160, 'x')},
      {"answer", "<html>sk-secret</html>", ""},
      {"answer", R"({"error": ["sk-secret"]})", ""},
      {"json", Body("Cannot read: Dear Ada"), ""},
  };
  for (const auto& [purpose, body, message] : cases) {
    const Error error = Refusal(purpose, 400, body, "sk-secret");
    EXPECT_EQ(error.As<Refused>()->message, message) << body;
    // Without a message the text ends with the kind, which is "request" for status 400.
    EXPECT_TRUE(error.text().ends_with(message.empty() ? "(request)" : message)) << error.text();
  }
}

TEST(ModelFailures, NameTheGravestKindFirst) {
  // With an empty body, the status alone decides the kind.
  const auto refusal = [](int status) { return Refusal("answer", status, "", ""); };
  // These two carry no Failure, so KindOf has to know them by their payloads.
  const Error late("late", DeadlinePassed());
  const Error lost("lost", http::ConnectionFailed());
  const struct {
    std::vector<Error> errors;
    std::string kind;
    // Not always that of the gravest error: a timeout has no status, so the 400 beside it is
    // found. Among several refusals the sorting puts the gravest first, as 402 before 401 and 429.
    int status;  // of the refusal that is shown; 0 for none
  } cases[] = {
      {{refusal(500), refusal(401)}, "auth", 401},
      {{refusal(429), refusal(402), refusal(401)}, "credit", 402},
      {{refusal(400), late}, "timeout", 400},
      {{lost, late}, "timeout", 0},
      {{lost}, "network", 0},
      {{Wrap("provider 1", lost), Error("garbage")}, "network", 0},
      {{Error("garbage")}, "other", 0},
  };
  for (const auto& [errors, kind, status] : cases) {
    const Error all = AllFailed(errors);
    SCOPED_TRACE(all.text());
    EXPECT_EQ(KindOf(all), kind);
    EXPECT_EQ(capability::FailureKind(all), kind) << "which asks for the first one named";
    const Refused* refused = all.As<Refused>();
    EXPECT_EQ(refused != nullptr ? refused->status : 0, status);
  }
  // The kind that AllFailed puts in front of the causes does not show up in the text.
  EXPECT_EQ(AllFailed({late, lost}).text(), "late; lost");
}

}  // namespace
}  // namespace kesp::models
