#include "platform/sqlserver/execution/batches/program.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/execution/system/systemprocedures.h"
#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/names.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

constexpr std::size_t maxNestedProcedures = 16;
constexpr int systemProcedureFailure = 1;

// The ranges that RAISERROR accepts. Values outside them are moved to the nearest end.
constexpr int maxUserSeverity = 18;
constexpr int maxUserState = 127;

// Values

// A text that is too long for `to` is cut.
Datum convertForVariable(const Connection& connection, const Datum& value, const Type& from, const Type& to) {
  if (isNull(value)) return {};
  if (!convertsImplicitly(from, to)) throw incompatibleTypes(from, to);
  return convert(value, from, to, {.dateOrder = connection.state.dateOrder});
}

// Evaluates a value, or a condition as 1, 0 or null. The result is null if statements are only checked.
Datum evaluateAs(Connection& connection, const Expression& expression, const Type& type) {
  Session& session = *connection.session;
  session.prepareToRead();
  const ValueTranslation value = translate(connection.statementContext(), expression);
  if (!connection.options.runsStatements()) return {};
  if (value.constant) return convertForVariable(connection, *value.constant, value.type, type);

  PreparedStatement row = session.sqlite().queryBorrowing(value.sql, value.parameters);
  return row.step() ? convertForVariable(connection, row.datum(0), value.type, type) : Datum();
}

// A null counts as 0.
int evaluateInteger(Connection& connection, const Expression& expression) {
  const Datum value = evaluateAs(connection, expression, typeOf(TypeKind::integer));
  return isNull(value) ? 0 : int(std::get<std::int64_t>(value));
}

std::string evaluateText(Connection& connection, const Expression& expression) {
  const Datum value = evaluateAs(connection, expression, typeOf(TypeKind::text));
  return isNull(value) ? std::string() : std::get<std::string>(value);
}

// A remote call does not declare its variables, so they take the type of the value.
void setVariable(Connection& connection, const std::string& name, const Datum& value, const Type& type) {
  Variable& variable = connection.frames.back().variables.try_emplace(name, Variable{type}).first->second;
  variable.value = convertForVariable(connection, value, type, variable.type);
}

bool readsAnyOf(const Expression& expression, const std::vector<std::string>& variables) {
  if (expression.kind == Expression::Kind::variable) return std::ranges::count(variables, expression.text) > 0;
  return std::ranges::any_of(expression.operands, [&](const Expression& operand) { return readsAnyOf(operand, variables); });
}

// A variable is a constant for the whole statement, so SELECT @sum = @sum + price would add only the last row.
bool accumulates(const AssignVariables& statement) {
  return std::ranges::any_of(statement.values.selects[0].items,
                             [&](const SelectItem& item) { return readsAnyOf(item.value, statement.variables); });
}

// Arguments

std::size_t parameterIndexOf(const Exec& call, std::size_t argumentIndex, std::span<const ProcedureParameter> parameters) {
  const std::string& name = call.arguments[argumentIndex].parameter;
  if (name.empty()) {
    if (argumentIndex >= parameters.size()) throw ServerError(ErrorCode::surplusArgument, {call.procedure.name, "for so many arguments"});
    return argumentIndex;
  }

  const auto found = std::ranges::find_if(parameters, [&](const ProcedureParameter& parameter) { return sameName(parameter.name, name); });
  if (found == parameters.end()) throw ServerError(ErrorCode::surplusArgument, {call.procedure.name, name});
  return found - parameters.begin();
}

// Returns the argument for each parameter, or null where the call gives none.
std::vector<const Argument*> matchArguments(const Exec& call, std::span<const ProcedureParameter> parameters) {
  std::vector<const Argument*> matched(parameters.size());
  for (std::size_t i = 0; i < call.arguments.size(); i++) {
    const std::size_t index = parameterIndexOf(call, i, parameters);
    const ProcedureParameter& parameter = parameters[index];
    if (matched[index]) throw ServerError(ErrorCode::argumentGivenTwice, {parameter.name});
    if (!call.arguments[i].outputVariable.empty() && !parameter.isOutput) throw ServerError(ErrorCode::notAnOutput, {parameter.name});
    matched[index] = &call.arguments[i];
  }
  return matched;
}

struct BoundArguments {
  // One value for each parameter, in its type.
  std::vector<Datum> values{};

  std::vector<Frame::Output> outputs{};
};

BoundArguments bindArguments(Connection& connection, const Exec& call, std::span<const ProcedureParameter> parameters) {
  const std::vector<const Argument*> arguments = matchArguments(call, parameters);
  BoundArguments bound;
  for (std::size_t i = 0; i < parameters.size(); i++) {
    const ProcedureParameter& parameter = parameters[i];
    const Argument* argument = arguments[i];
    const std::optional<Expression>& value = argument && argument->value ? argument->value : parameter.defaultValue;
    if (!value) throw ServerError(ErrorCode::missingArgument, {call.procedure.name, parameter.name});

    bound.values.push_back(evaluateAs(connection, *value, parameter.type));
    if (argument && !argument->outputVariable.empty()) bound.outputs.push_back({toLowerCase(parameter.name), argument->outputVariable});
  }
  return bound;
}

// Frames

Frame& pushFrame(Connection& connection, const Exec& call, const std::string& database) {
  if (connection.frames.size() > maxNestedProcedures) throw ServerError(ErrorCode::nestedTooDeeply);

  Frame frame{.name = call.procedure.name,
              .statusVariable = call.statusVariable,
              .caller = {connection.state.database, connection.state.dateOrder, connection.options},
              .transactionCount = connection.session->transactionCount()};
  connection.state.database = lowerCase(database);
  return connection.frames.emplace_back(std::move(frame));
}

Frame popFrame(Connection& connection) {
  Frame frame = std::move(connection.frames.back());
  connection.frames.pop_back();

  // The client library's text limit is not set by a statement, so it stays.
  frame.caller.options.textLimit = connection.options.textLimit;
  connection.options = frame.caller.options;
  connection.state.database = frame.caller.database;
  connection.state.dateOrder = frame.caller.dateOrder;
  return frame;
}

void returnToCaller(Connection& connection) {
  const Frame frame = popFrame(connection);
  reportBatchStep(connection, BatchStep::Kind::procedureEnds, frame.status);
  const int transactionCount = connection.session->transactionCount();
  if (transactionCount != frame.transactionCount)
    throw ServerError(ErrorCode::transactionCountChanged,
                      {frame.name, std::to_string(frame.transactionCount), std::to_string(transactionCount)});

  for (const Frame::Output& output : frame.outputs) {
    const Variable& parameter = frame.variables.at(output.parameter);
    setVariable(connection, output.callerVariable, parameter.value, parameter.type);
  }
  if (!frame.statusVariable.empty()) setVariable(connection, frame.statusVariable, frame.status, typeOf(TypeKind::integer));
}

bool hasSystemPrefix(std::string_view procedure) { return lowerCase(procedure).starts_with("sp_"); }

// A procedure in master whose name begins with sp_ can be called from every database, and works on the system tables of that database.
bool isSharedProcedure(const CatalogObject& procedure) { return procedure.database == masterDatabase && hasSystemPrefix(procedure.name); }

std::shared_ptr<const Procedure> findProcedure(const StatementContext& context, const ObjectName& name) {
  const auto procedure = context.findProcedure(name);
  if (procedure || !hasSystemPrefix(name.name)) return procedure;
  return context.findProcedure({masterDatabase, name.owner, name.name});
}

void enterProcedure(Connection& connection, const Exec& call, const Procedure& procedure) {
  const std::vector<ProcedureParameter>& parameters = procedure.definition.parameters;
  BoundArguments arguments = bindArguments(connection, call, parameters);
  if (!connection.options.runsStatements()) return;

  const bool runsInCallersDatabase = isSharedProcedure(procedure.object);
  Frame& frame =
      pushFrame(connection, call, runsInCallersDatabase ? connection.state.databaseOr(call.procedure.database) : procedure.object.database);
  frame.program = procedure.definition.body;
  frame.definer = {procedure.object.database, procedure.object.owner, runsInCallersDatabase};
  frame.outputs = std::move(arguments.outputs);
  frame.variables = frame.program->variables;
  for (std::size_t i = 0; i < parameters.size(); i++)
    frame.variables.at(toLowerCase(parameters[i].name)).value = std::move(arguments.values[i]);
}

// The frame has no statements. It keeps the connection in the procedure's database until the rows have been read.
std::optional<QueryResult> runSystemProcedure(Connection& connection, const Exec& call, const SystemProcedure& procedure) {
  BoundArguments arguments = bindArguments(connection, call, parseParameters(procedure.parameters));
  if (!connection.options.runsStatements()) return std::nullopt;

  // The status stays at failure if the procedure throws.
  pushFrame(connection, call, connection.state.databaseOr(call.procedure.database)).status = systemProcedureFailure;
  SystemResult rows = procedure.run({connection, std::move(arguments.values)});
  connection.frames.back().status = 0;

  if (!rows) return std::nullopt;
  return executeQuery(connection, std::move(*rows));
}

}  // namespace

void reportBatchStep(const Connection& connection, BatchStep::Kind kind, long value) {
  reportStep({kind, std::max<std::size_t>(connection.frames.size(), 1) - 1, connection.options.hidesCounts, value});
}

void startBatch(Connection& connection, Program batch) {
  Frame frame{.variables = std::move(batch.variables)};
  frame.program = std::make_shared<const Program>(std::move(batch));
  connection.frames.push_back(std::move(frame));
}

void abandonBatch(Connection& connection) {
  while (connection.frames.size() > 1) popFrame(connection);
  connection.frames.clear();
  undoCheckedUse(connection);
}

void undoCheckedUse(Connection& connection) {
  const auto before = std::exchange(connection.stateBeforeCheck, std::nullopt);
  if (!before) return;
  connection.state.database = before->database;
  connection.state.impersonatedLoginId = before->impersonatedLoginId;
}

bool hasStatementsLeft(const Connection& connection) { return !std::ranges::all_of(connection.frames, &Frame::isAtEnd); }

bool hasProcedureStatementsLeft(const Connection& connection) {
  return !connection.frames.empty() && !std::ranges::all_of(std::span(connection.frames).subspan(1), &Frame::isAtEnd);
}

std::shared_ptr<const Statement> takeNextStatement(Connection& connection) {
  std::vector<Frame>& frames = connection.frames;
  while (frames.size() > 1 && frames.back().isAtEnd()) returnToCaller(connection);
  if (frames.empty() || frames.back().isAtEnd()) return nullptr;

  Frame& frame = frames.back();
  return {frame.program, &frame.program->statements[frame.nextStatement++]};
}

void executeStep(Connection& connection, const Jump& statement) {
  if (!connection.options.runsStatements()) {
    if (statement.unless) evaluateInteger(connection, *statement.unless);
    return;
  }

  // A condition that fails decides nothing, so neither branch may run.
  const std::size_t following = std::exchange(connection.frames.back().nextStatement, statement.targetAfterError);
  const bool holds = statement.unless && evaluateInteger(connection, *statement.unless) != 0;
  connection.frames.back().nextStatement = holds ? following : statement.target;
}

void executeStep(Connection& connection, const AssignVariables& statement) {
  Session& session = *connection.session;
  session.prepareToRead();
  const QueryTranslation query = translate(connection.statementContext(), statement.values);
  if (!connection.options.runsStatements()) return;
  takeHintedLock(connection, query);

  std::vector<Datum> lastRow(statement.variables.size());
  std::int64_t rowCount = 0;
  for (PreparedStatement row = session.sqlite().queryBorrowing(query.sql, query.parameters); row.step(); rowCount++) {
    for (std::size_t i = 0; i < lastRow.size(); i++) lastRow[i] = row.datum(int(i));
  }
  if (rowCount > 1 && accumulates(statement)) throw notSupported("accumulating several rows in a variable");
  connection.state.lastRowCount = rowCount;
  if (rowCount == 0) return;

  // All values are converted before the first is stored, so that a failure changes no variable.
  Variables& variables = connection.frames.back().variables;
  for (std::size_t i = 0; i < lastRow.size(); i++)
    lastRow[i] = convertForVariable(connection, lastRow[i], query.columns[i].type, variables.at(statement.variables[i]).type);
  for (std::size_t i = 0; i < lastRow.size(); i++) variables.at(statement.variables[i]).value = std::move(lastRow[i]);
}

void executeStep(Connection& connection, const Return& statement) {
  // The procedure ends even if its status cannot be evaluated.
  Frame& frame = connection.frames.back();
  if (connection.options.runsStatements()) frame.nextStatement = frame.program->statements.size();
  if (statement.status) frame.status = evaluateInteger(connection, *statement.status);
}

std::optional<QueryResult> executeCall(Connection& connection, const Exec& call) {
  connection.session->prepareToRead();
  const StatementContext context = connection.statementContext();
  if (const auto procedure = findProcedure(context, call.procedure)) {
    context.requireRight(Action::execute, procedure->object);
    enterProcedure(connection, call, *procedure);
    return std::nullopt;
  }

  const SystemProcedure* systemProcedure = findSystemProcedure(call.procedure.name);
  if (!systemProcedure) throw ServerError(ErrorCode::unknownProcedure, {call.procedure.name});
  return runSystemProcedure(connection, call, *systemProcedure);
}

std::optional<ServerError> messageOf(Connection& connection, const Print& statement) {
  const std::string text = evaluateText(connection, statement.text);
  if (!connection.options.runsStatements()) return std::nullopt;
  return ServerError(ErrorCode::printed, {text});
}

std::optional<ServerError> messageOf(Connection& connection, const RaiseError& statement) {
  ServerError message(ErrorCode::raisedByUser);
  message.countsForXactAbort = false;
  message.text = evaluateText(connection, statement.text);
  message.severity = std::clamp(evaluateInteger(connection, statement.severity), 0, maxUserSeverity);
  message.state = std::clamp(evaluateInteger(connection, statement.state), 1, maxUserState);
  if (!connection.options.runsStatements()) return std::nullopt;
  return message;
}

}  // namespace platform::sqlserver
