/*
 * Finds out who is meant by a spoken name and how certain that is. Resolve first turns away empty
 * names and references to somebody mentioned before, then answers self words from the speaker
 * alone. For other names it gathers the best stage of each entry from exact and similar searches,
 * turns the stages into scored candidates and adds what the query says for or against them. Best
 * sorts these and keeps a few, and Grade, which relies on that order, names one entity or leaves
 * the choice open.
 */
#include <algorithm>
#include <string>
#include <tuple>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "people/directory.h"
#include "people/phonetic.h"
#include "people/similarity.h"
#include "people/words.h"

namespace kesp::people {
namespace {

using Words = std::span<const std::string>;

constexpr size_t kMaxCandidates = 5;

// Scores and leads over the second candidate, in hundredths.
constexpr int kWeakest = 40;
constexpr int kSure = 90;
constexpr int kLikely = 75;  // out of reach for who merely sounds the same, whatever else speaks for them
constexpr int kSureLead = 15;
constexpr int kLikelyLead = 10;
constexpr int kTwinLead = 20;

Resolution NotUnderstood(Stage stage, std::string reason) {
  return {nullptr, core::certainty::kNotUnderstood, stage, {}, std::move(reason)};
}

// Whether the words point at somebody mentioned before instead of naming them.
bool IsReference(Words words) {
  // A pronoun counts only when it is the whole text, a recency word wherever it stands.
  return (words.size() == 1 && Contains(kPronouns, words.front())) ||
         std::ranges::any_of(words, [](std::string_view word) { return Contains(kRecencyWords, word); });
}

Words WithoutFillers(Words words) {
  // Only fillers at the front go; one between other words stays. The result is a view into the
  // caller's words and is empty when all were fillers.
  const auto first = std::ranges::find_if_not(words, [](std::string_view word) { return Contains(kFillers, word); });
  return {first, words.end()};
}

// The name without possessives and titles; a title stays where nothing else was said ("meine Frau").
std::string BareName(Words words) {
  std::vector<std::string> named, untitled;
  std::ranges::copy_if(words, std::back_inserter(named),
                       [](std::string_view word) { return !Contains(kPossessives, word); });
  std::ranges::copy_if(named, std::back_inserter(untitled),
                       [](std::string_view word) { return !Contains(kTitles, word); });
  // Words that are all possessives leave both lists empty and give an empty name.
  return text::Join(untitled.empty() ? named : untitled, " ");
}

bool IsWanted(const Entity& entity, std::string_view kind) {
  // Companies pass where a person is wanted, because Candidates puts their contacts in their
  // place. A company without contacts stays a candidate itself.
  return kind.empty() || entity.kind == kind || (kind == kind::kPerson && entity.kind == kind::kCompany);
}

// What speaks for or against somebody beside the name.
int Bonus(const Entity& entity, const Query& query) {
  // Between -30 and 20 in all, added to the score without a cap. Having been mentioned recently
  // helps entities of each kind, the rest concerns persons only.
  int bonus = Contains(query.recent, entity.id) ? 10 : 0;
  if (entity.kind != kind::kPerson) return bonus;
  if (query.purpose == core::PersonPurpose::kMessage && !entity.roles.empty()) bonus += 10;
  if (query.purpose == core::PersonPurpose::kAssign) {
    // Asked first, so somebody who is both team member and customer gains 10. A customer who was
    // mentioned recently ends at 10 - 30 = -20.
    if (entity.HasRole(role::kTeam) || entity.HasRole(role::kSelf)) {
      bonus += 10;
    } else if (entity.HasRole(role::kCustomer) || entity.HasRole(role::kSupplier)) {
      bonus -= 30;
    }
  }
  return bonus;
}

struct Ranked {
  Candidate candidate;
  double likeness;

  // Negated values sort the highest first. Equal scores go to the better stage, then to the name
  // most like the spoken one; the id comes last, so that ties do not hang on the order of the
  // entries.
  auto Order() const {
    return std::tuple(-candidate.score, candidate.stage, -likeness, std::string_view(candidate.entity->id));
  }
};

std::vector<Candidate> Best(std::span<const Candidate> candidates, std::string_view name) {
  std::vector<Ranked> ranked;
  ranked.reserve(candidates.size());
  for (const Candidate& candidate : candidates) {
    ranked.push_back({candidate, JaroWinkler(name, Normalize(candidate.entity->name))});
  }
  const size_t count = std::min(ranked.size(), kMaxCandidates);
  // Sorts only the places that are returned; `count` keeps the middle within the list when there
  // are fewer than five.
  std::ranges::partial_sort(ranked, ranked.begin() + static_cast<ptrdiff_t>(count), {}, &Ranked::Order);

  std::vector<Candidate> best;
  for (size_t i = 0; i < count; ++i) best.push_back(ranked[i].candidate);
  return best;
}

// Whether somebody was called by a name of theirs, not by one that merely resembles it.
bool IsNamed(Stage stage) { return stage >= Stage::kExact && stage <= Stage::kLearnedAlias; }

// Decides how clearly the first of the candidates, best first, is meant.
Resolution Grade(std::vector<Candidate> candidates) {
  if (candidates.empty() || candidates.front().score < kWeakest) {
    Resolution nobody = NotUnderstood(Stage::kNone, "no candidate");
    // Weak candidates are still handed back, so the caller can see who came nearest.
    nobody.candidates = std::move(candidates);
    return nobody;
  }
  // From here on a weak candidate can no longer count as the second.
  std::erase_if(candidates, [](const Candidate& candidate) { return candidate.score < kWeakest; });

  // Copies, because the list is moved into the resolution below while both are still needed.
  const Candidate top = candidates.front();
  const Candidate second = candidates.size() > 1 ? candidates[1] : Candidate{};
  // A second who sounds and is spelt like the spoken name may be the one who was really meant, so
  // a larger lead is asked for. With 100 against 82 the lead of 18 would do otherwise, but a twin
  // needs 20 and the outcome stays ambiguous.
  const bool is_twin = second.stage == Stage::kPhoneticFuzzy && top.stage != Stage::kPhoneticFuzzy;
  const std::string note = is_twin ? "; phonetic twin " + second.entity->name : "";
  const int lead = top.score - second.score;

  Resolution resolution{nullptr, core::certainty::kAmbiguous, top.stage, std::move(candidates), ""};
  // With 92 against 80 the lead of 12 is too small to be sure, but enough for an assumption,
  // unless the second was called by a name of their own. That last condition does not apply to the
  // sure case.
  if (top.score >= kSure && lead >= (is_twin ? kTwinLead : kSureLead)) {
    resolution.entity = top.entity;
    resolution.certainty = core::certainty::kSure;
  } else if (top.score >= kLikely && lead >= (is_twin ? kTwinLead : kLikelyLead) && !IsNamed(second.stage)) {
    resolution.entity = top.entity;
    resolution.certainty = core::certainty::kRelevant;
    resolution.reason = "assumption" + note;
  } else {
    resolution.reason = "candidates too close or too weak" + note;
  }
  return resolution;
}

}  // namespace

Resolution Directory::Resolve(std::string_view name, std::string_view kind, const Query& query) const {
  const std::vector<std::string> words = Tokens(name);
  if (words.empty()) return NotUnderstood(Stage::kNone, "empty name");
  if (IsReference(words)) {
    return NotUnderstood(Stage::kPronoun, "reference to an earlier object; resolve via the action log");
  }
  const Words core_words = WithoutFillers(words);
  const std::string spoken = text::Join(words, " ");
  const std::string core = text::Join(core_words, " ");
  // Both forms are tried, since a self word may itself begin with a filler. Neither `kind` nor the
  // rest of the query matters from here.
  if (Contains(kSelfWords, core) || Contains(kSelfWords, spoken)) return ResolveSelf(query.speaker);

  const std::string bare = BareName(core_words);
  // Holders in the index are places in `entities_`, so there is one slot for each. The searches
  // below all write into this list.
  NameIndex::Found found(entities_.size(), Stage::kNone);
  // The fuller forms come along because a stored name may itself contain a filler, possessive or
  // title.
  for (const std::string& form : {spoken, core, bare}) names_.FindExact(form, found);
  names_.FindSimilar(core, found);
  if (bare != core) names_.FindSimilar(bare, found);

  std::vector<Candidate> candidates = Candidates(found, kind);
  // Added only after companies have given way, so contacts are judged by their own roles and not
  // by those of the company.
  for (Candidate& candidate : candidates) candidate.score += Bonus(*candidate.entity, query);
  return Grade(Best(candidates, bare));
}

Resolution Directory::ResolveSelf(std::string_view speaker) const {
  if (speaker.empty()) return NotUnderstood(Stage::kSelf, "self reference but speaker unknown");
  const Entity* self = Get(speaker);
  if (self == nullptr || !self->active) return NotUnderstood(Stage::kSelf, "speaker not in directory");
  // The speaker is the only candidate, so no lead has to be weighed and Grade is not needed.
  return {self, core::certainty::kSure, Stage::kSelf, {{self, Score(Stage::kSelf), Stage::kSelf}}, ""};
}

// Where a person is wanted, a company gives way to its contacts. They come after everybody who was named, so that the
// outcome does not depend on the order of the entries: a contact who was named just as well keeps that stage.
std::vector<Candidate> Directory::Candidates(const NameIndex::Found& found, std::string_view kind) const {
  // A slot for each entity keeps a person from being listed twice, however many ways lead there.
  std::vector<Candidate> reached(entities_.size());
  std::vector<size_t> companies;
  for (size_t i = 0; i < entities_.size(); ++i) {
    if (found[i] == Stage::kNone || !IsWanted(entities_[i], kind)) continue;
    if (kind == kind::kPerson && entities_[i].kind == kind::kCompany && !contacts_[i].empty()) {
      companies.push_back(i);
    } else {
      reached[i] = {&entities_[i], Score(found[i]), found[i]};
    }
  }
  for (const size_t company : companies) {
    const int score = Score(found[company]);
    for (const size_t contact : contacts_[company]) {
      // Only a higher score replaces, so of several companies with equal scores the first one
      // counts. All contacts of one company get the same score, and it is left to the bonus to set
      // them apart.
      if (score > reached[contact].score) reached[contact] = {&entities_[contact], score, Stage::kCompanyContact};
    }
  }
  // Slots without an entity must go: Resolve and Best follow the pointer unchecked.
  std::erase_if(reached, [](const Candidate& candidate) { return candidate.entity == nullptr; });
  return reached;
}

}  // namespace kesp::people
