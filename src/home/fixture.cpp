/*
 * Reads a fixture through its field table; errors in the content get the path put before them,
 * those of reading the file do not.
 */
#include "home/fixture.h"

#include "base/file.h"
#include "base/json_fields.h"

namespace kesp::home {

JSON_FIELDS(Fixture,
            Field("settings", &Fixture::settings),
            Field("home", &Fixture::home),
            Field("fake", &Fixture::fake))

Result<Fixture> LoadFixture(const std::string& path) {
  const std::string text = TRY(file::Read(path));
  return Wrap("home fixture " + path, json::Read<Fixture>(text));
}

}  // namespace kesp::home
