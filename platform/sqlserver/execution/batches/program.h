#pragma once
// Steps through the programs of a connection: the batch, and above it one frame for each procedure that has been called and has not yet
// returned. A call only pushes a frame, so the batch runner can stop at any result and go on later. The functions that run a statement
// throw a ServerError or SqliteFailure if it fails.

#include <memory>
#include <optional>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/execution/session/connection.h"
#include "platform/sqlserver/execution/statements/dml.h"
#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/syntax/ast.h"

namespace platform::sqlserver {

// The connection must have no frames.
void startBatch(Connection& connection, Program batch);

// Leaves all procedures without passing anything back, and discards the batch.
void abandonBatch(Connection& connection);

// Returns to the database, and the identity, that the connection had before a USE that was only checked.
void undoCheckedUse(Connection& connection);

bool hasStatementsLeft(const Connection& connection);
bool hasProcedureStatementsLeft(const Connection& connection);

// Returns from the procedures that have reached their end, and moves past the next statement. Returns that statement, which the pointer
// keeps alive, or null at the end of the batch. Throws a ServerError if an output does not fit the caller's variable, or if a procedure has
// ended a transaction of its caller or left one open.
std::shared_ptr<const Statement> takeNextStatement(Connection& connection);

// Under SET FMTONLY and SET NOEXEC these only check their names: no jump is taken, no variable is set and no procedure is entered.
void executeStep(Connection& connection, const Jump& statement);
void executeStep(Connection& connection, const AssignVariables& statement);
void executeStep(Connection& connection, const Return& statement);

// Enters a stored procedure, or runs a system procedure and returns its rows if it has any.
std::optional<QueryResult> executeCall(Connection& connection, const Exec& call);

// Tells the step handler what the connection's batch has done.
void reportBatchStep(const Connection& connection, BatchStep::Kind kind, long value = -1);

// These return the message for the client, or nullopt if statements are only checked.
std::optional<ServerError> messageOf(Connection& connection, const Print& statement);
std::optional<ServerError> messageOf(Connection& connection, const RaiseError& statement);

}  // namespace platform::sqlserver
