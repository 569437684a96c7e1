#pragma once
// A Vantile's connection to the database, and the notifications that retrieve, reselect and update have in common.
//
// The application either lends a Transaction with vnSetTrans, and then commits by itself, or gives connection settings, with which the
// Vantile opens and closes its own connection for each operation.

#include <memory>
#include <string>
#include <utility>

#include "hostapi/database/transaction.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/messages.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/rows.h"

namespace vn {

struct ConnectionState {
  // The connection that the application has lent, or null.
  Transaction* ownerTransaction = nullptr;
  Transaction::Settings ownSettings{};

  // The owner can read these during VNN_SQLPREVIEW and VNN_DATABASEERROR, and replace `sql` during the former. At other times they are
  // empty.
  std::string sql{};
  std::string errorText{};
  int errorCode = 0;

  // The row whose statement is being sent, counted from 1, or 0.
  long row = 0;
  Rows::Buffer buffer = Rows::primary;

  // While an update is sending statements, this is the connection that it uses. Otherwise it is null.
  Transaction* updateTransaction = nullptr;
  bool isUpdateCancelled = false;

  // Whether the database has changes of the last update although that has failed, or may have them, because the connection was lost during
  // the COMMIT.
  bool failedUpdateMayBeStored = false;

  bool isUpdating() const { return updateTransaction != nullptr; }
};

// The first call creates the state; it does not open a connection.
ConnectionState& connectionOf(VnInstance& vantile);

// Points to a lent connection, or to one that the Vantile has opened and that is closed with the last copy of the handle.
class DatabaseHandle {
 public:
  DatabaseHandle() = default;
  static DatabaseHandle borrowing(Transaction* transaction) { return {transaction, nullptr}; }
  static DatabaseHandle owning(const std::shared_ptr<Transaction>& transaction) { return {transaction.get(), transaction}; }

  // Returns whether the Vantile has opened the connection, and is therefore responsible for its transaction.
  bool isOwned() const { return owned_ != nullptr; }

  explicit operator bool() const { return transaction_ != nullptr; }
  Transaction& operator*() const { return *transaction_; }
  Transaction* operator->() const { return transaction_; }

 private:
  DatabaseHandle(Transaction* transaction, std::shared_ptr<Transaction> owned) : transaction_(transaction), owned_(std::move(owned)) {}

  Transaction* transaction_ = nullptr;
  std::shared_ptr<Transaction> owned_;
};

// What happens to uncommitted work when the Vantile closes its own connection.
enum class OnDisconnect { commit, rollBack };

// Returns the lent connection or opens one. If there is neither a connection nor settings, the owner gets VNN_NOTRANSACTION and may supply
// a connection. On failure the error is reported and the handle is empty.
DatabaseHandle connectDatabase(VnInstance& vantile, OnDisconnect onDisconnect = OnDisconnect::commit);

// Returns whether the lent transaction has changes that are not committed yet.
bool hasUncommittedChanges(VnInstance& vantile);

// These end the lent transaction, if there is one. A connection that the Vantile opens itself ends its transaction when it closes. A failed
// commit is rolled back and reported like any other database error, and then this returns false.
bool commitLentTransaction(VnInstance& vantile);
void rollBackLentTransaction(VnInstance& vantile);

// While such an object exists, a message box opens only after the lent transaction has been rolled back, so that nobody has to wait for its
// locks until the user has read the message. Use it where the message means that an update has failed. Changes that the application takes
// for saved stay.
class RollbackBeforeMessage {
 public:
  // `hadChanges` is the result of hasUncommittedChanges before the update. The application does not know that the failure undoes these
  // changes too, so it can no longer commit the transaction.
  RollbackBeforeMessage(VnInstance& vantile, bool hadChanges);

 private:
  BeforeMessageBox beforeMessageBox_;
};

// Sends VNN_SQLPREVIEW and returns the reply. The owner may replace `sql`.
int previewSql(VnInstance& vantile, VnSqlRequest request, VnSqlKind kind, std::string& sql);

// Records the failure in the lent connection, sends VNN_DATABASEERROR, and shows `text` in a message box unless the owner has handled the
// error.
void reportDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql,
                         Message title = Message::vantileError);

// Reports that the Vantile lacks some of its rows or columns for a reason that the database does not know.
void reportIncompleteRows(VnInstance& vantile, const std::string& reason);

// Cancels a SELECT that has failed and reports `reason`. Message::selectError is completed with the database's own code and text.
void reportSelectError(VnInstance& vantile, Transaction& database, Message reason, const std::string& sql,
                       Message title = Message::vantileError);

}  // namespace vn
