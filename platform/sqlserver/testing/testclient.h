#pragma once
// Runs batches for tests and tells what came back on one line.

#include <memory>
#include <string>
#include <string_view>

#include "platform/sqlserver/dblib.h"

namespace platform::sqlserver {

class TestClient {
 public:
  explicit TestClient(std::string_view database = "sales", DbProcess* joined = nullptr);  // made when it is missing

  // Results are divided by " ; ", rows by ", ", values by "|". A statement without columns gives "(rows)", an error "!number".
  std::string run(std::string_view batch);
  void expect(std::initializer_list<std::pair<const char*, const char*>> batchesAndResults);
  DbProcess& process() { return *process_; }
  static std::string lastText();  // of the last message or error

 private:
  std::unique_ptr<DbProcess> process_;
};

}  // namespace platform::sqlserver
