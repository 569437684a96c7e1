#pragma once
// The records with which a design environment lets the user connect to a server and manage its logins, groups and users.

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"

// The argument of DbOperation::interactiveConnect.
struct DbPainterConnect {
  // In this mode the user is asked for the server and the database even if both are known.
  static constexpr int alwaysAsk = 4;

  // The connection that the host has used before, or null.
  const DbTransaction* previous = nullptr;

  std::string serverName{};
  std::string logId{};
  std::string logPass{};

  // The title of the dialogs and message boxes.
  std::string caption{};

  int mode = 0;

  // The window that owns the dialogs and message boxes.
  std::intptr_t parent = 0;
};

// The commands of the entries that DbOperation::administrationMenu adds. The host opens the dialog of the same name for each,
// outside a transaction, because the dialog waits for the user after each change.
enum DbAdminCommand : int {
  dbMaintainLogins = 4810,
  dbTableSecurity = 4811,
  dbMaintainGroups = 4812,
  dbMaintainUsers = 4813,
  dbCommandSecurity = 4814,
};

// A user, a group or a login. Members that do not apply are empty.
struct DbAdminEntry {
  std::string name{};
  std::string database{};

  // The group and the login of a user.
  std::string group{};
  std::string login{};
};

// The values of arg2 for DbOperation::createAdminObject.
enum DbAdminKind { dbAdminUser = 13, dbAdminGroup = 14, dbAdminLogin = 15 };

// The return code of a request to drop a user, group or login that the user has not confirmed.
constexpr int dbAdminDeclined = -1;

// One property of a DbAdminObject, which the host displays and lets the user edit.
struct PropItem {
  enum Kind { textItem = 1, choiceItem = 3 };

  int kind = textItem;
  std::string key{};

  // Tab-separated settings that say how the property is displayed, such as "Style=EditText" and "Label=User:".
  std::string descriptor{};

  // The text or the selected choices. The list is empty if the property has no value.
  std::vector<std::string> values{};

  std::vector<std::string> choices{};
};

// The results of DbAdminObject::apply.
constexpr std::uint32_t dbAdminApplied = 0;
constexpr std::uint32_t dbAdminFailed = 0x80004005;

// Creates or changes one user, group or login. DbOperation::createAdminObject returns it in a std::shared_ptr; the block of that request
// must outlive the object.
class DbAdminObject {
 public:
  virtual ~DbAdminObject() = default;

  // Returns the title for the host's property sheet, such as "User (%s) - lena". The host fills in the "%s".
  virtual std::string caption() const = 0;

  // Returns the properties of `selected` if `existing` is true, or else those of a new entry in its database. The host changes their values
  // in place.
  virtual std::span<PropItem> properties(bool existing, const DbAdminEntry& selected) = 0;

  // Sends the changes to the server and stores the resulting entry in `made`. Returns dbAdminApplied, or dbAdminFailed after
  // showing the reason in a message box.
  virtual std::uint32_t apply(DbAdminEntry& made) = 0;

  // The host sets this flag when the user has edited a property.
  bool modified = false;
};
