// "Und Butter", "Nein, Butter", "Nimm die Eier wieder runter" behind a command about a list or a to-do.
#include <algorithm>
#include <iterator>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/behind.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/slots.h"
#include "pipeline/words/things.h"

namespace kesp::pipeline {
namespace {

using Intents = std::vector<core::Intent>;

// "No problem" and "No more milk" refuse, where "No, milk" puts something right.
bool Refuses(std::string_view utterance) {
  // The blank must follow "no" directly, so "No, milk" finds nothing, while "No more milk" gives
  // "more" as next and refuses. A next word from kBeside, as in "No wait", still counts as a
  // correction.
  static const Expression kNo(R"((?i)(?:^|[\s,.])no\s+(?P<next>\pL+))");
  constexpr std::string_view kBeside[] = {"actually", "i", "make", "not", "rather", "sorry", "wait"};
  const std::optional<Match> no = kNo.Find(utterance);
  return no && !Contains(kBeside, text::Lower((*no)["next"]));
}

// "Zähne putzen", "Fenster zu": German things end with a capitalized word.
bool IsDeed(const Behind& behind, std::string_view said) {
  static const Expression kSmallEnd(R"(\s\p{Ll}+$)");
  return !behind.is_english() && kSmallEnd.In(said);
}

// Sifts out whatever could be meant otherwise, with the checks of the text first and the look-up
// of persons last. A deed may pass, since AboutTodo wants "Fenster zu"; Added turns deeds away
// itself.
bool IsThing(const Behind& behind, std::string_view said) {
  constexpr size_t kLongest = 6;  // in words
  const words::Lexicon& lexicon = *behind.language.words;
  static const Expression kPlace(
      R"((?i)^(?:am|an|auf|bei|für|im|in|mit|um|unter|von|vom|zu|zum|zur|about|at|for|from|on|to|with)\s)");
  const std::vector<words::Token> tokens = words::Tokens(said);
  if (tokens.empty() || tokens.size() > kLongest || lexicon["thing:none"].In(said) || kPlace.In(said)) return false;
  if (behind.instead && Refuses(behind.request.text)) return false;
  const words::Phrases& called = lexicon["thing:called_out"];
  // The conditional takes in the whole &&, so a German text that holds such a word is refused only
  // where it is no deed.
  if (behind.is_english() ? called.Is(said) : called.In(said) && !IsDeed(behind, said)) return false;
  if (words::IsSmallTalk(said, 0) || !behind.ByRules(said).empty()) return false;
  if (!behind.is_english() && text::Lower(said) == said) return false;  // German things are capitalized
  const core::TimeValue time =
      behind.language.times->Resolve(said, behind.request.recorded_at, core::TimeKind::kDeadline);
  if (time.certainty != core::certainty::kNotUnderstood || behind.language.duration(said)) return false;
  return behind.road.Person(behind.road.Begin(behind.ctx, {}), said, core::PersonPurpose::kMention).id.empty();
}

core::Intent OfList(std::string_view capability, std::string_view title, std::string_view list) {
  core::Intent intent{.capability = std::string(capability), .spans = {{"title", std::string(title)}}};
  if (!list.empty()) intent.spans["list"] = list;
  return intent;
}

// The things that are named, to be put on the same list; none when one of them may be no thing.
Intents Added(const Behind& behind, std::string_view said) {
  const std::string_view list = words::Said(behind.command, "list");
  Intents intents;
  for (const std::string_view thing : words::Things(said, list, *behind.language.words)) {
    // One doubtful part drops them all: of "Butter" and "Zähne putzen" the second is a deed, so
    // Butter is not added either.
    if (!IsThing(behind, thing) || IsDeed(behind, thing)) return {};
    intents.push_back(OfList("list.add", thing, list));
  }
  return intents;
}

// Strikes off what was just put there, or read from there.
Intents TakenOff(const Behind& behind, std::string_view said) {
  static const Expression kArticle(R"((?i)^(?:the|die|den|das)\s+)");
  // Whole texts are compared below, so "die Eier" would not equal the title "Eier" with its
  // article.
  if (const std::optional<Match> article = kArticle.Find(said)) said.remove_prefix((*article)[0].size());
  for (const core::Action& action : behind.done) {
    const bool is_added = action.capability == "list.add";
    if (!is_added && action.capability != "query.list") continue;
    // What was added stands under title, what was read out under items. The first equal one wins,
    // and the removal takes its stored spelling and that action's list, so "eier" strikes off
    // "Eier".
    for (const std::string& title : action.params.Texts(is_added ? "title" : "items")) {
      if (text::EqualIgnoringCase(title, said)) return {OfList("list.remove", title, action.params.Text("list"))};
    }
  }
  return {};
}

// Needs done to hold list.add actions only, which AboutList checks before it calls Replaced. A
// single kUndo goes first, then each title is added again under the new list.
Intents Moved(const Behind& behind, std::string_view list) {
  Intents intents = {{.capability = kUndo}};
  for (const core::Action& action : behind.done) {
    intents.push_back(OfList("list.add", action.params.Text("title"), list));
  }
  return intents;
}

// "Butter", "Butter statt Brot", "keine Eier", "auf die Baumarktliste"
Intents Replaced(const Behind& behind) {
  static const Expression kNot(R"((?i)^(?:kein|keine|keinen|nicht|no|not)\s+(?P<old>.+?)[.!]*$)");
  static const Expression kInstead(
      R"((?i)^(?P<new>.+?),?\s+(?:statt|anstatt|nicht|instead\s+of|not)\s+(?P<old>.+?)[.!]*$)");
  static const Expression kNotThis(R"((?i)^\W*(?:(?:nein|no|oh)[,\s]+)*(?:nicht|not)\s+(?P<old>[^,]+),)");
  // The German name is one word, as in "Baumarktliste"; the English one takes one to three words
  // before "list", so "to my hardware store list" gives "hardware store list".
  static const Expression kList(R"((?i)^(?:auf\s+(?:die|den)|(?:(?:on|to)\s+)?(?:the|our|my))\s+)"
                                R"((?P<list>\pL*(?:liste|zettel)|(?:\pL+\s+){1,3}list)[.!]*$)");
  // A bare refusal ends here even when TakenOff finds nothing; it must not reach the undo below.
  if (const std::optional<Match> match = kNot.Find(behind.said)) return TakenOff(behind, (*match)["old"]);
  if (const std::optional<Match> match = kList.Find(behind.said)) return Moved(behind, (*match)["list"]);
  const std::optional<Match> both = kInstead.Find(behind.said);
  const std::optional<Match> first = kNotThis.Find(behind.request.text);  // "Nicht Brot, Butter"
  // What goes out is the thing that is named, or else the single action just done. A named thing
  // that is not found does not fall back to the undo, and with several actions and no name nothing
  // is chosen.
  Intents intents = both                      ? TakenOff(behind, (*both)["old"])
                    : first                   ? TakenOff(behind, (*first)["old"])
                    : behind.done.size() == 1 ? Intents{{.capability = kUndo}}
                                              : Intents();
  Intents added = Added(behind, both ? (*both)["new"] : text::TrimEnd(behind.said, " .!"));
  // A replacement needs both halves, or nothing is changed. With "Brot" just added, "Butter statt
  // Brot" gives list.remove for Brot, then list.add for Butter.
  if (intents.empty() || added.empty()) return {};
  std::ranges::move(added, std::back_inserter(intents));
  return intents;
}

bool IsOfList(const core::Action& action) {
  constexpr std::string_view kLists[] = {"list.add", "list.remove", "query.list"};
  return action.status == core::status::kDone && Contains(kLists, action.capability);
}

}  // namespace

std::vector<core::Intent> OnThatList(const Behind& behind) {
  // Each alternative fills the same group and takes as little as it can, so "Nimm die Eier wieder
  // runter" gives "Eier". A comma within the thing prevents a match, and a bare "nicht" needs an
  // article: "nicht die Eier" matches, "nicht Eier" does not.
  static const Expression kOff(
      R"((?i)^\s*(?:(?:streich|lösch|entfern|nimm)e?\s+(?:(?:die|den|das)\s+)?(?P<thing>[^.,]+?))"
      R"((?:\s+(?:bitte|wieder|doch))*(?:\s+(?:raus|runter|weg))?|)"
      R"((?:remove|delete|cross\s+off|take\s+off)\s+(?:the\s+)?(?P<thing>[^.,]+?)(?:\s+again)?|)"
      R"((?:take|cross)\s+(?:the\s+)?(?P<thing>[^.,]+?)\s+off(?:\s+again)?|)"
      R"((?:nicht|not)\s+(?P<thing>(?:die|den|das|the)\s+[^.,]+?))\s*[.!]*\s*$)");
  static const Expression kRead(
      R"((?i)^\s*(?:was\s+(?:steht|ist)\s+(?:(?:jetzt|alles|noch|da)\s+)*(?:drauf|darauf)|)"
      R"(lies\s+(?:(?:sie|mal|bitte)\s+)*vor|)"
      R"((?:what's|what\s+is)\s+on\s+(?:it|there)(?:\s+now)?|read\s+it(?:\s+out)?)\s*[.!?]*\s*$)");
  if (std::ranges::all_of(behind.done, IsOfList) && kRead.In(behind.request.text)) {
    core::Intent query{.capability = "query.list"};
    if (const std::string list = behind.done.back().params.Text("list"); !list.empty()) query.spans["list"] = list;
    return {std::move(query)};
  }
  const std::optional<Match> off = kOff.Find(behind.request.text);
  return off ? TakenOff(behind, (*off)["thing"]) : Intents();
}

std::vector<core::Intent> AboutList(const Behind& behind) {
  static const Expression kDismay(R"((?i)^\s*oh,?\s+(?:nein|nee|no)\b)");  // "Oh nein, Spinnen!"
  if (behind.instead && kDismay.In(behind.request.text)) return {};
  if (behind.said.empty() || !std::ranges::all_of(behind.done, IsOfList)) return {};
  if (!behind.instead) return Added(behind, behind.said);
  // Replaced undoes or strikes off what was added, so a correction behind list.remove or
  // query.list gives nothing.
  const auto adds = [](const core::Action& action) { return action.capability == "list.add"; };
  return std::ranges::all_of(behind.done, adds) ? Replaced(behind) : Intents();
}

std::vector<core::Intent> AboutTodo(const Behind& behind) {
  static const Expression kLead(R"((?i)^(?:ans?|to|about)\s+)");
  const std::optional<Match> lead = kLead.Find(behind.said);
  const std::string_view said = std::string_view(behind.said).substr(lead ? (*lead)[0].size() : 0);
  const bool is_one = behind.command.capability == "todo.create" && behind.done.size() == 1;
  if (!is_one || said.empty() || !IsThing(behind, said)) return {};
  const Intents named = behind.ByRules(Format("{}: {}", behind.is_english() ? "new task" : "neue Aufgabe", said));
  if (named.size() != 1 || named[0].capability != "todo.create") return {};
  // The copy keeps whatever else the first command said; only the title is exchanged. For a
  // correction the undo goes before it.
  core::Intent todo = behind.command;
  todo.spans["title"] = words::Said(named[0], "title");
  return behind.instead ? Intents{{.capability = kUndo}, std::move(todo)} : Intents{std::move(todo)};
}

}  // namespace kesp::pipeline
