#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/dbblock.h"
#include "include/kqvm80.h"
#include "platform/draw/geometry.h"

namespace vm {

class Transaction {
 public:
  struct Settings {
    std::string dbms{}, serverName{}, logId{}, logPass{}, database{}, userId{}, dbPass{}, lock{}, dbParm{};
    bool autoCommit = false, commitOnDisconnect = true;
  };
  explicit Transaction(Settings);  // the driver is looked up at connect
  ~Transaction();                  // disconnects
  DbTransaction& block();          // for requests of the painter

  int returnCode() const;
  int sqlCode() const;
  const std::string& message() const;
  void fail(int code, std::string text);  // an error of the caller's own
  bool connected() const;
  std::string_view userName() const;
  int trait(int code) const;

  bool connect();
  void disconnect();
  bool begin(), commit(), rollback(), cancel();

  bool prepare(std::string sql, bool run = true);  // run false: only to be described
  bool prepareProc(std::string call, int resultSet);
  bool describe();                       // fills columns()
  std::vector<DbColumnInfo>& columns();  // the caller may set valueType to what it wants before execute()
  bool execute();                        // rows can be fetched; with no statement: success, no row
  bool run(std::string sql);             // a statement without rows: prepare 1, execute 0
  bool fetch();                          // true: columns()[i].value hold a row
  long rowsAffected();

  std::optional<DbValue> fetchIdentity(std::string_view table, std::string_view column);
  std::optional<std::string> newTimestamp();  // nothing: read it back
  std::unique_ptr<Transaction> sibling();     // own pending result, same session and transaction

  std::string qualifyName(std::string_view) const;             // a name part as the database needs it; empty: use as written
  std::string valueText(VnDateTime) const;                     // literal with quotes; honours the null markers
  platform::Param ask(int request, platform::Param arg2 = 0);  // any other question by code
};

}  // namespace vm
