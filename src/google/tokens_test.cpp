/*
 * Checks accounts, tokens from a file and tokens from a login service on the loopback. Outcomes
 * are compared as text, with the kind of a failure in front. The tests of the login move a clock
 * of their own, so ends of tokens are met to the nanosecond without waiting. Those about several
 * callers use threads and wait until a request has reached the service, which fixes who is first
 * in line.
 */
#include "google/tokens.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>
#include <vector>

#include "capability/target.h"
#include "google/login_for_tests.h"

namespace kesp::google {
namespace {

using namespace std::chrono_literals;

// The token, or the kind of the failure and its text.
std::string Got(const Result<std::string>& token) {
  return token ? *token : capability::FailureKind(token.error()) + ": " + token.error().text();
}

TEST(Account, IsCheckedBeforeItIsUsed) {
  const TestLogin login;
  const Account whole = login.account("https://www.example.org/v3");
  EXPECT_TRUE(Check(whole));
  EXPECT_TRUE(Check({.token_file = login.Path("client_id")}));

  // Copies the complete account and changes one member, so each row below fails for that member
  // alone.
  const auto changed = [&whole](std::string Account::* member, std::string value) {
    Account account = whole;
    account.*member = std::move(value);
    return account;
  };
  Account gateway = changed(&Account::base_url, "http://192.168.1.2/");
  gateway.allow_http = true;
  EXPECT_TRUE(Check(gateway));
  // Set only after the check above has passed: allow_http lets base_url through but not this
  // address, as the last row expects.
  gateway.token_url = "http://192.168.1.2/";

  // The path /x need not exist, because the counting of files fails before any is looked at. For
  // "~/nowhere" only the start of the error is given, as the rest depends on the home folder.
  const std::pair<Account, std::string> cases[] = {
      {{}, "token_file or client_id_file/client_secret_file/refresh_token_file required"},
      {changed(&Account::token_file, "/x"), "either token_file (gateway) or the OAuth files, not both"},
      {changed(&Account::client_id_file, ""), "OAuth needs client_id_file, client_secret_file and refresh_token_file"},
      {changed(&Account::client_id_file, "/nowhere"),
       "client_id_file not readable: open /nowhere: No such file or directory"},
      {{.token_file = "~/nowhere"}, "token_file not readable"},
      {changed(&Account::base_url, "http://192.168.1.2/"), "base_url must be an https URL"},
      {changed(&Account::base_url, "https://"), "base_url must be an https URL"},
      {gateway, "token_url must be an https URL"},
  };
  for (const auto& [account, error] : cases) {
    const Result<> checked = Check(account);
    EXPECT_TRUE(!checked && checked.error().text().starts_with(error)) << error;
  }
}

TEST(FileTokens, GiveWhatTheFileHoldsNow) {
  const TestLogin files;
  // The same object serves the whole test, so each new content shows that nothing is remembered
  // from the read before.
  const std::unique_ptr<Tokens> tokens = TokensOf({.token_file = files.Path("token")});
  EXPECT_EQ(Got(tokens->Get({})), "auth: token file not readable");
  // The length is given for the text with a zero byte, which would otherwise end at that byte and
  // pass as the token "a".
  const std::pair<std::string, std::string> cases[] = {
      {" first\r\n", "first"},
      {"second", "second"},  // in the same second
      {" \n", "auth: token file is empty"},
      {"<html>\n<p>Sign in", "auth: token file holds more than a token"},
      {std::string("a\0b", 3), "auth: token file holds more than a token"},
  };
  for (const auto& [content, token] : cases) {
    files.Write("token", content);
    EXPECT_EQ(Got(tokens->Get({})), token);
  }
  std::filesystem::remove(files.Path("token"));
  // A folder of that name exists but cannot be read as a file, and has to give the same error as a
  // missing one.
  std::filesystem::create_directory(files.Path("token"));
  EXPECT_EQ(Got(tokens->Get({})), "auth: token file not readable");
}

class LoginTokens : public testing::Test {
 protected:
  TestLogin login_;
  // Stands before the tokens, whose clock reads it. Time passes only where a test changes it.
  Time now_ = Time(1'800'000'000);
  const std::unique_ptr<Tokens> tokens_ = TokensOf(login_.account(), [this] { return now_; });
};

TEST_F(LoginTokens, ServeUntilAMinuteBeforeTheirEnd) {
  EXPECT_EQ(Got(tokens_->Get({})), "token-1");
  // The login service names a life of 3599 s, which leaves 3539 s of use. At 3538 s the token
  // still serves; one second later the end is reached, and the end itself no longer counts.
  now_ = now_ + 3538s;
  EXPECT_EQ(Got(tokens_->Get({})), "token-1");
  now_ = now_ + 1s;
  EXPECT_EQ(Got(tokens_->Get({})), "token-2");
  // This token was replaced already, so its refusal must not cost the one that is kept now.
  tokens_->Refused("token-1");  // a call that began earlier
  EXPECT_EQ(Got(tokens_->Get({})), "token-2");
  tokens_->Refused("token-2");
  EXPECT_EQ(Got(tokens_->Get({})), "token-3");
}

TEST_F(LoginTokens, TakeAnyLifeThatTheServiceNames) {
  const std::pair<std::string, Duration> cases[] = {
      {"", 3540s}, {R"(,"expires_in":0)", 3540s}, {R"(,"expires_in":"soon")", 3540s}, {R"(,"expires_in":61)", 1s}};
  for (const auto& [life, serves] : cases) {
    // Takes the clock past the end of the token that the round before left behind, so that the
    // next Get has to ask.
    now_ = now_ + 24h;
    login_.service().Fail("", http::Refusal(200, R"({"access_token":"odd")" + life + "}"));
    EXPECT_EQ(Got(tokens_->Get({})), "odd") << life;
    // One nanosecond before the end the token must still serve, and at the end it must not. For a
    // life of 61 s that is after one second.
    now_ = now_ + (serves - 1ns);
    EXPECT_EQ(Got(tokens_->Get({})), "odd") << life;
    now_ = now_ + 1ns;
    EXPECT_NE(Got(tokens_->Get({})), "odd") << life;
  }
  // The largest number that fits must not wrap round to an end in the past. The second Get shows
  // it: with the fault used up, a new request would bring an ordinary token and not "eternal".
  now_ = now_ + 24h;
  login_.service().Fail("", http::Refusal(200, R"({"access_token":"eternal","expires_in":9223372036854775807})"));
  EXPECT_EQ(Got(tokens_->Get({})), "eternal");
  EXPECT_EQ(Got(tokens_->Get({})), "eternal");
}

TEST_F(LoginTokens, SayWhyThereAreNone) {
  // The body with "\n" is sound JSON, but the token then holds a line break, which cannot stand in
  // a header. The row for 503 has no reason, since its body is no JSON.
  const std::pair<http::Fault, std::string> cases[] = {
      {http::Refusal(400, R"({"error":"invalid_grant"})"), "auth: token refresh refused (HTTP 400): invalid_grant"},
      {http::Refusal(503, "<p>Busy"), "unavailable: token refresh refused (HTTP 503): "},
      {http::Refusal(200, "{}"), "auth: token refresh: no access token in the reply"},
      {http::Refusal(200, R"({"access_token":"a\nb"})"), "auth: token refresh: no access token in the reply"},
      {http::kCut, "unavailable: token endpoint not reachable"},
  };
  for (const auto& [fault, error] : cases) {
    login_.service().Fail("", fault);
    const std::string got = Got(tokens_->Get({}));
    EXPECT_TRUE(got.starts_with(error)) << got;
    // All secrets of the test login begin with "my ", so this finds any that slipped into an
    // error.
    EXPECT_FALSE(got.contains("my ")) << "a secret: " << got;
  }
  // A secret of blanks counts like a file that cannot be read.
  login_.Write("client_secret", " \n");
  EXPECT_EQ(Got(tokens_->Get({})), "auth: oauth client or refresh token file not readable");
}

TEST_F(LoginTokens, AreAskedForOnce) {
  http::Event answer;
  // Holds the reply back until the event is set, so that all callers meet while one refresh is
  // under way.
  login_.service().Fail("", {.wait = 1h, .until = &answer});
  // Has its full size before the threads start, since each of them writes to an element by
  // reference.
  std::vector<std::string> got(4);
  std::vector<std::jthread> callers;
  for (std::string& token : got) callers.emplace_back([&] { token = Got(tokens_->Get({})); });
  // From here on one caller has the turn and its request is out, so the Get below can only wait in
  // line until its 20 ms are over.
  ASSERT_TRUE(login_.service().Await({}));
  EXPECT_TRUE(Got(tokens_->Get(Context().Within(20ms))).starts_with("timeout: "));  // who waits keeps their own time
  answer.Set();
  // Destroying the threads joins them, so all results are written before they are compared.
  callers.clear();
  EXPECT_EQ(got, std::vector<std::string>(4, "token-1"));
  EXPECT_EQ(login_.service().Count(), 1);
}

TEST_F(LoginTokens, AreAskedForAgainWhenTheFirstCallerLeaves) {
  // The first caller gets no reply and keeps the turn until it is cancelled.
  login_.service().Fail("", http::kSilence);
  Cancellation first{Context()};
  std::jthread caller([&] { EXPECT_TRUE(tokens_->Get(first.context()).error().Is<Cancelled>()); });
  ASSERT_TRUE(login_.service().Await({}));
  // Gets "token-1" from a request of its own: the turn must come free when the first caller
  // leaves, and that caller's cancelling must not reach this one.
  std::jthread second([&] { EXPECT_EQ(Got(tokens_->Get({})), "token-1"); });
  // Without this the first caller would hold the turn until the time limit of its request. Both
  // threads are joined at the end of the test, before the cancellation they use is destroyed.
  first.Cancel();
}

}  // namespace
}  // namespace kesp::google
