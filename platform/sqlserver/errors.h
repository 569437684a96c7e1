#pragma once
// The exception that carries a numbered error from the place where a statement fails to the batch runner, which reports it to the client.
// The severity and text of each error are in one table in errors.cpp.

#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/sqlserver/errorcode.h"

namespace platform::sqlserver {

struct ServerError {
  // `arguments` replace the placeholders in the error's text, in order.
  explicit ServerError(ErrorCode errorCode, std::initializer_list<std::string_view> arguments = {});

  ErrorCode code;
  int severity;

  // A real server uses the state to tell apart the places that raise the same message. Here only RAISERROR sets it.
  int state = 1;

  // True if the statements after the failed one are not run either.
  bool endsBatch;

  // False if SET XACT_ABORT ignores the error, as it does with those of RAISERROR.
  bool countsForXactAbort = true;

  std::string text;  // UTF-8
};

// The error for something that is valid T-SQL but that this server cannot carry out. `feature` completes "Not supported here: ".
inline ServerError notSupported(std::string_view feature) { return ServerError(ErrorCode::notSupported, {feature}); }

// The error for rows of a system table that contradict the rest of the database file.
inline ServerError damagedCatalog(std::string_view systemTable) { return ServerError(ErrorCode::damagedCatalog, {systemTable}); }

// The error for a statement that exceeds a limit on nesting or length, ours or SQLite's.
inline ServerError tooComplex() { return notSupported("so deep an expression"); }

}  // namespace platform::sqlserver
