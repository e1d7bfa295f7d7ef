/*
 * Recognises requests about chat messages and takes delivery details out of them. MessageRequest
 * tries its forms in a fixed order, reading first, and NamesAccount decides for most of them
 * whether a phrase means an account or a person. MessageVia works apart from this: its constructor
 * builds one expression for the user's accounts and one for the networks, and Take uses them to
 * cut such a part, or a trailing emoji, out of the text.
 */
#include "lang/requests/messages.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "lang/requests/intent.h"
#include "messaging/names.h"

namespace kesp::lang::requests {
namespace {

using core::Intent;

constexpr std::string_view kBeforeMessage = ":,";

Intent Messages(Spans spans, std::vector<std::string> features = {}) {
  return MakeIntent("query.messages", std::move(spans), std::move(features));
}

// Whose messages are meant, or on which account. Who asks for one person's does not want everybody's.
std::optional<Spans> Whose(const std::string& name, const Sentence& sentence, const Identities& identities,
                           const MessageWords& words) {
  // Empty spans mean everybody, while no value means that the phrase cannot be resolved and the
  // caller should try its next form.
  const auto is_account = [&](std::string_view phrase) { return NamesAccount(phrase, identities, words); };
  if (IsOneOf(name, words.names.anybody)) return Spans();
  if (const auto both = words.joined.Find(sentence.Part(name))) {
    std::string person = Group(*both, "p");
    std::string account = Group(*both, "a");
    // The two may be said in either order: if "p" holds "WhatsApp" and "a" holds "Anna", they
    // change places. If both or neither name an account, the whole name is judged as one below.
    if (is_account(person)) std::swap(person, account);
    if (is_account(account) && !is_account(person)) {
      // An account phrase that itself joins a person and an account leaves open who is meant.
      if (words.joined.In(sentence.Part(account))) return std::nullopt;
      return Spans{{"person", std::move(person)}, {"account", std::move(account)}};
    }
  }
  return Spans{{is_account(name) ? "account" : "person", name}};
}

std::optional<Intent> Reading(const Sentence& sentence, const Identities& identities, const MessageWords& words) {
  if (const auto match = words.mine.Find(sentence)) return Messages({{"scope", Scope(*match, words.unread)}});
  if (const auto found = FindNamed(words.any, sentence, words.names)) {
    if (auto spans = Whose(found->person, sentence, identities, words)) {
      spans->emplace("scope", Scope(found->match, words.unread));
      return Messages(*std::move(spans));
    }
  }
  if (const auto found = FindNamed(words.read, sentence, words.names)) {
    if (auto spans = Whose(found->person, sentence, identities, words)) {
      // One person's messages are read whether new or not, unless the request says which.
      const bool is_person = !(*spans)["person"].empty();
      // Everybody's messages and those of an account always get a scope; a person's only if group
      // "s" took part in the match.
      if (!is_person || found->match.Has("s")) spans->emplace("scope", Scope(found->match, words.unread));
      const bool all = is_person && found->match.Has("all");
      return Messages(*std::move(spans), all ? std::vector<std::string>{"all"} : std::vector<std::string>());
    }
  }
  if (const auto match = words.read_account.Find(sentence)) {
    const std::string account = Group(*match, "a");
    // A phrase that names no account is not a failure here: the forms below still get their turn.
    if (NamesAccount(account, identities, words)) {
      return Messages({{"scope", Scope(*match, words.unread)}, {"account", account}});
    }
  }
  for (const auto& [phrases, scope] : {std::pair(&words.lately, "recent"), std::pair(&words.latest, "latest")}) {
    const auto found = FindNamed(*phrases, sentence, words.names);
    if (!found) continue;
    const std::string account = Group(found->match, "a");
    // Unlike above, an unknown account ends the reading forms at once, since dropping it would
    // answer for the wrong place. No account at all is fine.
    if (!account.empty() && !NamesAccount(account, identities, words)) return std::nullopt;
    return Messages({{"scope", scope}, {"person", found->person}, {"account", account}});
  }
  if (const auto match = words.again.Find(sentence)) return Messages({{"ordinal", Ordinal(*match)}});
  return std::nullopt;
}

// Of "Annas Nachricht" only who wrote it.
std::string_view Writer(std::string_view reacted_to, const Sentence& sentence, const MessageWords& words) {
  const std::optional<Match> message = words.whose.Find(sentence.Part(reacted_to));
  return message ? (*message)["p"] : reacted_to;
}

std::optional<Intent> React(const Match& match, const Sentence& sentence, const MessageWords& words) {
  Spans spans = {{"emoji", Group(match, "e")}};
  if (!FindEmoji(spans["emoji"], *words.emoji)) return std::nullopt;
  // A place in the list is tried before a name, so that "die zweite Nachricht" is not taken for a
  // person.
  if (const auto which = words.ordinal.Find(sentence.Part(match["x"]))) {
    spans["ordinal"] = Ordinal(*which);
  } else if (const auto person = NameIn(Writer(match["x"], sentence, words), sentence, words.names)) {
    spans["person"] = *person;
  } else {
    return std::nullopt;
  }
  return MakeIntent("message.react", std::move(spans));
}

std::optional<Intent> MarkRead(const Named& found, const Identities& identities, const MessageWords& words) {
  std::string account = Group(found.match, "a");
  // A word such as "neuen" can stand where an account would. It is cleared before the check, which
  // would otherwise reject the request.
  if (IsOneOf(account, words.scopes)) account.clear();
  if (!account.empty() && !NamesAccount(account, identities, words)) return std::nullopt;
  return MakeIntent("message.mark_read", {{"person", found.person}, {"account", std::move(account)}});
}

std::optional<Intent> Link(const Sentence& sentence, const Identities& identities, const MessageWords& words) {
  if (words.question.In(sentence)) return std::nullopt;
  // Each phrase is tried on its own, because one may match with something in "a" that is no
  // account while a later one divides the sentence properly.
  for (const Phrase& phrase : words.link) {
    const auto match = phrase.Find(sentence);
    if (!match || !NamesAccount((*match)["a"], identities, words)) continue;
    return MakeIntent(
        "message.link",
        {{"person", Group(*match, "p")}, {"handle", Group(*match, "h")}, {"account", Group(*match, "a")}});
  }
  return std::nullopt;
}

// The emoji that stands at the end, as it was said; empty when it is none.
std::string TrailingEmoji(const Match& match, const EmojiWords& emoji) {
  const std::string name = Group(match, "n");
  if (name.empty()) return FindEmoji(match["e"], emoji) ? Group(match, "e") : "";
  // The name is compared whole and in lower case, so the keys of `names` must be in lower case to
  // be found.
  const auto is_name = [lower = text::Lower(name)](const auto& entry) { return entry.first == lower; };
  return std::ranges::any_of(emoji.names, is_name) ? name : "";
}

}  // namespace

std::optional<Intent> MessageRequest(const Sentence& sentence, const Identities& identities,
                                     const MessageWords& words) {
  const auto find = [&](const Phrases& phrases) { return FindNamed(phrases, sentence, words.names); };
  if (words.correction.In(sentence)) return std::nullopt;
  if (auto reading = Reading(sentence, identities, words)) return reading;
  // Once `react` or `mark_read` matches, its result is final, even if it is nothing.
  // `default_network` and `send_emoji`, by contrast, let the later forms try when the account or
  // the emoji is unknown.
  if (const auto match = words.react.Find(sentence)) return React(*match, sentence, words);
  if (const auto found = find(words.mark_read)) return MarkRead(*found, identities, words);
  if (const auto found = find(words.summarize)) return MakeIntent("message.summarize", {{"person", found->person}});
  if (auto link = Link(sentence, identities, words)) return link;
  if (const auto found = find(words.unlink)) return MakeIntent("message.unlink", {{"person", found->person}});
  if (const auto found = find(words.default_network)) {
    const std::string account = Group(found->match, "a");
    if (NamesAccount(account, identities, words)) {
      return MakeIntent("message.default", {{"person", found->person}, {"account", account}});
    }
  }
  if (const auto found = find(words.send_emoji)) {
    const std::string emoji = Group(found->match, "e");
    if (FindEmoji(emoji, *words.emoji)) {
      return MakeIntent("message.send", {{"person", found->person}, {"emoji", emoji}});
    }
  }
  if (const auto found = find(words.thank)) {
    return MakeIntent("message.send", {{"person", found->person}, {"text", Group(found->match, "t")}});
  }
  return std::nullopt;
}

bool NamesAccount(std::string_view phrase, const Identities& identities, const MessageWords& words) {
  // Where "text" is no network, the word alone may still be the name of one of the user's
  // accounts, which is checked below.
  const bool only_text = !words.text_is_network && text::EqualIgnoringCase(text::Trim(phrase), "text");
  if (!only_text && !messaging::Network(phrase).empty()) return true;
  // The space in front of both makes the identity match whole words only: "my work" ends in the
  // account "work", "homework" does not. An identity that is empty after normalising is skipped,
  // as its lone space would match an empty phrase.
  const std::string spoken = " " + messaging::NormalizeName(phrase);
  return std::ranges::any_of(identities, [&spoken](const std::string& identity) {
    const std::string name = messaging::NormalizeName(identity);
    return !name.empty() && spoken.ends_with(" " + name);
  });
}

MessageVia::MessageVia(const ViaWords& words, Identities identities) : words_(words) {
  // Identities go in first because Take stops at the first way that matches: an account of the
  // user's own wins over a network.
  Add("identity", std::move(identities));
  Add("channel", {"whatsapp", "telegram", "signal", "sms", "matrix", "element"});
}

void MessageVia::Add(std::string_view slot, std::vector<std::string> names) {
  std::erase(names, "");
  if (names.empty()) return;
  const std::string way = words_.lead + "(" + AnyOf(std::move(names)) + ")" + words_.tail;
  // Group 1 is all that Take cuts out, with the space before it, and group 2 is the name, so
  // `lead` must have no capturing group of its own. The name must end at a character that cannot
  // continue a word, which keeps "signal" from matching in "signals"; that character is outside
  // group 1 and stays in the text.
  ways_.push_back({slot, std::make_unique<const Expression>(R"((?i)(\s+)" + way + R"()(?:[^\p{L}\p{N}_-]|$))")});
}

// What stands before the message.
std::string_view MessageVia::Request(const Sentence& sentence) const {
  // Without a colon or comma the whole text is kept, and `message` may still shorten it. An
  // account mentioned inside the message is thus not taken for the way to send it.
  const std::string_view request = sentence.text().substr(0, sentence.text().find_first_of(kBeforeMessage));
  const auto message = words_.message.Find(sentence.Part(request));
  return message ? request.substr(0, message->start()) : request;
}

std::optional<MessageVia::Split> MessageVia::Take(const Sentence& sentence) const {
  Split split;
  std::string_view rest = sentence.text();
  if (const auto match = words_.trailing_emoji.Find(sentence)) {
    const std::string_view before = rest.substr(0, match->start());
    const std::string emoji = TrailingEmoji(*match, *words_.emoji);
    // The emoji is split off only if a colon or comma stands before it; otherwise it may be the
    // very thing to send.
    if (!emoji.empty() && before.find_first_of(kBeforeMessage) != before.npos) {
      split.spans["emoji"] = emoji;
      rest = text::Trim(before);
    }
  }
  split.rest = rest;
  // The offsets found in the request are used on `rest`, so both must begin at the same character.
  const std::string_view request = Request(sentence);
  for (const Way& way : ways_) {
    const auto match = way.expression->Find(request);
    if (!match) continue;
    split.spans[std::string(way.slot)] = (*match)[2];
    // In "schreib Anna auf WhatsApp: hi" the match starts at 12 and group 1 is 13 long, so
    // "schreib Anna" and ": hi" are joined.
    split.rest = text::Trim(
        std::string(rest.substr(0, match->start())).append(rest.substr(match->start() + (*match)[1].size())));
    break;
  }
  if (split.spans.empty()) return std::nullopt;
  return split;
}

}  // namespace kesp::lang::requests
