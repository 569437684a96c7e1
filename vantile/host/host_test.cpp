// The exported functions and script methods that need no database.
#include <gtest/gtest.h>

#include <climits>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/files/library.h"
#include "vantile/render/testing/printedwords.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

enum PeopleColumn { wholeRow = 0, nameColumn, salaryColumn, sinceColumn, taxColumn, missingColumn = 9 };

// No object displays the last two columns.
const std::string peopleWithoutRows =
    "release 8; vantile(units=1) header(height=20) detail(height=20) summary(height=20) "
    "table(column=(type=char(10) name=name dbname='emp.name') column=(type=number name=sal dbname='emp.sal') "
    "column=(type=date name=since dbname='emp.since') column=(type=decimal(2) name=tax dbname='emp.tax')) "
    "text(band=header name=name_t text='Name' x='0' y='0' height='18' width='50') "
    "column(id=1 name=name x='0' y='0' height='18' width='50' tabsequence=10) "
    "column(id=2 name=sal x='50' y='0' height='18' width='50' tabsequence=20) "
    "compute(band=detail name=twice expression='sal * 2' x='100' y='0' height='18' width='50') ";
const std::string twoPeople = peopleWithoutRows + "data('Smith',1234.5,1998-03-01,0.50, 'Jones',null,null,null) ";
const std::string fourPeople = peopleWithoutRows + "data('a',1,null,null, 'b',2,null,null, 'c',3,null,null, 'd',2,null,null) ";

// Returns the result of vnGetItemString, a blank, and the text in the buffer.
std::string resultAndText(VnWindow window, int row, int column, int bufferSize = 100) {
  std::string buffer(std::size_t(bufferSize), '#');
  const int result = vnGetItemString(window, row, column, buffer.data(), bufferSize, VNB_PRIMARY, 0);
  return std::to_string(result) + " " + buffer.c_str();
}

std::string outcome(VnResult result, const std::string& text = "") { return std::to_string(int(result)) + " " + text; }

TEST(HostItems, AMomentWithoutADateIsWrittenAsATime) {
  const WindowFixture fixture("release 8; table(column=(type=datetime name=at dbname='at')) data(10:20:30)");
  EXPECT_EQ(resultAndText(fixture.window.id(), 1, 1), outcome(VN_OK, "10:20:30:000000"));
}

TEST(HostItems, AreReadAsTextsAndNumbers) {
  const WindowFixture fixture(twoPeople);
  const VnWindow window = fixture.window.id();
  const int computedField = vnGetColumnNumber(window, "twice");
  EXPECT_GE(computedField, VN_FIRST_COMPUTED_FIELD);

  EXPECT_EQ(resultAndText(window, 1, nameColumn), outcome(VN_OK, "Smith"));
  EXPECT_EQ(resultAndText(window, 1, nameColumn, /*bufferSize=*/5), outcome(VN_OK, "Smit"));
  EXPECT_EQ(resultAndText(window, 1, salaryColumn), outcome(VN_OK, "1234.5"));
  EXPECT_EQ(resultAndText(window, 1, sinceColumn), outcome(VN_OK, "1998-03-01"));
  EXPECT_EQ(resultAndText(window, 1, computedField), outcome(VN_OK, "2469"));
  EXPECT_EQ(resultAndText(window, 2, salaryColumn), outcome(VNE_NULLITEM));
  EXPECT_EQ(resultAndText(window, 2, computedField), outcome(VNE_NULLITEM));
  EXPECT_EQ(resultAndText(window, 3, nameColumn), outcome(VNE_BADROW));
  EXPECT_EQ(resultAndText(window, 1, missingColumn), outcome(VNE_BADCOLUMN));
  EXPECT_EQ(resultAndText(0, 1, nameColumn), outcome(VNE_BADWINDOW));

  double number = 0;
  EXPECT_EQ(vnGetItemDouble(window, 1, taxColumn, &number, VNB_PRIMARY, 0), VN_OK);
  EXPECT_EQ(number, 0.5);
  EXPECT_EQ(vnGetItemDouble(window, 1, nameColumn, &number, VNB_PRIMARY, 0), VNE_BADTYPE);
}

TEST(HostItems, DateWithoutTimeIsReadAsMidnight) {
  const WindowFixture fixture("release 8; table(column=(type=datetime name=day dbname='day')) data(2024-02-28)");
  EXPECT_EQ(resultAndText(fixture.window.id(), 1, 1), outcome(VN_OK, "2024-02-28 00:00:00:000000"));
}

TEST(HostItems, AcceptOnlyValuesOfTheirType) {
  const WindowFixture fixture(twoPeople);
  const VnWindow window = fixture.window.id();
  const double number = 7;
  EXPECT_EQ(vnSetItemDouble(window, 1, nameColumn, &number), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(1, nameColumn), "Smith");
  EXPECT_EQ(vnSetItemDouble(window, 2, salaryColumn, &number), VN_DONE);

  EXPECT_EQ(vnSetItemString(window, 2, nameColumn, "Montgomery-Smythe"), VN_DONE);
  EXPECT_EQ(fixture.item(2, nameColumn), "Montgomery");
  EXPECT_EQ(vnSetItemString(window, 1, nameColumn, nullptr), VN_DONE);
  EXPECT_EQ(fixture.item(1, nameColumn), "null");

  EXPECT_EQ(vnSetItemText(window, 1, salaryColumn, "12.50"), VN_DONE);
  EXPECT_EQ(fixture.item(1, salaryColumn), "12.5");
  EXPECT_EQ(vnSetItemText(window, 1, sinceColumn, "no day"), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(1, sinceColumn), "1998-03-01");
  EXPECT_EQ(vnSetItemText(window, 1, taxColumn, ""), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(1, taxColumn), "0.5");

  EXPECT_EQ(vnGetItemStatus(window, 1, wholeRow, VNB_PRIMARY), VNST_MODIFIED);
  EXPECT_EQ(vnGetItemStatus(window, 1, taxColumn, VNB_PRIMARY), VNST_NOTMODIFIED);
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 2);
}

TEST(HostItems, ProgramsCutTheFractionOfWholeNumbers) {
  const WindowFixture fixture("release 8; table(column=(type=long name=pieces dbname='p')) data(1)");
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "2.9"), VN_DONE);
  EXPECT_EQ(fixture.item(1, 1), "2");
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "3x"), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(1, 1), "2");
}

// A person could not empty this price, and is in a cell whose text the rule forbids.
TEST(HostItems, AProgramSetsANullWhateverTheRuleSays) {
  const WindowFixture fixture(
      "release 8; table(column=(type=number name=price dbname='price' validation='number(gettext()) >= 0')) data(-1, 5) "
      "detail(height=20) column(id=1 x='0' y='0' width='50' height='18' tabsequence=10)");
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 2, 1, nullptr), VN_DONE);
  EXPECT_EQ(fixture.item(2, 1), "null");
}

TEST(HostItems, TheRuleJudgesEveryTextThatTheListDisplays) {
  const WindowFixture fixture(
      "release 8; table(column=(type=number name=size dbname='size' validation='number(gettext()) > 0' "
      "values=\"Small~t1/(none)~tnull!\")) data(2) detail(height=20) column(id=1 x='0' y='0' width='50' height='18' ddlb.limit=0)");
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "Small"), VN_DONE);
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "(none)"), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(1, 1), "1");
}

TEST(HostItems, DatesAreInTheOrderOfTheirColumn) {
  const char* const objects[] = {"format='dd.mm.yyyy'", "editmask.mask='DD.MM.YYYY'", "format='m/d/yy' editmask.mask='dd-mm-yy'"};
  for (const char* const object : objects) {
    const WindowFixture fixture(TestTable{{{"day", "date", object}}, "2024-01-31"}.definition());
    const VnWindow window = fixture.window.id();
    for (const char* const text : {"05.03.2024", "5/3/24", "2024-03-05"}) {
      EXPECT_EQ(vnSetItemText(window, 1, 1, text), VN_DONE) << text;
      EXPECT_EQ(fixture.item(1, 1), "2024-03-05") << object << ": " << text;
    }
    for (const char* const text : {"12.31.2024", ""}) {
      EXPECT_EQ(vnSetItemText(window, 1, 1, text), VNE_BADTYPE) << text;
      EXPECT_EQ(fixture.item(1, 1), "2024-03-05") << object << ": " << text;
    }

    VnImportRequest request{};
    request.source = "05.03.2025\r\n31.12.2025\r\n";
    request.kind = VNIMPORT_STRING;
    EXPECT_EQ(fixture.send(VNM_IMPORT, 0, platform::param(&request)), 2);
    EXPECT_EQ(fixture.item(2, 1) + " " + fixture.item(3, 1), "2025-03-05 2025-12-31") << object;
  }
}

TEST(HostItems, TextOfTheCodeTableStandsForItsValue) {
  const WindowFixture fixture(
      "release 8; table(column=(type=long name=size dbname='size' values='Small~t1/Large~t2/2~t3/None~tnull!')) data(null) "
      "detail(height=20) column(id=1 x='0' y='0' width='50' height='18' ddlb.limit=0) ");
  const struct {
    const char* text;
    const char* item;
  } cases[] = {
      {"Large", "2"},   {"1", "1"}, {"2", "2"},  // a value comes before a displayed text
      {"None", "null"}, {"7", "7"},
  };
  for (const auto& [text, item] : cases) {
    EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, text), VN_DONE) << text;
    EXPECT_EQ(fixture.item(1, 1), item) << text;
  }
  EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "Huge"), VNE_BADTYPE);
}

// A program sets the text, and a file with it is imported.
TEST(HostItems, TextsStayAsTheyAreGiven) {
  const struct {
    const char* type;
    const char* object;
    const char* text;
    const char* item;
  } cases[] = {
      {"char(12)", "format='(@@@@) @@@@@@'", "(0316) 12345", "(0316) 12345"},
      {"char(12)", "editmask.mask='(####) ######'", "(0316) 12345", "(0316) 12345"},
      {"long", "format=\"0 'pieces'\"", "7 pieces", "7"},
      {"number", "format='0%'", "25", "25"},
      {"number", "format='0%'", "25%", "0.25"},
      {"time", "format='h:mm'", "08:15:30", "08:15:30:000000"},
  };
  for (const auto& [type, object, text, item] : cases) {
    const WindowFixture fixture(TestTable{.columns = {{"phone", type, object}}, .data = "null"}.definition());
    EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, text), VN_DONE) << text;
    EXPECT_EQ(fixture.item(1, 1), item) << object;

    VnImportRequest request{};
    request.source = text;
    request.kind = VNIMPORT_STRING;
    EXPECT_EQ(fixture.send(VNM_IMPORT, 0, platform::param(&request)), 1);
    EXPECT_EQ(fixture.item(2, 1), item) << object;
  }
}

TEST(HostItems, DateColumnTakesOnlyTheDateOfAValidValue) {
  const WindowFixture fixture(twoPeople);
  const VnWindow window = fixture.window.id();
  const VnDateTime leapDayMorning{0, 124, 1, 29, 10, 5, 0, 0};
  EXPECT_EQ(vnSetItemDateTime(window, 2, sinceColumn, &leapDayMorning), VN_DONE);
  EXPECT_EQ(vnFind(window, "since = 2024-02-29", 1, 2), 2);

  // Months count from 0, so there is no month 12.
  const VnDateTime invalid{0, 124, 12, 1, 0, 0, 0, 0};
  EXPECT_EQ(vnSetItemDateTime(window, 2, sinceColumn, &invalid), VNE_BADTYPE);
  EXPECT_EQ(fixture.item(2, sinceColumn), "2024-02-29");
}

TEST(HostItems, DecimalIsSetFromItsSixteenBytes) {
  const WindowFixture fixture(twoPeople);
  const unsigned char decimal[16] = {1, 0, 2, 0, 0x39, 0x30};
  EXPECT_EQ(vnSetItemDecimal(fixture.window.id(), 1, taxColumn, decimal), VN_DONE);
  EXPECT_EQ(fixture.item(1, taxColumn), "-123.45");
}

// Otherwise a sum would change when the rows are saved.
TEST(HostItems, DecimalsAreRoundedToThePlacesOfTheirColumn) {
  const struct {
    const char* decimal;
    const char* type;
    const char* item;
  } cases[] = {
      {"12.345", "decimal(2)", "12.35"}, {"-1.005", "decimal(2)", "-1.01"}, {"7.5", "decimal(0)", "8"}, {"1.5", "decimal(3)", "1.5"}};
  for (const auto& [decimal, type, item] : cases) {
    const WindowFixture fixture(TestTable{.columns = {{"x", type}}, .data = "null"}.definition());
    const VnWindow window = fixture.window.id();
    EXPECT_EQ(vnSetItemDecimal(window, 1, 1, Decimal::parse(decimal)->toBytes().data()), VN_DONE);
    EXPECT_EQ(fixture.item(1, 1), item) << decimal;

    const WindowFixture source(TestTable{.columns = {{"x", "decimal(4)"}}, .data = decimal}.definition());
    EXPECT_EQ(vnRowsMove(source.window.id(), 1, 1, VNB_PRIMARY, window, 0, VNB_PRIMARY, VN_ROWS_COPY), VN_DONE);
    EXPECT_EQ(fixture.item(2, 1), item) << "a copy of " << decimal;
  }
}

TEST(HostItems, CharColumnOfLengthZeroHasNoLimit) {
  const WindowFixture fixture(TestTable{.columns = {{.name = "note", .type = "char(0)"}}, .data = "null"}.definition());
  EXPECT_EQ(vnSetItemString(fixture.window.id(), 1, 1, "any length"), VN_DONE);
  EXPECT_EQ(fixture.item(1, 1), "any length");
}

TEST(HostLibraries, ListWithNullNameIsRefused) {
  const WindowFixture fixture(twoPeople);
  const char* const libraries[] = {"pictures", nullptr};
  EXPECT_EQ(vnSetLibrary(reinterpret_cast<VnVantile*>(&fixture.vantile()), libraries, 2), VNE_BADARGUMENT);
  EXPECT_EQ(vnLoadLibrary(libraries, 2, "people", nullptr), nullptr);
}

TEST(HostRowFunctions, FindRowsAndCells) {
  const WindowFixture fixture(fourPeople);
  const VnWindow window = fixture.window.id();
  EXPECT_EQ(vnFind(window, "sal = 2", 0, INT_MAX), 2);
  EXPECT_EQ(vnFind(window, "sal = 2", 9, 1), 4);
  EXPECT_EQ(vnFind(window, "sal = 2", 3, 3), 0);
  EXPECT_EQ(vnFind(window, "sal +", 1, 4), VNE_BADARGUMENT);

  int row = 0;
  int column = 0;
  EXPECT_EQ(vnSetCurrentRowCol(window, 3, salaryColumn), VN_OK);
  EXPECT_EQ(vnSetCurrentRowCol(window, 3, taxColumn), VNE_FAILED);
  EXPECT_EQ(vnGetCurrentRowCol(window, &row, &column), VN_OK);
  EXPECT_EQ(row, 3);
  EXPECT_EQ(column, salaryColumn);

  EXPECT_EQ(vnGetRowColUnderPoint(window, 60, 50, &row, &column), VN_OK);
  EXPECT_EQ(row, 2);
  EXPECT_EQ(column, salaryColumn);
  EXPECT_EQ(vnClientToObject(window, "name_t", 10, 5), VN_OK);
  EXPECT_EQ(vnClientToObject(window, "name_t", 60, 50), VNE_FAILED);
}

TEST(HostRowFunctions, MoveRowsWithinAndBetweenVantiles) {
  const WindowFixture source(fourPeople);
  const WindowFixture target(twoPeople);
  const auto moveRows = [&](int first, int last, const WindowFixture& to, int before, VnRowsMoveMode mode) {
    return vnRowsMove(source.window.id(), first, last, VNB_PRIMARY, to.window.id(), before, VNB_PRIMARY, mode);
  };

  EXPECT_EQ(moveRows(1, 1, source, 4, VN_ROWS_MOVE), VN_DONE);
  EXPECT_EQ(joinFirstColumn(source.vantile()), "bcad");
  EXPECT_EQ(source.send(VNM_GETROW), 3);

  EXPECT_EQ(moveRows(2, 3, target, 1, VN_ROWS_COPY), VN_DONE);
  EXPECT_EQ(joinFirstColumn(target.vantile()), "caSmithJones");
  EXPECT_EQ(vnGetItemStatus(target.window.id(), 1, wholeRow, VNB_PRIMARY), VNST_NEWMODIFIED);

  const WindowFixture crosstab("release 8; vantile(processing=4) detail(height=9) table(column=(type=char(9) name=a dbname=\"a\"))");
  EXPECT_EQ(moveRows(1, 1, crosstab, 0, VN_ROWS_COPY), VNE_BADARGUMENT);
  EXPECT_EQ(crosstab.send(VNM_ROWCOUNT), 0);

  EXPECT_EQ(moveRows(1, 99, target, 0, VN_ROWS_MOVE), VN_DONE);
  EXPECT_EQ(joinFirstColumn(target.vantile()), "caSmithJonesbcad");
  EXPECT_EQ(source.send(VNM_ROWCOUNT), 0);
  EXPECT_EQ(source.send(VNM_DELETEDCOUNT), 0);
  EXPECT_EQ(moveRows(1, 1, target, 0, VN_ROWS_MOVE), VNE_BADROW);
}

TEST(HostRowFunctions, GroupCalcSortsGroupsAndKeepsCurrentRow) {
  const TestTable table{.columns = {{.name = "team", .type = "char(1)"}, {"x"}},
                        .data = "'a', 5, 'a', 5, 'b', 1",
                        .statements = "group(level=1 by=('team') sort='sum(x for group 1) D')"};
  WindowFixture fixture(table.definition());
  const std::int32_t largest = 99;
  vnSetItemLong(fixture.window.id(), 3, 2, &largest);
  EXPECT_EQ(joinFirstColumn(fixture.vantile()), "aab");

  EXPECT_EQ(vnGroupCalc(fixture.window.id()), VN_OK);
  EXPECT_EQ(joinFirstColumn(fixture.vantile()), "baa");
  EXPECT_EQ(fixture.currentCellName(), "2 team");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(HostRowFunctions, FilterSortsOnlyWhenRowsComeBack) {
  const WindowFixture fixture(fourPeople);
  const auto applyFilter = [&](const char* condition) {
    fixture.send(VNM_SETFILTER, 0, platform::param(condition));
    fixture.send(VNM_FILTER);
    return joinFirstColumn(fixture.vantile());
  };
  fixture.send(VNM_SETSORT, 0, platform::param("name A"));
  vnSetItemString(fixture.window.id(), 1, nameColumn, "z");

  EXPECT_EQ(applyFilter("sal < 3"), "zbd");
  EXPECT_EQ(applyFilter(""), "bcdz");
}

TEST(Host, FitColumnMeasuresHeadingAndLongestValue) {
  const WindowFixture fixture(twoPeople);
  const VnWindow window = fixture.window.id();
  const int shortWidth = vnFitColumn(window, nameColumn);

  EXPECT_EQ(vnSetItemString(window, 1, nameColumn, "Montgomery"), VN_DONE);
  const int longWidth = vnFitColumn(window, nameColumn);
  EXPECT_GT(longWidth, shortWidth);
  EXPECT_EQ(fixture.describe("name.width"), std::to_string(longWidth));

  EXPECT_TRUE(fixture.modify("name_t.text='The name of the person, in full'"));
  EXPECT_GT(vnFitColumn(window, nameColumn), longWidth);
  EXPECT_EQ(vnFitColumn(window, sinceColumn), VNE_BADCOLUMN);
}

// In this font, the characters on the screen are narrower than those on paper.
TEST(Host, WhatFitColumnHasMadeWideEnoughIsPrintedWhole) {
  const std::string pdfPath = std::string(std::getenv("VANTILE_DATA")) + "/fitted.pdf";
  const WindowFixture fixture(
      "release 8; vantile(print.filename='" + pdfPath +
      "') detail(height=20) table(column=(type=decimal(2) name=amount dbname='amount')) column(id=1 x='0' y='0' width='9' "
      "height='18' format='#,##0.00' font.face='Arial' font.height='-10') data(1234567.89)");
  vnFitColumn(fixture.window.id(), 1);
  constexpr int withoutDialogs = 1;
  fixture.send(VNM_PRINT, withoutDialogs);
  const std::vector<PrintedWord> words = wordsOfDocument(pdfPath);
  ASSERT_EQ(words.size(), 1);
  EXPECT_EQ(words[0].text, "1,234,567.89");
}

// On paper, this text would be wider than any object can be.
TEST(Host, FitColumnShowsAVeryLongTextOnTheScreen) {
  constexpr int length = 30000;
  const WindowFixture fixture(
      "release 8; vantile(units=1) detail(height=20) table(column=(type=char(0) name=notes dbname='notes')) data('" +
      std::string(length, 'x') + "') column(id=1 x='0' y='0' width='9' height='18' font.face='Courier New' font.height='-10')");
  constexpr int characterPixels = 7;
  EXPECT_GE(vnFitColumn(fixture.window.id(), 1), length * characterPixels);
}

TEST(Host, DragObjectNamesWhatLiesAtPoint) {
  const WindowFixture fixture(twoPeople);
  const VnWindow window = fixture.window.id();
  VnObjectRef* const found = vnDragObjectCreate(window, 60, 50);
  ASSERT_TRUE(found);
  EXPECT_STREQ(found->name, "sal");
  EXPECT_EQ(found->column, salaryColumn);
  vnStgFree(window, found);

  EXPECT_FALSE(vnDragObjectCreate(window, 390, 190));
}

TEST(Host, StyleChangeShowsAndHidesScrollBar) {
  const WindowFixture fixture(TestTable{.columns = {{"id"}}, .data = numbersUpTo(20)}.definition());
  const int fullWidth = fixture.window.getClientRect().width();
  EXPECT_EQ(vnStyleChange(fixture.window.id(), VNS_VSCROLL), VN_OK);
  EXPECT_LT(fixture.window.getClientRect().width(), fullWidth);
  EXPECT_EQ(vnStyleChange(fixture.window.id(), 0), VN_OK);
  EXPECT_EQ(fixture.window.getClientRect().width(), fullWidth);
}

TEST(Host, WebPictureIsRequestedFromCallback) {
  static std::string requestedAddress;
  const WindowFixture fixture(twoPeople + "bitmap(band=header filename='http://example.org/a.png' x='60' y='0' height='18' width='18')");
  const VnWebLoad load = [](const char* address, const void**) {
    requestedAddress = address;
    return -1;
  };
  EXPECT_EQ(vnSetWebLoadCallback(fixture.window.id(), load), VN_OK);
  fixture.window.updateWindow();
  EXPECT_EQ(requestedAddress, "http://example.org/a.png");
}

TEST(Host, ReportsUnknownPaperAndBandsTallerThanPage) {
  const WindowFixture fixture(twoPeople);
  EXPECT_EQ(vnGetExceedPageMessage(fixture.window.id()), nullptr);

  EXPECT_TRUE(fixture.modify("vantile.print.paper.size=200"));
  char* const unknownPaper = vnGetExceedPageMessage(fixture.window.id());
  EXPECT_STREQ(unknownPaper, "No printer has the paper size 200. A4 is 9, and Letter is 1.");
  vnStgFree(fixture.window.id(), unknownPaper);
  constexpr VnParam withoutDialogs = 1;
  EXPECT_EQ(fixture.window.sendMessage(VNM_PRINT, withoutDialogs, 0), VNE_FAILED);

  // A number of a printer's own gives the usual paper.
  EXPECT_TRUE(fixture.modify("vantile.print.paper.size=300"));
  EXPECT_EQ(vnGetExceedPageMessage(fixture.window.id()), nullptr);

  EXPECT_TRUE(fixture.modify("vantile.print.paper.size=9"));
  EXPECT_TRUE(fixture.modify("vantile.header.height=9000"));
  char* const text = vnGetExceedPageMessage(fixture.window.id());
  EXPECT_STREQ(text, "Height of bands exceeds page, increase paper size");
  vnStgFree(fixture.window.id(), text);
}

TEST(Host, ExportsTheExitProcedureUnderItsPlainName) {
  // The SQL Server driver exports the same name, so the search is limited to the engine.
  const platform::Library* const engine = platform::Library::loadLibrary("kqvne80");
  ASSERT_NE(engine, nullptr);
  EXPECT_NE(engine->getProcAddress("WEP"), nullptr);
}

TEST(Host, CompileWritesErrorToBuffer) {
  char error[VN_ERROR_SIZE];
  EXPECT_EQ(vnCompile("release 8; vantile(units=9)", error, nullptr, 0), nullptr);
  EXPECT_STREQ(error, "Line 1  Column 27: incorrect syntax.");

  VnVantile* const vantile = vnCompile(twoPeople.c_str(), error, nullptr, 0);
  EXPECT_EQ(vnFree(vantile), 1);
  EXPECT_EQ(vnFree(nullptr), 0);
}

}  // namespace
}  // namespace vn
