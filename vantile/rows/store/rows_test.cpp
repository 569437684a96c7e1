#include "vantile/rows/store/rows.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

enum StaffColumn { idColumn = 1, nameColumn, payColumn };

constexpr const char* staff =
    "release 8; table(column=(type=long key=yes name=id dbname=\"id\") column=(type=char(40) name=name dbname=\"name\" initial=\"spaces\") "
    "column=(type=decimal(2) name=pay dbname=\"pay\" initial=\"12.5\") update=\"staff\")"
    " data(1, \"Ann\", 10.00, 2, \"a name that is too long for its cell\", null)";

TEST(Rows, KeepOriginalValuesUntilChangesAreAccepted) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  ASSERT_EQ(rows.count(), 2);
  const Row& row = rows.row(1);
  EXPECT_EQ(rows.status(row), VNST_NOTMODIFIED);

  rows.set(1, nameColumn, Cell::text("another name, as long as the first one"));
  rows.set(1, nameColumn, Cell::text("Bob"));
  EXPECT_EQ(row.cells()[nameColumn].text(), "Bob");
  EXPECT_EQ(rows.original(row, nameColumn).text(), "a name that is too long for its cell");
  EXPECT_TRUE(rows.isChanged(row, nameColumn));
  EXPECT_FALSE(rows.isChanged(row, payColumn));
  EXPECT_FALSE(row.hasFlag(Row::keyChanged));
  EXPECT_EQ(rows.status(row), VNST_MODIFIED);

  rows.set(1, idColumn, 3);
  EXPECT_TRUE(row.hasFlag(Row::keyChanged));

  rows.acceptChanges();
  EXPECT_EQ(rows.status(row), VNST_NOTMODIFIED);
  EXPECT_EQ(rows.original(row, nameColumn).text(), "Bob");
}

TEST(Rows, SurviveChangeOfStorage) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  rows.set(1, nameColumn, Cell::text("changed while the rows were in memory"));

  for (const DataStorage storage : {DataStorage::disk, DataStorage::memory}) {
    vantile->table->dataStorage = storage;
    markDefinitionChanged(*vantile);
    EXPECT_EQ(rows.row(1).cells()[nameColumn].text(), "changed while the rows were in memory");
    EXPECT_EQ(rows.original(rows.row(1), nameColumn).text(), "a name that is too long for its cell");
    EXPECT_TRUE(rows.row(1).cells()[payColumn].isNull());

    rows.set(0, nameColumn, Cell::text("changed after the storage was switched"));
    EXPECT_EQ(rows.original(rows.row(0), nameColumn).text(), "Ann");
  }
}

TEST(Rows, OnlyRetrievedRowsGoToDeleteBuffer) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  EXPECT_EQ(insertRow(*vantile, 0), 0);
  EXPECT_EQ(rows.status(rows.row(0)), VNST_NEW);
  EXPECT_EQ(rows.row(0).cells()[nameColumn].text(), std::string(40, ' '));
  EXPECT_EQ(rows.row(0).cells()[payColumn].decimal().toString(), "12.50");

  // The first call removes the new row, and the second one Ann.
  removeRow(*vantile, 0);
  removeRow(*vantile, 0);
  EXPECT_EQ(rows.count(), 1);
  ASSERT_EQ(rows.count(Rows::deleted), 1);
  EXPECT_EQ(rows.row(0, Rows::deleted).cells()[nameColumn].text(), "Ann");
}

TEST(TrackedRow, IsFoundInEveryBufferButNotAmongOtherRows) {
  const std::string tenRows = "release 8; table(column=(type=long name=n dbname=\"n\") update=\"t\") data(0, 1, 2, 3, 4, 5, 6, 7, 8, 9)";
  const auto vantile = makeVantile(tenRows);
  Rows& rows = *viewOf(*vantile).rows;
  const TrackedRow row(rows, 4);
  const auto place = [&] {
    const auto position = row.locate(rows);
    return position ? std::to_string(position->buffer) + ":" + std::to_string(position->index) : "gone";
  };

  rows.erase(Rows::primary, 0, 3);
  EXPECT_EQ(place(), "0:1");
  rows.move(Rows::primary, 1, 2, Rows::primary, rows.count());
  EXPECT_EQ(place(), "0:6");
  EXPECT_EQ(row.find(rows), 6);
  rows.move(Rows::primary, 4, 7, Rows::filtered, 0);
  EXPECT_EQ(place(), "2:2");
  EXPECT_EQ(row.find(rows), std::nullopt);
  rows.move(Rows::filtered, 2, 3, Rows::primary, 0);
  rows.remove(0);
  EXPECT_EQ(place(), "1:0");
  rows.move(Rows::deleted, 0, 1, Rows::primary, 2);
  EXPECT_EQ(place(), "0:2");
  rows.remove(2);

  // The rows of another Vantile have the same ids, and so have those that come after `clear`.
  const auto other = makeVantile(tenRows);
  EXPECT_EQ(row.find(*viewOf(*other).rows), std::nullopt);
  EXPECT_EQ(place(), "1:0");
  rows.clear();
  for (int count = 0; count < 10; count++) insertRow(*vantile, 0);
  EXPECT_EQ(place(), "gone");
  EXPECT_EQ(TrackedRow(rows, rows.count()).locate(rows), std::nullopt);
}

TEST(Rows, KnowWhichPartHasChanged) {
  struct Snapshot {
    const Cell* cells;
    unsigned flags;
    bool operator==(const Snapshot&) const = default;
  };

  platform::forEachSeed(4, [](platform::RandomSource& random) {
    const auto vantile = makeVantile(staff);
    Rows& rows = *viewOf(*vantile).rows;
    const std::vector<Cell> values(3);
    for (int row = 0; row < 20; row++) rows.append(values);

    const auto snapshot = [&] {
      std::vector<Snapshot> all;
      for (long row = 0; row < rows.count(); row++) all.push_back({rows.row(row).cells(), rows.row(row).flags()});
      return all;
    };
    const auto changeOneRow = [&] {
      const long row = random.between(0, int(rows.count()) - 1);
      switch (random.between(0, 8)) {
        case 0:
          return rows.insert(row, values, Row::isNew);
        case 1:
          return rows.count() > 1 ? rows.remove(row) : rows.append(values);
        case 2:
          return rows.move(Rows::primary, row, row + 1, Rows::primary, random.between(0, int(rows.count())));
        case 3:
          return rows.count(Rows::deleted) > 0 ? rows.move(Rows::deleted, 0, 1, Rows::primary, row) : rows.append(values);
        case 4:
          return rows.setFlag(row, Row::beingDeleted, random.oneIn(2));
        case 5:
          return rows.acceptChanges(row, Rows::primary);
        case 6:
          return rows.replace({Rows::primary, row}, values, 0);
        case 7:
          return rows.count(Rows::deleted) > 0 ? rows.set(0, nameColumn, Cell::text("Al"), Rows::deleted) : rows.append(values);
        default:
          return rows.set(row, nameColumn, Cell::text("Bob"));
      }
    };

    for (int step = 0; step < 300; step++) {
      const long version = rows.version();
      const std::vector<Snapshot> before = snapshot();
      for (int change = random.between(0, 3); change > 0; change--) changeOneRow();
      const std::vector<Snapshot> after = snapshot();

      const auto changed = rows.changedSince(version);
      ASSERT_TRUE(changed);
      ASSERT_LE(changed->first + changed->sameRowsBehind, long(std::min(before.size(), after.size())));
      EXPECT_TRUE(std::equal(before.begin(), before.begin() + changed->first, after.begin()));
      EXPECT_TRUE(std::equal(before.end() - changed->sameRowsBehind, before.end(), after.end() - changed->sameRowsBehind));
    }
  });
}

TEST(Rows, ReportOnlyThePartThatHasChanged) {
  const auto vantile = makeVantile(staff);
  Rows& rows = *viewOf(*vantile).rows;
  const std::vector<Cell> values(3);
  for (int row = 2; row < 10; row++) rows.append(values);

  const auto changedSince = [&](long version) {
    const auto part = rows.changedSince(version);
    return part ? std::vector<long>{part->first, part->sameRowsBehind, part->column} : std::vector<long>();
  };
  long version = rows.version();
  rows.set(4, nameColumn, Cell::text("Bob"));
  EXPECT_EQ(changedSince(version), (std::vector<long>{4, 5, nameColumn}));
  rows.set(6, payColumn, 5.0);
  EXPECT_EQ(changedSince(version), (std::vector<long>{4, 3, 0}));

  version = rows.version();
  insertRow(*vantile, 3);
  EXPECT_EQ(changedSince(version), (std::vector<long>{3, 7, 0}));
  removeRow(*vantile, 5);
  EXPECT_EQ(changedSince(version), (std::vector<long>{3, 5, 0}));

  for (int change = 0; change < 1000; change++) rows.set(0, nameColumn, Cell::text("Al"));
  EXPECT_EQ(changedSince(version), std::vector<long>()) << "too many changes to be remembered";
}

long residentBytes() {
  long totalPages = 0;
  long residentPages = 0;
  std::ifstream("/proc/self/statm") >> totalPages >> residentPages;
  return residentPages * sysconf(_SC_PAGESIZE);
}

// The compilers announce the address sanitizer with different macros, so its runtime is looked for instead.
bool runsUnderAddressSanitizer() { return dlsym(RTLD_DEFAULT, "__asan_init") != nullptr; }

TEST(Rows, RowOfTenColumnsTakesAtMost300Bytes) {
  if (runsUnderAddressSanitizer()) GTEST_SKIP() << "the sanitizer holds on to freed memory, which would be counted too";

  constexpr int columnCount = 10;
  constexpr long rowCount = 200000;
  std::string definition = "release 8; table(";
  for (int column = 1; column <= columnCount; column++) {
    const std::string name = "c" + std::to_string(column);
    definition += "column=(type=" + std::string(column <= 2 ? "char(40)" : "number") + " name=" + name + " dbname=\"" + name + "\") ";
  }
  const auto vantile = makeVantile(definition + ")");
  Rows& rows = *viewOf(*vantile).rows;

  std::array<Cell, columnCount> cells{Cell::text("a short text"), Cell::text("one that is too long for its cell")};
  const long bytesBefore = residentBytes();
  for (long row = 0; row < rowCount; row++) {
    cells[2] = double(row);
    rows.append(cells);
  }

  const long bytesPerRow = (residentBytes() - bytesBefore) / rowCount;
  RecordProperty("bytes", int(bytesPerRow));
  EXPECT_LE(bytesPerRow, 300);
}

TEST(Rows, KeepDocumentsBesideTheirCells) {
  const auto vantile = makeVantile(
      "release 8; table(column=(type=long key=yes name=id dbname=\"id\") column=(type=blob name=photo dbname=\"photo\") update=\"staff\")");
  Rows& rows = *viewOf(*vantile).rows;
  constexpr int photo = 2;
  const std::string large(100'000, 'x');
  rows.append(std::array{Cell(1), Cell::text(large)});
  rows.append(std::array{Cell(2), Cell::text("")});
  rows.append(std::array{Cell(3), Cell()});

  // Changes of other items, moves and a change of storage leave a document alone.
  rows.set(0, idColumn, 9);
  rows.reorder(std::array{2u, 0u, 1u});
  vantile->table->dataStorage = DataStorage::disk;
  markDefinitionChanged(*vantile);
  EXPECT_EQ(rows.blob(rows.row(0), photo), std::nullopt);
  EXPECT_EQ(rows.blob(rows.row(1), photo), large);
  EXPECT_EQ(rows.blob(rows.row(2), photo), "");

  rows.set(1, photo, Cell::text("edited"));
  EXPECT_EQ(rows.blob(rows.row(1), photo), "edited");
  EXPECT_TRUE(rows.isChanged(rows.row(1), photo));
  rows.acceptChanges();
  EXPECT_EQ(rows.blob(rows.row(1), photo), "edited");

  rows.remove(1);
  EXPECT_EQ(rows.blob(rows.row(0, Rows::deleted), photo), "edited");
}

}  // namespace
}  // namespace vn
