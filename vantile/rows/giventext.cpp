#include "vantile/rows/giventext.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/formats/texts.h"
#include "hostapi/masks/editmask.h"
#include "hostapi/masks/maskentry.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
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
  const std::string_view source = evalText(object->format, evaluation);

  // This stands for a text as it is, or for the edit mask if the column has one.
  if (kind == DisplayFormat::Kind::text && vm::equalsIgnoringAsciiCase(source, "[general]")) return std::nullopt;

  std::optional<DisplayFormat> format = DisplayFormat::compile(kind, source);
  if (format) format->requirePercentSign();
  return format;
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

// Somebody who types "-,50" can mean fifty cents, but other programs write negative numbers without the zero.
std::string withZeroBeforeDecimals(std::string_view plainNumber) {
  std::string number(vm::trimSurroundingBlanks(plainNumber));
  if (number.size() > 2 && number[0] == '-' && vm::localeSettings().isDecimalSeparator(number[1])) number.insert(1, "0");
  return number;
}

// Returns whether the texts are the same apart from the blanks around them and the kind of those within.
bool differOnlyInBlanks(std::string_view a, std::string_view b) {
  const auto areAlike = [](char c, char d) { return c == d || (vm::isAnyBlank(c) && vm::isAnyBlank(d)); };
  return std::ranges::equal(vm::withoutSurroundingSpace(a), vm::withoutSurroundingSpace(b), areAlike);
}

bool areEqualBeforeBlanks(std::string_view a, std::string_view b) { return vm::trimTrailingBlanks(a) == vm::trimTrailingBlanks(b); }

// Returns the value that a cell with this mask shows as `text`, or nullopt if there is none. The value may be longer than the mask.
std::optional<std::string> valueShownByMask(const std::vector<vm::MaskPiece>& pieces, std::string_view text) {
  const auto shownText = [&pieces](const std::string& value) {
    std::string shown;
    for (const vm::MaskPlace& place : vm::fillTextMask(pieces, value)) shown += place.text;
    return shown;
  };

  std::vector<std::string_view> characters;
  for (std::size_t offset = 0; offset < text.size(); offset += characters.back().size())
    characters.push_back(text.substr(offset, mbcs::charSize(text, offset)));

  // A text of the same length shows where the mask has its literals.
  const auto literals = std::size_t(std::ranges::count(pieces, false, &vm::MaskPiece::isPlaceholder));
  const std::string anyValue(characters.size() - std::min(literals, characters.size()), 'x');
  std::string value;
  std::size_t next = 0;
  for (const vm::MaskPlace& place : vm::fillTextMask(pieces, anyValue)) {
    if (next == characters.size()) break;
    if (place.placeholder) value += characters[next];
    next++;
  }
  value.resize(vm::trimTrailingBlanks(value).size());
  return areEqualBeforeBlanks(shownText(value), text) ? std::optional(value) : std::nullopt;
}

// Returns the literals in front of the mask if they have a letter or digit, such as "CHE-" in "CHE-###.###".
std::string leadingWord(const std::vector<vm::MaskPiece>& pieces) {
  std::string word;
  for (auto piece = pieces.begin(); piece != pieces.end() && !piece->isPlaceholder; ++piece) word += piece->text;
  return vm::hasLetterOrDigit(word) ? word : "";
}

// Replaces all that the mask shows by the text. Returns the new value, or nullopt if a cell with this mask refuses the text.
std::optional<std::string> valueTypedInto(vm::MaskEntry& mask, std::string_view text) {
  vm::MaskSelection replaced{0, mask.displayText().size()};
  mask.erase(replaced, vm::MaskEntry::Direction::forward);
  return mask.paste(text, replaced) ? std::optional(mask.valueText()) : std::nullopt;
}

// Returns whether the column has the values of a list, a check box or radio buttons. Blanks in front of these mean nothing.
bool holdsCodes(const VnColumn& column) {
  const auto* const object = cast<VnColumnObject>(column.object);
  if (!object) return false;
  const auto* const edit = std::get_if<VnEdit>(&object->style);
  const auto* const mask = std::get_if<VnEditMask>(&object->style);
  return edit ? edit->codeTable : mask ? mask->codeTable : true;
}

// Returns the value that is meant by a text for a cell with this format.
std::string valueMeantBy(const DisplayFormat& format, const std::string& text) {
  const std::optional<DbValue> value = format.parse(text, "", DbValue());
  const auto* const characters = value ? std::get_if<std::string>(&*value) : nullptr;
  if (!characters) return text;

  // Blanks are no marks, but those of "@@@@ @@@@" can fill up a short value.
  const bool isFilledUp =
      text.starts_with(*characters) && format.formatText(*characters).text == text && format.formatText(text).text != text;
  return differOnlyInBlanks(*characters, text) && !isFilledUp ? text : *characters;
}

}  // namespace

std::string withoutShownMarks(std::string_view text, const VnColumn& column, Evaluation& evaluation) {
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const style = object ? std::get_if<VnEditMask>(&object->style) : nullptr;
  const std::string_view mask = style ? evalText(style->mask, evaluation) : std::string_view();
  const std::optional<DisplayFormat> format = formatOf(column, evaluation);

  if (format && (!style || style->useFormat)) return valueMeantBy(*format, std::string(text));
  if (!vm::EditMask::compile(mask, vm::MaskKind::text)) return std::string(text);

  const std::vector<vm::MaskPiece> pieces = vm::splitMask(mask, vm::MaskKind::text);
  std::optional<std::string> value = valueShownByMask(pieces, text);
  if (!value) value = valueShownByMask(pieces, leadingWord(pieces) + std::string(text));
  if (value) return *value;

  const std::unique_ptr<vm::MaskEntry> entry = vm::MaskEntry::forMask(mask, vm::MaskKind::text);
  value = valueTypedInto(*entry, text);
  return value && entry->isStorable() ? *value : std::string(text);
}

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
  if (type.type == VnValueType::character)
    return withoutShownMarks(holdsCodes(column) ? vm::trimSurroundingBlanks(text) : text, column, evaluation);

  // Other programs copy a cell with a line break.
  text = text.substr(0, text.find_last_not_of("\r\n") + 1);

  // A plain number is the value itself, whatever the cells write around it. Marks mean what they mean in the cells.
  if (isNumericType(type.type) && isPlainNumber(text)) {
    const std::string number = withZeroBeforeDecimals(text);
    const std::optional<DbValue> value = parseValue(vm::UserText(number), type, parsing);

    // The format must not make a percentage of a number that the column cannot hold.
    if (value || vm::isNumber(vm::UserText(number))) return value;
  }
  const std::unique_ptr<vm::MaskEntry> mask = text != shownText ? maskOf(column, evaluation) : nullptr;
  if (!mask || isDateTimeType(type.type)) {
    const auto value = parseEditedText(text, {std::string(shownText), formatOf(column, evaluation)}, oldValue, type, parsing);
    if (value || !mask) return value;
  }

  // As in a cell, the text replaces what the mask shows of the old value, and what the mask hides stays.
  mask->setValue(oldValue);
  const std::optional<std::string> value = valueTypedInto(*mask, text);
  return value ? parseValue(vm::UserText(*value), type, parsing) : std::nullopt;
}

}  // namespace vn
