#pragma once
// The layout of most pages: one table, whose cells reproduce where the objects lie.

#include <map>
#include <span>
#include <string>
#include <vector>

#include "vantile/html/cellgrid.h"
#include "vantile/html/layout.h"

namespace vn::html {

// The table columns whose column objects are written, counted from 1.
struct ColumnRange {
  int first;
  int last;
};

class TableLayout : public PageLayout {
 public:
  TableLayout(PageWriter& page, Evaluation& evaluation, ColumnRange columns);

  void beginBands() override;
  void endBands() override { page_.markup.endTable(); }
  std::string complete(std::string written) override { return written; }
  void writeBand(const VnBand& band, RowRange line, BandUse use) override;

 private:
  // The opening tag of a cell, which depends only on the look of its element.
  struct CellTag {
    ElementLook look{};
    std::string text{};
  };

  struct BandTable {
    PlacedObjects objects;

    // The objects that only some rows show, according to an expression.
    std::vector<PlacedObject*> changingObjects;

    // The cells of the band, for each set of `changingObjects` that were hidden on some row.
    std::map<std::vector<bool>, CellGrid> rows;

    // The tag that was written last for each of the objects. Most rows can copy it.
    std::vector<CellTag> tags;
  };

  // What the cells of a band have in common on a line.
  struct BandLine {
    RowRange rows;
    BandUse use;
    Color bandColor;
    std::vector<Filling> fillings;
  };

  void placeAllObjects(ColumnRange columns);

  // Returns the rows of cells for a line. Where objects share a cell, those that the line hides give way to the others.
  const CellGrid& rowsFor(BandTable& table, RowRange line);
  void writeCells(BandTable& table, std::span<const GridCell> cells, const BandLine& line);
  void writeCell(BandTable& table, const GridCell& cell, const BandLine& line);

  // `sharedTag` is the tag that other rows have written for the same object, or null if the tag belongs to this row only.
  void beginCell(CellTag* sharedTag, const CellAttributes& attributes, const Element* element, BandUse use);

  std::map<const VnBand*, BandTable> tables_;

  // The edges of the columns, in units of the grid.
  std::vector<int> borders_;
};

// Writes the values of all rows and columns as a table, for a Vantile that has no layout of its own.
void writeDataTable(PageWriter& page);

}  // namespace vn::html
