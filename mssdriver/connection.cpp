#include "mssdriver/connection.h"

#include <algorithm>
#include <chrono>

#include "hostapi/database/driver.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "include/kqmss80.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"
#include "mssdriver/serverwait.h"

namespace mss {
namespace {

using platform::sqlserver::CursorLock;
using platform::sqlserver::CursorScroll;
using platform::sqlserver::DbProcess;
using platform::sqlserver::Login;
using vm::DbParm;

void installMessageHandlers() {
  platform::sqlserver::setMessageHandler([](DbProcess* process, int number, int state, int severity, std::string_view text) {
    _dbwinMessageHandler(process, number, state, severity, std::string(text).c_str());
  });
  platform::sqlserver::setErrorHandler([](DbProcess* process, int severity, int number, std::string_view text) {
    return _dbwinErrorHandler(process, severity, number, /*systemNumber=*/0, std::string(text).c_str(), /*systemText=*/"");
  });
}

// ---- DBParm ----

std::string parmText(const DbParm& parm, std::string_view key) {
  const DbParm::Entry* entry = parm.find(key);
  return entry ? entry->text : std::string();
}

bool parmIsTrue(const DbParm& parm, std::string_view key) {
  const DbParm::Entry* entry = parm.find(key);
  return entry && entry->isTrue();
}

struct FlagSetting {
  std::string_view key;
  bool DbConnection::*flag;
};
constexpr FlagSetting flagSettings[] = {
    {"Async", &DbConnection::async},
    {"StaticBind", &DbConnection::staticBind},
    {"DateTimeAllowed", &DbConnection::dateTimeAllowed},
    {"SystemProcs", &DbConnection::listsSystemProcedures},
    {"atatidentity", &DbConnection::atAtIdentity},
    {"optselectblob", &DbConnection::selectsBlobsItself},
};

template <typename Value>
struct NamedSetting {
  std::string_view name;
  Value value;
};
constexpr NamedSetting<CursorScroll> scrollSettings[] = {
    {"Forward", CursorScroll::forward},
    {"Keyset", CursorScroll::keyset},
    {"Dynamic", CursorScroll::dynamic},
    {"Insensitive", CursorScroll::insensitive},
};
constexpr NamedSetting<CursorLock> lockSettings[] = {
    {"ReadOnly", CursorLock::readOnly},
    {"Lock", CursorLock::lock},
    {"Opt", CursorLock::timestamps},
    {"OptVal", CursorLock::values},
};

void applyCursorSettings(platform::sqlserver::CursorOptions& options, const DbParm& parm) {
  for (const auto& [name, scroll] : scrollSettings) {
    if (vm::equalsIgnoringAsciiCase(name, parmText(parm, "CursorScroll"))) options.scroll = scroll;
  }
  for (const auto& [name, lock] : lockSettings) {
    if (vm::equalsIgnoringAsciiCase(name, parmText(parm, "CursorLock"))) options.lock = lock;
  }

  // A number is the client library's own value. One above 1 is the size of a keyset, and such a cursor works like a dynamic one.
  if (const DbParm::Entry* scroll = parm.find("CursorScroll"); scroll && scroll->number != 0) options.scroll = CursorScroll(scroll->number);
}

// Applies the settings that can change while the connection is open. Those that `parm` does not mention keep their values.
void applySettings(DbConnection& connection, const DbParm& parm) {
  for (const auto& [key, flag] : flagSettings) {
    if (const DbParm::Entry* entry = parm.find(key)) connection.*flag = entry->isTrue();
  }
  if (const DbParm::Entry* name = parm.find("Appname")) connection.appName = name->text;
  if (const DbParm::Entry* name = parm.find("Host")) connection.hostName = name->text;
  applyCursorSettings(connection.cursorOptions, parm);
  if (const DbParm::Entry* timeout = parm.find("DbGetTime")) connection.timeoutSeconds = timeout->number;

  if (const DbParm::Entry* limit = parm.find("DBTEXTLIMIT"); limit && !limit->text.empty()) {
    connection.textLimit = limit->number;
    connection.process->setOption(platform::sqlserver::textLimitOption, std::to_string(limit->number));
  }
}

Login makeLogin(const DbTransaction& block, const DbParm& parm) {
  Login login{.user = block.logId,
              .password = block.logPass,
              .application = parmText(parm, "appname"),
              .workstation = parmText(parm, "host"),
              .language = parmText(parm, "language"),
              .integrated = parmIsTrue(parm, "secure")};
  const DbParm::Entry* const timeout = parm.find("DbGetTime");
  if (timeout && timeout->number > 0) login.patience = std::chrono::seconds(timeout->number);
  return login;
}

// Returns the version that a text such as "SQL Server 6.50" names. The name of a newer server contains a year, so the first number with a
// point is the version.
std::optional<int> versionIn(std::string_view text) {
  constexpr std::string_view decimalDigits = "0123456789";
  for (std::size_t begin = text.find_first_of(decimalDigits); begin < text.size(); begin = text.find_first_of(decimalDigits, begin)) {
    const std::size_t end = std::min(text.find_first_not_of(decimalDigits, begin), text.size());
    const std::string_view minor = text.substr(std::min(end + 1, text.size()), 1);
    const bool hasPoint = text.substr(end).starts_with('.') && !minor.empty() && vm::isDigit(minor[0]);
    if (hasPoint) return int(vm::parseLeadingInteger(std::string(text.substr(begin, end - begin)) + minor[0]));
    begin = end;
  }
  return std::nullopt;
}

void readServerVersion(DbTransaction& block) {
  const QuestionLimit limit(*block.connection, Login().patience);
  const auto text = queryValue(block, "select @@version ", OnFailure::ignore);
  if (text) block.connection->serverVersion = versionIn(*text).value_or(serverVersion6);
}

struct IsolationLevel {
  // The value of DbTransaction::lock that selects this level.
  std::string_view code;

  std::string_view sql;
};
constexpr IsolationLevel isolationLevels[] = {
    {"RU", "READ UNCOMMITTED"},
    {"RC", "READ COMMITTED"},
    {"RR", "REPEATABLE READ"},
    {"TS", "SERIALIZABLE"},
};

}  // namespace

bool requireConnection(DbTransaction& block) {
  if (block.connection && !*block.connection->sessionBusy) return true;

  fail(block, block.connection ? driverMessage(DriverMessage::responsePending) : "There is no connection to a database.");
  return false;
}

void connect(DbTransaction& block) {
  disconnect(block);

  const DbParm parm = DbParm::parse(block.dbParm);
  const Login login = makeLogin(block, parm);
  const std::shared_ptr<DbConnection> joined = block.joinWith ? block.joinWith->connection : nullptr;
  if (joined && *joined->sessionBusy) return fail(block, driverMessage(DriverMessage::responsePending));
  if (!joined && !login.integrated && login.user.empty())
    return fail(block, driverMessage(DriverMessage::invalidLogin), dbLoginNameMissing);

  installMessageHandlers();
  const auto connection = std::make_shared<DbConnection>();
  connection->process = DbProcess::open(login, block.serverName, joined ? joined->process.get() : nullptr);
  const auto message = connection->inbox.take();
  if (!connection->process || message) return reportServerMessage(block, message);

  connection->inbox.listenTo(connection->process.get());
  if (joined) connection->sessionBusy = joined->sessionBusy;
  if (const std::string owner = parmText(parm, "KQCatalogOwner"); !owner.empty()) connection->catalogOwner = owner;
  applySettings(*connection, parm);

  block.connection = connection;
  block.connected = true;
  block.async = connection->async;
  if (joined) {
    connection->serverVersion = joined->serverVersion;
  } else {
    readServerVersion(block);
  }
}

void shareConnection(DbTransaction& block) {
  const DbTransaction* const other = argumentOf(block, dbrequest::shareConnection);
  const std::shared_ptr<DbConnection> shared = other ? other->connection : nullptr;
  if (!shared) return fail(block, "There is no connection to share.");
  if (*shared->sessionBusy) return fail(block, driverMessage(DriverMessage::responsePending));

  const auto connection = std::make_shared<DbConnection>();
  connection->process = DbProcess::open({}, {}, shared->process.get());
  connection->inbox.listenTo(connection->process.get());
  connection->isInCursorMode = true;

  connection->sessionBusy = shared->sessionBusy;
  connection->serverVersion = shared->serverVersion;
  connection->cursorOptions = shared->cursorOptions;
  connection->staticBind = shared->staticBind;
  connection->dateTimeAllowed = shared->dateTimeAllowed;
  connection->atAtIdentity = shared->atAtIdentity;
  connection->textLimit = shared->textLimit;
  if (shared->textLimit) connection->process->setOption(platform::sqlserver::textLimitOption, std::to_string(*shared->textLimit));

  disconnect(block);
  block.connection = connection;
  block.connected = true;
}

void prepareSession(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  if (connection.isInCursorMode) return;

  const QuestionLimit limit(connection, Login().patience);
  if (!block.database.empty() && !connection.process->use(block.database)) {
    const auto message = connection.inbox.take();
    return message ? reportServerMessage(block, message) : fail(block, "Invalid Database Name");
  }

  for (const auto& [code, sql] : isolationLevels) {
    if (vm::equalsIgnoringAsciiCase(code, block.lock)) runCommand(block, "SET TRANSACTION ISOLATION LEVEL " + std::string(sql));
  }
  if (connection.textLimit) runCommand(block, "SET TEXTSIZE " + std::to_string(*connection.textLimit));
}

void disconnect(DbTransaction& block) {
  block.connection.reset();
  block.connected = false;
  block.description = nullptr;
}

void applyDbParm(DbTransaction& block) {
  const DbParm* const parm = argumentOf(block, dbrequest::applyDbParm);
  if (!parm) return;
  applySettings(*block.connection, *parm);
  block.async = block.connection->async;
}

void findUserName(DbTransaction& block) {
  if (block.connection->isInCursorMode) return;

  const QuestionLimit limit(*block.connection, Login().patience);

  // The system administrator is the owner of every database.
  if (vm::equalsIgnoringAsciiCase(block.logId, "sa")) {
    block.userName = databaseOwner;
  } else {
    block.userName = queryValue(block, "select USER_NAME()", OnFailure::report).value_or(block.logId);
  }
}

}  // namespace mss
