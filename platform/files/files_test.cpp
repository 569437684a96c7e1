#include <fcntl.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>

#include "platform/files/file.h"
#include "platform/files/library.h"
#include "platform/files/pagememory.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "platform/files/resources.h"
#include "platform/text/codepage.h"

using namespace platform;

namespace {

class Files : public testing::Test {
 protected:
  std::filesystem::path folder = std::getenv("VANTILE_DATA");
  std::string in(std::string_view name) const { return (folder / name).string(); }
  void put(const std::string& name, std::string_view contents) const {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << contents;
  }
  int count() const { return int(std::distance(std::filesystem::directory_iterator(folder), {})); }
};
using Profile = Files;

}  // namespace

TEST_F(Files, NamesReadTheWindowsWay) {
  const std::pair<std::string_view, std::string_view> cases[] = {{"C:\\data\\list.txt", "/data/list.txt"},
                                                                 {"data/list.txt", "data/list.txt"},
                                                                 {"c:list", "list"},
                                                                 {"\xE9t\xE9.txt", "\u00E9t\u00E9.txt"}};
  for (const auto& [name, path] : cases) EXPECT_EQ(toPath(name), path);
  EXPECT_EQ(fromPath("\u00E9t\u00E9.txt"), "\xE9t\xE9.txt");

  CodePage::setActive(932);
  EXPECT_EQ(toPath("a\\\x83\x5C"), "a/\u30BD");
  CodePage::setActive(1252);
}

TEST_F(Files, AreFoundAlongThePathInAnyLetterCase) {
  put("one/Report.VN", "1");
  put("two/report.vn", "2");
  const std::string path[] = {in("one"), in("two")};
  EXPECT_EQ(findFile("report.vn", path), in("two/report.vn"));  // an exact name counts before an earlier folder
  EXPECT_EQ(findFile("REPORT.vn", path), in("one/Report.VN"));
  EXPECT_EQ(findFile(in("ONE\\report.vn")), in("one/Report.VN"));
  EXPECT_EQ(findFile("one", path), std::nullopt);
  EXPECT_EQ(findFile("", path), std::nullopt);
}

TEST_F(Files, AreReplacedOnlyByCommit) {
  put("target", "old");
  chmod(in("target").c_str(), 0640);
  {
    FileWriter writer(in("target"));
    EXPECT_TRUE(writer.write("half"));
    EXPECT_EQ(readFile(in("target")), "old");
  }
  EXPECT_EQ(readFile(in("target")), "old");

  FileWriter writer(in("target"));
  writer.write("new ");
  writer.write("text");
  EXPECT_TRUE(writer.commit());
  EXPECT_EQ(readFile(in("target")), "new text");
  struct stat about;
  stat(in("target").c_str(), &about);
  EXPECT_EQ(about.st_mode & 0777, 0640u);
  EXPECT_EQ(count(), 1);

  for (const char* text : {"second", "third"}) {
    FileWriter beside(in("target"));
    EXPECT_TRUE(beside.write(text) && beside.commitUnderFreeName());
  }
  EXPECT_EQ(readFile(in("target")), "new text");
  EXPECT_EQ(readFile(in("target 3")), "third");
  EXPECT_EQ(count(), 3);

  EXPECT_FALSE(FileWriter(in("missing/target")).commit());
  EXPECT_FALSE(FileWriter(folder.string()).commit());
  EXPECT_FALSE(FileWriter("/dev/null").commit());
  EXPECT_EQ(readFile(in("missing")), std::nullopt);
  EXPECT_EQ(readFile(folder.string()), std::nullopt);
}

TEST_F(Files, AFullDiskLeavesTheOldFile) {
  put("target", "old");
  signal(SIGXFSZ, SIG_IGN);
  const rlimit little{100000, RLIM_INFINITY};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &little), 0);
  FileWriter writer(in("target"));
  for (int i = 0; i < 300; i++) writer.write(std::string(1000, 'x'));
  EXPECT_FALSE(writer);
  EXPECT_FALSE(writer.commit());
  FileWriter small(in("small"));
  EXPECT_TRUE(small.write(std::string(100001, 'x')) && !small.commit());      // noticed only when the last bytes go out
  char* const block = static_cast<char*>(pageMemory(true).allocate(200000));  // in memory
  std::memset(block, 1, 200000);
  pageMemory(true).deallocate(block, 200000);
  EXPECT_EQ(readFile(in("target")), "old");
  EXPECT_EQ(count(), 1);
  const rlimit none{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &none);
}

TEST(Pages, HoldWhatIsWritten) {
  for (const bool onDisk : {false, true}) {
    for (const std::size_t size : {5000u, 5u << 20}) {
      char* const block = static_cast<char*>(pageMemory(onDisk).allocate(size));
      EXPECT_EQ(block[size - 1], 0);
      std::memset(block, 1, size);
      pageMemory(onDisk).deallocate(block, size);
    }
  }
}

TEST_F(Profile, IsReadAsItIsNow) {
  const std::string own = std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini";
  EXPECT_EQ(getProfileString("intl", "sDecimal", "."), ".");
  std::ofstream(own) << "; comment\r\n[Intl]\r\nsDecimal = \",\" \r\nsdecimal=x\r\niDate= -12abc\r\nword=abc\r\n[other]\r\nsDecimal=no\r\n";
  EXPECT_EQ(getProfileString("intl", "SDECIMAL", "."), ",");
  EXPECT_EQ(getProfileInt("INTL", "idate", 1), -12);
  EXPECT_EQ(getProfileInt("intl", "word", 1), 0);
  EXPECT_EQ(getProfileInt("intl", "none", 1), 1);
  EXPECT_EQ(getProfileKeys("other"), std::vector<std::string>{"sDecimal"});
  std::ofstream(own) << "[intl]\nsDecimal=;";
  EXPECT_EQ(getProfileString("intl", "sDecimal", "."), ";");
}

TEST_F(Profile, OtherFilesStandBesideItOrWhereTheirNameSays) {
  put("own.ini", "[a]\nb=\u00E9");
  put("old.ini", "[a]\nb=\xE9");
  for (const char* name : {"own.ini", "old.ini"}) EXPECT_EQ(getProfileString("a", "b", "", in(name)), "\xE9") << name;
  const auto before = std::filesystem::current_path();
  std::filesystem::current_path(folder);
  EXPECT_EQ(getProfileString("a", "b", "none", "own.ini"), "none");
  std::filesystem::current_path(before);

  put("\u0418\u0432\u0430\u043D/win.ini", "[a]\nb=c");  // a folder that the code page cannot name
  setenv("VANTILE_SETTINGS", (folder / "\u0418\u0432\u0430\u043D").c_str(), 1);
  EXPECT_EQ(getProfileString("a", "b", ""), "c");
}

TEST(Library, GivesItsOwnTextsAndResources) {
  const std::string_view strings = "20 Row %d\\r\\nof C:\\\\\n\n21  \u00E9 \n22\n", picture = "png";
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

TEST(Library, IsLoadedByAPlainNameOnly) {
  EXPECT_TRUE(Library::loadLibrary("KQVM80"));
  EXPECT_EQ(Library::loadLibrary("kqvm80"), Library::loadLibrary("kqvm80.dll"));
  for (const char* name : {"", ".dll", "kqnone80", "../kqvm80", "/tmp/x", "kqvm80.so"}) EXPECT_FALSE(Library::loadLibrary(name)) << name;
}
