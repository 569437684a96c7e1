#include "platform/sqlserver/errors.h"

#include <algorithm>
#include <iterator>

namespace platform::sqlserver {
namespace {

enum class Aborts { statement, batch };

struct ErrorDefinition {
  ErrorCode code;
  int severity;
  Aborts aborts;
  std::string_view text;
};

constexpr std::string_view placeholder = "{}";

constexpr ErrorDefinition errorDefinitions[] = {
    {ErrorCode::printed, 0, Aborts::statement, "{}"},
    {ErrorCode::unclosedQuote, 15, Aborts::batch, "Unclosed quote before '{}'."},
    {ErrorCode::definitionNotFirst, 15, Aborts::batch, "'create {}' must be the first statement of its batch."},
    {ErrorCode::positionalAfterNamedArgument, 15, Aborts::batch,
     "After an argument with a parameter's name, all further arguments need one."},
    {ErrorCode::variableDeclaredTwice, 15, Aborts::batch, "Variable '{}' is already declared."},
    {ErrorCode::undeclaredVariable, 15, Aborts::batch, "Variable '{}' is not declared."},
    {ErrorCode::sortKeyNotSelected, 16, Aborts::batch, "ORDER BY items must appear in the select list if SELECT DISTINCT is specified."},
    {ErrorCode::syntaxError, 15, Aborts::batch, "Line {}: Incorrect syntax near '{}'."},
    {ErrorCode::wrongArgumentCount, 15, Aborts::batch, "Function '{}' was called with the wrong number of arguments."},
    {ErrorCode::returnValueOutsideProcedure, 15, Aborts::batch, "RETURN can have a value only in a procedure."},
    {ErrorCode::outputToConstant, 15, Aborts::batch, "Only a variable can be passed with OUTPUT."},
    {ErrorCode::unknownFunction, 15, Aborts::batch, "'{}' is not a recognized function name."},
    {ErrorCode::missingArgument, 16, Aborts::statement, "Procedure '{}' expects parameter '{}', which was not supplied."},
    {ErrorCode::columnCountMismatch, 16, Aborts::batch, "All queries of a UNION must have the same number of columns."},
    {ErrorCode::invalidColumnName, 16, Aborts::batch, "Invalid column name '{}'."},
    {ErrorCode::invalidObjectName, 16, Aborts::batch, "Invalid object name '{}'."},
    {ErrorCode::ambiguousColumnName, 16, Aborts::batch, "Ambiguous column name '{}'."},
    {ErrorCode::valueCountMismatch, 16, Aborts::batch, "The number of values does not match the columns of table '{}'."},
    {ErrorCode::nestedTooDeeply, 16, Aborts::batch, "Procedures or views are nested more than 16 levels deep."},
    {ErrorCode::valueOutOfRange, 16, Aborts::statement, "Value out of range for type {}."},
    {ErrorCode::invalidDateText, 16, Aborts::statement, "The text cannot be read as a date and time."},
    {ErrorCode::dateOutOfRange, 16, Aborts::statement, "The date is out of range for type {}."},
    {ErrorCode::invalidNumberText, 16, Aborts::statement, "The text '{}' cannot be converted to type {}."},
    {ErrorCode::incompatibleTypes, 16, Aborts::batch, "Type {} cannot be converted to type {}."},
    {ErrorCode::systemTableIsReadOnly, 16, Aborts::batch, "System tables cannot be changed."},
    {ErrorCode::transactionCountChanged, 16, Aborts::batch,
     "Procedure '{}' began with {} open transactions and has left {}. A COMMIT or ROLLBACK is missing, or there is one too many."},
    {ErrorCode::invalidOuterJoin, 16, Aborts::batch, "An outer join with *= or =* is not allowed {}."},
    {ErrorCode::subqueryHasSeveralRows, 16, Aborts::statement, "The subquery returned more than one value."},
    {ErrorCode::nullNotAllowed, 16, Aborts::statement, "Column '{}' does not allow nulls."},
    {ErrorCode::timestampChanged, 16, Aborts::statement, "The timestamp has changed: the row has been updated by another user."},
    {ErrorCode::identityValueNotAllowed, 16, Aborts::batch, "No value can be given for the identity column of table '{}'."},
    {ErrorCode::constraintConflict, 16, Aborts::statement, "The statement conflicts with constraint '{}'."},
    {ErrorCode::unknownDatabase, 16, Aborts::batch, "There is no database '{}' in {}."},
    {ErrorCode::damagedCatalog, 21, Aborts::batch,
     "The database is damaged: its system table {} contradicts the other tables. Restore the file from a backup."},
    {ErrorCode::databaseFileMoved, 21, Aborts::batch,
     "The file of database '{}' has been deleted, moved or replaced, so nothing can be saved. Connect again."},
    {ErrorCode::showPlanNotAlone, 15, Aborts::batch, "SET SHOWPLAN_TEXT must be the only statement of its batch."},
    {ErrorCode::deadlock, 13, Aborts::batch, "{} The transaction has been rolled back; run it again."},
    {ErrorCode::duplicateKeyInIndex, 14, Aborts::statement, "Duplicate key in unique index '{}' of table '{}'."},
    {ErrorCode::duplicateKeyInConstraint, 14, Aborts::statement, "Duplicate key: the statement violates constraint '{}' of table '{}'."},
    {ErrorCode::duplicateColumnName, 16, Aborts::batch, "Column '{}' appears more than once in table '{}'."},
    {ErrorCode::duplicateObjectName, 16, Aborts::batch, "There is already an object named '{}'."},
    {ErrorCode::secondTimestampColumn, 16, Aborts::batch, "Table '{}' can have only one timestamp column."},
    {ErrorCode::secondIdentityColumn, 16, Aborts::batch, "Table '{}' can have only one identity column."},
    {ErrorCode::unknownProcedure, 16, Aborts::statement, "Stored procedure '{}' not found."},
    {ErrorCode::nothingToDrop, 16, Aborts::statement, "Cannot drop '{}': it does not exist."},
    {ErrorCode::databaseInUse, 16, Aborts::statement, "Cannot drop database '{}': it is in use."},
    {ErrorCode::keyIsReferenced, 16, Aborts::statement, "Cannot drop '{}': the foreign key '{}' refers to it."},
    {ErrorCode::notAConstraint, 16, Aborts::statement, "'{}' is not a constraint of table '{}'."},
    {ErrorCode::tableIsReferenced, 16, Aborts::statement, "Cannot drop table '{}': a foreign key refers to it."},
    {ErrorCode::commitWithoutBegin, 13, Aborts::statement, "COMMIT without a BEGIN TRANSACTION."},
    {ErrorCode::rollbackWithoutBegin, 13, Aborts::statement, "ROLLBACK without a BEGIN TRANSACTION."},
    {ErrorCode::partlyCommitted, 16, Aborts::batch,
     "Some of the databases {} may have their changes of this transaction, and others not. {}"},
    {ErrorCode::loginFailed, 14, Aborts::batch, "Login failed."},
    {ErrorCode::unnamedViewColumn, 16, Aborts::batch, "Column {} of view '{}' needs a name."},
    {ErrorCode::firstPlanLine, 0, Aborts::statement, "{}"},
    {ErrorCode::unknownSavepoint, 16, Aborts::statement, "There is no transaction or savepoint named '{}'."},
    {ErrorCode::secondPrimaryKey, 16, Aborts::batch, "Table '{}' can have only one primary key."},
    {ErrorCode::arithmeticOverflow, 16, Aborts::statement, "Arithmetic overflow for type {}."},
    {ErrorCode::columnNotGrouped, 16, Aborts::batch, "Column '{}' is neither grouped nor in an aggregate function."},
    {ErrorCode::divisionByZero, 16, Aborts::statement, "Division by zero."},
    {ErrorCode::argumentGivenTwice, 16, Aborts::statement, "Parameter '{}' was supplied more than once."},
    {ErrorCode::surplusArgument, 16, Aborts::statement, "Procedure '{}' has no parameter {}."},
    {ErrorCode::textTooLong, 16, Aborts::statement, "The text is too long for column '{}'."},
    {ErrorCode::permissionDenied, 14, Aborts::batch, "{} permission denied on {}."},
    {ErrorCode::statementDenied, 14, Aborts::batch, "{} permission denied in database '{}'."},
    {ErrorCode::noUserInDatabase, 14, Aborts::batch, "The login has no user in database '{}'."},
    {ErrorCode::unknownGrantee, 16, Aborts::statement, "There is no user or group '{}'."},
    {ErrorCode::privilegeDoesNotApply, 16, Aborts::statement, "The privilege {} cannot be given in this way for '{}'."},
    {ErrorCode::unknownLogin, 16, Aborts::statement, "There is no login '{}'."},
    {ErrorCode::unknownUser, 16, Aborts::batch, "There is no user '{}' in this database."},
    {ErrorCode::unknownGroup, 16, Aborts::statement, "There is no group '{}' in this database."},
    {ErrorCode::duplicateUserOrGroup, 16, Aborts::statement, "There is already a user or group named '{}'."},
    {ErrorCode::duplicateLogin, 16, Aborts::statement, "There is already a login named '{}'."},
    {ErrorCode::loginHasUser, 16, Aborts::statement, "Login '{}' has the user '{}' in database '{}'. Drop that user first."},
    {ErrorCode::groupHasMembers, 16, Aborts::statement, "Cannot drop group '{}': it has members."},
    {ErrorCode::accountCannotBeDropped, 16, Aborts::statement, "Cannot drop '{}': the server needs it."},
    {ErrorCode::userOwnsObjects, 16, Aborts::statement, "Cannot drop user '{}', who owns '{}'."},
    {ErrorCode::wrongPassword, 16, Aborts::statement, "The old password is wrong. The password has not been changed."},
    {ErrorCode::notAnOutput, 16, Aborts::statement, "Parameter '{}' is not declared as OUTPUT."},
    {ErrorCode::cursorIsReadOnly, 16, Aborts::statement, "The cursor is read-only."},
    {ErrorCode::cursorHasNoRow, 16, Aborts::statement, "The cursor has no current row."},
    {ErrorCode::tableNotInCursor, 16, Aborts::statement, "The cursor does not read table '{}'."},
    {ErrorCode::loginRefused, 9, Aborts::batch, "Login refused."},
    {ErrorCode::unknownServer, 9, Aborts::batch, "There is no server '{}'."},
    {ErrorCode::connectionLost, 9, Aborts::batch, "The connection to the server is lost. {}"},
    {ErrorCode::cannotOpenConnection, 9, Aborts::batch, "{}"},
    {ErrorCode::timedOut, 6, Aborts::batch, "The statement has timed out."},
    {ErrorCode::resultsPending, 7, Aborts::statement, "Results of the previous statement are pending."},
    {ErrorCode::valueDidNotFit, 4, Aborts::statement, "A value did not fit its variable; the nearest value was taken."},
    {ErrorCode::notSupported, 16, Aborts::batch, "Not supported here: {}."},
    {ErrorCode::engineFailure, 16, Aborts::statement, "Database engine: {}"},
};

// A code without a row of its own gets the last row, the general failure.
const ErrorDefinition& definitionOf(ErrorCode code) {
  const auto* last = std::end(errorDefinitions) - 1;
  return *std::ranges::find(errorDefinitions, last, code, &ErrorDefinition::code);
}

}  // namespace

ServerError::ServerError(ErrorCode errorCode, std::initializer_list<std::string_view> arguments) {
  const ErrorDefinition& definition = definitionOf(errorCode);
  code = definition.code;
  severity = definition.severity;
  endsBatch = definition.aborts == Aborts::batch;
  text = definition.text;

  std::size_t position = 0;
  for (const std::string_view argument : arguments) {
    position = text.find(placeholder, position);
    if (position == std::string::npos) break;
    text.replace(position, placeholder.size(), argument);
    position += argument.size();
  }
}

}  // namespace platform::sqlserver
