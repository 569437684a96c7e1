// The exported functions that read and set single items. Rows and columns are numbered from 1 throughout this file.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "include/kqvne80.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/giventext.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/query/criterion.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/truncate.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/objectstatements.h"

using namespace vn;

namespace {

// In query mode the criteria take the place of the primary buffer.
bool holdsCriteria(const VnInstance& vantile, Rows::Buffer buffer) { return buffer == Rows::primary && isInQueryMode(vantile); }

const Rows& rowsWithBuffer(VnInstance& vantile, Rows::Buffer buffer) {
  return holdsCriteria(vantile, buffer) ? *viewOf(vantile).criteria : *viewOf(vantile).rows;
}

bool hasRow(VnInstance& vantile, int row, Rows::Buffer buffer = Rows::primary) {
  return row >= 1 && row <= rowsWithBuffer(vantile, buffer).count(buffer);
}

const VnCompute* findComputedField(const VnInstance& vantile, int number) {
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects)
      if (const auto* field = cast<VnCompute>(object.get()); field && field->computeId == number) return field;
  return nullptr;
}

// Returns the type of a column or computed field, or VnValueType::none if there is none with this number.
VnValueType typeOfItems(const VnInstance& vantile, int number) {
  if (number >= VN_FIRST_COMPUTED_FIELD) {
    const VnCompute* const field = findComputedField(vantile, number);
    return field ? computedValueType(vantile, field->expression) : VnValueType::none;
  }
  const VnColumn* const column = columnAt(vantile, number);
  return column ? column->type.type : VnValueType::none;
}

// ---- Reading ----

// The arguments that all functions for reading have in common.
struct ItemAddress {
  int row;
  int column;
  int buffer;
  int original;
};

struct Item {
  VnValueType type;
  // Of a computed text, this cell only says whether it is null.
  Cell value;
  // The value without a display format. It is empty for a null.
  std::string text;
};

Item evaluateComputedField(VnInstance& vantile, const ItemAddress& address, VnValueType type) {
  const Expression& expression = *findComputedField(vantile, address.column)->expression->expression;
  Evaluation evaluation(vantile, viewOf(vantile), address.row - 1);
  std::string text = evaluateToText(expression, evaluation, vm::readableDigits);
  if (type == VnValueType::number) return {type, expression.number(evaluation), std::move(text)};
  if (isDateTimeType(type)) return {type, expression.dateTime(evaluation), std::move(text)};

  const bool isNullText = expression.type() == ResultType::text && isNull(expression.text(evaluation));
  return {type, isNullText ? Cell() : Cell::text(""), std::move(text)};
}

// Returns the result of `use(const Item&)`, or the error code if there is no such item.
template <class Function>
int readItem(VnWindow window, const ItemAddress& address, Function use) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    const auto buffer = toRowBuffer(address.buffer);
    if (!buffer || !hasRow(vantile, address.row, *buffer)) return VNE_BADROW;
    const VnValueType type = typeOfItems(vantile, address.column);
    if (type == VnValueType::none) return VNE_BADCOLUMN;
    if (type == VnValueType::blob) return VNE_BADTYPE;

    if (address.column >= VN_FIRST_COMPUTED_FIELD) {
      // Expressions can only read the primary buffer.
      if (*buffer != Rows::primary) return VNE_BADCOLUMN;
      return use(evaluateComputedField(vantile, address, type));
    }

    const Rows& rows = rowsWithBuffer(vantile, *buffer);
    const Row& row = rows.row(address.row - 1, *buffer);
    const Cell& value = address.original ? rows.original(row, address.column) : row.cells()[address.column];
    const VnValueType storedType = holdsCriteria(vantile, *buffer) ? VnValueType::character : type;
    return use(Item{storedType, value, rawText(value, storedType)});
  });
}

// ---- Setting ----

// A value of the type dateTime may also be set in a column of type date or time.
int setItem(VnWindow window, int row, int column, VnValueType valueType, DbValue value) {
  return withVantile(window, [&](VnInstance& vantile) {
    if (!hasRow(vantile, row)) return VNE_BADROW;
    if (typeOfItems(vantile, column) == VnValueType::none) return VNE_BADCOLUMN;
    if (column >= VN_FIRST_COMPUTED_FIELD) return VNE_BADTYPE;

    const VnColumnType stored = isInQueryMode(vantile) ? VnColumnType{VnValueType::character} : columnAt(vantile, column)->type;
    const bool typesMatch = valueType == VnValueType::dateTime ? isDateTimeType(stored.type) : stored.type == valueType;
    if (!typesMatch || !fitToColumn(value, stored)) return VNE_BADTYPE;
    storeItem(vantile, row - 1, column, value);
    return VN_DONE;
  });
}

// Reads a text for an item, or a criterion in query mode.
EnteredItem readGivenText(VnInstance& vantile, int row, int column, std::optional<std::string> text) {
  const VnColumn& definition = *columnAt(vantile, column);
  if (!text || isSortRow(vantile, row - 1)) return {std::move(text)};

  text = valueForListedText(vantile, column, std::move(*text));
  if (isInQueryMode(vantile)) return {std::move(text)};
  if (text == nullValueText) return {};

  Evaluation evaluation(vantile, viewOf(vantile), row - 1);
  std::optional<DbValue> value = parseGivenText(*text, definition, evaluation);
  return {std::move(text), std::move(value)};
}

template <class Number>
DbValue numberOrNull(const Number* number) {
  return number ? DbValue(double(*number)) : DbValue();
}

}  // namespace

int vnGetItemString(VnWindow window, int row, int column, char* text, int size, int buffer, int original) {
  copyToBuffer("", text, size);
  return readItem(window, {row, column, buffer, original}, [&](const Item& item) {
    if (item.value.isNull()) return VNE_NULLITEM;
    copyToBuffer(item.text, text, size);
    return VN_OK;
  });
}

int vnGetItemStringLong(VnWindow window, int row, int column, char* text, int size, int buffer, int original) {
  return vnGetItemString(window, row, column, text, size, buffer, original);
}

int vnGetItemLength(VnWindow window, int row, int column, int buffer, int original) {
  const int lengthOrError = readItem(window, {row, column, buffer, original}, [](const Item& item) { return int(item.text.size()); });
  return std::max(lengthOrError, 0);
}

int vnGetItemLengthLong(VnWindow window, int row, int column, int buffer, int original) {
  return vnGetItemLength(window, row, column, buffer, original);
}

int vnGetItemDouble(VnWindow window, int row, int column, double* number, int buffer, int original) {
  return readItem(window, {row, column, buffer, original}, [&](const Item& item) {
    if (!isNumericType(item.type)) return VNE_BADTYPE;
    if (item.value.isNull()) return VNE_NULLITEM;
    if (number) *number = item.value.number();
    return VN_OK;
  });
}

int vnGetItemDateTime(VnWindow window, int row, int column, VnDateTime* value, int buffer, int original) {
  return readItem(window, {row, column, buffer, original}, [&](const Item& item) {
    if (!isDateTimeType(item.type)) return VNE_BADTYPE;
    if (item.value.isNull()) return VNE_NULLITEM;
    if (value) *value = item.value.dateTime();
    return VN_OK;
  });
}

int vnGetItemStatus(VnWindow window, int row, int column, int bufferCode) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    const auto buffer = toRowBuffer(bufferCode);
    if (!buffer || !hasRow(vantile, row, *buffer)) return VNE_BADROW;
    const Rows& rows = rowsWithBuffer(vantile, *buffer);
    if (column < 0 || column > rows.columnCount()) return VNE_BADCOLUMN;
    return rows.status(rows.row(row - 1, *buffer), column);
  });
}

int vnGetColumnType(VnWindow window, int column) {
  return withVantile(window, [&](VnInstance& vantile) -> int {
    const VnValueType type = typeOfItems(vantile, column);
    if (type == VnValueType::none) return VNE_BADCOLUMN;
    return int(type);
  });
}

int vnGetItemType(VnWindow window, int column) { return vnGetColumnType(window, column); }

int vnSetItemString(VnWindow window, int row, int column, const char* text) {
  return setItem(window, row, column, VnValueType::character, text ? DbValue(std::string(text)) : DbValue());
}

int vnSetItemDouble(VnWindow window, int row, int column, const double* value) {
  return setItem(window, row, column, VnValueType::number, numberOrNull(value));
}

int vnSetItemDateTime(VnWindow window, int row, int column, const VnDateTime* value) {
  return setItem(window, row, column, VnValueType::dateTime, value ? DbValue(*value) : DbValue());
}

int vnSetItemDecimal(VnWindow window, int row, int column, const unsigned char* value) {
  if (!value) return setItem(window, row, column, VnValueType::decimal, DbValue());

  constexpr std::size_t decimalSize = 16;
  const auto decimal = Decimal::fromBytes(std::span<const std::uint8_t, decimalSize>(value, decimalSize));
  if (!decimal) return VNE_BADTYPE;
  return setItem(window, row, column, VnValueType::decimal, *decimal);
}

int vnSetItemReal(VnWindow window, int row, int column, const float* value) {
  return setItem(window, row, column, VnValueType::real, value ? DbValue(widenReal(*value)) : DbValue());
}

int vnSetItemLong(VnWindow window, int row, int column, const int32_t* value) {
  return setItem(window, row, column, VnValueType::long_, numberOrNull(value));
}

int vnSetItemULong(VnWindow window, int row, int column, const uint32_t* value) {
  return setItem(window, row, column, VnValueType::ulong, numberOrNull(value));
}

int vnSetItemText(VnWindow window, int row, int column, const char* text) {
  return withVantile(window, [&](VnInstance& vantile) {
    if (!hasRow(vantile, row)) return VNE_BADROW;
    const VnColumn* const definition = columnAt(vantile, column);
    if (!definition) return VNE_BADCOLUMN;
    if (definition->type.type == VnValueType::blob) return VNE_BADTYPE;

    // Like the functions for the other types, this one stores a null without asking the validation rule, which is written for typed texts.
    if (!text && !isInQueryMode(vantile)) {
      if (!viewOf(vantile).displayedRows()->row(row - 1).cells()[column].isNull()) storeItem(vantile, row - 1, column, DbValue());
      return VN_DONE;
    }

    const TrackedRow trackedRow(*viewOf(vantile).displayedRows(), row - 1);
    const EnteredItem entered = readGivenText(vantile, row, column, text ? std::optional<std::string>(text) : std::nullopt);
    const ValidatedText validated = validateText(vantile, entered, row - 1, column, nullptr);
    if (validated.outcome == ValidatedText::rejected) return VNE_BADTYPE;
    if (validated.outcome == ValidatedText::changed) storeItem(vantile, trackedRow, column, validated.value);
    return VN_DONE;
  });
}
