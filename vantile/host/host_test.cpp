// What an application calls
#include "vantile/window/stage.h"

namespace vn {
namespace {

constexpr const char* people =
    "release 8; vantile(units=1) header(height=20) detail(height=20) summary(height=20) "
    "table(column=(type=char(10) name=name dbname=\"emp.name\") column=(type=number name=sal dbname=\"emp.sal\") "
    "column=(type=date name=since dbname=\"emp.since\") column=(type=decimal(2) name=tax dbname=\"emp.tax\")) "
    "text(band=header name=name_t text=\"Name\" x=\"0\" y=\"0\" height=\"18\" width=\"50\") "
    "column(id=1 name=name x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
    "column(id=2 name=sal x=\"50\" y=\"0\" height=\"18\" width=\"50\" tabsequence=20) "
    "compute(band=detail name=twice expression=\"sal * 2\" x=\"100\" y=\"0\" height=\"18\" width=\"50\") "
    "data(\"Smith\",1234.5,1998-03-01,0.50,\"Jones\",null,null,null)";

std::string textOf(VnWindow window, int row, int column, int size = 100) {
  std::string text(std::size_t(size), '#');
  const int answer = vnGetItemString(window, row, column, text.data(), size, 0, 0);
  return std::to_string(answer) + " " + text.c_str();
}

TEST(Host, ItemsAreReadAsTextsAndNumbers) {
  const Stage stage(people);
  const VnWindow window = stage.window.id();
  const int twice = vnGetColumnNumber(window, "twice");
  EXPECT_GT(twice, 1000);
  EXPECT_EQ(textOf(window, 1, 1), "0 Smith");
  EXPECT_EQ(textOf(window, 1, 1, 5), "0 Smit");
  EXPECT_EQ(textOf(window, 1, 2), "0 1234.5");
  EXPECT_EQ(textOf(window, 1, 3), "0 1998-03-01");
  EXPECT_EQ(textOf(window, 1, twice), "0 2469");
  EXPECT_EQ(textOf(window, 2, 2), "-6 ");
  EXPECT_EQ(textOf(window, 2, twice), "-6 ");
  EXPECT_EQ(textOf(window, 3, 1), "-1 ");
  EXPECT_EQ(textOf(window, 1, 9), "-2 ");
  EXPECT_EQ(textOf(0, 1, 1), "-5 ");
  double number = 0;
  EXPECT_EQ(vnGetItemDouble(window, 1, 4, &number, 0, 0), 0);
  EXPECT_EQ(number, 0.5);
  EXPECT_EQ(vnGetItemDouble(window, 1, 1, &number, 0, 0), -4);
}

TEST(Host, ItemsTakeOnlyValuesOfTheirOwnType) {
  const Stage stage(people);
  const VnWindow window = stage.window.id();
  const double number = 7;
  EXPECT_EQ(vnSetItemDouble(window, 1, 1, &number), -4);
  EXPECT_EQ(textOf(window, 1, 1), "0 Smith");
  EXPECT_EQ(vnSetItemDouble(window, 2, 2, &number), 1);
  EXPECT_EQ(vnSetItemString(window, 2, 1, "Montgomery-Smythe"), 1);
  EXPECT_EQ(textOf(window, 2, 1), "0 Montgomery");
  EXPECT_EQ(vnSetItemString(window, 1, 1, nullptr), 1);
  EXPECT_EQ(textOf(window, 1, 1), "-6 ");
  EXPECT_EQ(vnGetItemStatus(window, 1, 0, 0), 1);
  EXPECT_EQ(vnGetItemStatus(window, 1, 2, 0), 0);
  EXPECT_EQ(vnSendMessage(window, 1323, 0, 0), 2);
}

TEST(Host, WrongDefinitionsAreToldInTheBuffer) {
  char error[256];
  EXPECT_EQ(vnCompile("release 8; vantile(units=9)", error, nullptr, 0), nullptr);
  EXPECT_STREQ(error, "Line 1  Column 27: incorrect syntax.");
  VnVantile* const vantile = vnCompile(people, error, nullptr, 0);
  EXPECT_EQ(vnFree(vantile), 1);
  EXPECT_EQ(vnFree(nullptr), 0);
}

}  // namespace
}  // namespace vn
