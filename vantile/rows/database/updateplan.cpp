#include "vantile/rows/database/updateplan.h"

#include <cstddef>
#include <string>
#include <unordered_map>
#include <utility>

#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

// Equal keys have equal texts.
std::string keyText(const VnTable& table, const Rows& rows, const Row& row, bool isOriginal) {
  std::string text;
  for (int column = 1; column <= int(table.columns.size()); column++) {
    const VnColumn& properties = table.columns[std::size_t(column) - 1];
    if (!properties.key) continue;
    const Cell& value = isOriginal ? rows.original(row, column) : row.cells()[column];
    text += value.isNull() ? "\n" : "\n=" + rawText(value, properties.type.type);
  }
  return text;
}

// Lets a row that gives up its key go before the one that takes it, so that rows can be numbered anew. If two rows exchange their keys, the
// database refuses the first of them.
std::vector<PlannedStatement> withFreedKeysFirst(const VnTable& table, const Rows& rows, std::vector<PlannedStatement> plan) {
  const auto rowOf = [&](const PlannedStatement& planned) -> const Row& {
    const Rows::Position position = *planned.row.locate(rows);
    return rows.row(position.index, position.buffer);
  };
  const auto freesKey = [&](const PlannedStatement& planned) {
    return planned.kind == PlannedStatement::updateRow && rowOf(planned).hasFlag(Row::keyChanged);
  };

  std::unordered_map<std::string, std::size_t> freedKeys;
  for (std::size_t i = 0; i < plan.size(); i++)
    if (freesKey(plan[i])) freedKeys.emplace(keyText(table, rows, rowOf(plan[i]), /*isOriginal=*/true), i);
  if (freedKeys.empty()) return plan;

  std::vector<PlannedStatement> ordered;
  std::vector<bool> isOrdered(plan.size());
  for (std::size_t i = 0; i < plan.size(); i++) {
    std::vector<std::size_t> chain;
    for (std::size_t next = i; !isOrdered[next];) {
      isOrdered[next] = true;
      chain.push_back(next);
      if (plan[next].kind != PlannedStatement::insertRow && !freesKey(plan[next])) break;
      const auto holder = freedKeys.find(keyText(table, rows, rowOf(plan[next]), /*isOriginal=*/false));
      if (holder != freedKeys.end()) next = holder->second;
    }
    for (; !chain.empty(); chain.pop_back()) ordered.push_back(plan[chain.back()]);
  }
  return ordered;
}

}  // namespace

VnSqlKind sqlKindOf(PlannedStatement::Kind kind) {
  if (kind == PlannedStatement::insertRow) return VNK_INSERT;
  return kind == PlannedStatement::updateRow ? VNK_UPDATE : VNK_DELETE;
}

std::vector<PlannedStatement> planUpdate(const VnTable& table, const Rows& rows, const RowCondition& needsReinsertion) {
  std::vector<PlannedStatement> plan;
  const auto add = [&](PlannedStatement::Kind kind, Rows::Buffer buffer, long index) {
    plan.push_back({kind, TrackedRow(rows, index, buffer)});
  };

  for (long index = 0; index < rows.count(Rows::deleted); index++)
    if (!rows.row(index, Rows::deleted).hasFlag(Row::isNew)) add(PlannedStatement::deleteRow, Rows::deleted, index);

  for (const Rows::Buffer buffer : Rows::undeletedBuffers)
    for (long index = 0; index < rows.count(buffer); index++)
      if (needsReinsertion(rows.row(index, buffer))) add(PlannedStatement::deleteOldKey, buffer, index);

  for (const Rows::Buffer buffer : Rows::undeletedBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (!row.hasFlag(Row::modified)) continue;
      add(row.hasFlag(Row::isNew) || needsReinsertion(row) ? PlannedStatement::insertRow : PlannedStatement::updateRow, buffer, index);
    }
  }
  return withFreedKeysFirst(table, rows, std::move(plan));
}

}  // namespace vn
