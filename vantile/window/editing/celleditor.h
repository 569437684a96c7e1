#pragma once
// The cell that has the focus, and what is typed there

#include <optional>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct CurrentCell {
  long row = -1;
  int column = -1;  // its place in columnObjects()
  bool edited = false;
};
CurrentCell& currentCell(VnInstance& vantile);
int tabStopCount(const VnInstance& vantile);                                // so many of columnObjects() can be reached, the first ones
int tabStopIndex(const VnInstance& vantile, const VnColumnObject* column);  // its place among them; -1: it has none, or is no longer there
bool canHaveFocus(VnInstance& vantile, const VnColumnObject& object, long row);
bool moveToCell(VnInstance& vantile, long row, int column);  // or to the next cell that can have the focus; false: somebody refused
void moveToFirstCell(VnInstance& vantile);                   // in the first cell, of other rows: nobody can refuse
void followInserted(VnInstance&vantile, long row), followRemoved(VnInstance&vantile, long row);

struct DataCell {                    // where its value stands
  VnColumnObject* object = nullptr;  // null: no cell is current
  long row = -1;                     // of rows side by side the object's own
  int column = 0;                    // of the table
};
DataCell currentDataCell(VnInstance& vantile);

// Takes what was typed, or this text; "null!" is the null. True: the focus may leave the cell.
bool acceptText(VnInstance& vantile, const std::optional<std::string>& text = {});

}  // namespace vn
