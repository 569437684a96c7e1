#pragma once
// The named display formats, validation rules and edit styles that the columns of a database share. An edit style has several rows. Each
// carries a counter of its changes, so that a row which somebody else has changed since it was read is not overwritten.

#include "hostapi/database/dbcatalog.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void listFormats(DbTransaction& block);
void listValidationRules(DbTransaction& block);
void listEditStyles(DbTransaction& block);
void saveEditStyle(DbTransaction& block);
void deleteEditStyle(DbTransaction& block);

}  // namespace mss
