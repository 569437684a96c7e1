#include "vantile/rows/transfer/import/import.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/text.h"
#include "platform/window/cursor.h"
#include "vantile/record/checkboxvalues.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/giventext.h"
#include "vantile/rows/initialvalues.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/prompts.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/transfer/import/importsource.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/datastatement.h"

namespace vn {

namespace {

// The items for which the truth values of a dBase file stand in a column.
struct TruthItems {
  std::string whenTrue;
  std::string whenFalse;
};

// A column of the Vantile that receives an item of each row.
struct ImportTarget {
  int column;
  VnColumnType type;

  // The column can display other texts than its values. A column with a list has a code table, too.
  bool hasCodeTable;

  // An item has to pass more than the checks of type and length.
  bool hasRule;

  // Nullopt if the column stores the letters of the file.
  std::optional<TruthItems> truthItems{};
};

bool hasImportRule(const VnColumn& column) {
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const edit = object ? std::get_if<VnEdit>(&object->style) : nullptr;
  return column.validation || (edit && edit->validateCode);
}

// A check box has values for its states. Numbers stand for truth values as in a database column of the type "bit".
std::optional<TruthItems> truthItemsOf(const VnColumn& column) {
  const auto* const object = cast<VnColumnObject>(column.object);
  const auto* const box = object ? std::get_if<VnCheckBox>(&object->style) : nullptr;
  const auto itemOf = [&](const std::string& state) { return state.empty() ? std::string(nullValueText) : typedText(state, column.type); };
  if (box && hasValues(*box)) return TruthItems{itemOf(box->on), itemOf(box->off)};
  return isNumericType(column.type.type) ? std::optional(TruthItems{"1", "0"}) : std::nullopt;
}

// The request must have passed `withDefaults`.
std::vector<ImportTarget> importTargets(const VnInstance& vantile, const VnImportRequest& request) {
  const long itemCount = long(request.lastColumn) - request.firstColumn + 1;
  std::vector<ImportTarget> targets;
  for (int number = request.toColumn; const VnColumn* column = columnAt(vantile, number); number++) {
    if (!isDataColumn(*column) || std::ssize(targets) == itemCount) continue;

    targets.push_back({.column = number,
                       .type = column->type,
                       .hasCodeTable = codeTableOf(vantile, number) != nullptr,
                       .hasRule = hasImportRule(*column),
                       .truthItems = truthItemsOf(*column)});
  }
  return targets;
}

VnImportRequest withDefaults(VnImportRequest request) {
  for (int* const first : {&request.firstRow, &request.firstColumn, &request.toColumn}) *first = std::max(*first, 1);
  for (int* const last : {&request.lastRow, &request.lastColumn}) *last = *last > 0 ? *last : INT_MAX;
  return request;
}

// Returns the item for a truth value of dBase. One that is not set is empty in a column that has values for true and false.
std::string_view itemOfTruthValue(const ImportTarget& target, std::string_view letter) {
  constexpr std::string_view trueLetters = "TtYy";
  constexpr std::string_view falseLetters = "FfNn";
  if (letter.empty() || !target.truthItems) return letter;
  if (trueLetters.find(letter.front()) != trueLetters.npos) return target.truthItems->whenTrue;
  return falseLetters.find(letter.front()) != falseLetters.npos ? std::string_view(target.truthItems->whenFalse) : "";
}

bool userWantsToContinue(VnInstance& vantile) {
  using namespace platform;
  return showMessageBox(vantile, message(Message::importValidationError), MB_TASKMODAL | MB_YESNO | MB_ICONQUESTION) == IDYES;
}

// Turns rows of a source into rows of the Vantile.
//
// Most rows are put together here and appended at once. But a rule and the owner expect to find the row in the Vantile, so the row is
// appended as soon as an item needs either of them, and its remaining items are stored one by one.
class RowImporter {
 public:
  RowImporter(VnInstance& vantile, const VnImportRequest& request, ListTranslation translateListedText)
      : vantile_(vantile),
        translateListedText_(translateListedText),
        rows_(viewOf(vantile).rows),
        skippedItems_(request.firstColumn - 1),
        targets_(importTargets(vantile, request)),
        texts_(vantile.table->columns.size()) {
    for (const VnColumn& column : vantile.table->columns) initialValues_.push_back(initialValue(column));
    std::ranges::transform(initialValues_, std::back_inserter(initialCells_), cellOf);
  }

  // Imports the current row of the source. Returns false if the import must end; the row then stays as far as it has come.
  bool importRow(ImportSource& source) {
    cells_ = initialCells_;
    appendedRow_.reset();
    for (int skipped = 0; skipped < skippedItems_ && source.nextItem();) skipped++;

    for (const ImportTarget& target : targets_) {
      std::optional<std::string_view> item = source.nextItem();
      if (!item) break;
      if (source.isLogicalItem()) item = itemOfTruthValue(target, *item);
      const std::optional<std::string> date = isDateTimeType(target.type.type) ? source.dateWithYearInFront() : std::nullopt;
      if (date) {
        if (!importDate(target, *date)) return false;
        continue;
      }
      const bool isNull = target.type.type != VnValueType::character && isNullValueText(*item);
      const bool isImported = isNull ? store(target, Cell()) : item->empty() || importItem(target, *item);
      if (!isImported) return false;
    }
    appendRowOnce();
    return true;
  }

 private:
  // Imports a date of dBase.
  bool importDate(const ImportTarget& target, const std::string& text) {
    if (text.empty()) return true;
    const std::optional<DbValue> value = parseValue(vm::ProgramText(text), target.type, NumberParsing::strict);
    return value && !target.hasRule ? store(target, cellOf(*value)) : validateAndStore(target, EnteredItem{text, value});
  }

  // Stores a value that needs no check. Returns false if foreign code has removed the row.
  bool store(const ImportTarget& target, const Cell& value) {
    if (!appendedRow_) {
      cells_[std::size_t(target.column - 1)] = value;
      return true;
    }
    const std::optional<long> row = findAppendedRow();
    if (row) rows_->set(*row, target.column, value);
    return row.has_value();
  }

  bool importItem(const ImportTarget& target, std::string_view item) {
    std::string value;
    std::string_view text = item;
    if (target.hasCodeTable) {
      value = translateListedText_(vantile_, target.column, std::string(item));
      if (value == nullValueText) return validateAndStore(target, std::nullopt);
      text = value;
    }
    if (!appendedRow_ && !target.hasRule && convertIntoCell(target, text)) return true;
    return validateAndStore(target, std::string(text));
  }

  // Returns false if the text does not fit the column.
  bool convertIntoCell(const ImportTarget& target, std::string_view item) {
    const auto index = std::size_t(target.column - 1);
    const bool isText = !isNumericType(target.type.type) && !isDateTimeType(target.type.type);
    if (!isText) {
      std::optional<DbValue> value = parsePlainText(item, target.type);
      if (!value) {
        Evaluation evaluation(vantile_);
        value = parseGivenText(item, *columnAt(vantile_, target.column), evaluation);
      }
      if (value) cells_[index] = cellOf(*value);
      return value.has_value();
    }

    const std::string& text = texts_[index].assign(item);
    if (exceedsLength(text, target.type)) return false;
    cells_[index] = Cell::text(text);
    return true;
  }

  // `entered` is what validateText takes.
  template <class Entered>
  bool validateAndStore(const ImportTarget& target, const Entered& entered) {
    appendRowOnce();
    const auto* const object = cast<VnColumnObject>(columnAt(vantile_, target.column)->object);
    const ValidatedText validated = validateText(vantile_, entered, *findAppendedRow(), target.column, object);
    if (validated.outcome == ValidatedText::changed) return store(target, cellOf(validated.value));

    // An item that is refused keeps its initial value.
    if (validated.outcome == ValidatedText::rejected && !userWantsToContinue(vantile_)) return false;
    return findAppendedRow().has_value();
  }

  void appendRowOnce() {
    if (appendedRow_) return;
    rows_->append(cells_, Row::isNew | Row::modified);
    appendedRow_.emplace(*rows_, rows_->count() - 1);
  }

  // Returns nullopt if foreign code has removed the row, replaced all rows or switched to query mode.
  std::optional<long> findAppendedRow() const { return appendedRow_->find(*viewOf(vantile_).displayedRows()); }

  VnInstance& vantile_;
  const ListTranslation translateListedText_;
  const std::shared_ptr<Rows> rows_;

  const int skippedItems_;
  const std::vector<ImportTarget> targets_;

  // Index 0 is column 1. The cells point into the values and the texts.
  std::vector<DbValue> initialValues_;
  std::vector<Cell> initialCells_;
  std::vector<std::string> texts_;
  std::vector<Cell> cells_;

  // The current row, once it is in the Vantile.
  std::optional<TrackedRow> appendedRow_;
};

// Returns the number of rows or a VnImportError. The source is on the first row to import.
long appendSourceRows(VnInstance& vantile, ImportSource& source, const VnImportRequest& request, ListTranslation translateListedText) {
  RowImporter importer(vantile, request, translateListedText);
  const long wanted = long(request.lastRow) - request.firstRow + 1;
  long count = 0;
  while (count < wanted) {
    if (!importer.importRow(source)) return VNIE_REFUSED;
    if (++count == wanted) break;

    const int status = source.nextRow();
    if (status != VN_OK) return status == VNIE_NOROW ? count : status;
  }
  return count;
}

// Returns false if the import must end.
bool importCriterion(VnInstance& vantile, const std::string& item, long row, int column, ListTranslation translateListedText) {
  const EnteredItem entered{.text = translateListedText(vantile, column, item)};
  const ValidatedText validated = validateText(vantile, entered, row, column, nullptr);
  if (validated.outcome == ValidatedText::rejected && !userWantsToContinue(vantile)) return false;

  if (validated.outcome == ValidatedText::changed) storeItem(vantile, row, column, validated.value);
  return isInQueryMode(vantile) && row < viewOf(vantile).rowCount();
}

// In query mode no rows are added. Each row of the source fills the row of criteria that has the same number.
long fillCriteriaRows(VnInstance& vantile, ImportSource& source, const VnImportRequest& request, ListTranslation translateListedText) {
  const std::vector<ImportTarget> targets = importTargets(vantile, request);
  long count = 0;
  int status = VN_OK;
  for (long row = request.firstRow - 1; status == VN_OK && row < std::min<long>(request.lastRow, viewOf(vantile).rowCount()); row++) {
    for (int skipped = 1; skipped < request.firstColumn && source.nextItem();) skipped++;
    for (const ImportTarget& target : targets) {
      const std::string item(source.nextItem().value_or(""));
      if (!item.empty() && !importCriterion(vantile, item, row, target.column, translateListedText)) return VNIE_REFUSED;
    }
    count++;
    status = source.nextRow();
  }
  return status == VN_OK || status == VNIE_NOROW ? count : status;
}

long importAsRequested(VnInstance& vantile, const VnImportRequest& request, ListTranslation translateListedText) {
  const platform::WaitCursor waitCursor;

  // Text that is rejected does not keep the rows from being imported.
  acceptTextInAllWindows(vantile);
  acceptTypedCriterion(vantile);
  fetchRemainingRows(vantile);
  if (request.firstColumn > request.lastColumn || !columnAt(vantile, request.toColumn)) return VNIE_BADCOLUMNS;

  const auto [source, error] = openImportSource(request.kind, request.source ? request.source : "");
  if (const int status = source ? source->startAt(request.firstRow) : error; status != VN_OK) return status;

  if (isInQueryMode(vantile)) return fillCriteriaRows(vantile, *source, request, translateListedText);

  const bool wasEmpty = viewOf(vantile).rows->count() == 0;
  const long result = appendSourceRows(vantile, *source, request, translateListedText);
  notifyRowsListeners(vantile, wasEmpty ? &RowsListener::rowsReplaced : &RowsListener::rowsAppended);
  return result;
}

}  // namespace

long importRows(VnInstance& vantile, const VnImportRequest* request, ListTranslation translateListedText) {
  if (request) return importAsRequested(vantile, withDefaults(*request), translateListedText);

  Prompts* const prompts = promptsFor(vantile);
  const std::optional<std::string> file = prompts ? prompts->fileToImport(vantile) : std::nullopt;
  if (!file) return 0;
  return importAsRequested(vantile, withDefaults({file->c_str(), VNIMPORT_FILE, 0, 0, 0, 0, 0}), translateListedText);
}

}  // namespace vn
