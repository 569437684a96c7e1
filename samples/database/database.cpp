#include "samples/database/database.h"

#include <stdexcept>

#include "include/kqmss80.h"

namespace kqdb {

void Database::connect() {
  request(DbOperation::connect);
  request(DbOperation::prepareSession);
  request(DbOperation::findUserName);
  block.noCatalog = !hasAttributeTable("kqcattbl");
}

void Database::connectAsPainter() {
  const DbPainterConnect settings{.serverName = block.serverName, .logId = block.logId, .logPass = block.logPass, .caption = "kqdb"};
  request(dbrequest::interactiveConnect, &settings);
  request(DbOperation::findUserName);
}

DbArgument Database::request(DbOperation operation) {
  block.operation = operation;
  KQ_DB_Rout(&block);
  if (block.returnCode == dbSuccess) return block.result;

  // Only a dialog that was cancelled fails without a message.
  throw std::runtime_error(block.messageText.empty() ? "No server and database were chosen." : block.messageText);
}

bool Database::hasAttributeTable(const std::string& name) {
  constexpr DbArgument noTable = -1;
  select(requestText(DbOperation::catalogOwner), name);
  return request(dbrequest::findObjectId, noTable) != 0;
}

void Database::select(const std::string& owner, const std::string& name) {
  block.ownerText = owner;
  block.argText = name;
}

}  // namespace kqdb
