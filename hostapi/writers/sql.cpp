// A script with one INSERT statement for each row. The table is named after the file.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/database/sqlnumber.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/formats/isodate.h"
#include "hostapi/text.h"
#include "hostapi/writers/tableformat.h"
#include "platform/sqlserver/dblib.h"

namespace vm {

namespace {

std::string scriptName(const std::string& name) {
  const auto isNameCharacter = [](char c) { return isAsciiLetter(c) || isDigit(c) || c == '_'; };
  const bool isPlain =
      !name.empty() && !isDigit(name[0]) && std::ranges::all_of(name, isNameCharacter) && !platform::sqlserver::isReservedWord(name);
  return isPlain ? name : bracketName(name);
}

std::string scriptTypeOf(const SaveColumn& column) {
  constexpr int maxVarcharLength = 255;
  switch (column.kind) {
    case SaveColumn::number:
      return "float";
    case SaveColumn::decimal:
      return "decimal(28," + std::to_string(column.width) + ")";
    case SaveColumn::text:
      return column.width > 0 && column.width <= maxVarcharLength ? "varchar(" + std::to_string(column.width) + ")" : "text";
    default:
      return "datetime";
  }
}

// Every server reads this form as the same day, whatever order of day and month its login has. A "datetime" takes at most three places of a
// second.
std::string dateTimeLiteral(VnDateTime value) {
  value.microseconds = unsigned(sqlMilliseconds(value)) * 1000;
  std::string text;
  appendIsoDateTime(text, value);
  std::erase(text, '-');
  return "'" + text + "'";
}

// Tools that run scripts take a line that begins with one of these words for a command of their own, also within a text.
bool isToolCommand(std::string_view line) {
  const std::string_view command = trimLeadingBlanks(line.substr(0, line.find_first_of("\r\n")));
  if (command.starts_with(':') || command.starts_with("!!")) return true;

  const std::string_view word = command.substr(0, std::ranges::find_if_not(command, isAsciiLetter) - command.begin());
  constexpr std::string_view words[] = {"go", "reset", "ed", "quit", "exit"};
  return std::ranges::any_of(words, [&](std::string_view each) { return equalsIgnoringAsciiCase(word, each); });
}

// A server drops a backslash together with the line break behind it. Such a line break, and one in front of a command, is written as
// character codes.
std::string textLiteral(std::string_view text) {
  std::string literal = "'";
  std::size_t begin = 0;
  for (std::size_t end = text.find('\n'); end != text.npos; end = text.find('\n', end + 1)) {
    const std::size_t lineEnd = end > begin && text[end - 1] == '\r' ? end - 1 : end;
    const bool isContinued = lineEnd > begin && text[lineEnd - 1] == '\\';
    if (!isContinued && !isToolCommand(text.substr(end + 1))) continue;

    literal += quoteLiteral(text.substr(begin, lineEnd - begin));
    literal += lineEnd < end ? "' + char(13) + char(10) + '" : "' + char(10) + '";
    begin = end + 1;
  }
  return literal + quoteLiteral(text.substr(begin)) + "'";
}

bool isOneStringLiteral(std::string_view text) { return text.starts_with('\'') && findClosingQuote(text, 0) == text.size() - 1; }

class SqlFormat : public TableFormat {
 public:
  SqlFormat(const SavedTable& table, std::string& output) : TableFormat(table, output) {
    constexpr std::size_t maxNameSize = 128;
    std::vector<std::string> names;
    std::string nameList;
    std::string declarations;
    for (const SaveColumn& column : table.columns) {
      const std::string separator = names.empty() ? "" : ", ";
      names.push_back(uniqueColumnName(column.name, names, maxNameSize));
      nameList += separator + scriptName(names.back());
      declarations += separator + scriptName(names.back()) + " " + scriptTypeOf(column) + " NULL";
    }

    insertHead_ = "INSERT INTO " + scriptName(table.name) + " (" + nameList + ") VALUES (";
    if (table.headings == Headings::with) output_ += "CREATE TABLE " + scriptName(table.name) + " (" + declarations + endOfStatement;
  }

  bool add(ItemPosition position, const DbValue& item) override {
    const auto literal = literalOf(item, table_.columns[std::size_t(position.column)]);
    if (!literal) return false;

    output_ += position.column == 0 ? insertHead_ : ", ";
    output_ += *literal;
    if (endsRow(position)) output_ += endOfStatement;
    return true;
  }

  bool finish(long) override { return true; }

 private:
  static constexpr const char* endOfStatement = ")\r\n";

  static std::optional<std::string> literalOf(const DbValue& item, const SaveColumn& column) {
    if (const auto* const number = std::get_if<double>(&item)) return numberLiteral(*number);
    if (numberOf(item)) return numberLiteralOfItem(item);
    if (const auto* const dateTime = std::get_if<VnDateTime>(&item)) return dateTimeLiteral(*dateTime);

    const auto text = textOfItem(item);
    if (!text) return "NULL";
    return column.kind != SaveColumn::text && isOneStringLiteral(*text) ? *text : textLiteral(*text);
  }

  std::string insertHead_;
};

}  // namespace

std::unique_ptr<TableFormat> makeSqlFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<SqlFormat>(table, output);
}

}  // namespace vm
