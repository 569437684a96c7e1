// Values of single cells.
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/validation.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/window/entervantile.h"

using namespace vn;

namespace {

using enum VnValueType;

enum Failure { badRow = -1, badColumn = -2, wrongType = -4, isNullItem = -6 };

constexpr int firstComputed = 1001;

const VnCompute* computedField(const VnInstance& vantile, int column) {
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects)
      if (const auto* field = cast<VnCompute>(object.get()); field && field->computeId == column) return field;
  return nullptr;
}

VnValueType typeOfColumn(const VnInstance& vantile, int column) {  // none: there is no such column
  if (column >= firstComputed) {
    const VnCompute* field = computedField(vantile, column);
    return field ? computedValueType(vantile, field->expression) : none;
  }
  return vantile.table && column >= 1 && column <= int(vantile.table->columns.size())
             ? vantile.table->columns[std::size_t(column) - 1].type.type
             : none;
}

bool isNumber(VnValueType type) {
  return type == number || type == VnValueType::decimal || type == real || type == long_ || type == VnValueType::ulong;
}
bool isMoment(VnValueType type) { return type == dateTime || type == date || type == VnValueType::time; }

struct Place {
  int row, column, buffer = 0, original = 0;
};

struct Item {
  Cell value;
  VnValueType type;
  std::string text;  // as a person would type it; of a null value empty
};

Item computedItem(const VnInstance& vantile, const View& view, const Place& place) {
  const VnCompute& field = *computedField(vantile, place.column);
  Evaluation at(vantile, view, place.row - 1);
  const Expression& expression = *field.expression->expression;
  const VnValueType type = computedValueType(vantile, field.expression);
  const std::string text = evaluateToText(expression, at);
  if (type == number) return {expression.number(at), type, text};
  if (isMoment(type)) return {expression.dateTime(at), type, text};
  const bool isThere = expression.type() != ResultType::text || !isNull(expression.text(at));
  return {isThere ? Cell::text("") : Cell(), type, text};
}

// Calls found(Item): the answer is its own, or why there is no item.
template <class F>
int withItem(VnWindow window, const Place& place, F found) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const View& view = viewOf(vantile);
    if (place.buffer < Rows::primary || place.buffer > Rows::filtered) return badRow;
    const auto buffer = Rows::Buffer(place.buffer);
    if (place.row < 1 || place.row > view.rows->count(buffer)) return badRow;
    const VnValueType type = typeOfColumn(vantile, place.column);
    if (type == none) return badColumn;
    if (type == blob) return wrongType;
    if (place.column >= firstComputed) return buffer == Rows::primary ? found(computedItem(vantile, view, place)) : Param(badColumn);
    const Row& row = view.rows->row(place.row - 1, buffer);
    const Cell& value = place.original ? view.rows->original(row, place.column) : row.cells()[place.column];
    return found(Item{value, type, rawText(value, type)});
  }));
}

int lengthOf(VnWindow window, const Place& place) {
  return std::max(withItem(window, place, [](const Item& item) { return Param(item.text.size()); }), 0);
}

DbValue cut(DbValue value, const VnColumnType& type) {  // to the length of the column
  auto* const text = std::get_if<std::string>(&value);
  if (text && text->size() > std::size_t(type.size)) text->resize(mbcs::charStart(*text, std::size_t(type.size)));
  return value;
}

int setItem(VnWindow window, int row, int column, std::initializer_list<VnValueType> types, const DbValue& value) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    if (row < 1 || row > viewOf(vantile).rows->count()) return badRow;
    const VnValueType type = typeOfColumn(vantile, column);
    if (type == none) return badColumn;
    if (column >= firstComputed || std::find(types.begin(), types.end(), type) == types.end()) return wrongType;
    storeItem(vantile, row - 1, column, cut(value, vantile.table->columns[std::size_t(column) - 1].type));
    return 1;
  }));
}

template <class T, class Wide = double>
DbValue valueAt(const T* value) {
  DbValue given;
  if (value) given = Wide(*value);
  return given;
}

}  // namespace

int vnGetItemString(VnWindow window, int row, int column, char* text, int size, int buffer, int original) {
  const std::size_t room = text && size > 0 ? std::size_t(size) - 1 : 0;
  if (text && size > 0) *text = 0;
  return withItem(window, {row, column, buffer, original}, [&](const Item& item) -> Param {
    if (item.value.isNull()) return isNullItem;
    if (!text || size <= 0) return 0;
    const std::size_t end = item.text.size() > room ? mbcs::charStart(item.text, room) : item.text.size();
    std::memcpy(text, item.text.c_str(), end);
    text[end] = 0;
    return 0;
  });
}

int vnGetItemStringLong(VnWindow window, int row, int column, char* text, int size, int buffer, int original) {
  return vnGetItemString(window, row, column, text, size, buffer, original);
}

int vnGetItemLength(VnWindow window, int row, int column, int buffer, int original) {
  return lengthOf(window, {row, column, buffer, original});
}

int vnGetItemLengthLong(VnWindow window, int row, int column, int buffer, int original) {
  return lengthOf(window, {row, column, buffer, original});
}

int vnGetItemDouble(VnWindow window, int row, int column, double* value, int buffer, int original) {
  return withItem(window, {row, column, buffer, original}, [&](const Item& item) -> Param {
    if (!isNumber(item.type)) return wrongType;
    if (item.value.isNull()) return isNullItem;
    if (value) *value = item.value.number();
    return 0;
  });
}

int vnGetItemDateTime(VnWindow window, int row, int column, VnDateTime* value, int buffer, int original) {
  return withItem(window, {row, column, buffer, original}, [&](const Item& item) -> Param {
    if (!isMoment(item.type)) return wrongType;
    if (item.value.isNull()) return isNullItem;
    if (value) *value = item.value.dateTime();
    return 0;
  });
}

int vnGetItemStatus(VnWindow window, int row, int column, int buffer) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const Rows& rows = *viewOf(vantile).rows;
    if (buffer < Rows::primary || buffer > Rows::filtered || row < 1 || row > rows.count(Rows::Buffer(buffer))) return badRow;
    if (column < 0 || column > rows.columnCount()) return badColumn;
    return rows.status(rows.row(row - 1, Rows::Buffer(buffer)), column);
  }));
}

int vnSetItemString(VnWindow window, int row, int column, const char* text) {
  DbValue value;
  if (text) value = std::string(text);
  return setItem(window, row, column, {character}, value);
}

int vnSetItemDouble(VnWindow window, int row, int column, const double* value) {
  return setItem(window, row, column, {number}, valueAt(value));
}

int vnSetItemDateTime(VnWindow window, int row, int column, const VnDateTime* value) {
  return setItem(window, row, column, {dateTime, date, VnValueType::time}, valueAt<VnDateTime, VnDateTime>(value));
}

int vnSetItemDecimal(VnWindow window, int row, int column, const unsigned char* value) {
  const auto exact = value ? Decimal::fromBytes(std::span<const std::uint8_t, 16>(value, 16)) : std::nullopt;
  if (value && !exact) return wrongType;
  return setItem(window, row, column, {VnValueType::decimal}, valueAt<Decimal, Decimal>(exact ? &*exact : nullptr));
}

int vnSetItemReal(VnWindow window, int row, int column, const float* value) { return setItem(window, row, column, {real}, valueAt(value)); }

int vnSetItemLong(VnWindow window, int row, int column, const int32_t* value) {
  return setItem(window, row, column, {long_}, valueAt(value));
}

int vnSetItemULong(VnWindow window, int row, int column, const uint32_t* value) {
  return setItem(window, row, column, {VnValueType::ulong}, valueAt(value));
}

int vnSetItemText(VnWindow window, int row, int column, const char* text) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const auto hasRow = [&] { return row >= 1 && row <= viewOf(vantile).rows->count(); };
    if (!hasRow()) return badRow;
    if (!vantile.table || column < 1 || column > int(vantile.table->columns.size())) return badColumn;
    const ValidatedText entered = validateText(vantile, text ? std::optional<std::string>(text) : std::nullopt, row - 1, column, nullptr);
    if (entered.outcome == ValidatedText::rejected) return wrongType;
    if (entered.outcome == ValidatedText::unchanged) return 1;
    if (!hasRow()) return badRow;  // the owner may have taken it away
    storeItem(vantile, row - 1, column, entered.value);
    return 1;
  }));
}

int vnGetColumnType(VnWindow window, int column) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const VnValueType type = typeOfColumn(vantile, column);
    return type == none ? Param(badColumn) : Param(type);
  }));
}

int vnGetItemType(VnWindow window, int column) { return vnGetColumnType(window, column); }

int vnGetColumnNumber(VnWindow window, const char* name) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) -> Param {
    const std::string wanted = mbcs::lower(name ? name : "");
    if (wanted.empty() || !vantile.table) return 0;
    const auto& columns = vantile.table->columns;
    const auto found = std::find_if(columns.begin(), columns.end(), [&](const VnColumn& column) { return column.name == wanted; });
    if (found != columns.end()) return found - columns.begin() + 1;
    const VnObject* const object = vantile.findObject(wanted);
    if (const auto* column = cast<VnColumnObject>(object)) return column->column.value;
    const auto* const field = cast<VnCompute>(object);
    return field ? field->computeId : 0;
  }));
}
