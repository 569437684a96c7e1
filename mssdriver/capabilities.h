#pragma once
// The requests with which a host learns what the server and this driver can do. None of them asks the server, and all of them work
// without a connection, in which case they return the defaults. See the DbOperation of the same name for each.

#include "hostapi/database/dbblock.h"

namespace mss {

void listAggregates(DbTransaction& block);
void listFunctions(DbTransaction& block);
void listComputeKeywords(DbTransaction& block);
void listLockKeywords(DbTransaction& block);

void catalogOwner(DbTransaction& block);
void textLimit(DbTransaction& block);
void isVersion7OrLater(DbTransaction& block);
void isBeforeVersion6(DbTransaction& block);
void excludesDateTimesFromWhere(DbTransaction& block);
void bindsStatically(DbTransaction& block);
void fillCapabilityRecord(DbTransaction& block);
void isIgnorableMessage(DbTransaction& block);

// Handles canManageUsers and its relatives: only the owner of the database may administer it.
void isDatabaseOwner(DbTransaction& block);

}  // namespace mss
