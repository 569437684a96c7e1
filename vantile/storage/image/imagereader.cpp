// Walks the records of an image, writes a statement for each, and compiles the result. What no statement can express is added afterwards.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/quoting.h"
#include "vantile/record/columns.h"
#include "vantile/storage/image/fieldreader.h"
#include "vantile/storage/image/image.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/storage/olebytes.h"
#include "vantile/storage/values.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/compoundvalues.h"

namespace vn::image {

namespace {

constexpr int largestZoom = 1000;

// The indexes in VnEditStyle, in the order in which their bits are tested: drop-down Vantile, edit, mask, check box, and then the rest.
constexpr std::size_t editStylePrecedence[] = {4, 0, 5, 2, 1, 3};

// The value of a long column may be stored as any double (see values.h).
bool fitsWholeNumberColumn(double number) { return number == std::trunc(number) && std::abs(number) <= UINT32_MAX; }

// Returns the value as a data statement would store it.
DbValue dataValueOf(const Cell& value, VnValueType type) {
  if (value.isNull()) return {};
  if (type == VnValueType::character) return std::string(value.text());
  if ((type == VnValueType::long_ || type == VnValueType::ulong) && fitsWholeNumberColumn(value.number()))
    return std::int64_t(value.number());
  if (isDateTimeType(type)) return value.dateTime();
  if (value.isDecimal()) return value.decimal();
  return value.number();
}

// Gives each OLE object the entry of the companion that its index names, if that entry is complete.
void distributeCompanion(VnInstance& vantile, std::string_view companion, ByteOrder order) {
  std::vector<std::string_view> entries;
  for (ByteReader in(companion, order); in.left() > 0;) {
    const std::string_view entry = in.take(in.take<std::uint32_t>());
    if (in) entries.push_back(entry);
  }

  forEachObject(vantile, [&](VnObject& object) {
    const auto* const ole = cast<VnOle>(&object);
    if (ole && ole->binaryIndex > 0 && std::size_t(ole->binaryIndex) <= entries.size())
      object.state.get<OleBytes>().contents = entries[ole->binaryIndex - 1];
  });
}

// Gives the computed fields the numbers that they had when they were saved, because applications read the fields by these numbers. `ids`
// is in the order of forEachObject. Unless all are valid and different, the fields keep the numbers that the compiler has given them.
void restoreComputeIds(VnInstance& vantile, const std::vector<int>& ids, int lastId) {
  std::vector<VnCompute*> fields;
  forEachObject(vantile, [&](VnObject& object) {
    if (auto* field = cast<VnCompute>(&object)) fields.push_back(field);
  });

  const std::set<int> distinct(ids.begin(), ids.end());
  if (ids.empty() || ids.size() != fields.size() || distinct.size() != ids.size()) return;
  if (*distinct.begin() < VN_FIRST_COMPUTED_FIELD || *distinct.rbegin() > lastId) return;

  for (std::size_t i = 0; i < ids.size(); ++i) fields[i]->computeId = ids[i];
  vantile.lastComputeId = lastId;
}

class ImageReader {
 public:
  explicit ImageReader(std::string_view image) : blocks_(image), fields_(blocks_), main_(blocks_.claim(mainBlock)) {}

  std::unique_ptr<VnInstance> read(const vm::HostReference& host, std::string_view companion) {
    const std::string text = definitionText();
    auto vantile = blocks_ ? compileSyntax(text, host).vantile : nullptr;
    if (!vantile) return nullptr;

    vantile->zoom = std::min<int>(main_.get<std::uint16_t>(main_record::zoom), largestZoom);
    vantile->print.previewZoom = std::min<int>(main_.get<std::uint16_t>(main_record::previewZoom), largestZoom);
    restoreComputeIds(*vantile, computeIds_, main_.get<std::uint16_t>(main_record::lastComputeId));
    if (vantile->table) readDataRows(*vantile->table);
    if (!companion.empty()) distributeCompanion(*vantile, companion, blocks_.order());
    return blocks_ ? std::move(vantile) : nullptr;
  }

 private:
  // A band whose objects have yet to be read.
  struct PendingBand {
    std::string name;
    Reference firstObject;
  };

  // Objects name their bands and columns, so they come last. The settings come first, although other records contribute to them.
  std::string definitionText() {
    numberColumns();
    fields_.read(fields_.settings(), main_, layouts().settings, Defaults::written);
    if (main_.reference(main_record::richText) != 0) richText_ = main_.follow(main_record::richText);
    if (richText_) fields_.read(fields_.settings(), *richText_, layouts().richText);

    readBands();
    if (main_.reference(main_record::table) != 0) readTable(main_.follow(main_record::table));
    readGroups();
    for (const PendingBand& band : bands_)
      for (const Block& object : chainFrom(band.firstObject)) readObject(object, band.name);
    if (richText_) readRichTextFields();

    if (main_.reference(main_record::sparseNames) != 0) readStatement("sparse", main_, layouts().sparse);
    readHtmlSettings("htmltable", main_record::htmlTable, layouts().htmlTable);
    readHtmlSettings("htmlgen", main_record::htmlGen, layouts().htmlGen);
    return text_.insert(0, "release 8; vantile(" + fields_.settings() + ")\n");
  }

  std::vector<Block> chainFrom(Reference first) {
    std::vector<Block> links;
    for (Reference next = first; next != 0; next = links.back().reference(chain::next)) links.push_back(blocks_.claim(next));
    return links;
  }

  void readStatement(std::string_view keyword, const Block& block, const RecordLayout& layout) {
    text_.append(keyword) += '(';
    fields_.read(text_, block, layout);
    text_ += ")\n";
  }

  // A definition that comes from an image always has both statements.
  void readHtmlSettings(std::string_view keyword, std::size_t offset, const RecordLayout& layout) {
    if (main_.reference(offset) != 0)
      readStatement(keyword, main_.follow(offset), layout);
    else
      text_.append(keyword) += "()\n";
  }

  void readBands() {
    readLayer("background", main_record::background);
    for (const Block& header : chainFrom(main_.reference(main_record::headers))) {
      const int number = header.get<std::int16_t>(band_record::headerIndex) + 1;
      readBand("header[" + std::to_string(number) + "]", header, number == 1 ? rich_text::headerText : 0);
    }

    const Block summary = blocks_.claim(main_.reference(main_record::summary));
    readStatement("summary", summary, layouts().band);
    bands_.push_back({"summary", summary.reference(band_record::firstObject)});

    readBand("footer", blocks_.claim(main_.reference(main_record::footer)), rich_text::footerText);
    readBand("detail", blocks_.claim(main_.reference(main_record::detail)), rich_text::detailText);
    readLayer("foreground", main_record::foreground);
  }

  // A layer has no statement of its own.
  void readLayer(std::string name, std::size_t offset) {
    if (const Reference layer = main_.reference(offset))
      bands_.push_back({std::move(name), blocks_.claim(layer).reference(band_record::firstObject)});
  }

  // In a rich text Vantile the band has a part of the document instead of an appearance. `documentOffset` is 0 if it has no such part.
  void readBand(std::string name, const Block& band, std::size_t documentOffset) {
    if (richText_) {
      const std::string_view document = documentOffset != 0 ? richText_->text(documentOffset) : "";
      text_ += name + "(height=" + std::to_string(band.get<std::int32_t>(band_record::height));
      text_ += " text=" + vm::quoteWithTildes(document) + ")\n";
    } else {
      readStatement(name, band, layouts().band);
    }
    bands_.push_back({std::move(name), band.reference(band_record::firstObject)});
  }

  // Reads the newer properties of a record that ends with a list.
  void readBehind(const Block& block, std::size_t offset, const RecordLayout& layout) {
    fields_.read(text_, Block(blocks_, block.bytes().substr(std::min(offset, block.bytes().size()))), layout);
  }

  void readGroups() {
    int level = 0;
    for (const Block& group : chainFrom(main_.reference(main_record::groups))) {
      const std::string number = std::to_string(++level);
      text_ += "group(level=" + number + " ";
      fields_.read(text_, group, layouts().group);
      readGroupBand("header.", number, group.reference(group_record::header));
      readGroupBand("trailer.", number, group.reference(group_record::trailer));

      const std::size_t keyCount = group.count(group_record::breakKeys);
      readBehind(group, group_record::breakKeys.entry(keyCount), layouts().newerOfGroup);
      text_ += "by=(";
      for (std::size_t i = 0; i < keyCount; ++i)
        text_ += vm::quoteWithTildes(fields_.keyText(group.follow(group_record::breakKeys.entry(i)))) + " ";
      text_ += "))\n";
    }
  }

  void readGroupBand(const std::string& prefix, const std::string& level, Reference reference) {
    const Block band = blocks_.claim(reference);
    fields_.read(text_, band, layouts().band, Defaults::omitted, prefix);
    bands_.push_back({prefix + level, band.reference(band_record::firstObject)});
  }

  void readTable(const Block& table) {
    text_ += "table(";
    readColumns(table);
    readSource(table);
    fields_.read(text_, table, layouts().table);
    const std::size_t entryCount = table.count(table_record::columns);
    readBehind(table, table_record::columns.entry(entryCount), fieldsOfEntry(layouts().newerOfTable, 0, entryCount));
    text_ += ")\n";
  }

  Block columnEntry(const Block& table, std::size_t index) {
    return {blocks_, table.bytes().substr(table_record::columns.entry(index), table_record::columns.entrySize)};
  }

  static bool isDropped(const Block& entry) { return entry.get<std::uint16_t>(column_entry::flags) & column_entry::dropped; }

  // Dropped columns are left out, as they are in the written syntax.
  void numberColumns() {
    if (main_.reference(main_record::table) == 0) return;

    const Block table = main_.follow(main_record::table);
    std::vector<int> numbers(table.count(table_record::columns));
    int lastNumber = 0;
    for (std::size_t index = 1; index < numbers.size(); ++index)
      if (!isDropped(columnEntry(table, index))) numbers[index] = ++lastNumber;
    fields_.setColumnNumbers(std::move(numbers));
  }

  void readColumns(const Block& table) {
    const std::size_t entryCount = table.count(table_record::columns);
    for (std::size_t index = 1; index < entryCount; ++index) {
      const Block entry = columnEntry(table, index);
      if (isDropped(entry)) continue;

      text_ += "column=(";
      if (entry.reference(column_entry::compute) == 0) {
        text_ += "type=" + columnTypeName(typeOf(entry)) + " ";
        storedEntries_.push_back(index);
      }
      fields_.read(text_, entry, layouts().column);
      readBehind(table, table_record::columns.entry(entryCount), fieldsOfEntry(layouts().newerOfColumn, index, entryCount));
      text_ += ")\n";
    }
  }

  static VnColumnType typeOf(const Block& entry) {
    const auto type = VnValueType(entry.get<std::uint8_t>(column_entry::type));
    if (type == VnValueType::character) return {type, int(entry.get<std::uint32_t>(column_entry::valueSize) - 1)};
    return {type, entry.get<std::uint8_t>(column_entry::scale)};
  }

  void readSource(const Block& table) {
    using table_record::Source;
    const auto source = table.get<Source>(table_record::source);
    if (source == Source::unbound) text_ += "unbound=\"yes\" ";
    if (source == Source::select) text_ += "retrieve=" + vm::quoteWithTildes(sqlOf(table)) + " ";
    if (source == Source::procedure) text_ += "procedure=" + vm::quoteWithTildes(sqlOf(table)) + " ";
  }

  // Puts the names of the retrieval arguments back in the places of their marks.
  std::string sqlOf(const Block& table) {
    std::string_view marked = table.text(table_record::sql);
    if (table.reference(table_record::argumentReferences) == 0) return std::string(marked);

    const Block names = table.follow(table_record::argumentReferences);
    const std::size_t count = names.count(pairList);
    if (std::size_t(std::ranges::count(marked, table_record::argumentMark)) != count) blocks_.fail();

    std::string sql;
    for (std::size_t i = 0; i < count && blocks_; ++i) {
      const std::size_t mark = marked.find(table_record::argumentMark);
      sql.append(marked.substr(0, mark)).append(names.text(pairList.entry(i)));
      marked.remove_prefix(mark + 1);
    }
    return sql.append(marked);
  }

  // The compiler puts each computed field before the earlier ones, so these are written last to first.
  void readRichTextFields() {
    for (const Block& column : chainFrom(richText_->reference(rich_text::columns))) readObject(column, "detail");

    const std::vector<Block> computes = chainFrom(richText_->reference(rich_text::computes));
    const std::size_t firstId = computeIds_.size();
    for (auto compute = computes.rbegin(); compute != computes.rend(); ++compute) readObject(*compute, "detail");
    std::reverse(computeIds_.begin() + firstId, computeIds_.end());
  }

  void readObject(const Block& object, std::string_view bandName) {
    const std::size_t type = object.get<std::uint16_t>(object_record::type);
    if (type >= objectTypeCount) return blocks_.fail();

    const RecordLayout& layout = layouts().objects[type];
    const bool isGenerated = object.get<std::uint16_t>(object_record::flags) & object_record::generated;
    if (isGenerated || fields_.displaysOmittedColumn(object, layout)) return;

    text_.append(statementKeyword(VnObjectType(type))).append("(band=").append(bandName) += ' ';

    // The default place of a report's footer depends on the presentation style.
    fields_.read(text_, object, layout, VnObjectType(type) == VnObjectType::report ? Defaults::written : Defaults::omitted);
    if (VnObjectType(type) == VnObjectType::column) readEditStyle(object);
    if (VnObjectType(type) == VnObjectType::compute) computeIds_.push_back(object.get<std::uint16_t>(object_record::computeId));
    text_ += ")\n";
  }

  // A style other than the plain edit is selected by its keywords, so it needs some even if all have their default values.
  void readEditStyle(const Block& column) {
    const auto word = column.get<std::uint32_t>(object_record::editStyle);
    for (const std::size_t index : editStylePrecedence) {
      const EditStyleLayout& style = layouts().editStyles[index];
      if (word & style.kindBit) return fields_.read(text_, column, style.layout, index == 0 ? Defaults::omitted : Defaults::written);
    }
  }

  void readDataRows(VnTable& table) {
    const Block record = main_.follow(main_record::table);
    const std::size_t count = record.get<std::uint32_t>(table_record::rowCount);
    if (count == 0 || record.reference(table_record::rows) == 0) return;

    // The columns can differ only if a name in the image has smuggled statements into the text.
    if (table.columns.size() != storedEntries_.size()) return blocks_.fail();

    const Block rows = record.follow(table_record::rows);
    for (std::size_t index = 0; index < count && blocks_; ++index) {
      const Block row = blocks_.claim(rows.reference(index * sizeof(Reference)));
      std::vector<DbValue>& values = table.data.emplace_back(table.columns.size());
      for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = readDataValue(row.reference(storedEntries_[i] * sizeof(Reference)), table.columns[i].type.type);
    }
  }

  DbValue readDataValue(Reference reference, VnValueType type) {
    if (reference == 0 || type == VnValueType::blob) return {};
    if (type == VnValueType::timestamp) type = VnValueType::character;

    const std::optional<Cell> value = takeValue(blocks_.block(reference).bytes(), type, blocks_.order());
    if (!value) blocks_.fail();
    return value ? dataValueOf(*value, type) : DbValue();
  }

  BlockReader blocks_;
  FieldReader fields_;
  const Block main_;
  std::optional<Block> richText_;

  // The statements behind "vantile(".
  std::string text_;

  std::vector<PendingBand> bands_;

  // The stored VnCompute::computeId of each computed field that has been read.
  std::vector<int> computeIds_;

  // The column entry of each column that the compiled table will have.
  std::vector<std::size_t> storedEntries_;
};

}  // namespace

}  // namespace vn::image

std::unique_ptr<vn::VnInstance> vn::readImage(std::string_view image, const vm::HostReference& host, std::string_view companion) {
  return image::ImageReader(image).read(host, companion);
}
