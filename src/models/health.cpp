/*
 * Keeps the latest state of each role and logs when it changes. Successes and failures update the
 * role's entry under the mutex and write to the log after releasing it, from copies. The set of
 * logged kinds keeps a repeated failure quiet until a success clears it for that role.
 */
#include "models/health.h"

#include <utility>

#include "base/context.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "models/failure.h"

namespace kesp::models {

JSON_FIELDS(RoleHealth,
            Field("status", &RoleHealth::status),
            Field("last_ok", &RoleHealth::last_ok, kOmitUnset),
            Field("last_failure", &RoleHealth::last_failure, kOmitUnset),
            Field("kind", &RoleHealth::kind, kOmitEmpty),
            Field("http", &RoleHealth::http, kOmitEmpty),
            Field("failures", &RoleHealth::failures),
            Field("message", &RoleHealth::message, kOmitEmpty))

void Health::Succeeded(std::string_view role) {
  const Time now = now_();
  std::unique_lock lock(mutex_);
  RoleHealth& health = roles_[std::string(role)];
  health.status = "ok";
  health.last_ok = now;
  // Takes the count and resets it in one step, so after three failures the first success logs 3
  // and the next one logs nothing.
  const int64_t failures = std::exchange(health.failures, 0);
  std::erase_if(told_, [&](const auto& told) { return told.first == role; });
  lock.unlock();
  if (failures > 0) log::Info("provider answers again", {{"role", role}, {"failures", failures}});
}

void Health::Failed(std::string_view role, const Error& error) {
  if (error.Is<Cancelled>()) return;
  const Time now = now_();
  const Refused* refused = error.As<Refused>();
  std::unique_lock lock(mutex_);
  RoleHealth& health = roles_[std::string(role)];
  const std::string kind = KindOf(error);
  // True only for a pair that is new: timeout, timeout, auth gives two warnings, the second with 3
  // in a row.
  const bool is_news = told_.emplace(role, kind).second;
  health.status = "failing";
  health.last_failure = now;
  health.kind = kind;
  // Reset for failures without a refusal, or a timeout would show the status of an earlier one.
  health.http = refused != nullptr ? refused->status : 0;
  health.message = refused != nullptr ? refused->message : "";
  ++health.failures;
  // Copied under the lock, since another thread may change the entry once it is released.
  const RoleHealth noted = health;
  lock.unlock();

  if (!is_news) return;
  log::Warn("provider failure", {{"role", role},
                                 {"kind", noted.kind},
                                 {"http", noted.http},
                                 {"in_a_row", noted.failures},
                                 {"message", noted.message.empty() ? error.text() : noted.message}});
}

std::map<std::string, RoleHealth> Health::Roles() const {
  // Held until the copy is made, so callers get a state that no longer changes.
  const std::unique_lock lock(mutex_);
  return roles_;
}

}  // namespace kesp::models
