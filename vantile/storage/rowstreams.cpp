#include "vantile/storage/rowstreams.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/files/pagememory.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/record/columns.h"
#include "vantile/rows/cells.h"
#include "vantile/storage/values.h"

namespace vn {

namespace {

constexpr std::string_view rowStreamMagic = "DAT080";

// These lengths are followed by no bytes.
constexpr std::uint32_t noValueLength = 0xFFFFFFFF;
constexpr std::uint32_t nullOriginalLength = 0xFFFFFFFE;

constexpr std::size_t descriptorNameSize = 41;
constexpr std::uint16_t singleArgumentMark = 0xFFFF;
constexpr std::uint16_t listArgumentMark = 0;

// Some state is kept in arrays that are indexed by row id, so a damaged id must not be arbitrarily large.
constexpr RowId maxSavedRowId = 1 << 28;

// ---- Columns ----

struct StreamColumn {
  int number;
  VnColumnType type;
  std::string_view name;
};

enum class DroppedColumns { omitted, included };

std::vector<StreamColumn> streamColumnsOf(const VnInstance& vantile, DroppedColumns dropped = DroppedColumns::omitted) {
  std::vector<StreamColumn> columns;
  for (int number = 1; const VnColumn* column = columnAt(vantile, number); number++)
    if (!column->dropped || dropped == DroppedColumns::included) columns.push_back({number, column->type, column->name});
  return columns;
}

// What a stream says about the type of a column.
struct ColumnDescriptor {
  std::uint32_t valueSize;
  std::uint8_t type;
  std::uint8_t decimalPlaces = 0;

  bool operator==(const ColumnDescriptor&) const = default;
};

// The first descriptor stands for the cell that holds a row's state.
constexpr ColumnDescriptor stateCellDescriptor{.valueSize = 26, .type = 16};

ColumnDescriptor descriptorOf(const VnColumnType& type) {
  return {valueSizeOf(type), std::uint8_t(type.type), std::uint8_t(type.type == VnValueType::decimal ? type.size : 0)};
}

// Most rows have no original values, and are written and skipped in one piece.
std::string unchangedRowBytes(std::size_t columnCount) {
  std::string bytes;
  ByteWriter out(bytes);
  for (std::size_t cell = 0; cell <= columnCount; cell++) out.put(noValueLength);
  return bytes;
}

// ---- Writing ----

void putStreamHeader(ByteWriter& out, std::size_t columnCount, bool hasArguments) {
  constexpr std::uint8_t littleEndian = 0;
  out.putBytes(rowStreamMagic);
  out.put(littleEndian);
  out.put<std::uint8_t>(hasArguments);
  out.put<std::uint32_t>(columnCount + 1);
}

void putDescriptor(ByteWriter& out, std::string_view name, const ColumnDescriptor& descriptor) {
  if (name.size() >= descriptorNameSize) name = name.substr(0, mbcs::charStart(name, descriptorNameSize - 1));
  out.putBytes(name);
  out.putZeros(descriptorNameSize - name.size());
  out.put(descriptor.valueSize);
  out.put(descriptor.type);
  out.put(descriptor.decimalPlaces);
}

void putSizedValue(ByteWriter& out, const Cell& value, VnValueType type) {
  out.put(noValueLength);
  if (!hasValueBytes(value, type)) return;

  const std::size_t start = out.size();
  putValue(out, value, type);
  out.putAt<std::uint32_t>(start - sizeof noValueLength, out.size() - start);
}

// A document is preceded by its own length.
void putDocument(ByteWriter& out, std::optional<std::string_view> document) {
  if (!document) return out.put(noValueLength);
  out.put<std::uint32_t>(sizeof(std::uint32_t) + document->size());
  out.put<std::uint32_t>(document->size());
  out.putBytes(*document);
}

void putRowState(ByteWriter& out, const Row& row, const RowOrigin& origin) {
  out.put(statusWordOf(row.flags()));
  for (const std::uint32_t field : {row.id(), origin.id, row.changeCount(), origin.source}) out.put(field);
}

void putOriginals(ByteWriter& out, const Rows& rows, const Row& row, std::span<const StreamColumn> columns) {
  out.put(noValueLength);
  for (const StreamColumn& column : columns) {
    if (!rows.isChanged(row, column.number) || column.type.type == VnValueType::blob)
      out.put(noValueLength);
    else if (const Cell& original = rows.original(row, column.number); original.isNull())
      out.put(nullOriginalLength);
    else
      putSizedValue(out, original, column.type.type);
  }
}

// Reserving this much saves a large stream from being copied as it grows, and the part that stays unused is never touched.
std::size_t generousSizeOfRows(const Rows& rows, Rows::Buffer buffer) {
  constexpr std::size_t bytesPerCell = 24;
  std::size_t size = 0;
  for (long index = 0; index < rows.count(buffer); index++) {
    size += bytesPerCell;
    for (int column = 1; column <= rows.columnCount(); column++)
      size += bytesPerCell + rows.row(index, buffer).cells()[column].text().size();
    for (const int column : rows.blobColumns()) size += rows.blob(rows.row(index, buffer), column).value_or("").size();
  }
  return size;
}

void putArguments(ByteWriter& out, std::span<const VnRetrieveArgument> declared, std::span<const DbValue> values) {
  const auto count = std::uint16_t(std::min(declared.size(), values.size()));
  out.put(count);
  for (std::size_t i = 0; i < count; i++) {
    const Cell value = cellOf(values[i]);
    out.put<std::uint8_t>(declared[i].type);
    out.put(declared[i].isList ? listArgumentMark : singleArgumentMark);
    putSizedValue(out, hasMoreDigitsThanDouble(value) ? Cell() : value, VnValueType(declared[i].type));
  }
}

// ---- Reading ----

struct StreamHeader {
  bool hasArguments = false;
  std::vector<StreamColumn> columns{};
};

// Sets the reader's byte order, and returns whether the stream has retrieval arguments.
bool takeStreamStart(ByteReader& in) {
  if (in.take(rowStreamMagic.size()) != rowStreamMagic) in.fail();
  if (in.take<std::uint8_t>() != 0) in.setOrder(ByteOrder::big);
  return in.take<std::uint8_t>() != 0;
}

// Rows that were saved before a column was dropped still have a cell for it.
StreamHeader takeStreamHeader(ByteReader& in, const VnInstance& vantile) {
  StreamHeader header{.hasArguments = takeStreamStart(in), .columns = streamColumnsOf(vantile)};
  const auto cellCount = in.take<std::uint32_t>();
  if (cellCount != header.columns.size() + 1) header.columns = streamColumnsOf(vantile, DroppedColumns::included);
  if (cellCount != header.columns.size() + 1) in.fail();
  return header;
}

ColumnDescriptor takeDescriptor(ByteReader& in, std::string* name = nullptr) {
  const std::string_view paddedName = in.take(descriptorNameSize);
  if (name) *name = mbcs::lower(paddedName.substr(0, paddedName.find('\0')));
  return {.valueSize = in.take<std::uint32_t>(), .type = in.take<std::uint8_t>(), .decimalPlaces = in.take<std::uint8_t>()};
}

void checkDescriptors(ByteReader& in, std::span<const StreamColumn> columns) {
  takeDescriptor(in);
  for (const StreamColumn& column : columns)
    if (takeDescriptor(in) != descriptorOf(column.type)) in.fail();
}

void skipSizedValue(ByteReader& in) {
  if (const auto length = in.take<std::uint32_t>(); length < nullOriginalLength) in.take(length);
}

Cell takeDocument(std::string_view bytes, ByteReader& in) {
  ByteReader document(bytes, in.order());
  if (document.take<std::uint32_t>() != document.left()) in.fail();
  return Cell::text(document.take(document.left()));
}

Cell takeValueOfLength(ByteReader& in, std::uint32_t length, VnValueType type) {
  const std::string_view bytes = in.take(length);
  if (type == VnValueType::blob) return takeDocument(bytes, in);

  const auto value = takeValue(bytes, type, in.order());
  if (!value) in.fail();
  return value.value_or(Cell());
}

Cell takeSizedValue(ByteReader& in, VnValueType type) {
  const auto length = in.take<std::uint32_t>();
  return length == noValueLength ? Cell() : takeValueOfLength(in, length, type);
}

// Returns nullopt for an unchanged item.
std::optional<Cell> takeOriginalValue(ByteReader& in, VnValueType type) {
  const auto length = in.take<std::uint32_t>();
  if (length == noValueLength) return std::nullopt;
  return length == nullOriginalLength ? Cell() : takeValueOfLength(in, length, type);
}

DbValue takeArgument(ByteReader& in) {
  const auto type = VnValueType(in.take<std::uint8_t>());
  const bool isList = in.take<std::uint16_t>() != singleArgumentMark;
  if (type == VnValueType::decimal) {
    // Some older files have such arguments.
    skipSizedValue(in);
    return {};
  }
  if (type < VnValueType::character || type > VnValueType::time) in.fail();

  const Cell value = takeSizedValue(in, type);
  if (isList || value.isNull()) return {};
  if (type == VnValueType::character) return std::string(value.text());
  return type == VnValueType::number ? DbValue(value.number()) : DbValue(value.dateTime());
}

}  // namespace

std::string writeRowStream(const View& view, Rows::Buffer buffer, RowState state) {
  const Rows& rows = *view.rows;
  const VnTable* const table = view.vantile().table.get();
  const std::vector<StreamColumn> columns = streamColumnsOf(view.vantile());
  const bool hasArguments = table && !view.arguments.empty();

  std::string stream;
  ByteWriter out(stream);
  putStreamHeader(out, columns.size(), hasArguments);
  if (buffer == Rows::primary) {
    putDescriptor(out, "", stateCellDescriptor);
    for (const StreamColumn& column : columns) putDescriptor(out, column.name, descriptorOf(column.type));
  }

  out.put<std::uint32_t>(rows.count(buffer));
  platform::reserveWithHugePages(stream, stream.size() + generousSizeOfRows(rows, buffer));
  for (long index = 0; index < rows.count(buffer); index++) {
    const Row& row = rows.row(index, buffer);
    if (state == RowState::kept) putRowState(out, row, rows.origin(row));
    out.put(noValueLength);
    for (const StreamColumn& column : columns) {
      if (column.type.type == VnValueType::blob)
        putDocument(out, rows.blob(row, column.number));
      else
        putSizedValue(out, row.cells()[column.number], column.type.type);
    }
  }

  if (buffer == Rows::primary && hasArguments) putArguments(out, table->arguments, view.arguments);
  return stream;
}

std::string writeOriginalsStream(const View& view, Rows::Buffer buffer) {
  const Rows& rows = *view.rows;
  const std::vector<StreamColumn> columns = streamColumnsOf(view.vantile());

  std::string stream;
  ByteWriter out(stream);
  putStreamHeader(out, columns.size(), /*hasArguments=*/false);
  out.put<std::uint32_t>(rows.count(buffer));
  const std::string unchangedRow = unchangedRowBytes(columns.size());
  platform::reserveWithHugePages(stream, stream.size() + std::size_t(rows.count(buffer)) * unchangedRow.size());

  for (long index = 0; index < rows.count(buffer); index++) {
    const Row& row = rows.row(index, buffer);
    if (rows.hasOriginals(row))
      putOriginals(out, rows, row, columns);
    else
      out.putBytes(unchangedRow);
  }
  return stream;
}

std::optional<std::vector<VnColumn>> columnsOfRowStream(std::string_view stream) {
  ByteReader in(stream);
  takeStreamStart(in);
  const auto cellCount = in.take<std::uint32_t>();
  if (cellCount < 2 || cellCount > VnTable::maxColumns + 1) return std::nullopt;

  takeDescriptor(in);
  std::vector<VnColumn> columns(cellCount - 1);
  for (VnColumn& column : columns) {
    const ColumnDescriptor descriptor = takeDescriptor(in, &column.name);
    const auto type = VnValueType(descriptor.type);
    const bool isText = type == VnValueType::character;
    const bool isKnown =
        isText || isNumericType(type) || isDateTimeType(type) || type == VnValueType::timestamp || type == VnValueType::blob;
    if (!isKnown || descriptor.valueSize > INT_MAX || (isText && descriptor.valueSize == 0)) return std::nullopt;
    column.type = {type, isText ? int(descriptor.valueSize) - 1 : descriptor.decimalPlaces};
  }
  return in ? std::optional(std::move(columns)) : std::nullopt;
}

std::string writeSourcesStream(ChangeSources& sources) {
  std::string stream;
  ByteWriter out(stream);
  out.put<std::uint32_t>(sources.size());
  for (const ChangeSource& source : reportChanges(sources))
    for (const std::uint32_t field : {source.id, source.changes, source.reportedChanges}) out.put(field);
  return stream;
}

RowStreamReader::RowStreamReader(View& view, RowState state) : view_(view), rows_(*view.rows), state_(state) { rows_.clear(); }

bool RowStreamReader::readSources(std::string_view stream) {
  ByteReader in(stream);
  const auto count = in.take<std::uint32_t>();
  if (count == 0 || count > maxSources) return false;

  ChangeSources saved(count);
  for (ChangeSource& source : saved) {
    source.id = in.take<std::uint32_t>();
    source.changes = in.take<std::uint32_t>();
    source.reportedChanges = source.changes;
    in.take(sizeof source.reportedChanges);
  }
  if (!in) return false;

  // A Vantile that loads its own rows again does not become its own partner.
  isSavedByPartner_ = saved[ownSource].id != rows_.sourceId();
  rows_.sources() = isSavedByPartner_ ? ChangeSources{{.id = rows_.sourceId()}, saved[ownSource]} : saved;
  return true;
}

Rows::State RowStreamReader::takeState(ByteReader& in) {
  if (state_ == RowState::dropped) return {.id = rows_.lastId() + 1};

  Rows::State state;
  state.flags = flagsOfStatusWord(in.take<std::uint16_t>());
  state.id = in.take<std::uint32_t>();
  state.origin.id = in.take<std::uint32_t>();
  state.changeCount = in.take<std::uint32_t>();
  const auto savedSource = in.take<std::uint32_t>();
  if (isSavedByPartner_ || (savedSource == partnerSource && rows_.sources().size() > partnerSource)) state.origin.source = partnerSource;

  if (state.id == 0 || state.id > maxSavedRowId || !usedIds_.insert(state.id).second) in.fail();
  return state;
}

void RowStreamReader::takeArguments(ByteReader& in) {
  std::vector<DbValue> arguments;
  for (auto count = in.take<std::uint16_t>(); count > 0 && in; count--) arguments.push_back(takeArgument(in));
  if (in) view_.arguments = std::move(arguments);
}

bool RowStreamReader::readRows(std::string_view stream, Rows::Buffer buffer) {
  ByteReader in(stream);
  const StreamHeader header = takeStreamHeader(in, view_.vantile());
  if (buffer == Rows::primary) checkDescriptors(in, header.columns);
  const auto rowCount = in.take<std::uint32_t>();
  if (rowCount > 0 && !view_.vantile().table) return false;

  std::vector<Cell> values(std::size_t(rows_.columnCount()));
  for (std::uint32_t i = 0; i < rowCount; i++) {
    const Rows::State state = takeState(in);
    skipSizedValue(in);
    for (const StreamColumn& column : header.columns) values[std::size_t(column.number) - 1] = takeSizedValue(in, column.type.type);
    if (!in) return false;
    rows_.restore(buffer, values, state);
    rows_.noteMissingKey(rows_.count(buffer) - 1, buffer);
  }

  if (buffer == Rows::primary && header.hasArguments) takeArguments(in);
  return in && in.left() == 0;
}

bool RowStreamReader::readOriginals(std::string_view stream, Rows::Buffer buffer) {
  ByteReader in(stream);
  const StreamHeader header = takeStreamHeader(in, view_.vantile());
  const long rowCount = std::min<long>(in.take<std::uint32_t>(), rows_.count(buffer));

  std::vector<std::optional<Cell>> values(std::size_t(rows_.columnCount()));
  const std::string unchangedRow = unchangedRowBytes(header.columns.size());
  for (long index = 0; index < rowCount; index++) {
    const bool isUnchanged = in.takeIfNext(unchangedRow);
    const bool mayHaveChangedDocuments = !rows_.blobColumns().empty() && rows_.row(index, buffer).hasFlag(Row::modified);
    if (isUnchanged && !mayHaveChangedDocuments) continue;

    std::ranges::fill(values, std::nullopt);
    if (!isUnchanged) {
      skipSizedValue(in);
      for (const StreamColumn& column : header.columns) values[std::size_t(column.number) - 1] = takeOriginalValue(in, column.type.type);
      if (!in) return false;
    }

    // The stream does not say which documents were changed. So that none is lost, the next update writes all those of a modified row.
    if (mayHaveChangedDocuments)
      for (const int column : rows_.blobColumns()) values[std::size_t(column) - 1] = Cell();
    if (std::ranges::none_of(values, [](const auto& value) { return value.has_value(); })) continue;
    rows_.restoreOriginals(index, values, buffer);
    rows_.noteMissingKey(index, buffer);
  }
  return bool(in);
}

}  // namespace vn
