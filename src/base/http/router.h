// Finds the handler for a request by its method and path.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/http/handler.h"

namespace kesp::http {

// A handler itself. Routes are added before it serves; then it may be called from any number of threads.
class Router final {
 public:
  // `pattern` is a method and a path, as in "GET /v1/cards/{id}"; without a method it takes every one, and GET takes
  // HEAD as well. {id} stands for one part of the path that is not empty. A path that ends in "/" takes everything
  // below it, too; "/{$}" at the end takes the path with that slash alone. Where several patterns fit, the more
  // specific one answers, whatever their order.
  void Add(std::string_view pattern, Handler handler);

  // Gives `prefix` and everything below it to `handler`, which sees the path without the prefix.
  void Mount(std::string_view prefix, Handler handler);

  // Answers 404 for a path that no pattern fits, and 405 for a method that the path does not know.
  void operator()(const Context& ctx, Incoming& request, Reply& reply) const;

 private:
  struct Route {
    std::string method;
    std::vector<std::string> parts;
    std::string rank;  // orders the more specific patterns first
    Handler handler;
  };

  void Insert(Route route);

  std::vector<Route> routes_;
};

}  // namespace kesp::http
