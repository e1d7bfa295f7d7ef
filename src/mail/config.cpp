/*
 * Reads the mail file, refuses what contradicts itself and fills in what was left out.
 * Config::Load() maps the JSON through the tables at the end, then Complete() settles the
 * provider, the accounts and the limits in that order, because the check of an account depends on
 * the provider. Find() and ParseAccount() look accounts up afterwards; the latter counts on Load()
 * having left one usual account.
 */
#include "mail/config.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <set>
#include <system_error>
#include <utility>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::mail {
namespace {

using namespace std::chrono_literals;
using text::Quote;

// A word of which the file may use two; the first is the usual one.
Result<> Choose(std::string_view key, std::string_view usual, std::string_view other, std::string& word) {
  // An empty word counts as a key left out, so it takes the usual value instead of being refused.
  if (word.empty()) word = usual;
  if (word == usual || word == other) return {};
  return Error(Format("{} is \"{}\" or \"{}\", not {}", key, usual, other, Quote(word)));
}

// Checks one account against the provider, which must be settled by then. Under "memory" a google
// section is not looked at.
Result<> CheckAccount(const Config& config, const Account& account) {
  if (!account.signature.empty() && !account.signature_file.empty()) {
    return Error("signature or signature_file, not both");
  }
  std::error_code unreadable;
  const std::string& signature = account.signature_file;
  // The overload with an error code keeps a failing lookup from throwing. The home folder is
  // expanded for this check only; the account keeps the path as it was written.
  if (!signature.empty() && !std::filesystem::exists(file::ExpandHome(signature), unreadable)) {
    return Error("signature_file not readable");
  }
  if (config.provider != "gmail") return {};
  if (!account.google) return Error("provider gmail needs a \"google\" section");
  return Wrap("google", google::Check(*account.google));
}

// Needs at least one account, for front() below; Complete() refuses an empty list before it calls
// this.
Result<> CompleteAccounts(Config& config) {
  std::vector<Account>& accounts = config.accounts;
  // Views into the ids of the accounts, valid because the loop neither adds nor changes any.
  std::set<std::string_view> ids;
  for (const Account& account : accounts) {
    if (text::Trim(account.id).empty()) return Error("every account needs an id");
    // Ids are compared exactly, so "a" and "A" are two accounts.
    if (!ids.insert(account.id).second) return Error(Format("account {} listed twice", Quote(account.id)));
    TRY(Wrap("account " + account.id, CheckAccount(config, account)));
  }
  const auto usual = std::ranges::count(accounts, true, &Account::usual);
  if (usual > 1) return Error("only one account can be the default");
  // ParseAccount() uses the usual account without checking that there is one, so this rule must
  // hold for every loaded file.
  if (usual == 0) accounts.front().usual = true;
  return {};
}

// Zero and negative numbers count as not set: an overview of 500 becomes 50, new_days of -3
// becomes 14.
int64_t Bounded(int64_t limit, int64_t usual, int64_t most) { return std::min(limit > 0 ? limit : usual, most); }

void CompleteLimits(Config& config) {
  Limits& limits = config.limits;
  SearchLimits& search = config.search;
  AttachmentLimits& attachments = config.attachments;
  // The first column holds references, so the loop below writes straight into the config. The
  // others are the value for a limit that is not set and the highest one allowed.
  const struct {
    int64_t& limit;
    int64_t usual;
    int64_t most;
  } numbers[] = {
      {limits.overview, 20, 50},
      {limits.search_results, 10, 25},
      {limits.qa_threads, 5, 10},
      {limits.qa_chars, 1500, 6000},
      {limits.qa_total, 9000, 30'000},
      {limits.spoken_chars, 900, 4000},
      {limits.new_days, 14, 90},
      {search.inbox_days, 30, 365},
      {search.wide_days, 365, 3650},
      {search.wide_threads, 8, 15},
      {search.deep_threads, 20, 40},
      {search.deep_chars, 40'000, 120'000},
      {search.model_calls, 2, 4},
      {search.deep_model_calls, 2, 4},
      {attachments.max_bytes, 10 << 20, 25 << 20},
      {attachments.max_files, 3, 8},
      {attachments.max_pages, 20, 100},
      {attachments.deep_pages, 50, 200},
      {attachments.max_chars, 8000, 40'000},
  };
  for (const auto& [limit, usual, most] : numbers) limit = Bounded(limit, usual, most);
  // Comes after the loop because its usual value is the finished overview: with an overview of 500
  // and no max of its own, the briefing gets 50.
  config.briefing.max = Bounded(config.briefing.max, limits.overview, 50);

  const std::pair<DurationText&, Duration> times[] = {
      {search.deep_timeout, 45s},
      {config.timeout, 6s},
      {config.llm_timeout, 20s},
  };
  // These have a usual value but no upper bound, so a long timeout in the file stands.
  for (const auto& [time, usual] : times) {
    if (time <= Duration()) time = usual;
  }
  // Only exactly zero means unset here, unlike the times above: "-1s" stays as it is.
  if (search.deep_interim == Duration()) search.deep_interim = 2500ms;  // nobody waits for a negative one
}

// Fills in and checks the whole config, stopping at the first fault. The order decides which one
// is reported: an empty file gets "gmail" as provider and then fails for want of an account.
Result<> Complete(Config& config) {
  std::string& provider = config.provider;
  // A fixture alone is enough to choose "memory", so such a file need not name a provider.
  if (provider.empty()) provider = config.fixture.empty() ? "gmail" : "memory";
  if (provider != "gmail" && provider != "memory") {
    return Error(Format("provider {} (want gmail or memory)", Quote(provider)));
  }
  // Reached without a fixture only when the file names "memory" itself.
  if (provider == "memory" && config.fixture.empty()) return Error("provider memory needs a fixture");
  if (config.accounts.empty()) return Error("at least one account is required");
  TRY(Choose("mark_read", "never", "when_spoken", config.mark_read));
  TRY(Choose("deliver", "draft_first", "send", config.deliver));
  TRY(CompleteAccounts(config));
  CompleteLimits(config);
  return {};
}

}  // namespace

Result<Config> Config::Load(const std::string& path) {
  Config config = TRY(ReadSettings<Config>(path));
  TRY(Complete(config));
  // A relative fixture is taken from the folder of the mail file: "box.json" beside /etc/mail.json
  // becomes /etc/box.json. An absolute one is left alone.
  if (!config.fixture.empty() && !config.fixture.starts_with('/')) {
    config.fixture = file::Parent(file::ExpandHome(path)) + "/" + config.fixture;
  }
  return config;
}

// Wants the exact id, unlike ParseAccount(). The pointer leads into accounts and lasts only as
// long as that list is neither changed nor destroyed.
const Account* Config::Find(std::string_view account) const {
  const auto found = std::ranges::find(accounts, account, &Account::id);
  return found == accounts.end() ? nullptr : &*found;
}

// Compares the normalized words with the id, name and aliases of each account and takes the
// longest that fits. Between names of equal length the account listed first wins.
std::optional<std::string> Config::ParseAccount(std::string_view spoken) const {
  const std::string word = people::Normalize(spoken);
  // Dereferenced without a check, since Load() makes sure that one account is the usual one; a
  // Config put together by hand has to do the same.
  if (word.empty()) return std::ranges::find(accounts, true, &Account::usual)->id;

  // "Arbeitskonto" and "mein Konto Arbeit" both mean "Arbeit", unless an account has more of the words in its name.
  const Account* best = nullptr;
  // Starting at zero also rules out names that normalize to nothing, which would otherwise fit
  // every word.
  size_t length = 0;
  for (const Account& account : accounts) {
    std::vector<std::string> names = {account.id, account.name};
    names.insert(names.end(), account.aliases.begin(), account.aliases.end());
    for (const std::string& candidate : names) {
      const std::string name = people::Normalize(candidate);
      // At the start a part of a word is enough, so "Arbeitskonto" finds "Arbeit"; at the end a
      // space must come before the name, so "Heimarbeit" does not.
      const bool fits = word.starts_with(name) || word.ends_with(" " + name);
      // "Vereinskasse" begins with "Verein" as well, and the longer name has to win whichever
      // account comes first.
      if (!fits || name.size() <= length) continue;
      best = &account;
      length = name.size();
    }
  }
  return best == nullptr ? std::nullopt : std::optional(best->id);
}

// In this table and those below, kNoOtherKeys turns a misspelt key into an error instead of
// ignoring it, so a new member that the file may set needs its Field here. The key "default" fills
// the member usual, as a C++ member cannot bear that name.
JSON_FIELDS(Account, kNoOtherKeys,
            Field("id", &Account::id),
            Field("name", &Account::name),
            Field("aliases", &Account::aliases),
            Field("default", &Account::usual),
            Field("address", &Account::address),
            Field("from_name", &Account::from_name),
            Field("signature", &Account::signature),
            Field("signature_file", &Account::signature_file),
            Field("google", &Account::google))

JSON_FIELDS(Limits, kNoOtherKeys,
            Field("overview", &Limits::overview),
            Field("search_results", &Limits::search_results),
            Field("qa_threads", &Limits::qa_threads),
            Field("qa_chars", &Limits::qa_chars),
            Field("qa_total", &Limits::qa_total),
            Field("spoken_chars", &Limits::spoken_chars),
            Field("new_days", &Limits::new_days))

JSON_FIELDS(SearchLimits, kNoOtherKeys,
            Field("inbox_days", &SearchLimits::inbox_days),
            Field("wide_days", &SearchLimits::wide_days),
            Field("wide_threads", &SearchLimits::wide_threads),
            Field("deep_threads", &SearchLimits::deep_threads),
            Field("deep_chars", &SearchLimits::deep_chars),
            Field("model_calls", &SearchLimits::model_calls),
            Field("deep_model_calls", &SearchLimits::deep_model_calls),
            Field("ask_before_deep", &SearchLimits::ask_before_deep),
            Field("deep_interim", &SearchLimits::deep_interim),
            Field("deep_timeout", &SearchLimits::deep_timeout))

JSON_FIELDS(AttachmentLimits, kNoOtherKeys,
            Field("off", &AttachmentLimits::off),
            Field("max_bytes", &AttachmentLimits::max_bytes),
            Field("max_files", &AttachmentLimits::max_files),
            Field("max_pages", &AttachmentLimits::max_pages),
            Field("deep_pages", &AttachmentLimits::deep_pages),
            Field("max_chars", &AttachmentLimits::max_chars),
            Field("model_files", &AttachmentLimits::model_files))

JSON_FIELDS(BriefingLimits, kNoOtherKeys,
            Field("no_model", &BriefingLimits::no_model),
            Field("max", &BriefingLimits::max),
            Field("keywords", &BriefingLimits::keywords))

JSON_FIELDS(Config, kNoOtherKeys,
            Field("provider", &Config::provider),
            Field("fixture", &Config::fixture),
            Field("accounts", &Config::accounts),
            Field("mark_read", &Config::mark_read),
            Field("deliver", &Config::deliver),
            Field("tone", &Config::tone),
            Field("language", &Config::language),
            Field("limits", &Config::limits),
            Field("search", &Config::search),
            Field("attachments", &Config::attachments),
            Field("briefing", &Config::briefing),
            Field("timeout", &Config::timeout),
            Field("llm_timeout", &Config::llm_timeout),
            Field("newsletter_senders", &Config::newsletter_senders),
            Field("state_file", &Config::state_file))

}  // namespace kesp::mail
