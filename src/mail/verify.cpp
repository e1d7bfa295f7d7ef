/*
 * Decides whether a model's reply about mails may be told to the user. The cited sources are
 * looked up among what the model was shown, then the quotations are searched in their text, and
 * last the facts of the answer are compared with those sources and with the user's question. The
 * answer is filled after all of these checks have passed; a failed one leaves a rule that names
 * the reason. A reply that found nothing can still end the search with a question back.
 */
#include "mail/verify.h"

#include <algorithm>
#include <expected>
#include <ranges>

#include "base/contains.h"
#include "base/expression.h"
#include "base/number.h"
#include "base/text.h"
#include "mail/facts.h"
#include "mail/letter.h"
#include "models/reading.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

const Expression kPage(R"(\[Seite (\d{1,6})\])");  // begins one in the text of a document

// A source that the model names and was shown.
struct Cited {
  // Points into what was shown, as does the document, so that must outlive this.
  const Message* message;
  const Document* document = nullptr;  // null for the mail itself
  std::string text = {};               // empty for a scan
  // 0 when no page can be told.
  int64_t page = 0;
  bool quoted = false;  // a quotation stands there

  bool IsScan() const { return document != nullptr && document->scan; }
};

// Whether the words stand there in this order, whatever their letter case and punctuation.
bool Stands(std::string_view quote, std::string_view text) {
  // Spaces around both sides keep a quotation from matching inside a word: "elde mic" does not
  // stand in "Ich melde mich". One without any words stands nowhere.
  const std::string words = people::Normalize(quote);
  return !words.empty() && Format(" {} ", people::Normalize(text)).contains(Format(" {} ", words));
}

// The page on which the quotation stands; 0 when the text has no pages, or it stands on several.
int64_t PageOf(std::string_view quote, std::string_view text) {
  const std::vector<Match> pages = kPage.FindAll(text);
  for (size_t i = 0; i < pages.size(); ++i) {
    // A page runs from its own marker to the next one, the last to the end of the text. Anything
    // before the first marker belongs to no page.
    const size_t end = i + 1 < pages.size() ? pages[i + 1].start() : text.size();
    const std::string_view page = text.substr(pages[i].start(), end - pages[i].start());
    // The first page that holds the whole quotation wins.
    if (Stands(quote, page)) return ParseNumber<int64_t>(pages[i][1]).value_or(0);
  }
  return 0;
}

// By its ref, or by its name.
const Document* Find(const std::vector<Document>& documents, std::string_view message, std::string_view name) {
  const auto find = [&](auto fits) -> const Document* {
    const auto found = std::ranges::find_if(documents, [&](const Document& document) {
      // A scan without its file was known but not given to the model, so it cannot be cited.
      const bool was_shown = !document.scan || document.file;
      return was_shown && document.message_id == message && fits(document);
    });
    return found != documents.end() ? &*found : nullptr;
  };
  // A ref goes before a name, so a document that happens to be named like another's ref does not
  // hide it.
  const Document* by_ref = find([name](const Document& document) { return document.ref == name; });
  if (by_ref != nullptr) return by_ref;
  return find([name](const Document& document) { return text::EqualIgnoringCase(document.name, name); });
}

// The source as the model names it, or what is wrong with it.
std::expected<Cited, std::string_view> Cite(const json::Value& source, const Shown& shown) {
  // A source is either an object with an id or the bare id.
  const std::string id = models::TextOf(source.Object() != nullptr ? source["id"] : source);
  const auto is_meant = [&id](const Excerpt& mail) { return mail.message.id == text::Trim(id); };
  const auto mail = std::ranges::find_if(shown.mails, is_meant);
  if (mail == shown.mails.end()) return std::unexpected("V40:cited mail not supplied");

  const std::string name = models::TextOf(source["attachment"]);
  if (text::Trim(name).empty()) {
    return Cited{.message = &mail->message, .text = Format("{}\n{}", SubjectOf(mail->message), mail->text)};
  }
  const Document* document = Find(shown.documents, mail->message.id, text::Trim(name));
  if (document == nullptr) return std::unexpected("V40:cited attachment not supplied");
  if (!document->scan) return Cited{.message = &mail->message, .document = document, .text = document->text};

  const int64_t* page = source["page"].Int();
  // With two pages read, page 5 becomes 0 and the citation stays without a page. When the number
  // of pages read is 0, there is no upper limit to hold the page against.
  const bool is_page = page != nullptr && *page > 0 && (document->read == 0 || *page <= document->read);
  return Cited{.message = &mail->message, .document = document, .page = is_page ? *page : 0};
}

// Finds the sources in which the quotations stand. Those that stand in none can only be out of a scan; they are given
// back.
std::vector<std::string_view> FindQuotes(const std::vector<std::string>& quotes, std::vector<Cited>& sources) {
  std::vector<std::string_view> unfound;
  // One quotation may stand in several sources and marks them all.
  for (const std::string& quote : quotes) {
    bool stands = false;
    for (Cited& source : sources) {
      if (!Stands(quote, source.text)) continue;
      // The place where the first matching quotation stands sets the page of a text document;
      // later quotations do not move it.
      if (!source.quoted && source.document != nullptr) source.page = PageOf(quote, source.text);
      stands = source.quoted = true;
    }
    // The views returned point into the quotes, which must outlive them. Blank quotations are
    // dropped here.
    if (!stands && !text::Trim(quote).empty()) unfound.push_back(quote);
  }
  return unfound;
}

void AskBack(const Reply& reply, const Question& question, Answer& answer) {
  const std::string_view back = text::Trim(reply.clarify);
  // Asks back once at most: a question that already comes with a clarification gets no further
  // one.
  if (text::Trim(question.clarification).empty() && !LeadsAway(back)) answer.clarify = text::Truncate(back, 200);
}

void Fill(const Reply& reply, const std::vector<Cited>& sources, std::string_view spoken, Answer& answer) {
  answer.found = true;
  answer.text = text::Truncate(spoken, 400);
  answer.confidence = reply.confidence;
  answer.model_read = std::ranges::any_of(sources, &Cited::IsScan);
  for (const Cited& source : sources) {
    const std::string& id = source.message->id;
    // A mail and its attachment are two citations but one source, so the mail is added once.
    if (!Contains(answer.sources | std::views::transform(&Message::id), id)) answer.sources.push_back(*source.message);
    const std::string name = source.document != nullptr ? source.document->name : "";
    answer.citations.push_back({.message_id = id, .attachment = name, .page = source.page});
  }
  answer.rules.insert(answer.rules.end(), {"V40", "V50"});
}

// What is wrong with a reply that found something; empty when it was told in the answer.
std::string_view Check(const Reply& reply, const Question& question, const Shown& shown, const Zone& zone,
                       Answer& answer) {
  // Nothing is written to the answer before the last check has passed, so a reply that fails
  // leaves no half-filled answer.
  if (text::Trim(reply.answer).empty() || reply.sources.empty()) return "V40:answer without a source";
  std::vector<Cited> sources;
  for (const json::Value& source : reply.sources) {
    auto cited = Cite(source, shown);
    if (!cited) return cited.error();
    // The page is not compared: the same scan cited with pages 1 and 2 is kept once, with page 1.
    const bool is_known = std::ranges::any_of(sources, [&cited](const Cited& known) {
      return known.message == cited->message && known.document == cited->document;
    });
    if (!is_known) sources.push_back(*std::move(cited));
  }

  const std::vector<std::string_view> read = FindQuotes(reply.evidence, sources);
  const bool has_scan = std::ranges::any_of(sources, &Cited::IsScan);
  // A quotation that stands in no text is put down to the scans, all of them, since it cannot be
  // told which one.
  for (Cited& source : sources) source.quoted |= source.IsScan() && !read.empty();
  // With a scan among the sources a quotation need not be found, but the facts below are still
  // checked.
  if (!has_scan && std::ranges::none_of(sources, &Cited::quoted)) return "V50:quote not in the mails";

  Facts facts;
  for (const Cited& source : sources) {
    // Page markers are no content. Left in, "[Seite 3]" would bear out a 3 in the answer.
    facts.Add(kPage.Replace(source.text, " "));
    // Mails often leave out the year, so "15. Januar" in a mail of 2026 may be told as "15. Januar
    // 2026".
    facts.Allow(std::to_string(source.message->date.In(zone).Reading().year()));
  }
  // What the model quotes from a scan is all there is to compare with, so an answer must at least
  // agree with its own quotation.
  if (has_scan) std::ranges::for_each(read, [&facts](std::string_view quote) { facts.Add(quote); });
  // What the user said may be repeated, even if the mails do not have it.
  facts.Allow(question.text);
  facts.Allow(question.clarification);
  // Addresses go before the facts are checked, so that the check sees the very words that are
  // told.
  const std::string spoken = text::OneLine(kMailAddress.Replace(reply.answer, " "));
  if (spoken.empty()) return "V50:nothing but an address";
  if (!facts.Unsupported(spoken).empty()) return "V50:fact not in the mails";

  // Sources with a quotation are named first; otherwise the model's order stays.
  std::ranges::stable_partition(sources, &Cited::quoted);
  Fill(reply, sources, spoken, answer);
  return "";
}

}  // namespace

bool Verify(const Reply& reply, const Question& question, const Shown& shown, const Zone& zone, Answer& answer) {
  if (!reply.found) {
    AskBack(reply, question, answer);
    return !answer.clarify.empty();
  }
  const std::string_view wrong = Check(reply, question, shown, zone, answer);
  // The rule is added to those already there.
  if (!wrong.empty()) answer.rules.emplace_back(wrong);
  return wrong.empty();
}

}  // namespace kesp::mail
