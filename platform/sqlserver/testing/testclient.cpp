#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

std::string errors, lastMessage;

void note(int number, std::string_view text) {
  errors += (errors.empty() ? "!" : " !") + std::to_string(number);
  lastMessage = text;
}

}  // namespace

TestClient::TestClient(std::string_view database, DbProcess* joined) {
  setMessageHandler([](DbProcess*, int number, int, int, std::string_view text) { note(number, text); });
  setErrorHandler([](DbProcess*, int, int number, std::string_view text) {
    note(number, text);
    return 2;
  });
  errors.clear();
  process_ = DbProcess::open({"sa", "secret"}, "", joined);
  if (!process_ || joined || process_->use(database)) return;
  run("create database " + std::string(database));
  process_->use(database);
}

std::string TestClient::lastText() { return lastMessage; }

std::string TestClient::run(std::string_view batch) {
  std::vector<std::string> parts;
  const auto noteErrors = [&] {
    if (!errors.empty()) parts.push_back(std::exchange(errors, {}));
  };
  errors.clear();
  process_->command(batch);
  process_->execute();
  noteErrors();
  for (Results result = process_->results(); result != noMoreResults; result = process_->results()) {
    noteErrors();
    if (result == resultFailed) continue;
    if (!process_->returnsRows()) {
      parts.push_back("(" + std::to_string(process_->count()) + ")");
      continue;
    }
    const int columns = int(process_->columns().size());
    for (int i = 1; i <= columns; i++) process_->bind(i, Bind::text);
    std::string rows;
    while (process_->nextRow() == rowRead) {
      if (!rows.empty()) rows += ", ";
      for (int i = 1; i <= columns; i++) {
        const auto* text = std::get_if<std::string>(&process_->value(i));
        rows += (i > 1 ? "|" : "") + (text ? *text : "null");
      }
    }
    parts.push_back(rows);
    noteErrors();
  }
  std::string all;
  for (std::size_t i = 0; i < parts.size(); i++) all += (i > 0 ? " ; " : "") + parts[i];
  return all;
}

void TestClient::expect(std::initializer_list<std::pair<const char*, const char*>> batchesAndResults) {
  for (const auto& [batch, result] : batchesAndResults) EXPECT_EQ(run(batch), result) << batch << "\n" << lastMessage;
}

}  // namespace platform::sqlserver
