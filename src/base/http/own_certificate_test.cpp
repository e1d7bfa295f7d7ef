#include "base/http/own_certificate.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "base/http/client.h"
#include "base/http/server.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::http {
namespace {

// A client that is told to trust the certificate's own file reaches the server by each of the machine's names.
TEST(OwnCertificate, IsMadeOnceAndServes) {
  const TempFolder folder;
  const std::string place = folder.Path("new/tls");
  const Result<Certificate> made = OwnCertificate(place, "kesp");
  ASSERT_TRUE(made) << made.error().text();
  const std::string chain = *file::Read(made->chain);
  const std::string key = *file::Read(made->key);
  EXPECT_THAT(key, testing::StartsWith("-----BEGIN EC PRIVATE KEY-----\n"));
  using std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(made->key).permissions(), perms(0600));
  EXPECT_EQ(std::filesystem::status(made->chain).permissions(), perms(0644));

  ASSERT_TRUE(OwnCertificate(place, "kesp"));
  EXPECT_EQ(*file::Read(made->chain), chain);

  Server server([](const Context&, Incoming& request, Reply& reply) { reply.body = request.secure ? "secure" : ""; });
  const Result<uint16_t> port = server.Listen("127.0.0.1:0", *made);
  ASSERT_TRUE(port) << port.error().text();
  const Client client({.authorities = made->chain});
  for (const std::string host : {"localhost", "127.0.0.1"}) {
    const Result<Response> answer = client.Fetch({}, {.url = Format("https://{}:{}/", host, *port)});
    ASSERT_TRUE(answer) << answer.error().text();
    EXPECT_EQ(answer->body, "secure");
  }
  EXPECT_FALSE(Client().Fetch({}, {.url = Format("https://localhost:{}/", *port)}));
}

// As after a power cut between the two files.
TEST(OwnCertificate, IsMadeAgainWhereOnlyTheKeyStands) {
  const TempFolder folder;
  const Result<Certificate> first = OwnCertificate(folder.Path("tls"), "kesp");
  ASSERT_TRUE(first);
  std::filesystem::remove(first->chain);
  const Result<Certificate> second = OwnCertificate(folder.Path("tls"), "kesp");
  ASSERT_TRUE(second);
  Server server([](const Context&, Incoming&, Reply&) {});
  EXPECT_TRUE(server.Listen("127.0.0.1:0", *second));
}

}  // namespace
}  // namespace kesp::http
