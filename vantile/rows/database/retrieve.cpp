#include "vantile/rows/database/retrieve.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/cursor.h"
#include "platform/window/typeahead.h"
#include "vantile/expr/aggregateslots.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/blobsql.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/prompts.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/typingwindow.h"

namespace vn {

namespace {

constexpr long unlimitedRows = std::numeric_limits<long>::max();

bool countsPages(const Expression& expression) {
  bool isFound = expression.code() == OpCode::pageCount;
  forEachChild(expression, [&](const Expression& operand) { isFound = isFound || countsPages(operand); });
  return isFound;
}

// In a letter the number is that of the current row's own pages.
bool showsPageCount(const VnInstance& vantile) {
  bool isFound = false;
  forEachExpression(vantile, [&](const Expression& expression) { isFound = isFound || countsPages(expression); });
  return isFound && vantile.processing != richTextStyle;
}

bool hasDataSource(const VnInstance& vantile) {
  if (!vantile.table) return false;
  return !retrieveStatementOf(*vantile.table).empty() || !vantile.table->unbound.empty() || vantile.processing == compositeStyle;
}

// Returns 0 if no window displays the rows.
long rowsInLargestWindow(Rows& rows) {
  long count = 0;
  rows.notifyListeners([&](RowsListener& listener) { count = std::max(count, listener.rowsThatFit()); });
  return count;
}

// Without a current cell, the beginning of what the user types would be lost, and the rest would become the text of the first cell.
bool isFirstCellAwaited(Rows& displayedRows) {
  bool isAwaited = false;
  displayedRows.notifyListeners([&](RowsListener& listener) {
    const auto* const window = dynamic_cast<const TypingWindow*>(&listener);
    isAwaited = isAwaited || (window && window->awaitsFirstCell());
  });
  return isAwaited;
}

long batchSize(VnInstance& vantile) {
  const VnTable& table = *vantile.table;
  if (!table.retrieveAsNeeded || !table.sort.keys.empty() || filterOf(table) || displayNeedsAllRows(vantile)) return unlimitedRows;

  // In query mode the window displays the criteria, and the rows only later.
  const View& view = viewOf(vantile);
  const long count = std::max(rowsInLargestWindow(*view.rows), view.criteria ? rowsInLargestWindow(*view.criteria) : 0);
  return count > 0 ? count : unlimitedRows;
}

// Returns the rows that a retrieve fills: the Vantile's own, or those from which it derives them. The latter may not exist yet.
std::shared_ptr<Rows> fetchedRowsOf(VnInstance& vantile) {
  DerivedRows* const derived = derivedRowsOf(vantile);
  VnInstance* const holder = derived ? derived->source() : &vantile;
  return holder ? viewOf(*holder).rows : nullptr;
}

void discardFetchedRows(VnInstance& vantile) {
  DerivedRows* const derived = derivedRowsOf(vantile);
  derived ? derived->discardSourceRows() : discardRows(vantile);
}

// `keptRows` dates from before the retrieve. It is nullopt if there were no rows, and the window then starts at the first of the new ones.
// Returns false if the displayed rows cannot be derived from the fetched ones.
bool presentFetchedRows(VnInstance& vantile, const std::optional<RowMapping>& keptRows) {
  if (DerivedRows* const derived = derivedRowsOf(vantile)) return derived->derive();

  if (keptRows) {
    arrangeReceivedRows(vantile, *keptRows);
  } else {
    arrangeCompleteRows(vantile);
  }
  return true;
}

}  // namespace

std::vector<DbValue> valuesForExpressions(const RetrieveArguments& arguments, std::size_t declaredCount) {
  std::vector<DbValue> values;
  for (std::size_t i = 0; i < declaredCount; i++) values.push_back(arguments[i].isList ? DbValue() : arguments[i].values[0]);
  return values;
}

void prepareRetrieve(Transaction& database, const VnTable& table, const std::string& sql) {
  if (table.procedure.empty()) {
    database.prepare(sql);
  } else {
    const ProcedureCall call = parseProcedureCall(sql);
    database.prepareProc(call.sql, call.resultSet);
  }
}

std::optional<RetrieveTarget> bindRetrievedRows(std::span<const DbColumnInfo> result, VnInstance& vantile, std::shared_ptr<Rows> ownRows) {
  DerivedRows* const derived = derivedRowsOf(vantile);
  if (!derived && returnsDestroyedColumn(result, *vantile.table)) return std::nullopt;

  VnInstance& holder = derived ? derived->makeSourceFor(result) : vantile;
  VnTable& table = *holder.table;
  auto bindings = derived ? bindWholeResult(result, table) : bindResult(result, table, dataColumnsOf(table));
  if (!bindings) return std::nullopt;
  return RetrieveTarget{derived ? viewOf(holder).rows : ownRows, std::move(*bindings), int(table.columns.size())};
}

Retrieval& retrievalOf(VnInstance& vantile) {
  if (!vantile.state.find<Retrieval>()) vantile.state.set(std::make_shared<Retrieval>(vantile));
  return *vantile.state.find<Retrieval>();
}

bool displayNeedsAllRows(const VnInstance& vantile) {
  const bool hasFlatRows = vantile.detail.height == 0 && vantile.processing != richTextStyle;
  return !vantile.groups.empty() || vantile.objectCount(VnObjectType::graph) > 0 || vantile.objectCount(VnObjectType::crosstab) > 0 ||
         vantile.objectCount(VnObjectType::report) > 0 || hasFlatRows || !assignAggregateSlots(vantile).empty() || showsPageCount(vantile);
}

bool hasRemainingRows(VnInstance& vantile) {
  return !isInQueryMode(vantile) && retrievalOf(primaryVantile(vantile)).state() == Retrieval::pending;
}

bool fetchMoreRows(VnInstance& vantile) {
  return callForeign(vantile, [&] { return retrievalOf(primaryVantile(vantile)).fetchMore(); });
}

bool fetchRemainingRows(VnInstance& vantile) {
  Retrieval& retrieval = retrievalOf(primaryVantile(vantile));
  return retrieval.state() == Retrieval::idle || callForeign(vantile, [&] { return retrieval.fetchRemaining(); });
}

void dropRemainingRows(VnInstance& vantile) {
  callForeign(vantile, [&] { retrievalOf(primaryVantile(vantile)).finish(); });
}

void discardRows(VnInstance& vantile) {
  dropRemainingRows(vantile);
  forgetCommittedUpdate(primaryVantile(vantile));
  viewOf(vantile).rows->clear();
  notifyRowsListeners(vantile, [](RowsListener& listener) { listener.rowsReplaced(); });
}

long Retrieval::start(RetrieveArguments arguments, bool yields) {
  acceptTypedCriterion(vantile_);
  if (state() == fetching || connectionOf(vantile_).isUpdating() || !hasDataSource(vantile_)) return VNE_FAILED;
  const bool willAskUser = arguments.empty() && promptsFor(vantile_);
  if (const auto problem = checkRetrieveArguments(arguments, vantile_.table->arguments); problem && !willAskUser) {
    showMessageBox(vantile_, *problem);
    return VNE_FAILED;
  }
  if (!prepareToStart(arguments)) {
    letWindowsFetch();
    return VNE_FAILED;
  }
  lastArguments_ = arguments;

  const platform::WaitCursor waitCursor;
  yields_ = yields;
  isCancelled_ = false;
  const std::shared_ptr<const Rows> rows = viewOf(vantile_).rows;
  const auto batch = std::make_shared<Batch>();
  batch->isFirst = true;
  if (rows->count() > 0) batch->keptRows.emplace(*rows);
  batch_ = batch;

  step_ = Step::reading;
  const bool isFetched = openResultSet(arguments) && fetchRows(batchSize(vantile_));
  const bool succeeded = batch->hasEnded ? hasLastBatchSucceeded_ : completeFirstBatch(isFetched);

  letWindowsFetch();

  // In query mode the window displays none of the new rows, but its expressions may read the new arguments.
  if (const std::shared_ptr<Rows> criteria = viewOf(vantile_).criteria) {
    criteria->invalidateDerivedValues();
    notifyDisplayListeners(vantile_, [](RowsListener& listener) { listener.rowsAppended(); });
  }
  return succeeded ? viewOf(vantile_).rows->count() : long(VNE_FAILED);
}

// The first rows can change the scroll bars, and the owner can change the layout when a retrieve starts, so that more rows fit into a
// window. Now that more can be fetched, the windows check.
void Retrieval::letWindowsFetch() {
  if (step_ == Step::pending) notifyRowsListeners(vantile_, [](RowsListener& listener) { listener.rowsAppended(); });
}

// Sends VNN_RETRIEVESTART and asks the user for what is missing. Unless one of them cancels, this ends an earlier retrieve and
// returns true. Otherwise the rows stay as they are, and so does an earlier retrieve that has more to fetch.
bool Retrieval::prepareToStart(RetrieveArguments& arguments) {
  const Step previousStep = std::exchange(step_, Step::askingOwner);
  const int reply = notify(vantile_, retrieveStart);
  if (reply == VNR_RETRIEVE_CANCEL) {
    step_ = previousStep;
    return false;
  }

  step_ = Step::askingUser;
  if (!askForMissingArguments(arguments) || !askForCriteria(arguments)) {
    step_ = previousStep;
    notifyEnd();
    return false;
  }

  const bool keepsRows = reply != VNR_RETRIEVE_REPLACE;
  if (previousStep == Step::pending && !endEarlierRetrieve(keepsRows)) {
    becomeIdle();
    return false;
  }

  step_ = Step::arranging;
  if (!keepsRows) discardFetchedRows(vantile_);
  return true;
}

// Rows that are kept must be complete before others follow them. Returns false if the database fails.
bool Retrieval::endEarlierRetrieve(bool keepsRows) {
  step_ = Step::pending;
  const bool succeeded = !keepsRows || fetchMore(/*all=*/true);
  finish();
  return succeeded;
}

bool Retrieval::askForMissingArguments(RetrieveArguments& arguments) {
  if (!arguments.empty() || !vantile_.table || vantile_.table->arguments.empty()) return true;

  Prompts* const prompts = promptsFor(vantile_);
  std::optional<RetrieveArguments> entered = prompts ? prompts->arguments(vantile_, vantile_.table->arguments) : std::nullopt;
  if (entered) arguments = std::move(*entered);
  return entered.has_value();
}

// Lets the user add criteria to the statement if the definition asks for that. Returns false if the user cancels or cannot be asked.
bool Retrieval::askForCriteria(const RetrieveArguments& arguments) {
  restrictedSql_.reset();
  const bool isDialogWanted = vantile_.table && std::ranges::any_of(vantile_.table->columns, &VnColumn::criteriaDialog);
  if (!isDialogWanted || !vantile_.table->procedure.empty() || checkRetrieveArguments(arguments, vantile_.table->arguments)) return true;

  const DatabaseHandle database = connectDatabase(vantile_);
  if (!database || !vantile_.table) return false;

  // A statement that cannot be built is reported when it should run.
  const std::optional<std::string> sql = buildRetrieveSql(vantile_, arguments, *database);
  if (!sql) return true;

  Prompts* const prompts = promptsFor(vantile_);
  if (prompts) restrictedSql_ = prompts->criteria(vantile_, *sql);
  return restrictedSql_.has_value();
}

bool Retrieval::fetchMore(bool all) {
  if (step_ != Step::pending) return false;
  step_ = Step::reading;
  batch_ = std::make_shared<Batch>();

  const platform::WaitCursor waitCursor;
  const bool succeeded = fetchRows(all ? unlimitedRows : batchSize(vantile_));
  step_ = Step::arranging;
  arrangeAppendedRows(vantile_);
  endBatch(succeeded);
  return succeeded;
}

bool Retrieval::fetchRemaining() {
  // The rows that the owner still has while it is asked for a new retrieve can be the first ones of an earlier one.
  const bool hasEarlierResult = (step_ == Step::askingOwner || step_ == Step::askingUser) && database_;
  if (hasEarlierResult || !finishRunningBatch()) return false;
  return step_ != Step::pending || fetchMore(/*all=*/true);
}

bool Retrieval::finishRunningBatch() {
  if (step_ != Step::dispatching) return step_ != Step::reading && step_ != Step::finishing;

  const platform::WaitCursor waitCursor;
  step_ = Step::finishing;
  return completeFirstBatch(fetchRestOfBatch());
}

void Retrieval::cancel() {
  isCancelled_ = true;
  // This interrupts the database if the call comes while the driver is waiting for it.
  if (isReceivingRows()) database_->cancel();
  finish();
}

void Retrieval::finish() {
  if (step_ == Step::pending) becomeIdle();
}

// Returns whether the batch has succeeded.
bool Retrieval::completeFirstBatch(bool isFetched) {
  step_ = Step::arranging;
  const bool succeeded = presentFetchedRows(vantile_, batch_->keptRows) && isFetched;
  batch_->keptRows.reset();
  endBatch(succeeded);
  return succeeded;
}

void Retrieval::endBatch(bool succeeded) {
  batch_->hasEnded = true;
  hasLastBatchSucceeded_ = succeeded;
  if (succeeded && database_ && !isCancelled_)
    step_ = Step::pending;
  else
    becomeIdle();
}

void Retrieval::becomeIdle() {
  if (const DatabaseHandle database = std::exchange(database_, {})) database->cancel();
  filledRows_ = nullptr;
  batch_ = nullptr;
  step_ = Step::idle;
  notifyEnd();
}

void Retrieval::notifyEnd() {
  const Rows& rows = *viewOf(vantile_).rows;
  notify(vantile_, retrieveEnd, rows.count() + rows.count(Rows::filtered));
}

// Here and below, a local copy of the handle keeps the connection alive in case foreign code destroys the Vantile, and this object with it.
void Retrieval::reportFailure(Message reason) {
  const DatabaseHandle database = std::exchange(database_, {});
  reportSelectError(vantile_, *database, reason, sql_);
}

bool Retrieval::openResultSet(const RetrieveArguments& arguments) {
  // The owner can change the definition in every notification, so the earlier checks are repeated after each.
  const auto isStillPossible = [&] { return hasDataSource(vantile_) && !checkRetrieveArguments(arguments, vantile_.table->arguments); };
  if (!isStillPossible()) return false;
  const auto announceStart = [&] {
    notifyRowsListeners(vantile_, [](RowsListener& listener) { listener.retrieveStarting(); });
    return !isCancelled_ && isStillPossible();
  };
  View& view = viewOf(vantile_);
  view.arguments = valuesForExpressions(arguments, vantile_.table->arguments.size());

  if (retrieveStatementOf(*vantile_.table).empty()) {
    // A composite Vantile needs one row, on which its nested reports are placed.
    if (vantile_.processing == compositeStyle) appendValues(*view.rows, {});
    return announceStart();
  }

  const DatabaseHandle database = connectDatabase(vantile_);
  if (!database || !isStillPossible()) return false;
  database_ = database;

  const auto sql = restrictedSql_ ? std::exchange(restrictedSql_, {}) : buildRetrieveSql(vantile_, arguments, *database);
  sql_ = sql.value_or(retrieveStatementOf(*vantile_.table));
  if (!sql) {
    reportFailure(Message::invalidSelectArguments);
    return false;
  }
  return previewSql(vantile_, VNQ_RETRIEVE, VNK_SELECT, sql_) == VNR_SQL_SEND && !isCancelled_ && announceStart() && executeStatement();
}

bool Retrieval::executeStatement() {
  // If the application gets control while the result set is open, its connection must stay free, so the rows come through a second one.
  if (!database_.isOwned() && (yields_ || batchSize(vantile_) != unlimitedRows)) {
    // A procedure may change data, and the owner must be able to roll that back.
    const bool isReady = vantile_.table->procedure.empty() || database_->beginUnlessAutoCommit();
    const DatabaseHandle cursor = DatabaseHandle::owning(isReady ? database_->sibling() : nullptr);
    if (!cursor) {
      reportFailure(Message::selectError);
      return false;
    }
    database_ = cursor;
  }

  const DatabaseHandle database = database_;
  prepareRetrieve(*database, *vantile_.table, sql_);
  const bool isExecuted = callForeign(vantile_, [&] { return database->describe() && database->execute(); });
  if (isCancelled_) return false;
  if (!isExecuted) {
    reportFailure(Message::selectError);
    return false;
  }

  auto target = bindRetrievedRows(database->columns(), vantile_, viewOf(vantile_).rows);
  if (!target) {
    database_ = {};
    reportColumnMismatch(vantile_, *database, *vantile_.table, dataColumnsOf(*vantile_.table), sql_);
    return false;
  }
  bindings_ = std::move(target->bindings);
  boundColumnCount_ = target->columnCount;
  filledRows_ = std::move(target->rows);
  filledIdEpoch_ = filledRows_->idEpoch();
  return true;
}

// Returns false after a database error. If the rows have run out or the fetch was cancelled, `database_` is empty afterwards.
bool Retrieval::fetchRows(long maxCount) {
  if (!database_) return true;

  // A window that needs all rows is still to show the first ones early.
  constexpr long maxRowsBeforeProgress = 100;
  batch_->nextProgressCount = filledRows_->count() + std::clamp(rowsInLargestWindow(*filledRows_), 1L, maxRowsBeforeProgress);
  batch_->remainingCount = maxCount;
  return fetchRestOfBatch();
}

bool Retrieval::fetchRestOfBatch() {
  const DatabaseHandle database = database_;
  const LifetimeToken lifetime = lifetimeOf(vantile_);
  const std::shared_ptr<Rows> rows = filledRows_;
  const std::shared_ptr<Batch> batch = batch_;

  // Between two rows or two batches the owner may have discarded the rows, changed the columns, or made the Vantile display another one's
  // rows.
  const auto rowsStillMatch = [&] {
    const bool areSameRows = fetchedRowsOf(vantile_) == rows && rows->idEpoch() == filledIdEpoch_;
    return areSameRows && &primaryVantile(vantile_) == &vantile_ && rows->columnCount() == boundColumnCount_;
  };
  bool wantsMore = !isCancelled_ && rowsStillMatch();

  // The owner does not know the row yet after which the message was dispatched.
  if (wantsMore && step_ == Step::finishing)
    wantsMore = notify(vantile_, retrieveRow, rows->count()) == 0 && !isCancelled_ && rowsStillMatch();

  std::optional<BlobAccess> blobs = blobAccessFor(vantile_, *database);
  std::vector<Cell> cells(static_cast<std::size_t>(boundColumnCount_));
  while (wantsMore) {
    if (batch->remainingCount == 0) return true;

    // This is callForeign by hand, which saves obtaining the token for every row.
    const bool hasRow = database->fetch();
    if (lifetime.expired()) throw VantileGone{};
    if (isCancelled_) break;
    if (!hasRow && database->returnCode() != dbNoMoreRows) {
      reportFailure(Message::selectError);
      return false;
    }
    if (!hasRow) {
      database_ = {};
      return true;
    }

    readResultRow(database->columns(), bindings_, cells);
    const bool hasBlobs = !blobs || callForeign(vantile_, [&] { return blobs->read(*database, cells); });
    rows->append(cells);
    batch->remainingCount--;
    if (isCancelled_) break;
    if (!hasBlobs) {
      sql_ = blobs->sql();
      reportFailure(Message::selectError);
      return false;
    }
    if (!yields_) continue;

    wantsMore = yieldAfterRow(*rows);
    if (batch->hasEnded) return hasLastBatchSucceeded_;
    wantsMore = wantsMore && rowsStillMatch();
  }

  database->cancel();
  database_ = {};
  return true;
}

// Gives the application control. Returns false if it wants no more rows.
bool Retrieval::yieldAfterRow(const Rows& rows) {
  // The windows learn of the rows when they are full and whenever the number has doubled, because each time they lay out all rows.
  const long count = rows.count();
  if (count >= batch_->nextProgressCount && &rows == viewOf(vantile_).rows.get()) {
    batch_->nextProgressCount = count * 2;
    notifyRowsListeners(vantile_, [](RowsListener& listener) { listener.rowsAppended(); });
  }

  // All other fetches are made in the middle of a scroll, key or button message, and further input must not overtake that message.
  if (batch_->isFirst && step_ == Step::reading && !dispatchMessages()) return false;
  return !isCancelled_ && notify(vantile_, retrieveRow, count) == 0 && !isCancelled_;
}

// Returns false if the application quits, or if a handler has finished the batch.
bool Retrieval::dispatchMessages() {
  const std::shared_ptr<const Batch> batch = batch_;
  step_ = Step::dispatching;
  const auto keysMustWait = [displayed = viewOf(vantile_).displayedRows()] { return isFirstCellAwaited(*displayed); };
  const bool isQuitting = !callForeign(vantile_, [&] { return platform::pumpMessagesExceptKeys(keysMustWait); });
  if (batch->hasEnded) return false;

  step_ = Step::reading;
  return !isQuitting;
}

}  // namespace vn
