// Tests of the single-file form, and of storage files through the KQStg functions.
#include "vantile/storage/file.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "include/kqvne80.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "vantile/storage/single.h"

namespace vn {
namespace {

using namespace std::string_literals;
using platform::scratchFile;

std::string readStream(VnStorage* storage, const char* name) {
  const void* bytes = nullptr;
  std::uint32_t size = 0;
  return KQStgRead(storage, name, &bytes, &size) == KQSTG_OK ? std::string(static_cast<const char*>(bytes), size) : "missing";
}

TEST(SingleForm, WritesStreamsBeforeStorages) {
  Storage root;
  root.createStorage("p");
  root.createStream("s") = "xyz";
  const std::string bytes = writeSingle(root, "Temp", RootKind::memory).value();
  EXPECT_EQ(bytes.substr(0, 4), "\x41\0\0\0"s);
  EXPECT_EQ(bytes.substr(69),
            "\3\0\0\0\5\0\0\0Temp\0\1\0\0\0"
            "\2\0\0\0\2\0\0\0s\0\3\0\0\0xyz"
            "\1\0\0\0\2\0\0\0p\0\0\0\0\0"
            "\x7E\xF1\0\xE1"s);
}

TEST(SingleForm, SurvivesDamage) {
  Storage root;
  root.createStream("a") = "first";
  root.createStream("b");
  root.createStorage("c").createStorage("d").createStream("e") = "deep";
  root.createStorage("f").createStream("g") = "last";
  const std::string bytes = writeSingle(root, "name", RootKind::file).value();
  EXPECT_EQ(outlineOf(readSingle(bytes).value()), "a b c(d(e)) f(g)");
  EXPECT_TRUE(haveSameContents(*readSingle(bytes), root));

  for (std::size_t size = 0; size < bytes.size(); size++) EXPECT_FALSE(readSingle(bytes.substr(0, size))) << size;
  platform::forEachChangedByte(bytes, [&](const std::string& damaged) {
    const auto read = readSingle(damaged);
    EXPECT_TRUE(!read || damaged.starts_with(bytes.substr(0, 69)));
  });

  // Nesting without end must not overflow the stack.
  std::string nested = bytes.substr(0, 69);
  for (int depth = 0; depth < 200000; depth++) nested += "\1\0\0\0\2\0\0\0p\0\1\0\0\0"s;
  EXPECT_FALSE(readSingle(nested));
}

struct StorageFile : testing::TestWithParam<StoredFile::Form> {
  const std::string name = scratchFile("storage");
  VnStorage* root = nullptr;

  StorageFile() {
    auto file = StoredFile::create(name, GetParam());
    file->root()->createStream("old") = "kept";
    EXPECT_TRUE(file->commit());
    EXPECT_EQ(KQStgOpenStorage(name.c_str(), 0, 0, 0, 0, &root), KQSTG_OK);
  }
  ~StorageFile() override { KQStgRelease(root); }

  std::string outlineOnDisk() const { return outlineOf(*StoredFile::open(name).value().root()); }
};
INSTANTIATE_TEST_SUITE_P(BothForms, StorageFile, testing::Values(StoredFile::compound, StoredFile::single));

TEST_P(StorageFile, IsWrittenWholeByEachCommit) {
  VnStorage* part = nullptr;
  EXPECT_EQ(KQStgPart(root, "part", /*create=*/0, &part), KQSTG_NOTFOUND);
  ASSERT_EQ(KQStgPart(root, "part", /*create=*/1, &part), KQSTG_OK);
  EXPECT_EQ(outlineOnDisk(), "old");
  EXPECT_EQ(KQStgCommit(part), KQSTG_FAILED);
  EXPECT_EQ(KQStgCommit(root), KQSTG_OK);

  EXPECT_EQ(KQStgWrite(part, "new", "abc", 3), KQSTG_OK);
  EXPECT_EQ(KQStgCommit(root), KQSTG_OK);
  EXPECT_EQ(outlineOnDisk(), "old part(new)");
  EXPECT_EQ(platform::isCompound(platform::FileSource(name)), GetParam() == StoredFile::compound);

  EXPECT_EQ(KQStgCopyTo(root, part), KQSTG_FAILED);
  EXPECT_EQ(KQStgCopyTo(part, root), KQSTG_OK);
  EXPECT_EQ(readStream(root, "new") + readStream(root, "old") + readStream(root, "OLD"), "abckeptmissing");
  EXPECT_EQ(KQStgWrite(root, nullptr, "", 0), KQSTG_BADARGUMENT);

  KQStgRelease(std::exchange(root, part));
  EXPECT_EQ(readStream(part, "new"), "abc");
}

TEST_P(StorageFile, StaysAsItWasIfACommitFails) {
  const std::string large(100000, 'x');
  KQStgWrite(root, "large", large.data(), std::uint32_t(large.size()));
  {
    const platform::ScopedFullDisk fullDisk(50000);
    EXPECT_EQ(KQStgCommit(root), KQSTG_FAILED);
  }
  EXPECT_EQ(outlineOnDisk(), "old");

  auto other = StoredFile::open(name);
  other->root()->createStream("theirs");
  ASSERT_TRUE(other->commit());
  EXPECT_EQ(KQStgCommit(root), KQSTG_FAILED);
  EXPECT_EQ(outlineOnDisk(), "old theirs");
}

TEST(StorageFiles, AreCreatedOnlyByACommit) {
  const std::string name = scratchFile("new");
  VnStorage* root = nullptr;
  EXPECT_EQ(KQStgCreateDocfile(scratchFile("no/folder").c_str(), 0, 0, &root), KQSTG_FAILED);
  EXPECT_EQ(KQStgOpenStorage("README.md", 0, 0, 0, 0, &root), KQSTG_FAILED);
  ASSERT_EQ(KQStgCreateDocfile(name.c_str(), 0, 0, &root), KQSTG_OK);
  EXPECT_FALSE(std::filesystem::exists(name));
  EXPECT_EQ(KQStgCommit(root), KQSTG_OK);
  EXPECT_TRUE(readSingle(platform::readFile(name).value()));
  KQStgRelease(root);
}

TEST(StorageFiles, TemporaryFileGoesWithItsStorage) {
  const std::filesystem::path usualFolder = std::filesystem::temp_directory_path();
  const std::string folder = scratchFile("");
  setenv("TMPDIR", folder.c_str(), 1);
  VnStorage* root = nullptr;
  EXPECT_EQ(KQStgCreateDocfile(nullptr, 0, 0, &root), KQSTG_OK);
  setenv("TMPDIR", usualFolder.c_str(), 1);

  EXPECT_EQ(KQStgCommit(root), KQSTG_OK);
  EXPECT_FALSE(std::filesystem::is_empty(folder));
  KQStgRelease(root);
  EXPECT_TRUE(std::filesystem::is_empty(folder));
}

}  // namespace
}  // namespace vn
