#pragma once
// What the connections that share a session know about it, and the questions that the client library asks the server by itself.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/network/wire.h"

namespace platform::sqlserver {

class NetworkSession {
 public:
  // The name of the current database of one connection. It is empty if a statement has chosen one and only the server knows which.
  using Database = std::shared_ptr<std::string>;

  // Reads the server's version and the login's settings, and gives the session those that later servers need.
  explicit NetworkSession(std::shared_ptr<Wire> wire);

  const std::shared_ptr<Wire>& wire() const { return wire_; }

  // Whether the server answers with the plan of each statement instead of running it.
  bool showsPlan() const { return showsPlan_; }

  // Constants of the form N'...' and names in brackets exist since version 7.
  bool knowsUnicode() const { return majorVersion_ >= 7; }
  bool knowsScopeIdentity() const { return majorVersion_ >= 8; }

  // Returns a batch or a part of it as it has to be sent, with constants that lose nothing.
  std::string prepareBatch(const std::string& sql) const;

  // Returns a query that reads text and image values whole, whatever SET TEXTSIZE says, and leaves that setting as it is.
  std::string withWholeTexts(const std::string& select) const;

  // Call this when a batch has been sent.
  void noteSettings(const BatchText& text);

  // Makes `database` the current one. The server knows only one for the whole session, so a connection has to call this before it sends
  // anything. Returns false after reporting a failure to `owner`.
  bool enter(const Database& database, DbProcess* owner);

  // That of the connection which has used the session last. It is the only one that can be an empty text.
  const Database& database() const { return database_; }

  // Returns its name, after asking the server if necessary.
  const std::string& databaseName();

  // Asks for the nesting level of the transaction if it is in doubt. Does nothing while results are pending.
  void resolveDoubt();

  const std::string& dateOrder();

  // Ends the session's own questions as DbProcess::setWait ends the statements of a client.
  std::function<bool()> keepWaiting{};

  // Whether statements may be switched to being checked only.
  bool mayBeNoExecute = false;

  // Runs queries without messages, and returns the values of all their rows as texts. Null is an empty text.
  std::vector<std::vector<std::string>> query(const std::string& sql);

  // Returns the first value of the query's first row, or nullopt if there is no row.
  std::optional<std::string> ask(const std::string& sql);

  // Runs a statement without messages. Returns false if it fails.
  bool run(const std::string& sql);

 private:
  void setDateOrder(const std::string& answer);

  std::shared_ptr<Wire> wire_;
  int majorVersion_ = 0;

  Database database_ = std::make_shared<std::string>();

  // The size of SET TEXTSIZE, or an empty text if it has not been limited.
  std::string textSize_{};
  bool showsPlan_ = false;
  std::string dateOrder_ = "mdy";
  bool isDateOrderStale_ = false;
};

}  // namespace platform::sqlserver
