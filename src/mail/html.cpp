#include "mail/html.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "mail/character_references.h"
#include "mail/charset.h"

namespace kesp::mail {
namespace {

constexpr std::string_view kBlocks[] = {"p",  "div", "br", "tr",    "li", "h1", "h2", "h3",
                                        "h4", "h5",  "h6", "table", "ul", "ol", "hr", "pre"};
constexpr std::string_view kCells[] = {"td", "th"};
constexpr std::string_view kUnread[] = {"script", "style", "head", "title"};
const Expression kUnreadEnd(R"((?i)</(?:script|style|head|title)\s*>)");

// Newsletters begin with words that nobody sees in the mail itself, but in front of it in a list of mails.
const Expression kHidden(R"((?i)\b(?:display\s*:\s*none|visibility\s*:\s*hidden)\b)");
constexpr std::string_view kWithoutEnd[] = {"area", "base",  "br",   "col",  "embed",  "hr",
                                            "img",  "input", "link", "meta", "source", "wbr"};

constexpr size_t kDeepest = 10;  // quotations that are told apart

bool IsAlphanumeric(char c) { return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z'); }

size_t CountAlphanumeric(std::string_view text) {
  return static_cast<size_t>(std::ranges::find_if_not(text, IsAlphanumeric) - text.begin());
}

bool IsInvisible(char32_t character) {
  return character == 0xad || character == 0x34f || (character >= 0x200b && character <= 0x200f) ||
         (character >= 0x2060 && character <= 0x2064) || character == 0xfeff;
}

// Reads "#39;" or "#x27;" off `rest`; nothing when no number stands there.
std::string ReadNumber(std::string_view& rest) {
  const bool is_hex = rest.size() > 1 && (rest[1] | 0x20) == 'x';
  const char* const start = rest.data() + (is_hex ? 2 : 1);
  const char* const end = rest.data() + rest.size();
  uint32_t number = 0;
  const auto [stop, error] = std::from_chars(std::min(start, end), end, number, is_hex ? 16 : 10);
  if (error == std::errc::invalid_argument) return "";
  rest.remove_prefix(static_cast<size_t>(stop - rest.data()));
  if (rest.starts_with(';')) rest.remove_prefix(1);

  std::string character;
  const bool fits = error == std::errc() && number > 0;
  text::Append(character, !fits          ? text::kReplacement
                          : number < 256 ? FromWindows1252(static_cast<unsigned char>(number))
                                         : number);
  return character;
}

// Reads "amp;" off `rest`, or the longest of the old names that need no semicolon; nothing when none stands there.
std::string_view ReadName(std::string_view& rest) {
  constexpr size_t kLongest = 32;
  constexpr size_t kLongestOld = 6;
  const auto read = [&rest](size_t length) -> std::string_view {
    const std::string_view name = rest.substr(0, length);
    const auto known = std::ranges::lower_bound(kCharacterReferences, name, {}, &CharacterReference::name);
    if (known == kCharacterReferences.end() || known->name != name) return "";
    rest.remove_prefix(length);
    return known->text;
  };
  const size_t length = CountAlphanumeric(rest.substr(0, kLongest));
  if (rest.substr(length).starts_with(';')) {
    if (const std::string_view text = read(length + 1); !text.empty()) return text;
  }
  for (size_t old = std::min(length, kLongestOld); old > 1; --old) {
    if (const std::string_view text = read(old); !text.empty()) return text;
  }
  return "";
}

// What stands at or after a place that only moves on, so that all searches together read the text once.
class Ahead final {
 public:
  Ahead(std::string_view text, std::string_view wanted) : text_(text), wanted_(wanted), place_(text.find(wanted)) {}

  size_t Find(size_t from) {
    if (place_ < from) place_ = text_.find(wanted_, from);  // npos stays
    return place_;
  }

 private:
  const std::string_view text_;
  const std::string_view wanted_;
  size_t place_;
};

// Puts lines together. Breaks and marks wait for the text that they stand before, so what is empty leaves no trace.
class Lines final {
 public:
  void Add(std::string_view text) {
    while (!text.empty()) {
      const char32_t character = text::Next(text);
      if (text::IsSpace(character)) {
        blank_ = true;
      } else if (!IsInvisible(character)) {
        BeginWord();
        text::Append(text_, character);
      }
    }
  }

  void Break() {
    ++breaks_;
    blank_ = false;
  }

  void BeginItem() {
    Break();
    item_ = true;
  }

  void BeginQuote() {
    Break();
    ++depth_;
  }

  void EndQuote() {
    Break();
    if (depth_ > 0) --depth_;
  }

  std::string Take() { return std::move(text_); }

 private:
  void BeginWord() {
    const bool is_first = text_.empty();
    if (!is_first) text_.append(std::min<size_t>(breaks_, 2), '\n');
    if (is_first || breaks_ > 0) {
      for (size_t i = 0; i < std::min(depth_, kDeepest); ++i) text_ += "> ";
      if (item_) text_ += "- ";
    } else if (blank_) {
      text_ += ' ';
    }
    breaks_ = 0;
    item_ = false;
    blank_ = false;
  }

  std::string text_;
  size_t depth_ = 0;
  size_t breaks_ = 0;
  bool item_ = false;
  bool blank_ = false;
};

// Goes through HTML from tag to tag.
class Reader final {
 public:
  Reader(std::string_view html, bool with_hidden) : html_(html), with_hidden_(with_hidden) {}

  // None when a hidden element has no end: who knows then what else is hidden.
  std::optional<std::string> Read() {
    while (true) {
      const size_t tag = html_.find('<', at_);
      AddText(html_.substr(at_, tag - at_));
      if (tag == html_.npos) return hidden_.empty() ? std::optional(lines_.Take()) : std::nullopt;
      at_ = tag;
      if (!SkipTag()) {
        AddText("<");
        ++at_;
      }
    }
  }

 private:
  void AddText(std::string_view text) {
    if (!hidden_.empty()) return;
    if (preformatted_ == 0) return lines_.Add(text.contains('&') ? WithoutReferences(text) : text);
    const std::vector<std::string_view> parts = text::Split(text, "\n");
    for (const std::string_view& part : parts) {
      if (&part != &parts.front()) lines_.Break();
      lines_.Add(WithoutReferences(part));
    }
  }

  // Goes behind the tag or comment at this place; false when none stands there.
  bool SkipTag() {
    const size_t end = tag_ends_.Find(at_);
    if (end == html_.npos) return false;
    const std::string_view tag = html_.substr(at_ + 1, end - at_ - 1);
    if (tag.starts_with("!--")) {
      const size_t comment = comment_ends_.Find(at_ + 2);
      at_ = comment == html_.npos ? end + 1 : comment + 3;
      return true;
    }
    const bool closes = tag.starts_with('/');
    const std::string_view word = tag.substr(closes ? 1 : 0);
    const std::string name = text::Lower(word.substr(0, CountAlphanumeric(word)));
    const bool is_remark = tag.starts_with('!') || tag.starts_with('?');
    if (!is_remark && (name.empty() || text::IsDigit(static_cast<unsigned char>(name[0])))) return false;
    at_ = end + 1;
    if (!closes && Contains(kUnread, name)) {
      SkipUnread();
    } else if (!IsHidden(name, tag, closes)) {
      closes ? Close(name) : Open(name);
    }
    return true;
  }

  // Whether the tag begins, ends or stands in an element that nobody sees.
  bool IsHidden(const std::string& name, std::string_view tag, bool closes) {
    if (!hidden_.empty()) {
      if (name == hidden_) open_ += closes ? -1 : 1;
      if (open_ == 0) hidden_.clear();
      return true;
    }
    const bool has_attributes = tag.size() > name.size();
    if (closes || with_hidden_ || !has_attributes || !kHidden.In(tag) || Contains(kWithoutEnd, name)) return false;
    hidden_ = name;
    open_ = 1;
    return true;
  }

  void Open(std::string_view name) {
    if (name == "blockquote") {
      lines_.BeginQuote();
    } else if (name == "li") {
      lines_.BeginItem();
    } else if (Contains(kBlocks, name)) {
      lines_.Break();
      preformatted_ += name == "pre";
    }
  }

  void Close(std::string_view name) {
    if (name == "blockquote") {
      lines_.EndQuote();
    } else if (Contains(kCells, name)) {
      lines_.Add(" ");
    } else if (Contains(kBlocks, name)) {
      lines_.Break();
      if (name == "pre" && preformatted_ > 0) --preformatted_;
    }
  }

  // Without its end, what a script or style holds is taken for text.
  void SkipUnread() {
    if (unread_end_ < at_) {
      const auto end = kUnreadEnd.Find(html_, at_);
      unread_end_ = end ? end->start() + (*end)[0].size() : html_.npos;
    }
    if (unread_end_ != html_.npos) at_ = unread_end_;
  }

  const std::string_view html_;
  const bool with_hidden_;
  size_t at_ = 0;
  size_t unread_end_ = 0;  // behind the next end of such an element
  std::string hidden_;     // the name of the hidden element that is being read; empty for none
  int open_ = 0;           // elements of that name
  size_t preformatted_ = 0;
  Ahead tag_ends_{html_, ">"};
  Ahead comment_ends_{html_, "-->"};
  Lines lines_;
};

}  // namespace

std::string TextOfHtml(std::string_view html) {
  std::optional<std::string> visible = Reader(html, false).Read();
  return visible ? *std::move(visible) : Reader(html, true).Read().value();
}

std::string WithoutReferences(std::string_view text) {
  std::string plain;
  while (true) {
    const size_t start = text.find('&');
    plain += text.substr(0, start);
    if (start == text.npos) return plain;
    text.remove_prefix(start + 1);
    const std::string character = text.starts_with('#') ? ReadNumber(text) : std::string(ReadName(text));
    plain += character.empty() ? "&" : character;
  }
}

std::string Visible(std::string_view text) {
  std::string visible;
  visible.reserve(text.size());
  while (!text.empty()) {
    if (const char32_t character = text::Next(text); !IsInvisible(character)) text::Append(visible, character);
  }
  return visible;
}

}  // namespace kesp::mail
