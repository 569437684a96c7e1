#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/files/bytes.h"
#include "platform/storage/compound.h"
#include "platform/storage/compoundformat.h"
#include "platform/text/codepage.h"

namespace platform {

namespace compound {

namespace {

// Where the sectors of the file or of the mini stream are.
struct SectorLayout {
  const ByteSource& source;
  std::uint64_t start;
  std::size_t sectorSize;

  std::uint64_t offsetOf(std::uint32_t sector) const { return start + std::uint64_t(sector) * sectorSize; }
};

// The bytes of a chain of sectors. They are read only on demand, and consecutive sectors in one piece.
class Chain : public ByteSource {
 public:
  Chain(const SectorLayout& layout, std::vector<std::uint32_t> sectors, std::uint64_t size)
      : layout_(layout), sectors_(std::move(sectors)), size_(size) {}

  std::uint64_t size() const override { return size_; }

 private:
  bool copy(std::uint64_t offset, std::span<char> target) const override {
    while (!target.empty()) {
      std::size_t index = offset / layout_.sectorSize;
      const std::size_t skipped = offset % layout_.sectorSize;
      const std::uint64_t start = layout_.offsetOf(sectors_[index]) + skipped;

      std::size_t count = layout_.sectorSize - skipped;
      for (; count < target.size() && sectors_[index + 1] == sectors_[index] + 1; index++) count += layout_.sectorSize;
      count = std::min(count, target.size());
      if (!layout_.source.read(start, target.first(count))) return false;

      offset += count;
      target = target.subspan(count);
    }
    return true;
  }

  SectorLayout layout_;
  std::vector<std::uint32_t> sectors_;
  std::uint64_t size_;
};

// The sectors of the file or of the mini stream, with their allocation table. Each sector can be taken only once, so chains can neither
// loop nor overlap, and all of them together are no larger than the file. The last sector may be incomplete.
class SectorArea {
 public:
  explicit SectorArea(const SectorLayout& layout)
      : layout_(layout), isTaken_(divideRoundingUp(layout.source.size() - layout.start, layout.sectorSize)) {}

  // Returns nullopt if the sector is missing or incomplete, or has been taken before.
  std::optional<std::string> takeSector(std::uint32_t sector) {
    return claim(sector) ? layout_.source.read(layout_.offsetOf(sector), layout_.sectorSize) : std::nullopt;
  }

  void appendToTable(std::string_view bytes) {
    for (ByteReader in(bytes); in.left() >= sizeof(std::uint32_t);) table_.push_back(in.take<std::uint32_t>());
  }

  // Returns the first `size` bytes of a chain.
  std::optional<Chain> takeStream(std::uint32_t sector, std::uint64_t size) {
    if (size > layout_.source.size()) return std::nullopt;

    std::vector<std::uint32_t> sectors(divideRoundingUp(size, layout_.sectorSize));
    for (std::uint32_t& taken : sectors) {
      if (!claim(sector)) return std::nullopt;
      taken = std::exchange(sector, nextSector(sector));
    }
    return Chain(layout_, std::move(sectors), size);
  }

  // Returns all sectors of a chain whose size is not recorded.
  std::optional<Chain> takeChain(std::uint32_t sector) {
    std::vector<std::uint32_t> sectors;
    for (; sector != endOfChain; sector = nextSector(sector)) {
      if (!claim(sector)) return std::nullopt;
      sectors.push_back(sector);
    }
    const std::uint64_t size = sectors.size() * layout_.sectorSize;
    return Chain(layout_, std::move(sectors), size);
  }

 private:
  bool claim(std::uint32_t sector) {
    if (sector >= isTaken_.size() || isTaken_[sector]) return false;
    isTaken_[sector] = true;
    return true;
  }

  std::uint32_t nextSector(std::uint32_t sector) const { return sector < table_.size() ? table_[sector] : freeSector; }

  SectorLayout layout_;
  std::vector<bool> isTaken_;
  std::vector<std::uint32_t> table_;
};

std::optional<std::string> bytesOf(const std::optional<Chain>& chain) { return chain ? chain->readAll() : std::nullopt; }

struct FileHeader {
  Version version{};
  std::uint32_t fatSectorCount = 0;
  std::uint32_t firstDirectorySector = 0;
  std::uint32_t firstMiniFatSector = 0;
  std::uint32_t firstDifatSector = 0;
  std::string fatSectorNumbers{};

  std::size_t sectorSize() const { return std::size_t(1) << version.sectorShift; }
};

std::optional<FileHeader> readHeader(const ByteSource& file) {
  const std::string bytes = file.read(0, headerSize).value_or("");
  ByteReader in(bytes);
  FileHeader header;
  if (in.take(signature.size()) != signature) return std::nullopt;
  in.take(headerClassIdSize + sizeof minorVersion);
  header.version.major = in.take<std::uint16_t>();
  if (in.take<std::uint16_t>() != littleEndianMark) return std::nullopt;
  header.version.sectorShift = in.take<std::uint16_t>();
  if (header.version != version3 && header.version != version4) return std::nullopt;
  if (in.take<std::uint16_t>() != miniSectorShift) return std::nullopt;
  in.take(headerReservedSize);

  // The lengths of the chains are skipped, because the FAT says where each chain ends.
  const auto skipNumber = [&] { in.take<std::uint32_t>(); };
  skipNumber();
  header.fatSectorCount = in.take<std::uint32_t>();
  header.firstDirectorySector = in.take<std::uint32_t>();
  skipNumber();
  if (in.take<std::uint32_t>() != miniStreamCutoff) return std::nullopt;
  header.firstMiniFatSector = in.take<std::uint32_t>();
  skipNumber();
  header.firstDifatSector = in.take<std::uint32_t>();
  skipNumber();
  header.fatSectorNumbers = in.take(fatSectorsInHeader * sizeof(std::uint32_t));

  if (!in || file.size() < header.sectorSize()) return std::nullopt;
  return header;
}

bool takeFat(const FileHeader& header, SectorArea& sectors) {
  ByteReader numbers(header.fatSectorNumbers);
  std::string difatBytes;
  std::uint32_t nextDifatSector = header.firstDifatSector;
  for (std::uint32_t i = 0; i < header.fatSectorCount; i++) {
    if (numbers.left() == 0) {
      difatBytes = sectors.takeSector(nextDifatSector).value_or("");
      ByteReader difat(difatBytes);
      numbers = ByteReader(difat.take(header.sectorSize() - sizeof nextDifatSector));
      nextDifatSector = difat.take<std::uint32_t>();
      if (!difat) return false;
    }

    const auto table = sectors.takeSector(numbers.take<std::uint32_t>());
    if (!table) return false;
    sectors.appendToTable(*table);
  }
  return true;
}

// An entry whose name is malformed gets an empty one.
Entry takeEntry(ByteReader& in, Version version) {
  Entry entry;
  ByteReader name(in.take(nameFieldSize));
  const auto nameSize = in.take<std::uint16_t>();
  while (const char16_t unit = name.take<char16_t>()) entry.name += unit;
  if (!name || nameSize != (entry.name.size() + 1) * sizeof(char16_t)) entry.name.clear();

  entry.type = in.take<Entry::Type>();
  entry.color = in.take<Entry::Color>();
  entry.left = in.take<std::uint32_t>();
  entry.right = in.take<std::uint32_t>();
  entry.child = in.take<std::uint32_t>();
  for (std::uint8_t& byte : entry.attributes.classId) byte = in.take<std::uint8_t>();
  entry.attributes.stateBits = in.take<std::uint32_t>();
  entry.attributes.created = in.take<std::uint64_t>();
  entry.attributes.modified = in.take<std::uint64_t>();
  entry.firstSector = in.take<std::uint32_t>();
  entry.size = in.take<std::uint64_t>();

  // Old programs leave the upper half of the size uninitialized.
  if (version == version3) entry.size = std::uint32_t(entry.size);
  return entry;
}

// Returns no entries if the directory cannot be read.
std::vector<Entry> readEntries(const Chain& directory, const FileHeader& header) {
  std::vector<Entry> entries;
  entries.reserve(directory.size() / entrySize);
  std::string sector(header.sectorSize(), '\0');
  for (std::uint64_t offset = 0; offset < directory.size(); offset += sector.size()) {
    if (!directory.read(offset, sector)) return {};
    for (ByteReader in(sector); in.left() > 0;) entries.push_back(takeEntry(in, header.version));
  }
  return entries;
}

// A character that the code page lacks becomes "?".
std::string toCodePage(std::u16string_view name) {
  std::string utf8;
  for (const char16_t unit : name) {
    if (unit < 0x80)
      utf8 += char(unit);
    else if (unit < 0x800)
      utf8 += {char(0xC0 | unit >> 6), char(0x80 | (unit & 0x3F))};
    else
      utf8 += {char(0xE0 | unit >> 12), char(0x80 | (unit >> 6 & 0x3F)), char(0x80 | (unit & 0x3F))};
  }
  return CodePage::active().fromUtf8(utf8);
}

// Builds the tree of storages from the directory.
class DirectoryReader {
 public:
  DirectoryReader(const std::vector<Entry>& entries, SectorArea& sectors, SectorArea& miniSectors)
      : entries_(entries), sectors_(sectors), miniSectors_(miniSectors), isReached_(entries.size()) {}

  std::optional<Storage> readRoot() {
    Storage root;
    root.rootAttributes = entries_[0].attributes;
    isReached_[0] = true;
    if (!readChildren(entries_[0], root, 0)) return std::nullopt;

    for (std::size_t index = 0; index < entries_.size(); index++)
      if (entries_[index].type != Entry::unused && !isReached_[index]) return std::nullopt;
    return root;
  }

 private:
  // Returns the children in the order of the directory. The walk is not recursive, because some programs write trees that are one long
  // chain.
  std::optional<std::vector<std::uint32_t>> childrenOf(const Entry& parent) {
    std::vector<std::uint32_t> children;
    for (std::vector<std::uint32_t> pending{parent.child}; !pending.empty();) {
      const std::uint32_t index = pending.back();
      pending.pop_back();
      if (index == noEntry) continue;
      if (index >= entries_.size() || isReached_[index]) return std::nullopt;

      isReached_[index] = true;
      children.push_back(index);
      pending.insert(pending.end(), {entries_[index].left, entries_[index].right});
    }
    std::ranges::sort(children);
    return children;
  }

  bool readChildren(const Entry& parent, Storage& storage, int depth) {
    const auto children = depth <= Storage::maxDepth ? childrenOf(parent) : std::nullopt;
    return children && std::ranges::all_of(*children, [&](std::uint32_t index) { return readElement(index, storage, depth); });
  }

  bool readElement(std::uint32_t index, Storage& parent, int depth) {
    const Entry& entry = entries_[index];
    Storage::Element element{.name = toCodePage(entry.name), .attributes = entry.attributes};
    if (toUtf16(element.name) != entry.name) {
      // The number keeps apart the names that look alike in the code page.
      element.name += "/" + std::to_string(index);
      element.attributes.unicodeName = entry.name;
    }
    if (element.name.empty() || parent.contains(element.name)) return false;

    if (entry.type == Entry::storage) {
      element.storage = std::make_shared<Storage>();
      return readChildren(entry, *parent.add(std::move(element)).storage, depth + 1);
    }

    SectorArea& area = entry.size < miniStreamCutoff ? miniSectors_ : sectors_;
    auto bytes = entry.type == Entry::stream ? bytesOf(area.takeStream(entry.firstSector, entry.size)) : std::nullopt;
    if (!bytes) return false;
    element.bytes = std::move(*bytes);
    parent.add(std::move(element));
    return true;
  }

  const std::vector<Entry>& entries_;
  SectorArea& sectors_;
  SectorArea& miniSectors_;
  std::vector<bool> isReached_;
};

std::optional<Storage> readFileContents(const FileHeader& header, SectorArea sectors) {
  const auto directory = takeFat(header, sectors) ? sectors.takeChain(header.firstDirectorySector) : std::nullopt;
  if (!directory) return std::nullopt;

  const std::vector<Entry> entries = readEntries(*directory, header);
  if (entries.empty() || entries[0].type != Entry::root) return std::nullopt;

  const auto miniStream = sectors.takeStream(entries[0].firstSector, entries[0].size);
  if (!miniStream) return std::nullopt;
  const auto miniFat = miniStream->size() == 0 ? "" : bytesOf(sectors.takeChain(header.firstMiniFatSector));
  if (!miniFat) return std::nullopt;

  SectorArea miniSectors({.source = *miniStream, .start = 0, .sectorSize = miniSectorSize});
  miniSectors.appendToTable(*miniFat);
  return DirectoryReader(entries, sectors, miniSectors).readRoot();
}

}  // namespace

}  // namespace compound

bool isCompound(const ByteSource& file) { return file.read(0, compound::signature.size()) == compound::signature; }

std::optional<Storage> readCompound(const ByteSource& file) {
  const auto header = compound::readHeader(file);
  if (!header) return std::nullopt;

  // The header is padded to the size of a sector.
  const std::size_t sectorSize = header->sectorSize();
  return compound::readFileContents(*header, compound::SectorArea({.source = file, .start = sectorSize, .sectorSize = sectorSize}));
}

std::optional<Storage> readCompound(std::string_view bytes) { return readCompound(MemorySource(bytes)); }

}  // namespace platform
