#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "platform/files/file.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

TEST(Automation, AnswersFromTheSettingsFile) {
  const std::string folder = std::string(std::getenv("VANTILE_DATA")) + "/";
  const std::string output = "\n[Output]\nFilename=" + folder + "answer.txt\n";
  const std::string save = "[Save]\nHeadings=1\nType=" + std::to_string(VNSAVE_CSV - 1) + "\nFilename=" + folder;
  const struct {
    int kind;
    std::string settings;
    int result;
    const char* answer = "no file";
  } cases[] = {
      {VNA_DESCRIBE, "[Describe]\nCommand=n.width vantile.units" + output, VN_OK, "58\n1"},
      {VNA_DESCRIBE, output, VNE_BADARGUMENT},
      {VNA_DESCRIBE, "[Describe]\nCommand=n.width\n[Output]\nFilename=" + folder + "missing/answer.txt", VNE_FAILED},
      {VNA_ITEM, "[Item]\nRow=2\nColumn=1" + output, VN_OK, "42"},
      {VNA_ITEM, "[Item]\nRow=0\nColumn=1" + output, VNE_BADARGUMENT},
      {VNA_ITEM, "[Item]\nRow=3\nColumn=1" + output, VNE_BADROW},
      {VNA_SAVE, output, VNE_FAILED},
      {VNA_SAVE, save + "other.csv", VNE_FAILED},
      {VNA_SAVE, save + "rows.csv" + output, VN_OK, ""},
      {9, output, VN_OK, ""},
  };
  const WindowFixture fixture(TestTable{.columns = {{.name = "n"}}, .data = "7, 42"}.definition());
  for (const auto& [kind, settings, result, answer] : cases) {
    std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/hvqavni.ini") << settings;
    EXPECT_EQ(fixture.send(VNM_AUTOMATION, kind), result) << settings;
    EXPECT_EQ(platform::readFile(folder + "answer.txt").value_or("no file"), answer) << settings;
    std::filesystem::remove(folder + "answer.txt");
  }
  EXPECT_EQ(platform::readFile(folder + "rows.csv"), "n\r\n7\r\n42\r\n");
}

}  // namespace
}  // namespace vn
