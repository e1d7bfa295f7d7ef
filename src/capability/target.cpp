/*
 * Makes errors that carry a Failure, reads kind and finality back out of nested errors, and
 * compares the traits of a target with those needed. FailureKind and IsFinal visit the parts of an
 * error with Each: the first named kind wins, while a single final part makes the whole error
 * final. The table at the end lists which fields of a DeviceOutcome are written as JSON.
 */
#include "capability/target.h"

#include <cerrno>

#include "base/contains.h"
#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::capability {

Error Failed(std::string_view service, std::string_view kind, std::string_view message, bool final, int status) {
  const std::string http = status > 0 ? Format(" (HTTP {})", status) : "";
  return Error(Format("{}: {}{}: {}", service, kind, http, message), Failure(kind, final, status));
}

// The kind is worked out before the payload is replaced. A full disk is known only by its file
// error, so "disk_full" would be lost otherwise.
Error Final(const Error& error) { return Error(error.text(), Failure(FailureKind(error), true)); }

std::string FailureKind(const Error& error) {
  std::string kind;
  error.Each([&kind](const Error& part) {
    const Failure* failure = part.As<Failure>();
    // An empty kind does not count as found, so a later part can still name one.
    if (kind.empty() && failure != nullptr) kind = failure->kind;
  });
  if (!kind.empty()) return kind;
  const file::Failure* const disk = error.As<file::Failure>();
  if (disk != nullptr && disk->code == ENOSPC) return "disk_full";
  return error.Is<DeadlinePassed>() ? "timeout" : "";
}

bool IsFinal(const Error& error) {
  bool final = false;
  error.Each([&final](const Error& part) {
    const Failure* failure = part.As<Failure>();
    final = final || (failure != nullptr && failure->final);
  });
  return final;
}

std::vector<Trait> MissingTraits(const Target& target, const std::vector<Trait>& needs) {
  const std::vector<Trait> offered = target.Traits();
  std::vector<Trait> missing;
  for (const Trait& need : needs) {
    // A trait needed twice and lacking is listed twice.
    if (!Contains(offered, need)) missing.push_back(need);
  }
  return missing;
}

JSON_FIELDS(DeviceOutcome,
            Field("changed", &DeviceOutcome::changed, kOmitEmpty),
            Field("already", &DeviceOutcome::already, kOmitEmpty),
            Field("no_effect", &DeviceOutcome::no_effect, kOmitEmpty),
            Field("unavailable", &DeviceOutcome::unavailable, kOmitEmpty),
            Field("unverified", &DeviceOutcome::unverified, kOmitEmpty),
            Field("waited_ms", &DeviceOutcome::waited_ms))

}  // namespace kesp::capability
