#include "vantile/rows/transfer/changes.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/changeblob.h"

namespace vn {

namespace {

std::span<const VnColumn> columnsOf(const VnInstance& vantile) {
  return vantile.table ? std::span(vantile.table->columns) : std::span<const VnColumn>();
}

bool wasSent(const ChangedRow& row) { return row.state.flags & Row::sent; }

// ---- Sending ----

ChangedRow describeRow(const Rows& rows, const Row& row, std::span<const VnColumn> columns) {
  ChangedRow changed{rows.stateOf(row)};
  if (wasSent(changed)) return changed;

  changed.values = rows.values(row);
  for (int column = 1; column <= rows.columnCount(); column++) {
    const bool isBlob = columns[std::size_t(column) - 1].type.type == VnValueType::blob;
    std::optional<Cell>& original = changed.originals.emplace_back();
    if (rows.isChanged(row, column)) original = isBlob ? Cell() : rows.original(row, column);
  }
  return changed;
}

// The new rows that the partner knows. One that is deleted here leaves no trace in the rows, so the partner has to be told.
struct ReportedNewRows {
  long idEpoch = 0;
  std::vector<Rows::State> present{};

  // These are sent again, as all changes are, until the partner has saved its rows.
  std::vector<Rows::State> deleted{};
};

std::unordered_set<RowId> idsOf(const Rows& rows) {
  std::unordered_set<RowId> ids;
  for (const Rows::State& state : rows.sentDeletions()) ids.insert(state.id);
  for (const Rows::Buffer buffer : Rows::allBuffers)
    for (long index = 0; index < rows.count(buffer); index++) ids.insert(rows.row(index, buffer).id());
  return ids;
}

void noteDeletedNewRows(ReportedNewRows& reported, const Rows& rows) {
  if (reported.idEpoch != rows.idEpoch()) reported = {.idEpoch = rows.idEpoch()};
  if (reported.present.empty()) return;

  const std::unordered_set<RowId> ids = idsOf(rows);
  for (const Rows::State& state : std::exchange(reported.present, {}))
    if (!ids.contains(state.id)) reported.deleted.push_back(state);
}

void notePresentNewRows(ReportedNewRows& reported, const Rows& rows) {
  reported.idEpoch = rows.idEpoch();
  reported.present.clear();
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (row.hasFlag(Row::isNew) && statusWordOf(row.flags()) != 0) reported.present.push_back(rows.stateOf(row));
    }
  }
}

// A row of which only its state is known has null in all its columns.
ChangedRow describeDeletedNewRow(Rows::State state, std::size_t columnCount) {
  state.flags = Row::isNew | Row::modified;
  return {state, std::vector<Cell>(columnCount), std::vector<std::optional<Cell>>(columnCount)};
}

ChangeSet collectChangedRows(const Rows& rows, std::span<const VnColumn> columns, const ReportedNewRows& reported) {
  ChangeSet changes;
  for (const Rows::State& state : reported.deleted) changes.sections[Rows::deleted].push_back(describeDeletedNewRow(state, columns.size()));
  for (const Rows::State& state : rows.sentDeletions()) changes.sections[Rows::deleted].push_back({state});
  for (const Rows::Buffer buffer : Rows::allBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (statusWordOf(row.flags()) != 0) changes.sections[buffer].push_back(describeRow(rows, row, columns));
    }
  }
  return changes;
}

bool hasSentRowInDeleteBuffer(const Rows& rows) {
  for (long index = 0; index < rows.count(Rows::deleted); index++)
    if (rows.row(index, Rows::deleted).hasFlag(Row::sent)) return true;
  return false;
}

// ---- Receiving ----

// The partner has inserted the new rows. Only the partner knows the numbers that they have got, and what the database has put in place of
// their nulls.
void markRowsSavedByPartner(Rows& rows, std::span<const VnColumn> columns) {
  for (const Rows::Buffer buffer : Rows::undeletedBuffers) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const Row& row = rows.row(index, buffer);
      if (!row.hasFlag(Row::isNew) || !row.hasFlag(Row::modified)) continue;

      for (std::size_t i = 0; i < columns.size(); i++)
        if (columns[i].key && (columns[i].identity || !columns[i].update)) rows.set(index, int(i) + 1, Cell(), buffer);
      rows.setFlag(index, Row::hasUnsentNulls, true, buffer);
    }
  }
}

// Stores the rows of a blob that come with values, one section at a time.
class ChangeReceiver {
 public:
  // `sourceIndexes` says where each source of the blob stands among those of `rows`.
  ChangeReceiver(Rows& rows, std::span<const VnColumn> columns, std::vector<unsigned> sourceIndexes)
      : rows_(rows), columns_(columns), sourceIndexes_(std::move(sourceIndexes)), lastOldId_(rows.lastId()) {}

  void receive(std::span<ChangedRow> section, Rows::Buffer buffer) {
    if (section.empty()) return;

    std::unordered_map<Key, std::optional<Rows::Position>> positions;
    for (const ChangedRow& row : section) positions[keyOf(row)];
    findRows(positions);

    // New rows begin at the end of the primary buffer.
    const long oldCount = rows_.count(buffer);
    std::unordered_set<Key> movingKeys;
    std::vector<Rows::Position> moving;
    for (ChangedRow& row : section) {
      std::optional<Rows::Position>& position = positions[keyOf(row)];
      if (!position) position = appendRow(row);
      store(row, *position);
      if (position->buffer != buffer && movingKeys.insert(keyOf(row)).second) moving.push_back(*position);
    }

    // Each row that moves goes in front of those that have moved before it.
    std::ranges::reverse(moving);
    rows_.gather(moving, buffer, oldCount);
  }

  // Deletes the rows that the partner has deleted while they were new there. An update deletes them from the database if it has saved them
  // meanwhile.
  void deleteNewRows(std::vector<ChangedRow>& section) {
    std::unordered_map<Key, std::optional<Rows::Position>> positions;
    for (const ChangedRow& row : section)
      if (row.state.flags & Row::isNew) positions[keyOf(row)];
    if (positions.empty()) return;

    findRows(positions);
    std::erase_if(section, [](const ChangedRow& row) { return row.state.flags & Row::isNew; });
    std::vector<RowId> ids;
    for (const auto& [key, position] : positions)
      if (position && position->buffer != Rows::deleted) ids.push_back(rows_.row(position->index, position->buffer).id());

    for (const RowId id : ids) {
      if (const std::optional<long> hidden = rows_.find(id, Rows::filtered))
        rows_.move(Rows::filtered, *hidden, *hidden + 1, Rows::primary, rows_.count());
      rows_.remove(*rows_.find(id));
    }
  }

 private:
  // A RowOrigin as one number.
  using Key = std::uint64_t;
  static Key keyOf(RowOrigin origin) { return Key(origin.source) << 32 | origin.id; }

  Key keyOf(const ChangedRow& row) const {
    const unsigned source = sourceIndexes_[row.state.origin.source];
    return keyOf(RowOrigin{source, source == ownSource ? row.state.origin.id : row.state.id});
  }

  void findRows(std::unordered_map<Key, std::optional<Rows::Position>>& positions) const {
    for (const Rows::Buffer buffer : Rows::allBuffers) {
      for (long index = 0; index < rows_.count(buffer); index++) {
        // A row that this blob has added has an id of which the partner knows nothing.
        const Row& row = rows_.row(index, buffer);
        if (row.id() > lastOldId_) continue;
        if (const auto wanted = positions.find(keyOf(rows_.origin(row))); wanted != positions.end()) wanted->second = {buffer, index};
      }
    }
  }

  Rows::Position appendRow(const ChangedRow& row) {
    const RowOrigin origin{sourceIndexes_[row.state.origin.source], row.state.origin.id};
    rows_.restore(Rows::primary, std::vector<Cell>(columns_.size()), {.id = rows_.lastId() + 1, .flags = Row::isNew, .origin = origin});
    return {Rows::primary, rows_.count() - 1};
  }

  void store(ChangedRow& row, const Rows::Position& position) {
    const Row& old = rows_.row(position.index, position.buffer);
    for (std::size_t index = 0; index < columns_.size(); index++) {
      // A key that the partner has never learned stays.
      const bool isTimestamp = columns_[index].type.type == VnValueType::timestamp;
      if (!isTimestamp && !(columns_[index].key && row.values[index].isNull() && !row.originals[index])) continue;
      row.values[index] = old.cells()[index + 1];
      row.originals[index].reset();
    }

    rows_.replace(position, row.values, row.state.flags | (old.flags() & Row::hasUnsentNulls));
    const bool hasOriginals = std::ranges::any_of(row.originals, [](const std::optional<Cell>& original) { return original.has_value(); });
    if (hasOriginals) rows_.restoreOriginals(position.index, row.originals, position.buffer);
    rows_.noteMissingKey(position.index, position.buffer);
  }

  Rows& rows_;
  const std::span<const VnColumn> columns_;
  const std::vector<unsigned> sourceIndexes_;
  const RowId lastOldId_;
};

// setChanges holds a copy of the token while it notifies the listeners. They may destroy the Vantile.
struct ReceivedChanges {
  std::shared_ptr<const void> token = std::make_shared<char>();
};

}  // namespace

long getChanges(VnInstance& vantile, std::string& blob) {
  // A running update needs its marks on the rows, and may still fail.
  if (connectionOf(primaryVantile(vantile)).isUpdating()) return VNE_BADARGUMENT;

  // The partners compare how often the rows have changed, and rows that came later would count as changes.
  if (!fetchRemainingRows(vantile)) return VNE_BADARGUMENT;
  VnInstance& primary = primaryVantile(vantile);
  Rows& rows = *viewOf(primary).rows;

  // The partner must not take rows for saved whose update has been rolled back.
  uncommittedRowsOf(primary);

  ReportedNewRows& reported = primary.state.get<ReportedNewRows>();
  noteDeletedNewRows(reported, rows);
  notePresentNewRows(reported, rows);
  ChangeSet changes = collectChangedRows(rows, columnsOf(primary), reported);
  if (std::ranges::all_of(changes.sections, &std::vector<ChangedRow>::empty)) return VNC_NOTCHANGES;

  ChangeSources sources = rows.sourcesWithOwn();
  changes.sources = reportChanges(sources);
  std::optional<std::string> bytes = writeChangeBlob(changes, columnsOf(primary));
  if (!bytes) return VNE_STORAGE;
  rows.sources() = std::move(sources);
  blob = std::move(*bytes);

  // An update that has not reset the flags leaves its deleted rows in their buffer. Now that the partner drops them, they go here too.
  const bool acceptsSentRows = hasSentRowInDeleteBuffer(rows);
  if (acceptsSentRows) rows.acceptSentChanges();
  rows.forgetSentMarks();
  if (acceptsSentRows) notifyRowsListeners(vantile, &RowsListener::changesAccepted);
  return long(blob.size());
}

int setChanges(VnInstance& vantile, std::string_view blob) {
  if (connectionOf(primaryVantile(vantile)).isUpdating()) return VNE_BADARGUMENT;

  // A row that has not come yet would be taken for a new one.
  if (!fetchRemainingRows(vantile)) return VNE_BADARGUMENT;
  VnInstance& primary = primaryVantile(vantile);
  Rows& rows = *viewOf(primary).rows;

  auto result = readChangeBlob(blob, columnsOf(primary));
  if (const int* failure = std::get_if<int>(&result)) return *failure;
  if (!primary.table) return VNC_COLUMNSDIFFER;
  ChangeSet& changes = std::get<ChangeSet>(result);

  ChangeSources sources = rows.sourcesWithOwn();
  std::optional<std::vector<unsigned>> sourceIndexes = mergeSources(sources, changes.sources);
  if (!sourceIndexes) return VNC_OUTOFSTEP;
  const RowMapping mapping(rows);
  rows.sources() = std::move(sources);

  // A sent row means that the partner has saved what it got from here. Rows that it has changed since then arrive afterwards, so that they
  // keep their marks.
  std::size_t sentCount = 0;
  for (std::vector<ChangedRow>& section : changes.sections) sentCount += std::erase_if(section, wasSent);
  ReportedNewRows& reported = primary.state.get<ReportedNewRows>();
  noteDeletedNewRows(reported, rows);
  if (sentCount > 0) {
    markRowsSavedByPartner(rows, columnsOf(primary));
    rows.acceptChanges();
    reported = {};
  }

  ChangeReceiver receiver(rows, columnsOf(primary), std::move(*sourceIndexes));
  receiver.deleteNewRows(changes.sections[Rows::deleted]);
  for (const Rows::Buffer buffer : Rows::allBuffers) receiver.receive(changes.sections[buffer], buffer);

  // A partner that has never taken changes from here need not hear of its own.
  for (std::size_t index = changes.sources.size(); index < rows.sources().size(); index++)
    rows.sources()[index].reportedChanges = rows.sources()[index].changes;
  notePresentNewRows(reported, rows);
  const std::shared_ptr<const void> token = primary.state.get<ReceivedChanges>().token;
  arrangeChangedRows(vantile, mapping);
  return VN_OK;
}

void noteSharedState(VnInstance& vantile) {
  ReportedNewRows& reported = vantile.state.get<ReportedNewRows>();
  reported = {};
  notePresentNewRows(reported, *viewOf(vantile).rows);
}

std::string getStateStatus(VnInstance& vantile) {
  fetchRemainingRows(vantile);
  Rows& rows = *viewOf(vantile).rows;
  rows.sources() = rows.sourcesWithOwn();
  return writeStateStatusBlob(reportChanges(rows.sources()));
}

}  // namespace vn
