#include "mssdriver/catalog/attributes.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/connection.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

using platform::LogFont;

// ---- The stored members ----

// How the text of a value is written and read.
enum class AttributeKind {
  number,
  // 'Y' or 'N'.
  flag,
  text,
  // A text in a column of fixed length.
  paddedText,
  // The name of a format, rule or edit style. One that begins with a blank counts as none.
  reference,
};

// A member of `Owner` and the column that stores it. Hosts show and compare the statements, so the blanks around each value are fixed.
template <typename Owner>
struct AttributeField {
  std::string_view column;
  AttributeKind kind;
  std::variant<int Owner::*, std::uint8_t Owner::*, bool Owner::*, std::string Owner::*> member;
  std::string_view afterUpdatedValue;
  std::string_view beforeInsertedValue;
  std::string_view afterInsertedValue;
};

// The column names of a font follow its prefix. The prefixes are in the order of DbTableInfo::fonts.
constexpr std::string_view fontPrefixes[] = {"kqd_", "kqh_", "kql_"};
constexpr AttributeField<LogFont> fontFields[] = {
    {"fhgt", AttributeKind::number, &LogFont::height, ", ", " ", ", "},
    {"fwgt", AttributeKind::number, &LogFont::weight, " ,", " ", ", "},
    {"fitl", AttributeKind::flag, &LogFont::italic, ", ", " ", ", "},
    {"funl", AttributeKind::flag, &LogFont::underline, ", ", " ", ", "},
    {"fchr", AttributeKind::number, &LogFont::charSet, ", ", " ", ", "},
    {"fptc", AttributeKind::number, &LogFont::pitchAndFamily, ", ", " ", ", "},
    {"ffce", AttributeKind::paddedText, &LogFont::faceName, ", ", " ", ", "},
};

constexpr AttributeField<DbColumnAttributes> columnFields[] = {
    {"kqc_labl", AttributeKind::text, &DbColumnAttributes::label, ", ", " ", ", "},
    {"kqc_lpos", AttributeKind::number, &DbColumnAttributes::labelPosition, " ,", "", " ,"},
    {"kqc_hdr", AttributeKind::text, &DbColumnAttributes::heading, ", ", " ", ", "},
    {"kqc_hpos", AttributeKind::number, &DbColumnAttributes::headingPosition, " ,", "", ", "},
    {"kqc_jtfy", AttributeKind::number, &DbColumnAttributes::justification, " ,", "", " ,"},
    {"kqc_mask", AttributeKind::reference, &DbColumnAttributes::mask, ", ", " ", ", "},
    {"kqc_case", AttributeKind::number, &DbColumnAttributes::letterCase, " ,", "", " ,"},
    {"kqc_hght", AttributeKind::number, &DbColumnAttributes::height, " ,", "", " ,"},
    {"kqc_wdth", AttributeKind::number, &DbColumnAttributes::width, " ,", "", " ,"},
    {"kqc_ptrn", AttributeKind::reference, &DbColumnAttributes::pattern, ", ", " ", ", "},
    {"kqc_bmap", AttributeKind::flag, &DbColumnAttributes::bitmap, ", ", "", ", "},
    {"kqc_init", AttributeKind::text, &DbColumnAttributes::initial, ", ", " ", ", "},
    {"kqc_cmnt", AttributeKind::text, &DbColumnAttributes::comment, ", ", " ", ", "},
    {"kqc_edit", AttributeKind::reference, &DbColumnAttributes::editStyle, " ", " ", ", "},
};

std::string attributeLiteral(AttributeKind /*kind*/, const std::string& text) { return literalOf(text); }

std::string attributeLiteral(AttributeKind kind, int number) {
  if (kind == AttributeKind::flag) return number != 0 ? "'Y'" : "'N'";
  return std::to_string(number);
}

template <typename Owner>
std::string fieldLiteral(const AttributeField<Owner>& field, const Owner& owner) {
  return std::visit([&](auto member) { return attributeLiteral(field.kind, owner.*member); }, field.member);
}

void loadAttribute(AttributeKind kind, const Record& record, int column, std::string& text) {
  const std::string stored = kind == AttributeKind::paddedText ? record.unpaddedText(column) : record.text(column);
  if (!stored.empty() && (kind != AttributeKind::reference || stored[0] != ' ')) text = stored;
}

template <typename Number>
void loadAttribute(AttributeKind kind, const Record& record, int column, Number& number) {
  if (record.isNull(column)) return;
  number = static_cast<Number>(kind == AttributeKind::flag ? long(record.text(column) == "Y") : record.number(column));
}

template <typename Owner>
void loadField(const AttributeField<Owner>& field, const Record& record, int column, Owner& owner) {
  std::visit([&](auto member) { loadAttribute(field.kind, record, column, owner.*member); }, field.member);
}

// ---- Statements; each piece is a line ----

template <typename Owner>
std::string assignmentLine(std::string_view prefix, const AttributeField<Owner>& field, const Owner& owner) {
  return std::string(prefix) + std::string(field.column) + " = " + fieldLiteral(field, owner) + std::string(field.afterUpdatedValue) + "\n";
}

// Returns each column's name, followed by a comma and `lineEnd`.
std::string fontColumnList(std::string_view lineEnd) {
  std::string list;
  for (const std::string_view prefix : fontPrefixes) {
    for (const auto& field : fontFields) list += std::string(prefix) + std::string(field.column) + ", " + std::string(lineEnd);
  }
  return list;
}

std::string tableRowCondition(const DbTableInfo& table) {
  return "kqt_tnam = " + literalOf(table.name) + " AND kqt_ownr = " + literalOf(table.owner);
}

std::string columnRowsCondition(const DbTableInfo& table) {
  return "kqc_tnam = " + literalOf(table.name) + " AND kqc_ownr = " + literalOf(table.owner);
}

std::string columnRowCondition(const DbTableInfo& table, const DbColumnInfo& column) {
  return columnRowsCondition(table) + "\n AND kqc_cnam = " + literalOf(column.name);
}

std::string updateTableRow(const DbTransaction& block, const DbTableInfo& table) {
  std::string sql = "UPDATE " + attributeTableName(block, tableAttributesTable) + " SET \n";

  const bool hasFonts = std::ranges::any_of(table.fonts, [](const LogFont& font) { return font.weight != 0; });
  for (std::size_t font = 0; hasFonts && font < table.fonts.size(); font++) {
    for (const auto& field : fontFields) sql += assignmentLine(fontPrefixes[font], field, table.fonts[font]);
  }
  return sql + "kqt_cmnt = " + literalOf(table.comment) + "\n WHERE " + tableRowCondition(table);
}

std::string insertTableRow(const DbTransaction& block, const DbTableInfo& table) {
  std::string sql = "INSERT INTO " + attributeTableName(block, tableAttributesTable) + "\n (kqt_tnam, \nkqt_tid, \nkqt_ownr, \n" +
                    fontColumnList("\n") + "kqt_cmnt) \nVALUES \n";
  sql += " ( " + literalOf(table.name) + ", \n" + objectIdCall(table.owner, table.name) + ", \n " + literalOf(table.owner) + ", \n";

  for (std::size_t font = 0; font < table.fonts.size(); font++) {
    for (const auto& field : fontFields) {
      const bool isLabelWeight = font == DbTableInfo::labelFont && field.column == "fwgt";
      sql += std::string(field.beforeInsertedValue) + fieldLiteral(field, table.fonts[font]) +
             std::string(isLabelWeight ? " ," : field.afterInsertedValue) + "\n";
    }
  }
  return sql + literalOf(table.comment) + ")";
}

std::string updateColumnRow(const DbTransaction& block, const DbTableInfo& table, const DbColumnInfo& column) {
  std::string sql = "UPDATE " + attributeTableName(block, columnAttributesTable) + " SET \n";
  for (const auto& field : columnFields) sql += assignmentLine("", field, column.attributes);
  return sql + " WHERE " + columnRowCondition(table, column);
}

std::string insertColumnRow(const DbTransaction& block, const DbTableInfo& table, const DbColumnInfo& column) {
  std::string sql = "INSERT INTO " + attributeTableName(block, columnAttributesTable);
  sql += "\n (kqc_tnam, \nkqc_tid, \nkqc_ownr, \nkqc_cnam, \nkqc_cid, \n";
  for (const auto& field : columnFields) sql += std::string(field.column) + ", \n";
  sql += "kqc_tag) \n VALUES \n";

  sql += " ( " + literalOf(table.name) + ", \n " + objectIdCall(table.owner, table.name) + ", \n " + literalOf(table.owner) + ", \n " +
         literalOf(column.name) + ", \n" + std::to_string(column.number) + ", \n";
  for (const auto& field : columnFields) {
    sql += std::string(field.beforeInsertedValue) + fieldLiteral(field, column.attributes) + std::string(field.afterInsertedValue) + "\n";
  }
  return sql + "'') ";
}

// ---- Reading and saving ----

// Returns the last row that meets the condition, an empty record if there is none, or nullopt if the request has failed.
std::optional<Record> readAttributeRow(DbTransaction& block, std::string_view table, const std::string& columns,
                                       const std::string& condition) {
  const auto records = query(block, "SELECT " + columns + " FROM " + attributeTableName(block, table) + " WHERE " + condition);
  if (records) return records->empty() ? Record{} : records->back();

  fail(block, driverMessage(DriverMessage::attributeTablesMissing));
  return std::nullopt;
}

// Statements that are only kept may be run in another database later, so they always insert.
bool saveAttributeRow(DbTransaction& block, const std::string& existenceQuery, const std::string& update, const std::string& insert) {
  if (block.collectMode == dbKeepStatements) return submit(block, insert);
  if (!requireConnection(block)) return false;

  const auto existing = query(block, existenceQuery);
  return existing && submit(block, existing->empty() ? insert : update);
}

}  // namespace

bool readTableAttributes(DbTransaction& block, DbTableInfo& table) {
  const auto record = readAttributeRow(block, tableAttributesTable, fontColumnList("") + "kqt_cmnt", tableRowCondition(table));
  if (!record) return false;
  if (record->values.empty()) return true;

  int column = 1;
  for (LogFont& font : table.fonts) {
    font = {.weight = 0};
    for (const auto& field : fontFields) loadField(field, *record, column++, font);
  }
  loadAttribute(AttributeKind::text, *record, column, table.comment);
  return true;
}

bool readColumnAttributes(DbTransaction& block, const DbTableInfo& table, DbColumnInfo& column) {
  std::string columns;
  for (const auto& field : columnFields) columns += (columns.empty() ? "" : ", ") + std::string(field.column);

  const auto record = readAttributeRow(block, columnAttributesTable, columns, columnRowCondition(table, column));
  if (!record) return false;

  int number = 1;
  for (const auto& field : columnFields) loadField(field, *record, number++, column.attributes);
  return true;
}

void saveAttributes(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::saveAttributes);
  if (!table) return;

  const std::string findTable = "SELECT kqt_tid FROM " + attributeTableName(block, tableAttributesTable) + " WHERE ";
  if (!saveAttributeRow(block, findTable + tableRowCondition(*table), updateTableRow(block, *table), insertTableRow(block, *table))) return;

  const std::string findColumn = "SELECT kqc_tid FROM " + attributeTableName(block, columnAttributesTable) + " WHERE ";
  for (const DbColumnInfo& column : table->columns) {
    const std::string existenceQuery = findColumn + columnRowCondition(*table, column);
    if (!saveAttributeRow(block, existenceQuery, updateColumnRow(block, *table, column), insertColumnRow(block, *table, column))) return;
  }
}

void deleteAttributes(DbTransaction& block) {
  const auto* table = requiredArgument(block, dbrequest::deleteAttributes);
  if (!table) return;

  const std::string statements[] = {
      "DELETE FROM " + attributeTableName(block, tableAttributesTable) + " WHERE \n" + tableRowCondition(*table),
      "DELETE FROM " + attributeTableName(block, columnAttributesTable) + " WHERE \n" + columnRowsCondition(*table),
  };
  submitDespiteFailures(block, statements);
}

void deleteOrphanedAttributes(DbTransaction& block) {
  const std::string tables = attributeTableName(block, tableAttributesTable);
  const std::string columns = attributeTableName(block, columnAttributesTable);
  const std::string statements[] = {
      "DELETE FROM " + tables + "\nWHERE NOT EXISTS \n(SELECT * FROM sysobjects \nWHERE OBJECT_ID(RTRIM(" + tables +
          ".kqt_ownr) + '.' + RTRIM(" + tables + ".kqt_tnam)) = \n      sysobjects.id) ",
      "DELETE FROM " + columns + "\n WHERE NOT EXISTS \n(SELECT * FROM syscolumns \nWHERE OBJECT_ID(RTRIM(" + columns +
          ".kqc_ownr) + '.' + RTRIM(" + columns + ".kqc_tnam)) = \n      syscolumns.id) ",
  };
  submitDespiteFailures(block, statements);
}

}  // namespace mss
