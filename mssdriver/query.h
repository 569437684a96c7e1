#pragma once
// The driver's own statements. A request handler builds a statement with the quoting functions, gets all its rows from query() or hands
// changes to submit(), and passes a record or list to the host with returnObject(). Only submit() works without a connection.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/dbrequests.h"
#include "mssdriver/messages.h"

namespace mss {

// ---- Quoting ----

// Returns `text` between two `quote` characters, with each of them inside it doubled.
std::string literalOf(std::string_view text, char quote = '\'');

// Returns a plain name as it is, and any other in square brackets.
std::string identifier(std::string_view name);

// Returns "owner.name" with both parts as identifiers, or only the name if the owner is empty.
std::string qualifiedIdentifier(std::string_view owner, std::string_view name);

// These return the literal that names an object for a function, such as 'dbo.part', and the expression OBJECT_ID('dbo.part'). They take
// both names without quotes.
std::string objectNameLiteral(std::string_view owner, std::string_view name);
std::string objectIdCall(std::string_view owner, std::string_view name);

// ---- Queries ----

// A row of a query, with all values converted to text. Columns count from 1, and a column that the row lacks counts as null.
struct Record {
  std::vector<std::optional<std::string>> values{};

  bool isNull(int column) const;

  // Null is returned as an empty string or as 0.
  std::string text(int column) const;

  // Returns a text without the blanks with which the server fills up columns of fixed length. Newer servers also do that if the column
  // allows nulls.
  std::string unpaddedText(int column) const;

  long number(int column) const;
};

// Whether the failure of a query makes the current request fail too.
enum class OnFailure { ignore, report };

// Runs all statements in `sql` and returns the rows of all their result sets, or nullopt if one of them fails.
std::optional<std::vector<Record>> query(DbTransaction& block, std::string_view sql, OnFailure onFailure = OnFailure::report);

// Returns the first column of the query's last row, with an empty string for null, or nullopt if there is no row or the query fails.
std::optional<std::string> queryValue(DbTransaction& block, std::string_view sql, OnFailure onFailure);

std::vector<std::string> firstColumnOf(const std::vector<Record>& records);

// ---- Changes ----

// Appends the statements to the block's `keptStatements` if its `collectMode` asks for that. Otherwise runs each as a batch of its own. If
// one fails, so does the request, and none of them has an effect. Returns whether all were kept or have succeeded.
bool submit(DbTransaction& block, std::span<const std::string> statements);
bool submit(DbTransaction& block, const std::string& statement);

// Like submit(), but a failure does not keep the following statements from running. The request reports the first failure.
void submitDespiteFailures(DbTransaction& block, std::span<const std::string> statements);

// Makes another database the connection's current one for the lifetime of this object. Changing back leaves the request's outcome alone.
class InDatabase {
 public:
  // An empty name stands for the current database.
  InDatabase(DbTransaction& block, std::string_view database);

  // Stays in the current database, and returns to it at the end if a statement has left it.
  explicit InDatabase(DbTransaction& block);

  ~InDatabase();
  InDatabase(const InDatabase&) = delete;

  // False if the server has refused the change, which has made the request fail.
  explicit operator bool() const { return entered_; }

 private:
  DbTransaction& block_;
  std::optional<std::string> previous_;
  bool entered_ = false;
};

// ---- Arguments and results ----

// Makes the request fail if the host has not passed the address of this argument. Returns whether it has.
inline bool requireArgument(DbTransaction& block, const void* argument) {
  if (!argument) fail(block, "Request " + std::to_string(int(block.operation)) + " lacks one of its arguments.");
  return argument != nullptr;
}

// Returns the only argument of the request, or null after making the request fail.
template <typename Parameter>
typename Parameter::Type requiredArgument(DbTransaction& block, DbRequest<Parameter> request) {
  const auto argument = argumentOf(block, request);
  requireArgument(block, argument);
  return argument;
}

// Makes `object` the result of the current request. The host reads it with dbResult().
template <typename Object>
void returnObject(DbTransaction& block, Object object) {
  block.result = toDbArgument(&block.resultObject.emplace<Object>(std::move(object)));
}

// Like returnObject(), but the result is 0 if the list is empty.
template <typename Item>
void returnList(DbTransaction& block, std::vector<Item> list) {
  block.result = 0;
  if (!list.empty()) returnObject(block, std::move(list));
}

}  // namespace mss
