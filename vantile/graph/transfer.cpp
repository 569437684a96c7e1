#include "vantile/graph/transfer.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/labels.h"
#include "vantile/rows/transfer/import/importsource.h"

namespace vn::graph {

namespace {

constexpr int defaultLastImportRow = 32767;

// Old text files end with this byte.
constexpr char endOfFileMark = 26;

// The results of an import that VnImportError has no fitting name for.
enum ImportFailure { valueRefused = -1, tooFewFields = -2, rowsInWrongOrder = -3 };

struct ImportedRow {
  std::string series;
  std::string category;
  std::string value;
};

// Returns the name of the series, which is the first field that is wanted.
std::optional<std::string> readSeriesField(ImportSource& source, int firstColumn) {
  for (int column = 1; column < firstColumn; column++)
    if (!source.nextItemWithLineFeeds()) return std::nullopt;

  const auto name = source.nextItemWithLineFeeds();
  return name ? std::optional<std::string>(*name) : std::nullopt;
}

std::optional<ImportedRow> readRestOfRow(ImportSource& source, std::string series) {
  const auto categoryField = source.nextItemWithLineFeeds();
  if (!categoryField) return std::nullopt;
  std::string category(*categoryField);

  const auto value = source.nextItem();
  if (!value) return std::nullopt;
  return ImportedRow{std::move(series), std::move(category), std::string(*value)};
}

bool storeImportedRow(Graph& graph, const ImportedRow& row) {
  const std::optional<Value> category = parseValue(row.category, graph.axes[BGR_CATEGORY_AXIS].dataType);
  const std::optional<Value> value = parseValue(row.value, graph.axes[BGR_VALUE_AXIS].dataType);
  if (!category || !value) return false;
  if (!acceptDataType(graph, BGR_CATEGORY_AXIS, dataTypeOf(*category))) return false;
  if (!acceptDataType(graph, BGR_VALUE_AXIS, dataTypeOf(*value))) return false;

  Series& series = *seriesAt(graph, createSeries(graph, row.series));
  return insertItem(graph, series, 0, {category, toCell(*value)}) > 0;
}

std::vector<vm::SaveColumn> savedColumnsOf(const Graph& graph) {
  constexpr int minTextWidth = 255;
  int seriesWidth = 1;
  for (const Series& series : graph.series) seriesWidth = std::max(seriesWidth, int(series.label.size()) + 1);

  // The kinds of columns have the numbers of BgrDataType.
  const auto columnOf = [&](int axisCode, int width) {
    return vm::SaveColumn{graph.axes[axisCode].title, vm::SaveColumn::Kind(graph.axes[axisCode].dataType), width};
  };
  return {columnOf(BGR_SERIES_AXIS, seriesWidth), columnOf(BGR_CATEGORY_AXIS, minTextWidth), columnOf(BGR_VALUE_AXIS, minTextWidth)};
}

// A value need not have the type of its axis. One that cannot be converted is saved as null.
DbValue savedValueOf(const Graph& graph, int axisCode, Value value) {
  const int dataType = graph.axes[axisCode].dataType;
  if (isNull(value)) return {};
  if (const auto* text = std::get_if<std::string>(&value)) {
    if (dataType == BGR_DATA_TEXT) return *text;
    value = parseValue(*text, dataType).value_or(Value{});
  }

  if (dataType == BGR_DATA_TEXT) return formatValue(value, graph.texts[labelsTextOf(axisCode)].displayFormat);
  if (const auto* decimal = std::get_if<Decimal>(&value); decimal && dataType == BGR_DATA_NUMBER) return *decimal;
  if (const auto* number = std::get_if<double>(&value); number && dataType == BGR_DATA_NUMBER) return *number;
  if (const auto* dateTime = std::get_if<VnDateTime>(&value); dateTime && isDateOrTimeType(dataType)) return *dateTime;
  return {};
}

bool saveSeries(const Graph& graph, const Series& series, vm::TableWriter& writer) {
  for (int position = 1; position <= std::ssize(series.items); position++) {
    const Item* item = itemAt(series, position);
    if (!item || item->value.isNull()) continue;

    const bool hasCategory = graph.isScatter() ? !item->x.isNull() : position <= std::ssize(graph.categories);
    if (!hasCategory) return false;

    writer.value(series.label);
    writer.value(savedValueOf(graph, BGR_CATEGORY_AXIS, graph.isScatter() ? toValue(item->x) : graph.categories[position - 1]));
    if (!writer.value(savedValueOf(graph, BGR_VALUE_AXIS, toValue(item->value)))) return false;
  }
  return true;
}

}  // namespace

int importData(Graph& graph, const BgrImport& request) {
  const int firstRow = std::max(request.firstRow, 1);
  const int lastRow = request.lastRow > 0 ? request.lastRow : defaultLastImportRow;
  if (firstRow > lastRow) return rowsInWrongOrder;

  const char* const textOrFile = request.kind != VNIMPORT_CLIPBOARD && request.source ? request.source : "";
  const auto [source, error] = openImportSource(request.kind, textOrFile);
  if (!source) return error;
  if (const int status = source->startAt(firstRow); status != VN_OK) return status;

  for (int count = 0;;) {
    std::optional<std::string> series = readSeriesField(*source, request.firstColumn);
    if (series && series->starts_with(endOfFileMark)) return count;

    createSeries(graph, series.value_or(""));
    const std::optional<ImportedRow> row = series ? readRestOfRow(*source, std::move(*series)) : std::nullopt;
    if (!row) return tooFewFields;
    if (!storeImportedRow(graph, *row)) return valueRefused;
    if (++count > lastRow - firstRow) return count;

    if (const int status = source->nextRow(); status != VN_OK) return status == VNIE_NOROW ? count : status;
  }
}

bool saveData(const Graph& graph, std::string_view file, vm::SaveType type, vm::Headings headings) {
  const auto writer = vm::TableWriter::open(type, file, savedColumnsOf(graph), headings);
  if (!writer) return false;

  for (const Series& series : graph.series)
    if (!saveSeries(graph, series, *writer)) return false;
  return writer->close();
}

}  // namespace vn::graph
