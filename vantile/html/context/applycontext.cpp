#include "vantile/html/context/applycontext.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "vantile/html/context/writecontext.h"
#include "vantile/html/settings.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/rowversion.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/windowmessage.h"

namespace vn::html {

namespace {

// Finds the rows of a buffer that have one of the keys in a context. The first search makes a single pass over all rows for all keys.
class KeyIndex {
 public:
  KeyIndex(const VnInstance& vantile, const Context& context, const Rows& rows, Rows::Buffer buffer, bool includesNewRows)
      : vantile_(vantile), context_(context), rows_(rows), buffer_(buffer), includesNewRows_(includesNewRows) {}

  // Returns the first row with the key. A row that has left the buffer gives way to the next one.
  std::optional<long> find(const RowKey& key) {
    if (columnLists_.empty()) build();
    const auto found = rowsByKey_.find(key.text);
    if (found == rowsByKey_.end()) return std::nullopt;

    KeyedRows& keyed = found->second;
    for (; keyed.first < keyed.rows.size(); keyed.first++) {
      const std::optional<Rows::Position> position = keyed.rows[keyed.first].locate(rows_);
      if (position && position->buffer == buffer_) return position->index;
    }
    return std::nullopt;
  }

  // Call this when a row has entered the buffer and has its key.
  void add(long index) {
    const Row& row = rows_.row(index, buffer_);
    if (row.hasFlag(Row::isNew) && !includesNewRows_) return;
    for (const std::vector<int>& columns : columnLists_) {
      keyText_.clear();
      appendKey(keyText_, vantile_, rows_, row, columns);
      const auto found = rowsByKey_.find(keyText_);
      if (found != rowsByKey_.end() && found->second.rows.size() < found->second.uses)
        found->second.rows.emplace_back(rows_, index, buffer_);
    }
  }

 private:
  struct KeyedRows {
    // The context names the key so often, and therefore needs no more rows than that.
    std::size_t uses = 0;
    std::vector<TrackedRow> rows{};
    std::size_t first = 0;
  };

  void build() {
    addKey(context_.currentRowKey);
    for (const auto* changes : {&context_.pendingChanges, &context_.userChanges})
      for (const RowChange& change : *changes) addKey(change.key);
    for (long index = 0; index < rows_.count(buffer_); index++) add(index);
  }

  // A page names the same columns in all keys. Someone who posts many other combinations must not make the server search for each of them.
  void addKey(const RowKey& key) {
    constexpr std::size_t maxColumnLists = 4;
    if (key.columns.empty()) return;
    if (std::ranges::find(columnLists_, key.columns) == columnLists_.end()) {
      if (columnLists_.size() == maxColumnLists) return;
      columnLists_.push_back(key.columns);
    }
    rowsByKey_[key.text].uses++;
  }

  const VnInstance& vantile_;
  const Context& context_;
  const Rows& rows_;
  const Rows::Buffer buffer_;
  const bool includesNewRows_;
  std::vector<std::vector<int>> columnLists_;
  std::unordered_map<std::string, KeyedRows> rowsByKey_;
  std::string keyText_;
};

// Applies the changes of one context.
class ContextChanges {
 public:
  // `isOwnPage` says that this Vantile has made the page.
  ContextChanges(VnInstance& vantile, const Context& context, bool isOwnPage, bool hasCurrentNumbers)
      : vantile_(vantile),
        rows_(viewOf(vantile).displayedRows()),
        idEpoch_(rows_->idEpoch()),
        isOwnPage_(isOwnPage),
        hasCurrentNumbers_(hasCurrentNumbers),
        displayed_(vantile, context, *rows_, Rows::primary, hasCurrentNumbers_),
        hidden_(vantile, context, *rows_, Rows::filtered, hasCurrentNumbers_) {}

  // These return VN_OK, or the negative code of the first change that fails. Only a row that somebody else has deleted or changed does not
  // keep the others from being changed: the user could not know of it, and must not lose the rest of the work.
  int applyPending(const std::vector<RowChange>& changes) { return apply(changes, &ContextChanges::applyPendingChange); }
  int applyUsers(const std::vector<RowChange>& changes) { return apply(changes, &ContextChanges::applyChange); }

  // Returns whether an unsaved value, which other pages show, has given way to another one.
  bool hasReplacedChange() const { return hasReplacedChange_; }

  // Returns where the first row is, or was, that somebody else has changed or deleted.
  std::optional<long> refusedRow() {
    if (!refusedChange_) return std::nullopt;
    const long row = find(refusedChange_->row, refusedChange_->key).value_or(refusedChange_->row);
    return row >= 0 ? std::optional(row) : std::nullopt;
  }

  // Returns false if foreign code has given the Vantile other rows.
  bool hasSameRows() const { return viewOf(vantile_).displayedRows() == rows_; }

  // Finds a displayed row by its number on the page and its key. Most rows are where they were when the page was made.
  std::optional<long> find(long pageRow, const RowKey& key) {
    if (isInQueryMode(vantile_)) return find(pageRow);
    if (key.columns.empty()) return std::nullopt;
    const std::optional<long> expected = rowOfNumber(pageRow);
    const bool canBeNew = hasCurrentNumbers_ || insertedRows_.contains(pageRow);
    if (expected && hasKey(*expected, key, canBeNew)) return expected;

    // Several new rows may have no keys yet, so only their numbers tell them apart.
    return key.hasNull && pageRow >= 0 ? std::nullopt : displayed_.find(key);
  }

  // Finds a displayed row by its number alone, which is possible only while no row has moved and the rows have not been replaced.
  std::optional<long> find(long pageRow) const {
    if (!hasCurrentNumbers_ || rows_->idEpoch() != idEpoch_) return std::nullopt;
    const std::optional<long> row = rowOfNumber(pageRow);
    return row && *row >= 0 && *row < rows_->count() ? row : std::nullopt;
  }

  // Returns whether somebody has saved the row since the page was made, so that `values` would overwrite what they have changed.
  bool hasOtherVersion(const Row& row, const RowKey& key, const std::vector<PostedItem>& values) const {
    if (key.version.empty() || !vantile_.table || row.hasFlag(Row::isNew)) return false;
    std::vector<int> columns;
    for (const PostedItem& item : values) columns.push_back(item.column);
    return !hasVersion(*vantile_.table, *rows_, row, key.version, columns);
  }

 private:
  int apply(const std::vector<RowChange>& changes, int (ContextChanges::*applyOne)(const RowChange&)) {
    int outcome = VN_OK;
    for (const RowChange& change : changes) {
      if (!hasSameRows()) return VNE_BADROW;

      const int result = (this->*applyOne)(change);
      if (outcome == VN_OK) outcome = result;
      if (result == VNE_BADROW && !refusedChange_) refusedChange_ = &change;
      if (result != VN_OK && result != VNE_BADROW) break;
    }
    return outcome;
  }

  int applyChange(const RowChange& change) {
    if (change.kind == RowChange::insertRow) return insertRow(change).result;

    const std::optional<long> row = find(change.row, change.key);
    if (!row) return VNE_BADROW;

    // A browser that goes back after a save posts the same changes again.
    const auto isDone = [&](const PostedItem& item) { return hasValue(rows_->row(*row), item); };
    if (change.kind == RowChange::modifyRow && std::ranges::all_of(change.values, isDone)) return VN_OK;

    if (hasOtherVersion(rows_->row(*row), change.key, change.values)) return VNE_BADROW;
    return change.kind == RowChange::modifyRow ? storeItems(TrackedRow(*rows_, *row), change.values) : deleteRow(*row);
  }

  // The filter has been applied to the rows as they are in the database, but the page was made when it had been applied to the changed
  // rows. Each changed row goes where it was then: those without a number were hidden.
  int applyPendingChange(const RowChange& change) {
    const bool wasHidden = change.kind != RowChange::deleteRow && change.row == hiddenRow;
    if (change.kind == RowChange::insertRow) {
      const InsertedRow inserted = insertRow(change);
      if (inserted.result != VN_OK) return inserted.result;
      if (wasHidden)
        hide(inserted.row.find(*rows_));
      else
        insertedRows_[change.row] = inserted.row;
      return VN_OK;
    }

    if (!find(change.row, change.key)) {
      const std::optional<long> hidden = hidden_.find(change.key);
      if (hidden && hasOtherVersion(rows_->row(*hidden, Rows::filtered), change.key, change.values)) return VNE_BADROW;
      show(hidden, change.row);
    }
    const int result = applyChange(change);
    if (result == VN_OK && wasHidden) hide(find(change.row, change.key));
    return result;
  }

  // A Vantile may have fewer rows than the one that made the page, so a row that was inserted then can now have another number.
  std::optional<long> rowOfNumber(long pageRow) const {
    const auto inserted = insertedRows_.find(pageRow);
    return inserted == insertedRows_.end() ? std::optional(pageRow) : inserted->second.find(*rows_);
  }

  // A new row may not have its key yet, so it can only be the right one if its number is.
  bool hasKey(long index, const RowKey& key, bool canBeNew) {
    if (index < 0 || index >= rows_->count()) return false;
    const Row& row = rows_->row(index);
    if (!canBeNew && row.hasFlag(Row::isNew)) return false;

    // The user may have entered the key on that page, and go back to it.
    if (isOwnPage_ && key.hasNull && row.hasFlag(Row::isNew)) return true;
    keyText_.clear();
    appendKey(keyText_, vantile_, *rows_, row, key.columns);
    return keyText_ == key.text;
  }

  struct InsertedRow {
    int result;
    TrackedRow row{};
  };

  InsertedRow insertRow(const RowChange& change) {
    const long number = sendToWindow(vantile_, VNM_INSERTROW, 0, change.row + 1);
    if (number <= 0 || number > rows_->count()) return {VNE_FAILED};

    // Nothing is stored in a row that has only its initial values, because an update leaves out what nobody has touched.
    const TrackedRow row(*rows_, number - 1);
    std::vector<PostedItem> entered;
    std::ranges::copy_if(change.values, std::back_inserter(entered),
                         [&](const PostedItem& item) { return !hasValue(rows_->row(number - 1), item); });
    const int result = storeItems(row, entered);
    if (const std::optional<long> index = row.find(*rows_)) displayed_.add(*index);
    return {result, row};
  }

  // The window's listeners run foreign code, so the row may move between two items, and the column may disappear.
  int storeItems(const TrackedRow& row, const std::vector<PostedItem>& items) {
    const std::optional<long> firstIndex = row.find(*viewOf(vantile_).displayedRows());
    if (firstIndex && replacesChange(*firstIndex, items)) hasReplacedChange_ = true;

    for (const PostedItem& item : items) {
      const std::optional<long> index = row.find(*viewOf(vantile_).displayedRows());
      if (!index) return VNE_BADROW;
      if (!columnAt(vantile_, item.column)) return VNE_BADCOLUMN;
      storeItem(vantile_, *index, item.column, item.value);
    }
    return VN_OK;
  }

  bool hasValue(const Row& row, const PostedItem& item) const {
    const bool hasColumn = columnAt(vantile_, item.column) != nullptr;
    return hasColumn && cellsEqual(row.cells()[item.column], cellOf(item.value), itemTypeOf(vantile_, item.column).type);
  }

  // Returns whether one of the values differs from an unsaved one. The initial values of a new row are nobody's changes.
  bool replacesChange(long index, const std::vector<PostedItem>& items) const {
    const Rows& rows = *viewOf(vantile_).displayedRows();
    const Row& row = rows.row(index);
    return std::ranges::any_of(items, [&](const PostedItem& item) {
      return columnAt(vantile_, item.column) && rows.status(row, item.column) == VNST_MODIFIED && !hasValue(row, item);
    });
  }

  int deleteRow(long row) {
    const long result = sendToWindow(vantile_, VNM_DELETEROW, 0, row + 1);
    return result < 0 ? int(result) : VN_OK;
  }

  // Moves a row from the filter buffer in front of the row `before`, or to the end if there is no such row.
  void show(std::optional<long> index, long before) {
    if (!index) return;
    const long row = before >= 0 && before < rows_->count() ? before : rows_->count();
    rows_->move(Rows::filtered, *index, *index + 1, Rows::primary, row);
    displayed_.add(row);
    notifyDisplayListeners(vantile_, [&](RowsListener& listener) { listener.rowInserted(row); });
  }

  void hide(std::optional<long> row) {
    if (!row) return;
    const long end = rows_->count(Rows::filtered);
    rows_->move(Rows::primary, *row, *row + 1, Rows::filtered, end);
    hidden_.add(end);
    notifyDisplayListeners(vantile_, [&](RowsListener& listener) { listener.rowRemoved(*row); });
  }

  VnInstance& vantile_;
  const std::shared_ptr<Rows> rows_;
  const long idEpoch_;
  const bool isOwnPage_;
  const bool hasCurrentNumbers_;
  KeyIndex displayed_;
  KeyIndex hidden_;

  // The rows that pending changes have inserted, by their numbers on the page.
  std::unordered_map<long, TrackedRow> insertedRows_;
  bool hasReplacedChange_ = false;
  const RowChange* refusedChange_ = nullptr;
  std::string keyText_;
};

}  // namespace

AppliedContext applyContext(VnInstance& vantile, const Context& context) {
  auto& issued = vantile.state.get<IssuedPages>();
  const IssuedPages::Page* const page = issued.find(context.generation);
  if (page && page->pendingChanges == IssuedPages::PendingChanges::refused) return {.result = VNE_BADROW};

  // A Vantile that has made the page itself usually still has the pending changes, or has saved them.
  const bool bringsPendingChanges = !page || page->pendingChanges == IssuedPages::PendingChanges::lost;

  AppliedContext applied;
  applied.hasCurrentRowNumbers = !page || page->rowsGeneration == viewOf(vantile).displayedRows()->generation();
  ContextChanges changes(vantile, context, /*isOwnPage=*/page != nullptr, applied.hasCurrentRowNumbers);
  if (bringsPendingChanges) applied.result = changes.applyPending(context.pendingChanges);

  // The browser can post the page again, but its new rows must come only once.
  if (bringsPendingChanges && context.generation) issued.noteReturn(*context.generation, applied.result == VN_OK);

  // The user's changes may include the key.
  const bool hasKey = !context.currentRowKey.columns.empty();
  const std::optional<long> currentRow =
      hasKey ? changes.find(context.currentRow, context.currentRowKey) : changes.find(context.currentRow);
  if (currentRow && changes.hasSameRows()) {
    applied.currentRow = TrackedRow(*viewOf(vantile).displayedRows(), *currentRow);
    applied.hasCurrentRowChanged = changes.hasOtherVersion(viewOf(vantile).displayedRows()->row(*currentRow), context.currentRowKey, {});
  }

  if (applied.result == VN_OK || applied.result == VNE_BADROW) {
    const int result = changes.applyUsers(context.userChanges);
    if (applied.result == VN_OK) applied.result = result;
  }
  if (changes.hasReplacedChange()) issued.noteReplacement(context.generation);
  if (context.firstRow >= 0) pageStateOf(vantile).firstRow = context.firstRow;
  if (changes.hasSameRows()) applied.refusedRow = changes.refusedRow();
  return applied;
}

}  // namespace vn::html
