#include "lang/requests/messages.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "lang/requests/intent.h"
#include "messaging/names.h"

namespace kesp::lang::requests {
namespace {

using Spans = std::map<std::string, std::string>;

// Reads what the groups of a match hold. Nothing where a name turns out to be none: the phrase meant something else.
class Reader final {
 public:
  Reader(const Sentence& sentence, const Identities& identities, const MessageWords& words)
      : sentence_(sentence), identities_(identities), words_(words) {}

  std::optional<core::Intent> Query() const {
    if (const auto match = words_.mine.Find(sentence_)) return Messages({{"scope", Scope(*match)}});
    if (const auto match = words_.any.Find(sentence_)) {
      if (auto spans = Target(Group(*match, "t"))) {
        spans->emplace("scope", Scope(*match));
        return Messages(*spans);
      }
    }
    if (const auto match = words_.read.Find(sentence_)) {
      if (auto spans = Target(Group(*match, "t"))) return Read(*match, *spans);
    }
    if (const auto match = words_.read_account.Find(sentence_); match && IsAccount(Group(*match, "a"))) {
      return Messages({{"scope", "new"}, {"account", Group(*match, "a")}});
    }
    if (const auto person = Person(words_.latest)) return Messages({{"scope", "latest"}, {"person", *person}});
    if (const auto match = words_.again.Find(sentence_)) return Messages({{"ordinal", Ordinal(*match)}});
    return std::nullopt;
  }

  std::optional<core::Intent> React(const Match& match) const {
    Spans spans = {{"emoji", Group(match, "e")}};
    if (!FindEmoji(spans["emoji"], *words_.emoji)) return std::nullopt;
    const std::string target = Group(match, "x");
    if (const auto which = words_.ordinal.Find(sentence_.Part(target))) {
      spans["ordinal"] = Ordinal(*which);
    } else if (const auto person = Name(target)) {
      spans["person"] = *person;
    } else {
      return std::nullopt;
    }
    return MakeIntent("message.react", std::move(spans));
  }

  std::optional<core::Intent> MarkRead(const Match& match) const {
    const auto person = Name(Group(match, "t"));
    if (!person) return std::nullopt;
    std::string account = Group(match, "a");
    if (IsOneOf(account, words_.scopes)) account.clear();
    if (!account.empty() && !IsAccount(account)) return std::nullopt;
    return MakeIntent("message.mark_read", {{"person", *person}, {"account", std::move(account)}});
  }

  std::optional<core::Intent> Link() const {
    if (words_.question.In(sentence_)) return std::nullopt;
    const auto match = OnNetwork(words_.link);
    if (!match) return std::nullopt;
    return MakeIntent(
        "message.link",
        {{"person", Group(*match, "p")}, {"handle", Group(*match, "h")}, {"account", Group(*match, "v")}});
  }

  std::optional<core::Intent> DefaultNetwork() const {
    const auto match = OnNetwork(words_.default_network);
    const auto person = match ? Name(Group(*match, "t")) : std::nullopt;
    if (!person) return std::nullopt;
    return MakeIntent("message.default", {{"person", *person}, {"account", Group(*match, "v")}});
  }

  std::optional<core::Intent> SendEmoji() const {
    const auto match = words_.send_emoji.Find(sentence_);
    const auto person = match ? Name(Group(*match, "t")) : std::nullopt;
    if (!person || !FindEmoji(Group(*match, "e"), *words_.emoji)) return std::nullopt;
    return MakeIntent("message.send", {{"person", *person}, {"emoji", Group(*match, "e")}});
  }

  // The person of the first phrase that fits; empty when it names none.
  std::optional<std::string> Person(const Phrases& phrases) const {
    const auto match = phrases.Find(sentence_);
    return match ? Name(Group(*match, "t")) : std::nullopt;
  }

 private:
  static core::Intent Messages(Spans spans) { return MakeIntent("query.messages", std::move(spans)); }

  static std::string Ordinal(const Match& match) { return text::Lower(Group(match, "o")); }

  std::string Scope(const Match& match) const {
    const std::string word = text::Lower(Group(match, "s"));
    const auto begins = [&word](std::string_view start) { return word.starts_with(start); };
    return std::ranges::any_of(words_.unread, begins) ? "unread" : "new";
  }

  // One person's messages are read whether new or not, unless the request says which.
  core::Intent Read(const Match& match, Spans spans) const {
    const bool of_person = spans.contains("person");
    if (!of_person || !Group(match, "s").empty()) spans["scope"] = Scope(match);
    core::Intent intent = Messages(std::move(spans));
    if (of_person && !Group(match, "all").empty()) intent.features = {"all"};
    return intent;
  }

  bool IsAccount(std::string_view phrase) const { return NamesAccount(phrase, identities_, words_); }

  // The words that are the name; nothing when it is none.
  std::optional<std::string> Name(std::string_view phrase) const {
    if (phrase.empty()) return "";
    const std::string_view name = WithoutFollowers(phrase, words_.names);
    if (name.empty() || IsOneOf(text::Words(name).front(), words_.no_names)) return std::nullopt;
    if (words_.names.times.In(sentence_.Part(name))) return std::nullopt;
    return std::string(name);
  }

  // Whose messages are meant, or on which account. Who asks for one person's does not want everybody's.
  std::optional<Spans> Target(std::string_view phrase) const {
    const auto name = Name(phrase);
    if (!name) return std::nullopt;
    if (name->empty()) return Spans();
    if (const auto both = words_.joined.Find(sentence_.Part(*name))) {
      std::string person = Group(*both, "t");
      std::string account = Group(*both, "u");
      if (IsAccount(person)) std::swap(person, account);
      if (IsAccount(account) && !IsAccount(person)) {
        if (words_.joined.In(sentence_.Part(account))) return std::nullopt;
        return Spans{{"person", std::move(person)}, {"account", std::move(account)}};
      }
    }
    return Spans{{IsAccount(*name) ? "account" : "person", *name}};
  }

  // The match of the first phrase that fits and whose network is one.
  std::optional<Match> OnNetwork(const Phrases& phrases) const {
    for (const Phrase& phrase : phrases) {
      if (auto match = phrase.Find(sentence_); match && IsAccount(Group(*match, "v"))) return match;
    }
    return std::nullopt;
  }

  const Sentence& sentence_;
  const Identities& identities_;
  const MessageWords& words_;
};

// The emoji that stands at the end, as it was said; empty when it is none.
std::string TrailingEmoji(const Match& match, const EmojiWords& emoji) {
  const std::string name = Group(match, "n");
  if (name.empty()) return FindEmoji(match["e"], emoji) ? Group(match, "e") : "";
  const auto is_name = [lower = text::Lower(name)](const auto& entry) { return entry.first == lower; };
  return std::ranges::any_of(emoji.names, is_name) ? name : "";
}

}  // namespace

std::optional<core::Intent> MessageRequest(const Sentence& sentence, const Identities& identities,
                                           const MessageWords& words) {
  if (words.correction.In(sentence)) return std::nullopt;
  const Reader reader(sentence, identities, words);
  if (auto query = reader.Query()) return query;
  if (const auto match = words.react.Find(sentence)) return reader.React(*match);
  if (const auto match = words.mark_read.Find(sentence)) return reader.MarkRead(*match);
  if (const auto person = reader.Person(words.summarize)) return MakeIntent("message.summarize", {{"person", *person}});
  if (auto link = reader.Link()) return link;
  if (const auto person = reader.Person(words.unlink)) return MakeIntent("message.unlink", {{"person", *person}});
  if (auto network = reader.DefaultNetwork()) return network;
  return reader.SendEmoji();
}

bool NamesAccount(std::string_view phrase, const Identities& identities, const MessageWords& words) {
  const bool only_text = !words.text_is_network && text::EqualIgnoringCase(text::Trim(phrase), "text");
  if (!only_text && !messaging::Network(phrase).empty()) return true;
  const std::string spoken = " " + messaging::NormalizeName(phrase);
  return std::ranges::any_of(identities, [&spoken](const std::string& identity) {
    const std::string name = messaging::NormalizeName(identity);
    return !name.empty() && spoken.ends_with(" " + name);
  });
}

MessageVia::MessageVia(const ViaWords& words, Identities identities) : words_(words) {
  std::erase(identities, "");
  if (identities.empty()) return;
  identity_ = std::make_unique<const Expression>(R"((?i)\s+)" + words.identity_lead + "(" +
                                                 AnyOf(std::move(identities)) + R"()(?:[^\p{L}\p{N}_]|$))");
}

std::optional<MessageVia::Split> MessageVia::Take(const Sentence& sentence) const {
  constexpr std::string_view kBeforeMessage = ":,";
  Split split;
  std::string_view rest = sentence.text();
  if (const auto match = words_.trailing_emoji.Find(sentence)) {
    const std::string_view before = rest.substr(0, match->start());
    const std::string emoji = TrailingEmoji(*match, *words_.emoji);
    if (!emoji.empty() && before.find_first_of(kBeforeMessage) != before.npos) {
      split.spans["emoji"] = emoji;
      rest = text::Trim(before);
    }
  }
  split.rest = rest;
  const std::string_view request = rest.substr(0, rest.find_first_of(kBeforeMessage));
  if (const auto match = identity_ ? identity_->Find(request) : std::nullopt) {
    const std::string_view identity = (*match)[1];
    const std::string_view behind = rest.substr(static_cast<size_t>(identity.data() + identity.size() - rest.data()));
    split.spans["identity"] = identity;
    split.rest = text::Trim(std::string(rest.substr(0, match->start())).append(behind));
  }
  if (split.spans.empty()) return std::nullopt;
  return split;
}

}  // namespace kesp::lang::requests
