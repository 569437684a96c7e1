// The file is laid out in this order: the long streams, the mini stream, the mini FAT, the directory, the FAT and the DIFAT.
#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

#include "platform/files/bytes.h"
#include "platform/files/pagememory.h"
#include "platform/storage/compound.h"
#include "platform/storage/compoundformat.h"
#include "platform/text/codepage.h"

namespace platform {

namespace compound {

namespace {

constexpr std::size_t sectorSize = std::size_t(1) << version3.sectorShift;
constexpr std::size_t numbersPerSector = sectorSize / sizeof(std::uint32_t);

// The last number of a DIFAT sector names the next one.
constexpr std::size_t numbersPerDifatSector = numbersPerSector - 1;

constexpr std::size_t maxSectorCount = (std::size_t(1) << 31) / sectorSize - 2;

// ---- The directory ----

// A child of a storage, as its search tree sees it.
struct Sibling {
  std::u16string upperName;
  std::uint32_t entry;

  bool operator<(const Sibling& other) const {
    return upperName.size() != other.upperName.size() ? upperName.size() < other.upperName.size() : upperName < other.upperName;
  }
};

std::u16string toUpperCase(std::u16string name) {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  for (char16_t& unit : name) unit = char16_t(unicode ? towupper_l(unit, unicode) : towupper(unit));
  return name;
}

bool isValidName(std::u16string_view name) {
  using namespace std::string_view_literals;
  return !name.empty() && name.size() <= maxNameLength && name.find_first_of(u"/\\:!\0"sv) == name.npos;
}

// Links sorted siblings into a balanced tree and returns its root. With the incomplete lowest level red, it is a valid red-black tree.
std::uint32_t linkSiblings(std::deque<Entry>& entries, std::span<const Sibling> siblings, int blackLevels) {
  if (siblings.empty()) return noEntry;

  const std::size_t middle = siblings.size() / 2;
  Entry& entry = entries[siblings[middle].entry];
  entry.color = blackLevels > 0 ? Entry::black : Entry::red;
  entry.left = linkSiblings(entries, siblings.first(middle), blackLevels - 1);
  entry.right = linkSiblings(entries, siblings.subspan(middle + 1), blackLevels - 1);
  return siblings[middle].entry;
}

void putEntry(ByteWriter& out, const Entry& entry) {
  for (const char16_t unit : entry.name) out.put(unit);
  out.putZeros(nameFieldSize - entry.name.size() * sizeof(char16_t));
  out.put<std::uint16_t>(entry.name.empty() ? 0 : (entry.name.size() + 1) * sizeof(char16_t));
  out.put(entry.type);
  out.put(entry.color);
  for (const std::uint32_t link : {entry.left, entry.right, entry.child}) out.put(link);
  for (const std::uint8_t byte : entry.attributes.classId) out.put(byte);
  out.put<std::uint32_t>(entry.attributes.stateBits);
  out.put<std::uint64_t>(entry.attributes.created);
  out.put<std::uint64_t>(entry.attributes.modified);
  out.put<std::uint32_t>(entry.firstSector);
  out.put<std::uint64_t>(entry.size);
}

// ---- Sectors ----

// Follows `size` bytes with as many zeros as fill the last sector.
void writePadding(const ByteSink& sink, std::size_t size, std::size_t unit) {
  static constexpr char zeros[sectorSize]{};
  sink({zeros, divideRoundingUp(size, unit) * unit - size});
}

// Hands out consecutive sectors, and records their chains and the bytes that go into them.
class SectorAllocator {
 public:
  explicit SectorAllocator(std::size_t size) : size_(size) {}

  // Returns the first sector of a new chain, whose bytes the caller writes itself.
  std::uint32_t addChain(std::size_t byteCount) {
    if (byteCount == 0) return endOfChain;

    const auto first = std::uint32_t(table_.size());
    for (std::size_t count = divideRoundingUp(byteCount, size_); count > 1; count--) table_.push_back(std::uint32_t(table_.size() + 1));
    table_.push_back(endOfChain);
    return first;
  }

  // Does the same for a stream, which must stay valid until `writeStreams`. All streams must be added before any other chain.
  std::uint32_t addStream(std::string_view bytes) {
    if (!bytes.empty()) streams_.push_back(bytes);
    return addChain(bytes.size());
  }

  // Allocates sectors that belong to no chain.
  void reserve(std::size_t count, std::uint32_t mark) { table_.insert(table_.end(), count, mark); }

  std::size_t sectorCount() const { return table_.size(); }

  // The allocation table is filled up to whole sectors of the file.
  std::size_t tableSectorCount() const { return divideRoundingUp(table_.size(), numbersPerSector); }

  void writeTable(const ByteSink& sink) const {
    std::string sector;
    for (std::size_t first = 0; first < table_.size(); first += numbersPerSector) {
      sector.clear();
      ByteWriter out(sector);
      for (std::size_t i = first; i < first + numbersPerSector; i++) out.put(i < table_.size() ? table_[i] : freeSector);
      sink(sector);
    }
  }

  void writeStreams(const ByteSink& sink) const {
    for (const std::string_view stream : streams_) {
      sink(stream);
      writePadding(sink, stream.size(), size_);
    }
  }

 private:
  std::size_t size_;
  std::vector<std::uint32_t> table_;
  std::vector<std::string_view> streams_;
};

class CompoundWriter {
 public:
  // Assigns all sectors. Returns false if the format cannot hold the storage.
  bool layOut(const Storage& root) {
    entries_.push_back({.name = u"Root Entry", .type = Entry::root, .color = Entry::black, .attributes = root.rootAttributes});
    if (!addChildren(root, 0, 0)) return false;

    entries_[0].size = miniSectors_.sectorCount() * miniSectorSize;
    entries_[0].firstSector = sectors_.addChain(entries_[0].size);
    firstMiniFatSector_ = sectors_.addChain(miniSectors_.tableSectorCount() * sectorSize);

    while (entries_.size() * entrySize % sectorSize != 0) entries_.emplace_back();
    firstDirectorySector_ = sectors_.addChain(entries_.size() * entrySize);

    reserveFat();
    return sectors_.sectorCount() <= maxSectorCount;
  }

  // The header has the size of a sector.
  std::size_t fileSize() const { return (1 + sectors_.sectorCount()) * sectorSize; }

  void write(const ByteSink& sink) const {
    sink(headerBytes());
    sectors_.writeStreams(sink);
    miniSectors_.writeStreams(sink);
    writePadding(sink, entries_[0].size, sectorSize);
    miniSectors_.writeTable(sink);
    writeDirectory(sink);
    sectors_.writeTable(sink);
    sink(difatBytes());
  }

 private:
  bool addChildren(const Storage& storage, std::uint32_t parent, int depth) {
    if (depth > Storage::maxDepth) return false;

    std::vector<Sibling> siblings;
    for (const Storage::Element& element : storage.elements()) {
      const auto index = std::uint32_t(entries_.size());
      entries_.push_back(makeEntry(element));
      if (!isValidName(entries_[index].name)) return false;
      siblings.push_back({toUpperCase(entries_[index].name), index});
      if (element.storage && !addChildren(*element.storage, index, depth + 1)) return false;
    }

    std::sort(siblings.begin(), siblings.end());
    if (std::ranges::adjacent_find(siblings, {}, &Sibling::upperName) != siblings.end()) return false;
    const int completeLevels = int(std::bit_width(siblings.size() + 1)) - 1;
    entries_[parent].child = linkSiblings(entries_, siblings, completeLevels);
    return true;
  }

  Entry makeEntry(const Storage::Element& element) {
    const std::u16string& unicodeName = element.attributes.unicodeName;
    Entry entry{.name = unicodeName.empty() ? toUtf16(element.name) : unicodeName,
                .type = element.storage ? Entry::storage : Entry::stream,
                .attributes = element.attributes};
    if (element.storage) return entry;

    entry.size = element.bytes.size();
    entry.firstSector = (entry.size < miniStreamCutoff ? miniSectors_ : sectors_).addStream(element.bytes);
    return entry;
  }

  // The FAT also covers its own sectors and those of the DIFAT.
  void reserveFat() {
    firstFatSector_ = sectors_.sectorCount();
    while (fatSectorCount_ * numbersPerSector < firstFatSector_ + fatSectorCount_ + difatSectorCount_) {
      fatSectorCount_++;
      difatSectorCount_ = divideRoundingUp(fatSectorCount_ - std::min(fatSectorCount_, fatSectorsInHeader), numbersPerDifatSector);
    }
    sectors_.reserve(fatSectorCount_, fatSector);
    sectors_.reserve(difatSectorCount_, difatSector);
  }

  void putFatSectorNumbers(ByteWriter& out, std::size_t first, std::size_t count) const {
    for (std::size_t i = first; i < first + count; i++) out.put<std::uint32_t>(i < fatSectorCount_ ? firstFatSector_ + i : freeSector);
  }

  std::uint32_t difatSectorNumber(std::size_t index) const {
    return index < difatSectorCount_ ? std::uint32_t(firstFatSector_ + fatSectorCount_ + index) : endOfChain;
  }

  std::string headerBytes() const {
    constexpr std::uint32_t directorySectorCountOfVersion3 = 0;
    constexpr std::uint32_t transactionNumber = 0;

    std::string bytes(signature);
    ByteWriter out(bytes);
    out.putZeros(headerClassIdSize);
    for (const std::uint16_t field : {minorVersion, version3.major, littleEndianMark, version3.sectorShift, miniSectorShift})
      out.put(field);
    out.putZeros(headerReservedSize);
    out.put(directorySectorCountOfVersion3);
    out.put<std::uint32_t>(fatSectorCount_);
    out.put(firstDirectorySector_);
    out.put(transactionNumber);
    out.put(miniStreamCutoff);
    out.put(firstMiniFatSector_);
    out.put<std::uint32_t>(miniSectors_.tableSectorCount());
    out.put(difatSectorNumber(0));
    out.put<std::uint32_t>(difatSectorCount_);
    putFatSectorNumbers(out, 0, fatSectorsInHeader);
    return bytes;
  }

  void writeDirectory(const ByteSink& sink) const {
    std::string bytes;
    for (const Entry& entry : entries_) {
      bytes.clear();
      ByteWriter out(bytes);
      putEntry(out, entry);
      sink(bytes);
    }
  }

  std::string difatBytes() const {
    std::string bytes;
    ByteWriter out(bytes);
    for (std::size_t i = 0; i < difatSectorCount_; i++) {
      putFatSectorNumbers(out, fatSectorsInHeader + i * numbersPerDifatSector, numbersPerDifatSector);
      out.put(difatSectorNumber(i + 1));
    }
    return bytes;
  }

  std::deque<Entry> entries_;
  SectorAllocator sectors_{sectorSize};
  SectorAllocator miniSectors_{miniSectorSize};
  std::uint32_t firstMiniFatSector_ = 0;
  std::uint32_t firstDirectorySector_ = 0;
  std::size_t firstFatSector_ = 0;
  std::size_t fatSectorCount_ = 0;
  std::size_t difatSectorCount_ = 0;
};

}  // namespace

std::u16string toUtf16(std::string_view name) {
  const CodePage& codePage = CodePage::active();
  std::u16string converted;
  for (std::size_t offset = 0; offset < name.size(); offset += codePage.charSize(name, offset))
    converted += codePage.toUnicode(codePage.charAt(name, offset));
  return converted;
}

}  // namespace compound

bool writeCompound(const Storage& root, const ByteSink& sink) {
  compound::CompoundWriter writer;
  if (!writer.layOut(root)) return false;
  writer.write(sink);
  return true;
}

std::optional<std::string> writeCompound(const Storage& root) {
  compound::CompoundWriter writer;
  if (!writer.layOut(root)) return std::nullopt;

  std::string file;
  reserveWithHugePages(file, writer.fileSize());
  writer.write([&](std::string_view bytes) { file += bytes; });
  return file;
}

}  // namespace platform
