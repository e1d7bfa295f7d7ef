/*
 * Measures how long Resolve takes among 2000 people for a full name, a first name that many share,
 * a misheard surname and a name that nobody has.
 */
#include <benchmark/benchmark.h>

#include "people/directory.h"
#include "people/town_for_tests.h"

namespace kesp::people {
namespace {

const Directory& Town() {
  static const Directory town = [] {
    std::vector<Entity> people = Townspeople(2000);
    for (size_t i = 0; i < people.size(); i += 40) people[i].name.replace(0, people[i].name.find(' '), "Anna");
    // Index 1000 is 25 times 40, so the loop above renames this person too; the line must come
    // after it.
    people[1000].name = "Karoline Habermann";
    return *Directory::New(std::move(people));
  }();
  return town;
}

void ResolveAmong2000People(benchmark::State& state, std::string_view spoken) {
  // Fetched before the timed loop, so that building the directory on first use is not measured.
  const Directory& town = Town();
  for (auto _ : state) benchmark::DoNotOptimize(town.Resolve(spoken, kind::kPerson, {}));
}
BENCHMARK_CAPTURE(ResolveAmong2000People, full_name, "Karoline Habermann");
BENCHMARK_CAPTURE(ResolveAmong2000People, name_of_fifty, "Anna");
BENCHMARK_CAPTURE(ResolveAmong2000People, misheard, "Frau Haberman");
BENCHMARK_CAPTURE(ResolveAmong2000People, name_of_nobody, "Herr Wolkenstein");

}  // namespace
}  // namespace kesp::people
