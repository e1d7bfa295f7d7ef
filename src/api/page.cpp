/*
 * Serves the built-in browser page from memory, with headers that limit what it may load and keep
 * it out of caches.
 */
#include "api/page.h"

// The file page.html, built in by tools/embed.cmake.
extern "C" const char kesp_page[];
// One past the last byte: the page's length comes from this, not from a closing zero.
extern "C" const char kesp_page_end[];

namespace kesp::api {
namespace {

constexpr char kPolicy[] =
    "default-src 'self'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; media-src 'self' blob:; "
    "frame-ancestors 'none'; base-uri 'none'; form-action 'self'";

}  // namespace

void ShowPage(const Context&, http::Incoming&, http::Reply& reply) {
  reply.headers.push_back({"Content-Type", "text/html; charset=utf-8"});
  reply.headers.push_back({"Content-Security-Policy", kPolicy});
  reply.headers.push_back({"Cache-Control", "no-store"});
  reply.body.assign(kesp_page, kesp_page_end);
}

}  // namespace kesp::api
