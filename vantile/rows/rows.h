#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/row.h"

namespace vn {

class RowsWatcher {  // whoever shows rows
 public:
  virtual ~RowsWatcher() = default;
  virtual void rowsReplaced() = 0, rowsArrived() = 0;  // arrived: more of them, at the end
  virtual void rowInserted(long row) = 0, rowRemoved(long row) = 0, cellChanged(long row, int column) = 0;
  virtual bool acceptText() = 0;         // before an update: takes what is being typed; false: it was refused
  virtual long rowsThatFit() const = 0;  // a retrieve as needed fetches the most that any of them wants
};
class Rows {  // tells nobody: that is for the functions of arrange.h
 public:
  enum Buffer { primary, deleted, filtered };
  explicit Rows(const VnTable& table);  // types, keys, where values are stored
  long count(Buffer buffer = primary) const;
  const Row& row(long index, Buffer buffer = primary) const;
  std::optional<long> find(RowId id, Buffer buffer = primary) const;  // goes through the rows
  const Cell& original(const Row& row, int column) const;             // as the database has it
  bool isChanged(const Row& row, int column) const;
  int status(const Row& row, int column = 0) const;  // 0 to 3 of vnGetItemStatus

  void append(std::span<const Cell> values, unsigned marks = 0);                 // fetched or built; copies the texts
  void set(long index, int column, const Cell& value, Buffer buffer = primary);  // keeps the original, sets the marks
  void setOriginal(long index, int column, const Cell& value, Buffer buffer = primary);
  void mark(long index, Row::Mark mark, bool on, Buffer buffer = primary);
  void remove(long index);  // to the deleted rows when the database knows it, else away
  void move(Buffer from, long first, long end, Buffer to, long before);
  void reorder(std::span<const unsigned> formerIndexes);
  void settle(bool keepDeleted = false);  // all is now as in the database
  void clear();

  long version() const;     // another number after every change
  long generation() const;  // after a change of which rows there are, or of their order
  void watch(std::weak_ptr<RowsWatcher> watcher);
  void tell(const std::function<void(RowsWatcher&)>& what);  // those that are still there
};

}  // namespace vn
