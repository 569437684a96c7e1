#pragma once
// What the steps of a run work on: a connection, and the definition that is open with its rows.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace app {

struct Failure {  // ends the program
  std::string reason, wayOut;
};

// Texts of the libraries are bytes of the active code page, all others UTF-8.
std::string fromUtf8(const std::string& text);
std::string toUtf8(const char* text);

class Session {
 public:
  Session() = default;
  Session(const Session&) = delete;
  ~Session();
  void useServer(const std::string& name);
  void useDatabase(const std::string& name);
  void useLogin(const std::string& name);  // whose password is asked for when the connection is made
  VmTransaction* connection();

  void open(const std::string& file);
  VnWindow window() const;  // of the definition
  const std::string& file() const { return file_; }
  std::string describe(const std::string& requests) const;

  std::vector<std::string> arguments{};  // for the next retrieve

 private:
  struct Disconnect {
    void operator()(VmTransaction* transaction) const { vmDisconnect(transaction); }
  };
  void disconnect();
  std::string askPassword() const;

  std::string server_, database_, file_;
  std::optional<std::string> login_;
  std::unique_ptr<VmTransaction, Disconnect> connection_;
  intptr_t frame_ = 0;
  VnWindow window_ = 0;
};

}  // namespace app
