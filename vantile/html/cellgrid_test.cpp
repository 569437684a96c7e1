#include "vantile/html/cellgrid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace vn::html {

namespace {

struct TestObject {
  Rect rect;
  bool isHidden = false;

  // Without it, the object is as large as its cells.
  std::optional<Rect> preciseRect{};
};

PlacedObjects makeObjects(const std::vector<TestObject>& given) {
  static const VnText object;
  PlacedObjects objects;
  for (const auto& [rect, isHidden, preciseRect] : given)
    objects.push_back({.object = &object, .rect = rect, .preciseRect = preciseRect.value_or(rect), .isHidden = isHidden});
  return objects;
}

std::string rectsOf(const PlacedObjects& objects) {
  std::string text;
  for (const PlacedObject& placed : objects) {
    const auto& [left, top, right, bottom] = placed.rect;
    text += "(" + std::to_string(left) + "," + std::to_string(top) + ")-(" + std::to_string(right) + "," + std::to_string(bottom) + ") ";
  }
  return text;
}

// Draws a grid with the letter of each object in its cells, "+" where it covers further cells, "." in empty ones, and a bar between
// the rows.
std::string draw(const CellGrid& grid, const PlacedObjects& objects) {
  std::string text;
  for (const std::vector<GridCell>& cells : grid) {
    if (!text.empty()) text += '|';
    for (const GridCell& cell : cells) text += cell.object ? char('A' + (cell.object - objects.data())) : cell.isCovered ? '+' : '.';
  }
  return text;
}

}  // namespace

TEST(CellGrid, MovesOverlappingObjectsApart) {
  struct Case {
    std::vector<TestObject> objects;
    const char* moved;
  };
  const Case cases[] = {
      // The second object begins in the third quarter of the first, across and down.
      {{{{0, 0, 40, 16}}, {{20, 8, 60, 24}}}, "(0,0)-(40,16) (40,8)-(80,24) "},
      // It begins above the first object, which moves down.
      {{{{0, 8, 40, 24}}, {{10, 0, 30, 12}}}, "(0,12)-(40,28) (10,0)-(30,12) "},
      {{{{0, 8, 40, 24}}, {{10, 0, 30, 32}}}, "(0,8)-(40,24) (40,0)-(60,32) "},
      {{{{0, 0, 40, 16}}, {{8, 4, 16, 8}}}, "(0,0)-(40,16) (8,4)-(16,8) "},
      {{{{0, 0, 10, 2}}, {{10, 0, 20, 2}}, {{0, 2, 20, 4}}}, "(0,0)-(10,2) (10,0)-(20,2) (0,2)-(20,4) "},
      {{{{0, 0, 40, 16}, true}, {{20, 8, 60, 24}}}, "(0,0)-(40,16) (20,8)-(60,24) "},
      // Two low objects are in one cell, although one is below the other.
      {{{{0, 0, 4, 1}, false, Rect{0, 0, 40, 3}}, {{0, 0, 4, 1}, false, Rect{0, 4, 40, 9}}}, "(0,0)-(4,1) (0,1)-(4,2) "},
  };
  for (const auto& [given, moved] : cases) {
    PlacedObjects objects = makeObjects(given);
    moveApart(objects);
    EXPECT_EQ(rectsOf(objects), moved);
  }
}

// Each object overlaps those beside and below it, so that thousands of moves follow from one another.
TEST(CellGrid, KeepsThousandsOfOverlappingObjects) {
  constexpr int count = 2400;
  constexpr int objectsPerLine = 60;
  std::vector<TestObject> given;
  for (int i = 0; i < count; i++) {
    const int left = i % objectsPerLine;
    const int top = i / objectsPerLine;
    given.push_back({{left, top, left + 5, top + 2}});
  }
  std::vector<PlacedObjects> bands{makeObjects(given)};
  moveApart(bands[0]);
  const int columnCount = int(makeTableColumns(bands).size()) - 1;

  int cellCount = 0;
  for (const std::vector<GridCell>& row : tableRows(bands[0], columnCount))
    cellCount += int(std::ranges::count_if(row, [](const GridCell& cell) { return cell.object != nullptr; }));
  EXPECT_EQ(cellCount, count);
}

TEST(CellGrid, TableColumnsFollowTheEdges) {
  std::vector<PlacedObjects> bands{makeObjects({{{10, 0, 30, 2}}, {{30, 0, 50, 2}}}), makeObjects({{{10, 1, 50, 2}}})};
  EXPECT_EQ(makeTableColumns(bands), (std::vector{0, 10, 30, 50}));
  EXPECT_EQ(draw(tableRows(bands[0], 3), bands[0]), ".AB");
  EXPECT_EQ(draw(tableRows(bands[1], 3), bands[1]), "...|.A+");
}

TEST(CellGrid, LaterObjectTakesSharedCells) {
  struct Case {
    std::vector<TestObject> objects;
    const char* drawing;
  };
  const Case cases[] = {
      {{{{0, 0, 4, 2}}, {{1, 0, 2, 1}}}, ".B.|..."},
      {{{{0, 0, 4, 2}}, {{1, 0, 2, 1}, true}}, "A++|+++"},
      {{{{0, 0, 2, 1}}, {{2, 0, 4, 1}}, {{0, 1, 4, 2}}}, "AB|C+"},
  };
  for (const auto& [given, drawing] : cases) {
    std::vector<PlacedObjects> bands{makeObjects(given)};
    const int columnCount = int(makeTableColumns(bands).size()) - 1;
    EXPECT_EQ(draw(tableRows(bands[0], columnCount), bands[0]), drawing);
  }
}

TEST(CellGrid, TextColumnsFollowTheDetailBand) {
  struct Case {
    std::vector<TestObject> detail;
    std::vector<TestObject> header;
    const char* detailDrawing;
    const char* headerDrawing;
  };
  const Case cases[] = {
      {{{{0, 0, 8, 1}}, {{8, 0, 16, 1}}}, {{{3, 0, 11, 1}}}, "AB", "A."},
      // A heading that ends left of the first column gets a column of its own.
      {{{{8, 0, 16, 1}}}, {{{2, 0, 6, 1}}}, ".A", "A."},
      // The second object begins on the line of the first.
      {{{{0, 0, 4, 2}}, {{8, 1, 12, 3}}}, {}, "AB", ""},
      {{{{0, 0, 4, 1}}, {{8, 2, 12, 3}}}, {}, "A.|.B", ""},
      {{{{0, 0, 4, 1}}, {{0, 3, 4, 4}, true}}, {}, "A|.", ""},
      {{{{0, 0, 4, 1}}, {{0, 1, 4, 2}}}, {}, "A|B", ""},
      // The title is as wide as the texts below it.
      {{{{0, 0, 16, 1}}, {{0, 2, 4, 3}}, {{5, 2, 16, 3}}}, {}, "A.|BC", ""},
      // A picture stands beside two lines.
      {{{{0, 0, 4, 6}}, {{5, 0, 9, 1}}, {{5, 3, 9, 4}}}, {}, "AB|.C", ""},
  };
  for (const auto& [givenDetail, givenHeader, detailDrawing, headerDrawing] : cases) {
    PlacedObjects detail = makeObjects(givenDetail);
    std::vector<PlacedObjects> others{makeObjects(givenHeader)};
    const int columnCount = makeTextColumns(detail, others);
    EXPECT_EQ(draw(textLines(detail, columnCount), detail), detailDrawing);
    EXPECT_EQ(draw(textLines(others[0], columnCount), others[0]), headerDrawing);
  }
}

}  // namespace vn::html
