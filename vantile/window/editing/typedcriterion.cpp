#include "vantile/window/editing/typedcriterion.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskentry.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/query/criterion.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/validation.h"

namespace vn {

namespace {

using NewText = std::optional<std::string>;

// Returns the value for a text that the cell displays in place of it.
NewText listedValue(const VnInstance& vantile, const VnColumnObject& object, const std::string& text) {
  if (std::string value = valueForListedText(object, text); value != text) return value;

  const bool showsTexts = showsCodes(object.style) || std::holds_alternative<VnRadioButtons>(object.style);
  const CodeTable* const codes = showsTexts ? displayedCodesOf(vantile, object.column.value) : nullptr;
  NewText value = codes ? codes->valueFor(text) : std::nullopt;
  return value == nullValueText ? std::nullopt : value;
}

NewText maskedValue(std::string_view mask, VnValueType type, std::string_view text) {
  const std::unique_ptr<vm::MaskEntry> entry = vm::MaskEntry::forMask(mask, maskKindOf(type));
  vm::MaskSelection all;
  return entry && entry->paste(text, all) ? NewText(entry->valueText()) : std::nullopt;
}

NewText formattedNumber(std::string_view format, std::string text) {
  const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, format);
  if (!compiled) return std::nullopt;

  // In a list of values, only a point can separate the decimals, whatever the user's settings are.
  std::optional<DbValue> value = compiled->parse(text, "", DbValue());
  if (!value) {
    std::ranges::replace(text, '.', vm::localeSettings().decimalSeparator);
    value = compiled->parse(text, "", DbValue());
  }
  const std::optional<double> number = value ? vm::numberOf(*value) : std::nullopt;
  if (!number || vm::parseNumber(vm::UserText(text)) == number) return std::nullopt;

  const std::string percentage = text + "%";
  return vm::parseNumber(vm::UserText(percentage)) == number ? percentage : rawText(cellOf(*value), VnValueType::number);
}

NewText formattedText(std::string_view format, const std::string& text) {
  const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::text, format);
  const std::optional<DbValue> value = compiled ? compiled->parse(text, "", DbValue()) : std::nullopt;
  const auto* const characters = value ? std::get_if<std::string>(&*value) : nullptr;
  return characters ? NewText(*characters) : std::nullopt;
}

}  // namespace

std::string criterionOfTypedText(VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  const VnColumnObject& object = *cell.object;
  const VnValueType type = columnAt(vantile, cell.column())->type.type;
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);

  return translateValues(text, type, [&](std::string_view value) -> NewText {
    const std::string typed(value);
    if (NewText listed = listedValue(vantile, object, typed)) return listed;

    // The criterion may have been typed into a plain field, and an edit mask has its own notation.
    if (const auto* const mask = std::get_if<VnEditMask>(&object.style); mask && mask->mask)
      return maskedValue(evalText(mask->mask, evaluation), type, typed);

    // Dates stay as they are, because the SQL is made with the column's format.
    const std::string format(evalText(object.format, evaluation));
    if (isDateTimeType(type) || format.empty()) return std::nullopt;
    return isNumericType(type) ? formattedNumber(format, typed) : formattedText(format, typed);
  });
}

}  // namespace vn
