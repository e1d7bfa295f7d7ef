/*
 * Sorts mails by their headers, labels and sender. The signs of a newsletter are tested before
 * those of a notification, so a mailing list that writes from a no-reply address is a newsletter.
 */
#include "mail/kind.h"

#include <algorithm>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

// One of "@+.-" must follow the word: "info@" and "bounces+17@" match, "information@" does not.
const Expression kProgram(
    R"((?i)^(?:no-?reply|do-?not-?reply|mailer-daemon|notifications?|notify|newsletter|news|info|marketing|postmaster)"
    R"(|bounces?)[@+.-])");

}  // namespace

// The result views a literal, so it outlives the arguments.
std::string_view Classify(const http::Headers& headers, const std::vector<std::string>& labels, std::string_view sender,
                          const std::vector<std::string>& newsletter_senders) {
  const std::string address = text::Lower(sender);
  const auto is_sender = [&address](std::string_view part) {
    part = text::Trim(part);
    // Each address contains the empty string, so a blank entry would otherwise turn all mails into
    // newsletters.
    return !part.empty() && address.contains(text::Lower(part));
  };
  const auto header = [&headers](std::string_view name) { return text::Lower(text::Trim(Find(headers, name))); };
  const auto has_label = [&labels](std::string_view label) { return Contains(labels, label); };

  const std::string precedence = header("precedence");
  if (std::ranges::any_of(newsletter_senders, is_sender) || !header("list-unsubscribe").empty() ||
      !header("list-id").empty() || precedence == "bulk" || precedence == "list" || has_label("CATEGORY_PROMOTIONS") ||
      has_label("CATEGORY_FORUMS")) {
    return "newsletter";
  }
  const std::string automatic = header("auto-submitted");
  // "Auto-Submitted: no" counts like a missing header.
  if ((!automatic.empty() && automatic != "no") || precedence == "junk" || has_label("CATEGORY_UPDATES") ||
      has_label("CATEGORY_SOCIAL") || IsProgram(address)) {
    return "notification";
  }
  return "";
}

bool IsProgram(std::string_view address) { return kProgram.In(address); }

}  // namespace kesp::mail
