// The import source for dBase II and dBase III files. It returns numbers and dates as the user would type them, and texts in the active
// code page.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/text.h"
#include "hostapi/writers/dbaselayout.h"
#include "platform/files/bytes.h"
#include "platform/files/file.h"
#include "platform/text/codepage.h"
#include "platform/text/foreigntext.h"
#include "vantile/rows/transfer/import/importsource.h"

namespace vn {

namespace {

namespace dbase = vm::dbase;

struct DbaseField {
  char type;
  std::size_t offset;
  std::size_t length;
};

struct DbaseHeader {
  std::size_t size = 0;
  std::size_t recordSize = 0;
  std::vector<DbaseField> fields{};
};

template <class Number = std::uint16_t>
std::size_t numberAt(std::string_view bytes, std::size_t offset) {
  platform::ByteReader reader(bytes);
  reader.take(offset);
  return reader.take<Number>();
}

// Returns nullopt unless the header lies within the file, the descriptors within the header, and the fields within a record. Floats count
// as numbers.
std::optional<DbaseHeader> readDbaseHeader(std::string_view file) {
  const bool isVersion2 = file.front() == dbase::version2;
  const dbase::Layout& layout = isVersion2 ? dbase::layout2 : dbase::layout3;
  DbaseHeader header{isVersion2 ? dbase::headerSize2 : numberAt(file, dbase::headerSizeOffset3), numberAt(file, layout.recordSizeOffset)};
  if (header.size > file.size() || header.size <= layout.firstDescriptorOffset) return std::nullopt;

  std::string_view descriptors = file.substr(0, header.size).substr(layout.firstDescriptorOffset);
  std::size_t offset = sizeof dbase::validRecord;
  while (descriptors.size() > layout.descriptorSize && descriptors.front() != dbase::endOfDescriptors) {
    header.fields.push_back({descriptors[dbase::typeOffset], offset, static_cast<unsigned char>(descriptors[layout.lengthOffset])});
    if (header.fields.back().type == dbase::floatField) header.fields.back().type = dbase::numberField;
    offset += header.fields.back().length;
    descriptors.remove_prefix(layout.descriptorSize);
  }

  // A full list of dBase II needs no end mark.
  const bool isComplete = isVersion2 || descriptors.front() == dbase::endOfDescriptors;
  if (!isComplete || header.fields.empty() || offset > header.recordSize) return std::nullopt;
  return header;
}

// A field holds a date as YYYYMMDD, in which parts may be blank. Some programs write a missing date as zeros.
std::string dbaseDateText(std::string digits, vm::DateOrder order) {
  digits.resize(std::string_view("YYYYMMDD").size(), ' ');
  if (digits == "00000000") return {};
  const auto orFirst = [](const std::string& part) { return part == "  " ? "01" : part; };
  const std::string year = digits.substr(0, 4);
  const std::string month = orFirst(digits.substr(4, 2));
  const std::string day = orFirst(digits.substr(6, 2));
  if (year == "    ") return {};

  switch (order) {
    case vm::DateOrder::dayMonthYear:
      return day + '/' + month + '/' + year;
    case vm::DateOrder::yearMonthDay:
      return year + '/' + month + '/' + day;
    default:
      return month + '/' + day + '/' + year;
  }
}

std::string dbaseItemText(std::string_view field, char type, vm::DateOrder dateOrder) {
  field = field.substr(0, field.find('\0'));
  if (type == dbase::dateField) return dbaseDateText(std::string(field), dateOrder);

  // The fields of memos and of the types of later versions hold no text.
  if (type != dbase::characterField && type != dbase::numberField && type != dbase::logicalField) return {};

  std::string text(vm::trimSurroundingBlanks(field));
  if (type != dbase::numberField || text.find('.') == text.npos) return text;

  // The number is certain: "12.000" is 12, and "12.500" not 12500 where the point separates thousands.
  text.resize(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  std::ranges::replace(text, '.', vm::localeSettings().decimalSeparator);
  return text;
}

// A program that cuts a text in UTF-8 to the length of its field may leave the beginning of a character.
std::string_view withoutCutCharacter(std::string_view text) {
  constexpr std::size_t longestBeginning = 3;
  std::string_view shortened = text;
  while (!shortened.empty() && !vm::isAscii(shortened.back()) && text.size() - shortened.size() < longestBeginning) {
    if (platform::isValidUtf8(shortened)) return shortened;
    shortened.remove_suffix(1);
  }
  return platform::isValidUtf8(shortened) ? shortened : text;
}

// Returns the next record, which can be incomplete, or nullopt at the end. Old records may follow the end mark.
std::optional<std::string_view> takeDbaseRecord(std::string_view& records, const DbaseHeader& header) {
  if (records.empty() || records.front() == dbase::endOfFile) return std::nullopt;

  const std::string_view record = records.substr(0, header.recordSize);
  records.remove_prefix(record.size());
  return record;
}

// Returns whether the file ends before all the records of which its header speaks. Behind an end mark, nothing is missing.
bool lacksRecords(std::string_view file, const DbaseHeader& header) {
  const std::size_t stated = file.front() == dbase::version2 ? numberAt(file, dbase::recordCountOffset2)
                                                             : numberAt<std::uint32_t>(file, dbase::recordCountOffset3);
  std::string_view records = file.substr(header.size);
  std::size_t found = 0;
  while (takeDbaseRecord(records, header)) found++;
  return records.empty() && found < stated;
}

// Returns whether the active code page has a character for every byte. It stands in for missing ones with control characters and characters
// for private use.
bool hasOnlyCharacters(std::string_view text) {
  constexpr char16_t firstControl = 0x80, lastControl = 0x9F, firstPrivate = 0xE000, lastPrivate = 0xF8FF;
  const platform::CodePage& codePage = platform::CodePage::active();
  for (std::size_t offset = 0; offset < text.size(); offset += codePage.charSize(text, offset)) {
    const char16_t character = codePage.toUnicode(codePage.charAt(text, offset));
    const bool isUnassigned = character == 0 || (character >= firstControl && character <= lastControl);
    if (isUnassigned || (character >= firstPrivate && character <= lastPrivate)) return false;
  }
  return true;
}

// Converts the texts of a file to the active code page.
class DbaseEncoding {
 public:
  // Programs that write UTF-8 have no mark for it, and name no code page. Texts of a named one can look like UTF-8 too, such as "\xC5\x92".
  DbaseEncoding(std::string_view file, const DbaseHeader& header) {
    const auto byte = file.front() == dbase::version2 ? std::uint8_t(0) : std::uint8_t(file[dbase::codePageOffset3]);
    const auto mark = std::ranges::find(dbase::codePageMarks, byte, &dbase::CodePageMark::byte);
    if (mark != std::end(dbase::codePageMarks)) codePage_ = platform::CodePage::byNumber(mark->codePage);
    isUtf8_ = !codePage_ && isUtf8(file.substr(header.size), header);
  }

  // Returns nullopt if the active code page lacks a character of the text, or if the file does not say what its bytes mean and they are no
  // letters there.
  std::optional<std::string> toActiveCodePage(std::string_view text) const {
    if (!isUtf8_ && !codePage_ && !hasOnlyCharacters(text)) return std::nullopt;

    const platform::CodePage& active = platform::CodePage::active();
    std::string converted;
    const bool hasAllCharacters = isUtf8_ ? platform::appendForeignText(converted, withoutCutCharacter(text))
                                          : platform::convertForeignText(converted, text, codePage_ ? *codePage_ : active, active);
    return hasAllCharacters ? std::optional(std::move(converted)) : std::nullopt;
  }

 private:
  // Returns whether all texts are valid UTF-8, and not all of them ASCII. Only a text that fills its field can be cut.
  static bool isUtf8(std::string_view records, const DbaseHeader& header) {
    bool isAscii = true;
    while (const auto record = takeDbaseRecord(records, header)) {
      if (record->size() < header.recordSize) break;
      if (record->front() == dbase::deletedRecord) continue;

      for (const DbaseField& field : header.fields) {
        if (field.type != dbase::characterField) continue;

        const std::string_view text = withoutCutCharacter(record->substr(field.offset, field.length));
        if (!platform::isValidUtf8(text)) return false;
        isAscii = isAscii && std::ranges::all_of(text, vm::isAscii);
      }
    }
    return !isAscii;
  }

  // Null if the file names none, or one that is unknown. It is then taken for the active one.
  const platform::CodePage* codePage_ = nullptr;
  bool isUtf8_ = false;
};

class DbaseSource : public ImportSource {
 public:
  DbaseSource(std::string file, DbaseHeader header)
      : file_(std::move(file)),
        header_(std::move(header)),
        encoding_(file_, header_),
        rest_(std::string_view(file_).substr(header_.size)) {}

  int nextRow() override {
    nextField_ = 0;
    record_ = {};
    while (const auto record = takeDbaseRecord(rest_, header_)) {
      if (record->size() < header_.recordSize) return VNIE_DAMAGED;
      if (record->front() == dbase::deletedRecord) continue;
      if (!std::ranges::all_of(header_.fields, [&](const DbaseField& field) { return canBeConverted(*record, field); }))
        return VNIE_DAMAGED;
      record_ = *record;
      return VN_OK;
    }
    return VNIE_NOROW;
  }

  std::optional<std::string_view> nextItem() override {
    if (record_.empty() || nextField_ == header_.fields.size()) return std::nullopt;

    item_ = itemOf(record_, header_.fields[nextField_++]).value_or("");
    return item_;
  }

  bool isLogicalItem() const override { return nextField_ > 0 && header_.fields[nextField_ - 1].type == dbase::logicalField; }

  std::optional<std::string> dateWithYearInFront() const override {
    if (nextField_ == 0 || header_.fields[nextField_ - 1].type != dbase::dateField) return std::nullopt;
    const DbaseField& field = header_.fields[nextField_ - 1];
    return dbaseItemText(record_.substr(field.offset, field.length), field.type, vm::DateOrder::yearMonthDay);
  }

 private:
  bool canBeConverted(std::string_view record, const DbaseField& field) const {
    return field.type != dbase::characterField || itemOf(record, field);
  }

  std::optional<std::string> itemOf(std::string_view record, const DbaseField& field) const {
    std::string text = dbaseItemText(record.substr(field.offset, field.length), field.type, vm::localeSettings().dateOrder);
    return field.type == dbase::characterField ? encoding_.toActiveCodePage(text) : std::move(text);
  }

  const std::string file_;
  const DbaseHeader header_;
  const DbaseEncoding encoding_;
  std::string_view rest_;

  // The current record, which is empty if there is none.
  std::string_view record_;
  std::size_t nextField_ = 0;
  std::string item_;
};

}  // namespace

OpenedSource openDbaseFile(std::string_view file) {
  std::optional<std::string> bytes = platform::readFile(file);
  if (!bytes) return {.error = VNIE_CANNOTOPEN};
  if (bytes->empty()) return {.error = VNIE_DAMAGED};

  const int version = static_cast<unsigned char>(bytes->front());
  if (version != dbase::version2 && version != dbase::version3 && version != dbase::version3WithMemos) return {.error = VNIE_BADVERSION};

  std::optional<DbaseHeader> header = readDbaseHeader(*bytes);
  if (!header || lacksRecords(*bytes, *header)) return {.error = VNIE_DAMAGED};

  return {std::make_unique<DbaseSource>(std::move(*bytes), std::move(*header))};
}

}  // namespace vn
