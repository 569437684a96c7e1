#pragma once
// Puts an embedded server on the network for a test, by starting the program kqlistener, which tests/tdslistener describes.

#include <sys/types.h>

#include <string>
#include <vector>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

class TestListener {
 public:
  // `server` is the name of an embedded server, and the options are those of the program. Throws std::runtime_error if the program, which
  // has to be in the folder of the running one, does not start.
  explicit TestListener(const std::string& server = "(local)", std::vector<std::string> options = {});

  // Ends the program and all its connections.
  ~TestListener();
  TestListener(const TestListener&) = delete;

  // The name under which clients reach the server.
  const std::string& address() const { return address_; }

  // Logs in as the server's administrator.
  Login administrator() const { return {.user = "owner", .password = password_}; }

 private:
  pid_t process_ = 0;

  // The program runs until this end of a pipe is closed.
  int input_ = -1;

  std::string address_;
  std::string password_;
};

}  // namespace platform::sqlserver
