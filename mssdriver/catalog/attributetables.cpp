#include "mssdriver/catalog/attributetables.h"

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "mssdriver/connection.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

struct AttributeColumn {
  std::string_view name;
  std::string_view declaration;
};

// Other programs read these tables too, so the order and the types of the columns must not change.
// clang-format off
constexpr AttributeColumn tableAttributeColumns[] = {
    {"kqt_tnam", "char(30) NULL"}, {"kqt_tid", "int NULL"}, {"kqt_ownr", "char(30) NULL"},
    {"kqd_fhgt", "smallint NULL"}, {"kqd_fwgt", "smallint NULL"}, {"kqd_fitl", "char(1) NULL"}, {"kqd_funl", "char(1) NULL"},
    {"kqd_fchr", "smallint NULL"}, {"kqd_fptc", "smallint NULL"}, {"kqd_ffce", "char(32) NULL"},
    {"kqh_fhgt", "smallint NULL"}, {"kqh_fwgt", "smallint NULL"}, {"kqh_fitl", "char(1) NULL"}, {"kqh_funl", "char(1) NULL"},
    {"kqh_fchr", "smallint NULL"}, {"kqh_fptc", "smallint NULL"}, {"kqh_ffce", "char(32) NULL"},
    {"kql_fhgt", "smallint NULL"}, {"kql_fwgt", "smallint NULL"}, {"kql_fitl", "char(1) NULL"}, {"kql_funl", "char(1) NULL"},
    {"kql_fchr", "smallint NULL"}, {"kql_fptc", "smallint NULL"}, {"kql_ffce", "char(32) NULL"},
    {"kqt_cmnt", "varchar(254) NULL"},
};
constexpr AttributeColumn columnAttributeColumns[] = {
    {"kqc_tnam", "char(30) NULL"}, {"kqc_tid", "int NULL"}, {"kqc_ownr", "char(30) NULL"}, {"kqc_cnam", "char(30) NULL"},
    {"kqc_cid", "smallint NULL"}, {"kqc_labl", "varchar(254) NULL"}, {"kqc_lpos", "smallint NULL"}, {"kqc_hdr", "varchar(254) NULL"},
    {"kqc_hpos", "smallint NULL"}, {"kqc_jtfy", "smallint NULL"}, {"kqc_mask", "varchar(31) NULL"}, {"kqc_case", "smallint NULL"},
    {"kqc_hght", "smallint NULL"}, {"kqc_wdth", "smallint NULL"}, {"kqc_ptrn", "varchar(31) NULL"}, {"kqc_bmap", "char(1) NULL"},
    {"kqc_init", "varchar(254) NULL"}, {"kqc_cmnt", "varchar(254) NULL"}, {"kqc_edit", "varchar(31) NULL"}, {"kqc_tag", "varchar(254) NULL"},
};
constexpr AttributeColumn formatColumns[] = {
    {"kqf_name", "varchar(30) NOT NULL"}, {"kqf_frmt", "varchar(254) NOT NULL"}, {"kqf_type", "smallint NOT NULL"}, {"kqf_cntr", "int NULL"},
};
constexpr AttributeColumn validationRuleColumns[] = {
    {"kqv_name", "varchar(30)"}, {"kqv_vald", "varchar(254)"}, {"kqv_type", "smallint"}, {"kqv_cntr", "int NULL"},
    {"kqv_msg", "varchar(254) NULL"},
};
constexpr AttributeColumn editStyleColumns[] = {
    {"kqe_name", "varchar(30)"}, {"kqe_edit", "varchar(254) NULL"}, {"kqe_type", "smallint"}, {"kqe_cntr", "int NULL"},
    {"kqe_seqn", "smallint"}, {"kqe_flag", "int NULL"}, {"kqe_work", "char(32) NULL"},
};
// clang-format on

// Formats or masks with which a new table starts. Each is its own name, and all of a group have the same values in the other columns.
struct SeedGroup {
  std::string_view otherValues;
  std::vector<std::string_view> texts;
};

struct AttributeTable {
  std::string_view name;
  std::span<const AttributeColumn> columns;
  std::string_view indexKind;
  std::string_view keyColumns;
  std::vector<SeedGroup> seeds{};
};

// The format types are 81 for numbers and 84 for dates and times. Edit style type 90 is a mask, whose last column says what it edits.
const std::vector<AttributeTable>& attributeTables() {
  static const std::vector<AttributeTable> tables = {
      {tableAttributesTable, tableAttributeColumns, "unique", "kqt_tnam, kqt_ownr"},
      {columnAttributesTable, columnAttributeColumns, "unique", "kqc_tnam, kqc_ownr, kqc_cnam"},
      {formatsTable,
       formatColumns,
       "unique clustered",
       "kqf_name",
       {{"81, 0",
         {"[General]", "0", "0.00", "#,##0", "#,##0.00", "$#,##0;($#,##0)", "$#,##0;[RED]($#,##0)", "$#,##0.00;($#,##0.00)",
          "$#,##0.00;[RED]($#,##0.00)", "0%", "0.00%", "0.00E+00"}},
        {"84, 0", {"m/d/yy", "d-mmm-yy", "d-mmm", "mmm-yy", "h:mm AM/PM", "h:mm:ss AM/PM", "h:mm:ss", "m/d/yy h:mm"}}}},
      {validationRulesTable, validationRuleColumns, "unique clustered", "kqv_name"},
      {editStylesTable,
       editStyleColumns,
       "unique clustered",
       "kqe_name, kqe_seqn",
       {{"90, 1, 1, 32, '10'", {"###,###.00", "#####"}},
        {"90, 1, 1, 32, '00'", {"###-##-####"}},
        {"90, 1, 1, 32, '20'", {"MM/DD/YY", "DD/MM/YY", "MM/DD/YYYY", "DD/MM/YYYY", "DD/MMM/YY", "JJJ/YY", "JJJ/YYYY"}},
        {"90, 1, 1, 32, '30'", {"HH:MM:SS", "HH:MM:SS:FFF", "HH:MM:SS:FFFFFF"}},
        {"90, 1, 1, 32, '40'",
         {"MM/DD/YY HH:MM:SS", "DD/MM/YY HH:MM:SS", "MM/DD/YYYY HH:MM:SS", "DD/MM/YYYY HH:MM:SS", "DD/MMM/YY HH:MM:SS", "JJJ/YY HH:MM:SS",
          "JJJ/YYYY HH:MM:SS", "DD/MM/YY HH:MM:SS:FFFFFF"}}}},
  };
  return tables;
}

const AttributeTable* findAttributeTable(std::string_view name) {
  const auto found = std::ranges::find(attributeTables(), name, &AttributeTable::name);
  return found == attributeTables().end() ? nullptr : &*found;
}

std::vector<std::string> creationStatements(const DbTransaction& block, const AttributeTable& table) {
  const std::string name = attributeTableName(block, table.name);

  std::string columns;
  for (const auto& [column, declaration] : table.columns) {
    columns += (columns.empty() ? "" : ",") + std::string(column) + " " + std::string(declaration);
  }

  std::vector<std::string> statements = {
      "create table " + name + " (" + columns + ")",
      "create " + std::string(table.indexKind) + " index " + std::string(table.name) + "_idx on " + name + " (" +
          std::string(table.keyColumns) + ")",
      "grant select, update, insert, delete on " + name + " to PUBLIC",
  };
  for (const SeedGroup& group : table.seeds) {
    for (const std::string_view text : group.texts) {
      statements.push_back("insert " + name + " values (" + literalOf(text) + ", " + literalOf(text) + ", " +
                           std::string(group.otherValues) + ")");
    }
  }
  return statements;
}

// Returns a record with the object id of each table, or null in its place, in the order of attributeTables().
std::optional<Record> readAttributeTableIds(DbTransaction& block, OnFailure onFailure) {
  std::string ids;
  for (const AttributeTable& table : attributeTables()) {
    ids += (ids.empty() ? "" : ", ") + objectIdCall(block.connection->catalogOwner, table.name);
  }

  const auto records = query(block, "select " + ids, onFailure);
  if (!records || records->empty()) return std::nullopt;
  return records->front();
}

std::vector<std::string> statementsForMissingTables(const DbTransaction& block, const Record& ids) {
  // The first two tables are made only as a pair, since the rows of one are of no use without those of the other.
  constexpr int pairSize = 2;
  const bool isPairBroken = ids.isNull(1) || ids.isNull(2);

  std::vector<std::string> statements;
  int number = 0;
  for (const AttributeTable& table : attributeTables()) {
    const bool exists = !ids.isNull(++number);
    const bool mustGo = exists && isPairBroken && number <= pairSize;
    if (mustGo) statements.push_back("drop table " + attributeTableName(block, table.name));
    if (exists && !mustGo) continue;

    const std::vector<std::string> creation = creationStatements(block, table);
    statements.insert(statements.end(), creation.begin(), creation.end());
  }
  return statements;
}

}  // namespace

std::string attributeTableName(const DbTransaction& block, std::string_view table) {
  return qualifiedIdentifier(block.connection ? std::string_view(block.connection->catalogOwner) : databaseOwner, table);
}

bool namesAttributeTable(std::string_view table) { return findAttributeTable(table) != nullptr; }

bool namesAttributeColumn(std::string_view table, std::string_view column) {
  const AttributeTable* found = findAttributeTable(table);
  return found && std::ranges::count(found->columns, column, &AttributeColumn::name) > 0;
}

void ensureAttributeTables(DbTransaction& block) {
  const bool mayCreate = !block.catalogOptions;
  block.noCatalog = true;

  const auto ids = readAttributeTableIds(block, mayCreate ? OnFailure::report : OnFailure::ignore);
  if (!ids) return;

  for (const std::string& statement : statementsForMissingTables(block, *ids)) {
    if (!mayCreate || !runCommand(block, statement)) return;
  }
  block.noCatalog = false;
}

void isAttributeTable(DbTransaction& block) {
  if (const auto* table = requiredArgument(block, dbrequest::isAttributeTable)) block.result = namesAttributeTable(table);
}

void isAttributeColumn(DbTransaction& block) {
  if (const auto* column = requiredArgument(block, dbrequest::isAttributeColumn))
    block.result = namesAttributeColumn(block.argText, column);
}

}  // namespace mss
