#include "vantile/rows/giventext.h"

#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/texts.h"
#include "hostapi/masks/maskentry.h"
#include "hostapi/text.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/rows/dateformat.h"

namespace vn {

namespace {

using vm::DisplayFormat;

std::optional<DisplayFormat> formatOf(const VnColumn& column, Evaluation& evaluation) {
  if (isDateTimeType(column.type.type)) return dateFormatOf(column, evaluation);

  const auto* const object = cast<VnColumnObject>(column.object);
  if (!object || !object->format) return std::nullopt;
  const auto kind = isNumericType(column.type.type) ? DisplayFormat::Kind::number : DisplayFormat::Kind::text;
  return DisplayFormat::compile(kind, evalText(object->format, evaluation));
}

// Returns the value whose cell shows this text, or the text itself if there is none.
std::string withoutMarks(std::string_view text, const VnColumn& column, Evaluation& evaluation) {
  const auto isShownAs = [text](std::string_view shown) { return vm::trimTrailingBlanks(shown) == vm::trimTrailingBlanks(text); };
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const style = object ? std::get_if<VnEditMask>(&object->style) : nullptr;
  if (const auto mask = style ? vm::MaskEntry::forMask(evalText(style->mask, evaluation), vm::MaskKind::text) : nullptr) {
    vm::MaskSelection start;
    return mask->paste(text, start) && isShownAs(mask->displayText()) ? mask->valueText() : std::string(text);
  }

  const std::optional<DisplayFormat> format = formatOf(column, evaluation);
  const std::optional<DbValue> value = format ? format->parse(text, "", DbValue()) : std::nullopt;
  const auto* const characters = value ? std::get_if<std::string>(&*value) : nullptr;
  const bool hasMarks = characters && *characters != vm::trimTrailingBlanks(text) && isShownAs(format->formatText(*characters).text);
  return hasMarks ? *characters : std::string(text);
}

}  // namespace

bool canHaveMarks(const VnColumn& column) {
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const mask = object ? std::get_if<VnEditMask>(&object->style) : nullptr;
  return object && (object->format || (mask && mask->mask));
}

bool hasChangingFormat(const VnColumn& column) {
  const auto* const object = cast<VnColumnObject>(column.object);
  if (!object) return false;

  const auto* const mask = std::get_if<VnEditMask>(&object->style);
  return (object->format && object->format->expression) || (mask && mask->mask && mask->mask->expression);
}

std::optional<DbValue> parseGivenText(std::string_view text, const VnColumn& column, Evaluation& evaluation, NumberParsing parsing,
                                      std::string_view shownText, const DbValue& oldValue) {
  const VnColumnType type = column.type;
  if (type.type == VnValueType::character) return withoutMarks(text, column, evaluation);

  // A program writes a number by the user's settings, and a date in the order in which the column shows it.
  if (!isDateTimeType(type.type)) {
    if (std::optional<DbValue> value = parseValue(vm::UserText(text), type, parsing)) return value;
  }
  return parseEditedText(text, {std::string(shownText), formatOf(column, evaluation)}, oldValue, type, parsing);
}

}  // namespace vn
