#include <benchmark/benchmark.h>

#include <random>

#include "base/text.h"
#include "people/directory.h"

namespace kesp::people {
namespace {

std::string RandomName(std::mt19937& random) {
  constexpr std::string_view kSyllables[] = {"ma",  "ri",  "ko", "ber", "lin", "son", "ta",  "scha", "el",  "gu",
                                             "ner", "fel", "di", "sto", "wa",  "hu",  "jen", "pe",   "tro", "mann"};
  std::string name;
  for (size_t count = 2 + random() % 3; count > 0; --count) name += kSyllables[random() % std::size(kSyllables)];
  return name;
}

// 2,000 people with three aliases each.
const Directory& Town() {
  static const Directory town = [] {
    std::mt19937 random(1);
    std::vector<Entity> people;
    for (int i = 0; i < 2000; ++i) {
      Entity& person = people.emplace_back();
      person.id = Format("p{}", i);
      person.kind = kind::kPerson;
      person.name = Format("{} {}", i % 40 == 0 ? "Anna" : RandomName(random), RandomName(random));
      person.aliases = {RandomName(random), RandomName(random), RandomName(random)};
    }
    people[1000].name = "Karoline Habermann";
    return *Directory::New(std::move(people));
  }();
  return town;
}

void ResolveAmong2000People(benchmark::State& state, std::string_view spoken) {
  const Directory& town = Town();
  for (auto _ : state) benchmark::DoNotOptimize(town.Resolve(spoken, kind::kPerson, {}));
}
BENCHMARK_CAPTURE(ResolveAmong2000People, full_name, "Karoline Habermann");
BENCHMARK_CAPTURE(ResolveAmong2000People, name_of_fifty, "Anna");
BENCHMARK_CAPTURE(ResolveAmong2000People, misheard, "Frau Haberman");
BENCHMARK_CAPTURE(ResolveAmong2000People, name_of_nobody, "Herr Wolkenstein");

}  // namespace
}  // namespace kesp::people
