/*
 * Tests reading and writing of JSON from both ends: records described by JSON_FIELDS, free values,
 * and text that must be refused. The records at the top cover the forms of fields and the table
 * flags, and the tests share them. Most tests run a table of cases through Read or Parse and
 * compare the outcome with Write or with an expected value, so a failure may lie in either
 * direction. Error cases check the text and path of the message, not just that reading failed.
 */
#include "base/json.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <map>
#include <memory>
#include <optional>

#include "base/json_fields.h"
#include "base/text.h"
#include "base/time.h"

namespace kesp::json {
namespace {

using testing::HasSubstr;
using testing::Not;

// The narrow types are here for the range check: y takes at most 255, so 4711 is a whole number
// that still does not fit.
struct Point {
  int32_t x = 0;
  uint8_t y = 0;

  bool operator==(const Point&) const = default;
};
// An unknown key in a Point is an error, and a y of 0 is not written. Place inlines these fields
// without the refusal of other keys.
JSON_FIELDS(Point, kNoOtherKeys, Field("x", &Point::x), Field("y", &Point::y, kOmitEmpty))

struct Place {
  std::string name;
  Point point;
};
JSON_FIELDS(Place, Field("name", &Place::name), Inline(&Place::point))

// A field of every form.
struct Everything {
  std::string text;
  bool flag = false;
  int64_t number = 0;
  uint64_t large = 0;
  double ratio = 0;
  Time at;
  Time fired;
  Duration took{};
  Value value;
  Object object;
  Raw raw;
  Point point;
  std::vector<Point> points;
  std::vector<std::string> names;
  std::map<std::string, std::vector<int64_t>, std::less<>> counts;
  std::optional<int64_t> maybe;
  std::shared_ptr<const Point> shared;
  std::unique_ptr<Everything> inner;
  bool active = true;
};
// The options differ in what an empty field looks like: `names` becomes null, `points` stays [],
// and most others vanish. A Time under kOmitEmpty is still written when unset, as is a record such
// as `point`; kOmitUnset is what leaves `fired` out.
JSON_FIELDS(Everything,
            Field("text", &Everything::text, kOmitEmpty),
            Field("flag", &Everything::flag, kOmitEmpty),
            Field("number", &Everything::number, kOmitEmpty),
            Field("large", &Everything::large, kOmitEmpty),
            Field("ratio", &Everything::ratio, kOmitEmpty),
            Field("at", &Everything::at, kOmitEmpty),
            Field("fired", &Everything::fired, kOmitUnset),
            Field("took", &Everything::took, kOmitEmpty),
            Field("value", &Everything::value, kOmitEmpty),
            Field("object", &Everything::object, kOmitEmpty),
            Field("raw", &Everything::raw, kOmitEmpty),
            Field("point", &Everything::point, kOmitEmpty),
            Field("points", &Everything::points),
            Field("names", &Everything::names, kNullEmpty),
            Field("counts", &Everything::counts, kOmitEmpty),
            Field("maybe", &Everything::maybe),
            Field("shared", &Everything::shared, kOmitEmpty),
            Field("inner", &Everything::inner, kOmitEmpty),
            Field("active", &Everything::active))

std::string ErrorOf(const auto& result) { return result ? "no error" : result.error().text(); }

TEST(Json, RecordsComeBackAsTheyWereWritten) {
  // Fields come in the order of the table, not sorted by key.
  constexpr std::string_view kEmpty =
      R"({"at":"0001-01-01T00:00:00Z","point":{"x":0},"points":[],"names":null,"maybe":null,"active":true})";
  EXPECT_EQ(Write(Everything()), kEmpty);

  // The text must come back byte for byte, so it is already in the writer's form: no white space
  // outside strings, fields in table order, object keys sorted. Only `raw` departs from this, with
  // z before a, a 1.50 and a number of 21 digits, since it keeps the text as written.
  constexpr std::string_view kFull =
      R"({"text":"a","flag":true,"number":-9223372036854775808,"large":18446744073709551615,"ratio":0.1,)"
      R"("at":"2026-12-31T12:42:10.5+01:00","fired":"2026-12-31T12:42:10Z","took":1500,"value":[1,1.0,null,{"b":"c"}],)"
      R"("object":{"a":{},"b":[]},"raw":{"z":1.50,"a":123456789012345678901},"point":{"x":-1,"y":255},)"
      R"("points":[{"x":1},{"x":2}],"names":["a",""],"counts":{"":[],"a":[1,2]},"maybe":0,"shared":{"x":3},)"
      R"("inner":{"at":"0001-01-01T00:00:00Z","point":{"x":0},"points":[],"names":null,"maybe":null,"active":false},)"
      R"("active":false})";
  Result<Everything> full = Read<Everything>(kFull);
  ASSERT_TRUE(full) << full.error().text();
  EXPECT_EQ(Write(*full), kFull);
  EXPECT_EQ(full->raw.text, R"({"z":1.50,"a":123456789012345678901})");

  full->large = 1;  // a value has signed numbers alone
  const Result<Everything> again = FromValue<Everything>(ToValue(*full));
  ASSERT_TRUE(again) << again.error().text();
  EXPECT_EQ(again->value, full->value);
  EXPECT_EQ(again->points, full->points);
}

TEST(Json, ARecordInsideARecordOnOneLevel) {
  const Place place{.name = "Tür", .point = {.x = 2, .y = 3}};
  EXPECT_EQ(Write(place), R"({"name":"Tür","x":2,"y":3})");
  // The keys x and y stand on the level of the name, yet must land inside `point`, which checks
  // the shifted offsets of inlined fields.
  EXPECT_EQ(Read<Place>(Write(place))->point, place.point);
}

struct Letter {
  std::string from;
  int64_t at = 0;
  Value content;
};
JSON_FIELDS(Letter, kExactKeys, Field("from", &Letter::from), Field("at", &Letter::at),
            Field("content", &Letter::content))

struct Box {
  // With a Result as the item type, an unreadable item keeps its own error and the list around it
  // goes on. The map below does the same for its values.
  std::vector<Result<Letter>> letters;
  std::map<std::string, Result<Letter>> pinned;
};
JSON_FIELDS(Box, Field("letters", &Box::letters), Field("pinned", &Box::pinned))

TEST(Json, UnreadableItemsLeaveTheRestReadable) {
  // 600 levels lie beyond the reader's limit of 500, so reading stops in the middle and the parser
  // has to find the end of the item by itself.
  const std::string deep = std::string(600, '[') + std::string(600, ']');
  // Built from the inside out: 1, then {"a":1}, then {"a":{"a":1}}, up to 2000 objects.
  const std::string deep_objects = [] {
    std::string text = "1";
    for (int i = 0; i < 2000; ++i) text = "{\"a\":" + text + "}";
    return text;
  }();
  // The items are well bracketed but fail at different places: too deep, a wrong type, a bad
  // escape, no object at all. In the third, "]}" stands in a string behind the failure, so
  // counting brackets without minding strings would lose the place.
  const std::string unreadable[] = {
      R"({"from":"x","content":)" + deep + "}",
      R"({"from":"x","content":[1,{"a":)" + deep_objects + R"(},2],"at":1})",
      R"({"from":"x","at":1.5,"content":{"a":[1,{"b":"]}"}]}})",
      R"({"content":{"a":"\q"},"from":"x"})",
      R"({"from":[[],"a",{}]})",
      R"(["x",{"from":"x"}])",
      "4711",
      "\"x\"",
  };
  for (const std::string& item : unreadable) {
    SCOPED_TRACE(item.substr(0, 80));
    // Puts the same item into a list and into a map, each time with readable neighbours. The
    // doubled braces are literal ones for Format.
    const Result<Box> box = Read<Box>(Format(
        R"({{"letters":[{{"from":"a"}},{0},{{"from":"b","at":2}}],"pinned":{{"p":{0},"q":{{"from":"c"}}}}}})", item));
    ASSERT_TRUE(box) << box.error().text();
    ASSERT_EQ(box->letters.size(), 3);
    EXPECT_EQ(box->letters[0]->from, "a");
    EXPECT_FALSE(box->letters[1]);
    // Proves that reading resumed at the right place behind the bad item.
    EXPECT_EQ(box->letters[2]->from, "b");
    EXPECT_FALSE(box->pinned.at("p"));
    EXPECT_EQ(box->pinned.at("q")->from, "c");
  }
  // The path begins inside the item; "letters[0]" is not part of it, since the error belongs to
  // the item alone.
  EXPECT_EQ(ErrorOf(Read<Box>(R"({"letters":[{"content":{},"at":"4711"}]})")->letters[0]),
            "at: expected a whole number, found a string");

  // Here the brackets or separators themselves are wrong. Such a fault is not kept within an item
  // but fails the whole box.
  for (const std::string_view broken : {R"({"letters":[{"from":"a"})", R"({"letters":[{"from":"a"},{"from" "b"}]})",
                                        R"({"letters":[{"from":[1}]})", R"({"letters":[{"at":"a","b":[}]})"}) {
    EXPECT_FALSE(Read<Box>(broken)) << broken;
  }
}

TEST(Json, ExactKeysAreNoOthers) {
  const std::string deep = std::string(600, '[') + std::string(600, ']');
  // "From" and "AT" would match without kExactKeys, and "AT" would even fail as a string. The 600
  // levels under "more" do no harm, because an exact table leaves the values of unknown keys
  // unread.
  const Result<Letter> letter =
      Read<Letter>(R"({"from":"a","From":"b","AT":"x","more":{"from":"c","deep":)" + deep + R"(},"at":1})");
  ASSERT_TRUE(letter) << letter.error().text();
  EXPECT_EQ(letter->from, "a");
  EXPECT_EQ(letter->at, 1);
}

TEST(Json, RecordsAreReadLeniently) {
  struct Case {
    std::string_view text;
    std::string_view written;
  };
  constexpr Case cases[] = {
      {R"( { "X" : 1 , "y" : 2 } )", R"({"x":1,"y":2})"},  // any letter case, any white space
      {R"({"y":2,"x":1,"X":3})", R"({"x":3,"y":2})"},      // any order, the last of several wins
      {R"({"x":1,"x":null})", R"({"x":0})"},               // also when it is null
      {R"({"x":null})", R"({"x":0})"},                     //
      {R"({})", R"({"x":0})"},                             //
      {R"({"\u0078":7})", R"({"x":7})"},                   //
  };
  for (const Case& c : cases) {
    const Result<Point> point = Read<Point>(c.text);
    EXPECT_EQ(point ? Write(*point) : point.error().text(), c.written) << c.text;
  }

  // Repeats several keys and gives null both to a field and to an item. The unknown "other" is
  // read and dropped, as this table neither refuses other keys nor wants exact ones.
  const Result<Everything> read = Read<Everything>(
      R"({"active":null,"other":[{"deep":[1,"x"]}],"point":{"x":1,"y":1},"point":{"x":2},"names":["a"],"names":["b"],)"
      R"("counts":{"A":[1],"a":null,"A":[2]},"raw": [1, "a b"] ,"points":[null]})");
  ASSERT_TRUE(read) << read.error().text();
  // A null for a key not seen before leaves the default, which is true here.
  EXPECT_TRUE(read->active);
  // The second point replaces the first as a whole; otherwise y would still be 1.
  EXPECT_EQ(read->point, (Point{2, 0}));
  EXPECT_THAT(read->names, testing::ElementsAre("b"));
  // Keys of a map are data, so "A" and "a" stay apart. The later "A" wins, and null gives an empty
  // list.
  EXPECT_EQ(Write(ToValue(*read)["counts"]), R"({"A":[2],"a":[]})");
  // The space inside is kept and the space around it is not; as a Value, in the next line, the
  // inner space is gone too.
  EXPECT_EQ(read->raw.text, R"([1, "a b"])");
  EXPECT_EQ(Write(ToValue(*read)["raw"]), R"([1,"a b"])");
  EXPECT_EQ(read->points.size(), 1);
}

TEST(Json, ErrorsNameThePathAndNeverTheValue) {
  struct Case {
    std::string_view text;
    std::string_view error;
  };
  constexpr Case cases[] = {
      {R"({"text":4711})", "text: expected a string, found a number"},
      {R"({"points":[{"x":1},{"x":"4711"}]})", "points[1].x: expected a whole number, found a string"},
      {R"({"points":[{"x":1},{"z":4711}]})", "points[1].z: unknown key"},
      {R"({"inner":{"counts":{"a b":4711}}})", "inner.counts.a b: expected an array, found a number"},
      {R"({"number":4711.0})", "number: expected a whole number"},
      {R"({"number":4711e2})", "number: expected a whole number"},
      {R"({"number":99999999999999994711})", "number: expected a whole number"},
      {R"({"ratio":4711e999})", "ratio: expected a valid number"},
      {R"({"point":{"y":4711}})", "point.y: number out of range"},
      {R"({"large":-4711})", "large: expected a whole number"},
      {R"({"flag":"4711"})", "flag: expected a boolean, found a string"},
      {R"({"at":"4711"})", "at: expected a time"},
      {R"({"at":4711})", "at: expected a time"},
      {R"([4711])", "expected an object, found an array"},
      {"{\"text\":\"a\",\n\"number\":4711,\n\"flag\" true}", "invalid JSON in line 3"},
  };
  for (const Case& c : cases) {
    const std::string error = ErrorOf(Read<Everything>(c.text));
    EXPECT_THAT(error, HasSubstr(c.error)) << c.text;
    EXPECT_THAT(error, Not(HasSubstr("4711")));
  }
}

TEST(Json, ValuesKeepTheirKind) {
  struct Case {
    Value value;
    std::string_view text;
  };
  // Doubles keep a fraction or an exponent, so that they come back as doubles and not as whole
  // numbers. Exponents begin at 1e21 and at 1e-7; 1e20 and 0.000001 are still written out. Object
  // keys are sorted by bytes: "B" is 0x42, "a" is 0x61 and "ä" starts with 0xC3; the later of the
  // two "b" stays.
  const Case cases[] = {
      {Value(), "null"},
      {true, "true"},
      {std::numeric_limits<int64_t>::min(), "-9223372036854775808"},
      {std::numeric_limits<int64_t>::max(), "9223372036854775807"},
      {0.0, "0.0"},
      {21.0, "21.0"},
      {-0.1, "-0.1"},
      {0.000001, "0.000001"},
      {1e-7, "1e-7"},
      {1.5e-10, "1.5e-10"},
      {1e20, "100000000000000000000.0"},
      {1e21, "1e+21"},
      {1.7976931348623157e308, "1.7976931348623157e+308"},
      {5e-324, "5e-324"},
      {"", R"("")"},
      {"<a href=\"x\">&\\/\b\n\r\t\x1f\x7f", R"("\u003ca href=\"x\"\u003e\u0026\\/\u0008\n\r\t\u001f)"
                                             "\x7f\""},
      {"für 😀 \u2028\u2029", "\"für 😀 \\u2028\\u2029\""},
      {Array{1, "a", Array{}, Object{}}, R"([1,"a",[],{}])"},
      {Object{{"b", 1}, {"a", 2}, {"ä", 3}, {"B", 4}, {"b", 5}}, R"({"B":4,"a":2,"b":5,"ä":3})"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Write(c.value), c.text);
    const Result<Value> read = Parse(c.text);
    ASSERT_TRUE(read) << c.text << ": " << read.error().text();
    EXPECT_EQ(*read, c.value) << c.text;
  }
  // JSON has no form for these numbers, so they become null and cannot come back, which keeps them
  // out of the table above.
  EXPECT_EQ(Write(Array{std::nan(""), std::numeric_limits<double>::infinity()}), "[null,null]");
}

TEST(Json, TheCanonicalFormIsTheOneThatOthersSign) {
  // Unlike Write, this form leaves <, > and & alone and uses the short escapes \b and \f. The keys
  // are sorted inside nested objects as well; 日 is U+65E5 and so comes before 本, U+672C. The -0 is
  // read as a whole number and loses its sign.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({ "two" : "Two" , "one" : 1 })", R"({"one":1,"two":"Two"})"},
      {R"({"本":2,"日":1,"a":{"B":[3,null,true],"A":-0}})", R"({"a":{"A":0,"B":[3,null,true]},"日":1,"本":2})"},
      {R"(["\u65E5 <a href=\"x\">&\/\\ \u2028\u007f"])", "[\"日 <a href=\\\"x\\\">&/\\\\ \u2028\x7f\"]"},
      {R"("\u0000\u0008\u0009\u000a\u000c\u000D\u001F")", R"("\u0000\b\t\n\f\r\u001f")"},
  };
  for (const auto& [text, canonical] : cases) EXPECT_EQ(WriteCanonical(*Parse(text)), std::string(canonical));
  // A double anywhere inside, even a whole one such as 1.0, leaves no canonical form.
  EXPECT_FALSE(WriteCanonical(Object{{"a", Array{1.0}}}));
}

TEST(Json, ReadsWhatOthersWrite) {
  struct Case {
    std::string_view text;
    Value value;
  };
  // The first number is one above the largest int64_t and becomes a double. Numbers of more than
  // 19 characters take the second conversion in the reader. A half of a surrogate pair gives
  // U+FFFD, but after an escaped backslash ud83d is plain text. Bytes that are no UTF-8 are
  // replaced too, while the bracket behind \xc3 survives.
  const Case cases[] = {
      {"9223372036854775808", 9223372036854775808.0},
      {"-99999999999999999999", -1e20},
      {"[1E2,1e-2,-0.0]", Array{100.0, 0.01, -0.0}},
      {"[0.12345678901234567890, -0.00099999999999999999999999]", Array{0.12345678901234568, -0.001}},
      {R"("\ud83d\ude00 \u00e4\/\b\f")", "😀 ä/\b\f"},
      {R"("\ud83d")", "\uFFFD"},
      {R"("\ude00\ud83d")", "\uFFFD\uFFFD"},
      {R"("\ud83d\ud83d\ude00\ud83dx")", "\uFFFD😀\uFFFDx"},
      {R"("\\ud83d\"\ud83d")", "\\ud83d\"\uFFFD"},
      {"{\"a\xff\":\"\xc3(\"}", Object{{"a\uFFFD", "\uFFFD("}}},
      {R"({"a":1,"b":2,"a":{"c":null}})", Object{{"a", Object{{"c", Value()}}}, {"b", 2}}},
      {" \r\n\t[ ] ", Array{}},
  };
  for (const Case& c : cases) {
    const Result<Value> read = Parse(c.text);
    ASSERT_TRUE(read) << c.text << ": " << read.error().text();
    EXPECT_EQ(*read, c.value) << c.text;
  }
}

TEST(Json, RefusesWhatIsNoJson) {
  // "1,2" and "1],[2" matter because the reader puts the text in brackets, where both are
  // well-formed. The last text is given with its length, as a plain literal would end before the
  // zero byte.
  constexpr std::string_view kTexts[] = {
      "",          " ",         "nul",        "nulll",     "tru",       "truey",
      "01",        "1.",        ".5",         "+1",        "-",         "1e",
      "0x1",       "1e999",     "NaN",        "'a'",       "\"a",       "\"\\x\"",
      "\"\\u12\"", "\"\\ud8\"", "\"a\nb\"",   "[",         "]",         "[1",
      "[1,",       "[1,]",      "[,1]",       "[1 2]",     "[1}",       "{",
      "}",         "{\"a\"",    "{\"a\":",    "{\"a\":1",  "{\"a\":1,", "{\"a\":1,}",
      "{\"a\" 1}", "{a:1}",     "{1:1}",      "{\"a\":1]", "[[1]",      "[{\"a\":1]",
      "\\",        "\"\\",      "{\"a\":1}}", "[1]]",      "1],[2",     "1,2",
      "1 2",       "[1] x",     "\"a\"b",     "// a\n1",   "\"a\" \"",  std::string_view("[1]\0", 4)};
  for (const std::string_view text : kTexts) {
    EXPECT_FALSE(Parse(text)) << text;
    EXPECT_FALSE(Read<Everything>(text)) << text;
    // A part of a record that nobody asked for is checked all the same.
    const std::string inside = "{\"unknown\":" + std::string(text) + "}";
    EXPECT_FALSE(Read<Everything>(inside)) << inside;
  }
}

TEST(Json, DepthIsBounded) {
  // nested(2) gives [[]], so the depth counts the lists themselves.
  const auto nested = [](size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
  EXPECT_TRUE(Parse(nested(400)));
  EXPECT_FALSE(Parse(nested(100'000)));
  EXPECT_FALSE(Parse(std::string(100'000, '[')));
  // An Everything can hold another in `inner`, so records recurse as deep as the text asks. The
  // answer must be an error rather than an exhausted stack.
  std::string records;
  for (int i = 0; i < 100'000; ++i) records += "{\"inner\":";
  EXPECT_FALSE(Read<Everything>(records));
}

TEST(Json, TheRestIsRefusedOrIgnored) {
  // Each rest would spoil the text: an open string, stray brackets, a byte that is no UTF-8. With
  // kIgnored it is cut off before the parser starts, so none of it is looked at.
  for (const std::string_view rest : {" x", "\n{\"x\":2}", " \"", "}", "]", " \xff", " // \"\\"}) {
    const std::string text = R"({"x":1,"y":2})" + std::string(rest);
    EXPECT_FALSE(Read<Point>(text)) << text;
    const Result<Point> point = Read<Point>(text, Rest::kIgnored);
    ASSERT_TRUE(point) << text << ": " << point.error().text();
    EXPECT_EQ(*point, (Point{1, 2}));
  }
  // The space between the two objects lacks a comma, yet the message speaks of trailing data and
  // not of invalid JSON.
  EXPECT_EQ(ErrorOf(Read<Point>("{} {}")), "trailing data after the JSON object");
  EXPECT_EQ(Parse(" 12 x", Rest::kIgnored), Value(12));
  // The escaped quote and the bracket in the string must not end the value early.
  EXPECT_EQ(Parse(R"( "a\"]" x)", Rest::kIgnored), Value("a\"]"));
  // Without a separator the x belongs to the number. Ignoring the rest excuses only what stands
  // behind the first value, as the next line shows for a fault within it.
  EXPECT_FALSE(Parse("12x", Rest::kIgnored));
  EXPECT_FALSE(Parse("{\"a\":[1}", Rest::kIgnored));
}

TEST(Json, KeysThatStandTwiceAreFound) {
  const Result<std::vector<std::string>> repeated =
      RepeatedKeys(R"({"a": [{"x": 1, "y": {}}, {"x": 1, "x": {"z": 1, "z": 2}}], "b": {"a": null}, "a": 3})");
  ASSERT_TRUE(repeated);
  // A repeated key comes before the repeats within its value, and the outer "a" comes last because
  // its second place is at the end of the text. The "a" inside "b" is in another object and does
  // not count.
  EXPECT_THAT(*repeated, testing::ElementsAre("a[1].x", "a[1].x.z", "a"));
  // Broken text gives an error, not a list of what was found so far.
  EXPECT_FALSE(RepeatedKeys(R"({"a": 1, "a"})"));
}

TEST(Json, Indentation) {
  const Value value = Object{{"a", Array{1, Object{{"b", 2}}}}, {"c", Array{}}, {"d", Object{}}};
  // Empty lists and objects stay on one line, without a break between their brackets.
  EXPECT_EQ(Write(value, Indent::kTwo), R"({
  "a": [
    1,
    {
      "b": 2
    }
  ],
  "c": [],
  "d": {}
})");
  // y is 0 and left out, so no comma may follow x.
  EXPECT_EQ(Write(Point{1, 0}, Indent::kOne), "{\n \"x\": 1\n}");
}

TEST(Json, ObjectsAreSortedAndHoldEachKeyOnce) {
  Object object = {{"b", 1}, {"a", 2}};
  object.Set("c", 3);
  // Setting a key that exists replaces its value and adds no second member; removing the absent
  // "x" below changes nothing.
  object.Set("a", 4);
  object.Remove("b");
  object.Remove("x");
  EXPECT_EQ(object, (Object{{"a", 4}, {"c", 3}}));
  EXPECT_EQ(object["c"], Value(3));
  const Value value = object;
  EXPECT_EQ(value["c"], Value(3));
  // A missing key gives null, and looking into null gives null again, so lookups can be chained
  // without a check at each step.
  EXPECT_TRUE(value["b"]["x"].IsNull());
}

}  // namespace
}  // namespace kesp::json
