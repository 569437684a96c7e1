#include "vantile/storage/whole.h"

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/bytes.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/storage/savedrows.h"
#include "vantile/syntax/writer.h"

namespace vn {

namespace {

// This record holds its own size and the release that wrote it. The rest is reserved.
void putFileInfo(Storage& into) {
  constexpr std::uint16_t size = 68;
  constexpr std::uint16_t release = 80;
  platform::ByteWriter out(into.createStream("FSInfo"));
  out.put(size);
  out.put(release);
  out.putZeros(size - out.size());
}

}  // namespace

bool putWhole(Storage& into, VnInstance& vantile, RowState state) {
  const std::string syntax = writeSyntax(crosstab::definitionToWrite(vantile));
  const auto definition = copyOfDefinition(vantile);
  if (!definition) return false;

  putFileInfo(into);
  into.createStorage(oleStorageName);
  putDefinition(into, syntax, *definition);

  // Nobody can send changes back to rows without state, so their source is a new one. With state, putRows writes the real sources.
  if (state == RowState::dropped) {
    ChangeSources sources{{.id = newSourceId()}};
    into.createStream(sourcesStreamName) = writeSourcesStream(sources);
  }
  return putOleBytes(into, vantile) && putNestedDefinitions(into, vantile) && putRows(into, vantile, state);
}

bool saveReport(VnInstance& vantile, std::string_view name) {
  auto file = StoredFile::create(name, StoredFile::compound);
  return file && putWhole(*file->root(), vantile, RowState::dropped) && file->commit();
}

}  // namespace vn
