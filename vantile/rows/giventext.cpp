#include "vantile/rows/giventext.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/texts.h"
#include "hostapi/masks/maskentry.h"
#include "hostapi/text.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/valuekey.h"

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

// Returns null if the cells of the column have no valid mask.
std::unique_ptr<vm::MaskEntry> maskOf(const VnColumn& column, Evaluation& evaluation) {
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const style = object ? std::get_if<VnEditMask>(&object->style) : nullptr;
  return style ? vm::MaskEntry::forMask(evalText(style->mask, evaluation), maskKindOf(column.type.type)) : nullptr;
}

// Returns whether the text is a number without any marks, such as a percent sign or parentheses.
bool isPlainNumber(std::string_view text) {
  const auto belongsToNumber = [](char c) {
    const vm::LocaleSettings& locale = vm::localeSettings();
    return vm::isDigit(c) || locale.isDecimalSeparator(c) || locale.isThousandsSeparator(c) ||
           std::string_view("+-eE").find(c) != std::string_view::npos;
  };
  text = vm::trimSurroundingBlanks(text);
  return !text.empty() && text.back() != '-' && std::ranges::all_of(text, belongsToNumber);
}

// Returns the value whose cell shows this text, or the text itself if there is none.
std::string withoutMarks(std::string_view text, const VnColumn& column, Evaluation& evaluation) {
  const auto isShownAs = [text](std::string_view shown) { return vm::trimTrailingBlanks(shown) == vm::trimTrailingBlanks(text); };
  if (const auto mask = maskOf(column, evaluation)) {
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
  if (isNullValueText(text)) return DbValue();
  if (type.type == VnValueType::character) return withoutMarks(text, column, evaluation);

  // Other programs copy a cell with a line break.
  text = text.substr(0, text.find_last_not_of("\r\n") + 1);

  // A plain number is the value itself, even where the cells show it as a percentage. Marks mean what they mean in the cells.
  if (isNumericType(type.type) && isPlainNumber(text)) {
    if (std::optional<DbValue> value = parseValue(vm::UserText(text), type, parsing)) return value;
  }
  const std::unique_ptr<vm::MaskEntry> mask = text != shownText ? maskOf(column, evaluation) : nullptr;
  if (!mask || isDateTimeType(type.type)) {
    const auto value = parseEditedText(text, {std::string(shownText), formatOf(column, evaluation)}, oldValue, type, parsing);
    if (value || !mask) return value;
  }
  vm::MaskSelection start;
  return mask->paste(text, start) ? parseValue(vm::UserText(mask->valueText()), type, parsing) : std::nullopt;
}

}  // namespace vn
