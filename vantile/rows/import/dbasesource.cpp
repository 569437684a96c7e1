// The import source for dBase II and dBase III files. It returns numbers and dates as the user would type them.
#include <algorithm>
#include <cstddef>
#include <cstdint>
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
#include "vantile/rows/import/importsource.h"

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

std::size_t wordAt(std::string_view bytes, std::size_t offset) {
  platform::ByteReader reader(bytes);
  reader.take(offset);
  return reader.take<std::uint16_t>();
}

// Returns nullopt unless the header lies within the file, the descriptors within the header, and the fields within a record.
std::optional<DbaseHeader> readDbaseHeader(std::string_view file) {
  const bool isVersion2 = file.front() == dbase::version2;
  const dbase::Layout& layout = isVersion2 ? dbase::layout2 : dbase::layout3;
  DbaseHeader header{isVersion2 ? dbase::headerSize2 : wordAt(file, dbase::headerSizeOffset3), wordAt(file, layout.recordSizeOffset)};
  if (header.size > file.size() || header.size <= layout.firstDescriptorOffset) return std::nullopt;

  std::string_view descriptors = file.substr(0, header.size).substr(layout.firstDescriptorOffset);
  std::size_t offset = sizeof dbase::validRecord;
  while (descriptors.size() > layout.descriptorSize && descriptors.front() != dbase::endOfDescriptors) {
    header.fields.push_back({descriptors[dbase::typeOffset], offset, static_cast<unsigned char>(descriptors[layout.lengthOffset])});
    offset += header.fields.back().length;
    descriptors.remove_prefix(layout.descriptorSize);
  }

  // A full list of dBase II needs no end mark.
  const bool isComplete = isVersion2 || descriptors.front() == dbase::endOfDescriptors;
  if (!isComplete || header.fields.empty() || offset > header.recordSize) return std::nullopt;
  return header;
}

// A field holds a date as YYYYMMDD, in which parts may be blank.
std::string dbaseDateText(std::string digits) {
  digits.resize(std::string_view("YYYYMMDD").size(), ' ');
  const auto orFirst = [](const std::string& part) { return part == "  " ? "01" : part; };
  const std::string year = digits.substr(0, 4);
  const std::string month = orFirst(digits.substr(4, 2));
  const std::string day = orFirst(digits.substr(6, 2));
  if (year == "    ") return {};

  switch (vm::localeSettings().dateOrder) {
    case vm::DateOrder::dayMonthYear:
      return day + '/' + month + '/' + year;
    case vm::DateOrder::yearMonthDay:
      return year + '/' + month + '/' + day;
    default:
      return month + '/' + day + '/' + year;
  }
}

std::string dbaseItemText(std::string_view field, char type) {
  field = field.substr(0, field.find('\0'));
  if (type == dbase::dateField) return dbaseDateText(std::string(field));
  if (type != dbase::characterField && type != dbase::numberField && type != dbase::logicalField) return {};

  // Where the point separates thousands, "12.500" must not be read as 12500.
  std::string text(vm::trimSurroundingBlanks(field));
  if (type == dbase::numberField) std::ranges::replace(text, '.', vm::localeSettings().decimalSeparator);
  return text;
}

class DbaseSource : public ImportSource {
 public:
  DbaseSource(std::string file, DbaseHeader header)
      : file_(std::move(file)), header_(std::move(header)), rest_(std::string_view(file_).substr(header_.size)) {}

  int nextRow() override {
    nextField_ = 0;
    record_ = {};
    while (rest_.find_first_not_of(dbase::endOfFile) != rest_.npos) {
      if (rest_.size() < header_.recordSize) return VNIE_DAMAGED;

      const std::string_view record = rest_.substr(0, header_.recordSize);
      rest_.remove_prefix(record.size());
      if (record.front() == dbase::deletedRecord) continue;
      record_ = record;
      return VN_OK;
    }
    return VNIE_NOROW;
  }

  std::optional<std::string_view> nextItem() override {
    if (record_.empty() || nextField_ == header_.fields.size()) return std::nullopt;

    const DbaseField& field = header_.fields[nextField_++];
    item_ = dbaseItemText(record_.substr(field.offset, field.length), field.type);
    return item_;
  }

 private:
  const std::string file_;
  const DbaseHeader header_;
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
  if (!header) return {.error = VNIE_DAMAGED};
  return {std::make_unique<DbaseSource>(std::move(*bytes), std::move(*header))};
}

}  // namespace vn
