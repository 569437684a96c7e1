#pragma once
// The request handlers that show the dialogs in which privileges are granted and revoked: "Table Security" for tables, views and their
// columns, and "Commands Security" for statements such as CREATE TABLE. See the DbOperation of the same name.

#include "hostapi/database/dbblock.h"

namespace mss {

void tableSecurityDialog(DbTransaction& block);
void commandSecurityDialog(DbTransaction& block);

}  // namespace mss
