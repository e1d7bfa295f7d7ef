// The HTTP API of the devices.
#pragma once

#include "api/call.h"
#include "api/tokens.h"
#include "base/http/router.h"

namespace kesp::api {

struct Route;

class Api final {
 public:
  // What `components` refer to outlives this.
  Api(const Devices& devices, Components components);

  Api(const Api&) = delete;
  Api& operator=(const Api&) = delete;

  // Answers one request. Any number may be answered at once.
  void Serve(const Context& ctx, http::Incoming& request, http::Reply& reply) const;

  // Every door asks the same ones.
  RequestIds& ids() { return state_.ids; }

 private:
  Result<const Device*> Admit(const Route& route, const http::Incoming& request) const;
  Answer Follow(const Route& route, const Context& ctx, http::Incoming& request, http::Reply& reply);
  void ShowHealth(const http::Incoming& request, http::Reply& reply) const;

  const Components components_;
  const Tokens tokens_;
  State state_;
  http::Router router_;
};

}  // namespace kesp::api
