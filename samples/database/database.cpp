#include "samples/database/database.h"

#include <stdexcept>

#include "hostapi/database/dbadmin.h"
#include "include/kqmss80.h"

namespace kqdb {

void Database::connect() {
  request(DbOperation::connect);
  request(DbOperation::prepareSession);
  request(DbOperation::findUserName);

  constexpr DbArgument noTable = -1;
  select(requestText(DbOperation::catalogOwner), "kqcattbl");
  block.noCatalog = request(DbOperation::findObjectId, reinterpret_cast<const void*>(noTable)) == 0;
}

void Database::connectAsPainter() {
  const DbPainterConnect settings{.serverName = block.serverName, .logId = block.logId, .logPass = block.logPass, .caption = "kqdb"};
  request(DbOperation::interactiveConnect, &settings);
  request(DbOperation::findUserName);
}

DbArgument Database::request(DbOperation operation, const void* arg2) {
  block.operation = operation;
  block.arg2 = toDbArgument(arg2);
  KQ_DB_Rout(&block);
  if (block.returnCode == dbSuccess) return block.result;

  // Only a dialog that was cancelled fails without a message.
  throw std::runtime_error(block.messageText.empty() ? "No server and database were chosen." : block.messageText);
}

std::string Database::requestText(DbOperation operation, const void* arg2) {
  const auto* text = reinterpret_cast<const char*>(request(operation, arg2));
  return text ? text : "";
}

void Database::select(const std::string& owner, const std::string& name) {
  block.ownerText = owner;
  block.argText = name;
}

}  // namespace kqdb
