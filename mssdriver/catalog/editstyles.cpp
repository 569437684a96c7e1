#include "mssdriver/catalog/editstyles.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mssdriver/catalog/attributetables.h"
#include "mssdriver/execute.h"
#include "mssdriver/query.h"

namespace mss {
namespace {

// The query selects the columns in the order of this enumeration, and may end early.
void returnEntries(DbTransaction& block, const std::string& sql) {
  enum Column { name = 1, text, type, counter, extra, sequence, flag };
  const auto records = query(block, sql);
  if (!records) return;

  std::vector<DbCatalogEntry> entries;
  for (const Record& record : *records) {
    entries.push_back({.name = record.text(name),
                       .text = record.text(text),
                       .type = int(record.number(type)),
                       .counter = int(record.number(counter)),
                       .flag = int(record.number(flag)),
                       .sequence = int(record.number(sequence)),
                       .extra = record.unpaddedText(extra)});
  }
  returnObject(block, std::move(entries));
}

std::string insertStyleRow(const std::string& table, const DbCatalogEntry& row) {
  return "insert into " + table + " values(" + literalOf(row.name) + ", " + literalOf(row.text) + ", " + std::to_string(row.type) + ", " +
         std::to_string(row.counter) + ", " + std::to_string(row.sequence) + ", " + std::to_string(row.flag) + ", " + literalOf(row.extra) +
         " )";
}

std::string unchangedStyleRowClause(const DbCatalogEntry& stored) {
  return " where kqe_name = " + literalOf(stored.name) + " and  kqe_cntr =  " + std::to_string(stored.counter) +
         "  and  kqe_seqn =  " + std::to_string(stored.sequence) + " ";
}

std::string updateStyleRow(const std::string& table, const DbCatalogEntry& row, const DbCatalogEntry& stored) {
  return "update " + table + " set kqe_edit = " + literalOf(row.text) + ", kqe_type =  " + std::to_string(row.type) +
         " , kqe_cntr = " + std::to_string(row.counter) + " , kqe_flag = " + std::to_string(row.flag) +
         " , kqe_work = " + literalOf(row.extra) + unchangedStyleRowClause(stored);
}

// Walks through the stored rows of one edit style, among those of all styles.
class StoredStyleRows {
 public:
  explicit StoredStyleRows(const std::vector<DbCatalogEntry>* rows) : rows_(rows) {}

  // Returns the next row with this name, or null.
  const DbCatalogEntry* next(std::string_view name) {
    while (rows_ && position_ < rows_->size()) {
      const DbCatalogEntry& row = (*rows_)[position_++];
      if (row.name == name) return &row;
    }
    return nullptr;
  }

 private:
  const std::vector<DbCatalogEntry>* rows_;
  std::size_t position_ = 0;
};

}  // namespace

void listFormats(DbTransaction& block) {
  returnEntries(block, "SELECT kqf_name, kqf_frmt, kqf_type, kqf_cntr FROM " + attributeTableName(block, formatsTable));
}

void listValidationRules(DbTransaction& block) {
  returnEntries(block, "SELECT kqv_name, kqv_vald, kqv_type, kqv_cntr, kqv_msg FROM " + attributeTableName(block, validationRulesTable));
}

void listEditStyles(DbTransaction& block) {
  returnEntries(block, "select kqe_name, kqe_edit, kqe_type, kqe_cntr, kqe_work, kqe_seqn, kqe_flag FROM " +
                           attributeTableName(block, editStylesTable) + " ORDER BY kqe_name, kqe_seqn");
}

void saveEditStyle(DbTransaction& block) {
  auto* rows = requiredArgument(block, dbrequest::saveEditStyle);
  if (!rows) return;

  const std::string table = attributeTableName(block, editStylesTable);
  StoredStyleRows storedRows(block.editStyleRows);
  const DbCatalogEntry* stored = nullptr;

  std::vector<std::string> statements;
  for (DbCatalogEntry& row : *rows) {
    if (row.counter == 0) stored = storedRows.next(row.name);
    if (stored) row.counter = int(std::int64_t(stored->counter) + 1);
    statements.push_back(stored ? updateStyleRow(table, row, *stored) : insertStyleRow(table, row));
  }
  while (stored && (stored = storedRows.next(stored->name)))
    statements.push_back("Delete from " + table + unchangedStyleRowClause(*stored));

  submitDespiteFailures(block, statements);
}

void deleteEditStyle(DbTransaction& block) {
  const std::string sql = "delete from " + attributeTableName(block, editStylesTable) + " where kqe_name = " + literalOf(block.argText);
  if (!runCommand(block, "begin tran")) return;

  if (runCommand(block, sql)) {
    runCommand(block, "commit tran");
  } else {
    query(block, "rollback tran", OnFailure::ignore);
  }
}

}  // namespace mss
