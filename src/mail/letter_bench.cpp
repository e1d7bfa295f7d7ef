/*
 * Measures how long HTML mail takes to become speakable text, and a PDF to become text. For mail,
 * each pass runs the whole path from TextOfHtml through Read to Speakable. One input resembles
 * ordinary mail, while the others repeat a short piece up to a megabyte, so that a step whose cost
 * grows faster than its input stands out. The inputs are built outside the timed loops.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "mail/documents/document.h"
#include "mail/documents/pdf_writer.h"
#include "mail/html.h"
#include "mail/letter.h"

namespace kesp::mail {
namespace {

// Adds whole pieces, so the result may be longer than asked: "<blockquote>a" has 13 bytes and
// stops at 1,000,012 for a size of 1,000,000. The piece must not be empty, or the loop would not
// end.
std::string Repeated(std::string_view piece, size_t size) {
  std::string text;
  while (text.size() < size) text += piece;
  return text;
}

// As a mail program or a shop writes it: more marks than words.
std::string Paragraphs() {
  return "<!DOCTYPE html><html><head><style>p { margin: 0 }</style></head><body><div>Hallo Anna,</div>" +
         Repeated(
             "<table width=\"100%\" style=\"border-collapse: collapse; font-family: Arial, sans-serif\"><tr><td>"
             "<p class=\"MsoNormal\"><span style=\"color: #1f2937\">die neuen Fenster kommen am 15.&nbsp;Mai "
             "und kosten 1.250&nbsp;&euro;.</span> <a href=\"https://fenster.example/a?b=c&amp;d=e\">Mehr</a></p>"
             "</td></tr></table>\n",
             100'000) +
         "<p>Viele Gr&uuml;&szlig;e<br>Peter</p></body></html>";
}

void ReadLetter(benchmark::State& state, const std::string& html) {
  Message message;
  for (auto _ : state) {
    message.text = TextOfHtml(html);
    const Letter letter = Read(message);
    benchmark::DoNotOptimize(Speakable(letter));
  }
  // The size of the HTML in thousands of bytes, to set the time against.
  state.counters["KB"] = static_cast<double>(html.size()) / 1e3;
}

constexpr size_t kHostile = 1'000'000;

BENCHMARK_CAPTURE(ReadLetter, of_paragraphs, Paragraphs())->Unit(benchmark::kMillisecond);
// No quotation is closed here, so they nest tens of thousands deep.
BENCHMARK_CAPTURE(ReadLetter, of_quotations, Repeated("<blockquote>a", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_open_comments, Repeated("<!-- <a ", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_open_scripts, Repeated("<script>", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_lines, Repeated("a<br>", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_disclaimers, Repeated("confidential ", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_links, Repeated("www.a.b ", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_headers, Repeated("Am 1.1. schrieb x<br>", kHostile))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadLetter, of_codes, Repeated("PIN 4711 ", kHostile))->Unit(benchmark::kMillisecond);

void ReadPdf(benchmark::State& state) {
  const std::string pdf =
      WritePdf(std::vector<std::string>(36, Repeated("Fenster, weiß, 120 x 90 cm: 1.250,00 €\n", 2'000)));
  // The PDF, 36 equal pages of 48 lines, is written before the loop, so that only its extraction
  // is timed.
  for (auto _ : state) {
    if (!Extract({}, "pdf", pdf, 0)) state.SkipWithError("the file cannot be read");
  }
}
BENCHMARK(ReadPdf)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::mail
