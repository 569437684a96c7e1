#include "vantile/rows/operations/validation.h"

#include <algorithm>
#include <cstddef>
#include <string_view>
#include <utility>
#include <variant>

#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/giventext.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// A text and the item that it is meant for.
struct Input {
  VnInstance& vantile;
  const std::optional<std::string>& text;
  long row;
  int column;

  // The owner can change the definition during a notification, so the column is looked up each time. The result is null if it is gone.
  const VnColumn* definition() const { return columnAt(vantile, column); }

  // In this evaluation gettext() returns the text.
  Evaluation makeEvaluation() const {
    Evaluation evaluation(vantile, row);
    evaluation.textBeingValidated = &text;
    return evaluation;
  }
};

bool satisfiesCodeTable(const Input& input, const VnColumnObject& object) {
  const auto* edit = std::get_if<VnEdit>(&object.style);
  if (!edit || !edit->validateCode) return true;
  const CodeTable* table = codeTableOf(input.vantile, input.column);
  return table && table->findValue(vm::UserText(*input.text));
}

bool passesValidationRule(const Input& input) {
  if (!input.definition()->validation) return true;
  Evaluation evaluation = input.makeEvaluation();
  return evalBool(input.definition()->validation, evaluation);
}

bool isAcceptable(const Input& input, const VnColumnObject* object) {
  if (input.text && exceedsLength(*input.text, input.definition()->type)) return false;
  if (input.text && object && !satisfiesCodeTable(input, *object)) return false;
  return passesValidationRule(input);
}

// Returns the text of the value without any format. A rule may ask for its date(), which reads no text with a time.
std::string plainText(const Cell& value, VnValueType type) {
  std::string text = rawText(value, type);
  constexpr std::string_view midnight = " 00:00:00:000000";
  if (type == VnValueType::dateTime && text.ends_with(midnight)) text.resize(text.size() - midnight.size());
  return text;
}

// Returns the text for the validation rule and the code table, which know nothing of the column's format. It is the typed text, unless that
// means another value without the format: for "7 pieces" it is "7".
std::optional<std::string> textWithoutFormat(const EnteredItem& entered, VnColumnType type) {
  if (!entered.text || !entered.value) return entered.text;

  const Cell value = cellOf(*entered.value);
  const std::optional<DbValue> plain = parseValue(vm::UserText(*entered.text), type, NumberParsing::strict);
  return plain && cellsEqual(cellOf(*plain), value, type.type) ? entered.text : plainText(value, type.type);
}

bool isPasswordColumn(const Input& input) {
  return std::ranges::any_of(input.vantile.columnObjects(), [&](const VnColumnObject* object) {
    return object->column.value == input.column && isPassword(object->style);
  });
}

// Returns the column's own "validationmsg", or an empty string.
std::string customErrorMessage(const Input& input) {
  const VnAttr& custom = input.definition()->validationMessage;
  if (!custom) return {};
  // A message that is not an expression, such as plain words without quotes, is shown as it is written.
  if (!custom->expression) return custom->source;
  Evaluation evaluation = input.makeEvaluation();
  return evaluateToText(*custom->expression, evaluation, vm::readableDigits);
}

std::string itemErrorMessage(const Input& input, bool isMissing, const std::optional<std::string>& shownText) {
  if (isInQueryMode(input.vantile)) return message(Message::invalidCriteria);
  if (std::string custom = customErrorMessage(input); !custom.empty()) return custom;
  if (isMissing) return message(Message::valueRequired);

  // A password must not appear on the screen, so the message names the column instead.
  if (isPasswordColumn(input)) return message(Message::validationFailed, {input.definition()->name});

  constexpr std::size_t maxQuotedLength = 80;
  std::string_view quoted = shownText ? std::string_view(*shownText) : input.text ? std::string_view(*input.text) : "null!";
  if (quoted.size() > maxQuotedLength) quoted = quoted.substr(0, mbcs::charStart(quoted, maxQuotedLength));
  return message(Message::validationFailed, {quoted});
}

ValidatedText validateCriterion(VnInstance& vantile, const EnteredItem& entered, long row, int column) {
  std::optional<std::string> text = entered.text;
  if (text && mbcs::compareNoCase(*text, nullValueText) == 0) text.reset();

  // On its own, a keyword can only be meant as a value, such as the state "OR".
  if (text && isCriterionKeyword(*text)) text = criterionForText(*text);

  if (entered.isRefused || !isAcceptableCriterion(vantile, text.value_or(""), row, column)) {
    const ItemErrorAction action = reportItemError(vantile, text, row, column);
    if (action == rejectSilently) return {ValidatedText::rejected};
    if (action == keepOldValue) text.reset();
  }

  // The owner may have removed the row or left query mode meanwhile.
  if (!isInQueryMode(vantile) || row >= viewOf(vantile).rowCount()) return {ValidatedText::unchanged};
  return {ValidatedText::changed, text ? DbValue(*text) : DbValue()};
}

bool isSameItem(const Cell& item, const Cell& entered, VnColumnType type) {
  if (cellsEqual(item, entered, type.type)) return true;
  const bool areTexts = type.type == VnValueType::character && !item.isNull() && !entered.isNull();
  return areTexts && withoutPadding(item.text(), type) == entered.text();
}

}  // namespace

// A length of 0 means that there is no limit.
bool exceedsLength(const std::string& text, VnColumnType type) {
  const bool isText = type.type == VnValueType::character || type.type == VnValueType::timestamp;
  return isText && type.size > 0 && text.size() > std::size_t(type.size);
}

bool requiresValue(const VnColumnObject& object) {
  return std::visit(
      [](const auto& style) {
        if constexpr (requires { style.required; }) return style.required;
        return false;
      },
      object.style);
}

bool emptyTextMeansNull(const VnEditStyle& style, VnValueType type) {
  if (std::holds_alternative<VnEditMask>(style)) return isNumericType(type) || isDateTimeType(type);
  return std::visit(
      [](const auto& each) {
        if constexpr (requires { each.nilIsNull; }) return each.nilIsNull;
        return false;
      },
      style);
}

TextCase textCaseOf(const VnEditStyle& style) {
  return std::visit(
      [](const auto& alternative) {
        if constexpr (requires { alternative.textCase; }) return alternative.textCase;
        return TextCase::any;
      },
      style);
}

ItemErrorAction reportItemError(VnInstance& vantile, const std::optional<std::string>& text, long row, int column, bool isMissing,
                                const std::optional<std::string>& shownText) {
  const int reply =
      notify(vantile, itemError, row + 1, columnReference(vantile, column), text ? std::string_view(*text) : std::string_view());
  if (reply == rejectSilently || reply == acceptAnyway || reply == keepOldValue) return ItemErrorAction(reply);

  const Input input{vantile, text, row, column};
  if (!input.definition()) return keepOldValue;
  showMessageBox(vantile, itemErrorMessage(input, isMissing, shownText));
  return rejectSilently;
}

ValidatedText validateText(VnInstance& vantile, const EnteredItem& entered, long row, int column, const VnColumnObject* object) {
  const VnColumn* const definition = columnAt(vantile, column);
  if (!definition) return {ValidatedText::unchanged};
  const VnColumnType type = definition->type;
  if (type.type == VnValueType::blob || type.type == VnValueType::none) return {ValidatedText::unchanged};

  if (isInQueryMode(vantile)) return validateCriterion(vantile, entered, row, column);

  // The input fields of a rich text document have no edit style.
  if (vantile.processing == richTextStyle) object = nullptr;

  const TrackedRow trackedRow(*viewOf(vantile).displayedRows(), row);
  const std::optional<DbValue> value = entered.text ? entered.value : DbValue();
  const bool isNull = value && std::holds_alternative<std::monostate>(*value);
  const std::optional<std::string> plainText = isNull ? std::nullopt : textWithoutFormat(entered, type);
  const Input input{vantile, plainText, row, column};
  const bool isMissing = isNull && object && requiresValue(*object);
  if (!value || isMissing || !isAcceptable(input, object)) {
    const ItemErrorAction action = reportItemError(vantile, entered.text, row, column, isMissing, entered.shownText);
    if (action == rejectSilently) return {ValidatedText::rejected};
    // The owner can overrule a validation, but cannot have a text stored that is no value of the column's type.
    if (action == keepOldValue || !value) return {ValidatedText::unchanged};
  }

  // The owner may have removed the row or the column meanwhile, or entered query mode.
  const Cell* const cells = input.definition() && !isInQueryMode(vantile) ? findCells(vantile, trackedRow) : nullptr;
  if (!cells || isSameItem(cells[column], cellOf(*value), type)) return {ValidatedText::unchanged};
  return {ValidatedText::changed, *value};
}

ValidatedText validateText(VnInstance& vantile, std::optional<std::string> text, long row, int column, const VnColumnObject* object) {
  EnteredItem entered{std::move(text)};
  const VnColumn* const definition = entered.text && !isInQueryMode(vantile) ? columnAt(vantile, column) : nullptr;
  if (definition) {
    Evaluation evaluation(vantile, row);
    entered.value = parseGivenText(*entered.text, *definition, evaluation);
  }
  return validateText(vantile, entered, row, column, object);
}

}  // namespace vn
