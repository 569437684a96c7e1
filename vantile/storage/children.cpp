// The stream of a nested report is named "datanest", the parent's row number, the code of the band, the report indexes from the child up to
// the top, and the row numbers of the ancestors from the parent's parent up. That of a drop-down is named "dataddvn", the depth, the
// column, its row in the detail band, and those row numbers. The parts are separated by "_". Older files have no separators in the names of
// nested reports.
//
// Two children can get the same name, such as two drop-downs on one column, or the drop-downs of two reports in one band. The stream of the
// later one then goes into a storage of its own, named "objects" and the positions of the objects from that child up to the top.
//
// A row's number is its id if the rows are saved with their state, and otherwise its position in its buffer, from 1.
//
// The filters with which the rows have been arranged are streams of the same names, in the storage "filters" beside them. That of the
// parent is there, too.
#include "vantile/storage/children.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/record/columns.h"
#include "vantile/rows/arranging/arrange.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/storage/crosstabrows.h"

namespace vn {

namespace {

constexpr Rows::Buffer buffersOfParents[] = {Rows::primary, Rows::deleted, Rows::filtered};

// ---- Names ----

// The way from the top Vantile down to a child, as the ends of stream names. The texts are empty for the top.
struct ChildPath {
  int depth = 0;
  std::string objects{};
  std::string rows{};
  std::string positions{};
};

std::string namePart(long number) { return "_" + std::to_string(number); }

int bandCodeOf(const VnObject& object) {
  constexpr VnBand::Kind kindsFromCode1[] = {VnBand::detail,      VnBand::header,       VnBand::footer,     VnBand::summary,
                                             VnBand::groupHeader, VnBand::groupTrailer, VnBand::background, VnBand::foreground};
  return 1 + int(std::ranges::find(kindsFromCode1, object.band ? object.band->kind : VnBand::detail) - kindsFromCode1);
}

const VnColumnObject* dropDownColumnOf(const Attached& child) { return cast<VnColumnObject>(&child.shownBy); }

// Reports and columns are numbered as in the written definition, which is the one that will load the rows. The numbers in a Vantile that
// has been modified may be different.
int writtenReportIndex(const VnInstance& parent, const VnObject& report) {
  int count = 0;
  int index = 0;
  forEachObject(parent, [&](const VnObject& object) {
    if (object.type == VnObjectType::report && bandCodeOf(object) == bandCodeOf(report)) count++;
    if (&object == &report) index = count;
  });
  return index;
}

// Counts from 1 among the parent's objects that can have a child.
int writtenChildPosition(const VnInstance& parent, const VnObject& shownBy) {
  int count = 0;
  int position = 0;
  forEachObject(parent, [&](const VnObject& object) {
    const auto* const column = cast<VnColumnObject>(&object);
    const auto* const dropDown = column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr;
    if (object.type == VnObjectType::report || (dropDown && dropDown->isComplete())) count++;
    if (&object == &shownBy) position = count;
  });
  return position;
}

int writtenColumnNumber(const VnInstance& parent, const VnColumnObject& object) {
  int count = 0;
  for (int number = 1; number <= object.column.value; number++)
    if (const VnColumn* const column = columnAt(parent, number); column && !column->dropped) count++;
  return count;
}

struct ChildAddress {
  std::string streamName;

  // The start of the way to the child's own children.
  ChildPath path;

  // The storage that takes the stream if another child has its name.
  std::string overflowName() const { return "objects" + path.positions; }
};

ChildAddress addressOf(const VnObject& shownBy, RowId rowNumber, const VnInstance& parent, const ChildPath& parentPath) {
  const auto* const column = cast<VnColumnObject>(&shownBy);
  const int reportIndex = column ? 0 : writtenReportIndex(parent, shownBy);
  const ChildPath path{.depth = parentPath.depth + 1,
                       .objects = namePart(reportIndex) + parentPath.objects,
                       .rows = namePart(rowNumber) + parentPath.rows,
                       .positions = namePart(writtenChildPosition(parent, shownBy)) + parentPath.positions};

  const std::string start =
      column ? "dataddvn" + namePart(parentPath.depth) + namePart(writtenColumnNumber(parent, *column)) + namePart(column->rowInDetail)
             : "datanest" + namePart(rowNumber) + namePart(bandCodeOf(shownBy)) + path.objects;
  return {start + parentPath.rows, path};
}

// ---- Saving ----

struct SavedRowPlace {
  Rows::Buffer buffer = Rows::primary;
  RowId number = 0;
};

// A child that belongs to no row, and therefore names the id 0, is saved with those of the primary buffer.
std::unordered_map<RowId, SavedRowPlace> placesOfRows(const Rows& rows, RowState state) {
  std::unordered_map<RowId, SavedRowPlace> places{{0, {}}};
  for (const Rows::Buffer buffer : buffersOfParents) {
    for (long index = 0; index < rows.count(buffer); index++) {
      const RowId id = rows.row(index, buffer).id();
      places[id] = {buffer, state == RowState::kept ? id : RowId(index + 1)};
    }
  }
  return places;
}

platform::Storage& openOrCreate(platform::Storage& storage, std::string_view name) {
  platform::Storage* const existing = storage.storage(name);
  return existing ? *existing : storage.createStorage(name);
}

bool putChildrenOf(const ChildStorages& into, VnInstance& parent, View& view, RowState state, const ChildPath& path) {
  const std::shared_ptr<const Rows> rows = view.rows;
  const long savedGeneration = rows->generation();
  std::unordered_map<RowId, SavedRowPlace> places;
  bool succeeded = true;

  forEachAttached(parent, view, [&](const Attached& child) {
    // Most Vantiles have no children, and need no table of their rows.
    if (places.empty()) places = placesOfRows(*rows, state);
    const auto place = places.find(child.row);
    const View* const saved = viewToSave(child.vantile, child.view);
    if (!succeeded || !saved || place == places.end() || !into[place->second.buffer]) return;

    const std::shared_ptr<platform::Storage>& storage = into[place->second.buffer];
    const ChildAddress address = addressOf(child.shownBy, place->second.number, parent, path);
    platform::Storage& target = storage->contains(address.streamName) ? openOrCreate(*storage, address.overflowName()) : *storage;
    succeeded = !target.contains(address.streamName);
    if (!succeeded) return;

    target.createStream(address.streamName) = writeRowStream(*saved, Rows::primary, RowState::dropped);
    succeeded = putChildrenOf({storage}, child.vantile, child.view, RowState::dropped, address.path);
  });
  return succeeded && rows->generation() == savedGeneration;
}

// ---- Restoring ----

// The state of a view whose rows were loaded. Ids follow their rows through every sort, so they still lead to the saved numbers.
struct SavedChildren {
  // The streams for the rows with the ids (idOffset, lastId], whose numbers are their ids minus idOffset.
  struct Section {
    std::shared_ptr<platform::Storage> storage;
    RowId idOffset;
    RowId lastId;
  };

  long idEpoch = 0;
  ChildPath path{};
  std::vector<Section> sections{};
};

void rememberChildrenOf(View& view, const ChildStorages& from, RowState state, const ChildPath& path) {
  const Rows& rows = *view.rows;
  SavedChildren saved{rows.idEpoch(), path};
  RowId earlierRows = 0;
  for (const Rows::Buffer buffer : buffersOfParents) {
    const RowId rowsSoFar = earlierRows + RowId(rows.count(buffer));
    if (from[buffer] && state == RowState::kept) saved.sections.push_back({from[buffer], 0, rows.lastId()});
    if (from[buffer] && state == RowState::dropped) saved.sections.push_back({from[buffer], earlierRows, rowsSoFar});
    earlierRows = rowsSoFar;
  }
  view.state.get<SavedChildren>() = std::move(saved);
}

const SavedChildren* savedChildrenOf(View& view) {
  const SavedChildren* const saved = view.state.find<SavedChildren>();
  if (!saved || saved->idEpoch == view.rows->idEpoch()) return saved;

  view.state.set<SavedChildren>(nullptr);
  return nullptr;
}

// Returns null if the child has not been saved.
const std::string* findChildStream(const platform::Storage& storage, const ChildAddress& address) {
  const platform::Storage* const overflow = storage.storage(address.overflowName());
  const platform::Storage& place = overflow && overflow->stream(address.streamName) ? *overflow : storage;
  if (place.contains(address.streamName) || !address.streamName.starts_with("datanest")) return place.stream(address.streamName);

  std::string oldName = address.streamName;
  std::erase(oldName, '_');
  return storage.stream(oldName);
}

// A nested crosstab has one set of rows, which the views of all parent rows display.
SavedRows restoreCrosstab(const Attached& child, const std::string& stream) {
  child.view.setRows(viewOf(child.vantile).rows);
  const bool isIntact = loadCrosstabRows(child.vantile, std::string(stream), RowState::dropped);
  child.view.arguments = viewOf(child.vantile).arguments;
  return isIntact ? SavedRows::restored : SavedRows::damaged;
}

SavedRows restoreChild(const VnInstance& parent, const SavedChildren& saved, const Attached& child) {
  for (const SavedChildren::Section& section : saved.sections) {
    if (child.row != 0 && (child.row <= section.idOffset || child.row > section.lastId)) continue;
    const RowId number = child.row != 0 ? child.row - section.idOffset : 0;
    const ChildAddress address = addressOf(child.shownBy, number, parent, saved.path);
    const std::string* const stream = findChildStream(*section.storage, address);
    if (!stream) continue;

    if (derivedRowsOf(child.vantile)) return restoreCrosstab(child, *stream);

    const bool isIntact = RowStreamReader(child.view, RowState::dropped).readRows(*stream, Rows::primary);
    rememberChildrenOf(child.view, {section.storage}, RowState::dropped, address.path);
    if (dropDownColumnOf(child)) arrangeChildRows(child.vantile, child.view, RowSource::file);
    return isIntact ? SavedRows::restored : SavedRows::damaged;
  }
  return SavedRows::missing;
}

}  // namespace

bool putChildRows(const ChildStorages& into, VnInstance& parent, RowState state) {
  return putChildrenOf(into, parent, viewOf(parent), state, {});
}

void rememberChildRows(View& parent, const ChildStorages& from, RowState state) { rememberChildrenOf(parent, from, state, {}); }

SavedRows restoreRows(View& parent, const Attached& child) {
  const SavedChildren* const saved = savedChildrenOf(parent);
  return saved ? restoreChild(parent.vantile(), *saved, child) : SavedRows::none;
}

std::vector<long> rowsWithSavedReport(View& parent, const VnObject& report) {
  const SavedChildren* const saved = savedChildrenOf(parent);
  if (!saved) return {};

  // Only the row's number differs between the names.
  const std::string start = "datanest";
  const std::string end = addressOf(report, 0, parent.vantile(), saved->path).streamName.substr((start + namePart(0)).size());
  std::vector<long> rows;
  for (long row = 0; row < parent.rowCount(); row++) {
    const RowId id = parent.rows->row(row).id();
    const bool isSaved = std::ranges::any_of(saved->sections, [&](const SavedChildren::Section& section) {
      return id > section.idOffset && id <= section.lastId && section.storage->contains(start + namePart(id - section.idOffset) + end);
    });
    if (isSaved) rows.push_back(row);
  }
  return rows;
}

bool restoreDropDownRows(VnInstance& parent) {
  bool succeeded = true;
  forEachAttached(parent, viewOf(parent), [&](const Attached& child) {
    // The rows that a list shares belong to another Vantile.
    if (!dropDownColumnOf(child) || &primaryVantile(child.vantile) != &child.vantile) return;
    retrievalOf(child.vantile).cancel();

    const SavedChildren* const saved = savedChildrenOf(viewOf(parent));
    if (saved && !(restoreChild(parent, *saved, child) == SavedRows::restored && restoreDropDownRows(child.vantile))) succeeded = false;
  });
  return succeeded;
}

}  // namespace vn
