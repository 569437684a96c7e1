#pragma once
// Finds its way in SQL statements as people write them. Texts in quotes, quoted names and comments are never taken for keywords.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vm {

std::size_t skipQuoted(std::string_view sql, std::size_t pos);  // the text, quoted name or comment that begins at `pos`; else `pos`
bool isKeywordAt(std::string_view sql, std::size_t pos, std::string_view keyword);  // "order" is not "or"
std::size_t findKeyword(std::string_view sql, std::string_view keyword, std::size_t from = 0,
                        bool nested = false);        // npos: none; "group by" spans any white space; nested: also inside brackets
std::size_t whereInsertPoint(std::string_view sql);  // before group by, having, union, order by, compute, for; npos: the end
std::string selectColumnExpr(std::string_view sql, int column);  // select-list item from 1, without its alias; empty for "*" and behind it
struct TableRef {
  std::string owner, name, alias;  // owner: also "database.owner"; empty: the connected user
};
std::vector<TableRef> referencedTables(std::string_view sql);  // every table once, subqueries included
struct ColumnNameParts {
  std::string owner, table, column;
  bool isPlain = false;
};
ColumnNameParts splitColumnName(std::string_view);  // "dbo.emp.id"; plain: only identifiers and periods
std::string quoteLiteral(std::string_view);         // content only, each ' doubled; the one literal writer uses it

}  // namespace vm
