#include "vantile/rows/operations/querymode.h"

#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

#include "platform/window/messages.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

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

}  // namespace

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

}  // namespace vn
