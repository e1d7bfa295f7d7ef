/*
 * Reads JSON text into values and records on top of simdjson's on-demand parser. ReadText is the
 * common entry: it copies the text into brackets, starts the parser, hands the single item of that
 * list to a callback and refuses whatever follows. From there ReadItems and ReadMembers walk lists
 * and objects, set reader.value to each child and call back through a function pointer with an
 * untyped context. ReadField looks up a key in a Table to find where in the record its value goes.
 * The parser walks forward through the text, so a value is read before its neighbour. Error paths
 * grow on the way back.
 */
#include <simdjson.h>

#include <algorithm>
#include <bitset>
#include <charconv>
#include <set>

#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "base/time.h"

namespace kesp::json {

namespace ondemand = simdjson::ondemand;

// The state of one pass over a text. It borrows the text and the parser's position, so it must not
// outlive them. The readers overwrite `value` with each child and do not put the outer value back.
class Reader final {
 public:
  explicit Reader(std::string_view json) : text(json) {}

  const std::string_view text;
  ondemand::value value;  // where the reader stands
  int depth = 0;          // of lists and objects around it
  std::string path;       // to the value that failed, put together on the way back

  // Where they are asked for, the paths of the keys that no field stands for, put together likewise.
  std::vector<std::string>* unread = nullptr;
};

namespace {

// Bounds the recursion: 500 lists and objects inside each other are read, the 501st is refused.
// The brackets that Prepare adds do not count.
constexpr int kMaxDepth = 500;
// No table may have more fields than this, inlined ones included, since Target::seen is indexed by
// the number of the field.
constexpr size_t kMaxFields = 256;

Error Broken(Reader& reader) {
  const char* place = reader.text.data();
  const bool has_lines = reader.text.contains('\n');
  if (!has_lines || reader.value.current_location().get(place)) return Error("invalid JSON");
  return Error(Format("invalid JSON in line {}", 1 + std::count(reader.text.data(), place, '\n')));
}

// The error of a value that is not what its place asks for.
Error Unexpected(Reader& reader, std::string_view expected) {
  ondemand::json_type type;
  if (reader.value.type().get(type)) return Broken(reader);
  std::string_view found;
  switch (type) {
    case ondemand::json_type::array: found = "an array"; break;
    case ondemand::json_type::object: found = "an object"; break;
    case ondemand::json_type::number: found = "a number"; break;
    case ondemand::json_type::string: found = "a string"; break;
    case ondemand::json_type::boolean: found = "a boolean"; break;
    case ondemand::json_type::null: found = "null"; break;
  }
  return Error(Format("expected {}, found {}", expected, found));
}

// What one of the parser's own functions gave.
template <class T>
Result<> Take(Reader& reader, simdjson::simdjson_result<T> read, T& target, std::string_view expected) {
  switch (std::move(read).get(target)) {
    case simdjson::SUCCESS: return {};
    // A value of another kind and a number that does not fit the target are both told as a
    // mismatch; other codes mean that the text itself is broken.
    case simdjson::INCORRECT_TYPE:
    case simdjson::NUMBER_ERROR: return Unexpected(reader, expected);
    default: return Broken(reader);
  }
}

size_t CountUnread(const Reader& reader) { return reader.unread != nullptr ? reader.unread->size() : 0; }

// Puts the step to the value that was just read before the paths that were found in it.
void LeadUnread(Reader& reader, size_t known, std::string_view step) {
  // Paths before `known` belong to earlier values and stay as they are. An unknown key z in the
  // second item of a list "points" starts as an empty path and becomes ".z", "[1].z" and then
  // ".points[1].z".
  for (size_t i = known; i < CountUnread(reader); ++i) (*reader.unread)[i].insert(0, step);
}

// The place of the field with this key, or the number of fields. Records mostly come in the order of their table, so
// the search begins at `next`.
size_t FindField(const Table& table, std::string_view key, size_t next) {
  const std::vector<Entry>& fields = table.fields;
  // If a table of x and y meets y first, `next` becomes 2; the search for x then finds nothing
  // here and falls through to the whole table below.
  for (size_t i = next; i < fields.size(); ++i) {
    if (fields[i].name == key) return i;
  }
  const auto same = [&](const Entry& entry) {
    return table.exact_keys ? entry.name == key : text::EqualIgnoringCase(entry.name, key);
  };
  return static_cast<size_t>(std::ranges::find_if(fields, same) - fields.begin());
}

// The code unit of an escape "\uXXXX" at this place; 0 when none stands there.
unsigned EscapedUnit(std::string_view json, size_t at) {
  // substr throws when `at` lies beyond the end. The padding from Prepare keeps even the look at
  // the following escape, six characters on, inside the string.
  const std::string_view escape = json.substr(at, 6);
  unsigned unit = 0;
  if (escape.starts_with("\\u")) std::from_chars(escape.begin() + 2, escape.end(), unit, 16);
  return unit;
}

// Halves of surrogate pairs become U+FFFD. The parser refuses them.
void MendSurrogates(std::string& json) {
  for (size_t at = json.find('\\'); at != std::string::npos; at = json.find('\\', at)) {
    const unsigned unit = EscapedUnit(json, at);
    if (unit < 0xD800 || unit > 0xDFFF) {
      at += 2;
    } else if (const unsigned low = EscapedUnit(json, at + 6); unit < 0xDC00 && low >= 0xDC00 && low <= 0xDFFF) {
      at += 12;
    } else {
      // The replacement has six characters too, so nothing behind it moves. `at` stays, and the
      // next round passes the new escape as an ordinary one.
      json.replace(at, 6, "\\ufffd");
    }
  }
}

// The text up to the end of its first value, which may be broken.
std::string_view FirstValue(std::string_view text) {
  // Brackets are counted without telling their kinds apart; a wrong pairing is left for the parser
  // to refuse. In {"a":1} x the depth returns to 0 at the brace, which gives the first seven
  // characters.
  int depth = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    switch (text[i]) {
      case ' ':
      case '\t':
      case '\r':
      case '\n': continue;
      case '[':
      case '{': ++depth; continue;
      case ']':
      case '}': --depth; break;
      case '"':
        // Brackets within a string must not count, and an escaped quote does not end it. A string
        // that stays open runs past the end, where substr cuts the length to what is there.
        for (++i; i < text.size() && text[i] != '"'; ++i) {
          if (text[i] == '\\') ++i;
        }
        break;
      default:
        // A bare word ends at the next separator: " 12 x" gives " 12", while "12x" stays whole and
        // then fails in the parser.
        if (depth == 0) return text.substr(0, text.find_first_of(" \t\r\n,:[]{}\"", i));
    }
    // A closing bracket with none open makes the depth negative and ends the value as well.
    if (depth <= 0) return text.substr(0, i + 1);
  }
  return text;
}

// The text in brackets, since the parser treats a list like any other value but a text of a single number apart, with
// the room behind it that the parser asks for.
std::string Prepare(std::string_view text) {
  std::string json;
  json.reserve(text.size() + 2 + simdjson::SIMDJSON_PADDING);
  // In brackets "1,2" and "1],[2" become well-formed, which is why ReadText has to look for a
  // second item and for text behind the list.
  json += '[';
  json += text;
  json += ']';
  json.append(simdjson::SIMDJSON_PADDING, ' ');
  MendSurrogates(json);
  return json;
}

Error Unreadable(simdjson::error_code error) {
  const bool string = error == simdjson::UNCLOSED_STRING || error == simdjson::UNESCAPED_CHARS;
  return Error(string ? "invalid JSON: a string does not end, or holds a control character" : "invalid JSON");
}

// Puts the path to the failed value in front of an error's text.
Error AtPath(std::string_view path, Error error) {
  // Steps are ".key" or "[index]", so only a path that begins with a key has a dot to drop.
  if (path.starts_with('.')) path.remove_prefix(1);
  return path.empty() ? error : Wrap(path, std::move(error));
}

template <class T>
Result<> ReadText(std::string_view text, Rest rest, T read) {
  std::string json = Prepare(rest == Rest::kIgnored ? FirstValue(text) : text);
  ondemand::parser parser;
  ondemand::document document;
  const auto begin = [&] {
    return parser.iterate(json.data(), json.size() - simdjson::SIMDJSON_PADDING, json.size()).get(document);
  };
  simdjson::error_code error = begin();
  if (error == simdjson::UTF8_ERROR) {
    // The repair gives `json` a new buffer, so the document has to be started again, and the
    // Reader, which keeps a view of `json`, is made only afterwards.
    json = text::Valid(json);
    error = begin();
  }
  ondemand::array values;
  if (error || (error = document.get_array().get(values))) return Unreadable(error);

  Reader reader(json);
  bool done = false;
  for (simdjson::simdjson_result<ondemand::value> value : values) {
    // Stands before the item is looked at, so that "{} {}" is told as trailing data although the
    // missing comma makes the second item an error.
    if (done) return Error("trailing data after the JSON object");
    if (value.get(reader.value)) return Broken(reader);
    if (Result<> result = read(reader); !result) return AtPath(reader.path, std::move(result).error());
    done = true;
  }
  if (!done) return Error("invalid JSON: the text is empty");
  const char* more = nullptr;
  // Success is the bad case here: the parser still stands on text behind the closing bracket, as
  // in "1],[2". At the end of the text it gives an error instead.
  if (!document.current_location().get(more)) return Error("trailing data after the JSON object");
  return {};
}

}  // namespace

Table::Table(std::initializer_list<Entry> entries) {
  for (const Entry& entry : entries) {
    if (entry.inlined != nullptr) {
      // The inlined table was flattened by this same constructor, so one level of copying is
      // enough. A field at offset 4 in a record at offset 32 gets offset 36. The flags of the
      // inlined table are not taken over.
      for (Entry field : entry.inlined->fields) {
        field.offset += entry.offset;
        fields.push_back(field);
      }
    } else if (entry.flag != nullptr) {
      this->*entry.flag = true;
    } else {
      fields.push_back(entry);
    }
  }
}

Error OutOfRange() { return Error("number out of range"); }

bool ReadNull(Reader& reader) {
  bool null = false;
  // A failed is_null counts as not null, which leaves the error to the read that follows.
  return !reader.value.is_null().get(null) && null;
}

std::optional<Error> ReadApart(Reader& reader, Result<> (*read)(Reader& reader, void* target), void* target) {
  // ReadItems and ReadMembers do not count down when they fail. Without the old depth, later
  // values would seem nested too deeply.
  const int depth = reader.depth;
  Result<> result = read(reader, target);
  if (result) return std::nullopt;
  reader.depth = depth;  // the parser itself passes over what is left of the value
  // Taking the path out leaves it empty for the reading that goes on; a later error would
  // otherwise carry these steps too.
  return AtPath(std::exchange(reader.path, {}), std::move(result).error());
}

Result<> ReadItems(Reader& reader, Result<> (*read)(Reader& reader, void* list), void* list) {
  ondemand::array items;
  TRY(Take(reader, reader.value.get_array(), items, "an array"));
  if (++reader.depth > kMaxDepth) return Error("nested too deeply");
  size_t index = 0;
  for (simdjson::simdjson_result<ondemand::value> item : items) {
    if (item.get(reader.value)) return Broken(reader);
    const size_t known = CountUnread(reader);
    Result<> result = read(reader, list);
    if (!result) {
      // The inner levels have already added their steps, so this one goes in front: ".x" becomes
      // "[1].x".
      reader.path.insert(0, Format("[{}]", index));
      return result;
    }
    if (CountUnread(reader) > known) LeadUnread(reader, known, Format("[{}]", index));
    ++index;
  }
  --reader.depth;
  return {};
}

Result<> ReadMembers(Reader& reader, Result<> (*read)(Reader& reader, std::string_view key, void* map), void* map) {
  ondemand::object members;
  TRY(Take(reader, reader.value.get_object(), members, "an object"));
  if (++reader.depth > kMaxDepth) return Error("nested too deeply");
  for (simdjson::simdjson_result<ondemand::field> member : members) {
    std::string_view key;
    // The key must be taken before the value, as the parser moves on. Unescaped, it lies in the
    // parser's buffer and can still serve for the path after the value has been read.
    if (member.unescaped_key().get(key) || member.value().get(reader.value)) return Broken(reader);
    const size_t known = CountUnread(reader);
    Result<> result = read(reader, key, map);
    if (!result) {
      reader.path.insert(0, Format(".{}", key));
      return result;
    }
    if (CountUnread(reader) > known) LeadUnread(reader, known, Format(".{}", key));
  }
  --reader.depth;
  return {};
}

namespace {

struct Target {
  const Table& table;
  char* record;
  size_t next = 0;                    // the field that is expected next
  std::bitset<kMaxFields> seen = {};  // fields that a key has named
};

Result<> ReadField(Reader& reader, std::string_view key, void* context) {
  Target& target = *static_cast<Target*>(context);
  const std::vector<Entry>& fields = target.table.fields;
  const size_t index = FindField(target.table, key, target.next);
  if (index == fields.size()) {
    if (target.table.refuses_other_keys) return Error("unknown key");
    if (reader.unread != nullptr) reader.unread->emplace_back();
    // The value stays unread and the parser passes over it, so its depth does not count against
    // kMaxDepth.
    if (target.table.exact_keys) return {};
    // Reading into a Value checks form and depth, so a broken value under an unknown key still
    // fails the record.
    Value ignored;
    return ReadJson(reader, ignored);
  }
  const Entry& entry = fields[index];
  void* const field = target.record + entry.offset;
  const bool null = ReadNull(reader);
  // A first null leaves the field with its default. A value, or a null for a key seen before,
  // clears it: x as 1 and then null ends at 0, and a second object for the same field does not mix
  // with the first.
  if (!null || target.seen[index]) entry.form->clear(field);
  target.seen[index] = true;
  target.next = index + 1;
  return null ? Result<>() : entry.form->read(reader, field);
}

}  // namespace

// The record is filled in place, so after an error it keeps the fields that were read before.
Result<> ReadFields(Reader& reader, const Table& table, void* record) {
  Target target = {table, static_cast<char*>(record)};
  return ReadMembers(reader, ReadField, &target);
}

Result<> ReadJson(Reader& reader, std::string& text) {
  std::string_view read;
  TRY(Take(reader, reader.value.get_string(), read, "a string"));
  // The view points into the parser's buffer, which ends with ReadText, so the text is copied
  // here.
  text = read;
  return {};
}

Result<> ReadJson(Reader& reader, bool& flag) { return Take(reader, reader.value.get_bool(), flag, "a boolean"); }

Result<> ReadJson(Reader& reader, int64_t& number) {
  return Take(reader, reader.value.get_int64(), number, "a whole number");
}

Result<> ReadJson(Reader& reader, uint64_t& number) {
  return Take(reader, reader.value.get_uint64(), number, "a whole number");
}

Result<> ReadJson(Reader& reader, double& number) {
  TRY(Take(reader, reader.value.get_double(), number, "a valid number"));
  // The parser checks the form well, but computes 0.12345678901234567890 as 0.01…: its digits overflow.
  const std::string_view written = reader.value.raw_json_token();
  // Nineteen characters hold at most nineteen digits, and 9999999999999999999 still fits into 64
  // unsigned bits. Longer tokens are converted again from their text; from_chars stops at whatever
  // follows the number.
  if (written.size() > 19) std::from_chars(written.begin(), written.end(), number);
  return {};
}

Result<> ReadJson(Reader& reader, Time& time) {
  std::string_view text;
  TRY(Take(reader, reader.value.get_string(), text, "a time"));
  Result<Time> read = ParseRfc3339(text);
  if (!read) return Error("expected a time such as 2026-12-31T12:42:10+01:00");
  time = *read;
  return {};
}

Result<> ReadJson(Reader& reader, Duration& span) {
  int64_t nanoseconds = 0;
  TRY(Take(reader, reader.value.get_int64(), nanoseconds, "a whole number of nanoseconds"));
  span = Duration(nanoseconds);
  return {};
}

Result<> ReadJson(Reader& reader, Object& object) {
  std::vector<Member> members;
  const auto read = [](Reader& member, std::string_view key, void* target) -> Result<> {
    // The reference into the vector holds while the member is read, because nested objects collect
    // into vectors of their own.
    return ReadJson(member, static_cast<std::vector<Member>*>(target)->emplace_back(key, Value()).second);
  };
  TRY(ReadMembers(reader, read, &members));
  object = Object(std::move(members));
  return {};
}

namespace {

template <class T>
Result<> ReadAs(Reader& reader, Value& value) {
  // Reads into a local first, so a failure leaves `value` untouched.
  T content = {};
  TRY(ReadJson(reader, content));
  value = std::move(content);
  return {};
}

}  // namespace

Result<> ReadJson(Reader& reader, Value& value) {
  ondemand::json_type type;
  if (reader.value.type().get(type)) return Broken(reader);
  switch (type) {
    case ondemand::json_type::array: return ReadAs<Array>(reader, value);
    case ondemand::json_type::object: return ReadAs<Object>(reader, value);
    case ondemand::json_type::string: return ReadAs<std::string>(reader, value);
    case ondemand::json_type::boolean: return ReadAs<bool>(reader, value);
    case ondemand::json_type::number: {
      int64_t whole = 0;
      // 1.0, 1e2 and 9223372036854775808, one above the largest int64_t, fail here and are read
      // again as doubles.
      if (reader.value.get_int64().get(whole)) return ReadAs<double>(reader, value);
      value = whole;
      return {};
    }
    // type() goes by the first character, so "nul" arrives here too, and ReadNull has to confirm
    // the whole word.
    case ondemand::json_type::null: value = Value(); return ReadNull(reader) ? Result<>() : Broken(reader);
  }
  return Broken(reader);
}

Result<> ReadJson(Reader& reader, Raw& raw) {
  const char* const start = reader.value.raw_json_token().data();
  Value checked;
  TRY(ReadJson(reader, checked));
  const char* next = start;
  // reader.value may be an inner value by now, but the location is that of the parser, which
  // stands at the token behind the whole value. At the outermost level that is the bracket from
  // Prepare.
  if (reader.value.current_location().get(next)) return Broken(reader);
  // White space before the next token is in the range and gets trimmed. The text comes from the
  // mended copy, so replaced surrogates show in it.
  raw.text = text::Trim(std::string_view(start, next));
  return {};
}

Result<Value> Parse(std::string_view text, Rest rest) {
  Value value;
  TRY(ReadText(text, rest, [&value](Reader& reader) { return ReadJson(reader, value); }));
  return value;
}

namespace {

// An object or list in which keys are looked for.
struct Place {
  // Built from the top down, unlike Reader::path, because it is needed while reading succeeds.
  std::string path;
  std::vector<std::string>& repeated;
  std::set<std::string, std::less<>> keys = {};
  size_t items = 0;
};

Result<> FindRepeated(Reader& reader, std::string path, std::vector<std::string>& repeated) {
  Place place = {std::move(path), repeated};
  const auto read_item = [](Reader& item, void* list) {
    Place& around = *static_cast<Place*>(list);
    return FindRepeated(item, Format("{}[{}]", around.path, around.items++), around.repeated);
  };
  const auto read_member = [](Reader& member, std::string_view key, void* object) {
    Place& around = *static_cast<Place*>(object);
    std::string inside = around.path.empty() ? std::string(key) : Format("{}.{}", around.path, key);
    // The set belongs to one object, so the same key further out or in another item is no repeat.
    // A key is noted before its value is searched, and one that stands three times is noted twice.
    if (!around.keys.emplace(key).second) around.repeated.push_back(inside);
    return FindRepeated(member, std::move(inside), around.repeated);
  };
  ondemand::json_type type;
  if (reader.value.type().get(type)) return Broken(reader);
  if (type == ondemand::json_type::array) return ReadItems(reader, read_item, &place);
  if (type == ondemand::json_type::object) return ReadMembers(reader, read_member, &place);
  // Holds no keys, but has to be read for its form to be checked.
  Value ignored;
  return ReadJson(reader, ignored);
}

}  // namespace

Result<std::vector<std::string>> RepeatedKeys(std::string_view text) {
  std::vector<std::string> repeated;
  TRY(ReadText(text, Rest::kRefused, [&repeated](Reader& reader) { return FindRepeated(reader, "", repeated); }));
  return repeated;
}

Result<> ReadRecord(const Table& table, void* record, std::string_view text, Rest rest) {
  return ReadText(text, rest, [&](Reader& reader) { return ReadFields(reader, table, record); });
}

Result<> ReadRecord(const Table& table, void* record, std::string_view text, Rest rest,
                    std::vector<std::string>& unread) {
  TRY(ReadText(text, rest, [&](Reader& reader) {
    reader.unread = &unread;
    return ReadFields(reader, table, record);
  }));
  // Reached only on success. After an error the list may hold paths that lack their outer steps.
  for (std::string& path : unread) path.erase(0, path.starts_with('.') ? 1 : 0);
  return {};
}

}  // namespace kesp::json
