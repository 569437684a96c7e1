#pragma once
// Sends statements to the server and steps through their results. A text may hold several statements. The server runs each of them only
// when its result is asked for, so a statement with a result set stays pending until its rows have been fetched or cancelled.

#include <functional>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Building blocks for request handlers ----

// Runs all statements in `sql` and discards their rows. Any message makes the request fail, and the function returns false then.
bool runCommand(DbTransaction& block, std::string_view sql);

// Like runCommand, but the server only translates the statements, whatever options they set.
bool translateOnly(DbTransaction& block, std::string_view sql);

// Discards the pending rows and statements, and turns off FMTONLY and NOEXEC so that the next statement really runs.
void cancelPending(DbTransaction& block);

// Does the same after letting a running procedure finish, and makes the request fail with the message in the inbox.
void failPending(DbTransaction& block);

// Makes the request fail after the client library has not been able to start a batch or a call.
void reportStartFailure(DbTransaction& block);

// Turns off FMTONLY, which is still on if the host has not described the statement for which it was set.
void leaveFormatOnlyMode(DbTransaction& block);

enum class NextResult { resultSet, endOfBatch, failed };

// Runs the pending statements up to the next one that has a result set. If one of them fails, so does the request.
NextResult advanceToResultSet(DbTransaction& block);

// Calls `work`, which runs statements, and returns its result. On an asynchronous connection the user or the time limit can cancel it,
// which makes the request fail.
NextResult waitForServer(DbTransaction& block, const std::function<NextResult()>& work);

// ---- Request handlers; see the DbOperation of the same name ----

void execute(DbTransaction& block);
void executeOrDescribe(DbTransaction& block);
void executeToResultSet(DbTransaction& block);
void checkStatement(DbTransaction& block);
void cancel(DbTransaction& block);
void countRows(DbTransaction& block);
void findObjectId(DbTransaction& block);
void dateTimeLiteral(DbTransaction& block);
void readIdentity(DbTransaction& block);
void readTimestamp(DbTransaction& block);

}  // namespace mss
