#include "vantile/rows/store/rows.h"

#include <gtest/gtest.h>

#include <fstream>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr const char* staff =
    "release 8; table(column=(type=long key=yes name=id dbname=\"id\") column=(type=char(40) name=name dbname=\"name\" initial=\"spaces\") "
    "column=(type=decimal(2) name=pay dbname=\"pay\" initial=\"12.5\") update=\"staff\")"
    " data(1, \"Ann\", 10.00, 2, \"a name that is too long for its cell\", null)";

TEST(Rows, KeepWhatTheDatabaseHas) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  ASSERT_EQ(rows.count(), 2);
  EXPECT_EQ(rows.status(rows.row(1)), 0);

  rows.set(1, 2, Cell::text("another name, as long as the first one"));
  rows.set(1, 2, Cell::text("Bob"));
  const Row& bob = rows.row(1);
  EXPECT_EQ(bob.cells()[2].text(), "Bob");
  EXPECT_EQ(rows.original(bob, 2).text(), "a name that is too long for its cell");
  EXPECT_TRUE(rows.isChanged(bob, 2) && !rows.isChanged(bob, 3) && !bob.hasFlag(Row::keyChanged));
  EXPECT_EQ(rows.status(bob), 1);
  rows.set(1, 1, 3);
  EXPECT_TRUE(rows.row(1).hasFlag(Row::keyChanged));

  rows.acceptChanges();
  EXPECT_EQ(rows.status(rows.row(1)), 0);
  EXPECT_EQ(rows.original(rows.row(1), 2).text(), "Bob");
}

TEST(Rows, OnDiskReadAsInMemory) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  rows.set(1, 2, Cell::text("changed while the rows were in memory"));
  for (const DataStorage storage : {DataStorage::disk, DataStorage::memory}) {
    vantile->table->dataStorage = storage;
    markDefinitionChanged(*vantile);
    EXPECT_EQ(rows.row(1).cells()[2].text(), "changed while the rows were in memory");
    EXPECT_EQ(rows.original(rows.row(1), 2).text(), "a name that is too long for its cell");
    EXPECT_TRUE(rows.row(1).cells()[3].isNull());
    rows.set(0, 2, Cell::text("changed where they are kept, and as long"));
    EXPECT_EQ(rows.original(rows.row(0), 2).text(), "Ann");
  }
}

TEST(Rows, DeletedOnesWaitForTheDatabaseThatKnowsThem) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  EXPECT_EQ(insertRow(*vantile, 0), 0);
  EXPECT_EQ(rows.status(rows.row(0)), 2);
  EXPECT_EQ(rows.row(0).cells()[2].text(), std::string(40, ' '));
  EXPECT_EQ(rows.row(0).cells()[3].decimal().toString(), "12.50");
  removeRow(*vantile, 0);  // the new one
  removeRow(*vantile, 0);
  EXPECT_EQ(rows.count(), 1);
  EXPECT_EQ(rows.count(Rows::deleted), 1);
  EXPECT_EQ(rows.row(0, Rows::deleted).cells()[2].text(), "Ann");
}

long residentBytes() {
  std::ifstream status("/proc/self/statm");
  long all = 0, resident = 0;
  status >> all >> resident;
  return resident * 4096;
}

TEST(Rows, OfTenColumnsTakeAtMost300Bytes) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the sanitizer keeps what has been freed, and that would count too";
#endif
  std::string definition = "release 8; table(";
  for (int column = 1; column <= 10; column++) {
    const std::string name = "c" + std::to_string(column);
    definition += "column=(type=" + std::string(column < 3 ? "char(40)" : "number") + " name=" + name + " dbname=\"" + name + "\") ";
  }
  const auto vantile = makeVantile(definition + ")");
  Rows& rows = *viewOf(*vantile).rows;
  std::array<Cell, 10> cells{Cell::text("a short text"), Cell::text("one that is too long for its cell")};
  constexpr long count = 200000;
  const long before = residentBytes();
  for (long row = 0; row < count; row++) {
    cells[2] = double(row);
    rows.append(cells);
  }
  const long bytes = (residentBytes() - before) / count;
  RecordProperty("bytes", int(bytes));
  EXPECT_LE(bytes, 300);
}

}  // namespace
}  // namespace vn
