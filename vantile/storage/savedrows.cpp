#include "vantile/storage/savedrows.h"

#include <cstdint>
#include <string>
#include <utility>

#include "vantile/record/lifetime.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/storage/children.h"
#include "vantile/storage/crosstabrows.h"

namespace vn {

namespace {

struct BufferElements {
  Rows::Buffer buffer;
  std::string_view rows;
  std::string_view originals;
  std::string_view children;
};

// Rows without state get their ids in this order.
constexpr BufferElements bufferElements[] = {
    {Rows::primary, "data", "original_data", "neststg"},
    {Rows::deleted, "data_deleted", "original_data_deleted", "nestdata_deleted"},
    {Rows::filtered, "data_filtered", "original_data_filtered", "nestdata_filtered"},
};
constexpr const BufferElements& primaryElements = bufferElements[0];

void removeRowElements(Storage& storage) {
  for (const BufferElements& elements : bufferElements)
    for (const std::string_view name : {elements.rows, elements.originals, elements.children}) storage.remove(name);
}

// Returns the empty storage for the children of these rows.
std::shared_ptr<Storage> putBuffer(Storage& into, const BufferElements& elements, std::string rowStream) {
  into.createStream(elements.rows) = std::move(rowStream);
  into.createStorage(elements.children);
  return into.sharedStorage(elements.children);
}

void putSources(Storage& into, Rows& rows) {
  rows.sources() = rows.sourcesWithOwn();
  into.createStream(sourcesStreamName) = writeSourcesStream(rows.sources());
}

bool readAllStreams(const Storage& from, View& view, RowState state) {
  RowStreamReader reader(view, state);
  const std::string* const sources = state == RowState::kept ? from.stream(sourcesStreamName) : nullptr;
  if (sources && !reader.readSources(*sources)) return false;

  for (const BufferElements& elements : bufferElements) {
    const std::string* const rows = from.stream(elements.rows);
    const std::string* const originals = from.stream(elements.originals);
    if (rows && !reader.readRows(*rows, elements.buffer)) return false;
    if (originals && !reader.readOriginals(*originals, elements.buffer)) return false;
  }
  return true;
}

// Also loads the children that nobody has needed yet.
bool fetchRemainingRowsAndChildren(VnInstance& vantile) {
  if (!fetchRemainingRows(vantile)) return false;
  loadAttached(vantile);
  return true;
}

}  // namespace

bool putRows(Storage& into, VnInstance& vantile, RowState state) {
  if (!fetchRemainingRowsAndChildren(vantile)) return false;

  const View* const saved = viewToSave(vantile, viewOf(vantile));
  if (!saved) return false;

  const View& view = *saved;
  removeRowElements(into);
  if (state == RowState::kept) putSources(into, *view.rows);

  ChildStorages children;
  for (const BufferElements& elements : bufferElements) {
    if (elements.buffer != Rows::primary && view.rows->count(elements.buffer) == 0) continue;
    children[elements.buffer] = putBuffer(into, elements, writeRowStream(view, elements.buffer, state));
    into.createStream(elements.originals) = writeOriginalsStream(view, elements.buffer);
  }
  return putChildRows(children, vantile, state);
}

bool putPrimaryRows(Storage& into, VnInstance& vantile) {
  if (!fetchRemainingRowsAndChildren(vantile)) return false;

  const View* const saved = viewToSave(vantile, viewOf(vantile));
  if (!saved) return false;

  removeRowElements(into);
  const auto children = putBuffer(into, primaryElements, writeRowStream(*saved, Rows::primary, RowState::dropped));
  return putChildRows({children}, vantile, RowState::dropped);
}

void putEmptyDataSet(Storage& into) {
  removeRowElements(into);
  putBuffer(into, primaryElements, std::string(sizeof(std::uint32_t), '\0'));
}

bool copyPrimaryRows(const Storage& from, Storage& into) {
  const std::string* const stream = from.stream(primaryElements.rows);
  if (!stream) return false;

  // Both are secured first, because `from` may be `into` or one of the elements that are removed.
  std::string rows = *stream;
  Storage children;
  if (const Storage* const original = from.storage(primaryElements.children)) original->copyTo(children);

  removeRowElements(into);
  *putBuffer(into, primaryElements, std::move(rows)) = std::move(children);
  return true;
}

bool takeRows(std::shared_ptr<const Storage> from, VnInstance& vantile, RowState state) {
  // An update refers to the rows that it is sending, and a retrieve would add its further rows to the loaded ones.
  if (!from->stream(primaryElements.rows) || connectionOf(primaryVantile(vantile)).isUpdating()) return false;
  callForeign(vantile, [&] { retrievalOf(primaryVantile(vantile)).cancel(); });
  if (derivedRowsOf(vantile)) return loadCrosstabRows(vantile, *from->stream(primaryElements.rows), state);

  View& view = viewOf(vantile);
  const bool isIntact = readAllStreams(*from, view, state);
  ChildStorages children;
  for (const BufferElements& elements : bufferElements) children[elements.buffer] = from->sharedStorage(elements.children);
  rememberChildRows(view, children, state);

  // The lists come first, because the windows and the sort order may need their texts.
  const bool areListsIntact = isIntact && restoreDropDownRows(vantile);
  arrangeLoadedRows(vantile);
  return areListsIntact;
}

}  // namespace vn
