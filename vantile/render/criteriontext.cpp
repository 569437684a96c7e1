#include "vantile/render/criteriontext.h"

#include <algorithm>
#include <optional>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/digits.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/query/criterion.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// A program writes the decimals behind a point, also where the user writes them behind a comma.
std::string inUsersNotation(const std::string& number) {
  std::string other = number;
  std::ranges::replace(other, '.', vm::localeSettings().decimalSeparator);
  return !vm::isNumber(vm::UserText(number)) && vm::isNumber(vm::UserText(other)) ? other : number;
}

// Returns the number as a percentage, with all its digits.
std::string percentageText(const std::string& number, double value) {
  const std::optional<Decimal> exact = vm::parseDecimal(vm::UserText(number));
  vm::Digits digits = exact ? vm::Digits(*exact) : vm::Digits(value);
  digits.pointPosition += 2;
  return digits.toGeneralText(vm::localeSettings().decimalSeparator, vm::Digits::Notation::fixed) + "%";
}

// Returns nullopt if the format reads the number as it is, or has no other text for it.
std::optional<std::string> percentageReadAs(const std::string& number, const vm::DisplayFormat& format) {
  const std::optional<double> value = vm::parseNumber(vm::UserText(number));
  const auto isReadFrom = [&](const std::string& text) {
    const std::optional<DbValue> read = format.parse(text, "", DbValue());
    return read && vm::numberOf(*read) == value;
  };
  if (!value || isReadFrom(number)) return std::nullopt;

  const std::string percentage = percentageText(number, *value);
  return isReadFrom(percentage) ? std::optional(percentage) : std::nullopt;
}

// Returns nullopt if the column has no numbers, or shows them without a format.
std::optional<vm::DisplayFormat> numberFormatOf(const VnColumnObject& column, Evaluation& evaluation) {
  const VnValueType type = columnAt(evaluation.vantile(), column.column.value)->type.type;
  return isNumericType(type) ? vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, evalText(column.format, evaluation))
                             : std::nullopt;
}

}  // namespace

const CodeTable* shownCodesOf(const VnInstance& vantile, const VnColumnObject& column) {
  const bool showsTexts = showsCodes(column.style) || std::holds_alternative<VnRadioButtons>(column.style);
  return showsTexts ? displayedCodesOf(vantile, column.column.value) : nullptr;
}

std::string numberAsTyped(const VnColumnObject& column, const std::string& number, Evaluation& evaluation) {
  const std::optional<vm::DisplayFormat> format = numberFormatOf(column, evaluation);
  return format ? percentageReadAs(number, *format).value_or(number) : number;
}

std::string valueOfCriterion(const VnInstance& vantile, std::string_view criterion, CriteriaCell cell) {
  const std::string text = textOfCriterion(criterion);
  const VnValueType type = columnAt(vantile, cell.column)->type.type;
  const std::optional<CriterionPeriod> period = periodOfText(vantile, *queryOf(vantile), text, cell);
  const bool isWholeDate = period && !period->isInAnyYear && period->unit >= vm::DateUnit::day;
  const bool isValue = isWholeDate && (type == VnValueType::time || !period->isTimeOfDay);
  return isValue ? rawText(Cell(period->begin), type) : text;
}

std::string criterionAsTyped(const VnColumnObject& column, std::string_view criterion, Evaluation& evaluation) {
  // An edit mask has its own notation.
  const auto* const mask = std::get_if<VnEditMask>(&column.style);
  const VnValueType type = columnAt(evaluation.vantile(), column.column.value)->type.type;
  if (mask && mask->mask) return std::string(criterion);

  const std::optional<vm::DisplayFormat> format = numberFormatOf(column, evaluation);
  const CodeTable* const codes = shownCodesOf(evaluation.vantile(), column);
  const Lookup* const lookup = lookupOf(column);
  return translateValues(criterion, type, [&](std::string_view value, ValueNotation notation) -> std::optional<std::string> {
    if (notation == ValueNotation::inQuotes) return std::nullopt;

    // A list or code table can display the value 4 as "3", and have a "4" too.
    const std::string stored(value);
    if (codes && codes->valueFor(stored).value_or(stored) != stored) return codes->displayFor(vm::UserText(stored));
    if (lookup && !lookup->displaysValues() && lookup->valueFor(stored).value_or(stored) != stored) {
      if (const std::optional<long> row = lookup->findValue(vm::UserText(stored))) return lookup->displayOf(*row);
    }
    if (!isNumericType(type)) return std::nullopt;

    const std::string number = inUsersNotation(stored);
    const std::optional<std::string> percentage = format ? percentageReadAs(number, *format) : std::nullopt;
    return percentage || number == stored ? percentage : number;
  });
}

}  // namespace vn
