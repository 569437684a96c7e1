#include "vantile/window/editing/lettercase.h"

#include "mbcs/mbcs.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/window/currentcell.h"

namespace vn {

std::string inCaseOfColumn(VnInstance& vantile, std::string text) {
  const CellPosition cell = currentCell(vantile);
  switch (cell.object ? textCaseOf(cell.editStyle()) : TextCase::any) {
    case TextCase::upper:
      return mbcs::upper(text);
    case TextCase::lower:
      return mbcs::lower(text);
    default:
      return text;
  }
}

}  // namespace vn
