// The main function of every test program, which runs in the project's folder. Each test gets empty settings, data, home and temporary
// folders, so that tests can run in parallel. They see only the fonts that tools/setup.sh installs.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <string>

namespace {

class TemporaryFolders : public testing::EmptyTestEventListener {
  std::filesystem::path folder_;

  void OnTestStart(const testing::TestInfo&) override {
    std::string name = (std::filesystem::temp_directory_path() / "vantile-test-XXXXXX").string();
    if (!mkdtemp(name.data())) abort();
    folder_ = name;
    for (const char* variable : {"VANTILE_SETTINGS", "VANTILE_DATA", "HOME"}) {
      std::filesystem::create_directory(folder_ / variable);
      setenv(variable, (folder_ / variable).c_str(), 1);
    }
    setenv("TEST_TMPDIR", folder_.c_str(), 1);  // For testing::TempDir.

    // The default paper is Letter, wherever the developer lives.
    unsetenv("LC_ALL");
    setenv("LC_PAPER", "en_US", 1);
  }
  void OnTestEnd(const testing::TestInfo&) override {
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }
};

}  // namespace

// Fontconfig and the D-Bus library, which SDL uses, never free some of the memory that they allocate at start-up.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\nleak:libdbus"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int count, char** arguments) {
  setenv("FONTCONFIG_FILE", std::filesystem::absolute("tests/fonts.conf").c_str(), 1);
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new TemporaryFolders);
  return RUN_ALL_TESTS();
}
