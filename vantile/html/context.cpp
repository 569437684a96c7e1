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

// In query mode the items are the texts of criteria, whatever the types of their columns.
VnColumnType itemTypeOf(const VnInstance& vantile, int column) {
  return isInQueryMode(vantile) ? VnColumnType{VnValueType::character} : columnAt(vantile, column)->type;
}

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

std::vector<int> keyColumnsOf(const VnInstance& vantile) {
  std::vector<int> columns;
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

void appendPendingChanges(std::string& out, const VnInstance& vantile, const Rows& rows) {
  const std::vector<int> keyColumns = keyColumnsOf(vantile);
  for (long index = 0; index < rows.count(Rows::deleted); index++) {
    const Row& row = rows.row(index, Rows::deleted);
    if (row.hasFlag(Row::sent)) continue;
    out += "(DeleteRow ";
    appendKey(out, vantile, rows, row, keyColumns);
    out += ')';
  }

  for (long index = 0; index < rows.count(); index++) {
    const Row& row = rows.row(index);
    if (!(row.flags() & (Row::isNew | Row::modified | Row::keyChanged)) || row.hasFlag(Row::sent)) continue;

    const bool isNew = row.hasFlag(Row::isNew);
    out += isNew ? "(InsertRow " : "(ModifyRow ";
    appendNumber(out, index);
    out += ' ';
    if (!isNew) {
      appendKey(out, vantile, rows, row, keyColumns);
      out += ' ';
    }
    appendItems(out, vantile, row, [&](int column) { return isNew || rows.isChanged(row, column); });
    out += ')';
  }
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

std::optional<DbValue> readNumber(std::string_view text, VnColumnType type) {
  // A decimal has more digits than fit into a double.
  if (type.type == VnValueType::decimal) {
    if (const std::optional<Decimal> decimal = Decimal::parse(text))
      return decimal->scale > type.size ? decimal->rescaled(type.size) : decimal;
  }
  const std::optional<double> number = vm::parseNumberLiteral(text);
  return number ? numberValue(*number, type) : std::nullopt;
}

// Returns nullopt unless the text is a value of this type. Numbers have a decimal point in every locale.
std::optional<DbValue> readValue(std::string_view text, VnColumnType type) {
  if (isNumericType(type.type)) return readNumber(vm::trimSurroundingBlanks(text), type);

  std::optional<DbValue> value = isDateTimeType(type.type) ? parseValue(std::string(text), type, NumberParsing::strict) : std::string(text);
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

  bool readCurrentRow(std::vector<RowChange>&) { return readInteger(context_.currentRow, -1); }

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

// Finds the rows of posted changes. Most rows are where they were when the page was made. The first one that is not causes a single pass
// over all rows, which looks for all keys of the context at once.
class RowFinder {
 public:
  RowFinder(VnInstance& vantile, const Context& context)
      : vantile_(vantile), context_(context), hasCurrentNumbers_(hasCurrentRowNumbers(vantile, context)) {}

  std::optional<long> find(const RowChange& change) {
    if (change.key.columns.empty()) return std::nullopt;
    if (hasKey(change.row, change.key)) return change.row;
    if (change.key.hasNull && change.row >= 0) return std::nullopt;

    if (const std::optional<long> row = findInIndex(change.key)) return row;
    if (indexedGeneration_ == displayedRows().generation()) return std::nullopt;
    buildIndex();
    return findInIndex(change.key);
  }

  // These keep the index valid, so that each further row is found without another pass.
  void noteInsertedRow(long inserted) {
    for (auto& [key, row] : index_) row += row >= inserted;
    indexedGeneration_ = -1;
  }

  void noteRemovedRow(long removed) {
    for (auto& [key, row] : index_) row -= row > removed;
    indexedGeneration_ = -1;
  }

 private:
  const Rows& displayedRows() const { return *viewOf(vantile_).displayedRows(); }

  bool hasKey(long row, const RowKey& key) {
    const Rows& rows = displayedRows();
    if (row < 0 || row >= rows.count()) return false;

    // Several new rows may have the same key, or none yet, so only their numbers tell them apart.
    if (!hasCurrentNumbers_ && rows.row(row).hasFlag(Row::isNew)) return false;
    keyText_.clear();
    appendKey(keyText_, vantile_, rows, rows.row(row), key.columns);
    return keyText_ == key.text;
  }

  std::optional<long> findInIndex(const RowKey& key) {
    const auto entry = index_.find(key.text);
    return entry != index_.end() && hasKey(entry->second, key) ? std::optional(entry->second) : std::nullopt;
  }

  void buildIndex() {
    // Nearly always all keys have the same columns.
    std::vector<std::vector<int>> columnLists;
    index_.clear();
    for (const auto* changes : {&context_.pendingChanges, &context_.userChanges}) {
      for (const RowChange& change : *changes) {
        if (change.key.columns.empty()) continue;
        index_.emplace(change.key.text, noRow);
        if (std::ranges::find(columnLists, change.key.columns) == columnLists.end()) columnLists.push_back(change.key.columns);
      }
    }

    const Rows& rows = displayedRows();
    for (const std::vector<int>& columns : columnLists) {
      for (long row = 0; row < rows.count(); row++) {
        keyText_.clear();
        appendKey(keyText_, vantile_, rows, rows.row(row), columns);
        const auto entry = index_.find(keyText_);
        if (entry != index_.end() && entry->second == noRow) entry->second = row;
      }
    }
    indexedGeneration_ = rows.generation();
  }

  static constexpr long noRow = -1;

  VnInstance& vantile_;
  const Context& context_;
  const bool hasCurrentNumbers_;
  std::unordered_map<std::string, long> index_;
  long indexedGeneration_ = -1;
  std::string keyText_;
};

// The window's listeners run foreign code, so the row may move between two items, and the column may disappear.
int storeItems(VnInstance& vantile, long row, const std::vector<PostedItem>& items) {
  View& view = viewOf(vantile);
  const TrackedRow trackedRow(view, row);
  for (const PostedItem& item : items) {
    const std::optional<long> index = trackedRow.find(view);
    if (!index) return VNE_BADROW;
    if (!columnAt(vantile, item.column)) return VNE_BADCOLUMN;
    storeItem(vantile, *index, item.column, item.value);
  }
  return VN_OK;
}

int applyChange(VnInstance& vantile, const RowChange& change, RowFinder& finder) {
  if (change.kind == RowChange::insertRow) {
    const long row = callForeign(vantile, [&] { return windowOf(vantile).sendMessage(VNM_INSERTROW, 0, change.row + 1); });
    if (row <= 0) return VNE_FAILED;
    finder.noteInsertedRow(row - 1);
    return storeItems(vantile, row - 1, change.values);
  }

  const std::optional<long> row = finder.find(change);
  if (!row) return VNE_BADROW;
  if (change.kind == RowChange::modifyRow) return storeItems(vantile, *row, change.values);

  const long result = callForeign(vantile, [&] { return windowOf(vantile).sendMessage(VNM_DELETEROW, 0, *row + 1); });
  finder.noteRemovedRow(*row);
  return result < 0 ? int(result) : VN_OK;
}

int applyChanges(VnInstance& vantile, const std::vector<RowChange>& changes, RowFinder& finder) {
  for (const RowChange& change : changes) {
    if (const int result = applyChange(vantile, change, finder); result < 0) return result;
  }
  return VN_OK;
}

}  // namespace

bool isColumnPosted(const VnColumn& column) {
  return column.type.type != VnValueType::blob && column.type.type != VnValueType::timestamp && !column.dropped;
}

std::string plainValueText(const Cell& value, VnValueType type) {
  if (type == VnValueType::decimal) return value.decimal().toString();
  if (isDateTimeType(type)) return rawText(value, type);
  if (!isNumericType(type)) return std::string(value.text());

  const int digits = type == VnValueType::real ? 10 : 20;
  char text[64];
  return {text, std::to_chars(text, std::end(text), value.number(), std::chars_format::general, digits).ptr};
}

std::string keyText(const VnInstance& vantile, const Rows& rows, const Row& row) {
  std::string text;
  appendKey(text, vantile, rows, row, keyColumnsOf(vantile));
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

int applyContext(VnInstance& vantile, const Context& context) {
  // A Vantile that has made the page itself usually still has the pending changes, or has saved them.
  auto& issued = vantile.state.get<IssuedPages>();
  const IssuedPages::Page* const page = issued.find(context.generation);
  const bool hasPendingChanges = page && !page->hasLostChanges;

  // Other pages have the same changes, which must not be applied twice.
  if (page && page->hasLostChanges)
    for (IssuedPages::Page& each : issued.pages) each.hasLostChanges = false;

  RowFinder finder(vantile, context);
  int result = hasPendingChanges ? int(VN_OK) : applyChanges(vantile, context.pendingChanges, finder);
  if (result == VN_OK) result = applyChanges(vantile, context.userChanges, finder);
  if (context.firstRow >= 0) pageStateOf(vantile).firstRow = context.firstRow;
  return result;
}

void notePendingChangesLost(VnInstance& vantile) {
  for (IssuedPages::Page& page : vantile.state.get<IssuedPages>().pages) page.hasLostChanges = true;
}

bool hasCurrentRowNumbers(VnInstance& vantile, const Context& context) {
  const IssuedPages::Page* const page = vantile.state.get<IssuedPages>().find(context.generation);
  return !page || page->rowsGeneration == viewOf(vantile).displayedRows()->generation();
}

}  // namespace vn::html
