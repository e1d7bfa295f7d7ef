// The browser page, which is one of the devices.
#pragma once

#include "base/http/handler.h"

namespace kesp::api {

void ShowPage(const Context& ctx, http::Incoming& request, http::Reply& reply);

}  // namespace kesp::api
