// The stages of a run: each case is played against an application of its own, made from the options of the program.
#pragma once

#include <string>
#include <vector>

#include "base/error.h"
#include "capability/capability.h"
#include "eval/stage.h"
#include "wire/options.h"

namespace kesp::eval {

struct Theatre {
  Runner runner;
  capability::Catalog catalog;           // what cases can ask for
  std::vector<std::string> translators;  // who understands what the rules do not, for people to read; empty for nobody
};

// Few of the options count: people, own captures, and language models, whose first one is `model` unless that is empty.
// The file `home_path` plays the home of cases with one. Fails when no application can be made from them.
//
// Languages are compiled once for all copies of the options.
Result<Theatre> OpenTheatre(const wire::Options& options, const std::string& home_path, const std::string& model = "");

}  // namespace kesp::eval
