// How services of language models fail.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "capability/target.h"

namespace kesp::models {

// The payload of a service's refusal. Its kind is "credit", "auth", "rate_limited", "server", "request" or "other".
struct Refused : capability::Failure {
  Refused(std::string_view kind, int http, std::string said) : Failure(kind, false, http), message(std::move(said)) {}

  std::string message;  // the service's own words, without our key
};

// What the service says in such an answer; empty when it says nothing in the usual form.
std::string Complaint(std::string_view body);

// The refusal that an answer of this status means. `key` is taken out of what the service says.
Error Refusal(std::string_view purpose, int status, std::string_view body, std::string_view key);

// One of the kinds above, "timeout" or "network"; "other" for what names none. The gravest of an error with several.
std::string KindOf(const Error& error);

// One error for all attempts of a role. It names the gravest kind first, so that capability::FailureKind gives it.
Error AllFailed(std::vector<Error> errors);

}  // namespace kesp::models
