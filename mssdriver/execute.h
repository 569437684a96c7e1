#pragma once
// Statements on their way to the server, and what becomes of them.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

// For the driver's own statements
bool runCommand(DbTransaction& block, std::string_view sql);  // to its end; a failure, or any message, is the request's answer
enum class Failure { ignored, reported };
std::optional<std::string> queryValue(DbTransaction& block, std::string_view sql,
                                      Failure = Failure::ignored);  // first column of the last row
void cancelPending(DbTransaction& block);                           // also ends what holds statements back from being run
void failPending(DbTransaction& block);                             // cancels, and answers with what the server has said
enum class NextResult { columns, end, failed };
NextResult advanceToResultSet(
    DbTransaction& block);  // runs all statements up to the next one that gives columns; a failure is the request's answer

// Requests
void execute(DbTransaction& block);            // argText
void executeOrDescribe(DbTransaction& block);  // arg1 0: nothing is changed, the result is only to be described
void executeResultSet(DbTransaction& block);   // up to the result set numbered arg1
void checkStatement(DbTransaction& block);     // without running it
void cancel(DbTransaction& block);
void countRows(DbTransaction& block);
void findObjectId(DbTransaction& block);   // arg2 below 0: id of object argText, else of column argText in object arg2
void writeDateTime(DbTransaction& block);  // the literal for the VnDateTime at arg2
void readIdentity(DbTransaction& block);   // of the last row inserted into the table named at arg3, into the DbValue at arg2
void readTimestamp(DbTransaction& block);  // that the last update gave its row; 0: none

}  // namespace mss
