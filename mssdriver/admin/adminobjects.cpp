#include "mssdriver/admin/adminobjects.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/database/dbadmin.h"
#include "mssdriver/admin/accounts.h"
#include "mssdriver/connection.h"
#include "mssdriver/messages.h"
#include "mssdriver/query.h"
#include "platform/controls/messagebox.h"
#include "platform/support/cstring.h"

namespace mss {
namespace {

// ---- Property items ----

struct ItemStyle {
  PropItem::Kind kind;
  std::string_view settings;
};

constexpr ItemStyle editableStyle{PropItem::textItem, "Style=EditText"};
constexpr ItemStyle readOnlyStyle{PropItem::textItem, "Style=EditText\tReadOnly=true"};
constexpr ItemStyle passwordStyle{PropItem::textItem, "Style=EditText\tPassword=true"};
constexpr ItemStyle singleChoiceStyle{PropItem::choiceItem, "Style=SingleChoice\tSort=true"};
constexpr ItemStyle multipleChoiceStyle{PropItem::choiceItem, "Style=MultiChoice"};

struct AccountProperty {
  std::string_view key;
  DriverMessage label;

  // The error message for a required property that has no value.
  DriverMessage whenMissing{};
};

constexpr AccountProperty userProperty{"User", DriverMessage::userLabel, DriverMessage::userNameRequired};
constexpr AccountProperty groupProperty{"Group", DriverMessage::groupLabel, DriverMessage::groupNameRequired};
constexpr AccountProperty loginProperty{"Login", DriverMessage::loginLabel, DriverMessage::loginNameRequired};
constexpr AccountProperty databaseProperty{"Database", DriverMessage::databaseLabel, DriverMessage::databaseRequired};
constexpr AccountProperty usersLoginProperty{"Logins", DriverMessage::aliasedLoginLabel, DriverMessage::loginNameRequired};
constexpr AccountProperty membersProperty{"Members", DriverMessage::membersLabel};
constexpr AccountProperty oldPasswordProperty{"OldPassword", DriverMessage::officerPasswordLabel, DriverMessage::invalidPassword};
constexpr AccountProperty passwordProperty{"Password", DriverMessage::newPasswordLabel, DriverMessage::invalidPassword};
constexpr AccountProperty confirmProperty{"Confirm", DriverMessage::confirmPasswordLabel, DriverMessage::invalidPassword};

// ---- The objects ----

class AccountObject : public DbAdminObject {
 public:
  AccountObject(DbTransaction& block, DriverMessage caption, const AccountProperty& nameProperty)
      : block(block), caption_(caption), nameProperty_(nameProperty) {}

  std::string caption() const override { return driverMessage(caption_) + textOf(nameProperty_); }

  std::span<PropItem> properties(bool isExisting, const DbAdminEntry& selected) override {
    modified = false;
    exists = isExisting;
    items_.clear();

    DbAdminEntry entry = exists ? selected : DbAdminEntry{.database = selected.database};
    if (entry.database.empty()) entry.database = "master";

    PropItem& name = addItem(nameProperty_, exists ? readOnlyStyle : editableStyle);
    if (exists) name.values = {entry.name};
    addOtherItems(entry);
    return items_;
  }

  std::uint32_t apply(DbAdminEntry& made) override {
    DbAdminEntry entry{textOf(nameProperty_)};
    if (entry.name.empty()) warn(nameProperty_.whenMissing);
    if (entry.name.empty() || !requireConnection(block) || !save(entry)) return dbAdminFailed;

    modified = false;
    made = std::move(entry);
    return dbAdminApplied;
  }

 protected:
  // Adds the items that follow the name.
  virtual void addOtherItems(const DbAdminEntry& entry) = 0;

  // Completes `entry`, which has its name, from the items and sends it to the server. Returns false if that has failed.
  virtual bool save(DbAdminEntry& entry) = 0;

  // The reference is valid until the next item is added.
  PropItem& addItem(const AccountProperty& property, const ItemStyle& style) {
    const std::string descriptor = "DataType=String\tGroup=" + driverMessage(DriverMessage::propertiesLabel) + "\tOrder=0\t" +
                                   std::string(style.settings) + "\tLabel=" + driverMessage(property.label) + ":";
    return items_.emplace_back(PropItem{style.kind, std::string(property.key), descriptor});
  }

  std::vector<std::string> valuesOf(const AccountProperty& property) const {
    const auto item = std::ranges::find(items_, property.key, &PropItem::key);
    return item == items_.end() ? std::vector<std::string>() : item->values;
  }

  std::string textOf(const AccountProperty& property) const {
    const std::vector<std::string> values = valuesOf(property);
    return values.empty() ? "" : values[0];
  }

  // Stores the property's value in `text`. Returns false after warning the user if it has none.
  bool require(const AccountProperty& property, std::string& text) const {
    text = textOf(property);
    const bool hasValue = !valuesOf(property).empty();
    if (!hasValue) warn(property.whenMissing);
    return hasValue;
  }

  void warn(DriverMessage message) const { show(driverMessage(message), platform::MB_ICONEXCLAMATION); }

  // Returns `succeeded`. If that is false, it shows the block's message and clears the failure, so that the host can go on.
  bool check(bool succeeded) const {
    if (succeeded) return true;

    block.returnCode = dbSuccess;
    show(std::exchange(block.messageText, {}), platform::MB_ICONSTOP);
    return false;
  }

  DbTransaction& block;
  bool exists = false;

 private:
  void show(const std::string& text, unsigned icon) const { platform::messageBox({}, text, driverMessage(nameProperty_.label), icon); }

  DriverMessage caption_;
  AccountProperty nameProperty_;
  std::vector<PropItem> items_;
};

class UserObject : public AccountObject {
 public:
  explicit UserObject(DbTransaction& block) : AccountObject(block, DriverMessage::userCaption, userProperty) {}

 private:
  void addOtherItems(const DbAdminEntry& user) override {
    addItem(databaseProperty, readOnlyStyle).values = {user.database};

    PropItem& group = addItem(groupProperty, singleChoiceStyle);
    group.choices = namesOf(readGroups(block, user.database).value_or(AdminEntries()));
    savedGroup_ = user.group.empty() ? publicGroup : user.group;
    group.values = {savedGroup_};

    if (exists) {
      addItem(usersLoginProperty, readOnlyStyle).values = {user.login};
    } else {
      addItem(usersLoginProperty, singleChoiceStyle).choices = namesOf(readLogins(block).value_or(AdminEntries()));
    }
  }

  bool save(DbAdminEntry& user) override {
    if (!require(groupProperty, user.group) || !require(databaseProperty, user.database) || !require(usersLoginProperty, user.login))
      return false;
    if (!check(exists ? move(user) : addUser(block, user))) return false;

    savedGroup_ = user.group;
    exists = true;
    return true;
  }

  bool move(const DbAdminEntry& user) {
    DbAdminEntry savedUser = user;
    savedUser.group = savedGroup_;
    return moveToGroup(block, savedUser, user.group);
  }

  // The group that the user has on the server.
  std::string savedGroup_;
};

class GroupObject : public AccountObject {
 public:
  explicit GroupObject(DbTransaction& block) : AccountObject(block, DriverMessage::groupCaption, groupProperty) {}

 private:
  void addOtherItems(const DbAdminEntry& group) override {
    addItem(databaseProperty, readOnlyStyle).values = {group.database};

    const AdminEntries users = readUsers(block, group.database).value_or(AdminEntries());
    savedMembers_ = namesOf(membersOf(users, group.name));
    PropItem& members = addItem(membersProperty, multipleChoiceStyle);
    members.choices = namesOf(users);
    members.values = savedMembers_;
  }

  // Each step that succeeds is remembered, so that applying again after a failure sends only the rest.
  bool save(DbAdminEntry& group) override {
    if (!require(databaseProperty, group.database)) return false;
    if (!exists && !check(addGroup(block, group))) return false;
    exists = true;

    const std::vector<std::string> wanted = valuesOf(membersProperty);
    for (const std::string& user : wanted) {
      if (std::ranges::count(savedMembers_, user) > 0) continue;
      if (!check(moveToGroup(block, {.name = user, .database = group.database}, group.name))) return false;
      savedMembers_.push_back(user);
    }

    for (const std::string& user : std::vector(savedMembers_)) {
      if (std::ranges::count(wanted, user) > 0) continue;
      if (!check(moveToGroup(block, {.name = user, .database = group.database, .group = group.name}, publicGroup))) return false;
      std::erase(savedMembers_, user);
    }
    return true;
  }

  // The members that the group has on the server.
  std::vector<std::string> savedMembers_;
};

class LoginObject : public AccountObject {
 public:
  explicit LoginObject(DbTransaction& block) : AccountObject(block, DriverMessage::loginCaption, loginProperty) {}

 private:
  void addOtherItems(const DbAdminEntry& /*login*/) override {
    if (exists) addItem(oldPasswordProperty, passwordStyle);
    addItem(passwordProperty, passwordStyle);
    addItem(confirmProperty, passwordStyle);
  }

  bool save(DbAdminEntry& login) override {
    PasswordChange change{login.name};
    std::string confirmation;
    if (exists && !require(oldPasswordProperty, change.callersPassword)) return false;
    if (!require(passwordProperty, change.newPassword) || !require(confirmProperty, confirmation)) return false;

    if (confirmation != change.newPassword) {
      warn(DriverMessage::passwordsDiffer);
      return false;
    }
    return check(exists ? changePassword(block, change) : addLogin(block, login.name, change.newPassword));
  }
};

// ---- Lists and drops ----

void returnAdminEntries(DbTransaction& block, std::optional<AdminEntries> entries) {
  if (entries) returnList(block, std::move(*entries));
}

// The user or group that the request is about, or nullopt if the host has passed none.
template <typename Request>
std::optional<DbAdminEntry> entryToDrop(const DbTransaction& block, Request request) {
  const auto [name, entry] = argumentsOf(block, request);
  if (!name || !entry) return std::nullopt;
  return DbAdminEntry{.name = name, .database = entry->database};
}

bool userConfirmsDrop(DriverMessage question, const std::string& name) {
  constexpr std::string_view placeholder = "%s";
  std::string text = driverMessage(question);
  text.replace(text.find(placeholder), placeholder.size(), name);
  return platform::messageBox({}, text, name, platform::MB_YESNO | platform::MB_ICONQUESTION | platform::MB_DEFBUTTON2) == platform::IDYES;
}

void confirmAndDrop(DbTransaction& block, const std::optional<DbAdminEntry>& entry, DriverMessage question,
                    bool (*drop)(DbTransaction&, const DbAdminEntry&)) {
  if (!entry || !userConfirmsDrop(question, entry->name)) {
    block.returnCode = dbAdminDeclined;
  } else if (!drop(block, *entry)) {
    platform::messageBox({}, block.messageText, entry->name, platform::MB_ICONSTOP);
  }
}

bool emptyAndDropGroup(DbTransaction& block, const DbAdminEntry& group) {
  const std::optional<AdminEntries> users = readUsers(block, group.database);
  if (!users) return false;

  for (const DbAdminEntry& member : membersOf(*users, group.name)) {
    if (!moveToGroup(block, member, publicGroup)) return false;
  }
  return dropGroup(block, group);
}

}  // namespace

void createAdminObject(DbTransaction& block) {
  const int kind = argumentOf(block, dbrequest::createAdminObject);
  std::shared_ptr<DbAdminObject> object;
  if (kind == dbAdminUser) object = std::make_shared<UserObject>(block);
  if (kind == dbAdminGroup) object = std::make_shared<GroupObject>(block);
  if (kind == dbAdminLogin) object = std::make_shared<LoginObject>(block);
  if (object) returnObject(block, std::move(object));
}

void listUsers(DbTransaction& block) {
  returnAdminEntries(block, readUsers(block, platform::textOrEmpty(argumentOf(block, dbrequest::listUsers))));
}
void listGroups(DbTransaction& block) {
  returnAdminEntries(block, readGroups(block, platform::textOrEmpty(argumentOf(block, dbrequest::listGroups))));
}
void listLogins(DbTransaction& block) { returnAdminEntries(block, readLogins(block)); }

void confirmAndDropUser(DbTransaction& block) {
  confirmAndDrop(block, entryToDrop(block, dbrequest::dropUser), DriverMessage::confirmUserDrop, dropUser);
}

void confirmAndDropGroup(DbTransaction& block) {
  confirmAndDrop(block, entryToDrop(block, dbrequest::dropGroup), DriverMessage::confirmGroupDrop, emptyAndDropGroup);
}

void confirmAndDropLogin(DbTransaction& block) {
  const char* const name = argumentOf(block, dbrequest::dropLogin);
  const auto login = name ? std::optional(DbAdminEntry{name}) : std::nullopt;
  confirmAndDrop(block, login, DriverMessage::confirmLoginDrop,
                 [](DbTransaction& request, const DbAdminEntry& entry) { return dropLogin(request, entry.name); });
}

}  // namespace mss
