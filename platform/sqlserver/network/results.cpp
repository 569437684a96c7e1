#include "platform/sqlserver/network/results.h"

#include <algorithm>
#include <climits>
#include <utility>
#include <variant>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/remotecall.h"

namespace platform::sqlserver {

NetworkResults::~NetworkResults() {
  cancel();
  wire_->release(*this);
}

// ---- Sending ----

void NetworkResults::prepare(const BatchText& text) {
  cancel();
  wire_->take(*this);
  if (process) wire_->transactions().start(text);
  text_ = text;
  count_ = -1;
  hidden_ = {};
  hasFailed_ = hasUnreportedError_ = false;
  silentFailures_ = 0;
}

// A batch goes on after a statement that has failed.
bool NetworkResults::accept(bool isStarted) {
  isReceiving_ = !sybDb().dbdead(wire_->handle());
  if (!isStarted) wire_->takeError();
  hasFailed_ = !isStarted;
  if (isStarted && process) wire_->transactions().accept();
  return isStarted;
}

bool NetworkResults::start(const std::string& sql, const BatchText& text) {
  prepare(text);
  return accept(wire_->sendBatch(sql));
}

bool NetworkResults::start(RemoteCall& call) {
  prepare({});
  return accept(call.send() && wire_->waitForAnswer());
}

// ---- Results ----

Results NetworkResults::next() {
  if (!queue_.empty()) {
    current_ = std::move(queue_.front());
    queue_.pop_front();
  } else {
    current_ = {};
    if (isReceiving_) current_ = readResult();
  }
  return current_.status;
}

NetworkResults::Result NetworkResults::endBatch(bool hasFailed) {
  isReceiving_ = false;
  hasFailed_ |= hasFailed;
  if (process) wire_->transactions().finish();
  return {.status = hasFailed ? Results::resultFailed : Results::noMoreResults};
}

NetworkResults::Result NetworkResults::readResult() {
  DBPROCESS* const handle = wire_->handle();
  while (true) {
    if (wire_->stopsWaiting()) return endBatch(/*hasFailed=*/true);
    if (sybDb().dbrows(handle) == SUCCEED) sybDb().dbcanquery(handle);
    const RETCODE code = sybDb().dbresults(handle);

    const bool hasError = wire_->takeError();
    hasFailed_ |= hasError;

    if (code != SUCCEED) {
      // The library reports an answer that is cut off between two results, or in the description of columns, as the end of the batch.
      if (wire_->reportLoss()) return endBatch(/*hasFailed=*/true);
      if (code == NO_MORE_RESULTS) return endBatch(hasError || hasUnreportedError_);
      if (hasError || wire_->reportRefusedCommit()) {
        hasFailed_ = true;
        return {.status = Results::resultFailed};
      }
      if (++silentFailures_ == 1) continue;

      // The library makes no progress.
      wire_->cancel();
      return endBatch(/*hasFailed=*/true);
    }
    hasUnreportedError_ |= hasError;

    Result result{.status = Results::resultFound};
    for (int column = 1; column <= sybDb().dbnumcols(handle); column++) {
      result.columns.push_back(NetworkColumn::ofResult(handle, column));
      result.descriptions.push_back(result.columns.back().description());
    }
    const bool isHidden = !result.columns.empty() && result.descriptions[0].name == hiddenColumnName;
    if (!isHidden) noteCount();
    result.isOnWire = result.hasRows = !result.columns.empty() && sybDb().dbrows(handle) == SUCCEED;
    if (!isHidden) return result;

    const long count = count_;
    storeRows(result);
    count_ = count;
    hidden_ = std::move(result);
  }
}

void NetworkResults::noteCount() {
  if (sybDb().dbiscount(wire_->handle())) count_ = sybDb().dbcount(wire_->handle());
}

// dbresults passes over the statements of a procedure, but dbcanquery stops behind each. It also stops in front of rows, as often as it is
// called, which is what the limit is for.
long NetworkResults::fewestRowsOfProcedure() {
  constexpr int maxStatements = 1'000'000;
  DBPROCESS* const handle = wire_->handle();
  std::optional<long> fewest;
  for (int statement = 0; statement < maxStatements && sybDb().dbcanquery(handle) == SUCCEED; statement++) {
    if (sybDb().dbiscount(handle)) fewest = std::min<long>(sybDb().dbcount(handle), fewest.value_or(LONG_MAX));
    if (sybDb().dbhasretstat(handle)) return fewest.value_or(-1);
  }
  return -1;
}

bool NetworkResults::hasPendingResults() {
  if (!queue_.empty() || current_.hasRows) return true;
  if (!isReceiving_) return false;

  Result next = readResult();
  if (next.status == Results::noMoreResults) return false;
  queue_.push_back(std::move(next));
  return true;
}

bool NetworkResults::finish() {
  while (next() != Results::noMoreResults) continue;
  return !hasFailed_;
}

void NetworkResults::cancel() {
  queue_.clear();
  current_ = {};
  if (!std::exchange(isReceiving_, false)) return;

  if (process && !text_.onlyReads) wire_->transactions().doubt();
  wire_->cancel();
}

std::optional<std::string> NetworkResults::hiddenValue(int column) const {
  if (hidden_.rows.empty() || column > std::ssize(hidden_.columns)) return std::nullopt;
  const StoredValue& stored = hidden_.rows.front()[std::size_t(column) - 1];
  if (!stored) return std::nullopt;

  NetworkColumn asText = hidden_.columns[std::size_t(column) - 1];
  asText.bind(Bind::text);
  Value value;
  asText.read(reinterpret_cast<const BYTE*>(stored->data()), int(stored->size()), SIZE_MAX, value);
  return std::get<std::string>(value);
}

bool NetworkResults::showHiddenResult(int firstColumn) {
  if (hidden_.rows.empty() || firstColumn > std::ssize(hidden_.columns)) return false;

  current_ = hidden_;
  current_.hasRows = true;
  const auto dropFirst = [&](auto& list) { list.erase(list.begin(), list.begin() + firstColumn - 1); };
  dropFirst(current_.columns);
  dropFirst(current_.descriptions);
  dropFirst(current_.rows.front());
  return true;
}

// ---- Rows ----

bool NetworkResults::bind(int column, Bind type) {
  if (column < 1 || column > std::ssize(current_.columns)) return false;
  return current_.columns[std::size_t(column) - 1].bind(type);
}

// Moves to the next row that the server sends.
Row NetworkResults::advance(Result& result) {
  if (wire_->stopsWaiting()) {
    result.hasRows = result.isOnWire = isReceiving_ = false;
    return Row::rowFailed;
  }

  STATUS status = sybDb().dbnextrow(wire_->handle());
  while (status > 0) status = sybDb().dbnextrow(wire_->handle());  // The rows of a COMPUTE clause are no rows of the query.
  if (status == REG_ROW) return Row::rowRead;

  // The library reports an error between two rows as the end of the rows.
  result.hasRows = result.isOnWire = false;
  const bool hasFailed = wire_->reportLoss() || wire_->takeError() || status != NO_MORE_ROWS;
  hasFailed_ |= hasFailed;
  if (!hasFailed) noteCount();
  return hasFailed ? Row::rowFailed : Row::noMoreRows;
}

Row NetworkResults::nextRow() {
  if (!current_.hasRows) return std::exchange(current_.endsInFailure, false) ? Row::rowFailed : Row::noMoreRows;

  if (current_.isOnWire) {
    const Row row = advance(current_);
    return row == Row::rowRead && !readValues(nullptr) ? Row::rowFailed : row;
  }

  const std::vector<StoredValue> stored = std::move(current_.rows.front());
  current_.rows.pop_front();
  current_.hasRows = !current_.rows.empty();
  return readValues(&stored) ? Row::rowRead : Row::rowFailed;
}

// Converts the values of the current row, which is `stored` or, if that is null, the library's. Returns false after reporting a failure.
bool NetworkResults::readValues(const std::vector<StoredValue>* stored) {
  DBPROCESS* const handle = wire_->handle();
  values_.resize(current_.columns.size());
  bool fits = true;
  try {
    for (std::size_t i = 0; i < values_.size(); i++) {
      const int number = int(i) + 1;
      const BYTE* bytes = nullptr;
      int length = 0;
      if (!stored) {
        bytes = sybDb().dbdata(handle, number);
        length = sybDb().dbdatlen(handle, number);
      } else if (const StoredValue& value = (*stored)[i]) {
        bytes = reinterpret_cast<const BYTE*>(value->data());
        length = int(value->size());
      }
      fits &= current_.columns[i].read(bytes, length, textLimit_, values_[i]);
    }
  } catch (const ServerError& error) {
    if (process) reportError(process, error);
    return false;
  }
  if (!fits && process) reportError(process, ServerError(ErrorCode::valueDidNotFit));
  return true;
}

void NetworkResults::skipRows() {
  while (current_.hasRows && current_.isOnWire && advance(current_) == Row::rowRead) continue;
  current_.hasRows = false;
}

void NetworkResults::storeRows(Result& result) {
  DBPROCESS* const handle = wire_->handle();
  while (result.isOnWire) {
    const Row status = advance(result);
    result.endsInFailure = status == Row::rowFailed;
    if (status != Row::rowRead) break;

    std::vector<StoredValue>& row = result.rows.emplace_back();
    for (int column = 1; column <= std::ssize(result.columns); column++) {
      const auto* const bytes = reinterpret_cast<const char*>(sybDb().dbdata(handle, column));
      const auto length = std::size_t(sybDb().dbdatlen(handle, column));
      row.push_back(bytes ? StoredValue(std::in_place, bytes, length) : std::nullopt);
    }
  }
  result.isOnWire = false;
  result.hasRows = !result.rows.empty();
}

void NetworkResults::bufferResults() {
  if (!isReceiving_) return;
  storeRows(current_);
  if (!queue_.empty()) storeRows(queue_.back());
  while (isReceiving_) {
    Result next = readResult();
    if (next.status == Results::noMoreResults) break;
    storeRows(next);
    queue_.push_back(std::move(next));
  }
}

}  // namespace platform::sqlserver
