#include "platform/sqlserver/testing/testclient.h"

#include <gtest/gtest.h>

#include <variant>
#include <vector>

#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The handlers are process-wide, so these are too.
std::vector<std::string> receivedErrors;
std::string lastMessageText;

// A failed expectation shows this much of its batch.
constexpr std::size_t batchExcerptLength = 300;

void receiveError(int number, std::string_view text) {
  receivedErrors.push_back("!" + std::to_string(number));
  lastMessageText = text;
}

void installHandlers() {
  setMessageHandler([](DbProcess*, int number, int /*state*/, int /*severity*/, std::string_view text) { receiveError(number, text); });
  setErrorHandler([](DbProcess*, int /*severity*/, int number, std::string_view text) {
    receiveError(number, text);
    return 0;
  });
}

}  // namespace

TestClient::TestClient(std::string_view database, DbProcess* joined) {
  installHandlers();
  process_ = DbProcess::open({.user = "sa", .password = "secret"}, "(local)", joined);
  if (!process_ || joined || process_->use(database)) return;
  run("create database " + std::string(database));
  process_->use(database);
}

TestClient::TestClient(const Login& login, std::string_view database, std::string_view server) {
  installHandlers();
  process_ = DbProcess::open(login, server);
  EXPECT_TRUE(process_ && process_->use(database)) << lastMessageText;
}

std::string TestClient::run(std::string_view batch) {
  std::vector<std::string> parts;
  const auto appendErrors = [&] {
    if (!receivedErrors.empty()) parts.push_back(join(" ", receivedErrors));
    receivedErrors.clear();
  };

  receivedErrors.clear();
  process_->command(batch);
  process_->execute();
  appendErrors();

  for (Results result = process_->results(); result != noMoreResults; result = process_->results()) {
    appendErrors();
    if (result == resultFailed) continue;
    parts.push_back(process_->returnsRows() ? readRows() : "(" + std::to_string(process_->count()) + ")");
    appendErrors();
  }
  return join(" ; ", parts);
}

std::string TestClient::readRows() {
  const int columnCount = int(process_->columns().size());
  for (int column = 1; column <= columnCount; column++) process_->bind(column, Bind::text);

  std::vector<std::string> rows;
  while (process_->nextRow() == rowRead) {
    std::vector<std::string> values;
    for (int column = 1; column <= columnCount; column++) {
      const auto* text = std::get_if<std::string>(&process_->value(column));
      values.push_back(text ? *text : "null");
    }
    rows.push_back(join("|", values));
  }
  return join(", ", rows);
}

void TestClient::expect(std::initializer_list<BatchCase> cases) {
  for (const auto& [batch, expected] : cases) {
    EXPECT_EQ(run(batch), expected) << batch.substr(0, batchExcerptLength) << "\nLast message: " << lastMessageText;
  }
}

std::string TestClient::lastMessage() { return lastMessageText; }

std::string repeated(std::string_view text, int count) {
  std::string result;
  for (int i = 0; i < count; i++) result += text;
  return result;
}

}  // namespace platform::sqlserver
