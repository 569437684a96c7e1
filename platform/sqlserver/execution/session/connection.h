#pragma once
// The data of one client connection: its options, and the frames of the batch that it is running. BatchRunner runs statements on a
// connection, by means of the modules in statements/ and system/.

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/execution/session/session.h"
#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

constexpr std::size_t maxTextSize = INT32_MAX;

struct ConnectionOptions {
  // SET FMTONLY: statements return their columns, but read and change nothing.
  bool formatOnly = false;

  // SET NOEXEC: statements are only translated, and have no results.
  bool noExecute = false;

  // Whether the client wants that for the whole batch, whatever it contains. SET NOEXEC OFF then has no effect.
  bool mustNotExecute = false;

  // SET SHOWPLAN: the plan of each statement is sent as messages.
  bool showPlan = false;

  // SET SHOWPLAN_TEXT: the plan of each statement is returned as rows, and the statement is not run.
  bool showPlanText = false;

  // Text and image values are cut to the smaller of these sizes: that of SET TEXTSIZE and that of the client library's option.
  std::size_t textSize = maxTextSize;
  std::size_t textLimit = SIZE_MAX;

  // SET XACT_ABORT: the failure of a statement ends the batch and rolls the transaction back.
  bool abortsAtFailure = false;

  // SET NOCOUNT: a client on a network is not told how many rows a statement has changed.
  bool hidesCounts = false;

  // SET IDENTITY_INSERT
  std::optional<Table> identityInsertTable{};

  bool runsStatements() const { return !formatOnly && !noExecute; }
};

// The state of a running batch or procedure. batches/program.h pushes and pops the frames.
struct Frame {
  struct Output {
    std::string parameter;
    std::string callerVariable;
  };

  // What a procedure can change only until it returns.
  struct CallerSettings {
    std::string database{};
    std::string dateOrder{};
    ConnectionOptions options{};
  };

  // This is null for a system procedure.
  std::shared_ptr<const Program> program{};
  std::size_t nextStatement = 0;
  Variables variables{};

  // The remaining members apply to procedures only.
  std::optional<Definer> definer{};
  std::string name{};
  int status = 0;
  std::string statusVariable{};
  std::vector<Output> outputs{};
  CallerSettings caller{};

  // How many transactions were open at the call. The procedure must leave as many.
  int transactionCount = 0;

  bool isAtEnd() const { return !program || nextStatement >= program->statements.size(); }
};

struct Connection {
  std::shared_ptr<Session> session;
  ConnectionState state;
  ConnectionOptions options{};
  WaitCallback waitCallback{};

  // The batch comes first, and the running procedure last.
  std::vector<Frame> frames{};

  // The state from before a USE that was only checked, to which the connection returns after the check.
  std::optional<ConnectionState> stateBeforeCheck{};

  StatementContext statementContext() const {
    StatementContext context{session->catalog(), state, options.identityInsertTable ? &*options.identityInsertTable : nullptr};
    if (!frames.empty()) {
      context.variables = &frames.back().variables;
      context.definer = frames.back().definer;
    }
    return context;
  }
};

}  // namespace platform::sqlserver
