#include "vantile/rows/transfer/changeblob.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "platform/files/bytes.h"
#include "vantile/record/columns.h"
#include "vantile/rows/textvalue.h"

namespace vn {

namespace {

using platform::ByteOrder;
using platform::ByteReader;
using platform::ByteWriter;

constexpr std::string_view blobName = "Korquill ChangeBlob";
constexpr std::string_view currentVersion = "Version 8.0";
constexpr std::string_view previousVersion = "Version 7.5";
constexpr std::string_view oldestVersion = "Morvick 7.0";
constexpr std::string_view stateStatusKind = "RSM";

// Indexed by Rows::Buffer.
constexpr std::string_view sectionNames[] = {"DATA", "DELETE", "FILTER"};

// The row's header counts as a cell, and these two numbers describe it.
constexpr std::uint32_t headerCellDescription[] = {16, 4};

constexpr std::uint32_t nullTextSize = 0xFFFFFFFF;

// A decimal travels as the first seven 16-bit words of Decimal::toBytes.
constexpr std::size_t decimalWordCount = 7;

enum class CellTag : std::uint8_t { value, null, original, nullOriginal, noOriginal, sentRow };

// ---- Writing ----

void putBlobText(ByteWriter& out, std::string_view text) {
  out.put<std::uint32_t>(text.size() + 1);
  out.putBytes(text);
  out.putZeros(1);
}

void putSourceTable(ByteWriter& out, const ChangeSources& sources) {
  out.put<std::uint32_t>(sources.size());
  for (const ChangeSource& source : sources)
    for (const std::uint32_t field : {source.id, source.changes, source.reportedChanges}) out.put(field);
}

template <class Integer>
bool putWholeNumber(ByteWriter& out, double number) {
  const bool isInRange = number >= std::numeric_limits<Integer>::min() && number <= std::numeric_limits<Integer>::max();
  if (!isInRange || Integer(number) != number) return false;
  out.put(Integer(number));
  return true;
}

bool putBlobDecimal(ByteWriter& out, const Cell& cell) {
  const std::optional<Decimal> decimal = cell.isDecimal() ? cell.decimal() : exactDecimal(cell.number());
  if (!decimal) return false;

  const auto bytes = decimal->toBytes();
  for (std::size_t word = 0; word < decimalWordCount; word++) {
    out.put(bytes[2 * word + 1]);
    out.put(bytes[2 * word]);
  }
  return true;
}

bool putBlobValue(ByteWriter& out, const Cell& cell, VnValueType type) {
  if (type == VnValueType::long_) return putWholeNumber<std::int32_t>(out, cell.number());
  if (type == VnValueType::ulong) return putWholeNumber<std::uint32_t>(out, cell.number());
  if (type == VnValueType::decimal) return putBlobDecimal(out, cell);

  if (type == VnValueType::number) {
    out.put(cell.number());
  } else if (type == VnValueType::real) {
    out.put(float(cell.number()));
  } else if (isDateTimeType(type)) {
    const VnDateTime value = cell.dateTime();
    out.put(value.microseconds);
    out.put(value.year);
    for (const std::uint8_t field : {value.month, value.day, value.hour, value.minute, value.second}) out.put(field);
  } else if (type == VnValueType::blob) {
    out.put<std::uint32_t>(cell.text().size());
    out.putBytes(cell.text());
  } else {
    putBlobText(out, cell.text());
  }
  return true;
}

bool putBlobCell(ByteWriter& out, const Cell& value, const std::optional<Cell>& original, VnValueType type) {
  if (type == VnValueType::timestamp) return true;

  out.put(value.isNull() ? CellTag::null : CellTag::value);
  if (!value.isNull() && !putBlobValue(out, value, type)) return false;

  out.put(!original ? CellTag::noOriginal : original->isNull() ? CellTag::nullOriginal : CellTag::original);
  return !original || original->isNull() || putBlobValue(out, *original, type);
}

bool putChangedRow(ByteWriter& out, const ChangedRow& row, std::span<const VnColumn> columns) {
  const Rows::State& state = row.state;
  out.put(statusWordOf(state.flags));
  for (const std::uint32_t field : {state.id, state.origin.id, state.changeCount, state.origin.source}) out.put(field);
  if (state.flags & Row::sent) out.put(CellTag::sentRow);

  for (std::size_t index = 0; index < row.values.size(); index++)
    if (!putBlobCell(out, row.values[index], row.originals[index], columns[index].type.type)) return false;
  return true;
}

// ---- Reading ----

class ChangeBlobReader {
 public:
  ChangeBlobReader(std::string_view bytes, std::span<const VnColumn> columns) : in_(bytes, ByteOrder::big), columns_(columns) {}

  std::variant<ChangeSet, int> read() {
    if (!takeHeader()) return VNC_NOTCHANGES;
    if (!takeColumnTypes()) return in_ ? VNC_COLUMNSDIFFER : VNC_NOTCHANGES;

    ChangeSet changes;
    const auto sourceCount = in_.take<std::uint32_t>();
    if (sourceCount > maxSources) return VNC_OUTOFSTEP;
    changes.sources.resize(sourceCount);
    for (ChangeSource& source : changes.sources) {
      for (std::uint32_t* field : {&source.id, &source.changes, &source.reportedChanges}) *field = in_.take<std::uint32_t>();
      if (source.id == 0) in_.fail();
    }

    for (std::size_t section = 0; section < changes.sections.size(); section++) {
      if (!vm::equalsIgnoringAsciiCase(takeText(), sectionNames[section])) in_.fail();
      for (auto count = in_.take<std::uint32_t>(); count > 0 && in_; count--) changes.sections[section].push_back(takeRow(sourceCount));
    }
    if (!in_) return VNC_NOTCHANGES;
    return changes;
  }

 private:
  bool takeHeader() {
    if (!vm::equalsIgnoringAsciiCase(takeText(), blobName)) return false;

    const std::string_view version = takeText();
    hasOldCells_ = vm::equalsIgnoringAsciiCase(version, oldestVersion);
    return hasOldCells_ || vm::equalsIgnoringAsciiCase(version, previousVersion) || vm::equalsIgnoringAsciiCase(version, currentVersion);
  }

  bool takeColumnTypes() {
    const auto isNext = [&](std::uint32_t expected) { return in_.take<std::uint32_t>() == expected; };
    const auto hasNextType = [&](const VnColumn& column) { return areTypesInterchangeable(in_.take<VnValueType>(), column.type.type); };
    return isNext(columns_.size() + 1) && std::ranges::all_of(headerCellDescription, isNext) && std::ranges::all_of(columns_, hasNextType);
  }

  // A null text has no address.
  std::string_view takeText() {
    const auto size = in_.take<std::uint32_t>();
    if (size == nullTextSize) return {};

    const std::string_view bytes = in_.take(size);
    if (!bytes.ends_with('\0')) in_.fail();
    return bytes.substr(0, bytes.size() - 1);
  }

  Cell takeDecimal() {
    std::array<std::uint8_t, 16> bytes{};
    for (std::size_t word = 0; word < decimalWordCount; word++) {
      bytes[2 * word + 1] = in_.take<std::uint8_t>();
      bytes[2 * word] = in_.take<std::uint8_t>();
    }
    const std::optional<Decimal> decimal = Decimal::fromBytes(bytes);
    if (!decimal) in_.fail();
    return decimal.value_or(Decimal{});
  }

  Cell takeDateTime(VnValueType type) {
    VnDateTime value{};
    value.microseconds = in_.take<std::uint32_t>();
    value.year = in_.take<std::int16_t>();
    for (std::uint8_t* field : {&value.month, &value.day, &value.hour, &value.minute, &value.second}) *field = in_.take<std::uint8_t>();
    if (!vm::isValidDateTime(value)) in_.fail();
    return restrictToType(type, value);
  }

  Cell takeValue(VnValueType type) {
    switch (type) {
      case VnValueType::number:
        return Cell::ofNumber(in_.take<double>());
      case VnValueType::real:
        return widenReal(in_.take<float>());
      case VnValueType::long_:
        return double(in_.take<std::int32_t>());
      case VnValueType::ulong:
        return double(in_.take<std::uint32_t>());
      case VnValueType::decimal:
        return takeDecimal();
      case VnValueType::dateTime:
      case VnValueType::date:
      case VnValueType::time:
        return takeDateTime(type);
      case VnValueType::blob:
        return Cell::text(in_.take(in_.take<std::uint32_t>()));
      default:
        return Cell::text(takeText());
    }
  }

  // In the oldest version every column has a first tag, and the tag 0 announces the original value as well as the current one.
  void takeCell(ChangedRow& row, VnValueType type) {
    Cell& value = row.values.emplace_back();
    std::optional<Cell>& original = row.originals.emplace_back();
    if (type == VnValueType::timestamp) {
      if (hasOldCells_) in_.take<CellTag>();
      return;
    }

    const auto valueTag = in_.take<CellTag>();
    if (valueTag == CellTag::value)
      value = takeValue(type);
    else if (!hasOldCells_ && valueTag != CellTag::null)
      in_.fail();

    const auto originalTag = in_.take<CellTag>();
    if (originalTag == (hasOldCells_ ? CellTag::value : CellTag::original))
      original = takeValue(type);
    else if (!hasOldCells_ && originalTag == CellTag::nullOriginal)
      original = Cell();
    else if (!hasOldCells_ && originalTag != CellTag::noOriginal)
      in_.fail();
  }

  ChangedRow takeRow(std::size_t sourceCount) {
    ChangedRow row;
    Rows::State& state = row.state;
    state.flags = flagsOfStatusWord(in_.take<std::uint16_t>());
    for (std::uint32_t* field : {&state.id, &state.origin.id, &state.changeCount, &state.origin.source}) *field = in_.take<std::uint32_t>();
    if (state.origin.source >= sourceCount) in_.fail();

    if (state.flags & Row::sent)
      in_.take<CellTag>();
    else
      for (const VnColumn& column : columns_) takeCell(row, column.type.type);
    return row;
  }

  ByteReader in_;
  const std::span<const VnColumn> columns_;
  bool hasOldCells_ = false;
};

}  // namespace

std::optional<std::string> writeChangeBlob(const ChangeSet& changes, std::span<const VnColumn> columns) {
  std::string bytes;
  ByteWriter out(bytes, ByteOrder::big);
  putBlobText(out, blobName);
  putBlobText(out, currentVersion);

  out.put<std::uint32_t>(columns.size() + 1);
  for (const std::uint32_t number : headerCellDescription) out.put(number);
  for (const VnColumn& column : columns) out.put(std::uint32_t(column.type.type));
  putSourceTable(out, changes.sources);

  for (std::size_t section = 0; section < changes.sections.size(); section++) {
    putBlobText(out, sectionNames[section]);
    out.put<std::uint32_t>(changes.sections[section].size());
    for (const ChangedRow& row : changes.sections[section])
      if (!putChangedRow(out, row, columns)) return std::nullopt;
  }
  return bytes;
}

std::variant<ChangeSet, int> readChangeBlob(std::string_view bytes, std::span<const VnColumn> columns) {
  return ChangeBlobReader(bytes, columns).read();
}

std::string writeStateStatusBlob(const ChangeSources& sources) {
  std::string bytes;
  ByteWriter out(bytes, ByteOrder::big);
  for (const std::string_view text : {blobName, oldestVersion, stateStatusKind}) putBlobText(out, text);
  putSourceTable(out, sources);
  return bytes;
}

bool areTypesInterchangeable(VnValueType a, VnValueType b) {
  const auto holdsDates = [](VnValueType type) { return type == VnValueType::date || type == VnValueType::dateTime; };
  return a == b || (holdsDates(a) && holdsDates(b));
}

}  // namespace vn
