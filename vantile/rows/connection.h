#pragma once
// Where rows come from and go to.

#include <memory>
#include <string>

#include "hostapi/transaction.h"
#include "vantile/record/instance.h"
#include "vantile/record/messages.h"
#include "vantile/rows/rows.h"

namespace vn {

struct Connection {
  Transaction* given = nullptr;
  Transaction::Settings own{};  // without a given one an own is opened for each retrieve and update

  // What an owner may ask for while it is told of a statement or an error, and may replace while it looks at a statement.
  std::string sql{}, errorText{};
  int errorCode = 0;
  Rows::Buffer buffer = Rows::primary;
  long row = 0;  // whose statement is sent, from 1; 0: none is
  bool isUpdating = false;
};
Connection& connectionOf(VnInstance& vantile);  // `vnSetTrans`, `vnSetDBvendor` and the others

using Database = std::shared_ptr<Transaction>;  // the given one, or an own that ends with its last user
enum class Unfinished { kept, undone };         // what happens to the work of an own one that ends without a commit
Database connect(VnInstance& vantile, Unfinished work = Unfinished::kept);  // null: it failed, and that was told
inline bool isOwn(const Database& database) { return database.use_count() > 0; }

enum Request { retrieving = 1, reselecting, updating };
enum StatementKind { selects = 1, inserts, deletes, updates };
int preview(VnInstance& vantile, Request request, StatementKind kind, std::string& sql);  // what the owner answers; it may change the text

// Tells the owner, and the person unless the owner has dealt with it.
void tellDatabaseError(VnInstance& vantile, int code, const std::string& text, const std::string& sql,
                       Message title = Message::vantileError);
// The same for a SELECT that has failed, which is broken off.
void tellSelectError(VnInstance& vantile, Transaction& database, Message text, const std::string& sql,
                     Message title = Message::vantileError);

}  // namespace vn
