#include "vantile/rows/transfer/saveas.h"

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "include/kqvne80.h"
#include "platform/files/file.h"
#include "platform/window/cursor.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/prompts.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"

namespace vn {

namespace {

using vm::SaveColumn;
using vm::SaveType;

constinit std::span<const SaveFormat> installedSaveFormats;

// An unknown type means a workbook.
const SaveFormat& saveFormatOf(long type) {
  const auto formatOf = [](long wanted) { return std::ranges::find(installedSaveFormats, wanted, &SaveFormat::type); };
  auto format = formatOf(type);
  if (format == installedSaveFormats.end()) format = formatOf(VNSAVE_EXCEL);
  assert(format != installedSaveFormats.end());
  return *format;
}

// Returns nullopt for the types that are not saved.
std::optional<SaveColumn::Kind> savedKindOf(VnValueType type) {
  switch (type) {
    case VnValueType::character:
      return SaveColumn::text;
    case VnValueType::dateTime:
      return SaveColumn::dateTime;
    case VnValueType::date:
      return SaveColumn::date;
    case VnValueType::time:
      return SaveColumn::time;
    case VnValueType::decimal:
      return SaveColumn::decimal;
    default:
      return isNumericType(type) ? std::optional(SaveColumn::number) : std::nullopt;
  }
}

std::string savedNameOf(const VnColumn& column, int number) {
  const std::string name = vm::unquote(vm::lastNamePart(column.dbName.empty() ? column.name : column.dbName));
  return name.empty() ? "col_" + std::to_string(number) : name;
}

// Returns nullopt for a column that is not saved.
std::optional<SaveColumn> savedColumnOf(const VnColumn& column, int number) {
  const std::optional<SaveColumn::Kind> kind = savedKindOf(column.type.type);
  if (!kind || column.dropped) return std::nullopt;
  return SaveColumn{savedNameOf(column, number), *kind, column.type.size};
}

// A column whose items are written.
struct SavedItems {
  int column;
  VnColumnType type;

  // The item of the current row. Reusing it saves an allocation for each long text.
  DbValue value{};

  const DbValue& valueIn(const Row& row) {
    const Cell& cell = row.cells()[column];
    if (cell.isNull()) return value = DbValue();

    if (type.type == VnValueType::character) {
      auto* const previousText = std::get_if<std::string>(&value);
      (previousText ? *previousText : value.emplace<std::string>()) = withoutPadding(cell.text(), type);
    } else if (isNumericType(type.type)) {
      value = cell.isDecimal() ? DbValue(cell.decimal()) : cell.number();
    } else {
      value = cell.dateTime();
    }
    return value;
  }
};

bool saveWithType(VnInstance& vantile, std::string_view file, int type) {
  const platform::WaitCursor waitCursor;
  acceptTypedCriterion(vantile);
  if (!fetchRemainingRows(vantile)) return false;

  const DataRowsScope dataRows(vantile);
  return saveFormatOf(std::labs(type)).save(vantile, file, type < 0 ? vm::Headings::with : vm::Headings::without);
}

// Asks the user if the file or the type is missing.
std::optional<SaveChoice> completeChoice(VnInstance& vantile, const SaveChoice& given) {
  if (std::labs(given.type) == VNSAVE_CLIPBOARD || (given.type != 0 && !given.file.empty())) return given;

  Prompts* const prompts = promptsFor(vantile);
  return prompts ? prompts->fileToSave(vantile, given.type) : std::nullopt;
}

// `error` is the errno that the failure has left.
std::string reasonOfFailure(VnInstance& vantile, const SaveChoice& choice, int error) {
  long columnCount = 0;
  for (int number = 1; const VnColumn* column = columnAt(vantile, number); number++)
    columnCount += savedColumnOf(*column, number).has_value();
  const long rowCount = viewOf(vantile).rowCount();
  const vm::TableLimits limits = vm::limitsOf(SaveType(std::abs(choice.type)));
  if (columnCount > limits.columns) return message(Message::tooManyColumnsToSave, {long(limits.columns), columnCount});
  if (rowCount > limits.rows) return message(Message::tooManyRowsToSave, {limits.rows, rowCount});

  // Nothing could be written there in any format.
  if (!platform::FileWriter(choice.file)) return std::strerror(errno);

  constexpr int diskErrors[] = {ENOSPC, EDQUOT, EFBIG, EIO};
  return std::ranges::count(diskErrors, error) > 0 ? std::strerror(error) : message(Message::rowsDoNotFitFormat);
}

}  // namespace

void installSaveFormats(std::span<const SaveFormat> formats) { installedSaveFormats = formats; }

std::span<const SaveFormat> saveFormats() { return installedSaveFormats; }

bool saveTable(VnInstance& vantile, std::string_view file, SaveType type, vm::Headings headings) {
  // If the text is rejected, the item is saved with its old value.
  acceptTextInAllWindows(vantile);

  std::vector<SaveColumn> columns;
  std::vector<SavedItems> items;
  for (int number = 1; const VnColumn* column = columnAt(vantile, number); number++) {
    std::optional<SaveColumn> saved = savedColumnOf(*column, number);
    if (!saved) continue;
    columns.push_back(std::move(*saved));
    items.push_back({number, column->type});
  }

  const auto writer = vm::TableWriter::open(type, file, std::move(columns), headings);
  if (!writer) return false;

  const Rows& rows = *viewOf(vantile).rows;
  for (long index = 0; index < rows.count(); index++) {
    for (SavedItems& item : items) {
      if (!writer->value(item.valueIn(rows.row(index)))) return false;
    }
  }
  return writer->close();
}

long saveAs(VnInstance& vantile, std::string_view file, int type) {
  const std::optional<SaveChoice> choice = completeChoice(vantile, {std::string(file), type});
  if (!choice) return VNE_NOFILE;
  errno = 0;
  if (saveWithType(vantile, choice->file, choice->type)) return viewOf(vantile).rowCount();

  // A program learns of the failure from the result, and a user who has chosen the file from a message.
  const bool wasAsked = choice->file != file;
  if (wasAsked) showMessageBox(vantile, message(Message::rowsNotSaved, {choice->file, reasonOfFailure(vantile, *choice, errno)}));
  return VNE_FAILED;
}

}  // namespace vn
