#include "vantile/rows/store/rows.h"

#include <algorithm>
#include <climits>
#include <new>
#include <string_view>
#include <utility>

#include "platform/files/pagememory.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"

namespace vn {

namespace {

// A text of up to this many bytes is stored inside its cell.
constexpr std::size_t maxInlineText = 12;

// When the list of the latest changes is full, its older half is forgotten.
constexpr std::size_t maxRememberedChanges = 32;

// One counter serves all Rows objects, so that a cache made for one of them never seems valid for another.
long nextVersion() {
  static long last = 0;
  return ++last;
}

std::unique_ptr<RowMemory> makeRowMemory(DataStorage storage) {
  return std::make_unique<RowMemory>(storage == DataStorage::disk ? platform::diskPageMemory() : platform::pageMemory());
}

}  // namespace

Rows::Rows(const VnTable& table, Memory memory) : pool_(memory == inPool ? makeRowMemory(DataStorage::memory) : nullptr) {
  adoptTable(table);
}

Rows::~Rows() { freeAllRows(); }

void Rows::adoptTable(const VnTable& table) {
  std::vector<bool> isKeyColumn{false};
  blobColumns_.clear();
  partialColumns_.clear();
  for (const VnColumn& column : table.columns) {
    const int number = int(isKeyColumn.size());
    const VnValueType type = column.type.type;
    if (type == VnValueType::blob) blobColumns_.push_back(number);
    if (type == VnValueType::date || type == VnValueType::time) partialColumns_.push_back({number, type});
    isKeyColumn.push_back(column.key);
  }
  if (isKeyColumn.size() != isKeyColumn_.size()) clear();

  isKeyColumn_ = std::move(isKeyColumn);
  isUpdatable_ = table.isUpdatable();
  setStorage(table.dataStorage);
}

// ---- Reading ----

std::optional<long> Rows::find(RowId id, Buffer buffer, long near) const {
  if (buffer == primary && id == lastRemovedId_ && version_ == versionAfterRemoval_) return std::nullopt;

  const long end = count(buffer);
  const long start = std::clamp(near, 0L, end);
  for (long before = start - 1, after = start; before >= 0 || after < end; before--, after++) {
    if (after < end && row(after, buffer).id() == id) return after;
    if (before >= 0 && row(before, buffer).id() == id) return before;
  }
  return std::nullopt;
}

const Cell& Rows::original(const Row& row, int column) const {
  assert(hasColumn(column));
  return (isChanged(row, column) ? originals_.at(row.id()).row : row).cells()[column];
}

std::optional<std::string_view> Rows::blob(const Row& row, int column) const {
  assert(hasColumn(column));
  return blobs_ ? blobs_->find(row.cells()[column]) : std::nullopt;
}

std::vector<Cell> Rows::values(const Row& row) const {
  std::vector<Cell> values(row.cells() + 1, row.cells() + 1 + columnCount());
  for (const int column : blobColumns_) {
    const std::optional<std::string_view> document = blob(row, column);
    values[std::size_t(column) - 1] = document ? Cell::text(*document) : Cell();
  }
  return values;
}

bool Rows::isChanged(const Row& row, int column) const {
  assert(hasColumn(column));
  if (originals_.empty()) return false;
  const auto original = originals_.find(row.id());
  return original != originals_.end() && original->second.isColumnChanged[std::size_t(column)];
}

VnItemStatus Rows::status(const Row& row, int column) const {
  assert(column == 0 || hasColumn(column));
  const bool isNew = row.hasFlag(Row::isNew);
  const bool isModified = row.hasFlag(Row::modified);
  if (column == 0 && isNew) return isModified ? VNST_NEWMODIFIED : VNST_NEW;
  if (column == 0) return isModified ? VNST_MODIFIED : VNST_NOTMODIFIED;

  // A new row has no original values, so each item that has a value counts as modified.
  const bool isItemModified = isNew ? isModified && !row.cells()[column].isNull() : isChanged(row, column);
  return isItemModified ? VNST_MODIFIED : VNST_NOTMODIFIED;
}

// ---- Memory ----

// Converts the bytes among the values to cells that refer to them. Blobs that are stored already stay as they are.
std::vector<Cell> Rows::storeBlobs(std::span<const Cell> values) {
  std::vector<Cell> stored(values.begin(), values.end());
  for (const int column : blobColumns_) {
    Cell& value = stored[std::size_t(column) - 1];
    if (!value.text().data()) continue;
    if (!blobs_) blobs_ = std::make_unique<BlobStore>(pool_ ? platform::diskPageMemory() : *std::pmr::new_delete_resource());
    value = blobs_->add(value.text());
  }
  return stored;
}

void Rows::removeBlobs(const Row& row) {
  if (!blobs_) return;
  for (const int column : blobColumns_) blobs_->remove(row.cells()[column]);
}

void Rows::removeReplacedBlobs(const Row& oldRow, const Row& newRow) {
  if (!blobs_) return;
  for (const int column : blobColumns_)
    if (oldRow.cells()[column].number() != newRow.cells()[column].number()) blobs_->remove(oldRow.cells()[column]);
}

Row Rows::allocateRow(std::span<const Cell> values, Row::Header header) {
  assert(int(values.size()) == columnCount());
  std::vector<Cell> valuesWithBlobs;
  if (!blobColumns_.empty()) {
    valuesWithBlobs = storeBlobs(values);
    values = valuesWithBlobs;
  }

  std::size_t size = sizeof(Row::Header) + values.size_bytes();
  for (const Cell& value : values)
    if (const std::size_t length = value.text().size(); length > maxInlineText) size += length;

  if (!std::in_range<std::uint32_t>(size)) throw std::bad_alloc();
  header.blockSize = std::uint32_t(size);

  Row row;
  row.header_ = new (memory().allocate(size, alignof(Cell))) Row::Header(header);
  Cell* nextCell = reinterpret_cast<Cell*>(row.header_ + 1);
  char* nextText = reinterpret_cast<char*>(nextCell + values.size());
  for (const Cell& value : values) {
    const std::string_view text = value.text();
    if (text.size() > maxInlineText) {
      std::ranges::copy(text, nextText);
      new (nextCell++) Cell(Cell::text({nextText, text.size()}));
      nextText += text.size();
    } else {
      new (nextCell++) Cell(value);
    }
  }

  for (const auto [column, type] : partialColumns_) {
    Cell& cell = reinterpret_cast<Cell*>(row.header_)[column];
    if (const VnDateTime value = cell.dateTime(); hasDate(value) || hasTime(value)) cell = restrictToType(type, value);
  }
  return row;
}

Row Rows::copyWithValue(const Row& row, int column, const Cell& value) {
  std::vector<Cell> values(row.cells() + 1, row.cells() + 1 + columnCount());
  values[std::size_t(column) - 1] = value;
  return allocateRow(values, *row.header_);
}

void Rows::freeRow(Row row) { memory().deallocate(row.header_, row.header_->blockSize, alignof(Cell)); }

std::pmr::memory_resource& Rows::memory() const { return pool_ ? *pool_ : *std::pmr::new_delete_resource(); }

// The rows need no destructor, so a pool releases them all at once.
void Rows::freeAllRows() {
  blobs_.reset();
  if (pool_) return pool_->release();

  for (const auto& rows : buffers_) std::ranges::for_each(rows, [&](Row row) { freeRow(row); });
  for (const auto& [id, original] : originals_) freeRow(original.row);
}

void Rows::dropOriginal(RowId id) {
  const auto original = originals_.find(id);
  if (original == originals_.end()) return;
  freeRow(original->second.row);
  originals_.erase(original);
}

void Rows::setStorage(DataStorage storage) {
  if (storage == storage_ || !pool_) return;
  storage_ = storage;

  // The old pool must live until every row has been copied out of it.
  const auto oldPool = std::exchange(pool_, makeRowMemory(storage));
  const auto copyToNewPool = [&](Row& row) { row = allocateRow({row.cells() + 1, std::size_t(columnCount())}, *row.header_); };
  for (auto& rows : buffers_) std::ranges::for_each(rows, copyToNewPool);
  for (auto& [id, original] : originals_) copyToNewPool(original.row);
  noteValuesChanged();
}

// ---- Changing ----

ChangedRows Rows::changedRows(Buffer buffer, long first, long end, int column) const {
  if (buffer == primary) return {.first = first, .sameRowsBehind = count() - end, .column = column};

  // The primary buffer is the same as before, however many rows it has.
  return {.first = LONG_MAX, .sameRowsBehind = LONG_MAX, .column = column};
}

void Rows::noteValuesChanged(const ChangedRows& changed) {
  if (changes_.size() == maxRememberedChanges) changes_.erase(changes_.begin(), changes_.begin() + maxRememberedChanges / 2);
  changes_.push_back({version_, changed});
  version_ = nextVersion();
}

void Rows::noteRowsChanged(const ChangedRows& changed) {
  noteValuesChanged(changed);
  generation_ = version_;
}

std::optional<ChangedRows> Rows::changedSince(long version) const {
  if (version == version_) return ChangedRows{.first = count()};

  auto change = std::ranges::find(changes_, version, &Change::oldVersion);
  if (change == changes_.end()) return std::nullopt;

  ChangedRows whole = change->rows;
  for (++change; change != changes_.end(); ++change) {
    whole.first = std::min(whole.first, change->rows.first);
    whole.sameRowsBehind = std::min(whole.sameRowsBehind, change->rows.sameRowsBehind);
    if (change->rows.column != whole.column) whole.column = 0;
  }
  whole.first = std::min(whole.first, count());
  whole.sameRowsBehind = std::min(whole.sameRowsBehind, count() - whole.first);
  return whole;
}

void Rows::countStoredValues(const Row& row, std::size_t count) {
  row.header_->changeCount += std::uint32_t(count);
  const unsigned source = row.hasFlag(Row::fromPartner) ? partnerSource : ownSource;
  if (source < sources_.size()) sources_[source].changes += std::uint32_t(count);
}

void Rows::insert(long before, std::span<const Cell> values, unsigned flags) {
  assert(hasRows(before, before, primary));
  const Row row = allocateRow(values, {.id = ++lastId_, .flags = flags});
  buffers_[primary].insert(buffers_[primary].begin() + before, row);
  countStoredValues(row, values.size());
  noteRowsChanged(changedRows(primary, before, before + 1));
}

void Rows::set(long index, int column, const Cell& value, Buffer buffer) {
  assert(hasRow(index, buffer) && hasColumn(column));
  Row& row = buffers_[buffer][std::size_t(index)];
  const Row oldRow = row;
  row = copyWithValue(oldRow, column, value);
  removeReplacedBlobs(oldRow, row);
  row.header_->flags = (row.header_->flags | Row::modified) & ~unsigned(Row::sent);
  countStoredValues(row, 1);

  // At the first change of a retrieved row its old block becomes the original.
  bool isOldRowOriginal = false;
  if (!row.hasFlag(Row::isNew)) {
    if (isKeyColumn_[std::size_t(column)]) row.header_->flags |= Row::keyChanged;
    const auto [original, isFirstChange] = originals_.try_emplace(row.id(), oldRow, std::vector<bool>(isKeyColumn_.size()));
    original->second.isColumnChanged[std::size_t(column)] = true;
    isOldRowOriginal = isFirstChange;
  }
  if (!isOldRowOriginal) freeRow(oldRow);
  noteValuesChanged(changedRows(buffer, index, index + 1, column));
}

void Rows::setFlag(long index, Row::Flag flag, bool on, Buffer buffer) {
  assert(hasRow(index, buffer));
  unsigned& flags = buffers_[buffer][std::size_t(index)].header_->flags;
  flags = on ? flags | flag : flags & ~unsigned(flag);
  noteValuesChanged(changedRows(buffer, index, index + 1));
}

void Rows::remove(long index) {
  assert(hasRow(index, primary));
  const Row row = buffers_[primary][std::size_t(index)];
  if (row.hasFlag(Row::isNew) && row.hasFlag(Row::inserted)) removedInsertions_.push_back(stateOf(row));
  lastRemovedId_ = row.id();
  if (row.hasFlag(Row::isNew) || !isUpdatable_) {
    erase(primary, index, index + 1);
  } else {
    row.header_->flags &= ~unsigned(Row::beingDeleted | Row::sent);
    move(primary, index, index + 1, deleted, count(deleted));
  }
  versionAfterRemoval_ = version_;
}

void Rows::forgetInsertions() {
  removedInsertions_.clear();
  for (const std::vector<Row>& rows : buffers_)
    for (const Row& row : rows) row.header_->flags &= ~unsigned(Row::inserted);
}

void Rows::move(Buffer from, long first, long end, Buffer to, long before) {
  assert(hasRows(first, end, from) && hasRows(before, before, to));
  std::vector<Row>& source = buffers_[from];
  std::vector<Row>& target = buffers_[to];
  if (from != to) {
    target.insert(target.begin() + before, source.begin() + first, source.begin() + end);
    source.erase(source.begin() + first, source.begin() + end);
    return noteRowsChanged(from == primary ? changedRows(primary, first, first) : changedRows(to, before, before + end - first));
  }

  if (before < first)
    std::rotate(source.begin() + before, source.begin() + first, source.begin() + end);
  else if (before > end)
    std::rotate(source.begin() + first, source.begin() + end, source.begin() + before);
  noteRowsChanged(changedRows(to, std::min(first, before), std::max(end, before)));
}

void Rows::gather(std::span<const Position> positions, Buffer to, long before) {
  if (positions.empty()) return;
  assert(hasRows(before, before, to));

  std::vector<Row> gathered;
  for (const auto& [buffer, index] : positions) {
    assert(buffer != to && hasRow(index, buffer) && row(index, buffer).header_);
    gathered.push_back(std::exchange(buffers_[buffer][std::size_t(index)], Row()));
  }
  for (std::vector<Row>& rows : buffers_) std::erase_if(rows, [](const Row& row) { return !row.header_; });
  buffers_[to].insert(buffers_[to].begin() + before, gathered.begin(), gathered.end());
  noteRowsChanged();
}

void Rows::erase(Buffer buffer, long first, long end) {
  assert(hasRows(first, end, buffer));
  for (long index = first; index < end; index++) {
    dropOriginal(row(index, buffer).id());
    removeBlobs(row(index, buffer));
    freeRow(row(index, buffer));
  }
  buffers_[buffer].erase(buffers_[buffer].begin() + first, buffers_[buffer].begin() + end);
  noteRowsChanged(changedRows(buffer, first, first));
}

void Rows::reorder(std::span<const unsigned> oldIndexes) {
  assert(long(oldIndexes.size()) == count());
  std::vector<Row> ordered;
  ordered.reserve(oldIndexes.size());
  for (const unsigned index : oldIndexes) ordered.push_back(row(index));
  buffers_[primary] = std::move(ordered);
  noteRowsChanged();
}

void Rows::acceptChanges() {
  for (const auto& [id, original] : originals_) freeRow(original.row);
  originals_.clear();

  for (const Row& row : buffers_[deleted]) {
    rememberIfSentDeletion(row);
    removeBlobs(row);
    freeRow(row);
  }
  buffers_[deleted].clear();

  // A new row that was never modified has not been inserted, so it stays new.
  for (const Buffer buffer : {primary, filtered})
    for (const Row& row : buffers_[buffer])
      if (row.hasFlag(Row::modified)) row.header_->flags &= ~unsigned(Row::isNew | Row::modified | Row::keyChanged);
  noteValuesChanged();
}

void Rows::acceptChanges(long index, Buffer buffer) {
  assert(hasRow(index, buffer));
  if (buffer == deleted) {
    rememberIfSentDeletion(row(index, deleted));
    return erase(deleted, index, index + 1);
  }

  const Row row = buffers_[buffer][std::size_t(index)];
  dropOriginal(row.id());
  row.header_->flags &= ~unsigned(Row::modified | Row::keyChanged);
  noteValuesChanged(changedRows(buffer, index, index + 1));
}

void Rows::acceptSentChanges() {
  for (const Buffer buffer : allBuffers) {
    // The loop runs backwards because accepting a deleted row removes it.
    for (long index = count(buffer) - 1; index >= 0; index--) {
      if (!row(index, buffer).hasFlag(Row::sent)) continue;
      setFlag(index, Row::isNew, false, buffer);
      acceptChanges(index, buffer);
    }
  }
}

void Rows::clear() {
  freeAllRows();
  // The lists keep their memory, because the next retrieve usually brings as many rows again.
  for (auto& rows : buffers_) rows.clear();
  originals_.clear();
  sources_.clear();
  sentDeletions_.clear();
  removedInsertions_.clear();
  partnerIds_.clear();
  lastId_ = 0;
  noteRowsChanged();
  idEpoch_ = generation_;
}

void Rows::countMove(Buffer buffer, long first, long end) {
  for (long index = first; index < end; index++) row(index, buffer).header_->changeCount++;
}

// ---- Restoring saved rows ----

void Rows::restore(Buffer buffer, std::span<const Cell> values, const State& state) {
  assert(state.id != 0);
  const bool isFromPartner = state.origin.source == partnerSource;
  const unsigned flags = isFromPartner ? state.flags | Row::fromPartner : state.flags;
  buffers_[buffer].push_back(allocateRow(values, {.id = state.id, .flags = flags, .changeCount = state.changeCount}));
  if (isFromPartner && state.origin.id != state.id) partnerIds_[state.id] = state.origin.id;

  lastId_ = std::max(lastId_, state.id);
  noteRowsChanged(changedRows(buffer, count(buffer) - 1, count(buffer)));
}

void Rows::replace(const Position& position, std::span<const Cell> values, unsigned flags) {
  assert(hasRow(position.index, position.buffer));
  Row& row = buffers_[position.buffer][std::size_t(position.index)];
  Row::Header header = *row.header_;
  header.flags = (header.flags & Row::fromPartner) | flags;

  // The new block is filled before the old one is freed, because `values` may point into it.
  const Row oldRow = std::exchange(row, allocateRow(values, header));
  removeReplacedBlobs(oldRow, row);
  freeRow(oldRow);
  dropOriginal(row.id());
  countStoredValues(row, values.size());
  noteValuesChanged(changedRows(position.buffer, position.index, position.index + 1));
}

void Rows::restoreOriginals(long index, std::span<const std::optional<Cell>> values, Buffer buffer) {
  assert(int(values.size()) == columnCount());
  const Row current = row(index, buffer);
  if (current.hasFlag(Row::isNew)) return;

  std::vector<Cell> cells;
  std::vector<bool> isColumnChanged{false};
  for (const std::optional<Cell>& value : values) {
    cells.push_back(value.value_or(current.cells()[cells.size() + 1]));
    isColumnChanged.push_back(value.has_value());
  }

  Original original{allocateRow(cells, *current.header_), std::move(isColumnChanged)};
  dropOriginal(current.id());
  originals_.emplace(current.id(), std::move(original));
  noteValuesChanged(changedRows(buffer, index, index + 1));
}

void Rows::noteMissingKey(long index, Buffer buffer) {
  const Row& received = row(index, buffer);
  for (int column = 1; column <= columnCount(); column++) {
    const bool isMissing = isKeyColumn_[std::size_t(column)] && original(received, column).isNull();
    if (isMissing && !received.hasFlag(Row::isNew)) return setFlag(index, Row::hasUnsentNulls, true, buffer);
  }
}

RowOrigin Rows::origin(const Row& row) const {
  if (!row.hasFlag(Row::fromPartner)) return {ownSource, row.id()};
  const auto partnerId = partnerIds_.find(row.id());
  return {partnerSource, partnerId == partnerIds_.end() ? row.id() : partnerId->second};
}

void Rows::rememberIfSentDeletion(const Row& row) {
  if (!sources_.empty() && row.hasFlag(Row::sent)) sentDeletions_.push_back(stateOf(row));
}

void Rows::forgetSentMarks() {
  sentDeletions_.clear();
  for (const std::vector<Row>& rows : buffers_)
    for (const Row& row : rows) row.header_->flags &= ~unsigned(Row::sent);
}

// ---- Listeners ----

void Rows::addListener(std::weak_ptr<RowsListener> listener) { listeners_.push_back(std::move(listener)); }

void Rows::removeListener(const std::weak_ptr<RowsListener>& listener) {
  std::erase_if(listeners_, [&](const auto& other) { return !other.owner_before(listener) && !listener.owner_before(other); });
}

void Rows::notifyListeners(const std::function<void(RowsListener&)>& notification) {
  std::erase_if(listeners_, [](const auto& listener) { return listener.expired(); });
  const auto snapshot = listeners_;
  for (const auto& listener : snapshot)
    if (const auto alive = listener.lock()) notification(*alive);
}

void appendValues(Rows& rows, std::span<const DbValue> values, unsigned flags) { rows.append(cellsOf(values, rows.columnCount()), flags); }

}  // namespace vn
