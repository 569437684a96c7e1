#pragma once
// Finds keywords, columns and tables in the text of an SQL statement without parsing it fully, and quotes values and names for it.
// Keywords ignore case. String literals, quoted names and comments are never mistaken for keywords, and the second byte of a double-byte
// character is never mistaken for punctuation. All offsets count bytes.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vm {

// ---- Quoting ----

// Returns `text` with each single quote doubled, ready to be put between single quotes.
std::string quoteLiteral(std::string_view text);

// Returns `name` in square brackets, with each closing bracket inside it doubled.
std::string bracketName(std::string_view name);

// Returns the content of a '...', "..." or [...] token, with each doubled closing quote reduced to one. Other text is returned unchanged.
std::string unquote(std::string_view token);

// Returns the offset of the quote that closes the ', " or [ at `offset`, or npos if it is never closed.
std::size_t findClosingQuote(std::string_view sql, std::size_t offset);

// If a string literal, a quoted name or a comment begins at `offset`, returns the offset just after it. Otherwise returns `offset`.
std::size_t skipQuoted(std::string_view sql, std::size_t offset);

// Returns the words, numbers, quoted texts and punctuation marks of a statement, without the white space and comments between them.
std::vector<std::string_view> tokensOf(std::string_view sql);

// ---- Keywords ----

// Returns whether `keyword` is at `offset` as a whole word, so that "order" does not match "or". A blank in `keyword`, as in "group by",
// matches any white space and comments.
bool isKeywordAt(std::string_view sql, std::size_t offset, std::string_view keyword);

enum class KeywordScope { outermostLevel, includingParentheses };

// Returns the offset of the first occurrence of `keyword` at or after `from`, or npos.
std::size_t findKeyword(std::string_view sql, std::string_view keyword, std::size_t from = 0,
                        KeywordScope scope = KeywordScope::outermostLevel);

// Returns where a condition can be added to a SELECT: the offset of the first clause that has to follow the WHERE clause, such as GROUP BY
// or ORDER BY. Returns npos if the condition belongs at the end.
std::size_t whereInsertPoint(std::string_view sql);

// ---- Columns and tables ----

// Returns the expression of item number `column` (from 1) in the select list, without its alias. The result is empty if there is no such
// item, and for "*" and all items after it.
std::string selectColumnExpr(std::string_view sql, int column);

// A table that a statement reads. The names are without quotes.
struct TableRef {
  // Everything before the table's name, such as "dbo" or "sales.dbo". It is empty if the name is not qualified.
  std::string owner;

  std::string name;
  std::string alias;

  // The statement names the table more than once, as a join with itself does.
  bool isRepeated = false;
};

// Returns each table of the FROM clauses once, including those of subqueries.
std::vector<TableRef> referencedTables(std::string_view sql);

// The parts of a column name such as "dbo.emp.id", without quotes. Missing parts are empty.
struct ColumnNameParts {
  std::string owner;
  std::string table;
  std::string column;

  // False if the text is an expression rather than a name; all parts are empty then.
  bool isPlain = false;
};

ColumnNameParts splitColumnName(std::string_view text);

}  // namespace vm
