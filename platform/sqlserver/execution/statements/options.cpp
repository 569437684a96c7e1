#include "platform/sqlserver/execution/statements/options.h"

#include <algorithm>
#include <optional>

namespace platform::sqlserver {

void applyOption(Connection& connection, const SetOption& statement) {
  ConnectionOptions& options = connection.options;
  if (options.noExecute && !options.formatOnly && statement.option != SetOption::Option::noExecute) return;

  switch (statement.option) {
    case SetOption::Option::noExecute:
      options.noExecute = statement.on || options.mustNotExecute;
      break;
    case SetOption::Option::formatOnly:
      options.formatOnly = statement.on;
      break;
    case SetOption::Option::showPlan:
      options.showPlan = statement.on;
      break;
    case SetOption::Option::showPlanText:
      // A text whose plan is asked for must not be able to turn the option off and run its other statements.
      if (connection.frames.size() > 1 || connection.frames.back().program->statements.size() > 1)
        throw ServerError(ErrorCode::showPlanNotAlone);
      options.showPlanText = statement.on;
      break;
    case SetOption::Option::textSize:
      options.textSize = statement.number == 0 ? maxTextSize : std::min<std::size_t>(statement.number, maxTextSize);
      break;
    case SetOption::Option::dateFormat:
      connection.state.dateOrder = statement.text;
      break;
    case SetOption::Option::repeatableRead:
      connection.session->setRepeatableRead(statement.on);
      break;
    case SetOption::Option::identityInsert: {
      connection.session->catalog().revalidateCache();
      const StatementContext context = connection.statementContext();
      const Table& table = context.requireUserTable(statement.table);
      context.requireOwnership(table);
      options.identityInsertTable = statement.on ? std::optional(table) : std::nullopt;
      break;
    }
    case SetOption::Option::abortAtFailure:
      options.abortsAtFailure = statement.on;
      break;
    case SetOption::Option::noCount:
      options.hidesCounts = statement.on;
      break;
    case SetOption::Option::withoutEffect:
      break;
  }
}

}  // namespace platform::sqlserver
