#include "vantile/render/usablemask.h"

#include <variant>

#include "hostapi/masks/editmask.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"

namespace vn {

bool canUseMask(const VnColumnObject& column, Evaluation& evaluation) {
  const auto* const style = std::get_if<VnEditMask>(&column.style);
  if (!style) return false;

  const VnInstance& vantile = evaluation.vantile();
  const int number = column.column.value;
  const CodeTable* const codes = style->codeTable ? displayedCodesOf(vantile, number) : nullptr;
  if (codes && codes->count() > 0) return true;
  return vm::EditMask::compile(evalText(style->mask, evaluation), maskKindOf(columnAt(vantile, number)->type.type)).has_value();
}

}  // namespace vn
