#include "people/similarity.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <utility>
#include <vector>

#include "base/text.h"

namespace kesp::people {
namespace {

// A bit for each letter that occurs; some letters share one.
uint64_t Letters(std::u32string_view text) {
  uint64_t letters = 0;
  for (const char32_t letter : text) letters |= uint64_t{1} << (letter % 64);
  return letters;
}

// The distance when it is at most `limit`, else some larger number. Only the prefixes whose lengths differ by at most
// `limit` are compared, and only until no way on can be short enough.
size_t Distance(std::u32string_view a, std::u32string_view b, size_t limit) {
  const size_t beyond = limit + 1;
  if (std::max(a.size(), b.size()) - std::min(a.size(), b.size()) > limit) return beyond;
  // A change takes away one letter and brings another at most. This alone refuses most names.
  if (static_cast<size_t>(std::popcount(Letters(a) ^ Letters(b))) > 2 * limit) return beyond;

  const size_t width = b.size() + 1;
  std::vector<size_t> rows(3 * width, beyond);
  size_t* before = rows.data();  // the row above the last one
  size_t* last = before + width;
  size_t* row = last + width;
  for (size_t j = 0; j < width; ++j) last[j] = j;

  for (size_t i = 1; i <= a.size(); ++i) {
    const size_t first = i > limit ? i - limit : 1;
    const size_t end = std::min(b.size(), i + limit);
    row[first - 1] = i;  // beyond the limit unless it is the true distance to an empty prefix
    size_t least = row[first - 1];
    for (size_t j = first; j <= end; ++j) {
      row[j] = std::min({last[j - 1] + (a[i - 1] == b[j - 1] ? 0 : 1), row[j - 1] + 1, last[j] + 1});
      if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1]) row[j] = std::min(row[j], before[j - 2] + 1);
      least = std::min(least, row[j]);
    }
    if (least > limit) return beyond;
    std::swap(before, last);
    std::swap(last, row);
  }
  return last[b.size()];
}

// The flags of the characters of `a` and `b` that have a partner in the other text, at most `window` places away.
std::pair<std::vector<bool>, std::vector<bool>> Partners(std::u32string_view a, std::u32string_view b, size_t window) {
  std::vector<bool> in_a(a.size()), in_b(b.size());
  for (size_t i = 0; i < a.size(); ++i) {
    const size_t end = std::min(b.size(), i + window + 1);
    for (size_t j = i > window ? i - window : 0; j < end; ++j) {
      if (in_b[j] || a[i] != b[j]) continue;
      in_a[i] = in_b[j] = true;
      break;
    }
  }
  return {std::move(in_a), std::move(in_b)};
}

std::u32string Chosen(std::u32string_view text, const std::vector<bool>& flags) {
  std::u32string chosen;
  for (size_t i = 0; i < text.size(); ++i) {
    if (flags[i]) chosen += text[i];
  }
  return chosen;
}

double Jaro(std::u32string_view a, std::u32string_view b) {
  const size_t half = std::max(a.size(), b.size()) / 2;
  const auto [in_a, in_b] = Partners(a, b, half > 0 ? half - 1 : 0);
  const std::u32string from_a = Chosen(a, in_a), from_b = Chosen(b, in_b);
  if (from_a.empty()) return 0;

  const auto matches = static_cast<double>(from_a.size());
  double misplaced = 0;
  for (size_t i = 0; i < from_a.size(); ++i) misplaced += from_a[i] != from_b[i];
  return (matches / static_cast<double>(a.size()) + matches / static_cast<double>(b.size()) +
          (matches - misplaced / 2) / matches) /
         3;
}

}  // namespace

size_t DamerauLevenshtein(std::string_view a, std::string_view b) {
  const std::u32string from = text::Characters(a), to = text::Characters(b);
  return Distance(from, to, std::max(from.size(), to.size()));
}

int Ratio(std::string_view a, std::string_view b) {
  const std::u32string from = text::Characters(a), to = text::Characters(b);
  const size_t length = std::max(from.size(), to.size());
  if (length == 0) return 100;
  return static_cast<int>((200 * (length - Distance(from, to, length)) + length) / (2 * length));
}

bool RatioAtLeast(int percent, std::u32string_view a, std::u32string_view b) {
  // The largest distance whose percentage, rounded half up, is still enough.
  const size_t limit = std::max(a.size(), b.size()) * static_cast<size_t>(201 - 2 * percent) / 200;
  return Distance(a, b, limit) <= limit;
}

double JaroWinkler(std::string_view a, std::string_view b) {
  const std::u32string from = text::Characters(a), to = text::Characters(b);
  if (from.empty() && to.empty()) return 1;
  const double jaro = Jaro(from, to);
  const auto prefix = std::min<ptrdiff_t>(std::ranges::mismatch(from, to).in1 - from.begin(), 4);
  return jaro + static_cast<double>(prefix) * 0.1 * (1 - jaro);
}

}  // namespace kesp::people
