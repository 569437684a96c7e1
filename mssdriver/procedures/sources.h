#pragma once
// What a design tool asks about procedures, views and statements: the parameters of a procedure, the source texts, the plan of a
// statement, and the spelling of an outer join.

#include "hostapi/database/dbblock.h"

namespace mss {

// ---- Request handlers; see the DbOperation of the same name ----

void describeProcedure(DbTransaction& block);
void procedureSource(DbTransaction& block);
void viewSource(DbTransaction& block);
void listPlan(DbTransaction& block);
void outerJoinCondition(DbTransaction& block);

}  // namespace mss
