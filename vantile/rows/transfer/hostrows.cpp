#include "vantile/rows/transfer/hostrows.h"

#include <cstddef>
#include <cstring>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "vantile/record/columns.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

bool suitsColumn(HostRows::ValueCode code, VnValueType type) {
  switch (code) {
    case HostRows::text:
      return type == VnValueType::character || isNumericType(type) || isDateTimeType(type);
    case HostRows::dateTime:
      return isDateTimeType(type);
    case HostRows::date:
      return type == VnValueType::date;
    case HostRows::time:
      return type == VnValueType::time;
    case HostRows::number:
    case HostRows::int16:
    case HostRows::int32:
    case HostRows::int32Alias:
      return type == VnValueType::number;
  }
  return false;
}

template <class T>
T readUnaligned(const void* address) {
  T value;
  std::memcpy(&value, address, sizeof value);
  return value;
}

std::optional<DbValue> readHostValue(const void* address, HostRows::ValueCode code, VnColumnType type) {
  if (!address) return DbValue();
  switch (code) {
    case HostRows::text:
      return parseValue(vm::UserText(static_cast<const char*>(address)), type, NumberParsing::lenient);
    case HostRows::number:
      return readUnaligned<double>(address);
    case HostRows::int16:
      return double(readUnaligned<std::int16_t>(address));
    case HostRows::int32:
    case HostRows::int32Alias:
      return double(readUnaligned<std::int32_t>(address));
    default:
      auto value = readUnaligned<VnDateTime>(address);
      if (hasDate(value)) value.month--;
      value = restrictToType(type.type, value);
      return vm::isValidDateTime(value) ? std::optional<DbValue>(value) : std::nullopt;
  }
}

LoadRowsResult appendHostRows(Rows& rows, std::span<const VnColumn> columns, const HostRows& source) {
  std::vector<DbValue> values(columns.size());
  for (std::int32_t row = 0; row < source.rowCount; row++) {
    for (std::size_t i = 0; i < columns.size(); i++) {
      auto value = readHostValue(source.rows[row][i], source.columns[i].code, columns[i].type);
      if (!value) return loadedTextInvalid;
      values[i] = std::move(*value);
    }
    appendValues(rows, values);
  }
  return rowsLoaded;
}

LoadRowsResult checkColumns(VnInstance& vantile, const HostRows& source) {
  const VnTable* const table = primaryVantile(vantile).table.get();
  if (!table || showsComputedRows(vantile) || source.columnCount != table->columns.size()) return loadedColumnCountMismatch;

  for (std::size_t i = 0; i < table->columns.size(); i++)
    if (!suitsColumn(source.columns[i].code, table->columns[i].type.type)) return loadedTypeMismatch;
  return rowsLoaded;
}

}  // namespace

LoadRowsResult loadHostRows(VnInstance& vantile, const HostRows& source) {
  const bool replaces = source.flags & HostRows::replaceExisting;
  if (const LoadRowsResult mismatch = checkColumns(vantile, source); mismatch != rowsLoaded) return mismatch;

  // The owner is notified if this ends a retrieve, and may change the columns.
  replaces ? dropRemainingRows(vantile) : static_cast<void>(fetchRemainingRows(vantile));
  if (const LoadRowsResult mismatch = checkColumns(vantile, source); mismatch != rowsLoaded) return mismatch;

  Rows& rows = *viewOf(vantile).rows;
  if (replaces) rows.clear();
  const RowMapping mapping(rows);
  const LoadRowsResult result = appendHostRows(rows, primaryVantile(vantile).table->columns, source);

  // Even without the flag to arrange, the windows must let go of rows that no longer exist.
  const bool isArranged = result == rowsLoaded && (source.flags & HostRows::arrangeAfterwards);
  if (isArranged && !replaces)
    arrangeReceivedRows(vantile, mapping);
  else if (isArranged)
    arrangeRows(vantile);
  else if (replaces)
    notifyRowsListeners(vantile, [](RowsListener& listener) { listener.rowsReplaced(); });
  return result;
}

}  // namespace vn
