#pragma once
// A client for tests. It runs a batch on the local server and returns everything that came back as one line of text.

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

struct BatchCase {
  std::string batch;
  std::string expected;
};

class TestClient {
 public:
  // Logs in and uses `database`, which is created if it does not exist. With `joined`, it enters that connection's session instead.
  explicit TestClient(std::string_view database = "sales", DbProcess* joined = nullptr);

  // Logs in as somebody else than the administrator or to another server, and uses an existing database.
  TestClient(const Login& login, std::string_view database, std::string_view server = "(local)");

  // Results are separated by " ; ", rows by ", " and values by "|". A result without columns is its row count in parentheses, like
  // "(1)", and an error is its number after an exclamation mark, like "!208".
  std::string run(std::string_view batch);

  // Runs the batches in order and compares each outcome.
  void expect(std::initializer_list<BatchCase> cases);

  DbProcess& process() { return *process_; }

  // The text of the last message or error that any client has received.
  static std::string lastMessage();

 private:
  std::string readRows();

  std::unique_ptr<DbProcess> process_;
};

// `count` copies of `text`, for statements that are too long to write out.
std::string repeated(std::string_view text, int count);

}  // namespace platform::sqlserver
