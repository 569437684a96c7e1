#pragma once
// Fetches a Vantile's rows from the database.
//
// With "retrieve.asneeded=yes" a retrieve stops as soon as the windows are full, and stays pending until they ask for more. The owner gets
// VNN_RETRIEVEEND exactly once, when the retrieve becomes idle again. Every function here may throw VantileGone.

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/resultbinding.h"
#include "vantile/rows/sql/retrievesql.h"
#include "vantile/rows/store/rowslistener.h"

namespace vn {

class Retrieval {
 public:
  enum State {
    idle,
    // `start` or `fetchMore` is running. If the owner calls either of them meanwhile, the call is refused.
    fetching,
    // A retrieve as needed has left its result set open.
    pending
  };

  explicit Retrieval(VnInstance& vantile) : vantile_(vantile) {}

  State state() const {
    if (step_ == Step::idle) return idle;
    return step_ == Step::pending ? pending : fetching;
  }

  // Returns whether the rows that `start` itself fetches are still coming. They will be sorted and filtered at the end.
  bool isFetchingFirstBatch() const { return state() == fetching && batch_ && batch_->isFirst; }

  // Returns whether `start` or `fetchMore` is in the middle of a result set.
  bool isReceivingRows() const { return state() == fetching && database_; }

  // Returns whether an update has to wait for the end of `start` or `fetchMore`. While the owner is still being asked whether to retrieve,
  // it may save the changes that would be discarded. A user may save between two rows, which finishes the batch first.
  bool blocksUpdates() const { return state() == fetching && step_ != Step::askingOwner && step_ != Step::dispatching; }

  // Runs the definition's statement. If `yields` is true, waiting window messages are dispatched and VNN_RETRIEVEROW is sent after each
  // row. A message whose handler needs all rows gets them by fetchRemaining. Returns the number of rows in the primary buffer, even if the
  // fetch was cancelled halfway, or VNE_FAILED. If there are no arguments although the table declares some, the user is asked for them.
  long start(RetrieveArguments arguments, bool yields);

  // Runs the statement again with the arguments of the last retrieve.
  long startAgain() { return start(lastArguments_, /*yields=*/false); }

  // Continues a pending retrieve with another windowful of rows, or with all the rest. The rows are appended, so the windows keep their
  // place. Returns false if no retrieve is pending or the fetch fails. If the rows that the result fills have been discarded, the retrieve
  // ends without adding any.
  bool fetchMore(bool all = false);

  // Fetches all rows that are still to come. Returns false if the database fails, or if the call comes from within a fetch, for example
  // from the owner's handler of VNN_RETRIEVEROW. Only the handler of a window message that `start` dispatches between two rows gets them.
  bool fetchRemaining();

  // Fetches and arranges the rest of the batch if a window message is being dispatched between two rows. `start` then returns without
  // fetching more. Returns false under the same conditions as fetchRemaining.
  bool finishRunningBatch();

  // Ends the retrieve in any state. The rows fetched so far stay.
  void cancel();

  // Gives up the remaining rows of a pending retrieve. In any other state it does nothing.
  void finish();

 private:
  // What the retrieve is doing. All steps but the first and the last are parts of `start` or `fetchMore`:
  // start: idle|pending -> askingOwner -> askingUser -> arranging -> reading <-> dispatching (-> finishing) -> arranging -> pending|idle
  // fetchMore: pending -> reading -> arranging -> pending|idle
  enum class Step {
    idle,

    // The owner decides whether to retrieve, and the user enters what is missing. An earlier result may still be open.
    askingOwner,
    askingUser,

    reading,

    // `start` dispatches window messages between two rows.
    dispatching,

    // The handler of such a message has called finishRunningBatch, which reads the rest.
    finishing,

    // The rows of the batch are sorted, filtered and displayed, or those from before are discarded.
    arranging,

    pending
  };

  // The rows that one call of `start` or `fetchMore` fetches. These functions hold the batch, and learn from it that the handler of a
  // window message has finished it for them.
  struct Batch {
    // Whether the batch is that of `start`.
    bool isFirst = false;
    bool hasEnded = false;

    // How many rows may still be fetched.
    long remainingCount = 0;

    // A yielding retrieve notifies the listeners again when there are this many rows.
    long nextProgressCount = 0;

    // Where the rows from before `start` were, which keeps them alive. It is empty if there were none.
    std::optional<RowMapping> keptRows{};
  };

  // The parts of a retrieve. Those with a result return false if the retrieve must not go on.
  bool prepareToStart(RetrieveArguments& arguments);
  bool endEarlierRetrieve(bool keepsRows);
  bool askForMissingArguments(RetrieveArguments& arguments);
  bool askForCriteria(const RetrieveArguments& arguments);
  bool openResultSet(const RetrieveArguments& arguments);
  bool executeStatement();
  bool fetchRows(long maxCount);
  bool fetchRestOfBatch();
  bool yieldAfterRow(const Rows& rows);
  bool dispatchMessages();
  void reportFailure(Message reason);
  bool completeFirstBatch(bool isFetched);
  void endBatch(bool succeeded);
  void letWindowsFetch();
  void becomeIdle();
  void notifyEnd();

  VnInstance& vantile_;
  RetrieveArguments lastArguments_;
  bool yields_ = false;

  Step step_ = Step::idle;
  bool isCancelled_ = false;

  // The last batch. It is null while the retrieve is idle.
  std::shared_ptr<Batch> batch_;

  // A handler that finishes the batch of `start` can fetch another one, which then decides whether `start` succeeds.
  bool hasLastBatchSucceeded_ = false;

  // The handle is empty as soon as no more rows can come.
  DatabaseHandle database_;
  std::string sql_;

  // The statement with the criteria that the user has just specified for it.
  std::optional<std::string> restrictedSql_;
  std::vector<ColumnBinding> bindings_;
  int boundColumnCount_ = 0;

  // The rows that the open result fills, with their Rows::idEpoch, which changes when they are discarded.
  std::shared_ptr<Rows> filledRows_;
  long filledIdEpoch_ = 0;
};

Retrieval& retrievalOf(VnInstance& vantile);

// Returns whether the definition has anything, such as groups, sums, graphs or the number of pages, that is wrong until all rows are there.
bool displayNeedsAllRows(const VnInstance& vantile);

// ---- Rows that have not come yet ----
//
// The open result of a retrieve as needed belongs to the rows that it fills. Whatever needs all of them, sorts or filters them, or adds
// others behind them must call `fetchRemainingRows` first. Whatever discards them calls `dropRemainingRows`.
// If the Vantile shows the rows of another one, these functions work on the retrieve of that one.

// Returns whether more rows can follow the displayed ones. None can follow the criteria of query mode.
bool hasRemainingRows(VnInstance& vantile);

// Fetches another windowful, or all the rest if a window needs them. Returns false if there are none or the database fails.
bool fetchMoreRows(VnInstance& vantile);

// Returns false if the database fails, or if the call comes from within a fetch, as Retrieval::fetchRemaining describes.
bool fetchRemainingRows(VnInstance& vantile);

void dropRemainingRows(VnInstance& vantile);

// Ends a retrieve that has not brought all rows yet, and empties all three buffers.
void discardRows(VnInstance& vantile);

// Where the rows of a result go.
struct RetrieveTarget {
  std::shared_ptr<Rows> rows;
  std::vector<ColumnBinding> bindings;
  int columnCount;
};

// The target is `ownRows`, or a new source if the Vantile derives its rows. Returns nullopt if the result does not match the table.
std::optional<RetrieveTarget> bindRetrievedRows(std::span<const DbColumnInfo> result, VnInstance& vantile, std::shared_ptr<Rows> ownRows);

// Gives the connection a statement that buildRetrieveSql has made for this table.
void prepareRetrieve(Transaction& database, const VnTable& table, const std::string& sql);

// Converts the first `declaredCount` arguments for View::arguments. Expressions cannot use a list, so it becomes null.
std::vector<DbValue> valuesForExpressions(const RetrieveArguments& arguments, std::size_t declaredCount);

}  // namespace vn
