#include "pipeline/verify/message_request.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"

namespace kesp::pipeline::verify {
namespace {

using Tokens = std::span<const Token>;

// What belongs to a verb behind the recipient, and begins no text.
constexpr std::pair<std::string_view, std::string_view> kCompleted[] = {
    {"ask", "to"},        {"let", "know"}, {"richte", "aus"}, {"sag", "bescheid"},
    {"sage", "bescheid"}, {"teil", "mit"}, {"teile", "mit"},  {"tell", "to"},
};

// "Dr. Weber" is one name.
bool HasMarkBetween(const Scene& scene, size_t start, const Token& next) {
  return HasMark(Span{start, next.place.start}.In(scene.utterance.text), U",:;!?…–—-");
}

// "I'm" begins no name, as "I" does not.
bool BeginsText(const Scene& scene, const Token& token) {
  const std::string_view word = std::string_view(token.word).substr(0, token.word.find('\''));
  return scene.words["verify:recipient_stop"].Is(word) || scene.words["verify:self"].Is(word);
}

struct Recipient {
  Span place;
  bool is_sure = false;
  bool is_known = false;
};

// How many words a name has that is not sure: those with capital letters ("Frau Huber"), or after "my".
size_t CountOfName(const Scene& scene, Tokens words) {
  constexpr size_t kLongest = 3;
  size_t count = 1;
  for (; count < std::min(words.size(), kLongest); ++count) {
    const Token& last = words[count - 1];
    const Token& next = words[count];
    const bool goes_on =
        text::IsCapitalized(next.place.In(scene.utterance.text)) || scene.words["verify:possessive"].Is(last.word);
    if (!goes_on || BeginsText(scene, next) || HasMarkBetween(scene, last.place.end, next)) break;
  }
  return count;
}

// The person whose name begins with the first of these words. Where the model's person stands here, it ends there.
Recipient RecipientAt(Scene& scene, Tokens words, std::string_view person) {
  const size_t sure = PersonAt(scene, scene.utterance.text, words, core::PersonPurpose::kMessage);
  const size_t count = sure > 0 ? sure : CountOfName(scene, words);
  Recipient recipient{.place = {words.front().place.start, words[count - 1].place.end}, .is_sure = sure > 0};
  for (const Span& place : scene.Places(person)) {
    if (place.start >= recipient.place.end || place.end <= recipient.place.start) continue;
    recipient.is_known = true;
    recipient.place.end = recipient.is_sure ? std::max(place.end, recipient.place.end) : place.end;
  }
  return recipient;
}

// How many of these words may stand between recipient and text: "bitte", "mit" of "Teil Anna mit", "eine Nachricht".
size_t CountBetween(const Scene& scene, Tokens words) {
  const std::string& word = words.front().word;
  if (scene.words["verify:recipient_skip"].Is(word) || scene.words["verify:particle"].Is(word)) return 1;
  const bool is_noun = words.size() > 1 && scene.words["verify:message_verb"].Is(words[1].word);
  return is_noun && Contains(kDeterminers, word) ? 2 : 0;
}

// Goes on from the recipient to the text. What stands between them belongs to the text unless that plainly begins
// behind it: "Schreib Anna bitte, dass …", but "Schreib Anna bitte Milch mitbringen". False for "Let Anna in".
bool FindText(const Scene& scene, MessageRequest& request) {
  const Tokens behind = scene.utterance.Within({request.person.end, request.clause.end});
  bool is_complete = request.verb != "let";
  size_t end = request.person.end;  // of the words that were looked at
  request.text = end;
  for (size_t i = 0; i < behind.size();) {
    const Tokens rest = behind.subspan(i);
    const std::string_view next = rest.front().word;
    if (HasMarkBetween(scene, end, rest.front()) || scene.words["verify:reported"].Is(next)) break;
    const size_t channel = scene.words["verify:channel"].At(rest);
    const bool completes = next == "saying" || Contains(kCompleted, std::pair(request.verb, next));
    const size_t count = channel > 0 ? channel : completes ? 1 : CountBetween(scene, rest);
    if (count == 0) {
      request.is_parted = i > 0 && request.text == end;
      return is_complete;
    }
    i += count;
    end = behind[i - 1].place.end;
    if (channel > 0) request.channel = Span{rest.front().place.start, end}.In(scene.utterance.text);
    if (channel > 0 || completes) request.text = end;
    is_complete = is_complete || completes;
  }
  request.text = end;
  request.is_parted = true;
  return is_complete;
}

// "Schreib Anna, nein, Peter, dass …" goes to Peter, "Schreib Anna, nein, Peter kommt auch" to Anna.
void Correct(Scene& scene, MessageRequest& request, std::string_view person) {
  const std::string_view text = scene.utterance.text;
  const Span behind = {request.person.end, request.clause.end};
  const std::vector<Span> places = scene.words["verify:correction"].Find(behind.In(text));
  if (places.empty() || !WithoutMarks(behind.In(text).substr(0, places.front().start), U",").empty()) return;
  Tokens rest = scene.utterance.Within({behind.start + places.front().end, behind.end});
  while (!rest.empty() && scene.words["verify:correction_skip"].Is(rest.front().word)) rest = rest.subspan(1);
  if (rest.empty()) return;

  const Recipient recipient = RecipientAt(scene, rest, person);
  MessageRequest corrected = request;
  corrected.person = recipient.place;
  corrected.is_sure = recipient.is_sure;
  corrected.is_known = recipient.is_known;
  corrected.is_corrected = true;
  const bool is_name =
      recipient.is_sure || (text::IsCapitalized(recipient.place.In(text)) && !scene.InContent(recipient.place));
  if (is_name && FindText(scene, corrected) && corrected.is_parted) request = corrected;
}

// The request whose verb is the first of these words of a clause.
std::optional<MessageRequest> RequestAt(Scene& scene, const Span& clause, Tokens words, std::string_view person) {
  MessageRequest request{.clause = clause, .verb = words.front().word};
  const size_t verb_end = words.front().place.end;
  words = words.subspan(1);
  while (!words.empty() && scene.words["verify:recipient_skip"].Is(words.front().word)) words = words.subspan(1);
  if (words.empty() || HasMarkBetween(scene, verb_end, words.front())) return std::nullopt;

  const bool is_self = scene.words["verify:self"].Is(words.front().word);
  if (is_self ? scene.words["verify:ask_self"].Is(request.verb) : BeginsText(scene, words.front())) return std::nullopt;
  const Recipient recipient = RecipientAt(scene, words, person);
  request.person = recipient.place;
  request.is_sure = recipient.is_sure;
  request.is_known = recipient.is_known;
  if (!FindText(scene, request)) return std::nullopt;
  Correct(scene, request, person);

  constexpr std::string_view kAnd[] = {"and", "oder", "or", "und"};  // "Anna und Peter"
  const Tokens text = scene.utterance.Within({request.text, clause.end});
  const bool has_more = !request.is_parted && !text.empty() && Contains(kAnd, text.front().word);
  // "Schreib gute Nacht"
  const bool is_text =
      !request.is_sure && !request.is_known && (!request.is_parted || text.empty()) && scene.InContent(request.person);
  return has_more || is_text ? std::nullopt : std::optional(request);
}

// The request that a clause opens with. The recipient may stand behind a second word: "Schick eine Nachricht an Anna".
std::optional<MessageRequest> RequestIn(Scene& scene, const Span& clause, std::string_view person) {
  constexpr size_t kFarthest = 4;
  const words::Phrases& verbs = scene.words["verify:message_verb"];
  const Tokens words = WithoutLead(scene, scene.utterance.Within(clause));
  if (words.empty() || !verbs.Is(words.front().word)) return std::nullopt;
  for (size_t i = 0; i < std::min(words.size(), kFarthest); ++i) {
    if (i > 0 && HasMarkBetween(scene, words[i - 1].place.end, words[i])) break;
    if (!verbs.Is(words[i].word)) continue;
    if (auto request = RequestAt(scene, clause, words.subspan(i), person)) return request;
  }
  return std::nullopt;
}

// Whether these words end by taking back what was said before the next clause: "…, no wait, tell Anna …"
bool EndsInCorrection(const Scene& scene, const Span& part) {
  const std::string_view text = part.In(scene.utterance.text);
  const std::vector<Span> places = scene.words["verify:correction"].Find(text);
  return !places.empty() && std::ranges::all_of(words::Tokens(text.substr(places.back().end)), [&](const Token& token) {
    return scene.words["verify:correction_skip"].Is(token.word);
  });
}

}  // namespace

std::vector<MessageRequest> MessageRequests(Scene& scene, std::string_view person) {
  const std::vector<Span>& clauses = scene.clauses();
  std::vector<MessageRequest> requests;
  bool is_taken_back = false;  // the one before
  for (size_t i = 0; i < clauses.size(); ++i) {
    std::optional<MessageRequest> request = RequestIn(scene, clauses[i], person);
    if (request) request->is_corrected = request->is_corrected || is_taken_back;
    is_taken_back =
        request && i + 1 < clauses.size() && EndsInCorrection(scene, {request->person.end, clauses[i + 1].start});
    if (request && !is_taken_back) requests.push_back(*request);
  }
  return requests;
}

}  // namespace kesp::pipeline::verify
