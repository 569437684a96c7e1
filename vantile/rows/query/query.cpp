#include "vantile/rows/query/query.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/window/messages.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/dateformat.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

constexpr long criteriaRowCount = 24;

void replaceTexts(VnInstance& vantile, std::shared_ptr<Rows> texts) {
  if (isInQueryMode(vantile)) viewOf(vantile).showCriteria(texts);
  queryOf(vantile)->texts = std::move(texts);
}

void addSortRow(Rows& texts) {
  const std::vector<DbValue> directions(std::size_t(texts.columnCount()), message(Message::notSorted));
  appendValues(texts, directions, Row::isNew);
  texts.move(Rows::primary, texts.count() - 1, texts.count(), Rows::primary, 0);
}

// Sends the window to the first cell of the rows that it now displays.
void restartWindow(VnInstance& vantile) {
  notifyDisplayListeners(vantile, &RowsListener::rowsReplaced);
  callForeign(vantile, [&] { windowOf(vantile).sendMessage(platform::WM_HSCROLL, platform::SB_LEFT); });
}

void acceptTypedText(VnInstance& vantile) {
  notifyDisplayListeners(vantile, [](RowsListener& listener) { listener.acceptText(); });
}

bool canEnterQueryMode(VnInstance& vantile) { return supportsQueryMode(vantile) && canChangeQueryMode(vantile); }

// The window is not notified yet.
bool enterQueryMode(VnInstance& vantile) {
  if (isInQueryMode(vantile)) return true;
  if (!canEnterQueryMode(vantile)) return false;

  Query& query = vantile.state.get<Query>();
  if (!query.texts) query.texts = makeQueryTexts(vantile, criteriaRowCount);
  viewOf(vantile).showCriteria(query.texts);
  return true;
}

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

// ---- Switching ----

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

bool canChangeQueryMode(VnInstance& vantile) { return takesCriteria(vantile) && retrievalOf(vantile).state() != Retrieval::fetching; }

bool setQueryMode(VnInstance& vantile, bool on) {
  if (on == isInQueryMode(vantile)) return true;
  if (on && !callForeign(vantile, [&] { return retrievalOf(primaryVantile(vantile)).finishRunningBatch(); })) return false;
  if (on && !canEnterQueryMode(vantile)) return false;

  acceptTypedText(vantile);
  if (on && !(fetchRemainingRows(vantile) && enterQueryMode(vantile))) return false;
  if (!on) viewOf(vantile).showCriteria(nullptr);
  restartWindow(vantile);
  return true;
}

bool setQuerySort(VnInstance& vantile, QuerySort sort) {
  const bool needsSortRow = sort != QuerySort::off;
  if (needsSortRow && !setQueryMode(vantile, true)) return false;
  acceptTypedCriterion(vantile);

  Query* const query = queryOf(vantile);
  if (!query) return !needsSortRow;
  const bool hadSortRow = std::exchange(query->sort, sort) != QuerySort::off;
  if (needsSortRow == hadSortRow) return true;

  if (needsSortRow) {
    addSortRow(*query->texts);
  } else {
    query->texts->remove(0);
  }
  if (isInQueryMode(vantile)) restartWindow(vantile);
  return true;
}

void clearCriteria(VnInstance& vantile) {
  if (!queryOf(vantile)) return;

  queryOf(vantile)->sort = QuerySort::off;
  replaceTexts(vantile, makeQueryTexts(vantile, criteriaRowCount));
  if (isInQueryMode(vantile)) restartWindow(vantile);
}

void acceptTypedCriterion(VnInstance& vantile) {
  if (isInQueryMode(vantile)) acceptTypedText(vantile);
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
