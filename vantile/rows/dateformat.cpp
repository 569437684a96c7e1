#include "vantile/rows/dateformat.h"

#include <algorithm>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/masks/editmask.h"
#include "hostapi/masks/maskformat.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

std::optional<vm::DisplayFormat> formatOfMask(std::string_view mask, VnValueType type) {
  const vm::MaskKind kind = maskKindOf(type);
  if (!vm::EditMask::compile(mask, kind)) return std::nullopt;

  // A display format cannot read the day of the year.
  const std::vector<vm::MaskPiece> pieces = vm::splitMask(mask, kind);
  const bool hasDayOfYear = std::ranges::find(pieces, "jjj", &vm::MaskPiece::text) != pieces.end();
  return hasDayOfYear ? std::nullopt : vm::displayFormatOf(pieces, kind);
}

}  // namespace

std::optional<vm::DisplayFormat> dateFormatOf(const VnColumn& column, Evaluation& evaluation) {
  const auto* const object = cast<VnColumnObject>(column.object);
  return object ? dateFormatOf(*object, column.type.type, evaluation) : std::nullopt;
}

std::optional<vm::DisplayFormat> dateFormatOf(const VnColumnObject& object, VnValueType type, Evaluation& evaluation) {
  if (!isDateTimeType(type)) return std::nullopt;

  const auto* const mask = std::get_if<VnEditMask>(&object.style);
  if (mask && mask->mask) {
    if (auto format = formatOfMask(evalText(mask->mask, evaluation), type)) return format;
  }
  return vm::DisplayFormat::compile(vm::DisplayFormat::Kind::dateTime, evalText(object.format, evaluation));
}

}  // namespace vn
