/*
 * Answers a question from the mailbox in steps that read more and more. StepsOf picks the steps,
 * and for each of them Search finds threads, reads their mails within a budget of characters, asks
 * the model and has the reply verified. The first step that settles the question ends the search.
 * Attachments are read before the model is asked when the question or the mails call for them, or
 * afterwards when the mails alone did not answer. Counts and rules go into the caller's Answer
 * along the way, so a failed search still leaves there what it had used by then.
 */
#include "mail/ask.h"

#include <algorithm>
#include <set>

#include "base/contains.h"
#include "base/each_of.h"
#include "base/expression.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "capability/target.h"
#include "mail/letter.h"
#include "mail/ranking.h"
#include "mail/reply.h"
#include "mail/verify.h"

namespace kesp::mail {
namespace {

constexpr size_t kAtOnce = 4;  // requests to the mailbox

// One step of the search, and how much it reads.
struct Step {
  std::string_view name;
  int64_t threads;
  int64_t results;  // of each search
  int64_t chars;    // of each mail
  int64_t total;    // of all mails
  int64_t pages;    // of attachments
  int64_t attachment_chars;

  bool TakesAll() const { return name == "given" || name == "latest"; }  // also what does not look relevant
};

// Starts from the common limits and changes what the named step needs; "inbox" and "given" keep
// them as they are.
Step StepOf(std::string_view name, const Config& config) {
  const Limits& limits = config.limits;
  Step step = {.name = name,
               .threads = limits.qa_threads,
               .results = limits.search_results,
               .chars = limits.qa_chars,
               .total = limits.qa_total,
               .pages = config.attachments.max_pages,
               .attachment_chars = config.attachments.max_chars};
  if (name == "wide") step.threads = config.search.wide_threads;
  // Both are one, so the search itself brings no more than the newest candidate needs.
  if (name == "latest") step.threads = step.results = 1;
  if (name == "mail") step.threads = 1;
  if (name == "deep") {
    step.threads = config.search.deep_threads;
    // Never reads less of a mail than the common limit: 2000 is raised to 3000, 5000 stays.
    step.chars = std::max<int64_t>(step.chars, 3000);
    step.total = config.search.deep_chars;
    step.pages = config.attachments.deep_pages;
    step.attachment_chars *= 2;
  }
  return step;
}

// The first match wins: a question with queries of its own takes "given" even when it is also
// deep. Only a plain question has a second step to fall back on.
std::vector<std::string_view> StepsOf(const Question& question) {
  if (!question.queries.empty()) return {"given"};
  if (!question.thread.empty()) return {"mail"};
  if (question.deep) return {"deep"};
  if (question.plan.latest) return {"latest"};
  return {"inbox", "wide"};
}

// An attachment counts only when DocumentKind names a kind for its name and type.
bool HasDocument(const Message& message) {
  return std::ranges::any_of(message.attachments, [](const Attachment& attachment) {
    return !DocumentKind(attachment.name, attachment.mime).empty();
  });
}

// Whether a mail leaves to its attachment what it has to say.
bool PointsToAttachment(const Message& message) {
  // Built once, at the first call. It ignores case and matches at word boundaries, so a cue inside
  // a longer word does not count.
  static const Expression kCue(
      "(?i)\\b(?:anbei|im anhang|in der anlage|als anlage|anhängend|beigefügt|beiliegend|siehe anlage|attached"
      "|attachment|enclosed|please find)\\b");
  constexpr size_t kFewCharacters = 200;
  // The length is that of the letter as Read extracts it, while the cue is looked for in the whole
  // text of the message.
  return HasDocument(message) && (text::CountCharacters(Read(message).text) < kFewCharacters || kCue.In(message.text));
}

// One question on its way from the narrowest step to the widest.
class Search final {
 public:
  Search(const Context& ctx, const Service& service, const Question& question, Answer& answer)
      : ctx_(ctx), service_(service), question_(question), answer_(answer), budget_(answer.budget) {}

  Result<> Run();

 private:
  // Whether this step answers the question, or asks one back.
  Result<bool> Take(const Step& step);

  // The threads that may hold the answer, the best first, each once in all steps.
  Result<std::vector<std::string>> FindThreads(const Step& step);
  Result<std::vector<Message>> FindMessages(const Step& step);

  // Their mails, as much of them as the step reads.
  Result<std::vector<Excerpt>> ReadThreads(const Step& step, const std::vector<std::string>& threads);
  // `room` is the number of characters left for the whole step; each thread takes its share from
  // it.
  std::vector<Excerpt> ReadThread(const Step& step, const std::vector<Message>& thread, int64_t& room) const;
  std::string LetterOf(const Message& message, size_t characters) const;

  bool WantsAttachments(const Step& step, const std::vector<Excerpt>& mails) const;
  std::vector<Document> ReadAttachments(const Step& step, const std::vector<Excerpt>& mails);

  const Context& ctx_;
  const Service& service_;
  const Question& question_;
  Answer& answer_;
  // Refers into answer_, so what AskModel changes there is seen by the checks of the budget here.
  Budget& budget_;
  std::set<std::string> shown_;  // threads that the model saw
  bool needs_deeper_ = false;    // it said so
};

Result<> Search::Run() {
  const Config& config = service_.config();
  const std::vector<std::string_view> steps = StepsOf(question_);
  const bool is_deep = steps.front() == "deep";
  // Set before the first step, as the loop and the second request in Take both compare against it.
  budget_.max_calls = is_deep ? config.search.deep_model_calls : config.search.model_calls;
  if (is_deep) answer_.rules.push_back("V52:deep after a yes");
  // With nothing to look for, this is a success with an answer that found nothing, not a failure.
  if (question_.plan.empty() && question_.queries.empty() && question_.thread.empty()) return {};

  for (const std::string_view name : steps) {
    // Leaves the loop rather than the method, so that the offer of a deeper search is still
    // decided.
    if (budget_.model_calls >= budget_.max_calls) break;
    budget_.tier = name;
    budget_.tiers.emplace_back(name);
    const bool is_done = TRY(Take(StepOf(name, config)));
    if (is_done) return {};
  }
  // Reached only when no step settled the question. The offer is made on the common path alone,
  // when no mail was read or when the model asked for more.
  answer_.offer_deep = steps.front() == "inbox" && (answer_.considered == 0 || needs_deeper_);
  return {};
}

Result<bool> Search::Take(const Step& step) {
  // The limits of the step are noted before they are used, so they also stand in the answer when
  // the step finds nothing.
  budget_.max_threads = step.threads;
  const std::vector<std::string> threads = TRY(FindThreads(step));
  // False sends Run on to the next step without spending a request to the model.
  if (threads.empty()) return false;

  budget_.max_chars = step.total;
  budget_.max_pages = step.pages;
  std::vector<Excerpt> mails = TRY(ReadThreads(step, threads));
  if (mails.empty()) return false;

  Shown shown = {.mails = std::move(mails)};
  // Remembered because it also rules out the second request below: these attachments have then
  // been read already.
  const bool at_once = WantsAttachments(step, shown.mails);
  if (at_once) shown.documents = ReadAttachments(step, shown.mails);
  Reply reply = TRY(AskModel(ctx_, service_, question_, shown, answer_));

  const bool may_stand_there = reply.needs_deeper || !question_.plan.fact.empty();
  // A second request needs a reason to expect more, namely a fact that was asked for or the
  // model's own hint, and a call left in the budget.
  if (!reply.found && !at_once && may_stand_there && budget_.model_calls < budget_.max_calls) {
    shown.documents = ReadAttachments(step, shown.mails);
    // Without a document the model would see the same mails again, so the first reply stands.
    if (!shown.documents.empty()) {
      answer_.rules.push_back("V53:attachment read because the mail did not answer");
      Reply second = TRY(AskModel(ctx_, service_, question_, shown, answer_));
      reply = std::move(second);
    }
  }
  const bool is_done = Verify(reply, question_, shown, service_.zone(), answer_);
  // Comes after Verify, which is given answer_. The hint is kept across steps, so a later one
  // without it does not erase it.
  needs_deeper_ |= !answer_.found && reply.needs_deeper;
  return is_done;
}

Result<std::vector<std::string>> Search::FindThreads(const Step& step) {
  // The thread is known, so there is neither a search nor a ranking.
  if (step.name == "mail") return std::vector{question_.thread};
  const std::vector<Message> messages = TRY(FindMessages(step));
  std::vector<std::string> threads;
  for (const Candidate& candidate : Rank(question_.plan, messages, service_.now())) {
    // The limit is checked before the thread is marked as shown. What does not fit now, or is
    // skipped as irrelevant, remains open to a later step.
    if (threads.size() == static_cast<size_t>(step.threads)) break;
    if (!candidate.relevant && !step.TakesAll()) continue;
    // Several mails of one thread are several candidates; the insertion fails for the second,
    // which therefore takes no place from another thread.
    if (shown_.insert(candidate.thread).second) threads.push_back(candidate.thread);
  }
  return threads;
}

Result<std::vector<Message>> Search::FindMessages(const Step& step) {
  std::vector<Query> queries = question_.queries;
  // Queries that came with the question replace those made from the plan.
  if (queries.empty()) queries = Queries(question_.plan, step.name, service_.config().search);
  // A query that yields no search text is dropped before counting, so `searched` holds what is
  // really sent.
  std::erase_if(queries, [](const Query& query) { return GmailSearch(query).empty(); });
  answer_.searched += static_cast<int64_t>(queries.size());
  budget_.queries += static_cast<int64_t>(queries.size());

  const bool wants_own = std::ranges::any_of(queries, &Query::sent);
  std::vector<Message> messages = TRY(service_.provider().SearchAll(service_.Patient(ctx_), question_.account, queries,
                                                                    static_cast<size_t>(step.results)));
  // One query for sent mail is enough to keep the user's own mails from all queries. They are
  // removed after the search, so fewer than step.results may remain.
  std::erase_if(messages, [wants_own](const Message& message) { return message.own && !wants_own; });
  return messages;
}

Result<std::vector<Excerpt>> Search::ReadThreads(const Step& step, const std::vector<std::string>& threads) {
  const Context patient = service_.Patient(ctx_);
  // Threads are fetched up to four at a time; the room for characters is handed out afterwards,
  // one thread after the other.
  std::vector<Result<std::vector<Message>>> all = EachOf<std::vector<Message>>(
      patient, threads.size(), kAtOnce,
      [&](const Context& ctx, size_t i) { return service_.provider().Thread(ctx, question_.account, threads[i]); });
  std::vector<Excerpt> mails;
  int64_t room = step.total;
  for (Result<std::vector<Message>>& thread : all) {
    // A missing thread is passed over, while any other failure ends the whole search.
    if (!thread && capability::FailureKind(thread.error()) == "not_found") continue;  // it has gone meanwhile
    const std::vector<Message> messages = TRY(std::move(thread));
    // Also counts a thread that adds no mail because the room is used up or its mails are filtered
    // out.
    ++budget_.threads;
    std::ranges::move(ReadThread(step, messages, room), std::back_inserter(mails));
  }
  answer_.considered += static_cast<int64_t>(mails.size());
  budget_.messages += static_cast<int64_t>(mails.size());
  // What is gone from the room is what was read, so this never exceeds step.total.
  budget_.chars += step.total - room;
  return mails;
}

std::vector<Excerpt> Search::ReadThread(const Step& step, const std::vector<Message>& thread, int64_t& room) const {
  constexpr size_t kLast = 3;  // of a thread, which belong to each of its mails
  const Plan& plan = question_.plan;
  const bool is_one = step.name == "mail";
  // Newsletters are left out unless a single thread was asked for or the plan names a sender, who
  // may be the one that sends them.
  const bool wants_newsletters = is_one || !plan.senders.empty() || !plan.sender_names.empty();
  std::vector<Excerpt> mails;
  // Goes from the last mail to the first, so when the room runs out it is the front of the thread
  // that is missing.
  for (size_t i = thread.size(); i-- > 0 && room > 0;) {
    const Message& message = thread[i];
    if (message.kind == "newsletter" && !wants_newsletters) continue;
    // In a thread of ten mails these are the places 7, 8 and 9; in one of up to three, all of
    // them.
    const bool is_near = i + kLast >= thread.size();
    if (is_one && !question_.message.empty() && message.id != question_.message && !is_near) continue;
    std::string text = LetterOf(message, static_cast<size_t>(std::min(step.chars, room)));
    mails.push_back(ExcerptOf(message, std::move(text), service_.zone()));
    // The block is charged, not just the text within it, and may be longer than the room: with 100
    // left and a block of 130 the room becomes 0, not negative.
    room -= std::min(room, static_cast<int64_t>(text::CountCharacters(mails.back().block)));
  }
  return mails;
}

std::string Search::LetterOf(const Message& message, size_t characters) const {
  constexpr std::string_view kInSignatures[] = {"address", "phone", "iban"};
  const Letter letter = Read(message);
  // The signature is added only for facts that tend to stand there; otherwise the text gets the
  // full length.
  if (letter.signature.empty() || !Contains(kInSignatures, question_.plan.fact)) {
    return text::Truncate(letter.text, characters);
  }
  // Of 3000 characters the signature gets at most 1000. If it needs 400, the text keeps 2600; the
  // line break comes on top.
  const std::string signature = text::Truncate(letter.signature, characters / 3);
  // The cap keeps the subtraction below from wrapping around, as both numbers are unsigned.
  const size_t taken = std::min(characters, text::CountCharacters(signature));
  return text::Truncate(letter.text, characters - taken) + "\n" + signature;
}

bool Search::WantsAttachments(const Step& step, const std::vector<Excerpt>& mails) const {
  const bool is_about_them = question_.plan.attachment || step.name == "deep";
  // One such mail is enough, and ReadAttachments is then given all mails. When the question is
  // about attachments or the step is deep, any document will do; otherwise a fact must be wanted
  // and the mail must point to its attachment.
  return std::ranges::any_of(mails, [&](const Excerpt& mail) {
    return is_about_them ? HasDocument(mail.message) : !question_.plan.fact.empty() && PointsToAttachment(mail.message);
  });
}

std::vector<Document> Search::ReadAttachments(const Step& step, const std::vector<Excerpt>& mails) {
  std::vector<Message> messages;
  // Copied, because the excerpts are still needed for the request to the model.
  for (const Excerpt& mail : mails) messages.push_back(mail.message);
  const Config& config = service_.config();
  Documents documents =
      ReadDocuments(ctx_, service_.provider(), config, question_.account, messages,
                    {.files = config.attachments.max_files, .pages = step.pages, .characters = step.attachment_chars});
  budget_.attachments += std::ssize(documents.read);
  budget_.pages += documents.pages;
  if (!documents.read.empty()) answer_.rules.push_back("V53");
  // Copied before the return moves the same documents out to the caller; the other way round the
  // answer would receive none.
  answer_.documents.insert(answer_.documents.end(), documents.read.begin(), documents.read.end());
  std::ranges::move(documents.skipped, std::back_inserter(answer_.skipped));
  return std::move(documents.read);
}

}  // namespace

// The names in JSON are independent of the members: `documents` is written as "docs".
JSON_FIELDS(Budget,
            Field("tier", &Budget::tier),
            Field("tiers", &Budget::tiers, kOmitEmpty),
            Field("queries", &Budget::queries),
            Field("threads", &Budget::threads),
            Field("messages", &Budget::messages),
            Field("chars", &Budget::chars),
            Field("attachments", &Budget::attachments, kOmitEmpty),
            Field("pages", &Budget::pages, kOmitEmpty),
            Field("model_calls", &Budget::model_calls),
            Field("tokens_est", &Budget::tokens_est),
            Field("max_threads", &Budget::max_threads),
            Field("max_chars", &Budget::max_chars),
            Field("max_calls", &Budget::max_calls),
            Field("max_pages", &Budget::max_pages, kOmitEmpty))

JSON_FIELDS(Answer,
            Field("found", &Answer::found),
            Field("text", &Answer::text, kOmitEmpty),
            Field("sources", &Answer::sources, kOmitEmpty),
            Field("citations", &Answer::citations, kOmitEmpty),
            Field("confidence", &Answer::confidence, kOmitEmpty),
            Field("model_read", &Answer::model_read, kOmitEmpty),
            Field("clarify", &Answer::clarify, kOmitEmpty),
            Field("offer_deep", &Answer::offer_deep, kOmitEmpty),
            Field("docs", &Answer::documents, kOmitEmpty),
            Field("skipped", &Answer::skipped, kOmitEmpty),
            Field("considered", &Answer::considered),
            Field("searched", &Answer::searched),
            Field("rules", &Answer::rules, kOmitEmpty),
            Field("budget", &Answer::budget))

Result<> Ask(const Context& ctx, const Service& service, const Question& question, Answer& answer) {
  // Search adds to the counts it finds, so an Answer used before must start afresh. This comes
  // before the check of the model, so that failure leaves an empty answer too.
  answer = {};
  if (service.model() == nullptr) return Failed("not_configured", "no model for the mail role", true);
  return Search(ctx, service, question, answer).Run();
}

}  // namespace kesp::mail
