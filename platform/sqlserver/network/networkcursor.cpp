#include "platform/sqlserver/network/networkcursor.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/remotecall.h"
#include "platform/sqlserver/network/results.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// The library has no cursors. The server's own are driven by calls of its procedures sp_cursoropen, sp_cursorfetch, sp_cursor and
// sp_cursorclose, whose arguments are these numbers.
enum ScrollOption { keysetScroll = 1, dynamicScroll = 2, forwardScroll = 4, insensitiveScroll = 8 };
enum LockOption { readOnlyLock = 1, scrollLock = 2, timestampLock = 4, valueLock = 8 };
enum ChangeOption { updateRow = 1, deleteRow = 2 };

// The server can add this column, which marks the rows that have been deleted since the cursor was opened.
constexpr std::string_view rowStateColumn = "ROWSTAT";

constexpr std::pair<CursorScroll, ScrollOption> scrollOptions[] = {
    {CursorScroll::insensitive, insensitiveScroll},
    {CursorScroll::keyset, keysetScroll},
    {CursorScroll::forward, forwardScroll},
    {CursorScroll::dynamic, keysetScroll},  // See CursorScroll.
};
constexpr std::pair<CursorLock, LockOption> lockOptions[] = {
    {CursorLock::readOnly, readOnlyLock},
    {CursorLock::lock, scrollLock},
    {CursorLock::timestamps, timestampLock},
    {CursorLock::values, valueLock},
};
constexpr std::pair<Fetch, int> fetchTypes[] = {
    {Fetch::first, 1}, {Fetch::next, 2}, {Fetch::previous, 4}, {Fetch::last, 8}, {Fetch::absolute, 16}, {Fetch::relative, 32},
};

template <typename Key, typename Number, std::size_t size>
int numberFor(Key key, const std::pair<Key, Number> (&table)[size]) {
  for (const auto& [entry, number] : table) {
    if (entry == key) return number;
  }
  return table[0].second;
}

class ApiCursor final : public ServerCursor {
 public:
  ApiCursor(std::shared_ptr<NetworkSession> session, DbProcess* owner)
      : session_(std::move(session)), database_(session_->database()), wire_(session_->wire()), results_(wire_, owner) {}
  ~ApiCursor() override;

  bool open(const std::string& select, const CursorOptions& options);

  const std::vector<Column>& columns() const override { return columns_; }
  bool bind(int column, Bind type) override;
  const Value& value(int column) const override { return results_.value(column); }
  std::ptrdiff_t rowCount() const override { return rowCount_; }
  Row fetch(Fetch direction, long offset) override;
  bool update(std::string_view statement) override { return change(updateRow, statement); }
  bool remove(std::string_view statement) override { return change(deleteRow, statement); }

 private:
  bool change(ChangeOption option, std::string_view statement);
  bool isDeletedRow() const;

  std::shared_ptr<NetworkSession> session_;
  NetworkSession::Database database_;
  std::shared_ptr<Wire> wire_;
  NetworkResults results_;
  int handle_ = 0;
  std::ptrdiff_t rowCount_ = 0;
  std::vector<Column> columns_;
  std::map<int, Bind> bindings_;
};

ApiCursor::~ApiCursor() {
  if (handle_ == 0 || sybDb().dbdead(wire_->handle())) return;
  RemoteCall call(*wire_, "sp_cursorclose");
  call.add(handle_);
  if (results_.start(call)) results_.finish();
}

bool ApiCursor::open(const std::string& select, const CursorOptions& options) {
  enum Output { handleOutput = 1, rowCountOutput = 4 };
  wire_->take(results_);
  RemoteCall call(*wire_, "sp_cursoropen");
  call.addOutput(0);
  call.addText(select);
  call.addOutput(numberFor(options.scroll, scrollOptions));
  call.addOutput(numberFor(options.lock, lockOptions));
  call.addOutput(0);
  if (!results_.start(call)) return false;

  if (results_.next() == Results::resultFound) columns_ = results_.columns();
  if (!columns_.empty() && columns_.back().name == rowStateColumn) columns_.pop_back();
  if (!results_.finish()) return false;
  handle_ = call.output(handleOutput).value_or(0);
  rowCount_ = call.output(rowCountOutput).value_or(-1);
  return handle_ != 0 && !columns_.empty();
}

bool ApiCursor::bind(int column, Bind type) {
  if (column < 1 || column > std::ssize(columns_)) return false;
  bindings_[column] = type;
  return true;
}

bool ApiCursor::isDeletedRow() const {
  constexpr std::int64_t missingRow = 2;
  if (results_.columns().size() <= columns_.size()) return false;
  const auto* const status = std::get_if<std::int64_t>(&results_.value(int(columns_.size()) + 1));
  return status && *status == missingRow;
}

Row ApiCursor::fetch(Fetch direction, long offset) {
  while (true) {
    wire_->take(results_);
    RemoteCall call(*wire_, "sp_cursorfetch");
    call.add(handle_);
    call.add(numberFor(direction, fetchTypes));
    call.add(int(offset));
    call.add(/*rows=*/1);
    if (!results_.start(call) || results_.next() != Results::resultFound) return Row::rowFailed;

    for (const auto& [column, type] : bindings_) results_.bind(column, type);
    const Row row = results_.nextRow();
    const bool isDeleted = row == Row::rowRead && isDeletedRow();
    if (!results_.finish()) return Row::rowFailed;
    if (!isDeleted) return row;

    if (direction == Fetch::absolute || direction == Fetch::relative) return Row::noMoreRows;
    direction = direction == Fetch::first || direction == Fetch::next ? Fetch::next : Fetch::previous;
  }
}

bool ApiCursor::change(ChangeOption option, std::string_view statement) {
  if (!session_->enter(database_, results_.process)) return false;
  const std::string prepared = session_->prepareBatch(CodePage::active().toUtf8(statement));
  wire_->take(results_);
  RemoteCall call(*wire_, "sp_cursor");
  call.add(handle_);
  call.add(option);
  call.add(/*row=*/1);
  call.addText("");  // The table, which the cursor knows.
  if (!prepared.empty()) call.addText(prepared);
  return results_.start(call) && results_.finish();
}

// A cursor for reading large values. It keeps its rows in memory.
class MemoryCursor final : public ServerCursor {
 public:
  explicit MemoryCursor(DbProcess* owner) : owner_(owner) {}

  bool open(NetworkSession& session, const std::string& select);

  const std::vector<Column>& columns() const override { return columns_; }
  bool bind(int /*column*/, Bind /*type*/) override { return false; }
  const Value& value(int column) const override { return rows_[std::size_t(position_)][std::size_t(column) - 1]; }
  std::ptrdiff_t rowCount() const override { return std::ssize(rows_); }
  Row fetch(Fetch direction, long offset) override;
  bool update(std::string_view /*statement*/) override { return refuseChange(); }
  bool remove(std::string_view /*statement*/) override { return refuseChange(); }

 private:
  bool refuseChange() const {
    reportError(owner_, ServerError(ErrorCode::cursorIsReadOnly));
    return false;
  }

  DbProcess* owner_;
  std::vector<Column> columns_;
  std::vector<std::vector<Value>> rows_;
  std::ptrdiff_t position_ = -1;
};

bool MemoryCursor::open(NetworkSession& session, const std::string& select) {
  NetworkResults results(session.wire(), owner_);
  bool isFound = results.start(session.withWholeTexts(session.prepareBatch(select)), {.onlyReads = true});
  while (isFound && results.columns().empty()) isFound = results.next() == Results::resultFound;
  columns_ = results.columns();
  while (isFound && results.nextRow() == Row::rowRead) {
    std::vector<Value>& row = rows_.emplace_back();
    for (int column = 1; column <= std::ssize(columns_); column++) row.push_back(results.value(column));
  }
  return results.finish() && isFound;
}

Row MemoryCursor::fetch(Fetch direction, long offset) {
  const std::pair<Fetch, std::ptrdiff_t> targets[] = {
      {Fetch::first, 0},
      {Fetch::next, position_ + 1},
      {Fetch::previous, position_ - 1},
      {Fetch::last, rowCount() - 1},
      {Fetch::absolute, offset - 1},
      {Fetch::relative, position_ + offset},
  };
  for (const auto& [entry, target] : targets) {
    if (entry != direction) continue;
    position_ = std::clamp<std::ptrdiff_t>(target, -1, rowCount());
    break;
  }
  return position_ >= 0 && position_ < rowCount() ? Row::rowRead : Row::noMoreRows;
}

}  // namespace

std::unique_ptr<ServerCursor> openNetworkCursor(const std::shared_ptr<NetworkSession>& session, DbProcess* owner, const std::string& select,
                                                const CursorOptions& options) {
  if (options.ignoresTextLimits) {
    auto cursor = std::make_unique<MemoryCursor>(owner);
    return cursor->open(*session, select) ? std::move(cursor) : nullptr;
  }
  auto cursor = std::make_unique<ApiCursor>(session, owner);
  return cursor->open(session->prepareBatch(select), options) ? std::move(cursor) : nullptr;
}

}  // namespace platform::sqlserver
