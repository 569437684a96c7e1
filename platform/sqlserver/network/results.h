#pragma once
// The results of one batch. They are read from the connection while the client asks for them, and from memory once another client needs
// the connection.

#include <cstddef>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/sqlserver/network/column.h"
#include "platform/sqlserver/network/wire.h"

namespace platform::sqlserver {

class RemoteCall;

// The client library adds this column's query to a batch in order to learn something from it. The results never show it.
constexpr const char* hiddenColumnName = "vantile_hidden_answer";

class NetworkResults final : public WireClient {
 public:
  // `owner` receives the messages. If it is null, they are dropped.
  NetworkResults(std::shared_ptr<Wire> wire, DbProcess* owner) : wire_(std::move(wire)) { process = owner; }
  ~NetworkResults() override;

  // Sends a batch in UTF-8 and waits for its first result. Returns false if that fails. `text` describes the batch as the user wrote it.
  bool start(const std::string& sql, const BatchText& text = {});

  // Sends a remote call in the same way.
  bool start(RemoteCall& call);

  // These work as the functions of DbProcess do.
  Results next();
  const std::vector<Column>& columns() const { return current_.descriptions; }
  bool bind(int column, Bind type);
  Row nextRow();
  const Value& value(int column) const { return values_[std::size_t(column) - 1]; }
  long count() const { return count_; }
  void skipRows();
  void cancel();

  // Call this behind `start` for a batch that calls one procedure after another statement. Returns the smallest number of rows that a
  // statement of the procedure has reported, or -1 if none has or the procedure returns rows.
  long fewestRowsOfProcedure();

  // Whether there is a result left, other than the end of the batch.
  bool hasPendingResults();

  // The columns of the next result, which this reads ahead, or none.
  const std::vector<NetworkColumn>* nextColumns() { return hasPendingResults() && !queue_.empty() ? &queue_.front().columns : nullptr; }

  // Reads everything that is left and drops it. Returns false if a statement fails.
  bool finish();

  // The answer to a hidden query, once it has been reached: a value as text, or nullopt for null and before that.
  std::optional<std::string> hiddenValue(int column) const;

  // Makes that answer the current result, from `firstColumn` on. Returns false if it has no such column.
  bool showHiddenResult(int firstColumn);

  void setTextLimit(std::size_t bytes) { textLimit_ = bytes; }
  void bufferResults() override;
  bool isReceiving() const override { return isReceiving_; }

 private:
  using StoredValue = std::optional<std::string>;

  struct Result {
    Results status = Results::noMoreResults;
    std::vector<NetworkColumn> columns{};
    std::vector<Column> descriptions{};
    bool hasRows = false;

    // Whether the server still sends the rows. Otherwise they are here.
    bool isOnWire = false;
    std::deque<std::vector<StoredValue>> rows{};
    bool endsInFailure = false;
  };

  void prepare(const BatchText& text);
  bool accept(bool isStarted);
  Result readResult();
  Result endBatch(bool hasFailed);
  void noteCount();
  Row advance(Result& result);
  void storeRows(Result& result);
  bool readValues(const std::vector<StoredValue>* stored);

  std::shared_ptr<Wire> wire_;
  std::size_t textLimit_ = SIZE_MAX;

  Result current_{};
  std::vector<Value> values_{};

  // Results that have been read ahead.
  std::deque<Result> queue_{};

  // Whether the server still sends something for this batch.
  bool isReceiving_ = false;

  // Whether anything has failed since the batch was sent, and whether an error has come without a failed result.
  bool hasFailed_ = false;
  bool hasUnreportedError_ = false;
  int silentFailures_ = 0;
  BatchText text_{};
  long count_ = -1;

  Result hidden_{};
};

}  // namespace platform::sqlserver
