#include "vantile/rows/store/rows.h"

#include <new>

#include "platform/files/pagememory.h"

namespace vn {

namespace {

long nextNumber() {  // one count for all rows: what was made for others never seems to fit
  static long last = 0;
  return ++last;
}

// A block for a row is never asked of the system alone, however long its texts are.
std::unique_ptr<std::pmr::unsynchronized_pool_resource> poolOn(bool disk) {
  const std::pmr::pool_options options{.max_blocks_per_chunk = 0, .largest_required_pool_block = std::size_t(1) << 22};
  return std::make_unique<std::pmr::unsynchronized_pool_resource>(options, disk ? &platform::diskPageMemory() : &platform::pageMemory());
}

constexpr std::size_t longestInside = 12;  // bytes of a text that stand in its cell

}  // namespace

Rows::Rows(const VnTable& table) : pool_(poolOn(false)) { adoptTable(table); }
Rows::~Rows() = default;

void Rows::adoptTable(const VnTable& table) {
  std::vector<bool> keys{false};
  for (const VnColumn& column : table.columns) keys.push_back(column.key);
  if (keys.size() != keys_.size()) clear();
  keys_ = std::move(keys);
  deletesInDatabase_ = !table.updateTable.empty();
  for (const VnUpdateMethod* method : {&table.insertMethod, &table.updateMethod, &table.deleteMethod})
    deletesInDatabase_ = deletesInDatabase_ || !method->name.empty();
  storeOn(table.dataStorage == DataStorage::disk);
}

std::optional<long> Rows::find(RowId id, Buffer buffer) const {
  const auto& rows = buffers_[buffer];
  const auto place = std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return row.id() == id; });
  return place == rows.end() ? std::nullopt : std::optional(long(place - rows.begin()));
}

const Cell& Rows::original(const Row& row, int column) const {
  return (isChanged(row, column) ? originals_.at(row.id()).row : row).cells()[column];
}

bool Rows::isChanged(const Row& row, int column) const {
  if (originals_.empty()) return false;
  const auto kept = originals_.find(row.id());
  return kept != originals_.end() && kept->second.changed[std::size_t(column)];
}

int Rows::status(const Row& row, int column) const {
  const bool isNew = row.hasFlag(Row::isNew), isModified = row.hasFlag(Row::modified);
  if (column == 0) return (isNew ? 2 : 0) + (isModified ? 1 : 0);
  return isNew ? isModified && !row.cells()[column].isNull() : isChanged(row, column);
}

Row::Header* Rows::allocate(std::size_t size) { return static_cast<Row::Header*>(pool_->allocate(size, alignof(Row::Header))); }

Row Rows::make(std::span<const Cell> values, RowId id, unsigned marks) {
  std::size_t size = sizeof(Row::Header) + values.size_bytes();
  for (const Cell& value : values)
    if (const std::size_t length = value.text().size(); length > longestInside) size += length;
  Row row;
  row.header_ = new (allocate(size)) Row::Header{id, marks, size};
  Cell* cells = reinterpret_cast<Cell*>(row.header_ + 1);
  char* texts = reinterpret_cast<char*>(cells + values.size());
  for (const Cell& value : values) {
    const std::string_view text = value.text();
    if (text.size() > longestInside) {
      texts = std::copy(text.begin(), text.end(), texts);
      new (cells++) Cell(Cell::text({texts - text.size(), text.size()}));
    } else
      new (cells++) Cell(value);
  }
  return row;
}

void Rows::free(Row row) { pool_->deallocate(row.header_, row.header_->size, alignof(Row::Header)); }

void Rows::forget(RowId id) {
  const auto kept = originals_.find(id);
  if (kept == originals_.end()) return;
  free(kept->second.row);
  originals_.erase(kept);
}

void Rows::storeOn(bool disk) {
  if (disk == onDisk_) return;
  onDisk_ = disk;
  const auto former = std::exchange(pool_, poolOn(disk));
  const auto copy = [&](Row& row) { row = make({row.cells() + 1, keys_.size() - 1}, row.id(), row.header_->flags); };
  for (auto& rows : buffers_) std::for_each(rows.begin(), rows.end(), copy);
  for (auto& [id, original] : originals_) copy(original.row);
  changed(false);
}

void Rows::changed(bool otherRows) {
  version_ = nextNumber();
  if (otherRows) generation_ = version_;
}

void Rows::append(std::span<const Cell> values, unsigned marks) {
  buffers_[primary].push_back(make(values, ++lastId_, marks));
  changed(true);
}

Row Rows::rewritten(const Row& row, int column, const Cell& value) {
  std::vector<Cell> values(row.cells() + 1, row.cells() + keys_.size());
  values[std::size_t(column) - 1] = value;
  return make(values, row.id(), row.header_->flags);
}

void Rows::set(long index, int column, const Cell& value, Buffer buffer) {
  Row& row = buffers_[buffer][std::size_t(index)];
  const Row former = row;
  row = rewritten(former, column, value);
  row.header_->flags = (row.header_->flags | Row::modified) & ~unsigned(Row::sent);  // not with this value
  bool isKept = false;
  if (!row.hasFlag(Row::isNew)) {
    if (keys_[std::size_t(column)]) row.header_->flags |= Row::keyChanged;
    const auto [original, isFirst] = originals_.try_emplace(row.id(), former, std::vector<bool>(keys_.size()));
    original->second.changed[std::size_t(column)] = true;
    isKept = isFirst;
  }
  if (!isKept) free(former);
  changed(false);
}

void Rows::setOriginal(long index, int column, const Cell& value, Buffer buffer) {
  const Row& row = buffers_[buffer][std::size_t(index)];
  const auto [place, isFirst] = originals_.try_emplace(row.id(), row, std::vector<bool>(keys_.size()));
  Original& original = place->second;
  const Row former = original.row;
  original.row = rewritten(former, column, value);
  original.changed[std::size_t(column)] = true;
  if (!isFirst) free(former);
  changed(false);
}

void Rows::setFlag(long index, Row::Flag mark, bool on, Buffer buffer) {
  unsigned& marks = buffers_[buffer][std::size_t(index)].header_->flags;
  marks = on ? marks | mark : marks & ~unsigned(mark);
  changed(false);
}

void Rows::remove(long index) {
  const Row row = buffers_[primary][std::size_t(index)];
  if (!row.hasFlag(Row::isNew) && deletesInDatabase_) {
    row.header_->flags &= ~unsigned(Row::beingDeleted);
    if (!row.hasFlag(Row::keyChanged)) row.header_->flags &= ~unsigned(Row::sent);  // what an update has sent was not this
    move(primary, index, index + 1, deleted, count(deleted));
    return;
  }
  forget(row.id());
  free(row);
  buffers_[primary].erase(buffers_[primary].begin() + index);
  changed(true);
}

void Rows::move(Buffer from, long first, long end, Buffer to, long before) {
  auto &source = buffers_[from], &target = buffers_[to];
  if (from != to) {
    target.insert(target.begin() + before, source.begin() + first, source.begin() + end);
    source.erase(source.begin() + first, source.begin() + end);
  } else if (before < first)
    std::rotate(source.begin() + before, source.begin() + first, source.begin() + end);
  else if (before > end)
    std::rotate(source.begin() + first, source.begin() + end, source.begin() + before);
  changed(true);
}

void Rows::reorder(std::span<const unsigned> formerIndexes) {
  std::vector<Row> ordered;
  ordered.reserve(formerIndexes.size());
  for (const unsigned index : formerIndexes) ordered.push_back(buffers_[primary][index]);
  buffers_[primary] = std::move(ordered);
  changed(true);
}

void Rows::acceptChanges(bool keepDeleted) {
  for (const auto& [id, original] : originals_) free(original.row);
  originals_.clear();
  if (!keepDeleted) {
    for (const Row& row : buffers_[deleted]) free(row);
    buffers_[deleted].clear();
  }
  for (const Buffer buffer : {primary, filtered})
    for (const Row& row : buffers_[buffer])
      if (row.hasFlag(Row::modified)) row.header_->flags &= ~unsigned(Row::isNew | Row::modified | Row::keyChanged);
  changed(false);
}

void Rows::acceptChanges(long index, Buffer buffer) {
  const Row row = buffers_[buffer][std::size_t(index)];
  forget(row.id());
  row.header_->flags &= ~unsigned(Row::modified | Row::keyChanged);
  if (buffer == deleted) {
    free(row);
    buffers_[deleted].erase(buffers_[deleted].begin() + index);
  }
  changed(buffer == deleted);
}

void Rows::clear() {
  for (auto& rows : buffers_) rows = {};
  originals_.clear();
  pool_->release();
  lastId_ = 0;
  changed(true);
  idEpoch_ = generation_;
}

void Rows::notifyListeners(const std::function<void(RowsListener&)>& what) {
  std::erase_if(listeners_, [](const auto& watcher) { return watcher.expired(); });
  for (const auto& watcher : std::vector(listeners_))
    if (const auto alive = watcher.lock()) what(*alive);
}

}  // namespace vn
