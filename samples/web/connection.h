#pragma once
// The program's options, and the database connection that they describe. All windows share it.

#include <map>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace web {

struct Options {
  std::string definition;

  // The values of --server, --database and so on, and the password that the user has typed.
  std::map<std::string, std::string> values;
};

// Asks for the password if there is a login. Throws std::runtime_error for wrong options.
Options readOptions(int count, char** words);

class Connection {
 public:
  // Throws std::runtime_error with the server's reason.
  explicit Connection(const Options& options);
  ~Connection();
  Connection(const Connection&) = delete;

  void lendTo(VnWindow window);
  void commit() { vmCommit(transaction_); }

  // Returns whether the server has been restarted, or its file replaced. `lastError` is the code of the last error that it has reported.
  bool isLost(int lastError);

  // Connects again if necessary. The windows stay as they are. Throws std::runtime_error if the server cannot be reached.
  void renewIfLost(int lastError);

 private:
  VmTransaction* connect() const;

  const Options options_;
  VmTransaction* transaction_;
  std::vector<VnWindow> windows_;
};

}  // namespace web
