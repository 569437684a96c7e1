#pragma once
// Delivers messages and errors to the handlers that setMessageHandler and setErrorHandler have installed, and the steps of batches to a
// handler of its own. `text` is in the active code page, and `process` is null during a login.

#include <cstddef>
#include <functional>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/errors.h"

namespace platform::sqlserver {

void reportServerMessage(DbProcess* process, int number, int state, int severity, std::string_view text);
void reportLibraryError(DbProcess* process, int severity, int number, std::string_view text);

// Delivers `error` to the handler that its number belongs to.
void reportError(DbProcess* process, const ServerError& error);

// What the embedded server does while it runs a batch. A server on a network tells its clients even of statements without a result.
struct BatchStep {
  // A statement that fails does not end. One that returns rows ends before they are read.
  enum class Kind { statementBegins, statementEnds, procedureEnds };

  Kind kind;

  // How many procedures are running, without one that has just ended.
  std::size_t procedureDepth;

  // Whether SET NOCOUNT is on.
  bool hidesCounts;

  // The return status of a procedure, or the number of rows that a statement has changed or assigned to variables. -1 stands for neither.
  long value;
};

// Installs the handler for the steps of all batches. There is none at first.
void setStepHandler(std::function<void(const BatchStep& step)> handler);
void reportStep(const BatchStep& step);

}  // namespace platform::sqlserver
