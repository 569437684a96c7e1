#pragma once
// The request handlers for a host that manages logins, groups and users in windows of its own: lists, drops that the user must confirm, and
// objects that describe one account as property items and apply the edited values. See the DbOperation of the same name.

#include "hostapi/database/dbblock.h"

namespace mss {

void createAdminObject(DbTransaction& block);

void listUsers(DbTransaction& block);
void listGroups(DbTransaction& block);
void listLogins(DbTransaction& block);

// These carry out DbOperation::dropUser, dropGroup and dropLogin.
void confirmAndDropUser(DbTransaction& block);
void confirmAndDropGroup(DbTransaction& block);
void confirmAndDropLogin(DbTransaction& block);

}  // namespace mss
