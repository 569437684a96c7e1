// What an application calls
#include "vantile/host/methods.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace vm;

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

std::string fourRows() {
  std::string definition = people;
  definition += " data(\"a\",1,null,null,\"b\",2,null,null,\"c\",3,null,null,\"d\",2,null,null)";
  return definition;
}

std::string textOf(VnWindow window, int row, int column, int size = 100) {
  std::string text(std::size_t(size), '#');
  const int answer = vnGetItemString(window, row, column, text.data(), size, 0, 0);
  return std::to_string(answer) + " " + text.c_str();
}

TEST(Host, ItemsAreReadAsTextsAndNumbers) {
  const WindowFixture stage(people);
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
  const WindowFixture stage(people);
  const VnWindow window = stage.window.id();
  const double number = 7;
  EXPECT_EQ(vnSetItemDouble(window, 1, 1, &number), -4);
  EXPECT_EQ(textOf(window, 1, 1), "0 Smith");
  EXPECT_EQ(vnSetItemDouble(window, 2, 2, &number), 1);
  EXPECT_EQ(vnSetItemString(window, 2, 1, "Montgomery-Smythe"), 1);
  EXPECT_EQ(textOf(window, 2, 1), "0 Montgomery");
  EXPECT_EQ(vnSetItemString(window, 1, 1, nullptr), 1);
  EXPECT_EQ(textOf(window, 1, 1), "-6 ");
  EXPECT_EQ(vnSetItemText(window, 1, 2, "12.50"), 1);
  EXPECT_EQ(textOf(window, 1, 2), "0 12.5");
  EXPECT_EQ(vnSetItemText(window, 1, 3, "no day"), -4);
  EXPECT_EQ(textOf(window, 1, 3), "0 1998-03-01");
  EXPECT_EQ(vnGetItemStatus(window, 1, 0, 0), 1);
  EXPECT_EQ(vnGetItemStatus(window, 1, 4, 0), 0);
  EXPECT_EQ(vnSendMessage(window, 1323, 0, 0), 2);
}

TEST(Host, RowsAreFoundAndMadeCurrent) {
  const WindowFixture stage(fourRows());
  const VnWindow window = stage.window.id();
  EXPECT_EQ(vnFind(window, "sal = 2", 0, INT_MAX), 2);
  EXPECT_EQ(vnFind(window, "sal = 2", 9, 1), 4);
  EXPECT_EQ(vnFind(window, "sal = 2", 3, 3), 0);
  EXPECT_EQ(vnFind(window, "sal +", 1, 4), -5);
  int row = 0, column = 0;
  EXPECT_EQ(vnSetCurrentRowCol(window, 3, 2), 0);
  EXPECT_EQ(vnSetCurrentRowCol(window, 3, 4), -1);
  EXPECT_EQ(vnGetCurrentRowCol(window, &row, &column), 0);
  EXPECT_EQ(std::pair(row, column), std::pair(3, 2));
  EXPECT_EQ(vnGetRowColUnderPoint(window, 60, 50, &row, &column), 0);
  EXPECT_EQ(std::pair(row, column), std::pair(2, 2));
  EXPECT_EQ(vnClientToObject(window, "name_t", 10, 5), 0);
  EXPECT_EQ(vnClientToObject(window, "name_t", 60, 50), -1);
}

std::string namesIn(const WindowFixture& stage) {
  std::string names;
  for (long row = 0; row < viewOf(stage.vantile()).rowCount(); row++) names += viewOf(stage.vantile()).cells(row)[1].text();
  return names;
}

TEST(Host, RowsMoveInsideAndBetweenVantiles) {
  const WindowFixture stage(fourRows()), other(people);
  const VnWindow window = stage.window.id(), second = other.window.id();
  EXPECT_EQ(vnRowsMove(window, 1, 1, 0, window, 4, 0, 1), 1);
  EXPECT_EQ(namesIn(stage), "bcad");
  EXPECT_EQ(vnSendMessage(window, VNM_GETROW, 0, 0), 3);
  EXPECT_EQ(vnRowsMove(window, 2, 3, 0, second, 1, 0, 2), 1);
  EXPECT_EQ(namesIn(other), "caSmithJones");
  EXPECT_EQ(vnGetItemStatus(second, 1, 0, 0), 3);
  EXPECT_EQ(vnRowsMove(window, 1, 99, 0, second, 0, 0, 1), 1);
  EXPECT_EQ(namesIn(other), "caSmithJonesbcad");
  EXPECT_EQ(vnSendMessage(window, VNM_ROWCOUNT, 0, 0), 0);
  EXPECT_EQ(vnSendMessage(window, VNM_DELETEDCOUNT, 0, 0), 0);
  EXPECT_EQ(vnRowsMove(window, 1, 1, 0, second, 0, 0, 1), -1);
}

std::string call(const WindowFixture& stage, std::string_view name, std::vector<HostValue> arguments = {}, bool restricted = false) {
  HostContext host;
  host.restricted = restricted;
  const MethodResult called = callMethod(host, stage.window.id(), name, arguments);
  if (called.error) return "error " + std::to_string(called.error) + " " + called.errorDetail;
  if (called.status == MethodResult::failed) return "unknown";
  if (const auto* text = std::get_if<std::string>(&called.result.value)) return *text;
  const auto* number = std::get_if<std::int64_t>(&called.result.value);
  return number ? std::to_string(*number) : "null";
}

TEST(Host, MethodsReadTheirArguments) {
  const WindowFixture stage(people);
  const HostValue null, one{HostType::int32, std::int64_t(1)}, two{HostType::number, 2.0}, yes{HostType::boolean, std::int64_t(1)};
  const auto text = [](const char* value) { return HostValue{HostType::text, std::string(value)}; };
  EXPECT_EQ(call(stage, "VN_RowCount"), "2");
  EXPECT_EQ(call(stage, "VN_SelectRow", {two, yes}), "1");
  EXPECT_EQ(call(stage, "VN_GetSelectedRow", {one}), "2");
  EXPECT_EQ(call(stage, "VN_SelectRow", {null, yes}), "null");
  EXPECT_EQ(call(stage, "VN_SelectRow", {one}), "null");
  EXPECT_EQ(call(stage, "VN_Modify", {text("sal.x=")}), "Line 1  Column 7: incorrect syntax.");
  EXPECT_EQ(call(stage, "VN_Modify", {text("sal.x=5")}), "");
  EXPECT_EQ(call(stage, "VN_Describe", {text("sal.x")}), "5");
  EXPECT_EQ(call(stage, "VN_GetItemStatus", {one, one}), "0");
  EXPECT_EQ(call(stage, "VN_GetUpdateStatus", {null, null}), "-1");
  EXPECT_EQ(call(stage, "VN_GetColumnName"), "name");
  EXPECT_EQ(call(stage, "VN_Fly"), "unknown");
  EXPECT_EQ(call(stage, "VN_RowCount", {}, true), "2");
  EXPECT_EQ(call(stage, "VN_Update", {}, true), "error 20569 Update");
}

TEST(Host, AColumnFitsItsHeadingAndItsLongestValue) {
  const WindowFixture stage(people);
  const VnWindow window = stage.window.id();
  const int names = vnFitColumn(window, 1);
  EXPECT_EQ(vnSetItemString(window, 1, 1, "Montgomery"), 1);
  const int longer = vnFitColumn(window, 1);
  EXPECT_GT(longer, names);
  EXPECT_EQ(call(stage, "VN_Describe", {{HostType::text, std::string("name.width")}}), std::to_string(longer));
  EXPECT_EQ(vnModify(window, "name_t.text='The name of the person, in full'"), 0);
  EXPECT_GT(vnFitColumn(window, 1), longer);
  EXPECT_EQ(vnFitColumn(window, 3), -2);  // nothing shows it
}

TEST(Host, WhatLiesAtAPointIsNamed) {
  const WindowFixture stage(people);
  const VnWindow window = stage.window.id();
  VnObjectRef* const found = vnDragObjectCreate(window, 60, 50);
  ASSERT_TRUE(found);
  EXPECT_STREQ(found->name, "sal");
  EXPECT_EQ(found->column, 2);
  vnStgFree(window, found);
  EXPECT_FALSE(vnDragObjectCreate(window, 390, 190));
}

TEST(Host, ScrollBarsFollowTheStyle) {
  std::string definition = people;
  definition += " data(";
  for (int i = 0; i < 20; i++) definition += "\"a\",1,null,null ";
  const WindowFixture stage(definition + ")");
  const int width = stage.window.getClientRect().width();
  EXPECT_EQ(vnStyleChange(stage.window.id(), VNS_VSCROLL), 0);
  EXPECT_LT(stage.window.getClientRect().width(), width);
  EXPECT_EQ(vnStyleChange(stage.window.id(), 0), 0);
  EXPECT_EQ(stage.window.getClientRect().width(), width);
}

TEST(Host, PicturesComeFromWhereTheApplicationSays) {
  static std::string asked;
  std::string definition = people;
  definition += " bitmap(band=header filename=\"http://example.org/a.png\" x=\"60\" y=\"0\" height=\"18\" width=\"18\")";
  const WindowFixture stage(definition);
  const VnWebLoad load = [](const char* address, const void**) {
    asked = address;
    return -1;
  };
  EXPECT_EQ(vnSetWebLoadCallback(stage.window.id(), load), 0);
  stage.window.updateWindow();
  EXPECT_EQ(asked, "http://example.org/a.png");
}

TEST(Host, BandsHigherThanThePaperAreTold) {
  const WindowFixture stage(people);
  EXPECT_EQ(vnGetExceedPageMessage(stage.window.id()), nullptr);
  EXPECT_EQ(vnModify(stage.window.id(), "vantile.header.height=9000"), 0);
  char* const text = vnGetExceedPageMessage(stage.window.id());
  EXPECT_STREQ(text, "Height of bands exceeds page, increase paper size");
  vnStgFree(stage.window.id(), text);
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
