#include "richtext/model/document.h"

#include <gtest/gtest.h>

#include <ctime>
#include <regex>
#include <string>
#include <utility>

namespace richtext {
namespace {

TEST(NewDocument, HasThePrintableAreaAsItsPage) {
  const Tables tables = newTables();
  EXPECT_EQ(tables.page.printer.scaleX, 6250);
  EXPECT_EQ(tables.page.left, (Length{423, 99}));
  EXPECT_EQ(tables.page.width, (Length{20743, 4899}));
  EXPECT_EQ(tables.page.height, (Length{27093, 6399}));
  EXPECT_EQ(tables.page.defaultTab, (Length{1500, 354}));
  EXPECT_TRUE(std::regex_match(*tables.info.items[DocumentInfo::created], std::regex(R"(\d{4}(-\d\d){3}\.\d\d\.\d\d)")));

  const PageSetup inInches = newPageSetup(tables.page.printer, 1000);
  EXPECT_EQ(inInches.width, (Length{8165, 4899}));
  EXPECT_EQ(inInches.defaultTab, (Length{590, 354}));
}

TEST(NewDocument, UsesTheScreenWithoutAPrinter) {
  const Tables tables = newTables(printerPageOf(std::nullopt));
  EXPECT_EQ(tables.page.printer.scaleY, 1000);
  EXPECT_EQ(tables.fonts[0].printer.logFont().height, -13);
}

TEST(TimeStamp, TellsTheAfternoonFromTheMorning) {
  for (const std::string stamp : {"1998-03-07-15.05.09", "1998-03-07-03.05.09", "1998-03-07-00.05.09"}) {
    std::tm local{};
    ASSERT_TRUE(strptime(stamp.c_str(), "%Y-%m-%d-%H.%M.%S", &local));
    local.tm_isdst = -1;
    EXPECT_EQ(timeStamp(std::mktime(&local)), stamp);
  }
}

TEST(FontTable, ConvertsSizes) {
  EXPECT_EQ(quarterPointsToPixels(40, 96), 13);
  EXPECT_EQ(quarterPointsToPixels(41, 96), 13);
  EXPECT_EQ(quarterPointsToPixels(-40, 600), 83);
  EXPECT_EQ(pixelsToQuarterPoints(13, 96), 40);
  EXPECT_EQ(pixelsToQuarterPoints(-14, 96), 44);
}

TEST(FontTable, FindsEntriesByFaceSizeAndStyle) {
  Tables tables = newTables();
  const auto add = [&](const char* face, int height, int unit, std::uint8_t style = 0) {
    return findOrAddFont(tables.fonts, makeFontEntry({.font = {.height = height, .faceName = face}}, style, unit, tables.page.printer));
  };
  EXPECT_EQ(add("TMS RMN", 40, quarterPoints), 0);
  EXPECT_EQ(add("Arial", -16, screenPixels), 1);
  EXPECT_EQ(add("Arial", 100, printerPixels), 1);
  EXPECT_EQ(add("Arial", 48, quarterPoints, bold), 2);
  EXPECT_EQ(findOrAddFont(tables.fonts, restyled(tables.fonts[1], bold)), 2);
  EXPECT_EQ(findOrAddFont(tables.fonts, restyled(tables.fonts[2], superscript)), 3);
  EXPECT_EQ(styleOf(tables.fonts[2].screen.logFont()), bold);
  EXPECT_EQ(tables.fonts[3].printer, tables.fonts[1].printer);
}

TEST(FontTable, OnlyAFontAsDescribedKeepsItsScreenHeight) {
  const FontDescription description{.font = {.height = -17, .faceName = "Arial"}};
  const PrinterPage page = defaultPrinterPage();
  const bool asDescribed = true;
  FontTable fonts{makeFontEntry(description, 0, screenPixels, page), makeFontEntry(description, 0, screenPixels, page, asDescribed)};
  fonts[0].size = fonts[1].size = 80;

  remakeFonts(fonts, page);
  EXPECT_EQ(fonts[0].screen.logFont().height, -26);
  EXPECT_EQ(fonts[1].screen.logFont().height, -17);
  EXPECT_EQ(fonts[1].printer.logFont().height, -166);
}

TEST(ColorTable, FindsExactAndNearestColors) {
  ColorTable colors = defaultColors();
  colors.back() = 0x123456;
  colors.push_back(0x654321);
  EXPECT_EQ(findColor(colors, 0x0000FF), 5);
  EXPECT_EQ(findColor(colors, 0x123456), 15);
  EXPECT_EQ(findColor(colors, 0x654321), 16);
  EXPECT_EQ(findColor(colors, 0xC0C0C0), 0);

  EXPECT_EQ(nearestColor(colors, 0x0000FF), 5);
  EXPECT_EQ(nearestColor(colors, 0x000080), 12);
  colors.insert(colors.begin(), 256, 0xFFFFFF);
  EXPECT_EQ(nearestColor(colors, 0x000080), 0);
}

TEST(PlainText, WritesLineEndsPageBreaksAndFields) {
  Fragment fragment = textFragment("a\tb", {});
  append(fragment, lineBreakFragment({}));
  append(fragment, objectFragment(Field{.flags = showsValue, .text = "name"}, 10, {}));
  append(fragment, objectFragment(Picture{}, pictureRun, {}));
  append(fragment, objectFragment(Field{.text = "own"}, 10, {}));
  append(fragment, paragraphEndFragment({}, {}, {.pageBreak = true}));
  append(fragment, textFragment("end", {}));

  Document document{.tables = newTables()};
  document.fields->push_back({10, "name", "value"});
  document.text.replace({}, std::move(fragment), [](Paragraph&, bool) { return false; });
  EXPECT_EQ(plainText(document), "a\tb\r\nvalueown\r\n\fend");
  EXPECT_EQ(plainText(document, {{0, 5}, {1, 1}}), "own\r\ne");
}

}  // namespace
}  // namespace richtext
