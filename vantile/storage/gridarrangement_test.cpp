// The arrangement of a grid that is saved with its definition.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/record/gridtable.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/whole.h"
#include "vantile/syntax/writer.h"

namespace vn {
namespace {

std::string orderOf(const VnInstance& grid) {
  std::string order;
  for (const GridTable::Entry& entry : gridTableOf(grid)->entries()) order += entry.column->name;
  return order;
}

// The columns stand in the order "acbd", and the bar covers a and b. All but d are closed, so the places do not say that.
struct SavedArrangement : testing::Test {
  SavedArrangement() {
    std::string table;
    std::string objects = "rectangle(band=header name=bar x='2' y='0' width='82' height='9') ";
    for (const std::string name : {"a", "b", "c", "d"}) {
      const std::string number = std::to_string(name[0] - 'a' + 1);
      table += "column=(type=long name=" + name + " dbname='" + name + "') ";
      objects += "column(band=detail id=" + number + " name=" + name + " x='" + std::to_string(2 + 42 * (name[0] - 'a')) +
                 "' y='0' width='40' height='9') ";
    }
    const auto grid = makeVantile("release 8; vantile(units=1 processing=1) header(height=20) detail(height=20) table(" + table + ") " +
                                  objects + "data(1, 2, 3, 4)");
    GridTable& columns = *gridTableOf(*grid);
    columns.move(2, 1);
    for (std::size_t index = 0; index < 3; index++) columns.resize(index, 0);
    EXPECT_TRUE(putWhole(*storage, *grid, RowState::kept));
  }

  std::string& stream() const { return *storage->stream("grid"); }

  // Opens the columns and puts them into the order of their names. Returns the place of the bar.
  std::string restoredBar() const {
    const auto grid = takeDefinition(storage, nullptr);
    GridTable& columns = *gridTableOf(*grid);
    for (std::size_t index = 0; index < 4; index++) columns.resize(index, 40);
    for (const std::string name : {"a", "b", "c", "d"}) columns.move(columns.indexOf(grid->findObject(name)).value(), name[0] - 'a');
    EXPECT_EQ(orderOf(*grid), "abcd");
    EXPECT_TRUE(compileSyntax(writeSyntax(*grid)).vantile);
    const GridSpan span = gridSpanOf(*grid->findObject("bar"));
    return std::to_string(span.left) + "+" + std::to_string(span.width);
  }

  const std::shared_ptr<Storage> storage = std::make_shared<Storage>();
};

TEST_F(SavedArrangement, BelongsToTheDefinitionBesideIt) {
  EXPECT_EQ(orderOf(*takeDefinition(storage, nullptr)), "acbd");
  EXPECT_EQ(restoredBar(), "2+82");

  // A program that does not know the stream has changed the definition.
  *storage->stream("source") += " ";
  EXPECT_EQ(orderOf(*takeDefinition(storage, nullptr)), "abcd");

  // A definition without a grid takes the place of the old one.
  putDefinition(*storage, "", *makeVantile("release 8; detail(height=20)"));
  EXPECT_FALSE(storage->contains("grid"));
}

TEST_F(SavedArrangement, AHeadingStaysWhereAProgramHasMovedIt) {
  const auto grid = makeVantile(R"(release 8; vantile(units=1 processing=1) header[1](height=20) header[2](height=20) detail(height=20)
    table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b") column=(type=long name=c dbname="c"))
    text(band=header[1] name=both text="Both" x="2" y="0" width="82" height="9") column(id=1 x="2" y="0" width="40" height="9")
    column(id=2 name=b x="44" y="0" width="40" height="9") column(id=3 x="86" y="0" width="40" height="9"))");
  gridTableOf(*grid);
  const auto place = [&] {
    EXPECT_TRUE(putWhole(*storage, *grid, RowState::kept));
    return takeDefinition(storage, nullptr)->findObject("both")->x.integer();
  };
  EXPECT_EQ(place(), 2);
  EXPECT_TRUE(storage->contains("grid"));
  grid->findObject("both")->x = grid->findObject("b")->x;
  EXPECT_EQ(place(), 44);
}

TEST_F(SavedArrangement, DamageLeavesAWorkingGrid) {
  const std::string intact = stream();
  constexpr std::size_t endOfFingerprint = 8;
  for (std::size_t size = 0; size < intact.size(); size++) {
    stream() = intact.substr(0, size);
    EXPECT_EQ(orderOf(*takeDefinition(storage, nullptr)), "abcd") << size;
  }
  for (std::size_t position = endOfFingerprint; position < intact.size(); position++) {
    for (const int change : {1, 2, 3, 4, 7, 0x7F, 0x80, 0xFF}) {
      stream() = intact;
      stream()[position] = char(stream()[position] ^ change);
      restoredBar();
    }
  }
}

}  // namespace
}  // namespace vn
