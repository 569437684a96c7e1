#include "platform/sqlserver/errors.h"

namespace platform::sqlserver {
namespace {

enum After { goOn, endBatch };
struct Message {
  int number, severity;
  After after;
  std::string_view text;  // {} stands for the next item
};

constexpr Message messages[] = {
    {105, 15, endBatch, "Unclosed quote before '{}'."},
    {137, 15, endBatch, "Variable '{}' is not declared."},
    {145, 16, endBatch, "ORDER BY items must appear in the select list if SELECT DISTINCT is specified."},
    {170, 15, endBatch, "Line {}: Incorrect syntax near '{}'."},
    {174, 15, endBatch, "Function '{}' takes another number of arguments."},
    {195, 15, endBatch, "'{}' is not a recognized function name."},
    {205, 16, endBatch, "All queries of a UNION must have the same number of columns."},
    {207, 16, endBatch, "Invalid column name '{}'."},
    {208, 16, endBatch, "Invalid object name '{}'."},
    {209, 16, endBatch, "Ambiguous column name '{}'."},
    {213, 16, endBatch, "The number of values does not match the columns of table '{}'."},
    {220, 16, goOn, "Value out of range for type {}."},
    {241, 16, goOn, "The text cannot be read as a date and time."},
    {242, 16, goOn, "The date is out of range for type {}."},
    {245, 16, goOn, "The text '{}' cannot be converted to type {}."},
    {257, 16, endBatch, "Type {} is not converted to type {}."},
    {259, 16, endBatch, "System tables cannot be changed."},
    {512, 16, goOn, "The subquery returned more than one value."},
    {515, 16, goOn, "Column '{}' does not allow nulls."},
    {532, 16, goOn, "The timestamp has changed: the row has been updated by somebody else."},
    {544, 16, endBatch, "No value can be given for the identity column of table '{}'."},
    {547, 16, goOn, "The statement conflicts with constraint '{}'."},
    {911, 16, endBatch, "There is no database '{}'."},
    {1205, 13, endBatch, "Another session is writing to the database. The transaction has been rolled back; run it again."},
    {2601, 14, goOn, "Duplicate key in unique index '{}' of table '{}'."},
    {2627, 14, goOn, "Duplicate key: the statement violates constraint '{}' of table '{}'."},
    {2705, 16, endBatch, "Column '{}' is there more than once in table '{}'."},
    {2714, 16, endBatch, "There is already an object named '{}'."},
    {3701, 16, goOn, "Cannot drop '{}': it does not exist."},
    {3702, 16, goOn, "Cannot drop database '{}': it is in use."},
    {3726, 16, goOn, "Cannot drop table '{}': a foreign key refers to it."},
    {3902, 13, goOn, "COMMIT without a BEGIN TRANSACTION."},
    {3903, 13, goOn, "ROLLBACK without a BEGIN TRANSACTION."},
    {4002, 14, endBatch, "Login failed."},
    {6401, 16, goOn, "There is no transaction or savepoint named '{}'."},
    {8115, 16, goOn, "Arithmetic overflow for type {}."},
    {8120, 16, endBatch, "Column '{}' is neither grouped nor in an aggregate function."},
    {8134, 16, goOn, "Division by zero."},
    {8152, 16, goOn, "The text is too long for column '{}'."},
    {10003, 9, endBatch, "Login refused."},
    {10004, 9, endBatch, "There is no server '{}'."},
    {10024, 6, endBatch, "The statement has timed out."},
    {10038, 7, goOn, "Results of the statement before are pending."},
    {10050, 4, goOn, "A value did not fit its variable; the nearest value was taken."},
    {40000, 16, endBatch, "Not supported here: {}."},
    {50000, 16, goOn, "Database engine: {}"},
};

const Message& find(int number) {
  const auto* found =
      std::find_if(std::begin(messages), std::end(messages), [&](const Message& message) { return message.number == number; });
  return found == std::end(messages) ? std::end(messages)[-1] : *found;
}

}  // namespace

ServerError::ServerError(int wanted, std::initializer_list<std::string_view> items) {
  const Message& message = find(wanted);
  number = message.number;
  severity = message.severity;
  endsBatch = message.after == endBatch;
  text = message.text;
  std::size_t at = 0;
  for (const std::string_view item : items) {
    at = text.find("{}", at);
    if (at == std::string::npos) break;
    text.replace(at, 2, item);
    at += item.size();
  }
}

}  // namespace platform::sqlserver
