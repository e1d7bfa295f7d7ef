/*
 * Checks the built-in catalogue for consistency within its rows and with the two functions that
 * list ids by hand. A new row changes the expected size, and a new device or stored-action query
 * changes the counts of the second test.
 */
#include "capability/capability.h"

#include <gtest/gtest.h>

#include <set>

namespace kesp::capability {
namespace {

TEST(Catalog, IsWholeAndInOrder) {
  const Catalog catalog = DefaultCatalog();
  EXPECT_EQ(catalog.size(), 65u);
  EXPECT_EQ(catalog.begin()->first, "agent.delegate");
  EXPECT_EQ(catalog.rbegin()->first, "todo.create");

  const std::set<std::string> types = {"text", "person", "time", "list", "ordinal", "project", "device", "number"};
  for (const auto& [id, capability] : catalog) {
    std::set<std::string> names;
    for (const Slot& slot : capability.slots) {
      // The insertion fails for a name that the capability already has.
      EXPECT_TRUE(names.insert(slot.name).second) << id << " has two slots named " << slot.name;
      EXPECT_TRUE(types.contains(slot.type)) << id << ": " << slot.type;
    }
  }
}

TEST(Catalog, HomeAndQueriesNameOnlyWhatItHolds) {
  const Catalog catalog = DefaultCatalog();
  int home = 0;
  int queries = 0;
  for (const auto& [id, capability] : catalog) {
    // Works both ways: a device id without this need fails, and so does the need without a device
    // id.
    EXPECT_EQ(IsDeviceCapability(id), capability.needs == std::vector<Trait>{"device"}) << id;
    home += IsDeviceCapability(id);
    const std::string_view queried = QueriedCapability(id);
    if (queried.empty()) continue;
    EXPECT_TRUE(catalog.contains(queried)) << id;
    EXPECT_EQ(capability.risk, risk::kRead) << id;
    ++queries;
  }
  EXPECT_EQ(home, 5);
  // Without this count the loop would also pass if QueriedCapability gave nothing for every id.
  EXPECT_EQ(queries, 5);
}

}  // namespace
}  // namespace kesp::capability
