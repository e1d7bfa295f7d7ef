/*
 * Checks the parser of headers like Content-Type against a table of odd but acceptable spellings,
 * then the reading of numbers, then headers that must give nothing.
 */
#include "base/http/media_type.h"

#include <gtest/gtest.h>

namespace kesp::http {
namespace {

TEST(MediaType, ReadsWhatClientsWrite) {
  // Parameters are compared in order: a readable "filename*" moves to the front, so Find prefers
  // it to a plain "filename" written earlier. One without "=" is dropped, one with an empty value
  // stays.
  const struct {
    std::string_view header;
    std::string_view type;
    std::vector<Parameter> parameters;
  } cases[] = {
      {"audio/L16; Rate=8000;channels = 1 ;", "audio/l16", {{"rate", "8000"}, {"channels", "1"}}},
      {" text/plain ", "text/plain", {}},
      {"audio/ogg;;codecs;x=", "audio/ogg", {{"x", ""}}},
      {R"(form-data; name="a;b=c"; filename="say \"hi\" \\.wav")",
       "form-data",
       {{"name", "a;b=c"}, {"filename", R"(say "hi" \.wav)"}}},
      {R"(form-data; filename="C:\memos\1.wav" ; name=a)",
       "form-data",
       {{"filename", R"(C:\memos\1.wav)"}, {"name", "a"}}},
      {"form-data; filename=\"?.wav\"; filename*=utf-8''%C3%BC%20b.wav",
       "form-data",
       {{"filename", "ü b.wav"}, {"filename", "?.wav"}}},
      {"form-data; filename*=''; filename*=utf-8''%x; filename*=utf-8", "form-data", {{"filename", ""}}},
  };
  for (const auto& [header, type, parameters] : cases) {
    const std::optional<MediaType> media = ParseMediaType(header);
    ASSERT_TRUE(media) << header;
    EXPECT_EQ(media->type, type);
    EXPECT_EQ(media->parameters, parameters) << header;
  }
  // 4294967296 is one more than 32 bits hold. Like a sign or trailing letters, it makes Number
  // give 0 instead of a part of the value.
  const MediaType sound = ParseMediaType("audio/pcm; rate=16000; channels=-1; bits=16x; more=4294967296").value();
  EXPECT_EQ(Number(sound, "rate"), 16'000);
  for (const char* name : {"channels", "bits", "more", "none"}) EXPECT_EQ(Number(sound, name), 0) << name;
  for (const char* header : {"", ";", "; rate=1", "audio/", "/wav", "audio/wav/x", "two words", R"(a; b="c)"}) {
    EXPECT_FALSE(ParseMediaType(header)) << header;
  }
}

}  // namespace
}  // namespace kesp::http
