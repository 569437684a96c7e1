#pragma once

#include <optional>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct CurrentCell {
  long row = -1;
  int column = -1;
  bool edited = false;
};  // column: its place in columnObjects()
CurrentCell& currentCell(VnInstance& vantile);
bool moveTo(VnInstance& vantile, long row, int column);                      // accepts the text first; false: somebody refused
bool acceptText(VnInstance& vantile, std::optional<std::string> text = {});  // true: the focus may leave the cell
std::optional<std::string> enteredText(VnInstance& vantile);
void placeEditWindow(VnInstance& vantile);  // to where it belongs now, or out of sight

}  // namespace vn
