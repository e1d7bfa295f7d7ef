#include "base/hash.h"

#include <gtest/gtest.h>

namespace kesp {
namespace {

TEST(Hash, GivesTheKnownDigest) {
  EXPECT_EQ(Sha256Hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(Sha256Hex({}), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

TEST(Hash, WritesBytesInBase64) {
  const std::pair<std::string, std::string> cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xFB\xFF", 3), "APv/"},
  };
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(Base64(bytes), text);
    EXPECT_EQ(FromBase64(text), bytes);
  }
}

TEST(Hash, ReadsBase64OfUrls) {
  const std::string bytes("\0\xFB\xFF\xFE", 4);
  EXPECT_EQ(Base64Url(bytes), "APv__g==");
  EXPECT_EQ(FromBase64("APv__g=="), bytes);
  EXPECT_EQ(FromBase64("APv__g"), bytes);
  for (const char* wrong : {"A", "APv/_", "AP v", "AP=v", "Zm9vä"}) EXPECT_EQ(FromBase64(wrong), std::nullopt) << wrong;
}

TEST(Hash, MakesFreshIds) {
  const std::string id = NewId();
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(id.find_first_not_of("0123456789abcdef"), std::string::npos);
  EXPECT_NE(id, NewId());
}

}  // namespace
}  // namespace kesp
