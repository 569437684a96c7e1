#include "platform/sqlserver/execution/statements/databases.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// The name becomes a file name, so it must be a plain identifier even if it was written in brackets.
void checkDatabaseName(const std::string& name) {
  checkNewName(name);
  const Token first = tokenize(name).front();
  if (first.kind != Token::Kind::word || first.value != name) throw notSupported("the name '" + name + "'");
}

std::vector<std::string> listedDatabases(Session& session) {
  std::vector<std::string> names;
  for (PreparedStatement row = session.sqlite().query("SELECT name FROM _master.sysdatabases"); row.step();) names.push_back(row.text(0));
  std::ranges::sort(names);
  return names;
}

// Makes sysdatabases list the files of the folder, into which others may have copied some and from which they may have removed some. A
// folder that is write-protected or cannot be listed can be used all the same, and keeps its list.
void updateDatabaseList(Session& session) {
  std::vector<std::string> files;
  try {
    files = session.server().databases();
  } catch (const ServerError&) {
    return;
  }
  if (listedDatabases(session) == files) return;

  const auto followFiles = [&] {
    Sqlite& sqlite = session.sqlite();
    const std::vector<std::string> listed = listedDatabases(session);
    for (const std::string& name : listed) {
      const bool isGone = name != masterDatabase && !std::ranges::binary_search(files, name);
      if (isGone) sqlite.run("DELETE FROM _master.sysdatabases WHERE name = ?", {name});
    }
    for (const std::string& name : files) {
      if (std::ranges::binary_search(listed, name)) continue;
      sqlite.run("INSERT INTO _master.sysdatabases SELECT max(dbid) + 1, ?, ?, ? FROM _master.sysdatabases",
                 {name, administratorLoginId, currentTicks()});
    }
  };
  try {
    session.write(masterDatabase, followFiles);
  } catch (const SqliteFailure& failure) {
    if ((failure.code & 0xff) != SQLITE_READONLY) throw;
  }
}

void dropDatabase(Connection& connection, const std::string& writtenName) {
  Session& session = *connection.session;
  const std::string name = lowerCase(writtenName);
  if (!session.server().hasDatabase(name)) throw ServerError(ErrorCode::nothingToDrop, {writtenName});
  if (name == masterDatabase || name == connection.state.database) throw ServerError(ErrorCode::databaseInUse, {writtenName});

  session.detach(name);
  if (!session.server().removeDatabase(name)) throw ServerError(ErrorCode::databaseInUse, {writtenName});
  updateDatabaseList(session);
}

}  // namespace

void executeDefinition(Connection& connection, const CreateDatabase& statement) {
  const std::string name = lowerCase(statement.name);
  connection.statementContext().rights.requireAdministrator("Create Database");
  checkDatabaseName(name);

  connection.session->runOutsideTransaction("create database", [&] {
    const Server& server = connection.session->server();
    if (server.hasDatabase(name)) throw ServerError(ErrorCode::duplicateObjectName, {name});
    server.createDatabase(name);
    updateDatabaseList(*connection.session);
  });
}

void executeDefinition(Connection& connection, const DropDatabases& statement) {
  connection.statementContext().rights.requireAdministrator("Drop Database");
  connection.session->runOutsideTransaction("drop database", [&] {
    for (const std::string& name : statement.names) dropDatabase(connection, name);
  });
}

void useDatabase(Connection& connection, const UseDatabase& statement) {
  const std::string name = lowerCase(statement.name);
  connection.session->attach(name);

  // This throws if the login has no user there. The identity that SETUSER has given ends with the USE, so it does not count.
  Rights(connection.session->catalog(), connection.state.loginId).userIn(name);

  updateDatabaseList(*connection.session);
  connection.state.database = name;
  connection.state.impersonatedLoginId.reset();
}

}  // namespace platform::sqlserver
