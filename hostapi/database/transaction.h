#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "include/kqvm80.h"
#include "platform/draw/geometry.h"

namespace vm {

class Transaction {  // each call answers true for return code 0
 public:
  struct Settings {
    std::string dbms{}, serverName{}, logId{}, logPass{}, database{}, userId{}, dbPass{}, lock{}, dbParm{};
    bool autoCommit = false, commitOnDisconnect = true;
  };
  explicit Transaction(Settings);  // the driver is looked up at connect
  ~Transaction();                  // disconnects
  Transaction(const Transaction&) = delete;
  DbTransaction& block() { return block_; }  // for requests of the painter

  int returnCode() const { return block_.returnCode; }
  static constexpr int noMoreRows = 1;  // a return code
  int sqlCode() const { return block_.sqlCode; }
  const std::string& message() const { return block_.messageText; }
  void fail(int code, std::string text);  // an error of the caller's own
  bool connected() const { return block_.connected; }
  std::string_view userName() const { return block_.userName; }
  int capability(int code) const;  // asked once

  bool connect();
  void disconnect();  // commits first, or rolls back, as the settings say; a failure of that can be read afterwards

  // Without autoCommit a transaction begins with the first statement, but for those that make or drop a database. Where none is open there
  // is nothing to end, and that succeeds. After a failed commit it is still open.
  bool begin(), commit(), rollback(), cancel();

  bool prepare(std::string sql, bool run = true);  // run false: only to be described
  bool prepareProc(std::string call, int resultSet);
  bool describe();                       // fills columns()
  std::vector<DbColumnInfo>& columns();  // the caller may set valueType to what it wants before execute()
  bool execute();                        // rows can be fetched; with no statement: success, no row
  bool run(std::string sql);             // a statement without rows, or whose rows nobody needs
  bool fetch();                          // true: columns()[i].value hold a row
  bool nextResult();                     // of a text with several statements, which are run one by one; return code 3: that was all
  long rowsAffected();

  std::optional<DbValue> fetchIdentity(std::string_view table, std::string_view column);
  std::optional<std::string> newTimestamp();  // nothing: read it back
  std::unique_ptr<Transaction> sibling();     // own pending result, same session and transaction; null when this one is not connected

  std::string qualifyName(std::string_view) const;                 // a name part as the database needs it
  std::string dateTimeLiteral(VnDateTime) const;                   // literal with quotes; honours the null markers
  platform::Param request(int request, platform::Param arg2 = 0);  // any other question by code

 private:
  enum class Statement { none, prepared, sent, failed };

  bool succeed();  // with nothing asked of the driver
  bool call(int operation);
  bool send();
  bool endTransaction(int operation);
  DbTransaction callDetached(int operation, const void* argument) const;

  Settings settings_;
  DbTransaction block_;
  bool inTransaction_ = false;  // a transaction
  Statement statement_ = Statement::none;
  int sendOperation_ = 0;  // the request that sends the statement
  std::optional<long> rowsAffected_;
  mutable std::map<int, int> capabilities_;
};

}  // namespace vm
