/*
 * Exercises listeners and connections at paths of the file system, with both ends held by one
 * thread. That works because a connection made by ConnectTo waits in the listener's queue until
 * Accept takes it, so each connect must come before its Accept. One test follows a connection up
 * to its cut, the other hands OpenAt paths that it must refuse.
 */
#include "base/http/stream.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <array>

#include "base/temp_folder_for_tests.h"

namespace kesp::http {
namespace {

using namespace std::chrono_literals;

// A failed read yields the error's text, so that a comparison shows what went wrong; an ended
// stream yields "".
std::string Receive(Stream& stream) {
  std::array<char, 100> bytes = {};
  const Result<size_t> size = stream.Read(bytes, Monotonic::now() + 20s);
  return size ? std::string(bytes.data(), *size) : size.error().text();
}

TEST(HttpStream, TalksAtAPath) {
  const TempFolder folder;
  const std::string path = folder.Path("admin.sock");
  EXPECT_FALSE(ConnectTo(path));
  for (int run = 0; run < 2; ++run) {  // the second finds the file of the first
    Result<Listener> listener = Listener::OpenAt(path);
    ASSERT_TRUE(listener) << listener.error().text();
    struct stat made = {};
    ASSERT_EQ(stat(path.c_str(), &made), 0);
    EXPECT_EQ(made.st_mode & 0777, 0600u);

    const Result<Listener> second = Listener::OpenAt(path);
    ASSERT_FALSE(second);
    EXPECT_THAT(second.error().text(), testing::HasSubstr("Address already in use"));
    const Event never;
    // Takes the connection that the second OpenAt left in the queue; otherwise the next Accept
    // would return that one instead of the client's.
    ASSERT_TRUE(listener->Accept(never)) << "that of the second, which asked who is there";

    Result<Stream> client = ConnectTo(path);
    ASSERT_TRUE(client) << client.error().text();
    std::optional<Stream> server = listener->Accept(never).value();
    ASSERT_TRUE(server);
    EXPECT_EQ(server->peer(), "");
    ASSERT_TRUE(client->Write("hello", Monotonic::now() + 20s));
    EXPECT_EQ(Receive(*server), "hello");
    client->Cut();
    EXPECT_EQ(Receive(*server), "");
    EXPECT_FALSE(client->Write("more", Monotonic::now() + 20s));
  }
}

TEST(HttpStream, LeavesOtherFilesAlone) {
  const TempFolder folder;
  const std::string path = folder.Path("notes");
  ASSERT_TRUE(file::Replace(path, "mine"));
  EXPECT_FALSE(Listener::OpenAt(path));
  EXPECT_EQ(file::Read(path), std::string("mine"));
  // A file name may have 200 bytes, but a Unix socket address on Linux has room for only 108.
  EXPECT_FALSE(Listener::OpenAt(folder.Path(std::string(200, 'x'))));
  EXPECT_FALSE(Listener::OpenAt("")) << "where every user of the machine could listen, or connect";
}

}  // namespace
}  // namespace kesp::http
