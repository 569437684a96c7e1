#include "vantile/html/context/readcontext.h"

#include <climits>
#include <cstddef>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/textvalue.h"

namespace vn::html {

namespace {

using vm::Token;
using vm::TokenKind;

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

// Returns nullopt unless the text is a value that the column can hold. Numbers have a decimal point in every locale.
std::optional<DbValue> readValue(std::string_view text, VnColumnType type) {
  if (isNumericType(type.type)) return readNumber(vm::trimSurroundingBlanks(text), type);

  if (type.type == VnValueType::character && type.size > 0 && text.size() > std::size_t(type.size)) return std::nullopt;

  std::optional<DbValue> value = parseValue(vm::ProgramText(text), type, NumberParsing::strict);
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
    return open() && readInteger(context_.generation, INT_MIN) && readRest(context_.pendingChanges, &ContextReader::readEntry);
  }

  bool readUserChanges() { return open() && readRest(context_.userChanges, &ContextReader::readEntry); }

  // Reads the elements of a list up to its closing parenthesis.
  template <class Element>
  bool readRest(std::vector<Element>& list, bool (ContextReader::*readElement)(std::vector<Element>&)) {
    while (isAtList()) {
      if (!(this->*readElement)(list)) return false;
    }
    return close();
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
      appendItem(key.text, vantile_, item.column, value);
    }
    key.text += ')';
    if (const std::optional<Token> version = tokens_.take(TokenKind::string)) key.version = version->text;
    return true;
  }

  bool readItems(std::vector<PostedItem>& items) { return open() && readRest(items, &ContextReader::readItem); }

  bool readItem(std::vector<PostedItem>& items) {
    int column = 0;
    int isNull = 0;
    if (!open() || !readInteger(column, 1) || !readInteger(isNull, INT_MIN)) return false;
    const VnColumn* const definition = columnAt(vantile_, column);
    if (!definition) return false;

    std::optional<DbValue> value = DbValue();
    if (!isNull) {
      const std::optional<Token> text = tokens_.take(TokenKind::string);
      if (text && isColumnPosted(*definition)) value = readValue(text->text, itemTypeOf(vantile_, column));
      if (!text || !value) return false;
    }
    if (isColumnPosted(*definition)) items.push_back({column, std::move(*value)});
    return close();
  }

  const VnInstance& vantile_;
  vm::Tokenizer tokens_;
  Context context_;
};

}  // namespace

std::optional<Context> readContext(const VnInstance& vantile, std::string_view text) { return ContextReader(vantile, text).read(); }

}  // namespace vn::html
