#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file.h"
#include "platform/files/library.h"
#include "platform/files/pagememory.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "platform/files/resources.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/files/testing/workingfolder.h"
#include "platform/text/testing/scopedcodepage.h"

namespace platform {
namespace {

// Each test works in an empty folder of its own.
class Files : public testing::Test {
 protected:
  const std::filesystem::path folder = std::getenv("VANTILE_DATA");

  std::string pathOf(std::string_view name) const { return (folder / name).string(); }
  int fileCount() const { return int(std::distance(std::filesystem::directory_iterator(folder), {})); }

  void createFile(const std::string& name, std::string_view contents) const {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << contents;
  }
};
using Profile = Files;

TEST_F(Files, WindowsNamesBecomePaths) {
  const struct {
    std::string_view name;
    std::string_view path;
  } cases[] = {
      {"C:\\data\\list.txt", "/data/list.txt"},
      {"data/list.txt", "data/list.txt"},
      {"c:list", "list"},
      {"\xE9t\xE9.txt", "\u00E9t\u00E9.txt"},
  };
  for (const auto& [name, path] : cases) EXPECT_EQ(toPath(name), path);
  EXPECT_EQ(fromPath("\u00E9t\u00E9.txt"), "\xE9t\xE9.txt");

  const ScopedCodePage codePage(japaneseCodePage);
  EXPECT_EQ(toPath("a\\\x83\x5C"), "a/\u30BD") << "a trail byte is not a backslash";
}

TEST_F(Files, FindFileSearchesThePathAndThenIgnoresCase) {
  createFile("one/Report.VN", "1");
  createFile("two/report.vn", "2");
  const std::string searchPath[] = {pathOf("one"), pathOf("two")};

  // The project's folder has another report.vn if somebody has tried the tutorial there.
  const ScopedWorkingFolder workingFolder(folder);
  EXPECT_EQ(findFile("report.vn", searchPath), pathOf("two/report.vn")) << "an exact match wins over an earlier folder";
  EXPECT_EQ(findFile("REPORT.vn", searchPath), pathOf("one/Report.VN"));
  EXPECT_EQ(findFile(pathOf("ONE\\report.vn")), pathOf("one/Report.VN"));
  EXPECT_EQ(findFile("one", searchPath), std::nullopt);
  EXPECT_EQ(findFile("", searchPath), std::nullopt);

  createFile("\u03A9/list.txt", "");  // The code page has no Omega.
  const ScopedWorkingFolder folder(pathOf("\u03A9"));
  EXPECT_EQ(findFile("list.txt"), "list.txt");
}

TEST_F(Files, WriterReplacesTheTargetOnlyAtCommit) {
  const std::string target = pathOf("target");
  const auto permissions = std::filesystem::perms(0640);
  createFile("target", "old");
  std::filesystem::permissions(target, permissions);
  constexpr uid_t otherUser = 1234;
  const bool hasOtherOwner = chown(target.c_str(), otherUser, otherUser) == 0;  // Only the superuser can do that.

  {
    FileWriter abandoned(target);
    EXPECT_TRUE(abandoned.write("half"));
    EXPECT_EQ(readFile(target), "old");
  }
  EXPECT_EQ(readFile(target), "old");

  FileWriter writer(target);
  writer.write("new ");
  writer.write("text");
  EXPECT_TRUE(writer.commit());
  EXPECT_EQ(readFile(target), "new text");
  EXPECT_EQ(std::filesystem::status(target).permissions(), permissions);
  struct stat status {};
  ASSERT_EQ(stat(target.c_str(), &status), 0);
  EXPECT_EQ(status.st_uid, hasOtherOwner ? otherUser : geteuid());
  EXPECT_EQ(status.st_gid, hasOtherOwner ? otherUser : getegid());
  EXPECT_EQ(fileCount(), 1);
}

TEST_F(Files, WriterLeavesAWriteProtectedFileAlone) {
  createFile("target", "old");
  std::filesystem::permissions(pathOf("target"), std::filesystem::perms(0444));
  EXPECT_FALSE(FileWriter(pathOf("target")).commit());
  EXPECT_EQ(readFile(pathOf("target")), "old");
  EXPECT_EQ(fileCount(), 1);
  EXPECT_TRUE(FileWriter(pathOf("target")).commitUnderFreeName());
}

TEST_F(Files, WriterCanNumberTheFileInsteadOfReplacingIt) {
  createFile("target", "first");
  for (const char* text : {"second", "third"}) {
    FileWriter writer(pathOf("target"));
    EXPECT_TRUE(writer.write(text) && writer.commitUnderFreeName());
  }
  EXPECT_EQ(readFile(pathOf("target")), "first");
  EXPECT_EQ(readFile(pathOf("target 3")), "third");
  EXPECT_EQ(fileCount(), 3);
}

TEST_F(Files, MissingFilesFoldersAndDevicesAreRefused) {
  EXPECT_FALSE(FileWriter(pathOf("missing/target")).commit());
  EXPECT_FALSE(FileWriter(folder.string()).commit());
  EXPECT_FALSE(FileWriter("/dev/null").commit());
  EXPECT_EQ(readFile(pathOf("missing")), std::nullopt);
  EXPECT_EQ(readFile(folder.string()), std::nullopt);
}

TEST_F(Files, FullDiskLeavesTheOldFile) {
  constexpr std::size_t limit = 100000;
  createFile("target", "old");
  const ScopedFullDisk fullDisk(limit);

  FileWriter writer(pathOf("target"));
  for (int i = 0; i < 300; i++) writer.write(std::string(1000, 'x'));
  EXPECT_FALSE(writer);
  EXPECT_FALSE(writer.commit());

  // The last bytes are buffered, so this failure shows only at the commit.
  FileWriter barelyTooLarge(pathOf("other"));
  EXPECT_TRUE(barelyTooLarge.write(std::string(limit + 1, 'x')));
  EXPECT_FALSE(barelyTooLarge.commit());

  EXPECT_EQ(readFile(pathOf("target")), "old");
  EXPECT_EQ(fileCount(), 1);
}

void expectUsableBlock(std::pmr::memory_resource& resource, std::size_t size) {
  char* const block = static_cast<char*>(resource.allocate(size));
  EXPECT_EQ(block[size - 1], 0);
  std::memset(block, 1, size);
  resource.deallocate(block, size);
}

TEST(PageMemory, BlocksAreWritableEvenIfTheDiskIsFull) {
  for (const std::size_t size : {5000u, 5u << 20}) {
    expectUsableBlock(pageMemory(), size);
    expectUsableBlock(diskPageMemory(), size);
  }

  const ScopedFullDisk fullDisk(100000);
  expectUsableBlock(diskPageMemory(), 200000);
}

std::ptrdiff_t countOpenFiles() { return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd")); }

TEST(PageMemory, WritesIntoEveryBlockWithoutKeepingAllFilesOpen) {
  constexpr std::size_t size = 10000;
  constexpr int blockCount = 100;
  const std::ptrdiff_t filesBefore = countOpenFiles();

  // The last block is in main memory.
  std::vector<char*> blocks;
  for (int i = 0; i < blockCount; i++) blocks.push_back(static_cast<char*>(diskPageMemory().allocate(size)));
  {
    const ScopedFullDisk fullDisk(size / 2);
    blocks.push_back(static_cast<char*>(diskPageMemory().allocate(size)));
  }
  EXPECT_LT(countOpenFiles(), filesBefore + blockCount / 2);

  for (char* const block : blocks) writeToDiskPages("first", block + 4094);
  for (char* const block : blocks) {
    block[4095] = 'a';
    writeToDiskPages("!", block + 4099);
    EXPECT_EQ(std::string_view(block + 4093, 8), std::string_view("\0farst!\0", 8));
  }

  for (char* const block : blocks) diskPageMemory().deallocate(block, size);
  EXPECT_EQ(countOpenFiles(), filesBefore);
}

TEST_F(Profile, ParsesTheCurrentContentsOfTheUsersSettings) {
  const std::string userSettings = std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini";
  EXPECT_EQ(getProfileString("intl", "sDecimal", "."), ".");

  std::ofstream(userSettings) << "; comment\r\n[Intl]\r\nsDecimal = \",\" \r\nsdecimal=x\r\niDate= -12abc\r\nword=abc\r\n"
                                 "[other]\r\nsDecimal=no\r\n";
  EXPECT_EQ(getProfileString("intl", "SDECIMAL", "."), ",");
  EXPECT_EQ(getProfileInt("INTL", "idate", 1), -12);
  EXPECT_EQ(getProfileInt("intl", "word", 1), 0);
  EXPECT_EQ(getProfileInt("intl", "none", 1), 1);
  EXPECT_EQ(getProfileKeys("other"), std::vector<std::string>{"sDecimal"});

  std::ofstream(userSettings) << "[intl]\nsDecimal=;";
  EXPECT_EQ(getProfileString("intl", "sDecimal", "."), ";");
}

TEST_F(Profile, FindsOtherFilesAndAcceptsBothEncodings) {
  createFile("utf8.ini", "[a]\nb=\u00E9");
  createFile("ansi.ini", "[a]\nb=\xE9");
  for (const char* name : {"utf8.ini", "ansi.ini"}) EXPECT_EQ(getProfileString("a", "b", "", pathOf(name)), "\xE9") << name;

  // A character that the code page lacks spoils no other one, and a narrow blank becomes an ordinary no-break blank.
  createFile("missing.ini", "[a]\nruble=\u20BD \u00E9\nblank=\u202F\nzloty=z\u0142\n");
  EXPECT_EQ(getProfileString("a", "ruble", "", pathOf("missing.ini")), "? \xE9");
  EXPECT_EQ(getProfileString("a", "blank", "", pathOf("missing.ini")), "\xA0");
  {
    const ScopedCodePage centralEurope(1250);
    EXPECT_EQ(getProfileString("a", "zloty", "", pathOf("missing.ini")), "z\xB3") << "the file was read before under another code page";
  }

  const auto workingFolder = std::filesystem::current_path();
  std::filesystem::current_path(folder);
  EXPECT_EQ(getProfileString("a", "b", "none", "utf8.ini"), "none") << "the working folder is not searched";
  std::filesystem::current_path(workingFolder);

  // The code page cannot represent the name of this folder.
  const std::string cyrillicFolder = "\u0418\u0432\u0430\u043D";
  createFile(cyrillicFolder + "/win.ini", "[a]\nb=c");
  setenv("VANTILE_SETTINGS", pathOf(cyrillicFolder).c_str(), /*overwrite=*/1);
  EXPECT_EQ(getProfileString("a", "b", ""), "c");
}

TEST(Library, ReturnsEmbeddedStringsAndResources) {
  const std::string_view strings = "20 Row %d\\r\\nof C:\\\\\n\n21  \u00E9 \n22\n";
  const std::string_view picture = "png";
  const Resource files[] = {{"strings.txt", strings.data(), strings.data() + strings.size()},
                            {"bitmap/6.png", picture.data(), picture.data() + picture.size()}};
  const ResourceTable table("sample80", files);

  const Library* const library = Library::loadLibrary("SAMPLE80.DLL");
  ASSERT_TRUE(library);
  EXPECT_EQ(library->loadString(20), "Row %d\r\nof C:\\");
  EXPECT_EQ(library->loadString(21), " \xE9 ");
  EXPECT_EQ(library->loadString(22), "");
  EXPECT_EQ(library->findResource("bitmap", "6"), "png");
  EXPECT_EQ(library->findResource("bitmap", "61"), "");
}

TEST(Library, LoadsByPlainNameOnly) {
  EXPECT_TRUE(Library::loadLibrary("KQVM80"));
  EXPECT_EQ(Library::loadLibrary("kqvm80"), Library::loadLibrary("kqvm80.dll"));
  for (const char* name : {"", ".dll", "kqnone80", "../kqvm80", "/tmp/x", "kqvm80.so"}) EXPECT_FALSE(Library::loadLibrary(name)) << name;
}

}  // namespace
}  // namespace platform
