/*
 * Turns a sentence into intents without a model, or names the guard that held it back. Match tries
 * the text as one command, then as one order for two rooms, in plainer wording, behind a leading
 * "und", and last cut into several commands. Those attempts come down to Command, which asks the
 * recognisers before the templates and ends with short device orders; the first answer wins, and a
 * guard from a message or a template ends that search too. What the application can do comes in
 * with reach_, which switches steps on or off. The fields are const, so a call leaves nothing
 * behind for the next.
 */
#include "wire/rules.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "fastpath/tokenizer.h"
#include "lang/requests/lists.h"
#include "lang/requests/news.h"
#include "lang/time/clock_command.h"
#include "lang/time/named_days.h"
#include "pipeline/words/need.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/slots.h"
#include "pipeline/words/things.h"
#include "wire/questions.h"
#include "wire/several.h"

namespace kesp::wire {
namespace {

using Outcome = core::FastPath::Outcome;
using pipeline::words::Said;

// The matcher reports it and ByTemplate returns it by itself; Match takes it as leave to try the
// text as several commands.
constexpr char kSentences[] = "G11";  // the guard against more than one sentence

Outcome Understood(core::Intent intent) {
  return {core::Understanding{.intents = {std::move(intent)}, .path = core::path::kFastPath}, ""};
}

// "Hey kesp, wie spät ist es?" What stands at the end may belong to a dictation.
std::string_view WithoutOpener(std::string_view text, const fastpath::Tokenizer& tokenizer) {
  // A begin of 0 after trimming means that nothing was cut in front. Otherwise the text is cut at
  // the first spoken token, not rebuilt from tokens, so the wish keeps its spelling and its whole
  // end. The result is a view into the text.
  fastpath::Utterance utterance = tokenizer.Tokenize(text);
  tokenizer.Trim(utterance);
  return utterance.begin == 0 ? text : text.substr(utterance.Spoken().front().start);
}

// People stop behind the head of a dictation, and recognisers end a sentence there: "Einkaufsliste. Milch und Brot."
// becomes "Einkaufsliste: Milch und Brot". A head with a comma or a colon has its text already. Empty for any other
// text.
std::string WithHeadJoined(std::string_view text) {
  constexpr size_t kMostWords = 6;
  // Exactly two sentences fit, the second with a capital in front: "Termin. Zahnarzt am Freitag um
  // 10." becomes "Termin: Zahnarzt am Freitag um 10". A third sentence makes the match fail, and
  // so does a head of seven words or more.
  static const Expression kHead(R"(^([^.!?,:]+)\.\s+(\p{Lu}[^.!?]*[.!?]?)$)");
  const auto match = kHead.Find(text::Trim(text));
  if (!match || text::Words((*match)[1]).size() > kMostWords) return "";
  std::string_view sentence = (*match)[2];
  while (sentence.ends_with('.')) sentence.remove_suffix(1);
  return Format("{}: {}", (*match)[1], sentence);
}

// "Brot, Eier und Salz" are three items, each to be ticked off by itself.
std::vector<core::Intent> OneForEach(const core::Intent& items, const pipeline::words::Lexicon& words) {
  std::vector<core::Intent> intents;
  for (const std::string_view thing : pipeline::words::Things(Said(items, "title"), Said(items, "list"), words)) {
    // Starts as a copy of the whole intent, so the list and whatever else was said goes along with
    // the thing. The thing itself then stands in the title alone.
    core::Intent& one = intents.emplace_back(items);
    one.spans.erase("item");
    one.spans.erase("items");
    one.spans["title"] = thing;
  }
  return intents;
}

// "Ruf Mama an" of "Und dann ruf Mama an": people go on with what they want. Empty for any other text.
std::string_view BehindAnd(std::string_view text) {
  // The group repeats, so "Und dann " goes as a whole. A blank or comma must follow the word,
  // which keeps "Undine" in one piece. What is left is shorter than the text, so Match can call
  // itself with it and still come to an end.
  static const Expression kAnd(R"((?i)^\s*(?:(?:und|dann|danach|and|then)[\s,]+)+)");
  const std::optional<kesp::Match> match = kAnd.Find(text);
  return match ? text.substr((*match)[0].size()) : "";
}

// What leaves the house.
constexpr std::string_view kOutward[] = {"agent.delegate", "message.send"};

// The position of the first of these words, which stand there as whole ones; npos for none.
size_t FirstPlace(std::string_view text, std::string_view words) {
  const std::vector<pipeline::words::Span> places = pipeline::words::Places(text, words);
  return places.empty() ? text.npos : places.front().start;
}

}  // namespace

// The order of the fields in the class matters: via_ and mail_ are built from language_ and
// reach_, because the parameters have been moved from by then. The language must not be null, as
// it is read here already.
Rules::Rules(std::shared_ptr<const Compiled> language, Reach reach)
    : language_(std::move(language)),
      reach_(std::move(reach)),
      via_(reach_.accounts
               ? std::make_unique<const lang::requests::MessageVia>(language_->requests->via, *reach_.accounts)
               : nullptr),
      mail_(language_->requests->mail, reach_.mailboxes) {}

Outcome Rules::Match(std::string_view text, const core::ActiveContext& context) const {
  // After any other guard, such as G02, the text is not cut into commands and the guard goes back
  // to the caller.
  constexpr std::string_view kMayBeSeveral[] = {"", "G03", kSentences};
  Outcome one = Command(text, context);
  if (one.understanding) return one;
  // Comes before the text is cut up, since here the "und" joins two rooms and not two commands.
  if (std::vector<core::Intent> both = InBothRooms(text, context); !both.empty()) {
    return {core::Understanding{.intents = std::move(both), .path = core::path::kFastPath}, ""};
  }
  // The plainer wording replaces the text for good: whatever comes of it is the answer, even a
  // guard. The recursion ends once plain has nothing more to change and returns an empty string.
  const std::string plain = language_->source.plain(text);
  if (!plain.empty()) return Match(plain, context);  // "Kannst du Mama anrufen?"
  // Unlike the plainer wording, this is only an attempt. If it fails, the guard of the whole text
  // still decides below.
  if (const std::string_view command = BehindAnd(text); !command.empty()) {
    if (Outcome further = Match(command, context); further.understanding) return further;
  }
  if (!Contains(kMayBeSeveral, one.guard)) return one;
  // Each part goes to Command and not to Match, so a part is neither reworded nor cut again. An
  // empty vector tells Several that the part is no command.
  std::vector<core::Intent> several =
      Several(text, language_->matcher->vocabulary(), [&](std::string_view command) -> std::vector<core::Intent> {
        const Outcome outcome = Command(command, context);
        return outcome.understanding ? outcome.understanding->intents : std::vector<core::Intent>();
      });
  if (several.empty()) return one;
  return {core::Understanding{.intents = std::move(several), .path = core::path::kFastPath}, ""};
}

Outcome Rules::Command(std::string_view text, const core::ActiveContext& context) const {
  if (auto intent = ByRecogniser(text, context.reference)) {
    // Things named in one breath are divided here for the recognisers; ByTemplate does the same
    // for its own list.add.
    const bool are_things = intent->capability == "list.add" || intent->capability == "list.remove";
    if (!are_things) return Understood(*std::move(intent));
    return {core::Understanding{.intents = OneForEach(*intent, *language_->words), .path = core::path::kFastPath}, ""};
  }
  if (std::vector<core::Intent> both = MessagesAndMails(text, context.reference); !both.empty()) {
    return {core::Understanding{.intents = std::move(both), .path = core::path::kFastPath}, ""};
  }
  if (via_ != nullptr) {
    // A guard counts as an answer as well. Otherwise ByTemplate would read the text again with the
    // words on how it is sent still in it. An outcome with neither means that this was no such
    // message, and the templates get the whole text.
    if (Outcome message = Message(text, context); message.understanding || !message.guard.empty()) return message;
  }
  Outcome outcome = ByTemplate(text, context);
  if (outcome.understanding || !outcome.guard.empty()) return outcome;
  // Comes last, and only where no guard spoke, because two or three bare words fit a lot. Without
  // an order the empty outcome goes back, which lets Match try on.
  std::optional<core::Intent> order = ShortOrder(text);
  return order ? Understood(*std::move(order)) : outcome;
}

// "Fernseher aus", "Küche an": without a verb, only what the home has is a device.
std::optional<core::Intent> Rules::ShortOrder(std::string_view text) const {
  // The name has one or two words, without the article: "Das Licht aus, bitte" gives "Licht" and,
  // as the group "on" is missing, device.off.
  static const Expression kShort(R"((?i)^\s*(?:(?:der|die|das|den|the)\s+)?(?P<name>\S+(?:\s+\S+)?)\s+)"
                                 R"((?:(?P<on>an|ein|on)|aus|off)(?:,?\s+(?:bitte|please))?[.!]*\s*$)");
  // Looks at the end of the name. A verb there makes a statement of the words: "They are on" gives
  // the name "They are" and is refused. "links" or "right" is refused only when it is the whole
  // name.
  static const Expression kTold(R"((?i)(?:['’](?:m|re|s)|\s(?:are|is|ist|sind)|^(?:left|links|rechts|right))$)");
  // Without a home knows_device is empty, and calling it would throw. No match is made then, so
  // the call at the end is not reached.
  const std::optional<kesp::Match> said = reach_.knows_device ? kShort.Find(text) : std::nullopt;
  if (!said || kTold.In((*said)["name"])) return std::nullopt;  // "It's on" is no order, though there is "Mira's Lamp"
  core::Intent order = {.capability = said->Has("on") ? "device.on" : "device.off",
                        .spans = {{"target", std::string((*said)["name"])}}};
  return reach_.knows_device(order) ? std::optional(std::move(order)) : std::nullopt;
}

// "Hab ich neue Nachrichten oder Mails?" asks twice. Empty for any other text.
std::vector<core::Intent> Rules::MessagesAndMails(std::string_view text, const Time& reference) const {
  static const Expression kBoth(R"((?i)\b(nachrichten|messages|(?:e-?)?mails)\s+(?:oder|und|or|and)\s+)"
                                R"((?:neue\s+|new\s+)?(nachrichten|messages|(?:e-?)?mails)\b)");
  // Both kinds must be within reach; otherwise the question is left to the later steps.
  const std::optional<kesp::Match> both = reach_.accounts && reach_.mail ? kBoth.Find(text) : std::nullopt;
  if (!both) return {};
  std::vector<core::Intent> intents;
  // Puts one of the two words where both stood: "Hab ich neue Nachrichten oder Mails?" is asked as
  // "Hab ich neue Nachrichten?" and "Hab ich neue Mails?". The intents keep the order of the
  // words.
  for (const size_t asked : {1, 2}) {
    const std::string_view behind = text.substr(both->start() + (*both)[0].size());
    auto intent = ByRecogniser(Format("{}{}{}", text.substr(0, both->start()), (*both)[asked], behind), reference);
    if (intent) intents.push_back(*std::move(intent));
  }
  // Two words for the same thing, as in "Nachrichten oder Messages", would ask the same twice. One
  // half that is not understood drops the other as well.
  const bool is_both = intents.size() == 2 && intents[0].capability != intents[1].capability;
  return is_both ? intents : std::vector<core::Intent>();
}

// "Mach das Licht im Bad und in der Küche aus" is said of either room. Empty for any other text.
std::vector<core::Intent> Rules::InBothRooms(std::string_view text, const core::ActiveContext& context) const {
  // The order and the rooms match as little as they can, so the rooms begin at the first
  // preposition that fits and a closing "aus" goes to the end, not to the second room.
  static const Expression kRooms(
      R"((?i)^(?P<order>.+?\s)(?P<in>im|in\s+der|auf\s+der|in\s+the|on\s+the|in)\s+(?P<a>[^,.:]+?)\s+(?:und|and)\s+)"
      R"((?:(?P<also_in>im|in\s+der|auf\s+der|in\s+the|on\s+the)\s+|the\s+)?(?P<b>[^,.:]+?))"
      R"((?P<end>(?:\s+(?:das|die|den|alle)\s+[^,.:]+?)?\s+(?:an|aus|ein))?)"
      R"((?:,?\s+(?:bitte|please))?\s*[.!]*$)");
  const std::optional<kesp::Match> said = reach_.knows_device ? kRooms.Find(text) : std::nullopt;
  if (!said) return {};
  std::vector<core::Intent> intents;
  // A second room without a preposition borrows that of the first: "in the kitchen and the hall"
  // is read as "in the kitchen" and "in the hall".
  for (const auto& [in, room] : {std::pair("in", "a"), std::pair(said->Has("also_in") ? "also_in" : "in", "b")}) {
    // "Mach das Licht im Bad und in der Küche aus" gives "Mach das Licht im Bad aus" and "Mach das
    // Licht in der Küche aus". The order and the end bring their own blanks, so only one is added.
    const std::string order = Format("{}{} {}{}", (*said)["order"], (*said)[in], (*said)[room], (*said)["end"]);
    const Outcome one = Command(order, context);
    if (!one.understanding || one.understanding->intents.size() != 1) return {};
    const core::Intent& intent = one.understanding->intents.front();
    const bool is_switched = intent.capability == "device.on" || intent.capability == "device.off";
    // It is both rooms or none. Each half must switch something, name an area and be known to the
    // home; if one fails, the text goes on to the other attempts in Match.
    if (!is_switched || Said(intent, "area").empty() || !reach_.knows_device(intent)) return {};
    intents.push_back(intent);
  }
  return intents;
}

// Splits the text as Message does, but hands out just the words on the sending, whether or not the
// rest is a message.
std::map<std::string, std::string> Rules::MessageVia(std::string_view text) const {
  if (via_ == nullptr) return {};
  const auto split = via_->Take(lang::requests::Sentence(text, language_->requests->filter));
  return split ? split->spans : std::map<std::string, std::string>();
}

std::optional<core::Intent> Rules::ByRecogniser(std::string_view text, const Time& reference) const {
  const std::string_view wish = WithoutOpener(text, language_->matcher->tokenizer());
  std::optional<core::Intent> intent = Question(wish);
  // A question about a day that cannot be told is dropped here, and the recognisers below get
  // their turn with the same wish.
  if (intent && KnowsDay(*intent, reference)) return intent;
  intent = language_->source.clock(wish);
  // The clock marks some intents as valid only if a timer has that name. Without knows_timer none
  // is known to run, so the intent is dropped.
  if (intent && intent->Has(lang::time::kIfNamed) &&
      !(reach_.knows_timer && reach_.knows_timer(Said(*intent, "name")))) {
    intent.reset();
  }
  if (intent) return intent;

  const lang::requests::Language& words = *language_->requests;
  const lang::requests::Sentence sentence(wish, words.filter);
  // Without chats MessageRequest is not asked at all, while NewsRequest is, with no identities.
  const lang::requests::Identities accounts = reach_.accounts.value_or(lang::requests::Identities());
  intent = ShareRequest(sentence, words.share);
  if (!intent) intent = ListRequest(sentence, words.lists);
  if (!intent) intent = CoderRequest(sentence, reach_.is_project, words.coder);
  if (!intent && reach_.accounts) intent = MessageRequest(sentence, accounts, words.messages);
  // Gives up altogether instead of going on to news and mail, so that Command can try the
  // templates.
  if (intent && IsAgent(Said(*intent, "person"))) return std::nullopt;  // "Was gibt es Neues von Zededa?"
  if (!intent) intent = NewsRequest(sentence, accounts, words.news, words.messages);
  if (intent) return intent;
  // Asked even without a mailbox. Then only a query.mail that names neither a person nor one
  // certain mail gets through.
  intent = mail_.Find({wish, words.mail_filter});
  // "Hab ich neue Mails?" where there is no mailbox: the answer tells so.
  const bool asks_for_mail = intent && intent->capability == "query.mail" && Said(*intent, "person").empty() &&
                             Said(*intent, "ordinal").empty();
  return reach_.mail || asks_for_mail ? intent : std::nullopt;
}

// Only a calendar may know the day in "Wie viele Tage noch bis zum Urlaub?", and hours are not told in days.
bool Rules::KnowsDay(const core::Intent& intent, const Time& reference) const {
  // No "until" means that the question hangs on no day, and a named day needs no reference.
  // Anything else must resolve to a date without a start.
  const std::string_view until = Said(intent, "until");
  if (until.empty() || lang::time::NamedDay(until, {})) return true;
  const core::TimeValue day = language_->times.Resolve(until, reference, core::TimeKind::kDeadline);
  return !day.start && !day.date.empty();
}

// The message without what tells how it is sent: "Schreib Anna von meinem Geschäftskonto: …"
Outcome Rules::Message(std::string_view text, const core::ActiveContext& context) const {
  const auto split = via_->Take(lang::requests::Sentence(text, language_->requests->filter));
  // An empty outcome sends Command on to the templates with the whole text. via_ must not be null
  // here, which Command checks before the call.
  if (!split || split->rest.empty()) return {};
  Outcome outcome = ByTemplate(split->rest, context);
  if (!outcome.understanding) return outcome;
  core::Intent& intent = outcome.understanding->intents.front();
  // The words on the sending were cut off before matching. If no message came out, they may belong
  // to the wish, so the result is dropped and the whole text is read again.
  if (intent.capability != "message.send") return {};
  for (const auto& [name, words] : split->spans) intent.spans[name] = words;
  return outcome;
}

Outcome Rules::ByTemplate(std::string_view text, const core::ActiveContext& context) const {
  const fastpath::Matcher& matcher = *language_->matcher;
  // Feedback takes the whole text, further sentences included, unless one of these is a command of
  // its own.
  if (matcher.language().feedback(text)) {
    if (GoesOn(text, context)) return {std::nullopt, kSentences};
    return Understood({.capability = "feedback", .spans = {{"text", std::string(text::Trim(text))}}});
  }
  fastpath::Outcome outcome = matcher.Match(text, context.kind, context.reference);
  // A second try, made only when the matcher held back for more than one sentence. Its outcome
  // replaces the first, guard included.
  const std::string joined = outcome.report.guard == kSentences ? WithHeadJoined(text) : "";
  if (!joined.empty()) outcome = matcher.Match(joined, context.kind, context.reference);
  if (!outcome.report.matched) return {std::nullopt, outcome.report.guard};

  core::Intent& intent = outcome.understanding.intents.front();
  // "Schreib Anna. Mach das Licht aus." would be joined into a message to Anna that says to turn
  // off the light. GoesOn gets the text as it was spoken, because the joined one has lost the
  // border between the sentences.
  const bool is_dictated = !joined.empty() && Contains(kOutward, intent.capability);
  if (is_dictated && GoesOn(text, context)) return {std::nullopt, kSentences};
  if (IsForCoder(intent)) return {};
  // Gets the text that was matched, since it looks up the place of the spans in it.
  Complete(intent, joined.empty() ? text : joined);
  if (intent.capability == "list.add" && !Said(intent, "title").empty()) {
    // intent refers into the vector that is replaced here. The new vector is finished before the
    // assignment; after it, intent must not be used.
    outcome.understanding.intents = OneForEach(intent, *language_->words);
  }
  return {std::move(outcome.understanding), ""};
}

// Whether one of the next sentences is a command of its own: "Schreib Anna. Abbrechen!"
bool Rules::GoesOn(std::string_view text, const core::ActiveContext& context) const {
  constexpr size_t kMostSentences = 5;
  const std::vector<pipeline::words::Span> sentences = pipeline::words::Split(text);
  // Asks the matcher directly, because ByTemplate would come back here.
  const auto is_command = [&](const pipeline::words::Span& place) {
    const std::string_view sentence = place.In(text);
    return ByRecogniser(sentence, context.reference) ||
           language_->matcher->Match(sentence, context.kind, context.reference).report.matched;
  };
  // Looks at the second to the fifth sentence. The first is the head itself, and from the sixth on
  // nothing is checked.
  return std::ranges::any_of(sentences | std::views::take(kMostSentences) | std::views::drop(1), is_command);
}

bool Rules::IsAgent(std::string_view name) const {
  // The rule holds its names with bars between them. The name is lowered and compared as a whole,
  // so a name in the rule counts only if it is written in lower case there.
  return !name.empty() && Contains(text::Split(language_->matcher->Rule("agent"), "|"), text::Lower(name));
}

// "Frag Claude, ob die Tests durchlaufen" is no message.
bool Rules::IsForCoder(const core::Intent& intent) const {
  return intent.capability == "message.send" && Contains(language_->own.coders, text::Lower(Said(intent, "person")));
}

// What the templates leave open.
void Rules::Complete(core::Intent& intent, std::string_view text) const {
  std::map<std::string, std::string>& spans = intent.spans;
  if (intent.capability == "agent.delegate" && Said(intent, "agent").empty()) {
    // Whoever is named before the task is the one asked. In "Claude, räum die Logs auf" the name
    // stands at 0 and the task at 8, so it is the coder's. In "Zededa, frag Claude nach den Logs"
    // the task starts at 8 and Claude stands at 13, inside it.
    const size_t work = text.find(Said(intent, "text"));
    // A name that does not occur gives npos, which is below no position, so it does not count.
    const auto is_asked = [&](const std::string& name) { return FirstPlace(text, name) < work; };
    const bool is_for_coder = std::ranges::any_of(language_->own.coders, is_asked);
    spans["agent"] = is_for_coder ? "coder" : "zededa";
    constexpr std::string_view kToDo = "to do ";  // counts as one word: "Tell Zededa to do the taxes"
    // Takes off three characters, "to ", and leaves "do the taxes".
    if (std::string& task = spans["text"]; task.starts_with(kToDo)) task.erase(0, kToDo.find(' ') + 1);
    if (is_for_coder && reach_.is_project) {
      // Replaces the whole intent, spans included, so the steps below no longer apply.
      intent = CoderWork(spans["text"], reach_.is_project, language_->requests->coder);
      return;
    }
  }
  // A time in the middle splits a title: "Termin morgen um 10 beim Zahnarzt" leaves "Termin" and
  // "beim Zahnarzt", joined here to "Termin beim Zahnarzt". Trimming takes off the blank if one
  // half is empty.
  if (const auto rest = spans.extract("title_rest")) {
    spans["title"] = text::Trim(Format("{} {}", Said(intent, "title"), rest.mapped()));
  }
  // A title that is there already stays, and "item" goes before "items".
  for (const char* const item : {"item", "items"}) {
    if (const std::string said(Said(intent, item)); !said.empty() && Said(intent, "title").empty()) {
      spans["title"] = said;
    }
  }
  if (intent.capability == "reminder.create" || intent.capability == "todo.create") {
    // A copy, because the task may be a view into it and is then written to the span the title
    // came from.
    const std::string title(Said(intent, "title"));
    if (const std::string_view task = pipeline::words::WithoutNeed(title, *language_->words); task != title) {
      spans["title"] = task;
    }
  }
}

}  // namespace kesp::wire
