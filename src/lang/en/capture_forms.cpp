/*
 * Builds the English sentence templates that start a capture with a keyword, and the word lists
 * that go with them. The same base forms serve free content and titles and differ in the slot they
 * fill; person and due date have templates of their own.
 */
#include "lang/en/fast_path_parts.h"

namespace kesp::lang::en {
namespace {

// With what may stand before it.
const std::string kKeyword = "[(a new|an new|a|an|new|my|the)] <capkw> ";
// Round brackets offer a choice, and what stands in square brackets may be missing.
const std::string kVerb = "(add|create|make|note|save|log|record|write down|jot down|put down|start)";

// With a slot for what is captured.
std::vector<std::string> Forms(const std::string& slot) {
  // From the bare keyword to "put this in the diary". The colon or comma after the keyword is
  // optional.
  return {
      kKeyword + "[(:|,)] " + slot,
      kVerb + " [<self>] " + kKeyword + "[(:|,)] " + slot,
      "(add|save|note|log|put) [(this|it)] (as|in|into|to) " + kKeyword + "[(:|,)] " + slot,
  };
}

// "write in my diary" is accepted for content alone, not for titles.
std::vector<std::string> ContentForms() {
  std::vector<std::string> forms = Forms("{content}");
  forms.push_back("(write|type) (in|into) " + kKeyword + "[(:|,)] {content}");
  return forms;
}

}  // namespace

// "for me" fills the person slot with "me". In the due form "by" belongs to the time slot and
// "for" stands outside it: "Repair by Friday" gives "by Friday".
fastpath::CaptureForms CaptureForms() {
  return {
      .content = ContentForms(),
      .person =
          {
              "[" + kVerb + "] [<self>] " + kKeyword + "for {person=me} [(:|,)] {tt}",
              "[" + kVerb + "] " + kKeyword + "for [the] {person} [(:|,)] {tt}",
          },
      .due = {kKeyword + "({time=by [<capnext>] (<capday>)}|for {time=[<capnext>] (<capday>)}) [(:|,)] {tt}"},
      .title = Forms("{tt}"),
      .probes = {" on", " off", " to 30 percent", " brighter"},
      .common_words =
          {
              "yes",  "no",    "yeah",  "and",   "or",     "but",     "the",       "a",     "an",   "i",
              "you",  "he",    "she",   "it",    "we",     "they",    "me",        "my",    "your", "our",
              "this", "that",  "these", "those", "please", "thanks",  "ok",        "okay",  "so",   "hey",
              "hi",   "hello", "not",   "also",  "just",   "now",     "here",      "there", "to",   "for",
              "of",   "in",    "on",    "at",    "by",     "with",    "from",      "is",    "are",  "was",
              "be",   "have",  "has",   "new",   "all",    "nothing", "something", "good",  "well",
          },
  };
}

}  // namespace kesp::lang::en
