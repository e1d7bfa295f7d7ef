// The home of an application.
#pragma once

#include <memory>
#include <string>

#include "base/duration.h"
#include "base/error.h"
#include "home/cache.h"
#include "home/device.h"
#include "home/resolver.h"
#include "home/settings.h"
#include "home/vocabulary.h"
#include "people/directory.h"
#include "wire/options.h"

namespace kesp::wire {

// The words of all languages, as they outlive every home.
const home::Vocabulary& HomeWords();

// A home system and what is known of it. Several applications may use one, at once from any thread.
struct Home {
  const people::Directory& people;  // outlives it
  const std::string name;           // of the home system
  const home::Settings settings;
  const std::unique_ptr<home::Device> device;
  const Duration refresh{};  // how often it is loaded anew; zero for a home that only changes by our own orders

  home::Cache cache{*device, settings, HomeWords(), refresh};
  const home::Resolver resolver{settings, people, [this] { return cache.Get(); }};
};

// The home of the options' file, or else that of another application, or else the one that Home Assistant has; null
// when they name none. It is loaded, but a server that cannot be reached is no error.
Result<std::shared_ptr<Home>> OpenHome(const Options& options, const people::Directory& people);

}  // namespace kesp::wire
