#include "platform/sqlserver/execution/statements/databases.h"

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

// Adds the database to sysdatabases unless it is there.
void listDatabase(Connection& connection, const std::string& name) {
  Sqlite& sqlite = connection.session->sqlite();
  if (sqlite.query("SELECT 1 FROM _master.sysdatabases WHERE name = ?", {name}).step()) return;

  connection.session->write(masterDatabase, [&] {
    sqlite.run("INSERT INTO _master.sysdatabases SELECT max(dbid) + 1, ?, ?, ? FROM _master.sysdatabases",
               {name, administratorLoginId, currentTicks()});
  });
}

void dropDatabase(Connection& connection, const std::string& writtenName) {
  Session& session = *connection.session;
  const std::string name = lowerCase(writtenName);
  if (!session.server().hasDatabase(name)) throw ServerError(ErrorCode::nothingToDrop, {writtenName});
  if (name == masterDatabase || name == connection.state.database) throw ServerError(ErrorCode::databaseInUse, {writtenName});

  session.detach(name);
  if (!session.server().removeDatabase(name)) throw ServerError(ErrorCode::databaseInUse, {writtenName});
  session.write(masterDatabase, [&] { session.sqlite().run("DELETE FROM _master.sysdatabases WHERE name = ?", {name}); });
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
    listDatabase(connection, name);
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

  // The file may have been copied into the server's folder.
  listDatabase(connection, name);
  connection.state.database = name;
  connection.state.impersonatedLoginId.reset();
}

}  // namespace platform::sqlserver
