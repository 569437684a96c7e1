#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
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

// The sectors of the file or of the mini stream, with their allocation table. Each sector can be read only once, so chains can neither
// loop nor overlap, and all of them together are no larger than the file.
class SectorArea {
 public:
  SectorArea(std::string_view bytes, std::size_t sectorSize)
      : bytes_(bytes), sectorSize_(sectorSize), isTaken_((bytes.size() + sectorSize - 1) / sectorSize) {}

  std::size_t sectorCount() const { return isTaken_.size(); }

  // Returns no bytes if the sector does not exist or has been taken before. The last sector may be incomplete.
  std::string_view takeSector(std::uint32_t sector) {
    if (sector >= sectorCount() || isTaken_[sector]) return {};
    isTaken_[sector] = true;
    return bytes_.substr(sector * sectorSize_, sectorSize_);
  }

  void appendToTable(std::string_view bytes) {
    for (ByteReader in(bytes); in.left() >= sizeof(std::uint32_t);) table_.push_back(in.take<std::uint32_t>());
  }

  // Returns the first `size` bytes of a chain.
  std::optional<std::string> takeStream(std::uint32_t sector, std::uint64_t size) {
    if (size > bytes_.size()) return std::nullopt;

    std::string stream;
    stream.reserve(size);
    for (; stream.size() < size; sector = nextSector(sector)) {
      const std::size_t wanted = std::min<std::size_t>(sectorSize_, size - stream.size());
      const std::string_view bytes = takeSector(sector);
      if (bytes.size() < wanted) return std::nullopt;
      stream.append(bytes.data(), wanted);
    }
    return stream;
  }

  // Returns all sectors of a chain whose size is not recorded.
  std::optional<std::string> takeChain(std::uint32_t sector) {
    std::string chain;
    for (; sector != endOfChain; sector = nextSector(sector)) {
      const std::string_view bytes = takeSector(sector);
      if (bytes.size() != sectorSize_) return std::nullopt;
      chain += bytes;
    }
    return chain;
  }

 private:
  std::uint32_t nextSector(std::uint32_t sector) const { return sector < table_.size() ? table_[sector] : freeSector; }

  std::string_view bytes_;
  std::size_t sectorSize_;
  std::vector<bool> isTaken_;
  std::vector<std::uint32_t> table_;
};

struct FileHeader {
  Version version{};
  std::uint32_t fatSectorCount = 0;
  std::uint32_t firstDirectorySector = 0;
  std::uint32_t firstMiniFatSector = 0;
  std::uint32_t firstDifatSector = 0;
  std::string_view fatSectorNumbers{};

  std::size_t sectorSize() const { return std::size_t(1) << version.sectorShift; }
};

std::optional<FileHeader> takeHeader(std::string_view bytes) {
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

  if (!in || bytes.size() < header.sectorSize()) return std::nullopt;
  return header;
}

bool takeFat(const FileHeader& header, SectorArea& sectors) {
  ByteReader numbers(header.fatSectorNumbers);
  std::uint32_t nextDifatSector = header.firstDifatSector;
  for (std::uint32_t i = 0; i < header.fatSectorCount; i++) {
    if (numbers.left() == 0) {
      ByteReader difat(sectors.takeSector(nextDifatSector));
      numbers = ByteReader(difat.take(header.sectorSize() - sizeof nextDifatSector));
      nextDifatSector = difat.take<std::uint32_t>();
      if (!difat) return false;
    }

    const std::string_view table = sectors.takeSector(numbers.take<std::uint32_t>());
    if (table.size() != header.sectorSize()) return false;
    sectors.appendToTable(table);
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
    auto bytes = entry.type == Entry::stream ? area.takeStream(entry.firstSector, entry.size) : std::nullopt;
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

  std::vector<Entry> entries;
  entries.reserve(directory->size() / entrySize);
  for (ByteReader in(*directory); in.left() > 0;) entries.push_back(takeEntry(in, header.version));
  if (entries.empty() || entries[0].type != Entry::root) return std::nullopt;

  const auto miniStream = sectors.takeStream(entries[0].firstSector, entries[0].size);
  if (!miniStream) return std::nullopt;
  const auto miniFat = miniStream->empty() ? "" : sectors.takeChain(header.firstMiniFatSector);
  if (!miniFat) return std::nullopt;

  SectorArea miniSectors(*miniStream, miniSectorSize);
  miniSectors.appendToTable(*miniFat);
  return DirectoryReader(entries, sectors, miniSectors).readRoot();
}

}  // namespace

}  // namespace compound

bool isCompound(std::string_view bytes) { return bytes.starts_with(compound::signature); }

std::optional<Storage> readCompound(std::string_view bytes) {
  const auto header = compound::takeHeader(bytes);
  if (!header) return std::nullopt;

  // The header is padded to the size of a sector.
  return compound::readFileContents(*header, {bytes.substr(header->sectorSize()), header->sectorSize()});
}

}  // namespace platform
