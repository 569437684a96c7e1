#include "platform/storage/compound.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/files/bytes.h"
#include "platform/storage/compoundformat.h"
#include "platform/storage/testing/storagetools.h"

namespace platform {
namespace {

Storage makeSmallStorage() {
  Storage root;
  root.createStream("long") = patternedBytes(4500);
  Storage& inner = root.createStorage("inner");
  inner.createStream("short") = patternedBytes(100);
  inner.createStorage("empty");
  root.createStream("a") = "x";
  root.createStream("none");
  return root;
}

void expectRoundTrip(const Storage& root) {
  const auto bytes = writeCompound(root);
  ASSERT_TRUE(bytes);
  const auto read = readCompound(*bytes);
  ASSERT_TRUE(read);
  EXPECT_EQ(outlineOf(*read), outlineOf(root));
  EXPECT_TRUE(haveSameContents(*read, root));

  writeWholeFile(scratchFile("file"), *bytes);
  expectOlefileFinds(root, scratchFile("file"));
}

// Returns the offset of the directory entry with this name.
std::size_t findEntry(const std::string& file, std::u16string_view name) {
  return file.find(std::string_view(reinterpret_cast<const char*>(name.data()), name.size() * sizeof(char16_t)));
}

TEST(Storage, ReplacesElementsAndCopiesDeeply) {
  Storage root = makeSmallStorage();
  root.createStorage("long");
  EXPECT_EQ(outlineOf(root), "inner(short empty()) a none long()");
  EXPECT_FALSE(root.stream("long") || root.stream("A") || root.storage("a"));

  Storage copy;
  ASSERT_TRUE(root.copyTo(copy));
  copy.storage("inner")->remove("short");
  EXPECT_TRUE(root.storage("inner")->stream("short"));
  EXPECT_FALSE(root.copyTo(root));
  EXPECT_FALSE(root.copyTo(*root.storage("inner")->storage("empty")));

  // A storage that is copied into its parent may replace itself.
  root.storage("inner")->createStream("inner") = "replaced";
  ASSERT_TRUE(root.storage("inner")->copyTo(root));
  EXPECT_EQ(outlineOf(root), "a none long() short empty() inner");
}

TEST(CompoundFile, RoundTripsAndIsReadByOlefile) {
  expectRoundTrip({});
  expectRoundTrip(makeSmallStorage());

  // The largest stream needs more FAT sectors than the header can list, and two DIFAT sectors.
  Storage sizes;
  for (const std::size_t size : {0, 1, 63, 64, 65, 4095, 4096, 4097, 8000000, 8100000})
    sizes.createStream(std::to_string(size)) = patternedBytes(size);
  expectRoundTrip(sizes);

  Storage many;
  for (std::size_t count : {1, 2, 3, 4, 7, 8, 300}) {
    Storage& storage = many.createStorage(std::to_string(count));
    for (std::size_t i = 0; i < count; i++) storage.createStream((i % 3 ? "B" : i % 2 ? "a" : "_") + std::to_string(i)) = patternedBytes(i);
  }
  expectRoundTrip(many);
}

TEST(CompoundFile, RefusesNamesThatItCannotHold) {
  for (const std::string& name : {std::string(32, 'n'), std::string(), std::string("a/b"), std::string("a!"), std::string("\xC4X")}) {
    Storage root;
    root.createStream("\xE4x");
    root.createStream(std::string(31, 'n'));
    EXPECT_TRUE(writeCompound(root));
    root.createStream(name);
    EXPECT_FALSE(writeCompound(root)) << name;
  }
}

TEST(CompoundFile, PreservesAttributesAndNamesThatTheCodePageLacks) {
  Storage root;
  root.rootAttributes.classId[3] = 7;
  root.add({.name = "1", .bytes = "one", .attributes = {.stateBits = 5, .created = 6, .modified = 7, .unicodeName = u"\u03B1"}});
  root.add({.name = "2", .bytes = "two", .attributes = {.unicodeName = u"\u03B2"}});
  const std::string bytes = writeCompound(root).value();

  const auto read = readCompound(bytes);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->rootAttributes.classId[3], 7);
  EXPECT_EQ(read->elements().front().attributes.modified, 7u);
  EXPECT_TRUE(writeCompound(*read) == bytes);
}

TEST(CompoundFile, ReadsVersion4) {
  // A file with only an empty stream is a header, a directory sector and a FAT sector, so padding these converts it.
  constexpr std::size_t oldSize = 512;
  constexpr std::size_t padding = 4096 - oldSize;
  constexpr std::size_t majorVersionOffset = 26;
  constexpr std::size_t sectorShiftOffset = 30;
  Storage root;
  root.createStream("only");
  std::string bytes = writeCompound(root).value();
  bytes.append(padding, '\xFF').insert(2 * oldSize, padding, '\0').insert(oldSize, padding, '\0');
  ByteWriter(bytes).putAt(majorVersionOffset, compound::version4.major);
  ByteWriter(bytes).putAt(sectorShiftOffset, compound::version4.sectorShift);
  EXPECT_EQ(outlineOf(readCompound(bytes).value()), "only");
}

// Programs that change a file in place scatter its chains, which the writer never does.
TEST(CompoundFile, ReadsChainsWhoseSectorsAreOutOfOrder) {
  constexpr std::size_t sectorSize = 512;
  for (const std::size_t streamSize : {3000, 5000}) {
    Storage root;
    root.createStream("a") = streamSize < compound::miniStreamCutoff ? "moves the next stream off the start of a sector" : "";
    root.createStream("b") = patternedBytes(streamSize);
    std::string bytes = writeCompound(root).value();

    // The chain 0, 1, 2, 3, 4 becomes 0, 1, 3, 2, 4. The FAT is the last sector.
    const auto sector2 = bytes.begin() + compound::headerSize + 2 * sectorSize;
    std::swap_ranges(sector2, sector2 + sectorSize, sector2 + sectorSize);
    std::size_t fatOffset = bytes.size() - sectorSize;
    for (const std::uint32_t next : {1, 3, 4, 2}) {
      ByteWriter(bytes).putAt(fatOffset, next);
      fatOffset += sizeof next;
    }

    writeWholeFile(scratchFile("scattered"), bytes);
    expectOlefileFinds(root, scratchFile("scattered"));
    EXPECT_TRUE(haveSameContents(readCompound(FileSource(scratchFile("scattered"))).value(), root)) << streamSize;
  }
}

TEST(CompoundFile, RefusesLoopsOverlapsAndLostEntries) {
  constexpr std::size_t leftOffset = 68;
  constexpr std::size_t childOffset = 76;
  constexpr std::size_t firstSectorOffset = 116;
  constexpr std::size_t sizeOffset = 120;
  const struct {
    const char* damage;
    std::u16string_view entry;
    std::size_t offset;
    std::uint32_t value;
  } cases[] = {
      {"a storage contains the root", u"empty", childOffset, 0},
      {"a sibling does not exist", u"short", leftOffset, 1000},
      {"entries are reached from nowhere", u"inner", childOffset, compound::noEntry},
      {"a stream shares the sectors of another", u"Root Entry", firstSectorOffset, 0},
      {"a stream is longer than its chain", u"long", sizeOffset, 5000},
      {"a stream is longer than the file", u"long", sizeOffset, 0xFFFFFFF0},
  };
  for (const auto& [damage, entry, offset, value] : cases) {
    std::string bytes = writeCompound(makeSmallStorage()).value();
    ByteWriter(bytes).putAt(findEntry(bytes, entry) + offset, value);
    EXPECT_FALSE(readCompound(bytes)) << damage;
  }
}

TEST(CompoundFile, SurvivesDamageWithoutLosingElements) {
  const Storage root = makeSmallStorage();
  const std::string bytes = writeCompound(root).value();
  for (std::size_t size = 0; size < bytes.size(); size++) ASSERT_FALSE(readCompound(bytes.substr(0, size))) << size;

  forEachChangedByte(bytes, [&](const std::string& damaged) {
    const auto read = readCompound(damaged);
    EXPECT_TRUE(!read || countElements(*read) == countElements(root));
  });
}

}  // namespace
}  // namespace platform
