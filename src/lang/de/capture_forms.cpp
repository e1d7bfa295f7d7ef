/*
 * Builds the German sentence templates with which a keyword such as "Tagebuch" starts a capture.
 * CaptureForms makes one set for each thing that can be captured: content, a person, a due time or
 * a title. Content and title both go through Forms, so they share their sentences and differ in
 * the slot alone.
 */
#include "lang/de/fast_path_parts.h"

namespace kesp::lang::de {
namespace {

// With what may stand before it.
const std::string kKeyword =
    "[(eine neue|einen neuen|ein neues|ein neuer|neue|neuer|neues|neuen|ein|eine|einen)] <capkw> ";

// With a slot for what is captured.
std::vector<std::string> Forms(const std::string& slot) {
  // kKeyword ends in a blank, so the next piece follows it directly. "Trag mal ins Tagebuch ein:
  // ..." takes the last form, where "ein" is the split-off part of the verb.
  return {
      kKeyword + "[{_capverb}] [(:|,)] " + slot,
      "als <capkw> {_capverb} [(:|,)] " + slot,
      "<todoverb> [<self>] " + kKeyword + "[an] [(:|,)] " + slot,
      "(schreib|schreibe|trag|trage|notier|notiere) [<self>] [mal] "
      "(ins|in das|in mein|in meinen|in meine|in die|in den|in) <capkw> [ein] [(:|,)] " +
          slot,
  };
}

}  // namespace

fastpath::CaptureForms CaptureForms() {
  // Among the person forms, {person=mich} gives the slot a fixed value, while {person} leaves it
  // open. In the due form, "bis" stands inside the slot and is kept in the time, whereas a "für"
  // before it is not.
  return {
      .content = Forms("{content}"),
      .person =
          {
              "[<todoverb>] [<self>] " + kKeyword + "<fuer> {person=mich} [an] [{_capverb}] [(:|,)] {tt}",
              "[<todoverb>] [<self>] " + kKeyword + "(<fuer> [(den|die)]|fürs) {person} [an] [(:|,)] {tt}",
              kKeyword + "an {person} [(:|,)] {tt}",
          },
      .due =
          {
              kKeyword + "({time=bis [<capnext>] (<capday>)}|[für] {time=[<capnext>] (<capday>)}) [{_capverb}] [(:|,)] "
                         "{tt}",
          },
      .title = Forms("{tt}"),
      .probes = {" an", " aus", " heller", " auf 30 Prozent", " ab", " zu"},
      .common_words =
          {
              "ja",    "nein",   "doch",   "und",   "oder",  "aber", "der",  "die",   "das",  "den",   "dem",   "des",
              "ein",   "eine",   "einen",  "einem", "einer", "ich",  "du",   "er",    "sie",  "es",    "wir",   "ihr",
              "man",   "mir",    "mich",   "dir",   "dich",  "uns",  "mein", "meine", "dein", "deine", "sein",  "seine",
              "unser", "unsere", "mal",    "bitte", "danke", "ok",   "okay", "also",  "so",   "hallo", "hey",   "hi",
              "nicht", "auch",   "noch",   "schon", "jetzt", "hier", "da",   "dort",  "mit",  "für",   "von",   "zu",
              "zum",   "zur",    "in",     "im",    "am",    "an",   "um",   "auf",   "aus",  "bei",   "nach",  "vor",
              "über",  "unter",  "ist",    "sind",  "war",   "hat",  "habe", "hab",   "neu",  "neue",  "neuer", "neues",
              "neuen", "alles",  "nichts", "etwas", "was",   "gut",
          },
  };
}

}  // namespace kesp::lang::de
