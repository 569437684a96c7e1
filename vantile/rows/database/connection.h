#pragma once
// Where rows come from and go to.

#include <memory>
#include <string>

#include "hostapi/database/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/record/messages.h"
#include "vantile/rows/store/rows.h"

namespace vn {

struct ConnectionState {
  Transaction* ownerTransaction = nullptr;
  Transaction::Settings ownSettings{};  // without a given one an own is opened for each retrieve and update

  // What an owner may ask for while it is told of a statement or an error, and may replace while it looks at a statement.
  std::string sql{}, errorText{};
  int errorCode = 0;
  Rows::Buffer buffer = Rows::primary;
  long row = 0;  // whose statement is sent, from 1; 0: none is
  bool isUpdating = false;
};
ConnectionState& connectionOf(VnInstance& vantile);  // `vnSetTrans`, `vnSetDBvendor` and the others

using DatabaseHandle = std::shared_ptr<Transaction>;  // the given one, or an own that ends with its last user
enum class OnDisconnect { commit, rollBack };         // what happens to the work of an own one that ends without a commit
DatabaseHandle connectDatabase(VnInstance& vantile, OnDisconnect work = OnDisconnect::commit);  // null: it failed, and that was told
inline bool isOwn(const DatabaseHandle& database) { return database.use_count() > 0; }

enum SqlRequest { retrieving = 1, reselecting, updating };
enum StatementKind { selects = 1, inserts, deletes, updates };
int previewSql(VnInstance& vantile, SqlRequest request, StatementKind kind,
               std::string& sql);  // what the owner answers; it may change the text

// Tells the owner, and the person unless the owner has dealt with it.
void reportDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql,
                         Message title = Message::vantileError);
// The same for a SELECT that has failed, which is broken off.
void reportSelectError(VnInstance& vantile, Transaction& database, Message text, const std::string& sql,
                       Message title = Message::vantileError);

}  // namespace vn
