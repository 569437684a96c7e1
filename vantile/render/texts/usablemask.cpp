#include "vantile/render/texts/usablemask.h"

#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/masks/editmask.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"

namespace vn {

namespace {

bool isPercentageFormat(std::string_view format) {
  const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, format);
  return compiled && compiled->sections().front().isPercentage;
}

}  // namespace

bool isUsableMask(std::string_view mask, std::string_view format, const VnColumnObject& column, VnValueType type) {
  const bool isOtherPercentage = isNumericType(type) && !showsMask(column) && isPercentageFormat(format) && isPercentageFormat(mask);
  return !isOtherPercentage && vm::EditMask::compile(mask, maskKindOf(type));
}

bool canUseMask(const VnColumnObject& column, Evaluation& evaluation) {
  const auto* const style = std::get_if<VnEditMask>(&column.style);
  if (!style) return false;

  const VnInstance& vantile = evaluation.vantile();
  const int number = column.column.value;
  const CodeTable* const codes = style->codeTable ? displayedCodesOf(vantile, number) : nullptr;
  if (codes && codes->count() > 0) return true;

  return isUsableMask(evalText(style->mask, evaluation), evalText(column.format, evaluation), column, columnAt(vantile, number)->type.type);
}

}  // namespace vn
