/*
 * Gives each test an empty folder of its own and checks both what the cache returns and which
 * files lie there. A second cache on the same folder plays the restart, as it has to read its
 * index anew.
 */
#include "voice/phrase_cache.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <thread>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::voice {
namespace {

namespace fs = std::filesystem;

// 50 MiB, far more than the tests with this cap store, so that nothing has to make room in them.
constexpr int64_t kCap = 50 << 20;

class Phrases : public testing::Test {
 protected:
  std::vector<std::string> Files() const {
    std::vector<std::string> files;
    for (const fs::directory_entry& file : fs::directory_iterator(folder_)) files.push_back(file.path());
    // A folder is listed in no particular order.
    std::ranges::sort(files);
    return files;
  }

  // Empty when nothing is kept; a kept phrase gives at least the blank between type and sound.
  static std::string Heard(PhraseCache& cache, std::string_view voice, std::string_view text) {
    const std::optional<Phrase> phrase = cache.Get(voice, text);
    return phrase ? phrase->type + " " + phrase->sound : "";
  }

  const TempFolder temp_;
  // Made from `temp_`, so it must stand behind it.
  const std::string folder_ = temp_.Path("phrases");
};

TEST_F(Phrases, AreHeardAgainInTheSameVoice) {
  PhraseCache cache(folder_, kCap);
  EXPECT_EQ(Heard(cache, "anna", "Erledigt."), "");
  // The length is given because the zero byte would otherwise end the literal. Line feed and zero
  // byte must both survive the file.
  ASSERT_TRUE(cache.Put("anna", "Erledigt.", {"audio/wav", std::string("so\nund\0so", 9)}));
  EXPECT_EQ(Heard(cache, "anna", "  Erledigt.\n"), std::string("audio/wav so\nund\0so", 19));
  EXPECT_EQ(Heard(cache, "ben", "Erledigt."), "");
  // Voice and text joined are the same letters as "anna" and "Erledigt.", yet it is another
  // phrase.
  EXPECT_EQ(Heard(cache, "ann", "aErledigt."), "");

  ASSERT_TRUE(cache.Put("anna", "Erledigt.", {"audio/mpeg", "anders"}));
  PhraseCache after_restart(folder_, kCap);
  EXPECT_EQ(Heard(after_restart, "anna", "Erledigt."), "audio/mpeg anders");
}

TEST_F(Phrases, AreShort) {
  PhraseCache cache(folder_, kCap);
  std::string text;
  // Two bytes each in UTF-8: the 160 bytes pass only because characters are counted.
  for (int i = 0; i < 80; ++i) text += "ü";
  const std::string largest(PhraseCache::kLargestSound, 'x');
  struct Case {
    std::string voice;
    std::string text;
    Phrase phrase;
    bool kept;
  };
  for (const Case& each : {
           Case{"v", text, {"audio/wav", largest}, true},
           Case{"v", text + "!", {"audio/wav", "x"}, false},
           Case{"v", "zu groß", {"audio/wav", largest + "x"}, false},
           Case{"v", "stumm", {"audio/wav", ""}, false},
           Case{"", "ohne Stimme", {"audio/wav", "x"}, false},
           Case{"v", " \n", {"audio/wav", "x"}, false},
           Case{"v", "Zeile", {"audio/wav\nx", "x"}, false},
       }) {
    // A phrase that is not taken is still a success for Put; only a missing type is an error.
    EXPECT_TRUE(cache.Put(each.voice, each.text, each.phrase)) << each.text;
    EXPECT_EQ(cache.Get(each.voice, each.text).has_value(), each.kept) << each.text;
  }
  EXPECT_EQ(cache.Put("v", "ohne Art", {"", "x"}).error().text(), "tts cache: no content type");
  EXPECT_EQ(Files().size(), 1);
}

TEST_F(Phrases, GoWhenTheyWereNotUsedForLongest) {
  const Phrase phrase = {"audio/wav", std::string(1000, 'x')};
  // Each file has 9 + 1 + 1000 = 1010 bytes: three make 3030 and fit, a fourth makes 4040 and
  // drives one out.
  PhraseCache cache(folder_, 3100);
  for (const char* text : {"a", "b", "c"}) ASSERT_TRUE(cache.Put("v", text, phrase));
  // Makes "b" the one unused for longest.
  EXPECT_TRUE(cache.Get("v", "a"));
  ASSERT_TRUE(cache.Put("v", "d", phrase));
  EXPECT_FALSE(cache.Get("v", "b"));
  // "a" is asked for last, so it is the one that the smaller cap leaves.
  for (const char* text : {"d", "c", "a"}) EXPECT_TRUE(cache.Get("v", text)) << text;

  // The order outlives a restart, and a smaller cap holds from then on.
  PhraseCache smaller(folder_, 1100);
  EXPECT_TRUE(smaller.Get("v", "a"));
  EXPECT_EQ(Files().size(), 1);
  // With 2010 bytes the new phrase exceeds the cap of 1100 alone: first "a" goes, then the phrase
  // itself.
  ASSERT_TRUE(smaller.Put("v", "e", {"audio/wav", std::string(2000, 'x')}));  // larger than all that may be
  EXPECT_EQ(Files().size(), 0);
}

TEST_F(Phrases, AreMadeAnewWhenTheirFileIsDamaged) {
  const Phrase phrase = {"audio/wav", "x"};
  // Nothing at all, no line feed, no sound, no type.
  for (const char* content : {"", "audio/wav", "audio/wav\n", "\nx"}) {
    ASSERT_TRUE(PhraseCache(folder_, kCap).Put("v", "a", phrase));
    ASSERT_TRUE(file::Replace(Files().front(), content));
    PhraseCache cache(folder_, kCap);
    EXPECT_FALSE(cache.Get("v", "a")) << content;
    EXPECT_EQ(Files().size(), 0) << content;
    ASSERT_TRUE(cache.Put("v", "a", phrase));
    // Here the file vanishes while the index still lists it.
    fs::remove(Files().front());
    EXPECT_FALSE(cache.Get("v", "a"));
  }
}

TEST_F(Phrases, AreWholeWhoeverStoresThemAtOnce) {
  // Room for three files of 30,010 bytes. The threads store five different names, so they keep
  // driving each other's files out.
  PhraseCache cache(folder_, 100'000);
  std::vector<std::jthread> devices;
  for (const char letter : {'a', 'b', 'c', 'd'}) {
    devices.emplace_back([&cache, letter] {
      for (int i = 0; i < 10; ++i) {
        EXPECT_TRUE(cache.Put("v", "Erledigt.", {"audio/wav", std::string(30'000, letter)}));
        EXPECT_TRUE(cache.Put("v", std::string(1, letter), {"audio/wav", std::string(30'000, letter)}));
        const std::optional<Phrase> phrase = cache.Get("v", "Erledigt.");
        // All threads write this phrase, each with its own letter: a mixture would show two
        // writers in one file.
        if (phrase) EXPECT_EQ(phrase->sound, std::string(30'000, phrase->sound.front()));
      }
    });
  }
  // Joins the threads, so that nothing is written while the files are counted.
  devices.clear();
  EXPECT_LE(Files().size(), 3);  // one may have made room while it was stored
  EXPECT_TRUE(cache.Put("v", "Gern.", {"audio/wav", std::string(30'000, 'x')}));
  EXPECT_TRUE(cache.Get("v", "Gern."));
}

}  // namespace
}  // namespace kesp::voice
