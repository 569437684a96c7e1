#include "hostapi/entrylibrary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

using namespace vm;

TEST(EntryLibrary, NamesAreNotCaseSensitive) {
  const std::filesystem::path home = getenv("HOME");
  std::filesystem::create_directories(home / "reports");
  std::filesystem::create_directories(home / "Sales");
  const std::string first = home / "reports";
  const std::string second = home / "SALES";

  auto library = EntryLibrary::open(second, EntryLibrary::Access::readWrite);
  ASSERT_TRUE(library);
  EXPECT_TRUE(library->write("D_Emp.vno", "old"));
  EXPECT_TRUE(library->write("d_emp.vno", std::string("a\0b", 3)));
  EXPECT_TRUE(library->write("d_emp.bin", ""));

  std::vector<std::string> fileNames;
  for (const auto& file : std::filesystem::directory_iterator(home / "Sales")) fileNames.push_back(file.path().filename());
  std::ranges::sort(fileNames);
  EXPECT_EQ(fileNames, (std::vector<std::string>{"D_Emp.vno", "d_emp.bin"}));

  const std::vector<std::string> libraries{"missing", first, second};
  const auto found = findLibraryWithEntry(libraries, "D_EMP.VNO");
  ASSERT_TRUE(found);
  EXPECT_EQ(found->read("d_emp.vno"), std::string("a\0b", 3));
  EXPECT_FALSE(findLibraryWithEntry(libraries, "d_dept.vno"));
  EXPECT_FALSE(EntryLibrary::open((home / "nowhere").string(), EntryLibrary::Access::readWrite));
}

TEST(EntryLibrary, RefusesNamesThatLeadOutOfTheFolder) {
  const std::filesystem::path home = getenv("HOME");
  std::filesystem::create_directories(home / "reports");
  auto library = *EntryLibrary::open((home / "reports").string());
  for (const char* name : {"../x", "..\\x", "..", ".hidden", "c:..", "a/b", ""}) {
    EXPECT_FALSE(library.write(name, "x")) << name;
    EXPECT_FALSE(library.contains(name)) << name;
  }
}
