#pragma once

#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/store/rowslistener.h"

namespace vn {

class Rows {  // tells nobody: that is for the functions of arrange.h
 public:
  enum Buffer { primary, deleted, filtered };
  explicit Rows(const VnTable& table);
  ~Rows();
  Rows(const Rows&) = delete;
  void adoptTable(const VnTable& table);  // its columns, keys and storage as they are now; other columns: no rows are left

  int columnCount() const { return int(keys_.size()) - 1; }
  long count(Buffer buffer = primary) const { return long(buffers_[buffer].size()); }
  const Row& row(long index, Buffer buffer = primary) const { return buffers_[buffer][std::size_t(index)]; }
  std::optional<long> find(RowId id, Buffer buffer = primary) const;  // goes through the rows
  const Cell& original(const Row& row, int column) const;             // as the database has it
  bool isChanged(const Row& row, int column) const;
  int status(const Row& row, int column = 0) const;  // 0 to 3 of vnGetItemStatus

  void append(std::span<const Cell> values, unsigned marks = 0);                 // of all columns, the first at [0]; copies the texts
  void set(long index, int column, const Cell& value, Buffer buffer = primary);  // keeps the original, sets the marks
  void setOriginal(long index, int column, const Cell& value, Buffer buffer = primary);
  void setFlag(long index, Row::Flag mark, bool on, Buffer buffer = primary);
  void remove(long index);                                               // to the deleted rows when the database knows it, else away
  void move(Buffer from, long first, long end, Buffer to, long before);  // `before` counts as they stand now
  void reorder(std::span<const unsigned> formerIndexes);                 // all primary rows
  void acceptChanges(bool keepDeleted = false);                          // all is now as in the database
  void acceptChanges(long index, Buffer buffer);                         // this row is; whether it is new stays; a deleted one goes
  void clear();

  long version() const { return version_; }        // another number after every change
  long generation() const { return generation_; }  // after a change of which rows there are, or of their order
  long idEpoch() const { return idEpoch_; }        // after ids have started again: what is kept by id is worth nothing
  void notifyListeners(const std::function<void(RowsListener&)>& what);  // those that are still there

 private:
  friend class View;
  struct Original {
    Row row;
    std::vector<bool> changed;  // by column
  };
  Row make(std::span<const Cell> values, RowId id, unsigned marks);
  Row::Header* allocate(std::size_t size);
  void free(Row row);
  void forget(RowId id);
  void storeOn(bool disk);
  Row rewritten(const Row& row, int column, const Cell& value);
  void changed(bool otherRows);

  std::vector<bool> keys_;  // by column
  bool deletesInDatabase_ = false, onDisk_ = false;
  std::unique_ptr<std::pmr::unsynchronized_pool_resource> pool_;
  std::vector<Row> buffers_[3];
  std::unordered_map<RowId, Original> originals_;
  RowId lastId_ = 0;
  long version_ = 0, generation_ = 0, idEpoch_ = 0;
  std::vector<std::weak_ptr<RowsListener>> listeners_;
};

}  // namespace vn
