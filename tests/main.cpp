// Runs the tests of one library. Each test finds settings, data and home folders of its own, so that runs side by side do not meet.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

namespace {

class OwnFolders : public testing::EmptyTestEventListener {
  std::filesystem::path folder_;

  void OnTestStart(const testing::TestInfo&) override {
    std::string name = (std::filesystem::temp_directory_path() / "vantile-test-XXXXXX").string();
    if (!mkdtemp(name.data())) abort();
    folder_ = name;
    for (const char* variable : {"VANTILE_SETTINGS", "VANTILE_DATA", "HOME"}) {
      std::filesystem::create_directory(folder_ / variable);
      setenv(variable, (folder_ / variable).c_str(), 1);
    }
  }
  void OnTestEnd(const testing::TestInfo&) override {
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }
};

}  // namespace

// Fontconfig keeps a little of what it reads at start, and so does the bus that SDL speaks on.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\nleak:libdbus"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new OwnFolders);
  return RUN_ALL_TESTS();
}
