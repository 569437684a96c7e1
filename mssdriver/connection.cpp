#include "mssdriver/connection.h"

#include "hostapi/database/driver.h"
#include "hostapi/text.h"
#include "include/kqmss80.h"
#include "mbcs/mbcs.h"
#include "mssdriver/execute.h"

namespace mss {
namespace {

using platform::sqlserver::DbProcess;
using vm::DbParm;

void installHandlers() {
  platform::sqlserver::setMessageHandler([](DbProcess* process, int number, int state, int severity, std::string_view text) {
    _dbwinMessageHandler(process, number, state, severity, std::string(text).c_str());
  });
  platform::sqlserver::setErrorHandler([](DbProcess* process, int severity, int number, std::string_view text) {
    return _dbwinErrorHandler(process, severity, number, 0, std::string(text).c_str(), "");
  });
}

struct Setting {
  std::string_view key;
  void (*apply)(DbConnection&, const DbParm::Entry&);
};
constexpr Setting settings[] = {
    {"Async", [](DbConnection& connection, const DbParm::Entry& entry) { connection.async = entry.isTrue(); }},
    {"DbGetTime", [](DbConnection& connection, const DbParm::Entry& entry) { connection.timeoutSeconds = entry.number; }},
    {"DBTEXTLIMIT",
     [](DbConnection& connection, const DbParm::Entry& entry) {
       if (entry.text.empty()) return;
       connection.textLimit = std::to_string(entry.number);
       connection.process->setOption(4, connection.textLimit);
     }},
    {"StaticBind", [](DbConnection& connection, const DbParm::Entry& entry) { connection.staticBind = entry.isTrue(); }},
    {"DateTimeAllowed", [](DbConnection& connection, const DbParm::Entry& entry) { connection.dateTimeAllowed = entry.isTrue(); }},
    {"atatidentity", [](DbConnection& connection, const DbParm::Entry& entry) { connection.atAtIdentity = entry.isTrue(); }},
};

void apply(DbConnection& connection, const DbParm& parm) {
  for (const DbParm::Entry& entry : parm.entries()) {
    for (const Setting& setting : settings) {
      if (vm::equalsIgnoringAsciiCase(setting.key, entry.key)) setting.apply(connection, entry);
    }
  }
}

std::string textOf(const DbParm& parm, std::string_view key) {
  const DbParm::Entry* entry = parm.find(key);
  return entry ? entry->text : std::string();
}

void readDateOrder(DbTransaction& block) {
  const auto language = queryValue(block, "select @@langid ");
  if (!language) return;
  const auto order = queryValue(block, "select dateformat from master.dbo.syslanguages where langid = " + *language);
  if (order && order->size() == 3) block.connection->dateOrder = mbcs::upper(*order);
}

// "SQL Server 6.50" is 65.
void readServerVersion(DbTransaction& block) {
  const std::string text = queryValue(block, "select @@version ").value_or("");
  const std::size_t first = text.find_first_of("0123456789");
  if (first == std::string::npos) return;
  const std::size_t point = std::min(text.find_first_not_of("0123456789", first), first + 3);
  std::string digits = text.substr(first, point - first);
  if (text.substr(point, 1) == ".") digits += text.substr(point + 1, 1);
  block.connection->serverVersion = std::atoi(digits.c_str());
}

}  // namespace

void connect(DbTransaction& block) {
  disconnect(block);
  const DbParm parm = DbParm::parse(block.dbParm);
  const DbParm::Entry* const secure = parm.find("secure");
  const DbParm::Entry* const async = parm.find("Async");
  platform::sqlserver::Login login{block.logId, block.logPass, textOf(parm, "appname"), textOf(parm, "host"), textOf(parm, "language")};
  login.integrated = secure && secure->isTrue();
  const auto joined = block.joinWith ? block.joinWith->connection : nullptr;
  if (joined && *joined->sessionBusy) return fail(block, driverMessage(110));
  constexpr int loginNameMissing = 10002;
  if (!joined && !login.integrated && login.user.empty()) return fail(block, driverMessage(100), loginNameMissing);

  installHandlers();
  const auto connection = std::make_shared<DbConnection>();
  connection->process = DbProcess::open(login, block.serverName, joined ? joined->process.get() : nullptr);
  const auto said = connection->inbox.take();
  if (!connection->process || said) return reportServerMessage(block, said);

  connection->inbox.listenTo(connection->process.get());
  if (joined) connection->sessionBusy = joined->sessionBusy;
  if (const std::string owner = textOf(parm, "KQCatalogOwner"); !owner.empty()) connection->catalogOwner = owner;
  apply(*connection, parm);
  block.connection = connection;
  block.connected = true;
  block.async = async && async->isTrue();
  readDateOrder(block);
  readServerVersion(block);
}

void prepareSession(DbTransaction& block) {
  DbConnection& connection = *block.connection;
  if (!block.database.empty() && !connection.process->use(block.database)) {
    const auto said = connection.inbox.take();
    return said ? reportServerMessage(block, said) : fail(block, "Invalid Database Name");
  }
  constexpr std::pair<std::string_view, const char*> levels[] = {
      {"RU", "READ UNCOMMITTED"}, {"RC", "READ COMMITTED"}, {"RR", "REPEATABLE READ"}, {"TS", "SERIALIZABLE"}};
  for (const auto& [code, level] : levels) {
    if (vm::equalsIgnoringAsciiCase(code, block.lock)) runCommand(block, std::string("SET TRANSACTION ISOLATION LEVEL ") + level);
  }
  if (!connection.textLimit.empty()) runCommand(block, "SET TEXTSIZE " + connection.textLimit);
}

void disconnect(DbTransaction& block) {
  block.connection.reset();
  block.connected = false;
  block.description = nullptr;
}

void applyDbParm(DbTransaction& block) {
  if (const auto* parm = reinterpret_cast<const DbParm*>(block.arg2)) apply(*block.connection, *parm);
}

void findUserName(DbTransaction& block) {
  if (vm::equalsIgnoringAsciiCase(block.logId, "sa")) {
    block.userName = "dbo";
  } else {
    block.userName = queryValue(block, "select USER_NAME()", Failure::reported).value_or(block.logId);
  }
}

}  // namespace mss
