#include "vantile/window/editing/typedcriterion.h"

#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskentry.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/render/criteriontext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/giventext.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/query/criterion.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/validation.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/editing/lettercase.h"

namespace vn {

namespace {

using NewText = std::optional<std::string>;

// Returns the value for a text of the code table, which may be null.
NewText codedValue(const CodeTable* codes, const std::string& text) {
  NewText value = codes ? codes->valueFor(text) : std::nullopt;
  return value == nullValueText ? std::nullopt : value;
}

// Returns whether a code table displays the value itself, be it in another notation, such as 10% for 0.1.
bool isSameValue(const std::string& displayed, const std::string& value, VnValueType type) {
  if (displayed == value || type == VnValueType::character) return displayed == value;

  const std::optional<std::string> key = valueKey(vm::UserText(displayed), type);
  return key && key == valueKey(vm::UserText(value), type);
}

// Returns the value that the list has for a displayed text, or the text itself if it is not listed. Returns nullopt for an ambiguous text.
// As in a cell with data, a text that is also another value of the list means what the list displays so.
NewText valueOfListedText(const VnColumnObject& object, const Lookup& lookup, const std::string& text, Evaluation& evaluation) {
  const NewText known = textToFind(object, lookup, text, evaluation);
  if (known && lookup.isAmbiguous(*known)) return std::nullopt;

  const NewText value = known ? lookup.valueFor(*known) : std::nullopt;
  return value && value != known ? *value : text;
}

// Returns the value for a text in quotes that the cells display only for another value, and otherwise the text itself. Returns nullopt if
// it is displayed for several values.
NewText valueOfQuotedText(const VnInstance& vantile, const VnColumnObject& object, const std::string& text, Evaluation& evaluation) {
  const Lookup* const lookup = lookupOf(object);
  const NewText listed = lookup ? valueForUniqueText(*lookup, text) : text;
  if (listed != text) return listed == nullValueText ? text : listed;

  const CodeTable* const codes = displayedCodesOf(vantile, object.column.value);
  if (codes && codes->findValue(vm::UserText(text))) return text;

  const CodeTable* const shownCodes = shownCodesOf(vantile, object);
  if (shownCodes && shownCodes->isAmbiguous(text)) return std::nullopt;
  if (NewText coded = codedValue(shownCodes, text)) return coded;

  const VnColumn& column = *columnAt(vantile, object.column.value);
  return column.type.type == VnValueType::character ? withoutShownMarks(text, column, evaluation) : text;
}

// Returns the text that the mask makes of the value, or nullopt if it refuses the value.
NewText maskedValue(std::string_view mask, VnValueType type, std::string_view text) {
  const std::unique_ptr<vm::MaskEntry> entry = vm::MaskEntry::forMask(mask, maskKindOf(type));
  if (!entry) return std::string(text);

  entry->searchAnyYear();
  vm::MaskSelection all;
  return entry->paste(text, all) && entry->isStorable() ? NewText(entry->valueText()) : std::nullopt;
}

// Returns the number without its format, or nullopt if the cell refuses it.
NewText formattedNumber(const std::optional<vm::DisplayFormat>& format, const std::string& text, VnColumnType type) {
  if (canMeanThousands(text, format, type)) return std::nullopt;

  const std::optional<double> plain = vm::parseNumber(vm::UserText(text));
  if (!format) return plain ? NewText(text) : std::nullopt;

  const std::optional<DbValue> value = format->parse(text, "", DbValue());
  const std::optional<double> number = value ? vm::numberOf(*value) : std::nullopt;
  if (!number || plain == number) return number ? NewText(text) : std::nullopt;

  const std::string percentage = text + "%";
  return vm::parseNumber(vm::UserText(percentage)) == number ? percentage : rawText(cellOf(*value), VnValueType::number);
}

// Returns whether the criterion asks for values that come before or behind another one.
bool comparesOrder(const std::string& text) {
  const std::optional<Criterion> criterion = parseCriterion(text, VnValueType::character);
  const std::string comparison = criterion ? criterion->comparison : "";
  return comparison != "<>" && comparison.find_first_of("<>") != comparison.npos;
}

NewText formattedText(std::string_view format, const std::string& text) {
  const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::text, format);
  const std::optional<DbValue> value = compiled ? compiled->parse(text, "", DbValue()) : std::nullopt;
  const auto* const characters = value ? std::get_if<std::string>(&*value) : nullptr;
  return characters ? NewText(*characters) : std::nullopt;
}

// The values have no marks of the format, so "like (0316)%" asks for those that begin with 0316. Other patterns stay as they are, and so do
// those in quotes.
std::string patternWithoutMarks(std::string_view format, const std::string& text) {
  const std::optional<Criterion> criterion = parseCriterion(text, VnValueType::character);
  const bool isPattern = criterion && criterion->comparison.ends_with("like") && criterion->values.size() == 1;
  const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::text, format);
  if (!isPattern || !compiled || !text.ends_with(criterion->values[0])) return text;

  const std::string& pattern = criterion->values[0];
  const std::string beginning = pattern.substr(0, pattern.find_first_of("%_["));
  if (beginning + "%" != pattern) return text;

  // What is no code yet can become one with another digit, as AB- in "@@-@@@@".
  for (const std::string next : {"", "0"}) {
    const NewText value = formattedText(format, beginning + next);
    const std::string shown = value ? compiled->formatText(*value).text : "";
    const bool isShownSo =
        value && (shown.starts_with(beginning) || shown.starts_with(std::string(compiled->literalInFront()) + beginning));
    if (isShownSo && *value != beginning + next)
      return text.substr(0, text.size() - pattern.size()) + value->substr(0, value->size() - next.size()) + "%";
  }
  return text;
}

}  // namespace

std::optional<std::string> criterionOfTypedText(VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  const VnColumnObject& object = *cell.object;
  const VnValueType type = columnAt(vantile, cell.column())->type.type;
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);

  const CodeTable* const codes = shownCodesOf(vantile, object);
  const Lookup* const lookup = lookupOf(object);
  const bool comparesKeys = lookup && !lookup->displaysValues() && comparesOrder(text);

  bool isRefused = false;
  const auto orRefuse = [&isRefused](NewText value) {
    isRefused = isRefused || !value;
    return value;
  };
  std::string criterion = translateValues(text, type, [&](std::string_view value, ValueNotation notation) -> NewText {
    const std::string typed(value);
    const std::string spelled = spellingInList(vantile, cell, typed);
    if (notation == ValueNotation::inQuotes)
      return comparesOrder(text) ? std::nullopt : orRefuse(valueOfQuotedText(vantile, object, spelled, evaluation));

    const NewText listed =
        lookup && !lookup->displaysValues() ? orRefuse(valueOfListedText(object, *lookup, spelled, evaluation)) : spelled;

    // The keys of a list are in another order than what it displays. Only beside texts can a number be meant as a key.
    if (comparesKeys && (listed != spelled || lookup->display.type() != VnValueType::character)) return orRefuse(std::nullopt);
    if (listed != spelled && listed != nullValueText) return listed;
    if (codes && codes->isAmbiguous(spelled)) return orRefuse(std::nullopt);
    if (NewText coded = codedValue(codes, spelled))
      return comparesOrder(text) && !isSameValue(spelled, *coded, type) ? orRefuse(std::nullopt) : coded;

    // The criterion may have been typed into a plain field, and an edit mask has its own notation.
    if (const auto* const mask = std::get_if<VnEditMask>(&object.style); mask && mask->mask) {
      const NewText masked = orRefuse(maskedValue(evalText(mask->mask, evaluation), type, typed));
      return masked ? NewText(criterionOfMaskedValue(vantile, cell, *masked, std::nullopt)) : masked;
    }

    // Dates stay as they are, because the SQL is made with the column's format.
    if (isDateTimeType(type)) {
      const bool isClear = isReadAsTyped(vantile, *queryOf(vantile), typed, {cell.row, cell.column()}, object);
      return isClear ? std::nullopt : orRefuse(std::nullopt);
    }
    const std::string format(evalText(object.format, evaluation));
    if (isNumericType(type)) {
      const auto compiled = vm::DisplayFormat::compile(vm::DisplayFormat::Kind::number, format);
      const NewText number = orRefuse(formattedNumber(compiled, typed, columnAt(vantile, cell.column())->type));
      if (!number) return number;

      const std::optional<DbValue> value = parseValue(vm::UserText(*number), {VnValueType::number}, NumberParsing::strict);
      const bool isUnclear = value && isDisplayedForAnother({typed, *value, compiled}, type, lookup, codes);
      return isUnclear ? orRefuse(std::nullopt) : number;
    }
    return format.empty() ? std::nullopt : formattedText(format, typed);
  });
  if (isRefused) return std::nullopt;
  return type == VnValueType::character ? patternWithoutMarks(evalText(object.format, evaluation), criterion) : criterion;
}

std::string criterionOfMaskedValue(VnInstance& vantile, const CellPosition& cell, const std::string& value,
                                   const std::optional<CriterionPeriod>& previous) {
  const VnValueType type = columnAt(vantile, cell.column())->type.type;
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);
  const std::optional<vm::DisplayFormat> format = dateFormatOf(*cell.object, type, evaluation);
  const auto written = format ? vm::readDateTime(vm::UserText(value), dateKindOf(type), vm::DateOrder::yearMonthDay) : std::nullopt;
  if (!written) return value;

  const VnDateTime& moment = written->value;
  if (type == VnValueType::dateTime && !format->showsDate()) {
    const bool hasOtherDate = previous && !previous->isTimeOfDay;
    return hasOtherDate ? textOfPeriod({vm::withDateOf(moment, previous->begin), written->smallestUnit}, type)
                        : textOfPeriod({moment, written->smallestUnit}, VnValueType::time);
  }
  const bool hasOtherTime = previous && previous->isTimeOfDay && format->smallestUnit() <= vm::DateUnit::day;
  if (type == VnValueType::dateTime && hasOtherTime) return textOfPeriod({vm::withDateOf(previous->begin, moment), previous->unit}, type);

  return format->showsDate() && !format->showsYear() ? format->formatDateTime(moment).text : value;
}

std::string textOfPeriod(const CriterionPeriod& period, VnValueType type) {
  constexpr std::string_view secondsAndFraction = ":00:000000";
  constexpr std::string_view fraction = ":000000";
  std::string text = rawText(cellOf(period.begin), type);
  if (type == VnValueType::date) return text;
  if (type == VnValueType::dateTime && period.unit <= vm::DateUnit::day) return rawText(cellOf(period.begin), VnValueType::date);
  if (period.unit <= vm::DateUnit::minute) text.resize(text.size() - secondsAndFraction.size());
  if (period.unit == vm::DateUnit::second) text.resize(text.size() - fraction.size());
  return text;
}

}  // namespace vn
