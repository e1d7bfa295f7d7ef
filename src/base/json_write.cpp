/*
 * Turns values and records into JSON text. The writing functions append to one Writer, which holds
 * the output together with the nesting depth and the comma state. Objects and records call Open,
 * then WriteKey before each value, then Close, and nested values come from WriteJson calling
 * itself. Write, WriteCanonical and WriteRecord each fill a fresh Writer and move its text out;
 * the canonical one gives an error instead when a floating value was met.
 */
#include <array>
#include <charconv>
#include <cmath>

#include "base/json_fields.h"
#include "base/text.h"
#include "base/time.h"

namespace kesp::json {

class Writer final {
 public:
  explicit Writer(Indent indent, bool canonical = false) : canonical(canonical), indent_(static_cast<size_t>(indent)) {}

  // One flag serves all levels: Item has cleared it for the outer list or object before a nested
  // one opens, and Close clears it again.
  void Open(char bracket) {
    out += bracket;
    ++depth_;
    first_ = true;
  }

  void Item() {
    if (!first_) out += ',';
    first_ = false;
    NewLine();
  }

  // The depth drops first, so that the bracket lines up with the line that opened it. With nothing
  // inside there is no line break, which gives "{}" even when indented.
  void Close(char bracket) {
    --depth_;
    if (!first_) NewLine();
    first_ = false;
    out += bracket;
  }

  bool indented() const { return indent_ > 0; }

  const bool canonical;
  bool fractions = false;  // a floating value was written
  std::string out;

 private:
  void NewLine() {
    if (!indented()) return;
    out += '\n';
    out.append(depth_ * indent_, ' ');
  }

  const size_t indent_;
  size_t depth_ = 0;
  bool first_ = true;  // nothing stands yet in the innermost list or object
};

namespace {

constexpr std::array<bool, 256> PlainBytes() {
  std::array<bool, 256> plain = {};
  // Bytes from 0x80 up stay false, so that characters of several bytes go whole through
  // WriteSpecial.
  for (size_t byte = 0x20; byte < 0x80; ++byte) plain[byte] = true;
  for (const char special : {'"', '\\', '<', '>', '&'}) plain[static_cast<unsigned char>(special)] = false;
  return plain;
}

bool IsPlain(char byte) {
  static constexpr std::array<bool, 256> kPlain = PlainBytes();
  // A char may be signed, and a byte such as 0xC3 would then be a negative index.
  return kPlain[static_cast<unsigned char>(byte)];
}

// Takes the first character off `text`, one that cannot stand as it is or is not ASCII.
void WriteSpecial(Writer& writer, std::string_view& text) {
  std::string& out = writer.out;
  const char32_t character = text::Next(text);
  switch (character) {
    case '"': out += "\\\""; return;
    case '\\': out += "\\\\"; return;
    case '\n': out += "\\n"; return;
    case '\r': out += "\\r"; return;
    case '\t': out += "\\t"; return;
    default: break;
  }
  if (writer.canonical && (character == '\b' || character == '\f')) {
    out += character == '\b' ? "\\b" : "\\f";
    return;
  }
  const bool separator = character == U'\u2028' || character == U'\u2029';
  if ((character >= 0x80 && !separator) || (character >= 0x20 && writer.canonical)) {
    text::Append(out, character);
    return;
  }
  static constexpr char kDigits[] = "0123456789abcdef";
  out += "\\u";
  // Four digits are enough, since only characters below 0x80 and the two separators get this far.
  for (const int shift : {12, 8, 4, 0}) out += kDigits[(character >> shift) & 0xF];
}

void WriteQuoted(Writer& writer, std::string_view text) {
  std::string& out = writer.out;
  out += '"';
  while (!text.empty()) {
    // Copies a whole run of plain bytes at once, so that only the byte that ends it needs
    // decoding.
    const auto plain = static_cast<size_t>(std::find_if_not(text.begin(), text.end(), IsPlain) - text.begin());
    out += text.substr(0, plain);
    text.remove_prefix(plain);
    if (!text.empty()) WriteSpecial(writer, text);
  }
  out += '"';
}

template <class Number, class... Form>
void WriteNumber(std::string& out, Number number, Form... form) {
  // Large enough for what is written here: a 64-bit integer takes at most 20 characters, and a
  // double in its shortest form at most 25 within the bounds that WriteJson sets for fixed
  // notation.
  char digits[32];
  out.append(digits, std::to_chars(std::begin(digits), std::end(digits), number, form...).ptr);
}

}  // namespace

void WriteNull(Writer& writer) { writer.out += "null"; }
void WriteOpen(Writer& writer, char bracket) { writer.Open(bracket); }
void WriteItem(Writer& writer) { writer.Item(); }
void WriteClose(Writer& writer, char bracket) { writer.Close(bracket); }

void WriteKey(Writer& writer, std::string_view key) {
  writer.Item();
  WriteQuoted(writer, key);
  writer.out += writer.indented() ? ": " : ":";
}

// The record must be of the type that the table describes, as its fields are found by byte offset
// alone.
void WriteFields(Writer& writer, const Table& table, const void* record) {
  writer.Open('{');
  for (const Entry& entry : table.fields) {
    const void* field = static_cast<const char*>(record) + entry.offset;
    // Plain fields are written even when empty. Of the others, an empty one is left out with
    // kOmitEmpty and is null without it.
    const bool empty = entry.options != kPlain && entry.form->empty(field);
    if (empty && (entry.options & kOmitEmpty) != 0) continue;
    WriteKey(writer, entry.name);
    if (empty) {
      WriteNull(writer);
    } else {
      entry.form->write(writer, field);
    }
  }
  writer.Close('}');
}

void WriteJson(Writer& writer, const std::string& text) { WriteQuoted(writer, text); }
void WriteJson(Writer& writer, bool flag) { writer.out += flag ? "true" : "false"; }
void WriteJson(Writer& writer, int64_t number) { WriteNumber(writer.out, number); }
void WriteJson(Writer& writer, uint64_t number) { WriteNumber(writer.out, number); }
void WriteJson(Writer& writer, const Time& time) { WriteQuoted(writer, Rfc3339(time)); }
void WriteJson(Writer& writer, Duration span) { WriteNumber(writer.out, span.count()); }

void WriteJson(Writer& writer, double number) {
  // Set before the check below, so that infinity and NaN, though written as null, also keep a text
  // from being canonical.
  writer.fractions = true;
  if (!std::isfinite(number)) return WriteNull(writer);
  const double size = std::abs(number);
  std::string& out = writer.out;
  const size_t start = out.size();
  if (size == 0 || (size >= 1e-6 && size < 1e21)) {
    WriteNumber(out, number, std::chars_format::fixed);
    // Keeps a whole number recognizable as floating: 5 becomes 5.0. The search begins at `start`,
    // because earlier output may contain dots.
    if (out.find('.', start) == std::string::npos) out += ".0";
  } else {
    WriteNumber(out, number, std::chars_format::scientific);
    // Skips the 'e' and the sign. The exponent has at least two digits, so 1e-07 loses its zero
    // while 1e+21 stays as it is.
    const size_t exponent = out.find('e', start) + 2;
    if (out[exponent] == '0') out.erase(exponent, 1);  // 1e-7, not 1e-07
  }
}

void WriteJson(Writer& writer, const Object& object) {
  writer.Open('{');
  for (const auto& [key, value] : object) {
    WriteKey(writer, key);
    WriteJson(writer, value);
  }
  writer.Close('}');
}

void WriteJson(Writer& writer, const Value& value) {
  if (const std::string* text = value.Text()) return WriteJson(writer, *text);
  if (const int64_t* number = value.Int()) return WriteJson(writer, *number);
  if (const double* number = value.Float()) return WriteJson(writer, *number);
  if (const bool* flag = value.Flag()) return WriteJson(writer, *flag);
  if (const Array* list = value.List()) return WriteJson(writer, *list);
  if (const Object* object = value.Object()) return WriteJson(writer, *object);
  WriteNull(writer);
}

// Copies the text without the white space between its tokens, so it comes out compact even from a
// Writer that indents.
void WriteJson(Writer& writer, const Raw& raw) {
  if (raw.text.empty()) return WriteNull(writer);
  bool quoted = false;
  for (size_t i = 0; i < raw.text.size(); ++i) {
    const char byte = raw.text[i];
    // Writes the backslash and steps to the character after it, which is copied below. `byte`
    // remains the backslash, so an escaped quote does not end the string.
    if (quoted && byte == '\\') writer.out += raw.text[i++];
    if (byte == '"') quoted = !quoted;
    const bool space = byte == ' ' || byte == '\n' || byte == '\r' || byte == '\t';
    if (quoted || !space) writer.out += raw.text[i];
  }
}

std::string Write(const Value& value, Indent indent) {
  Writer writer(indent);
  WriteJson(writer, value);
  // A member is not moved by a plain return; without std::move the whole text would be copied.
  return std::move(writer.out);
}

Result<std::string> WriteCanonical(const Value& value) {
  Writer writer(Indent::kNone, true);
  WriteJson(writer, value);
  if (writer.fractions) return Error("floating values have no canonical form");
  return std::move(writer.out);
}

std::string WriteRecord(const Table& table, const void* record, Indent indent) {
  Writer writer(indent);
  WriteFields(writer, table, record);
  return std::move(writer.out);
}

}  // namespace kesp::json
