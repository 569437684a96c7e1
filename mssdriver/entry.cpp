// The exported entry points of the driver, and the table that says how each operation is handled.
#include <initializer_list>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/driver.h"
#include "include/kqmss80.h"
#include "mssdriver/admin/adminobjects.h"
#include "mssdriver/admin/security.h"
#include "mssdriver/admin/signin.h"
#include "mssdriver/blob.h"
#include "mssdriver/capabilities.h"
#include "mssdriver/catalog/attributes.h"
#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/catalog/editstyles.h"
#include "mssdriver/catalog/keys.h"
#include "mssdriver/catalog/objects.h"
#include "mssdriver/catalog/tables.h"
#include "mssdriver/conditions.h"
#include "mssdriver/connection.h"
#include "mssdriver/cursor.h"
#include "mssdriver/design/keyddl.h"
#include "mssdriver/design/tableddl.h"
#include "mssdriver/execute.h"
#include "mssdriver/fetch.h"
#include "mssdriver/procedures/remotecall.h"
#include "mssdriver/procedures/sources.h"
#include "mssdriver/typebox.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using Op = DbOperation;

// ---- The three ways to respond to an operation ----

struct ConstantResult {
  int value = 0;
};

using Handler = void (*)(DbTransaction&);

// The handler is called only if the block has a connection whose session is not running a statement.
struct NeedsConnection {
  Handler handler;
};

using Response = std::variant<ConstantResult, Handler, NeedsConnection>;

// ---- The table ----

// This often precedes an asynchronous statement, whose time limit must hold here too: the server may have fallen silent since the last one.
void beginTransaction(DbTransaction& block) {
  waitForServer(block, [&] { return runCommand(block, "begin tran") ? NextResult::endOfBatch : NextResult::failed; });
}

void commitTransaction(DbTransaction& block) { runCommand(block, "commit tran"); }
void rollBackTransaction(DbTransaction& block) { runCommand(block, "rollback tran"); }
void echo(DbTransaction& block) { block.result = argumentOf(block, dbrequest::echo); }

struct Route {
  std::vector<DbOperation> operations;
  Response response;
};

// Design tools ask many questions about limits and features whose meaning only they define. The protocol fixes just the code and the
// result of each, so these codes have no names.
std::vector<DbOperation> unnamedQuestions(std::initializer_list<int> codes) {
  std::vector<DbOperation> operations;
  for (const int code : codes) operations.push_back(DbOperation(code));
  return operations;
}

std::vector<Route> allRoutes() {
  return {
      {{Op::connect}, connect},
      {{Op::interactiveConnect}, interactiveConnect},
      {{Op::disconnect}, disconnect},
      {{Op::prepareSession}, NeedsConnection{prepareSession}},
      {{Op::applyDbParm}, NeedsConnection{applyDbParm}},
      {{Op::findUserName, Op::findUserNameAlias}, NeedsConnection{findUserName}},

      {{Op::begin}, NeedsConnection{beginTransaction}},
      {{Op::commit}, NeedsConnection{commitTransaction}},
      {{Op::rollback}, NeedsConnection{rollBackTransaction}},

      {{Op::execute, Op::executeAlias}, NeedsConnection{execute}},
      {{Op::executeOrDescribe}, NeedsConnection{executeOrDescribe}},
      {{Op::executeToResultSet}, NeedsConnection{executeToResultSet}},
      {{Op::checkStatement}, NeedsConnection{checkStatement}},
      {{Op::cancel}, cancel},
      {{Op::countRows}, NeedsConnection{countRows}},
      {{Op::findObjectId}, NeedsConnection{findObjectId}},
      {{Op::readTimestamp}, NeedsConnection{readTimestamp}},
      {{Op::readIdentity}, NeedsConnection{readIdentity}},
      {{Op::dateTimeLiteral}, dateTimeLiteral},
      {{Op::parseConditions}, parseConditions},

      {{Op::callProcedure}, NeedsConnection{callProcedure}},
      {{Op::nextProcedureResult}, NeedsConnection{nextProcedureResult}},
      {{Op::describeProcedure}, NeedsConnection{describeProcedure}},
      {{Op::procedureSource}, NeedsConnection{procedureSource}},
      {{Op::viewSource}, NeedsConnection{viewSource}},
      {{Op::listPlan}, NeedsConnection{listPlan}},
      {{Op::outerJoinCondition}, outerJoinCondition},

      {{Op::describeColumns}, NeedsConnection{describeColumns}},
      {{Op::bindColumns}, NeedsConnection{bindColumns}},
      {{Op::fetch}, NeedsConnection{fetch}},
      {{Op::fetchOrAdvance}, NeedsConnection{fetchOrAdvance}},
      {{Op::selectBlob}, NeedsConnection{selectBlob}},
      {{Op::updateBlob}, NeedsConnection{updateBlob}},

      {{Op::shareConnection}, shareConnection},
      {{Op::cursorColumnCount}, NeedsConnection{cursorColumnCount}},
      {{Op::cursorDescribe}, NeedsConnection{cursorDescribe}},
      {{Op::cursorBind}, NeedsConnection{cursorBind}},
      {{Op::cursorFetchNext, Op::cursorFetchFirst, Op::cursorFetchPrevious, Op::cursorFetchAbsolute, Op::cursorFetchRelative,
        Op::cursorFetchLast},
       NeedsConnection{cursorFetch}},

      {{Op::typeDeclaration}, typeDeclaration},
      {{Op::typeOfToken}, typeOfToken},
      {{Op::maximumLength}, maximumLength},
      {{Op::defaultLength}, defaultLength},
      {{Op::valueTypeOfType}, valueTypeOfType},
      {{Op::listTypes}, listTypes},
      {{Op::listDefaultKeywords}, listDefaultKeywords},
      {{Op::checkName}, checkName},
      {{Op::typeBoxFill}, typeBoxFill},
      {{Op::typeBoxSelect}, typeBoxSelect},
      {{Op::typeBoxSelection}, typeBoxSelection},

      {{Op::listAllTables}, NeedsConnection{listAllTables}},
      {{Op::listTables}, NeedsConnection{listTables}},
      {{Op::listTablesWithAttributes}, NeedsConnection{listTablesWithAttributes}},
      {{Op::listColumns}, NeedsConnection{listColumns}},
      {{Op::lookUpColumn}, NeedsConnection{lookUpColumn}},
      {{Op::listIndexes}, NeedsConnection{listIndexes}},
      {{Op::listKeyColumns}, NeedsConnection{listKeyColumns}},
      {{Op::hasPrimaryKey}, NeedsConnection{hasPrimaryKey}},
      {{Op::primaryKey}, NeedsConnection{primaryKey}},
      {{Op::listForeignKeys}, NeedsConnection{listForeignKeys}},
      {{Op::listReferencingTables}, NeedsConnection{listReferencingTables}},
      {{Op::listDatabases}, NeedsConnection{listDatabases}},
      {{Op::listProcedures}, NeedsConnection{listProcedures}},

      {{Op::isAttributeTable}, isAttributeTable},
      {{Op::isAttributeColumn}, isAttributeColumn},
      {{Op::saveAttributes}, saveAttributes},
      {{Op::deleteOrphanedAttributes}, deleteOrphanedAttributes},
      {{Op::saveEditStyle}, saveEditStyle},
      {{Op::deleteAttributes, Op::deleteAttributesAlias}, deleteAttributes},
      {{Op::listFormats}, NeedsConnection{listFormats}},
      {{Op::listValidationRules}, NeedsConnection{listValidationRules}},
      {{Op::listEditStyles}, NeedsConnection{listEditStyles}},
      {{Op::deleteEditStyle}, NeedsConnection{deleteEditStyle}},

      {{Op::createTable}, createTable},
      {{Op::addColumns}, addColumns},
      {{Op::dropTable}, dropTable},
      {{Op::renameTable}, renameTable},
      {{Op::renameColumn}, renameColumn},
      {{Op::replaceDefaults}, replaceDefaults},
      {{Op::createIndex}, createIndex},
      {{Op::dropIndex}, dropIndex},
      {{Op::appendPrimaryKey}, appendPrimaryKey},
      {{Op::replacePrimaryKey}, replacePrimaryKey},
      {{Op::appendForeignKeys}, appendForeignKeys},
      {{Op::replaceForeignKeys}, replaceForeignKeys},

      {{Op::administrationMenu}, administrationMenu},
      {{Op::createAdminObject}, createAdminObject},
      {{Op::listUsers}, NeedsConnection{listUsers}},
      {{Op::listGroups}, NeedsConnection{listGroups}},
      {{Op::listLogins}, NeedsConnection{listLogins}},
      {{Op::dropUser}, NeedsConnection{confirmAndDropUser}},
      {{Op::dropGroup}, NeedsConnection{confirmAndDropGroup}},
      {{Op::dropLogin}, NeedsConnection{confirmAndDropLogin}},
      {{Op::tableSecurityDialog}, NeedsConnection{tableSecurityDialog}},
      {{Op::commandSecurityDialog}, NeedsConnection{commandSecurityDialog}},

      {{Op::listAggregates}, listAggregates},
      {{Op::listFunctions}, listFunctions},
      {{Op::listComputeKeywords}, listComputeKeywords},
      {{Op::listLockKeywords}, listLockKeywords},
      {{Op::catalogOwner}, catalogOwner},
      {{Op::echo}, echo},
      {{Op::textLimit}, textLimit},
      {{Op::isVersion7OrLater, Op::isVersion7OrLaterAlias}, isVersion7OrLater},
      {{Op::isBeforeVersion6}, isBeforeVersion6},
      {{Op::excludesDateTimesFromWhere}, excludesDateTimesFromWhere},
      {{Op::bindsStatically}, bindsStatically},
      {{Op::fillCapabilityRecord}, fillCapabilityRecord},
      {{Op::isIgnorableMessage}, isIgnorableMessage},
      {{Op::canManageUsers, Op::canManageGroups, Op::canManageLogins, Op::canManageSecurity}, isDatabaseOwner},
      {{Op::blobsNeedSecondConnection}, ConstantResult{1}},

      {unnamedQuestions({122, 123, 124}), ConstantResult{30}},
      {unnamedQuestions({125}), ConstantResult{38}},
      {unnamedQuestions({126}), ConstantResult{16}},
      {unnamedQuestions({225}), ConstantResult{4}},
      {unnamedQuestions({77,  79,  80,  81,  82,  83,  86,  87,  95,  100, 101, 103, 112, 115, 127, 128, 135, 136, 137, 156,
                         157, 158, 159, 163, 173, 192, 193, 195, 196, 197, 198, 203, 212, 240, 278, 279, 280, 281, 282, 311}),
       ConstantResult{1}},
  };
}

// An operation without a route succeeds with result 0. The lookup is an array access because it happens for every fetched row.
const Response& responseTo(DbOperation operation) {
  static const std::vector<Response> responseByCode = [] {
    std::vector<Response> responses;
    for (const Route& route : allRoutes()) {
      for (const DbOperation routed : route.operations) {
        const auto code = std::size_t(routed);
        if (code >= responses.size()) responses.resize(code + 1);
        responses[code] = route.response;
      }
    }
    return responses;
  }();

  const auto code = std::size_t(operation);
  return responseByCode[code < responseByCode.size() ? code : std::size_t(Op::none)];
}

// ---- The steps of a request ----

void clearOutcome(DbTransaction& block) {
  const DbOperation operation = block.operation;
  if (operation == Op::releaseBoundStatement || operation == Op::reserved241 || operation == Op::reserved247) return;

  block.returnCode = dbSuccess;
  block.result = 0;
  block.messageText.clear();
}

// Returns why the block's state does not allow its operation, or nullopt if it does.
std::optional<DriverMessage> reasonToRefuse(const DbTransaction& block) {
  if (block.operation == Op::cancel) return std::nullopt;
  if (block.state == DbTransaction::waiting) return DriverMessage::responsePending;

  const bool isFetch = block.operation == Op::fetch || block.operation == Op::cursorFetchNext;
  if (block.state == DbTransaction::rowsPending && !isFetch) return DriverMessage::rowsPending;
  return std::nullopt;
}

void dispatch(DbTransaction& block) {
  const Response& response = responseTo(block.operation);
  if (const auto* connected = std::get_if<NeedsConnection>(&response)) {
    if (requireConnection(block)) connected->handler(block);
  } else if (const auto* handler = std::get_if<Handler>(&response)) {
    (*handler)(block);
  } else {
    block.result = std::get<ConstantResult>(response).value;
  }
}

DbSqlCode sqlCodeOf(int returnCode) {
  if (returnCode == dbSuccess) return dbSqlSuccess;
  return returnCode == dbNoMoreRows || returnCode == dbNoMoreResults ? dbSqlNotFound : dbSqlError;
}

void handleRequest(DbTransaction& block) {
  clearOutcome(block);
  if (block.state == DbTransaction::cancelled) return;
  if (const auto reason = reasonToRefuse(block)) return fail(block, driverMessage(*reason));

  const bool isCancel = block.operation == Op::cancel;
  dispatch(block);

  if (isCancel) {
    const bool interruptsStatement = block.state == DbTransaction::waiting && block.returnCode == dbSuccess;
    block.state = interruptsStatement ? DbTransaction::cancelled : DbTransaction::idle;
  }
  if (block.connection) {
    block.openTransactions = block.connection->process->transactionCount();
    block.transactionOutcome = block.connection->process->transactionOutcome();
    block.hasLostChanges = block.connection->process->hasLostChanges();
  }
  block.sqlCode = sqlCodeOf(block.returnCode);
}

constexpr std::string_view driverShortName = "MSS";

}  // namespace
}  // namespace mss

int KQ_DB_Rout(DbTransaction* block) {
  if (block) mss::handleRequest(*block);
  return 0;
}

int DllRegisterServer() { return vm::dbInterfaceRegister(mss::driverShortName, "MS SQL Server 6.X", KQ_DB_Rout); }
int DllUnregisterServer() { return vm::dbInterfaceUnregister(mss::driverShortName); }
const char* MSS_FKListHashString(const char* entry) { return entry; }
void WEP(int /*reason*/) {}
