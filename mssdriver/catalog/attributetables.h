#pragma once
// The five tables in which a database holds its extended attributes: kqcattbl and kqcatcol for tables and columns, and kqcatfmt, kqcatvld
// and kqcatedt for the display formats, validation rules and edit styles that columns refer to by name. This module knows their layout
// and creates them; attributes.h and editstyles.h read and write their rows.

#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"

namespace mss {

constexpr std::string_view tableAttributesTable = "kqcattbl";
constexpr std::string_view columnAttributesTable = "kqcatcol";
constexpr std::string_view formatsTable = "kqcatfmt";
constexpr std::string_view validationRulesTable = "kqcatvld";
constexpr std::string_view editStylesTable = "kqcatedt";

// Returns the name of one of these tables as a statement needs it, such as "dbo.kqcattbl".
std::string attributeTableName(const DbTransaction& block, std::string_view table);

// The names are compared with their case.
bool namesAttributeTable(std::string_view table);
bool namesAttributeColumn(std::string_view table, std::string_view column);

// Creates and fills those of the tables that the current database lacks, unless the block's `catalogOptions` forbids that. Afterwards the
// block's `noCatalog` says whether any is still missing. If a statement fails, so does the request. The block must be connected.
void ensureAttributeTables(DbTransaction& block);

// ---- Request handlers; see the DbOperation of the same name ----

void isAttributeTable(DbTransaction& block);
void isAttributeColumn(DbTransaction& block);

}  // namespace mss
