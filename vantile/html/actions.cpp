#include "vantile/html/actions.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>

#include "hostapi/text.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/html/context/applycontext.h"
#include "vantile/html/context/readcontext.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/settings.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/typedtext.h"
#include "vantile/window/taborder.h"
#include "vantile/window/windowmessage.h"

namespace vn::html {

namespace {

long rowCountOf(VnInstance& vantile) { return viewOf(vantile).rowCount(); }

// ---- Pages ----

// Turns to the page that ends with the row before `endRow`.
void showPageBefore(VnInstance& vantile, long endRow) {
  const long size = rowsPerPage(vantile);
  pageStateOf(vantile).firstRow = size > 0 ? std::max(endRow - size, 0L) : 0;
}

bool isOnPage(VnInstance& vantile, long row) {
  const long first = std::max(pageStateOf(vantile).firstRow, 0L);
  const long size = rowsPerPage(vantile);
  return size == 0 || (row >= first && row < first + size);
}

// Turns to the page of this row, or to the last one, unless the row is in sight.
void showRow(VnInstance& vantile, long row) {
  row = std::clamp(row, 0L, std::max(rowCountOf(vantile) - 1, 0L));
  if (!isOnPage(vantile, row)) pageStateOf(vantile).firstRow = row / rowsPerPage(vantile) * rowsPerPage(vantile);
}

// There may be fewer rows than before, and the user must not see an empty page.
void keepPageOnRows(VnInstance& vantile) {
  if (pageStateOf(vantile).firstRow >= rowCountOf(vantile)) showPageBefore(vantile, rowCountOf(vantile));
}

int turnToFirstPage(VnInstance& vantile) {
  pageStateOf(vantile).firstRow = 0;
  return VN_OK;
}

int turnToLastPage(VnInstance& vantile) {
  showPageBefore(vantile, rowCountOf(vantile));
  return VN_OK;
}

int turnToNextPage(VnInstance& vantile) {
  long& firstRow = pageStateOf(vantile).firstRow;
  const long size = rowsPerPage(vantile);
  firstRow = std::max(firstRow, 0L);
  if (firstRow + size < rowCountOf(vantile)) firstRow += size;
  return VN_OK;
}

int turnToPriorPage(VnInstance& vantile) {
  long& firstRow = pageStateOf(vantile).firstRow;
  firstRow = std::max(firstRow - rowsPerPage(vantile), 0L);
  return VN_OK;
}

// ---- Rows ----

// Returns the number of the new row, which is displayed on the next page.
int insertRowBefore(VnInstance& vantile, long before) {
  const long number = sendToWindow(vantile, VNM_INSERTROW, 0, before + 1);
  if (number <= 0) return int(number);

  // The row moves if the groups are sorted.
  const TrackedRow newRow(*viewOf(vantile).displayedRows(), number - 1);
  sortGroups(vantile);
  const std::optional<long> row = newRow.find(*viewOf(vantile).displayedRows());
  if (!row) return VNE_FAILED;
  if (!isOnPage(vantile, *row)) showPageBefore(vantile, *row + 1);
  return int(*row + 1);
}

int appendNewRow(VnInstance& vantile) {
  constexpr long atEnd = -1;
  const int number = insertRowBefore(vantile, atEnd);
  if (number > 0) showPageBefore(vantile, number);
  return number;
}

// What the page that was posted last says. Rows may move between the post and the action.
struct PostedPage {
  // The number of the current row on the page, or -1.
  long currentRow = -1;
  std::optional<std::string> sort{};
  AppliedContext applied{};
};

// Returns nullopt if the row that was current on the posted page is gone or unknown.
std::optional<long> findPostedRow(VnInstance& vantile) {
  const auto& posted = vantile.state.get<PostedPage>();
  if (posted.currentRow >= 0) return posted.applied.currentRow.find(*viewOf(vantile).displayedRows());

  // Without a row from the browser, only one that the user has seen may be deleted.
  const long row = currentRow(vantile);
  return posted.applied.hasCurrentRowNumbers && row >= 0 && isOnPage(vantile, row) ? std::optional(row) : std::nullopt;
}

int insertNewRow(VnInstance& vantile) {
  const long postedRow = vantile.state.get<PostedPage>().currentRow;
  return insertRowBefore(vantile, postedRow >= 0 ? findPostedRow(vantile).value_or(postedRow) : postedRow);
}

int deletePostedRow(VnInstance& vantile) {
  const std::optional<long> row = findPostedRow(vantile);
  if (!row || vantile.state.get<PostedPage>().applied.hasCurrentRowChanged) return VNE_BADROW;

  const int result = int(sendToWindow(vantile, VNM_DELETEROW, 0, *row + 1));
  keepPageOnRows(vantile);
  return result;
}

// ---- The database ----

// Returns the number of rows, or a negative code.
int retrieveAgain(VnInstance& vantile) {
  VnInstance& primary = primaryVantile(vantile);
  const long result = callForeign(vantile, [&] {
    const long oldRows = viewOf(primary).rows->idEpoch();
    const bool isComplete = retrievalOf(primary).startAgain() >= 0 && fetchRemainingRows(primary);
    if (isComplete) return viewOf(primary).rows->count();

    // The user would take a part of the new rows for all. If the owner has refused the retrieve, the old ones are still there.
    if (viewOf(primary).rows->idEpoch() != oldRows) discardRows(primary);
    return long(VNE_FAILED);
  });

  // The rows have been read, so the transaction need not hold locks any longer.
  if (rowCountOf(vantile) > 0) commitLentTransaction(vantile);
  keepPageOnRows(vantile);
  return int(result);
}

int retrieveRows(VnInstance& vantile) {
  const bool hasPage = pageStateOf(vantile).firstRow >= 0;
  if (!hasPage || isInQueryMode(vantile)) return VN_OK;
  const int result = retrieveAgain(vantile);

  // The user may go back to a page that still shows the discarded changes, and save it.
  if (result >= 0) vantile.state.get<IssuedPages>().release(IssuedPages::PendingChanges::lost);
  return result;
}

struct SentChanges {
  int result = VN_DONE;

  // The connection was lost during the COMMIT, so the database may have the changes.
  bool hasUnknownOutcome = false;
};

// The rows count as unmodified only after the commit, so that they keep their changes if it fails.
SentChanges sendChanges(VnInstance& vantile) {
  // An update that accepts the text by itself would also ask for a missing value in the current cell of the window. The person at the page
  // does not stand there, and could never save anything.
  constexpr bool ignoresTypedText = true;
  constexpr bool keepsChangeFlags = true;
  const bool isAccepted = acceptTypedTextInAllWindows(vantile);
  const int result = isAccepted ? int(sendToWindow(vantile, VNM_UPDATE, ignoresTypedText, keepsChangeFlags)) : int(VNE_FAILED);
  if (result < 0) {
    rollBackLentTransaction(vantile);
    return {result, connectionOf(primaryVantile(vantile)).failedUpdateMayBeStored};
  }

  const Transaction* const database = connectionOf(primaryVantile(vantile)).ownerTransaction;
  const std::shared_ptr<const platform::TransactionOutcome> outcome = database ? database->outcome() : nullptr;
  if (!commitLentTransaction(vantile)) return {VNE_FAILED, outcome && *outcome == platform::TransactionOutcome::unknown};

  acceptCommittedUpdate(vantile);
  return {};
}

int updateRows(VnInstance& vantile) {
  if (isInQueryMode(vantile)) return VN_OK;
  const VnInstance& primary = primaryVantile(vantile);
  if (!primary.table || !primary.table->isUpdatable()) return VNE_NOTEDITABLE;

  const SentChanges sent = sendChanges(vantile);
  retrieveAgain(vantile);

  // The user may go back to an older page and save it again. New rows that the database may have must not come twice.
  using enum IssuedPages::PendingChanges;
  vantile.state.get<IssuedPages>().release(sent.hasUnknownOutcome ? refused : sent.result < 0 ? lost : settled);
  return sent.result;
}

// ---- Sorting ----

// A function could run code of the application, read its settings, or keep the server busy. So could thousands of keys.
bool namesOnlyColumns(const VnSortList& sort) {
  constexpr std::size_t maxKeyCount = 20;
  return sort.keys.size() <= maxKeyCount && std::ranges::all_of(sort.keys, [](const VnSortKey& key) {
           const ExpressionPtr& expression = key.expression->expression;
           return expression && expression->kind() == NodeKind::column;
         });
}

int sortRows(VnInstance& vantile) {
  // A page posts the order that the Vantile has, until a script of the page sets another one.
  const VnInstance& primary = primaryVantile(vantile);
  const std::string oldOrder = primary.table ? primary.table->sort.source : "";
  const std::optional<std::string> order = vantile.state.get<PostedPage>().sort;
  if (order && *order != oldOrder) {
    AttributePool attributes;
    const std::optional<VnSortList> sort = parseSort(attributes, *order, *makeNameResolver(primary));
    if (sort && !namesOnlyColumns(*sort)) return VNE_BADARGUMENT;
    if (const Param result = sendToWindow(vantile, VNM_SETSORT, 0, platform::param(order->c_str())); result < 0) return int(result);
  }
  return int(sendToWindow(vantile, VNM_SORT));
}

// ---- The actions ----

// Some words have a meaning only within a context.
int refuse(VnInstance&) { return VNE_BADARGUMENT; }

struct Action {
  std::string_view name;
  int (*perform)(VnInstance& vantile);
  bool needsEditableColumn = false;
};

constexpr Action actions[] = {
    {"AppendRow", appendNewRow, true},
    {"DeleteRow", deletePostedRow, true},
    {"InsertRow", insertNewRow, true},
    {"ModifyRow", refuse},
    {"PageFirst", turnToFirstPage},
    {"PageLast", turnToLastPage},
    {"PageNext", turnToNextPage},
    {"PagePrior", turnToPriorPage},
    {"Retrieve", retrieveRows},
    {"Row", refuse},
    {"Sort", sortRows},
    {"SortString", refuse},
    {"Update", updateRows, true},
};

// Returns null for an unknown action.
const Action* findAction(std::string_view name) {
  const auto action = std::ranges::find_if(actions, [&](const Action& each) { return vm::equalsIgnoringAsciiCase(each.name, name); });
  return action != std::end(actions) ? &*action : nullptr;
}

int performUnlessForbidden(VnInstance& vantile, const Action& action) {
  return action.needsEditableColumn && tabStopCount(vantile) == 0 ? int(VNE_NOTEDITABLE) : action.perform(vantile);
}

// The last update that has succeeded. A double click posts the same page twice, and its user must not hear that somebody else has changed
// the rows.
struct SavedPage {
  std::string context;
  long rowsVersion = -1;
};

bool isAlreadySaved(VnInstance& vantile, const Action* action, std::string_view context) {
  const auto& saved = vantile.state.get<SavedPage>();
  return action && action->perform == updateRows && saved.context == context && saved.rowsVersion == viewOf(vantile).rows->version();
}

// The whole context is read before anything changes.
int applyPostedPage(VnInstance& vantile, std::string_view contextText) {
  const std::optional<Context> context = readContext(vantile, contextText);
  if (!context) return VNE_BADARGUMENT;

  const AppliedContext applied = applyContext(vantile, *context);
  if (applied.refusedRow) showRow(vantile, *applied.refusedRow);
  if (applied.result == VN_OK) vantile.state.get<PostedPage>() = {context->currentRow, context->sort, applied};
  return applied.result;
}

}  // namespace

bool usesDatabase(std::string_view name) {
  const Action* const action = findAction(name);
  return action && (action->perform == retrieveRows || action->perform == updateRows);
}

int performAction(VnInstance& vantile, std::string_view name, std::string_view contextText) {
  const UnattendedScope unattended;
  const Action* const action = findAction(name);

  // Pages count all rows. The windows of a server may be too small to ask for them.
  fetchRemainingRows(vantile);

  const bool discardsChanges = action && action->perform == retrieveRows;
  const bool bringsChanges = !contextText.empty() && !discardsChanges && !isAlreadySaved(vantile, action, contextText);
  int result = bringsChanges ? applyPostedPage(vantile, contextText) : int(VN_OK);
  if (name.empty()) return result;

  constexpr int refusal = 1;
  if (result == VN_OK && notify(vantile, htmlAction, name) == refusal) result = VNE_ACTIONREFUSED;
  if (result == VN_OK) result = action ? performUnlessForbidden(vantile, *action) : int(VNE_BADARGUMENT);
  vantile.state.get<PostedPage>().sort.reset();
  if (action && action->perform == updateRows && result == VN_DONE)
    vantile.state.get<SavedPage>() = {std::string(contextText), viewOf(vantile).rows->version()};
  return result;
}

}  // namespace vn::html
