#pragma once
// The storage of a Vantile's rows: three buffers, and the original values of the rows that have been modified. Vantiles that share their
// data use one Rows object, each through its own View.
//
// The methods here only change the storage. Use the functions of operations/ for changes that the windows must learn about.
// Rows are addressed by their index in a buffer, from 0, and columns by their number, from 1. They must exist,
// which only builds with tests check.
//
// A date never has a time, and a time never has a date: whatever is stored in such a column loses the other part.
//
// A function that takes the value of a blob column expects its bytes, as a text. They are kept outside the row, and `blob` finds them
// again.

#include <array>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "platform/support/stateslots.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/blobstore.h"
#include "vantile/rows/store/row.h"
#include "vantile/rows/store/rowmemory.h"
#include "vantile/rows/store/sources.h"

namespace vn {

class RowsListener;

// The part of the primary buffer to which some changes were confined. A cache that knows how many rows there were before can replace what
// it has derived from this part, and move along the rest.
struct ChangedRows {
  // All rows in front of this one are the same as before.
  long first = 0;

  // This many rows at the end of the buffer are the same as before.
  long sameRowsBehind = 0;

  // If only values in one column have changed, this is its number, otherwise 0.
  int column = 0;
};

class Rows {
 public:
  enum Buffer { primary = VNB_PRIMARY, deleted = VNB_DELETED, filtered = VNB_FILTERED };
  static constexpr Buffer allBuffers[] = {primary, deleted, filtered};
  static constexpr Buffer undeletedBuffers[] = {primary, filtered};

  struct Position {
    Buffer buffer;
    long index;
  };

  // Everything that a row has besides its values.
  struct State {
    RowId id = 0;
    unsigned flags = 0;
    std::uint32_t changeCount = 0;
    RowOrigin origin{};
  };

  // A pool is fastest for many rows. The heap suits the thousands of small sets that the nested reports of one Vantile can have.
  enum Memory { inPool, onHeap };

  explicit Rows(const VnTable& table, Memory memory = inPool);
  ~Rows();
  Rows(const Rows&) = delete;

  // Takes over the table's current keys and storage setting. If the number of columns has changed, all rows are discarded.
  void adoptTable(const VnTable& table);

  // ---- Reading ----

  int columnCount() const { return int(isKeyColumn_.size()) - 1; }
  const std::vector<int>& blobColumns() const { return blobColumns_; }
  long count(Buffer buffer = primary) const { return long(buffers_[buffer].size()); }
  const Row& row(long index, Buffer buffer = primary) const {
    assert(hasRow(index, buffer));
    return buffers_[buffer][std::size_t(index)];
  }

  // Returns the index of the row with this id, or nullopt if it is not in the buffer. The search is linear and begins at the index `near`.
  // Use a TrackedRow to find a row again after foreign code, because its id may then belong to another row.
  std::optional<long> find(RowId id, Buffer buffer = primary, long near = 0) const;

  // Returns the highest id given out so far, or 0.
  RowId lastId() const { return lastId_; }

  // Returns the value that the item had when it was last retrieved or saved.
  const Cell& original(const Row& row, int column) const;

  // Returns the bytes of an item in a blob column, or nullopt if it is null. They are valid until the item is set or the row is freed.
  std::optional<std::string_view> blob(const Row& row, int column) const;

  // Returns the row's values in the form in which a function takes them, for a copy of the row. `values[0]` is column 1. They are valid
  // until the row changes.
  std::vector<Cell> values(const Row& row) const;

  // Returns whether the item has been set since then. This is never true for the items of a new row.
  bool isChanged(const Row& row, int column) const;

  // Returns whether `isChanged` is true for any item of the row.
  bool hasOriginals(const Row& row) const { return originals_.contains(row.id()); }

  // Returns the status of an item, or of the whole row if `column` is 0.
  VnItemStatus status(const Row& row, int column = 0) const;

  // ---- Changing ----

  // Adds a row to the primary buffer. `values[0]` is column 1, and `flags` combines Row::Flag values. Texts are copied.
  void append(std::span<const Cell> values, unsigned flags = 0) { insert(count(), values, flags); }

  // Does the same in front of the row `before`.
  void insert(long before, std::span<const Cell> values, unsigned flags = 0);

  // Sets an item, marks the row as modified, and remembers the original value.
  void set(long index, int column, const Cell& value, Buffer buffer = primary);

  void setFlag(long index, Row::Flag flag, bool on, Buffer buffer = primary);

  // Removes a row from the primary buffer. It goes to the delete buffer if an update has to delete it from the database.
  void remove(long index);

  // Returns the removed rows that had the flag Row::inserted, and forgets them.
  std::vector<State> takeRemovedInsertions() { return std::exchange(removedInsertions_, {}); }

  // Forgets them and removes that flag from all rows, because the database does not have them.
  void forgetInsertions();

  // Moves the rows [first, end) in front of the row that has the index `before` at the time of the call.
  void move(Buffer from, long first, long end, Buffer to, long before);

  // Moves rows from the other buffers, in the given order, in front of the row `before`. No position may occur twice.
  void gather(std::span<const Position> positions, Buffer to, long before);

  // Frees the rows [first, end). Unlike `remove`, this never makes an update delete them from the database.
  void erase(Buffer buffer, long first, long end);

  // Permutes the whole primary buffer: the row at `oldIndexes[i]` moves to index i.
  void reorder(std::span<const unsigned> oldIndexes);

  // Declares that the database now has all rows as they are: modified rows become unmodified, and the delete buffer is emptied.
  void acceptChanges();

  // Does the same for one row, except that a new row stays new. A row of the delete buffer is freed.
  void acceptChanges(long index, Buffer buffer);

  // Does the same for the rows that have the flag Row::sent, which are no longer new afterwards.
  void acceptSentChanges();

  // Discards the rows of all buffers.
  void clear();

  // Adds 1 to the change count of the rows [first, end).
  void countMove(Buffer buffer, long first, long end);

  // ---- Restoring saved rows ----

  State stateOf(const Row& row) const { return {row.id(), row.flags(), row.changeCount(), origin(row)}; }

  // Adds a row with exactly this state to the end of a buffer. No other row may have its id.
  void restore(Buffer buffer, std::span<const Cell> values, const State& state);

  // Call this when a row has come from a file or a partner. If its key has a null, only the sender can know the real one, so the row gets
  // the flag Row::hasUnsentNulls. Without that, an update could take another row for this one.
  void noteMissingKey(long index, Buffer buffer);

  // Replaces all values of a row and its status, which `flags` gives as in a status word. The row loses its original values.
  void replace(const Position& position, std::span<const Cell> values, unsigned flags);

  // Gives a row its original values without changing its status. `values[0]` is column 1, and nullopt stands for an unchanged item.
  // A new row has no original values, and stays as it is.
  void restoreOriginals(long index, std::span<const std::optional<Cell>> values, Buffer buffer);

  // ---- Where the rows come from ----

  // Identifies this object to its partners. It is random, and never 0.
  std::uint32_t sourceId() const { return sourceId_; }

  // The list is empty until the rows are first saved with their state, and again after `clear`.
  ChangeSources& sources() { return sources_; }

  // Returns a copy of that list, or if it is empty, a list with this object as its only source.
  ChangeSources sourcesWithOwn() const { return sources_.empty() ? ChangeSources{{.id = sourceId_}} : sources_; }

  RowOrigin origin(const Row& row) const;

  // Once there are sources, this lists the rows that updates have deleted from the database, so that the partner can learn of them.
  std::span<const State> sentDeletions() const { return sentDeletions_; }

  // Empties that list and removes the flag Row::sent from all rows, after the partner has been given both.
  void forgetSentMarks();

  // ---- Detecting changes. Caches compare these numbers, which are unique among all Rows objects. ----

  // Changes whenever anything changes.
  long version() const { return version_; }

  // Changes when rows are added, removed or reordered.
  long generation() const { return generation_; }

  // Changes when the ids start again from 1, which invalidates everything that is stored by id.
  long idEpoch() const { return idEpoch_; }

  // Changes the version although no row has changed, so that what is derived from the rows is checked again. An aggregate can also depend
  // on a function of the host, for example.
  void invalidateDerivedValues() { noteValuesChanged(changedRows(filtered, 0, 0)); }

  // Returns where the rows have changed since they had this version. The result is nullopt if that is so many changes ago that it is no
  // longer known, or if the version is that of another object.
  std::optional<ChangedRows> changedSince(long version) const;

  // Higher layers keep here what they know about these rows, whichever Vantile or view displays them.
  platform::StateSlots state;

  // ---- Listeners ----

  void addListener(std::weak_ptr<RowsListener> listener);
  void removeListener(const std::weak_ptr<RowsListener>& listener);

  // Calls `notification` for each listener that still exists. A listener may add or remove listeners meanwhile.
  void notifyListeners(const std::function<void(RowsListener&)>& notification);

 private:
  // The state of a modified row before its first change.
  struct Original {
    Row row;
    std::vector<bool> isColumnChanged;
  };

  // The asserts use these.
  bool hasRow(long index, Buffer buffer) const { return index >= 0 && index < count(buffer); }
  bool hasRows(long first, long end, Buffer buffer) const { return first >= 0 && first <= end && end <= count(buffer); }
  bool hasColumn(int column) const { return column >= 1 && column <= columnCount(); }

  Row allocateRow(std::span<const Cell> values, Row::Header header);
  Row copyWithValue(const Row& row, int column, const Cell& value);
  void freeRow(Row row);
  void freeAllRows();
  std::vector<Cell> storeBlobs(std::span<const Cell> values);
  void removeBlobs(const Row& row);
  void removeReplacedBlobs(const Row& oldRow, const Row& newRow);
  std::pmr::memory_resource& memory() const;
  void dropOriginal(RowId id);
  void rememberIfSentDeletion(const Row& row);
  void countStoredValues(const Row& row, std::size_t count);
  void setStorage(DataStorage storage);

  // Returns the part that a change of the rows [first, end) affects, after the change.
  ChangedRows changedRows(Buffer buffer, long first, long end, int column = 0) const;

  // Every change ends with one of these. The second one is for rows that were added, removed or reordered.
  void noteValuesChanged(const ChangedRows& changed = {});
  void noteRowsChanged(const ChangedRows& changed = {});

  // This vector is indexed by column number, so element 0 is unused.
  std::vector<bool> isKeyColumn_;
  std::vector<int> blobColumns_;

  // The columns that hold dates without times, or times without dates.
  struct PartialColumn {
    int column;
    VnValueType type;
  };
  std::vector<PartialColumn> partialColumns_;
  bool isUpdatable_ = false;
  DataStorage storage_ = DataStorage::memory;

  // This is null if the rows are on the heap.
  std::unique_ptr<RowMemory> pool_;
  // This is null until there is a blob.
  std::unique_ptr<BlobStore> blobs_;
  std::array<std::vector<Row>, 3> buffers_;
  std::unordered_map<RowId, Original> originals_;
  RowId lastId_ = 0;

  // Until the rows change again, nobody has to search the primary buffer for the row that was removed last.
  RowId lastRemovedId_ = 0;
  long versionAfterRemoval_ = 0;

  const std::uint32_t sourceId_ = newSourceId();
  ChangeSources sources_;
  std::vector<State> sentDeletions_;
  std::vector<State> removedInsertions_;

  // The ids that rows have in the partner, where they differ from their ids here.
  std::unordered_map<RowId, RowId> partnerIds_;

  long version_ = 0;
  long generation_ = 0;
  long idEpoch_ = 0;

  struct Change {
    // The version that the rows had before the change.
    long oldVersion;
    ChangedRows rows;
  };

  // The latest changes, with the oldest first.
  std::vector<Change> changes_;

  std::vector<std::weak_ptr<RowsListener>> listeners_;
};

// Converts a VnBuffer that an application has passed. Returns nullopt for any other number.
inline std::optional<Rows::Buffer> toRowBuffer(long code) {
  if (code < Rows::primary || code > Rows::filtered) return std::nullopt;
  return Rows::Buffer(code);
}

// Appends a row without notifying any listener. Columns beyond the end of `values` are null.
void appendValues(Rows& rows, std::span<const DbValue> values, unsigned flags = 0);

}  // namespace vn
