// Walks a definition and links its records. The properties inside the records are left to FieldWriter.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

#include "vantile/record/columns.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/store/row.h"
#include "vantile/storage/image/fieldwriter.h"
#include "vantile/storage/image/image.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/storage/values.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/syntax/objectstatements.h"

namespace vn::image {

namespace {

constexpr std::string_view mainSignature = "kvn";

// The update table of a definition that has only update methods.
constexpr std::string_view methodsOnlyTable = "Stored Procedure";

// The type and the value size of the column entry 0.
constexpr std::uint8_t reservedEntryType = 16;
constexpr std::uint32_t reservedEntrySize = 26;

std::int64_t rightEdgeOf(const VnObject& object) {
  if (const auto* line = cast<VnLine>(&object)) return std::max(line->x1.integer(), line->x2.integer());
  return object.sizeToDisplay ? 0 : std::int64_t(object.x.integer()) + object.width.integer();
}

std::int32_t clampTo32Bits(std::int64_t number) { return std::int32_t(std::clamp<std::int64_t>(number, INT32_MIN, INT32_MAX)); }

// The first and the last block of a chain.
struct Chain {
  Reference first = 0;
  Reference last = 0;
};

class ImageWriter {
 public:
  ImageWriter(const VnInstance& vantile, ByteOrder order) : vantile_(vantile), blocks_(order), fields_(blocks_, vantile) {}

  std::optional<std::string> write() {
    fields_.add(layouts().settings, vantile_);
    if (!vantile_.sparseNames.empty()) fields_.put({mainBlock}, layouts().sparse, vantile_);
    putSummaryFields();
    putBands();
    putGroups();

    if (vantile_.processing == richTextStyle) blocks_.put(mainBlock, main_record::richText, addRichText());
    if (vantile_.table) blocks_.put(mainBlock, main_record::table, addTable(*vantile_.table));
    if (vantile_.htmlTable) blocks_.put(mainBlock, main_record::htmlTable, fields_.add(layouts().htmlTable, *vantile_.htmlTable));
    if (vantile_.htmlGen) blocks_.put(mainBlock, main_record::htmlGen, fields_.add(layouts().htmlGen, *vantile_.htmlGen));
    return blocks_.finish();
  }

 private:
  // Stores the fields of the main record that no keyword sets.
  void putSummaryFields() {
    std::int64_t widestRight = 0;
    forEachObject(vantile_, [&](const VnObject& object) { widestRight = std::max(widestRight, rightEdgeOf(object)); });
    std::int64_t groupHeaderHeight = 0;
    for (const auto& group : vantile_.groups) groupHeaderHeight += group->header.height;

    blocks_.putBytes(mainBlock, 0, mainSignature);
    blocks_.put(mainBlock, main_record::widestRight, clampTo32Bits(widestRight));
    blocks_.put(mainBlock, main_record::groupHeaderHeight, clampTo32Bits(groupHeaderHeight));
    blocks_.putNumber<std::uint16_t>(mainBlock, main_record::groupCount, std::ssize(vantile_.groups));
    blocks_.putNumber<std::uint16_t>(mainBlock, main_record::zoom, vantile_.zoom);
    blocks_.putNumber<std::uint16_t>(mainBlock, main_record::previewZoom, vantile_.print.previewZoom);
    blocks_.putNumber<std::uint16_t>(mainBlock, main_record::lastComputeId, vantile_.lastComputeId);
    if (vantile_.objectCount(VnObjectType::ole) > 0) blocks_.setBits(mainBlock, main_record::optionFlags, main_record::hasOleObjects);
    if (vantile_.objectCount(VnObjectType::report) > 0) blocks_.setBits(mainBlock, main_record::optionFlags, main_record::hasReports);
  }

  void append(Chain& links, Reference block) {
    blocks_.put(block, chain::previous, links.last);
    if (links.last != 0) blocks_.put(links.last, chain::next, block);
    if (links.first == 0) links.first = block;
    links.last = block;
  }

  void putBands() {
    if (vantile_.background) blocks_.put(mainBlock, main_record::background, addBand(*vantile_.background));
    if (vantile_.foreground) blocks_.put(mainBlock, main_record::foreground, addBand(*vantile_.foreground));

    Chain headers;
    for (const auto& header : vantile_.headers) append(headers, addBand(*header));
    blocks_.put(mainBlock, main_record::headers, headers.first);
    blocks_.put(mainBlock, main_record::footer, addBand(vantile_.footer));
    blocks_.put(mainBlock, main_record::detail, addBand(vantile_.detail));
    blocks_.put(mainBlock, main_record::summary, addBand(vantile_.summary));
  }

  Reference addBand(const VnBand& band) {
    const Reference block = fields_.add(layouts().band, band);
    if (band.kind == VnBand::header) blocks_.putNumber<std::int16_t>(block, band_record::headerIndex, band.index);
    blocks_.put<std::uint16_t>(block, band_record::isBody, band.kind == VnBand::detail || band.kind == VnBand::summary);
    blocks_.put<std::uint16_t>(block, band_record::isMain, band.kind != VnBand::groupHeader && band.kind != VnBand::groupTrailer);

    const Chain objects = addObjects(band.objects, block);
    blocks_.put(block, band_record::firstObject, objects.first);
    blocks_.put(block, band_record::lastObject, objects.last);
    return block;
  }

  void putGroups() {
    Chain groups;
    for (const auto& group : vantile_.groups) {
      const Reference block = fields_.add(layouts().group, *group);
      append(groups, block);
      blocks_.put(block, group_record::header, addBand(group->header));
      blocks_.put(block, group_record::trailer, addBand(group->trailer));
      blocks_.putNumber<std::int16_t>(block, group_record::level, group->level - 1);

      const std::vector<AnyAttr>& keys = group->by.keys;
      blocks_.sizeList(block, group_record::breakKeys, keys.size());
      for (std::size_t i = 0; i < keys.size(); ++i) blocks_.put(block, group_record::breakKeys.entry(i), fields_.addExpression(keys[i]));
      fields_.put({block, group_record::breakKeys.entry(keys.size())}, layouts().newerOfGroup, *group);
    }
    blocks_.put(mainBlock, main_record::groups, groups.first);
  }

  Reference addRichText() {
    const Reference block = fields_.add(layouts().richText, vantile_);
    blocks_.put(block, rich_text::detailText, blocks_.addText(vantile_.detail.text));
    blocks_.put(block, rich_text::headerText, blocks_.addText(vantile_.headers.front()->text));
    blocks_.put(block, rich_text::footerText, blocks_.addText(vantile_.footer.text));
    blocks_.put(block, rich_text::computes, addObjects(vantile_.richTextComputes, 0).first);
    blocks_.put(block, rich_text::columns, addObjects(vantile_.richTextColumns, 0).first);
    blocks_.put(block, rich_text::unitsPerInch, std::uint16_t(richTextUnitsPerInch(vantile_.units)));
    return block;
  }

  Chain addObjects(const std::vector<std::unique_ptr<VnObject>>& objects, Reference band) {
    Chain links;
    for (const auto& object : objects) {
      if (object->generated) continue;

      const Reference block = addObject(*object);
      blocks_.put(block, object_record::band, band);
      append(links, block);
      objectBlocks_[object.get()] = block;
    }
    return links;
  }

  VnValueType formattedTypeOf(const VnObject& object) const {
    if (const auto* field = cast<VnCompute>(&object)) return computedValueType(vantile_, field->expression);
    const VnColumn* const column = columnOf(vantile_, object);
    return column ? column->type.type : VnValueType::none;
  }

  Reference addObject(const VnObject& object) {
    const Reference block = fields_.add(layouts().objects[std::size_t(object.type)], object, formattedTypeOf(object));
    blocks_.put(block, object_record::type, std::uint16_t(object.type));

    if (const auto* column = cast<VnColumnObject>(&object)) putEditStyle(block, *column);
    if (const auto* field = cast<VnCompute>(&object)) blocks_.put(block, object_record::computeId, std::uint16_t(field->computeId));
    if (const auto* report = cast<VnReport>(&object)) blocks_.put(block, object_record::reportIndex, std::uint16_t(report->reportIndex));
    if (const auto* ole = cast<VnOle>(&object); ole && ole->binaryIndex != 0)
      blocks_.put(block, object_record::oleFlags, object_record::hasOleContents);
    return block;
  }

  void putEditStyle(Reference block, const VnColumnObject& column) {
    // A drop-down Vantile that lacks one of its names behaves like a plain edit, and is stored as one.
    if (const auto* dropDown = std::get_if<VnDropDownVantile>(&column.style); dropDown && !dropDown->isComplete())
      return putEditStyle(block, VnColumnObject());

    const EditStyleLayout& style = layouts().editStyles[column.style.index()];
    fields_.put({block}, style.layout, column, formattedTypeOf(column));
    blocks_.setBits(block, object_record::editStyle, style.kindBit);
    if (const auto* box = std::get_if<VnCheckBox>(&column.style); box && box->threeState)
      blocks_.setBits(block, object_record::editStyle, object_record::threeStateCheckBox);
  }

  Reference addTable(const VnTable& table) {
    const Reference block = fields_.add(layouts().table, table);
    if (table.hasUpdateMethods() && table.updateTable.empty())
      blocks_.put(block, table_record::updateTable, blocks_.addText(methodsOnlyTable));
    blocks_.put<std::uint16_t>(block, table_record::alwaysOne, 1);

    putColumns(block, table.columns);
    const std::size_t entryCount = table.columns.size() + 1;
    fields_.put({block, table_record::columns.entry(entryCount)}, fieldsOfEntry(layouts().newerOfTable, 0, entryCount), table);
    putKeyColumns(block, table.columns);
    putSource(block, table);
    putDataRows(block, table);
    return block;
  }

  void putColumns(Reference table, const std::vector<VnColumn>& columns) {
    const std::size_t entryCount = columns.size() + 1;
    blocks_.sizeList(table, table_record::columns, entryCount);
    blocks_.put(table, table_record::writtenColumnCount, std::uint16_t(entryCount));
    blocks_.put(table, table_record::blobCount, std::uint16_t(std::ranges::count_if(columns, isBlobColumn)));
    blocks_.put(table, table_record::columns.entry(0) + column_entry::type, reservedEntryType);
    blocks_.put(table, table_record::columns.entry(0) + column_entry::valueSize, reservedEntrySize);

    for (std::size_t number = 1; number <= columns.size(); ++number) {
      const VnColumn& column = columns[number - 1];
      const std::size_t entry = table_record::columns.entry(number);
      fields_.put({table, entry}, layouts().column, column);
      fields_.put({table, table_record::columns.entry(entryCount)}, fieldsOfEntry(layouts().newerOfColumn, number, entryCount), column);
      blocks_.put(table, entry + column_entry::object, objectBlocks_[column.object]);
      blocks_.put(table, entry + column_entry::number, std::uint32_t(number));
      blocks_.put(table, entry + column_entry::valueSize, valueSizeOf(column.type));
      blocks_.put(table, entry + column_entry::type, std::uint8_t(column.type.type));
      if (column.type.type == VnValueType::decimal) blocks_.put(table, entry + column_entry::scale, std::uint8_t(column.type.size));
      if (column.dropped) blocks_.setBits(table, entry + column_entry::flags, column_entry::dropped);
    }
  }

  void putKeyColumns(Reference table, const std::vector<VnColumn>& columns) {
    const std::size_t keyCount = std::ranges::count_if(columns, &VnColumn::key);
    if (keyCount == 0) return;

    const Reference list = blocks_.addList(numberList, keyCount);
    std::size_t index = 0;
    for (std::size_t number = 1; number <= columns.size(); ++number)
      if (columns[number - 1].key) blocks_.put(list, numberList.entry(index++), std::uint16_t(number));
    blocks_.put(table, table_record::keyColumns, list);
  }

  void putSource(Reference block, const VnTable& table) {
    using table_record::Source;
    if (table.retrieve.empty() && table.procedure.empty())
      return blocks_.put(block, table_record::source, table.unbound.empty() ? Source::none : Source::unbound);

    blocks_.put(block, table_record::source, table.retrieve.empty() ? Source::procedure : Source::select);
    putMarkedSql(block, table.retrieve.empty() ? table.procedure : table.retrieve, table.arguments);
  }

  // Moves the names of the arguments from the text into a list. A text that contains the mark itself is stored unchanged, without a list.
  void putMarkedSql(Reference table, std::string_view sql, const std::vector<VnRetrieveArgument>& arguments) {
    const auto references = argumentReferences(sql, arguments);
    if (!references || references->empty() || sql.find(table_record::argumentMark) != sql.npos)
      return blocks_.put(table, table_record::sql, blocks_.addText(sql));

    const Reference list = blocks_.addList(pairList, references->size());
    std::string marked;
    std::size_t copied = 0;
    for (std::size_t i = 0; i < references->size(); ++i) {
      const auto [begin, end, argument] = (*references)[i];
      blocks_.put(list, pairList.entry(i), blocks_.addText(sql.substr(begin, end - begin)));
      blocks_.put(list, pairList.entry(i) + pair_entry::argumentIndex, std::uint16_t(argument));
      marked.append(sql.substr(copied, begin - copied)) += table_record::argumentMark;
      copied = end;
    }
    blocks_.put(table, table_record::argumentReferences, list);
    blocks_.put(table, table_record::sql, blocks_.addText(marked.append(sql.substr(copied))));
  }

  // The rows are an array of references to rows, and a row has a reference to a value for each column entry.
  void putDataRows(Reference block, const VnTable& table) {
    if (table.data.empty()) return;

    const Reference rows = blocks_.add(table.data.size() * sizeof(Reference));
    blocks_.put(block, table_record::rowCount, std::uint32_t(table.data.size()));
    blocks_.put(block, table_record::rows, rows);
    for (std::size_t index = 0; index < table.data.size(); ++index) {
      const std::vector<DbValue>& values = table.data[index];
      const Reference row = blocks_.add((table.columns.size() + 1) * sizeof(Reference));
      blocks_.put(rows, index * sizeof(Reference), row);
      for (std::size_t i = 0; i < values.size(); ++i)
        blocks_.put(row, (i + 1) * sizeof(Reference), addDataValue(cellOf(values[i]), table.columns[i].type.type));
    }
  }

  Reference addDataValue(const Cell& value, VnValueType type) {
    if (!hasValueBytes(value, type)) return 0;

    std::string bytes;
    ByteWriter out(bytes, blocks_.order());
    putValue(out, value, type == VnValueType::timestamp ? VnValueType::character : type);
    return blocks_.addBytes(std::move(bytes));
  }

  const VnInstance& vantile_;
  BlockWriter blocks_;
  FieldWriter fields_;
  std::unordered_map<const VnObject*, Reference> objectBlocks_;
};

}  // namespace

}  // namespace vn::image

std::optional<std::string> vn::writeImage(const VnInstance& vantile, platform::ByteOrder order) {
  fetchLiveDocument(vantile);
  return image::ImageWriter(vantile, order).write();
}
