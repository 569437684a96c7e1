#include "vantile/rows/query/query.h"

#include <algorithm>
#include <cstddef>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

bool isSimpleSelect(const std::string& statement) {
  const auto find = [&](std::string_view keyword, std::size_t from) {
    return vm::findKeyword(statement, keyword, from, vm::KeywordScope::includingParentheses);
  };
  if (find("union", 0) != statement.npos) return false;
  if (vm::isKqselect(statement)) return true;

  const std::size_t select = find("select", 0);
  return select != statement.npos && find("select", select + 1) == statement.npos;
}

bool requiresCriterion(const VnInstance& vantile, int column) {
  const auto* const object = cast<VnColumnObject>(columnAt(vantile, column)->object);
  return object && object->criteriaRequired;
}

bool hasCriterionBefore(const VnInstance& vantile, const Query& query, CriteriaCell cell) {
  for (long row = query.firstCriteriaRow(); row <= cell.row; row++) {
    const int lastColumn = row == cell.row ? cell.column - 1 : query.texts->columnCount();
    for (int column = 1; column <= lastColumn; column++)
      if (criterionAt(vantile, query, row, column)) return true;
  }
  return false;
}

bool refersToUnknownArgument(const Query& query, const Criterion& criterion) {
  if (!query.argumentNames || criterion.reference.empty()) return false;
  return std::ranges::none_of(*query.argumentNames,
                              [&](const std::string& name) { return mbcs::compareNoCase(name, criterion.reference) == 0; });
}

// Returns whether the cell's column would satisfy "criteria.required" with `replacement` in that cell.
bool wouldMeetRequirement(const VnInstance& vantile, const Query& query, CriteriaCell cell, const std::optional<Criterion>& replacement) {
  std::vector<Criterion> criteria;
  for (long row = query.firstCriteriaRow(); row < query.texts->count(); row++) {
    const std::optional<Criterion> criterion = row == cell.row ? replacement : criterionAt(vantile, query, row, cell.column);
    if (criterion) criteria.push_back(*criterion);
  }
  return meetsRequirement(criteria);
}

// Returns the first cell of the column if all are empty.
CriteriaCell lastFilledCell(const Query& query, int column) {
  long row = query.texts->count() - 1;
  while (row > query.firstCriteriaRow() && query.textAt(row, column).empty()) row--;
  return {std::max(row, query.firstCriteriaRow()), column};
}

}  // namespace

bool isInQueryMode(const VnInstance& vantile) {
  const View* const view = vantile.state.find<View>();
  return view && view->criteria;
}

bool isSortRow(const VnInstance& vantile, long row) {
  const Query* const query = row == 0 && isInQueryMode(vantile) ? queryOf(vantile) : nullptr;
  return query && query->sort != QuerySort::off;
}

bool supportsQueryMode(const VnInstance& vantile) {
  constexpr int stylesWithoutCells[] = {crosstabStyle, labelStyle, graphStyle, richTextStyle};
  const bool hasCells = std::ranges::count(stylesWithoutCells, vantile.processing) == 0;
  return hasCells && vantile.rowsPerDetail <= 1 && vantile.table && !vantile.table->retrieve.empty();
}

bool takesCriteria(VnInstance& vantile) {
  constexpr int stylesWithoutCriteria[] = {crosstabStyle, compositeStyle, oleStyle, richTextStyle};
  if (std::ranges::count(stylesWithoutCriteria, vantile.processing) > 0 || &primaryVantile(vantile) != &vantile) return false;
  return vantile.table && isSimpleSelect(vantile.table->retrieve);
}

void acceptTypedCriterion(VnInstance& vantile) {
  if (isInQueryMode(vantile)) notifyDisplayListeners(vantile, [](RowsListener& listener) { listener.acceptText(); });
}

void discardQuery(VnInstance& vantile) {
  viewOf(vantile).showCriteria(nullptr);
  if (Query* const query = queryOf(vantile)) *query = {};
}

DataRowsScope::DataRowsScope(VnInstance& vantile)
    : vantile_(vantile), lifetime_(lifetimeOf(vantile)), wasInQueryMode_(isInQueryMode(vantile)) {
  viewOf(vantile).showCriteria(nullptr);
}

DataRowsScope::~DataRowsScope() {
  if (wasInQueryMode_ && !lifetime_.expired() && queryOf(vantile_)) viewOf(vantile_).showCriteria(queryOf(vantile_)->texts);
}

// ---- Reading and checking criteria ----

std::optional<Criterion> criterionAt(const VnInstance& vantile, const Query& query, long row, int column) {
  const std::string_view text = query.textAt(row, column);
  return text.empty() ? std::nullopt : parseCriterion(text, columnAt(vantile, column)->type.type);
}

bool isAcceptableCriterion(const VnInstance& vantile, std::string_view text, long row, int column) {
  if (isSortRow(vantile, row)) return true;

  const Query& query = *queryOf(vantile);
  const std::optional<Criterion> criterion = parseCriterion(text, columnAt(vantile, column)->type.type);
  if (criterion) {
    if (!criterion->connector.empty() && !hasCriterionBefore(vantile, query, {row, column})) return false;
    if (refersToUnknownArgument(query, *criterion)) return false;
  } else if (!vm::trimSurroundingBlanks(text).empty()) {
    return false;
  }
  return !requiresCriterion(vantile, column) || wouldMeetRequirement(vantile, query, {row, column}, criterion);
}

std::optional<CriteriaCell> findMissingCriterion(const VnInstance& vantile, int firstColumn) {
  const Query& query = *queryOf(vantile);
  for (int column = std::max(firstColumn, 1); column <= query.texts->columnCount(); column++) {
    if (!requiresCriterion(vantile, column)) continue;

    const CriteriaCell cell = lastFilledCell(query, column);
    if (!wouldMeetRequirement(vantile, query, cell, criterionAt(vantile, query, cell.row, column))) return cell;
  }
  return std::nullopt;
}

}  // namespace vn
