/*
 * Supplies a dialer that writes to the log instead of dialling, the JSON table of Call, and the
 * answer of dialers that cannot announce. The dry run implements announcements too, so both kinds
 * of call can be played through up to the id they return. The base Announce returns an error, in
 * step with the default CanAnnounce of false.
 */
#include "calls/dialer.h"

#include <atomic>

#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"
#include "calls/callee.h"

namespace kesp::calls {
namespace {

class DryRun final : public Dialer {
 public:
  std::string Name() const override { return "dry-run"; }
  bool CanAnnounce() const override { return true; }
  bool IsDryRun() const override { return true; }

  Result<std::string> Dial(const Context&, const Call& call) override {
    // The number reaches the log through Masked, not as it was passed in.
    log::Info("call (dry run, nothing dialed)",
              {{"contact", call.contact}, {"number", Masked(call.number)}, {"key", call.key}});
    // Raised before it is read, so the first id is "dry-run-1".
    return Format("dry-run-{}", ++dialled_);
  }

  Result<std::string> Announce(const Context&, const Announcement& announcement) override {
    log::Info("announcement call (dry run, nothing dialed)", {{"text", announcement.text}, {"key", announcement.key}});
    return Format("dry-run-announce-{}", ++announced_);
  }

 private:
  // Atomic because many requests may dial at once; two calls on one object never get the same
  // number.
  std::atomic<int> dialled_ = 0;
  std::atomic<int> announced_ = 0;
};

}  // namespace

JSON_FIELDS(Call, Field("key", &Call::key), Field("number", &Call::number), Field("contact", &Call::contact),
            Field("contact_id", &Call::contact_id), Field("source", &Call::source))

Result<std::string> Dialer::Announce(const Context&, const Announcement&) { return Error("dialer cannot announce"); }

std::shared_ptr<Dialer> MakeDryRun() { return std::make_shared<DryRun>(); }

}  // namespace kesp::calls
