#include "vantile/rows/giventext.h"

#include <algorithm>
#include <string>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/formats/texts.h"
#include "hostapi/masks/editmask.h"
#include "hostapi/masks/maskformat.h"
#include "hostapi/text.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"

namespace vn {

namespace {

std::optional<vm::DisplayFormat> formatOf(const VnColumn& column, Evaluation& evaluation) {
  if (isDateTimeType(column.type.type)) return dateFormatOf(column, evaluation);

  const auto* const object = cast<VnColumnObject>(column.object);
  if (!object) return std::nullopt;

  const auto* const style = std::get_if<VnEditMask>(&object->style);
  const std::string_view mask = style && style->mask ? evalText(style->mask, evaluation) : std::string_view();
  const vm::MaskKind kind = maskKindOf(column.type.type);
  if (vm::EditMask::compile(mask, kind)) return vm::displayFormatOf(vm::splitMask(mask, kind), kind);
  return vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, evalText(object->format, evaluation));
}

// Behind the digits of other numbers stand signs that formats write, such as "%".
bool endsWithDigit(std::string_view text) { return !text.empty() && vm::isDigit(text.back()); }

bool showsPercentages(const vm::DisplayFormat& format) {
  return std::ranges::any_of(format.sections(), &vm::DisplayFormat::Section::isPercentage);
}

bool isPlainDate(std::string_view text, VnValueType type) {
  if (type == VnValueType::time) return std::ranges::count(text, ':') >= 2;
  return text.size() > vm::fullYearDigits && text.find_first_not_of("0123456789") == vm::fullYearDigits && text[vm::fullYearDigits] == '-';
}

}  // namespace

std::optional<DbValue> parsePlainText(std::string_view text, VnColumnType type) {
  const bool isPlain = isDateTimeType(type.type) ? isPlainDate(text, type.type) : isNumericType(type.type) && endsWithDigit(text);
  return isPlain ? parseValue(vm::UserText(text), type, NumberParsing::strict) : std::nullopt;
}

std::optional<DbValue> parseGivenText(std::string_view text, const VnColumn& column, Evaluation& evaluation) {
  const VnColumnType type = column.type;
  if (isNullValueText(text)) return DbValue();
  if (!isNumericType(type.type) && !isDateTimeType(type.type)) return std::string(text);

  text = vm::withoutSurroundingSpace(text);
  if (text.empty()) return std::nullopt;

  // A format could make another number of one that the column cannot hold.
  const std::optional<DbValue> plain = parsePlainText(text, type);
  const bool isPlainNumber = isNumericType(type.type) && endsWithDigit(text) && vm::isNumber(vm::UserText(text));
  if (plain || isPlainNumber) return plain;

  // Only a person who sees the percent sign in the cell can leave it out.
  std::optional<vm::DisplayFormat> format = formatOf(column, evaluation);
  if (format && showsPercentages(*format) && text.find('%') == text.npos) format.reset();
  return parseEditedText(text, {.format = std::move(format)}, DbValue(), type);
}

}  // namespace vn
