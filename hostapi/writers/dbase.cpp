// dBase II and dBase III. The width and the places of a field depend on all its values, so the records wait until the table is complete.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/digits.h"
#include "hostapi/text.h"
#include "hostapi/writers/dbaselayout.h"
#include "hostapi/writers/records.h"
#include "hostapi/writers/tableformat.h"
#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"

namespace vm {

namespace {

constexpr std::size_t dbaseNumberLength = 19;
constexpr std::size_t maxDbaseTextLength = 254;

struct DbaseField {
  dbase::FieldType type;
  std::size_t length;
  std::size_t places = 0;

  std::size_t maxLength() const { return type == dbase::characterField ? maxDbaseTextLength : length; }
};

// A character field grows to the length of its longest value.
DbaseField dbaseFieldFor(const SaveColumn& column, SaveType type) {
  const auto characters = [](std::string_view example) { return DbaseField{dbase::characterField, example.size()}; };
  switch (column.kind) {
    case SaveColumn::number:
    case SaveColumn::decimal:
      return {dbase::numberField, dbaseNumberLength};
    case SaveColumn::date:
      return type == SaveType::dbase2 ? characters("2024-02-05") : DbaseField{dbase::dateField, std::string_view("20240205").size()};
    case SaveColumn::time:
      return characters("09:05:00");
    case SaveColumn::dateTime:
      return characters("2024-02-05 09:05:00");
    default:
      return {dbase::characterField, column.width > 0 ? std::min(std::size_t(column.width), maxDbaseTextLength) : maxDbaseTextLength};
  }
}

// A quotient such as -1/30 has more digits than a field holds, so its last places are rounded off. A number that would lose too much of
// its precision stays too long.
std::string dbaseFloatText(double number) {
  constexpr int minSignificantDigits = 10;
  Digits digits(number);
  const std::string text = digits.toGeneralText('.', Digits::Notation::fixed);
  const int fittingDigits = digits.count - (int(text.size()) - int(dbaseNumberLength));
  if (text.size() <= dbaseNumberLength || fittingDigits < std::max(minSignificantDigits, digits.pointPosition)) return text;

  digits.round(fittingDigits);
  return digits.toGeneralText('.', Digits::Notation::fixed);
}

// Returns the item without padding, or nullopt for a number that has no digits.
std::optional<std::string> dbaseTextOf(const DbValue& item, dbase::FieldType type) {
  if (const auto* const number = std::get_if<double>(&item); number && std::isfinite(*number)) return dbaseFloatText(*number);
  if (numberOf(item)) return numberLiteralOfItem(item);

  std::string text = textOfItem(item).value_or("");
  if (type == dbase::dateField) std::erase(text, '-');
  return text;
}

std::size_t placesOf(std::string_view number) {
  const std::size_t point = number.find('.');
  return point == number.npos ? 0 : number.size() - point - 1;
}

// A number gets the places of its field as far as there is room for the zeros, and is aligned to the right.
std::string padToField(std::string text, const DbaseField& field) {
  if (field.type != dbase::numberField || text.empty()) return text.append(field.length - text.size(), ' ');

  if (field.places > 0 && placesOf(text) == 0 && text.size() + 1 < field.length) text += ".0";
  if (placesOf(text) > 0) text.append(std::min(field.places - placesOf(text), field.length - text.size()), '0');
  return text.insert(0, field.length - text.size(), ' ');
}

std::vector<std::string> dbaseFieldNames(const std::vector<SaveColumn>& columns) {
  std::vector<std::string> names;
  for (const SaveColumn& column : columns) {
    std::string name = column.name.empty() ? "_" : mbcs::upper(column.name);
    for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
      if (isAscii(name[offset]) && !mbcs::isAlnum(name[offset])) name[offset] = '_';
    }
    names.push_back(uniqueColumnName(name, names, dbase::nameSize - 1));
  }
  return names;
}

// Returns the byte by which a dBase III file names the active code page, or 0 if there is none for it.
char dbaseCodePageMark() {
  const auto mark = std::ranges::find(dbase::codePageMarks, platform::CodePage::active().number(), &dbase::CodePageMark::codePage);
  return mark == std::end(dbase::codePageMarks) ? '\0' : char(mark->byte);
}

class DbaseFormat : public TableFormat {
 public:
  DbaseFormat(const SavedTable& table, std::string& output) : TableFormat(table, output) {
    for (const SaveColumn& column : table.columns) fields_.push_back(dbaseFieldFor(column, table.type));
  }

  bool add(ItemPosition position, const DbValue& item) override {
    DbaseField& field = fields_[std::size_t(position.column)];
    const std::optional<std::string> text = dbaseTextOf(item, field.type);
    if (!text || text->size() > field.maxLength()) return false;

    field.length = std::max(field.length, text->size());
    if (field.type == dbase::numberField) field.places = std::max(field.places, placesOf(*text));
    items_ += char(text->size()) + *text;
    return true;
  }

  // With at most 255 fields, the size of a record always fits into the 16 bits that the header has for it.
  bool finish(long rowCount) override {
    std::size_t recordSize = sizeof dbase::validRecord;
    for (const DbaseField& field : fields_) recordSize += field.length;
    output_ += table_.type == SaveType::dbase2 ? header2(rowCount, recordSize) : header3(rowCount, recordSize);

    platform::ByteReader items(items_);
    for (long row = 0; row < rowCount; row++) {
      output_ += dbase::validRecord;
      for (const DbaseField& field : fields_) output_ += padToField(std::string(items.take(items.take<std::uint8_t>())), field);
    }
    output_ += dbase::endOfFile;
    return true;
  }

 private:
  std::string descriptors(const dbase::Layout& layout) const {
    std::vector<std::string> names = dbaseFieldNames(table_.columns);
    std::string all;
    for (std::size_t index = 0; index < fields_.size(); index++) {
      std::string descriptor = std::move(names[index]);
      descriptor.resize(layout.descriptorSize);
      descriptor[dbase::typeOffset] = fields_[index].type;
      descriptor[layout.lengthOffset] = char(fields_[index].length);
      descriptor[layout.placesOffset] = char(fields_[index].places);
      all += descriptor;
    }
    return all + dbase::endOfDescriptors;
  }

  std::string header2(long rowCount, std::size_t recordSize) const {
    const VnDateTime today = currentDateTime();
    std::string header = packNumbers(char(dbase::version2), std::uint16_t(rowCount), char(today.month + 1), today.day,
                                     char(today.year % 100), std::uint16_t(recordSize));
    header += descriptors(dbase::layout2);
    header.resize(dbase::headerSize2);
    return header;
  }

  std::string header3(long rowCount, std::size_t recordSize) const {
    const VnDateTime today = currentDateTime();
    const std::string fieldList = descriptors(dbase::layout3);
    std::string header = packNumbers(char(dbase::version3), char(today.year), char(today.month + 1), today.day, std::uint32_t(rowCount));
    header += packWords(dbase::layout3.firstDescriptorOffset + fieldList.size(), recordSize);
    header.resize(dbase::layout3.firstDescriptorOffset);
    header[dbase::codePageOffset3] = dbaseCodePageMark();
    return header + fieldList;
  }

  std::vector<DbaseField> fields_;

  // The texts of all items, each after a byte with its size.
  std::string items_;
};

}  // namespace

std::unique_ptr<TableFormat> makeDbaseFormat(const SavedTable& table, std::string& output) {
  return std::make_unique<DbaseFormat>(table, output);
}

}  // namespace vm
