#include "vantile/html/context.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstddef>
#include <iterator>
#include <unordered_map>
#include <utility>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "platform/window/window.h"
#include "vantile/record/columns.h"
#include "vantile/rows/database/rowversion.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/window/editing/tracking.h"

namespace vn::html {

namespace {

using vm::Token;
using vm::TokenKind;

// ---- Writing ----

void appendNumber(std::string& out, long number) {
  char digits[24];
  out.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

void appendEscaped(std::string& out, std::string_view text) {
  std::size_t size = 0;
  for (std::size_t offset = 0; offset < text.size(); offset += size) {
    size = mbcs::charSize(text, offset);
    const char character = text[offset];
    if (size > 1) {
      out += text.substr(offset, size);
    } else if (character == '\n') {
      out += "~n";
    } else if (character == '\r') {
      out += "~r";
    } else {
      if (character == '"' || character == '\'' || character == '~') out += '~';
      out += character;
    }
  }
}

void appendItem(std::string& out, int column, const Cell& value, VnValueType type) {
  out += '(';
  appendNumber(out, column);
  if (value.isNull()) {
    out += " 1 )";
    return;
  }

  out += " 0 '";
  if (type == VnValueType::character)
    appendEscaped(out, value.text());
  else
    out += plainValueText(value, type);
  out += "')";
}

void appendKey(std::string& out, const VnInstance& vantile, const Rows& rows, const Row& row, const std::vector<int>& columns) {
  out += '(';
  for (const int column : columns) appendItem(out, column, rows.original(row, column), itemTypeOf(vantile, column).type);
  out += ')';
}

// Appends what the browser needs to name a row.
void appendKeyAndVersion(std::string& out, const VnInstance& vantile, const Rows& rows, const Row& row,
                         const std::vector<int>& keyColumns) {
  appendKey(out, vantile, rows, row, keyColumns);
  if (!vantile.table || isInQueryMode(vantile) || row.hasFlag(Row::isNew)) return;
  if (const std::string version = rowVersion(*vantile.table, rows, row); !version.empty()) out += " '" + version + "'";
}

// Criteria have no keys. Their rows are known by their numbers.
std::vector<int> keyColumnsOf(const VnInstance& vantile) {
  std::vector<int> columns;
  if (isInQueryMode(vantile)) return columns;
  for (int column = 1; const VnColumn* const definition = columnAt(vantile, column); column++)
    if (definition->key && isColumnPosted(*definition)) columns.push_back(column);
  return columns;
}

// Appends the current values of the columns for which `isWritten(column)` returns true.
template <class Predicate>
void appendItems(std::string& out, const VnInstance& vantile, const Row& row, Predicate isWritten) {
  out += '(';
  for (int column = 1; const VnColumn* const definition = columnAt(vantile, column); column++) {
    if (isColumnPosted(*definition) && isWritten(column)) appendItem(out, column, row.cells()[column], itemTypeOf(vantile, column).type);
  }
  out += ')';
}

// Stands for the number of a changed row that the filter hides.
constexpr long hiddenRow = -1;

// Appends the change of a new or modified row, and nothing for any other row.
void appendPendingChange(std::string& out, const VnInstance& vantile, const Rows& rows, const Rows::Position& position,
                         const std::vector<int>& keyColumns) {
  const Row& row = rows.row(position.index, position.buffer);
  if (!(row.flags() & (Row::isNew | Row::modified | Row::keyChanged)) || row.hasFlag(Row::sent)) return;

  // In query mode another Vantile has as many rows for criteria.
  const bool isCriterion = isInQueryMode(vantile);
  if (isCriterion && !row.hasFlag(Row::modified)) return;
  const bool isNew = row.hasFlag(Row::isNew) && !isCriterion;
  out += isNew ? "(InsertRow " : "(ModifyRow ";
  appendNumber(out, position.buffer == Rows::primary ? position.index : hiddenRow);
  out += ' ';
  if (!isNew) {
    appendKeyAndVersion(out, vantile, rows, row, keyColumns);
    out += ' ';
  }
  appendItems(out, vantile, row,
              [&](int column) { return isNew || rows.isChanged(row, column) || (isCriterion && !row.cells()[column].isNull()); });
  out += ')';
}

void appendPendingChanges(std::string& out, const VnInstance& vantile, const Rows& rows) {
  const std::vector<int> keyColumns = keyColumnsOf(vantile);
  for (long index = 0; index < rows.count(Rows::deleted); index++) {
    const Row& row = rows.row(index, Rows::deleted);
    if (row.hasFlag(Row::sent)) continue;
    out += "(DeleteRow ";
    appendKeyAndVersion(out, vantile, rows, row, keyColumns);
    out += ')';
  }

  // The hidden rows come first, so that the others then find the places that their numbers say.
  for (const Rows::Buffer buffer : {Rows::filtered, Rows::primary})
    for (long index = 0; index < rows.count(buffer); index++) appendPendingChange(out, vantile, rows, {buffer, index}, keyColumns);
}

// ---- The pages of a Vantile ----

// The pages that a Vantile has made. The user can return to an older one and post it again.
struct IssuedPages {
  struct Page {
    int generation;

    // The Rows::generation of that time.
    long rowsGeneration;

    // The Vantile no longer has the changes that were pending at that time.
    bool hasLostChanges = false;
  };

  static constexpr std::size_t maxCount = 100000;
  std::vector<Page> pages;

  // The context of the last page, which each button link of the page repeats.
  std::string lastText;
  long lastRowsVersion = -1;

  const Page* find(std::optional<int> generation) const {
    const auto page = std::ranges::find(pages.rbegin(), pages.rend(), generation, &Page::generation);
    return page != pages.rend() ? &*page : nullptr;
  }
};

// ---- Reading ----

// Rounds a text with more digits than a Decimal can hold to the places of the column. Returns nullopt if too many digits remain.
std::optional<Decimal> roundLongDecimal(std::string_view text, int places) {
  const std::size_t point = text.find('.');
  if (point == text.npos || text.find_first_not_of("+-.0123456789") != text.npos) return std::nullopt;

  const std::size_t end = point + 1 + std::size_t(places);
  std::optional<Decimal> decimal = Decimal::parse(text.substr(0, end));
  if (decimal) decimal = decimal->rescaled(places);
  if (decimal && end < text.size() && text[end] >= '5') decimal->units += text.starts_with('-') ? -1 : 1;
  return decimal;
}

std::optional<DbValue> readNumber(std::string_view text, VnColumnType type) {
  // A decimal has more digits than fit into a double.
  if (type.type == VnValueType::decimal) {
    std::optional<Decimal> decimal = Decimal::parse(text);
    if (!decimal) decimal = roundLongDecimal(text, type.size);
    if (decimal) return decimal->scale > type.size ? decimal->rescaled(type.size) : decimal;
  }
  const std::optional<double> number = vm::parseNumber(vm::ProgramText(text));
  return number ? numberValue(*number, type) : std::nullopt;
}

// Returns nullopt unless the text is a value of this type. Numbers have a decimal point in every locale.
std::optional<DbValue> readValue(std::string_view text, VnColumnType type) {
  if (isNumericType(type.type)) return readNumber(vm::trimSurroundingBlanks(text), type);

  std::optional<DbValue> value =
      isDateTimeType(type.type) ? parseValue(vm::ProgramText(text), type, NumberParsing::strict) : std::string(text);
  return value && fitToColumn(*value, type) ? value : std::nullopt;
}

// Each function returns false if the text does not continue as it must.
class ContextReader {
 public:
  ContextReader(const VnInstance& vantile, std::string_view text) : vantile_(vantile), tokens_(text) {}

  std::optional<Context> read() {
    if (!readPage()) return std::nullopt;
    if (isAtList() && !readPendingChanges()) return std::nullopt;
    if (isAtList() && !readUserChanges()) return std::nullopt;
    if (tokens_.peek().kind != TokenKind::end) return std::nullopt;
    return std::move(context_);
  }

 private:
  struct Entry {
    std::string_view keyword;
    bool (ContextReader::*read)(std::vector<RowChange>& changes);
  };

  bool isAtList() { return tokens_.peek().kind == TokenKind::openParen; }
  bool open() { return tokens_.take(TokenKind::openParen).has_value(); }
  bool close() { return tokens_.take(TokenKind::closeParen).has_value(); }

  template <class Number>
  bool readInteger(Number& number, long least) {
    const std::optional<double> value = tokens_.takeSignedInteger();
    if (!value || *value < double(least) || *value > INT_MAX) return false;
    number = int(*value);
    return true;
  }

  bool readPage() {
    if (!open()) return false;
    tokens_.next();  // The name of the client object
    return readInteger(context_.firstRow, -1) && close();
  }

  bool readPendingChanges() {
    return open() && readInteger(context_.generation, INT_MIN) && readEntries(context_.pendingChanges) && close();
  }

  bool readUserChanges() { return open() && readEntries(context_.userChanges) && close(); }

  bool readEntries(std::vector<RowChange>& changes) {
    while (isAtList()) {
      if (!readEntry(changes)) return false;
    }
    return true;
  }

  // An unknown keyword is ignored, but nothing may follow it.
  bool readEntry(std::vector<RowChange>& changes) {
    static constexpr Entry entries[] = {
        {"DeleteRow", &ContextReader::readDeletion},     {"InsertRow", &ContextReader::readInsertion},
        {"ModifyRow", &ContextReader::readModification}, {"row", &ContextReader::readCurrentRow},
        {"sortString", &ContextReader::readSort},
    };
    if (!open()) return false;

    const Token keyword = tokens_.next();
    if (keyword.kind == TokenKind::closeParen || keyword.kind == TokenKind::openParen) return false;
    for (const Entry& entry : entries) {
      if (vm::equalsIgnoringAsciiCase(keyword.text, entry.keyword) && !(this->*entry.read)(changes)) return false;
    }
    return close();
  }

  bool readDeletion(std::vector<RowChange>& changes) {
    RowChange& change = changes.emplace_back(RowChange{.kind = RowChange::deleteRow});
    return readKey(change.key);
  }

  bool readInsertion(std::vector<RowChange>& changes) {
    RowChange& change = changes.emplace_back(RowChange{.kind = RowChange::insertRow});
    return readInteger(change.row, -1) && readItems(change.values);
  }

  bool readModification(std::vector<RowChange>& changes) {
    RowChange& change = changes.emplace_back(RowChange{.kind = RowChange::modifyRow});
    return readInteger(change.row, -1) && readKey(change.key) && readItems(change.values);
  }

  // Pages of older versions have no key here.
  bool readCurrentRow(std::vector<RowChange>&) {
    return readInteger(context_.currentRow, -1) && (!isAtList() || readKey(context_.currentRowKey));
  }

  bool readSort(std::vector<RowChange>&) {
    const std::optional<Token> text = tokens_.take(TokenKind::string);
    if (text) context_.sort = text->text;
    return text.has_value();
  }

  // Writing the values again makes the text comparable, however the browser wrote them.
  bool readKey(RowKey& key) {
    std::vector<PostedItem> items;
    if (!readItems(items)) return false;

    key.text = "(";
    for (const PostedItem& item : items) {
      const Cell value = cellOf(item.value);
      key.columns.push_back(item.column);
      key.hasNull = key.hasNull || value.isNull();
      appendItem(key.text, item.column, value, itemTypeOf(vantile_, item.column).type);
    }
    key.text += ')';
    if (const std::optional<Token> version = tokens_.take(TokenKind::string)) key.version = version->text;
    return true;
  }

  bool readItems(std::vector<PostedItem>& items) {
    if (!open()) return false;
    while (isAtList()) {
      if (!readItem(items)) return false;
    }
    return close();
  }

  bool readItem(std::vector<PostedItem>& items) {
    int column = 0;
    int isNull = 0;
    if (!open() || !readInteger(column, 1) || !readInteger(isNull, INT_MIN)) return false;
    const VnColumn* const definition = columnAt(vantile_, column);
    if (!definition) return false;

    DbValue value;
    if (!isNull) {
      const std::optional<Token> text = tokens_.take(TokenKind::string);
      if (!text) return false;
      if (isColumnPosted(*definition)) {
        const std::optional<DbValue> converted = readValue(text->text, itemTypeOf(vantile_, column));
        if (!converted) return false;
        value = *converted;
      }
    }
    if (isColumnPosted(*definition)) items.push_back({column, std::move(value)});
    return close();
  }

  const VnInstance& vantile_;
  vm::Tokenizer tokens_;
  Context context_;
};

// ---- Applying ----

// Knows where some rows of a buffer are while the context inserts and removes others.
class FollowedRows {
 public:
  FollowedRows(const Rows& rows, Rows::Buffer buffer) : rows_(rows), buffer_(buffer), idEpoch_(rows.idEpoch()) {}

  // Returns a handle of the row for `find`.
  std::size_t add(long index) {
    ids_.push_back(rows_.row(index, buffer_).id());
    indexes_.push_back(index);
    return ids_.size() - 1;
  }

  // Returns nullopt if the row has left the buffer.
  std::optional<long> find(std::size_t handle) const {
    const RowId id = ids_[handle];
    const long index = indexes_[handle];
    if (index == removed || rows_.idEpoch() != idEpoch_) return std::nullopt;
    if (index < rows_.count(buffer_) && rows_.row(index, buffer_).id() == id) return index;

    // Foreign code has moved the rows.
    return rows_.find(id, buffer_);
  }

  void noteInserted(long inserted) {
    for (long& index : indexes_) index += index >= inserted;
  }

  void noteRemoved(long removedIndex) {
    for (long& index : indexes_) index = index == removedIndex ? removed : index - (index > removedIndex);
  }

 private:
  static constexpr long removed = -1;

  const Rows& rows_;
  const Rows::Buffer buffer_;
  const long idEpoch_;
  std::vector<RowId> ids_;
  std::vector<long> indexes_;
};

// Finds the rows of a buffer that have one of the keys in a context. The first search makes a single pass over all rows for all keys.
class KeyIndex {
 public:
  KeyIndex(const VnInstance& vantile, const Context& context, const Rows& rows, Rows::Buffer buffer, bool includesNewRows)
      : vantile_(vantile), context_(context), rows_(rows), buffer_(buffer), includesNewRows_(includesNewRows), followed_(rows, buffer) {}

  // Returns the first row with the key. A row that has been deleted gives way to the next one.
  std::optional<long> find(const RowKey& key) {
    if (columnLists_.empty()) build();
    const auto found = rowsByKey_.find(key.text);
    if (found == rowsByKey_.end()) return std::nullopt;

    KeyedRows& keyed = found->second;
    for (; keyed.first < keyed.handles.size(); keyed.first++)
      if (const std::optional<long> row = followed_.find(keyed.handles[keyed.first])) return row;
    return std::nullopt;
  }

  // Call these after each change, so that the index stays valid. `noteInserted` returns a handle of the new row, which `add` needs as soon
  // as the row has its key.
  std::size_t noteInserted(long index) {
    followed_.noteInserted(index);
    return followed_.add(index);
  }
  void noteRemoved(long index) { followed_.noteRemoved(index); }

  void add(std::size_t handle) {
    if (const std::optional<long> index = followed_.find(handle)) addRow(*index, [&] { return handle; });
  }

  std::optional<long> rowOf(std::size_t handle) const { return followed_.find(handle); }

 private:
  struct KeyedRows {
    // The context names the key so often, and therefore needs no more rows than that.
    std::size_t uses = 0;
    std::vector<std::size_t> handles{};
    std::size_t first = 0;
  };

  void build() {
    addKey(context_.currentRowKey);
    for (const auto* changes : {&context_.pendingChanges, &context_.userChanges})
      for (const RowChange& change : *changes) addKey(change.key);
    for (long index = 0; index < rows_.count(buffer_); index++) addRow(index, [&] { return followed_.add(index); });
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

  template <class MakeHandle>
  void addRow(long index, MakeHandle makeHandle) {
    const Row& row = rows_.row(index, buffer_);
    if (row.hasFlag(Row::isNew) && !includesNewRows_) return;
    for (const std::vector<int>& columns : columnLists_) {
      keyText_.clear();
      appendKey(keyText_, vantile_, rows_, row, columns);
      const auto found = rowsByKey_.find(keyText_);
      if (found != rowsByKey_.end() && found->second.handles.size() < found->second.uses) found->second.handles.push_back(makeHandle());
    }
  }

  const VnInstance& vantile_;
  const Context& context_;
  const Rows& rows_;
  const Rows::Buffer buffer_;
  const bool includesNewRows_;
  FollowedRows followed_;
  std::vector<std::vector<int>> columnLists_;
  std::unordered_map<std::string, KeyedRows> rowsByKey_;
  std::string keyText_;
};

// Applies the changes of one context.
class ContextChanges {
 public:
  ContextChanges(VnInstance& vantile, const Context& context)
      : vantile_(vantile),
        rows_(viewOf(vantile).displayedRows()),
        hasCurrentNumbers_(hasCurrentRowNumbers(vantile, context)),
        displayed_(vantile, context, *rows_, Rows::primary, hasCurrentNumbers_),
        hidden_(vantile, context, *rows_, Rows::filtered, hasCurrentNumbers_) {}

  // These return VN_OK, or the negative code of the first change that fails. Only a row that somebody else has deleted or changed does not
  // keep the others from being changed: the user could not know of it, and must not lose the rest of the work.
  int applyPending(const std::vector<RowChange>& changes) { return apply(changes, &ContextChanges::applyPendingChange); }
  int applyUsers(const std::vector<RowChange>& changes) { return apply(changes, &ContextChanges::applyChange); }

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

  // Finds a displayed row by its number alone, which is possible only while no row has moved.
  std::optional<long> find(long pageRow) const {
    const std::optional<long> row = rowOfNumber(pageRow);
    return hasCurrentNumbers_ && row && *row >= 0 && *row < rows_->count() ? row : std::nullopt;
  }

  // Returns whether somebody has saved the row since the page was made, so that `values` would overwrite what they have changed.
  bool hasOtherVersion(const Row& row, const RowKey& key, const std::vector<PostedItem>& values) const {
    if (key.version.empty() || !vantile_.table) return false;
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
      if (result != VN_OK && result != VNE_BADROW) break;
    }
    return outcome;
  }

  int applyChange(const RowChange& change) {
    if (change.kind == RowChange::insertRow) return insertRow(change).result;

    const std::optional<long> row = find(change.row, change.key);
    if (!row || hasOtherVersion(rows_->row(*row), change.key, change.values)) return VNE_BADROW;
    return change.kind == RowChange::modifyRow ? storeItems(*row, change.values) : deleteRow(*row);
  }

  // The filter has been applied to the rows as they are in the database, but the page was made when it had been applied to the changed
  // rows. Each changed row goes where it was then: those without a number were hidden.
  int applyPendingChange(const RowChange& change) {
    const bool wasHidden = change.kind != RowChange::deleteRow && change.row == hiddenRow;
    if (change.kind == RowChange::insertRow) {
      const InsertedRow inserted = insertRow(change);
      if (inserted.result != VN_OK) return inserted.result;
      if (wasHidden)
        hide(displayed_.rowOf(inserted.handle));
      else
        insertedRows_[change.row] = inserted.handle;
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
    return inserted == insertedRows_.end() ? std::optional(pageRow) : displayed_.rowOf(inserted->second);
  }

  // A new row may not have its key yet, so it can only be the right one if its number is.
  bool hasKey(long index, const RowKey& key, bool canBeNew) {
    if (index < 0 || index >= rows_->count()) return false;
    const Row& row = rows_->row(index);
    if (!canBeNew && row.hasFlag(Row::isNew)) return false;
    keyText_.clear();
    appendKey(keyText_, vantile_, *rows_, row, key.columns);
    return keyText_ == key.text;
  }

  struct InsertedRow {
    int result;
    std::size_t handle = 0;
  };

  InsertedRow insertRow(const RowChange& change) {
    const long number = callForeign(vantile_, [&] { return windowOf(vantile_).sendMessage(VNM_INSERTROW, 0, change.row + 1); });
    if (number <= 0 || number > rows_->count()) return {VNE_FAILED};

    const std::size_t handle = displayed_.noteInserted(number - 1);
    const int result = storeItems(number - 1, change.values);
    displayed_.add(handle);
    return {result, handle};
  }

  // The window's listeners run foreign code, so the row may move between two items, and the column may disappear.
  int storeItems(long row, const std::vector<PostedItem>& items) {
    View& view = viewOf(vantile_);
    const TrackedRow trackedRow(view, row);
    for (const PostedItem& item : items) {
      const std::optional<long> index = trackedRow.find(view);
      if (!index) return VNE_BADROW;
      if (!columnAt(vantile_, item.column)) return VNE_BADCOLUMN;
      storeItem(vantile_, *index, item.column, item.value);
    }
    return VN_OK;
  }

  int deleteRow(long row) {
    const long result = callForeign(vantile_, [&] { return windowOf(vantile_).sendMessage(VNM_DELETEROW, 0, row + 1); });
    if (result < 0) return int(result);
    displayed_.noteRemoved(row);
    return VN_OK;
  }

  // Moves a row from the filter buffer in front of the row `before`, or to the end if there is no such row.
  void show(std::optional<long> index, long before) {
    if (!index) return;
    const long row = before >= 0 && before < rows_->count() ? before : rows_->count();
    rows_->move(Rows::filtered, *index, *index + 1, Rows::primary, row);
    hidden_.noteRemoved(*index);
    displayed_.add(displayed_.noteInserted(row));
    notifyDisplayListeners(vantile_, [&](RowsListener& listener) { listener.rowInserted(row); });
  }

  void hide(std::optional<long> row) {
    if (!row) return;
    const long end = rows_->count(Rows::filtered);
    rows_->move(Rows::primary, *row, *row + 1, Rows::filtered, end);
    displayed_.noteRemoved(*row);
    hidden_.add(hidden_.noteInserted(end));
    notifyDisplayListeners(vantile_, [&](RowsListener& listener) { listener.rowRemoved(*row); });
  }

  VnInstance& vantile_;
  const std::shared_ptr<Rows> rows_;
  const bool hasCurrentNumbers_;
  KeyIndex displayed_;
  KeyIndex hidden_;

  // The rows that pending changes have inserted, by their numbers on the page.
  std::unordered_map<long, std::size_t> insertedRows_;
  std::string keyText_;
};

}  // namespace

VnColumnType itemTypeOf(const VnInstance& vantile, int column) {
  return isInQueryMode(vantile) ? VnColumnType{VnValueType::character} : columnAt(vantile, column)->type;
}

bool isColumnPosted(const VnColumn& column) {
  return column.type.type != VnValueType::blob && column.type.type != VnValueType::timestamp && !column.dropped;
}

std::string plainValueText(const Cell& value, VnValueType type) {
  if (value.isDecimal()) return value.decimal().toString();
  if (isDateTimeType(type)) return rawText(value, type);
  if (!isNumericType(type)) return std::string(value.text());

  const int digits = type == VnValueType::real ? 10 : 20;
  char text[64];
  return {text, std::to_chars(text, std::end(text), value.number(), std::chars_format::general, digits).ptr};
}

std::string keyText(const VnInstance& vantile, const Rows& rows, const Row& row) {
  std::string text;
  appendKeyAndVersion(text, vantile, rows, row, keyColumnsOf(vantile));
  return text;
}

const std::string& contextText(VnInstance& vantile, const Settings& settings) {
  const Rows& rows = *viewOf(vantile).displayedRows();
  auto& issued = vantile.state.get<IssuedPages>();
  const bool isNewPage = issued.pages.empty() || issued.pages.back().generation != settings.generation;
  if (!isNewPage && issued.lastRowsVersion == rows.version()) return issued.lastText;

  if (issued.pages.size() == IssuedPages::maxCount)
    issued.pages.erase(issued.pages.begin(), issued.pages.begin() + IssuedPages::maxCount / 2);
  if (isNewPage) issued.pages.push_back({settings.generation, rows.generation()});
  issued.lastRowsVersion = rows.version();

  std::string& text = issued.lastText;
  text = '(' + settings.objectName + ' ';
  appendNumber(text, std::max(pageStateOf(vantile).firstRow, 0L));
  text += ")(";
  appendNumber(text, settings.generation);
  text += ' ';
  appendPendingChanges(text, vantile, rows);
  text += ')';
  return text;
}

std::optional<Context> readContext(const VnInstance& vantile, std::string_view text) { return ContextReader(vantile, text).read(); }

AppliedContext applyContext(VnInstance& vantile, const Context& context) {
  // A Vantile that has made the page itself usually still has the pending changes, or has saved them.
  auto& issued = vantile.state.get<IssuedPages>();
  const IssuedPages::Page* const page = issued.find(context.generation);
  const bool hasPendingChanges = page && !page->hasLostChanges;

  // Other pages have the same changes, which must not be applied twice.
  if (page && page->hasLostChanges)
    for (IssuedPages::Page& each : issued.pages) each.hasLostChanges = false;

  ContextChanges changes(vantile, context);
  AppliedContext applied;
  if (!hasPendingChanges) applied.result = changes.applyPending(context.pendingChanges);

  // The user's changes may include the key.
  const bool hasKey = !context.currentRowKey.columns.empty();
  const std::optional<long> currentRow =
      hasKey ? changes.find(context.currentRow, context.currentRowKey) : changes.find(context.currentRow);
  if (currentRow && changes.hasSameRows()) {
    applied.currentRow = TrackedRow(viewOf(vantile), *currentRow);
    applied.hasCurrentRowChanged = changes.hasOtherVersion(viewOf(vantile).displayedRows()->row(*currentRow), context.currentRowKey, {});
  }

  if (applied.result == VN_OK || applied.result == VNE_BADROW) {
    const int result = changes.applyUsers(context.userChanges);
    if (applied.result == VN_OK) applied.result = result;
  }
  if (context.firstRow >= 0) pageStateOf(vantile).firstRow = context.firstRow;
  return applied;
}

void notePendingChangesLost(VnInstance& vantile) {
  for (IssuedPages::Page& page : vantile.state.get<IssuedPages>().pages) page.hasLostChanges = true;
}

bool hasCurrentRowNumbers(VnInstance& vantile, const Context& context) {
  const IssuedPages::Page* const page = vantile.state.get<IssuedPages>().find(context.generation);
  return !page || page->rowsGeneration == viewOf(vantile).displayedRows()->generation();
}

}  // namespace vn::html
