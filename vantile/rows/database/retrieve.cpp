#include "vantile/rows/database/retrieve.h"

#include <climits>

#include "hostapi/database/kqselect.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/window/cursor.h"
#include "platform/window/queue.h"
#include "vantile/expr/aggregateslots.h"
#include "vantile/rows/database/sqlliteral.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/argumentreferences.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

constexpr long allRows = LONG_MAX;

// Arguments

bool fits(const DbValue& value, VnValueType type) {
  if (std::holds_alternative<std::monostate>(value)) return true;
  if (type == VnValueType::character) return std::holds_alternative<std::string>(value);
  const auto* moment = std::get_if<VnDateTime>(&value);
  if (type == VnValueType::number) return !moment && !std::holds_alternative<std::string>(value);
  return moment && (type == VnValueType::time ? hasTime(*moment) : hasDate(*moment));
}

bool fits(const RetrieveArgument& argument, const VnRetrieveArgument& declared) {
  return argument.isList == declared.isList &&
         std::ranges::all_of(argument.values, [&](const DbValue& value) { return fits(value, VnValueType(declared.type)); });
}

// What is wrong with the arguments; nothing: they can be used.
std::optional<std::string> refusal(const RetrieveArguments& given, const std::vector<VnRetrieveArgument>& declared) {
  if (given.empty() && !declared.empty()) return message(Message::argumentNeedsValue, {declared[0].name});
  if (given.size() < declared.size()) return message(Message::wrongArgumentCount, {long(declared.size()), long(given.size())});
  for (std::size_t i = 0; i < declared.size(); i++)
    if (!fits(given[i], declared[i])) return message(Message::wrongArgumentType, {long(i) + 1});
  return {};
}

std::vector<DbValue> singleValues(const RetrieveArguments& arguments) {
  std::vector<DbValue> values;
  for (const RetrieveArgument& argument : arguments) values.push_back(argument.isList ? DbValue() : argument.values[0]);
  return values;
}

// The statement

const std::string& definedStatement(const VnTable& table) { return table.procedure.empty() ? table.retrieve : table.procedure; }

struct ProcedureCall {
  int resultSet;
  std::string text;
};
ProcedureCall procedureCall(std::string_view text) {  // "2 execute totals": its second result
  std::size_t digits = 0;
  int resultSet = 0;
  for (; digits < std::min<std::size_t>(text.size(), 5) && mbcs::isDigit(text[digits]); digits++)
    resultSet = resultSet * 10 + text[digits] - '0';
  if (digits) text.remove_prefix(std::min(text.find_first_not_of(' ', digits), text.size()));
  return {digits ? resultSet : 1, std::string(text)};
}

bool callsProcedure(std::string_view sql) {
  const std::string text = mbcs::lower(procedureCall(sql).text);
  return text.starts_with("exec ") || text.starts_with("execute ") || text.starts_with("use proc ");
}

// Not where a comment ends with its line: all behind it would be lost.
std::string onOneLine(std::string sql) {
  if (sql.find("--") == sql.npos)
    for (std::size_t i = 1; i < sql.size(); i++)
      if (sql[i] == '\r' || sql[i] == '\n') sql[i] = ' ';
  return sql;
}

std::string literals(const RetrieveArgument& argument, VnColumnType type, const Transaction& database) {
  std::string text;
  for (const DbValue& value : argument.values) {
    if (&value != argument.values.data()) text += ',';
    text += sqlLiteral(cellOf(value), type, database);
  }
  return text;
}

// What a table needs to be fetched as a whole for.
bool needsEveryRow(const VnInstance& vantile) {
  const VnTable& table = *vantile.table;
  return !table.sort.keys.empty() || table.filter || !vantile.groups.empty() || vantile.objectCount(VnObjectType::graph) ||
         vantile.objectCount(VnObjectType::crosstab) || vantile.detail.height == 0 || !assignAggregateSlots(vantile).empty();
}

long rowsThatFit(Rows& rows) {  // 0: nobody shows them
  long most = 0;
  rows.notifyListeners([&](RowsListener& watcher) { most = std::max(most, watcher.rowsThatFit()); });
  return most;
}

long rowsWanted(VnInstance& vantile) {
  if (!vantile.table->retrieveAsNeeded || needsEveryRow(vantile)) return allRows;
  const long most = rowsThatFit(*viewOf(vantile).rows);
  return most ? most : allRows;
}

bool hasStatement(const VnTable& table) { return !table.retrieve.empty() || !table.procedure.empty(); }
bool hasSource(const VnInstance& vantile) {
  return vantile.table && (hasStatement(*vantile.table) || !vantile.table->unbound.empty() || vantile.processing == compositeStyle);
}

}  // namespace

std::optional<std::string> buildRetrieveSql(const VnInstance& vantile, const RetrieveArguments& arguments, const Transaction& database) {
  const VnTable& table = *vantile.table;
  const auto statement = selectToSql(definedStatement(table), database);
  if (!statement) return {};
  std::string sql = onOneLine(*statement);
  const auto references = argumentReferences(sql, table.arguments);
  if (!references) return {};
  const bool isCall = callsProcedure(sql);
  for (auto reference = references->rbegin(); reference != references->rend(); ++reference) {  // those before stay where they are
    const RetrieveArgument& argument = arguments[std::size_t(reference->argument)];
    const VnColumnType type{VnValueType(table.arguments[std::size_t(reference->argument)].type)};
    std::string text = literals(argument, type, database);
    if (text == "NULL" && !isCall && std::string_view(sql).substr(0, reference->begin).ends_with(" = ")) {
      sql[reference->begin - 2] = ' ';
      text = "IS NULL";
    }
    sql.replace(reference->begin, reference->end - reference->begin, text);
  }
  return sql;
}

namespace {

DbValue valueOf(const VnArgument& argument, int index) {
  const void* const value = argument.values ? argument.values[index] : nullptr;
  if (!value) return {};
  switch (VnValueType(argument.type)) {
    case VnValueType::character:
      return std::string(static_cast<const char*>(value));
    case VnValueType::number:
      return *static_cast<const double*>(value);
    case VnValueType::dateTime:
    case VnValueType::date:
    case VnValueType::time:
      return *static_cast<const VnDateTime*>(value);
    default:
      return {};
  }
}

}  // namespace

RetrieveArguments toRetrieveArguments(const VnRetrieveArgs& given) {
  RetrieveArguments arguments;
  for (int i = 0; i < given.count; i++) {
    const VnArgument& argument = given.arguments[i];
    std::vector<DbValue> values;
    for (int each = 0; each < std::max(argument.count, argument.count < 0 ? 1 : 0); each++) values.push_back(valueOf(argument, each));
    arguments.push_back(argument.count < 0 ? RetrieveArgument(std::move(values[0])) : RetrieveArgument(std::move(values)));
  }
  return arguments;
}

Retrieval& retrievalOf(VnInstance& vantile) {
  if (!vantile.state.find<Retrieval>()) vantile.state.set(std::make_shared<Retrieval>(vantile));
  return *vantile.state.find<Retrieval>();
}

long Retrieval::start(const RetrieveArguments& given, bool yields) {
  if (state_ == fetching || connectionOf(vantile_).isUpdating || !hasSource(vantile_)) return -1;
  if (const auto text = refusal(given, vantile_.table->arguments)) {
    showMessageBox(vantile_, *text);
    return -1;
  }
  RetrieveArguments arguments = given;
  arguments.resize(vantile_.table->arguments.size());  // what is too many counts for nothing

  constexpr int cancels = 1;
  const State former = std::exchange(state_, fetching);
  const int answer = notify(vantile_, retrieveStart);
  if (answer == cancels) {
    state_ = former;
    return -1;
  }
  if (former == pending) {
    end();
    state_ = fetching;
  }
  if (!hasSource(vantile_) || refusal(arguments, vantile_.table->arguments)) {  // the owner has changed the definition
    end();
    return -1;
  }
  const WaitCursor wait;
  View& view = viewOf(vantile_);
  view.arguments = singleValues(arguments);
  yields_ = yields;
  isCancelled_ = false;
  if (answer == 0) discardRows(vantile_);
  const bool isWell = open(arguments) && fetch(rowsWanted(vantile_));
  arrangeRows(vantile_);
  give(isWell);
  return isWell ? viewOf(vantile_).rows->count() : -1;
}

bool Retrieval::fetchMore(bool all) {
  if (state_ != pending) return false;
  state_ = fetching;
  yields_ = false;
  const WaitCursor wait;
  const bool fetched = fetch(all ? allRows : rowsWanted(vantile_));
  arrangeAppendedRows(vantile_);
  return give(fetched);
}

void Retrieval::cancel() {
  isCancelled_ = true;
  finish();
}

void Retrieval::finish() {
  if (state_ == pending) end();
}

// Everybody sees the new rows; then the owner hears of the end, unless there are more to come.
bool Retrieval::give(bool fetched) {
  if (database_ && fetched)
    state_ = pending;
  else
    end();
  return fetched;
}

void Retrieval::end() {
  if (const DatabaseHandle database = std::exchange(database_, nullptr)) database->cancel();  // an own one ends here
  state_ = idle;
  const Rows& rows = *viewOf(vantile_).rows;
  notify(vantile_, retrieveEnd, rows.count() + rows.count(Rows::filtered));
}

bool Retrieval::fail(Message text) {
  const DatabaseHandle database = database_;
  reportSelectError(vantile_, *database, text, sql_);
  return false;
}

bool Retrieval::open(const RetrieveArguments& arguments) {
  VnTable& table = *vantile_.table;
  if (!hasStatement(table)) {
    if (vantile_.processing == compositeStyle)  // its nested reports need a row to stand on
      viewOf(vantile_).rows->append(std::vector<Cell>(table.columns.size()));
    return true;
  }
  const DatabaseHandle database = connectDatabase(vantile_);
  if (!database) return false;
  database_ = database;
  auto sql = buildRetrieveSql(vantile_, arguments, *database);
  if (!sql) {
    sql_ = definedStatement(table);
    return fail(Message::invalidSelectArguments);
  }
  if (previewSql(vantile_, retrieving, selects, *sql) != 0 || isCancelled_) return false;
  return execute(*sql);
}

bool Retrieval::execute(const std::string& sql) {
  sql_ = sql;
  // Others use the connection that the application has lent, between two rows and while there are more to come.
  if (!isOwn(database_) && (yields_ || rowsWanted(vantile_) != allRows)) {
    DatabaseHandle cursor = database_->sibling();
    if (!cursor) return fail(Message::selectError);
    database_ = std::move(cursor);
  }
  const DatabaseHandle database = database_;
  const bool isCall = !vantile_.table->procedure.empty();
  const bool isWell = callForeign(vantile_, [&] {
    const ProcedureCall call = procedureCall(sql);
    return (isCall ? database->prepareProc(call.text, call.resultSet) : database->prepare(sql)) && database->describe() &&
           database->execute();
  });
  if (!isWell) return fail(Message::selectError);
  auto bindings = bindResult(database->columns(), *vantile_.table, databaseColumns(*vantile_.table));
  if (!bindings) return fail(Message::columnListsDiffer);
  bindings_ = std::move(*bindings);
  return true;
}

// Between two rows: false when somebody wants no more.
bool Retrieval::letOthersWork(Rows& rows) {
  const long count = rows.count();
  if (count >= nextNews_) {
    nextNews_ = count * 2;
    callForeign(vantile_, [&] { rows.notifyListeners([](RowsListener& watcher) { watcher.rowsAppended(); }); });
  }
  return callForeign(vantile_, pumpMessages) && !isCancelled_ && notify(vantile_, retrieveRow, count) == 0 && !isCancelled_;
}

bool Retrieval::fetch(long most) {
  const DatabaseHandle database = database_;
  if (!database) return true;
  const LifetimeToken life = lifetimeOf(vantile_);
  const std::shared_ptr<Rows> rows = viewOf(vantile_).rows;
  nextNews_ = rows->count() + std::max(1L, rowsThatFit(*rows));
  std::vector<Cell> cells(std::size_t(rows->columnCount()));
  const auto isStillWanted = [&] { return viewOf(vantile_).rows == rows && rows->columnCount() == int(cells.size()); };
  for (; most > 0; most--) {
    const bool isRow = database->fetch();
    if (life.expired()) throw VantileGone{};
    if (!isRow && database->returnCode() != dbNoMoreRows) return fail(Message::selectError);
    if (isRow) {
      readResultRow(database->columns(), bindings_, cells);
      rows->append(cells);
      if (!isCancelled_ && (!yields_ || (letOthersWork(*rows) && isStillWanted()))) continue;
      database->cancel();
    }
    database_ = nullptr;
    return true;
  }
  return true;
}

}  // namespace vn
