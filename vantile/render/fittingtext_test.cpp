#include "vantile/render/fittingtext.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/render/paintbands.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/render/testing/visibletexts.h"

namespace vn {

using namespace platform;

namespace {

constexpr Size size{3000, 2000};

// What a person reads in the first row of a Vantile with a single object, in a window or on paper, if only a part of it is painted again.
std::string readText(VnInstance& vantile, Target::Mode mode, const Rect& painted = {0, 0, size.cx, size.cy}) {
  constexpr int paperResolution = 300;
  Target target = windowlessScreenTarget(vantile, size);
  if (mode == Target::paper) {
    target = paperTarget(vantile, {.logPixelsX = paperResolution, .logPixelsY = paperResolution, .horzRes = size.cx, .vertRes = size.cy});
  }

  MetafileDc dc(size);
  View& view = viewOf(vantile);
  Evaluation evaluation(vantile, view);
  PaintContext context{.dc = dc, .vantile = vantile, .view = view, .target = target, .evaluation = evaluation, .dirtyRegion = painted};
  paintBands(context, *layoutOf(vantile, target), {.deviceRect = {0, 0, size.cx, size.cy}});

  std::string lines;
  for (const VisibleText& text : visibleTextsOf(dc.closeMetaFile())) lines += (lines.empty() ? "" : "\n") + text.text;
  return lines;
}

std::unique_ptr<VnInstance> makeCell(const std::string& type, const std::string& value, int width, const std::string& keywords) {
  return makeVantile("release 8; vantile(units=1) detail(height=60) table(column=(type=" + type + " name=a dbname='a' " +
                     "values='four thousand~t4000/2500~t25')) data(" + value + ") column(id=1 name=a x='20' y='0' width='" +
                     std::to_string(width) + "' font.face='Arial' font.height='-10' " + keywords + ")");
}

std::string readCell(const std::string& type, const std::string& value, int width, const std::string& keywords,
                     Target::Mode mode = Target::screen) {
  return readText(*makeCell(type, value, width, keywords), mode);
}

long countInkedPixels(VnInstance& vantile) {
  constexpr Color white = 0xFFFFFF;
  constexpr Size size{300, 40};
  const PaintedVantile painted(vantile, size);
  long count = 0;
  for (int y = 0; y < size.cy; y++)
    for (int x = 0; x < size.cx; x++) count += painted.picture.getPixel({x, y}) != white;
  return count;
}

bool isPlaceholder(const std::string& text) { return !text.empty() && text.find_first_not_of('#') == text.npos; }

// Writes a number of cents as 1,234.50 without the engine's formats.
std::string amountText(long cents) {
  std::string text = std::to_string(std::labs(cents) / 100);
  for (int position = int(text.size()) - 3; position > 0; position -= 3) text.insert(std::size_t(position), ",");
  char fraction[8];
  std::snprintf(fraction, sizeof fraction, ".%02ld", std::labs(cents) % 100);
  return (cents < 0 ? "-" : "") + text + fraction;
}

// Whether `shown` is the number, rounded to the decimals that it has.
bool isRounded(const std::string& shown, double value) {
  const std::size_t point = shown.find('.');
  const int decimals = point == shown.npos ? 0 : int(shown.size() - point) - 1;
  char* end = nullptr;
  const double number = std::strtod(shown.c_str(), &end);
  return *end == 0 && number != 0 && std::fabs(number - value) <= 0.5 * std::pow(10, -decimals) * (1 + 1e-9);
}

// Elsewhere such a number may fill its field.
TEST(FittingText, ANumberInACrosstabGivesUpDecimalsBeforeItTouchesTheLines) {
  int shorterCount = 0;
  for (int width = 30; width <= 80; width++) {
    std::string shown[2];
    for (const bool isInCrosstab : {false, true}) {
      const auto cell = makeCell("number", "13758.953", width, "height='16' alignment='1'");
      cell->processing = isInCrosstab ? crosstabStyle : gridStyle;
      shown[isInCrosstab] = readText(*cell, Target::paper);
    }
    EXPECT_EQ(isPlaceholder(shown[0]), isPlaceholder(shown[1])) << width;
    EXPECT_LE(shown[1].size(), shown[0].size()) << width;
    shorterCount += shown[1].size() < shown[0].size();
  }
  EXPECT_GT(shorterCount, 0);
}

TEST(FittingText, ShowsTheSameNumberOrThatItDoesNotFit) {
  long wholeTexts = 0;
  long placeholders = 0;
  forEachSeed(150, [&](RandomSource& random) {
    const auto mode = random.oneIn(2) ? Target::screen : Target::paper;
    const int width = random.between(8, 110);
    const std::string look = "height='" + std::to_string(random.between(14, 40)) + "' alignment='" + std::to_string(random.between(0, 2)) +
                             "' border='" + std::to_string(random.between(0, 6)) + "' " + (random.oneIn(2) ? "edit.autohscroll=yes " : "");
    const auto check = [&](const std::string& shown, bool isWhole, const std::string& expected) {
      EXPECT_TRUE(isWhole || isPlaceholder(shown)) << shown << " stands for " << expected << ", width " << width << ", " << look;
      (isWhole ? wholeTexts : placeholders)++;
    };

    const long cents = random.between(-200'000'000, 200'000'000) / long(std::pow(10, random.between(0, 7)));
    const std::string literal = std::to_string(cents / 100) + "." + std::to_string(100 + std::labs(cents) % 100).substr(1);
    const std::string number = (cents < 0 && cents > -100 ? "-" : "") + literal;
    const std::string amount = readCell(random.oneIn(2) ? "decimal(2)" : "number", number, width, look + "format='#,##0.00'", mode);
    check(amount, amount == amountText(cents), amountText(cents));

    if (cents != 0) {
      const std::string plain = readCell(random.oneIn(2) ? "decimal(2)" : "number", number, width, look, mode);
      check(plain, isRounded(plain, double(cents) / 100), number);
    }

    char date[16];
    std::snprintf(date, sizeof date, "%d-%02d-%02d", random.between(1900, 2099), random.between(1, 12), random.between(1, 28));
    const std::string day = readCell("date", date, width, look + "format='yyyy-mm-dd'", mode);
    check(day, day == date, date);
    const std::string code = readCell("char(20)", std::string("'") + date + "'", width, look, mode);
    check(code, code == date, date);
  });
  EXPECT_GT(wholeTexts, 100);
  EXPECT_GT(placeholders, 50);
}

TEST(FittingText, DependsOnWhatTheFieldShows) {
  const struct {
    const char* type;
    const char* value;
    int width;
    const char* keywords;
    const char* shown;
  } cases[] = {
      // A digit is 7 pixels wide.
      {"long", "146491", 30, "height='16'", "####"},
      {"long", "-1005", 30, "height='16'", "####"},
      {"long", "146491", 41, "height='16'", "#####"},
      {"long", "146491", 42, "height='16'", "146491"},

      // Only numbers without a format lose decimals, but never their first digit.
      {"number", "1.386", 26, "height='16'", "1.39"},
      {"number", "19.96", 19, "height='16'", "20"},
      {"number", "0.0038", 26, "height='16'", "###"},
      {"number", "1.386", 26, "height='16' format='0.000'", "###"},
      {"number", "1.3860000000000001", 200, "height='16'", "1.386"},
      {"number", "-1.23456789e17", 75, "height='16'", "-1.2346E+17"},
      {"number", "1.96e-200", 50, "height='16'", "2E-200"},
      {"number", "1.96e200", 30, "height='16'", "####"},

      // A wrapped date still reads as one, but a wrapped number as two.
      {"datetime", "2025-12-27 10:30:00", 70, "height='40' format='yyyy-mm-dd hh:mm'", "2025-12-27\n10:30"},
      {"datetime", "2025-12-27 10:30:00", 70, "height='16' format='yyyy-mm-dd hh:mm'", "##########"},
      {"number", "1234567", 45, "height='40' format=\"#' '###' '###\"", "######"},
      {"date", "2025-12-27", 40, "height='16' format='mmmm'", "Decem"},

      // The texts of a code table are cut off like others, unless they are numbers themselves.
      {"long", "4000", 50, "height='16' edit.codetable=yes", "four thou"},
      {"long", "25", 20, "height='16' edit.codetable=yes", "##"},
      {"long", "25", 45, "height='16' ddlb.limit=0 ddlb.useasborder=yes", "###"},
      {"long", "25", 45, "height='40' radiobuttons.columns=1", "four\n###"},

      // In a text only the word is replaced that the edge would cut.
      {"char(30)", "'Room 112'", 50, "height='16'", "Room #"},
      {"char(30)", "'Room 112'", 50, "height='40'", "Room\n112"},
      {"char(30)", "'12 rooms'", 48, "height='16' alignment='1'", "12 room"},
      {"char(30)", "'AB-1234'", 40, "height='16'", "#####"},
      {"char(30)", "'anna1@example.com'", 40, "height='16'", "anna1"},
      {"char(30)", "'Road 12a'", 42, "height='16'", "Road #"},
      {"char(30)", "'1500kg'", 35, "height='16' alignment='1'", "1500k"},
      {"char(30)", "'MP3-Player'", 40, "height='16'", "MP3-P"},
      {"char(30)", "'see Nr.4711'", 30, "height='40'", "see\nNr.#"},

      // A single line shows its beginning, wherever it is aligned.
      {"char(30)", "'Hammond, Anna 1008'", 62, "height='16' alignment='1'", "Hammond,"},
      {"char(30)", "'Hammond, Anna 1008'", 62, "height='16' alignment='2'", "Hammond,"},
      {"char(30)", "'Hammond, Anna 1008'", 62, "height='40' alignment='2' edit.autohscroll=yes", "Hammond,"},
      {"char(30)", "'Anna'", 62, "height='16' alignment='2'", "Anna"},

      // An upright text may leave its field, but not its band, which is 60 pixels high.
      {"char(30)", "'1234'", 10, "height='16' font.escapement='900'", "1234"},
      {"long", "1234567890", 100, "height='16' font.escapement='900'", "########"},
      {"long", "1234567890", 100, "height='60' font.escapement='2700' alignment='1'", "########"},
      {"number", "12345.6789", 10, "height='60' font.escapement='900'", "12345.679"},
      {"char(30)", "'Route 14810'", 10, "height='60' font.escapement='900'", "Route ###"},
      {"char(30)", "'14810 Rural Route'", 10, "height='60' font.escapement='900'", "14810 Rur"},
      {"char(30)", "'1234567890'", 100, "height='60' font.escapement='450'", "1234567890"},
      {"char(30)", "'123456789012'", 100, "height='60' font.escapement='450'", "##########"},
  };
  for (const auto& [type, value, width, keywords, shown] : cases) {
    EXPECT_EQ(readCell(type, value, width, keywords), shown) << value << " " << keywords;
  }

  const vm::ScopedUserLocale blankSeparatesThousands("sDecimal=,\nsThousand=\" \"\n");
  EXPECT_EQ(readCell("char(30)", "'12 345 kr'", 30, "height='16'"), "####");
  for (const char* const keywords : {"height='40'", "height='16' height.autosize=yes"})
    EXPECT_EQ(readCell("char(30)", "'Total 234 567,50'", 75, keywords), std::string("Total\n234") + '\xA0' + "567,50") << keywords;
}

TEST(FittingText, ATitleOfAGroupBoxShowsWhichNumberIsTooLong) {
  const auto readTitle = [](int width, Target::Mode mode) {
    return readText(
        *makeVantile("release 8; vantile(units=1) detail(height=60) table(column=(type=long name=a dbname='a')) data(1) "
                     "groupbox(band=detail text='Room 112' x='0' y='0' height='50' font.face='Arial' font.height='-10' width='" +
                     std::to_string(width) + "')"),
        mode);
  };
  for (const Target::Mode mode : {Target::screen, Target::paper}) {
    EXPECT_EQ(readTitle(80, mode), "Room 112");
    EXPECT_EQ(readTitle(60, mode), "Room #");
  }
}

// 888 without its left edge reads as 388.
TEST(FittingText, NoDigitLosesItsEdge) {
  constexpr int wideField = 200;
  int wholeNumbers = 0;
  for (const std::string number : {"888888.88", "-18888.88"}) {
    for (const std::string look : {"alignment='0'", "alignment='1'", "alignment='2'", "alignment='1' format='0.00'"}) {
      for (int width = 30; width < 60; width++) {
        const std::string keywords = "height='16' " + look;
        const auto cell = makeCell("decimal(2)", number, width, keywords);
        const std::string shown = readText(*cell, Target::screen);
        if (isPlaceholder(shown)) continue;

        EXPECT_EQ(countInkedPixels(*cell), countInkedPixels(*makeCell("char(20)", "'" + shown + "'", wideField, "height='16'")))
            << shown << " for " << number << ", width " << width << ", " << look;
        wholeNumbers++;
      }
    }
  }
  EXPECT_GT(wholeNumbers, 50);

  // Neither do those of a code that is divided.
  const std::string code = "'ABC88888888'";
  const long inkOfCode = countInkedPixels(*makeCell("char(20)", code, wideField, "height='16'"));
  for (int width = 45; width < 80; width++)
    EXPECT_EQ(countInkedPixels(*makeCell("char(20)", code, width, "height='40'")), inkOfCode) << width;
}

// "01603 123" would be another telephone number.
TEST(FittingText, NoGroupOfDigitsDisappearsUnnoticed) {
  for (const std::string text : {"01603 123 456", "012 345 678 9"}) {
    for (const char* const alignment : {"0", "1", "2"}) {
      const int wholeWidth = Font({.height = -10, .faceName = "Arial"}).getTextExtent(text).cx;
      for (int width = 30; width <= wholeWidth; width++) {
        const std::string shown = readCell("char(20)", "'" + text + "'", width, "height='16' alignment='" + std::string(alignment) + "'");
        EXPECT_TRUE(shown == text || shown.find('#') != shown.npos) << shown << " for " << text << ", width " << width << ", " << alignment;
      }
    }
  }
}

// On the screen each text is exactly as wide as its field.
TEST(FittingText, PaperShowsWhatFillsTheFieldOnTheScreen) {
  for (const std::string text : {"Page 1 of 1", "Total 1,234.56", "AB-12/77"}) {
    for (const int weight : {400, 700}) {
      const int width = Font({.height = -13, .weight = weight, .faceName = "Arial"}).getTextExtent(text).cx;
      const std::string keywords = "height='16' font.weight='" + std::to_string(weight) + "'";
      EXPECT_EQ(readCell("char(30)", "'" + text + "'", width, keywords, Target::paper), text) << weight;
    }
  }
}

// On paper a text may leave its field by half a digit, but the edge of the sheet would make 3001 of 8001.
TEST(FittingText, EdgeOfTheSheetCutsNoDigit) {
  const std::string atRight = "height='16' alignment='1' ";
  int width = 10;
  while (width < 100 && readCell("long", "8001", width, atRight, Target::paper) != "8001") width++;
  EXPECT_TRUE(isPlaceholder(readCell("long", "8001", width, atRight + "x='0'", Target::paper))) << width;

  // The edge of what a preview paints again cuts nothing, because the rest is still there.
  const auto cell = makeCell("long", "8001", width, atRight);
  for (int left = 0; left < 300; left += 10) {
    const std::string shown = readText(*cell, Target::paper, {left, 0, left + 100, size.cy});
    EXPECT_FALSE(isPlaceholder(shown)) << left;
  }
}

TEST(FittingText, WordsThatAreTooWideAreBroken) {
  const std::string address = "https://example.org/a/very/long/path/12345678901234567890";
  for (const char* const height : {"height='60'", "height='16' height.autosize=yes"}) {
    for (const Target::Mode mode : {Target::screen, Target::paper}) {
      std::string text = readCell("char(99)", "'See " + address + "'", 150, height, mode);
      EXPECT_EQ(text.substr(0, 4), "See\n") << height;
      std::erase(text, '\n');
      EXPECT_EQ(text, "See" + address) << height;
    }
  }

  // On paper a line may be a hair wider than its field.
  for (int width = 30; width < 60; width++) {
    std::string text =
        readCell("char(99)", "'EUR Bartholomew-Lionel SN-00482391-7734'", width, "height='16' height.autosize=yes", Target::paper);
    std::erase(text, '\n');
    EXPECT_EQ(text, "EURBartholomew-LionelSN-00482391-7734") << width;
  }

  const struct {
    const char* value;
    const char* keywords;
    const char* shown;
  } cases[] = {
      {"'Bartholomew Li'", "height='16' height.autosize=yes", "Bartholom\new Li"},
      {"'ann@example.com'", "height='40'", "ann@exa\nmple.com"},

      // Only the parts of a word that are too wide themselves are broken between their letters.
      {"'Ann Miller-Hartmann'", "height='16' height.autosize=yes", "Ann\nMiller-\nHartmann"},
      {"'Anne-Marie-Luise'", "height='60'", "Anne-\nMarie-\nLuise"},
      {"'Miller\x96Hartmann'", "height='40'", "Miller\x96\nHartmann"},
      {"'Karl-Bartholomeo'", "height='60'", "Karl-\nBartholom\neo"},

      // That can need more lines than the field has.
      {"'Jo-Montgomery-Li'", "height='30'", "Jo-Montg\nomery-Li"},

      // Where no space is left for a further line, the end is cut off.
      {"'Bartholomew Li'", "height='24'", "Bartholom\nLi"},

      // A number stays in one piece.
      {"'Schraube-M8-1440'", "height='50'", "Schraube-\nM8-1440"},
      {"'2025-12-27'", "height='16' height.autosize=yes", "########"},
      {"'978-3-16-148410-0'", "height='16' height.autosize=yes", "978-3-16-\n148410-0"},

      // A number that is too wide for a line does not keep the words beside it from being divided, and is not divided itself.
      {"'Bartholomew 1,234,567.00'", "height='16' height.autosize=yes", "Bartholom\new\n########"},
      {"'Paid 1,234,567.00 Donaudampfschifffahrtsgesellschaft'", "height='16' height.autosize=yes",
       "Paid\n########\nDonauda\nmpfschifff\nahrtsgesel\nlschaft"},
      {"'EUR1,234.50'", "height='16' height.autosize=yes", "EUR\n1,234.50"},
      {"'EUR1,234,567.00'", "height='16' height.autosize=yes", "########"},
      {"'Rest-1,234,567.00'", "height='16' height.autosize=yes", "Rest-\n########"},
      {"'Invoice-2025-12-31'", "height='16' height.autosize=yes", "Invoice-\n########"},
      {"'Remaining:-12.50'", "height='16' height.autosize=yes", "Remainin\ng:\n-12.50"},
  };
  for (const auto& [value, keywords, shown] : cases) EXPECT_EQ(readCell("char(99)", value, 60, keywords), shown) << value << keywords;
}

// Calls `check` with what fields of several lines show of a text.
void forEachDividingField(const std::string& text, const std::function<void(const std::string& shown, const std::string& field)>& check) {
  for (int width = 36; width <= 90; width += 3) {
    for (const Target::Mode mode : {Target::screen, Target::paper}) {
      for (const std::string keywords : {"height='16' height.autosize=yes", "height='120'"}) {
        const std::string field = std::to_string(width) + (mode == Target::paper ? " on paper, " : ", ") + keywords;
        check(readCell("char(99)", "'" + text + "'", width, keywords, mode), field);
      }
    }
  }
}

TEST(FittingText, DividesCodesButNoAmounts) {
  const char* const codes[] = {
      "ATU12345678",       "AB12345678901234",  "0731/9876543-210", "10.0.17763.5329",   "978-3-16-148410-0",  "a1234567890b",
      "2026-000123456",    "04711-0815-0042",   "12345678Z",        "CH-600.3.456.7890", "550e8400-e29b-41d4", "0731-98765432",
      "89370400440532013", "00:11:22:33:44:55", "CHE-123.456.789",  "12.345.678-9",
  };
  for (const std::string code : codes) {
    forEachDividingField(code, [&](std::string shown, const std::string& field) {
      const std::size_t dash = shown.find("\n-");
      const bool hasNegativeNumber = dash != shown.npos && std::isdigit(static_cast<unsigned char>(shown[dash + 2]));
      EXPECT_FALSE(hasNegativeNumber) << shown << ", " << field;
      std::erase(shown, '\n');
      EXPECT_EQ(shown, code) << field;
    });
  }

  const char* const amounts[] = {
      "1.234.567,89", "1,234,567.89", "-1234,50",   "12345.50-",  "(1,234.50)", "EUR1.234,50",
      "1234.5%",      "12/31/2025",   "31.12.2025", "2025-12-31", "13:05:09",   "12345678901",
  };
  for (const std::string amount : amounts) {
    forEachDividingField(amount, [&](std::string shown, const std::string& field) {
      if (shown.starts_with("EUR\n")) shown.erase(shown.find('\n'), 1);
      EXPECT_TRUE(shown == amount || isPlaceholder(shown)) << shown << " for " << amount << ", " << field;
    });
  }

  // A line may end before a unit, but the dates of a period are whole.
  EXPECT_EQ(readCell("char(99)", "'12345678kg'", 60, "height='16' height.autosize=yes"), "12345678\nkg");
  EXPECT_EQ(readCell("char(99)", "'12/31/2025-01/15/2026'", 80, "height='40'"), "12/31/2025-\n01/15/2026");

  EXPECT_EQ(readCell("char(99)", "'due:12/31/2025'", 54, "height='16' height.autosize=yes"), "due:\n#######");

  const vm::ScopedUserLocale blankSeparatesThousands("sDecimal=,\nsThousand=\" \"\n");
  forEachDividingField("Total 1 234 567,50 kr", [](const std::string& shown, const std::string& field) {
    std::string withBlanks = shown;
    std::ranges::replace(withBlanks, '\xA0', ' ');
    const bool isWhole = withBlanks.find("1 234 567,50") != withBlanks.npos;
    EXPECT_TRUE(isWhole || shown.find_first_of("0123456789") == shown.npos) << shown << ", " << field;
  });
  EXPECT_EQ(readCell("char(99)", "'2025-12-31 1 234 567'", 40, "height='16' height.autosize=yes"), "#####\n#####");
  EXPECT_EQ(readCell("char(99)", "'KW42:13 267,50'", 60, "height='16' height.autosize=yes"),
            "KW42:\n13\xA0"
            "267,50");
  EXPECT_EQ(readCell("char(99)", "'08 123 456 78'", 40, "height='16' height.autosize=yes"), "08 123\n456 78");
}

// In Japanese, a line can end beside any character, but not within a number.
TEST(FittingText, ANumberBehindAWordWithoutABlankHasTheNextLine) {
  const platform::ScopedCodePage japanese(932);
  const std::string price = "\x89\xBF\x8A\x69";
  const std::string yen = "\x89\x7E";
  for (const char* const height : {"height='40'", "height='16' height.autosize=yes"}) {
    EXPECT_EQ(readCell("char(99)", "'" + price + "1,234,567" + yen + "'", 76, height), price + "\n1,234,567" + yen) << height;
    EXPECT_EQ(readCell("char(99)", "'" + price + "1,234,567,890'", 60, height), price + "\n########") << height;
  }
}

// The notation of a country for numbers, and its settings.
struct Notation {
  const char* thousands;
  const char* decimal;
  const char* settings;
};

// Large numbers without separators would read as codes.
std::string writeNumber(RandomSource& random, const Notation& notation, int value) {
  constexpr int largestWithoutSeparators = 999'999;
  std::string number = std::to_string(value);
  if (random.oneIn(2) || value > largestWithoutSeparators) {
    for (int position = int(number.size()) - 3; position > 0; position -= 3) number.insert(std::size_t(position), notation.thousands);
  }
  constexpr const char* decimals[] = {"5", "50", "125", "000"};
  if (random.oneIn(2)) number += std::string(notation.decimal) + random.pick(decimals);
  return number;
}

// Replaces an amount that a person can read as a whole with "N".
void markAmount(std::string& shown, const std::string& amount) {
  const auto isDigitAt = [&](std::size_t index) { return index < shown.size() && std::isdigit(static_cast<unsigned char>(shown[index])); };
  for (std::size_t at = shown.find(amount); at != shown.npos; at = shown.find(amount, at + 1)) {
    if ((at == 0 || !isDigitAt(at - 1)) && !isDigitAt(at + amount.size())) return void(shown.replace(at, amount.size(), "N"));
  }
}

TEST(FittingText, NoLineEndsWithinAnAmountOrARange) {
  constexpr Notation notations[] = {
      {",", ".", ""},
      {".", ",", "sDecimal=,\nsThousand=.\n"},
      {"'", ".", "sThousand='\n"},
      {" ", ",", "sDecimal=,\nsThousand=\" \"\n"},
  };
  constexpr const char* timesAndDates[] = {"10:30", "08:15:59", "01.03.2025", "12/31/2025", "2025-12-31", "31.12.25"};
  constexpr const char* signs[] = {"", "", "", "-", "+", "EUR", "$", "("};
  constexpr const char* units[] = {"", "", "", "%", "kg", "g", "EUR", " kg", "h"};
  constexpr const char* marks[] = {"-", "-", "/", "x", "\x96", ".."};
  constexpr const char* words[] = {"from ", "Rest-", "due:", "Q1:", "31.12.2025:", "2025-12-31="};
  const Font font({.height = -13, .faceName = "Arial"});
  long wholeAmounts = 0;
  long placeholders = 0;
  forEachSeed(400, [&](RandomSource& random) {
    const Notation& notation = random.pick(notations);
    const vm::ScopedUserLocale locale(notation.settings);
    const bool hasNumbers = !random.oneIn(4);
    int value = 0;
    const auto randomAmount = [&] {
      value += random.between(0, 20'000'000) / int(std::pow(10, random.between(0, 7)));
      return hasNumbers ? writeNumber(random, notation, value) : random.pick(timesAndDates);
    };
    std::vector<std::string> amounts = {randomAmount()};
    const std::string sign = hasNumbers ? random.pick(signs) : "";
    const std::string unit = hasNumbers && sign != "EUR" ? random.pick(units) : "";
    std::string source = sign + amounts[0];
    if (random.oneIn(2)) {
      amounts.push_back(randomAmount());
      source += random.pick(marks) + amounts[1];
    }
    source += unit;

    // Digits without a separator would be a part of the word in front of them.
    const auto hasSeparator = [](const std::string& amount) { return amount.find_first_not_of("0123456789 ") != amount.npos; };
    const bool isRangeWithBlanks = amounts.size() > 1 && *notation.thousands == ' ';
    const bool mayFollowWord = std::ranges::all_of(amounts, hasSeparator) && !isRangeWithBlanks && (sign.empty() || sign == "EUR");
    if (random.oneIn(3)) {
      std::string word = mayFollowWord ? random.pick(words) : words[0];

      // "1:10:30" is a time, and the blank of "12:45 500" separates no thousands.
      const bool isUnclear = hasNumbers ? *notation.thousands == ' ' : word == "Q1:";
      if (mayFollowWord && isUnclear) word = "due:";
      source = word + source;
      if (const std::size_t digit = word.find_first_of("0123456789"); digit != word.npos)
        amounts.push_back(word.substr(digit, word.size() - digit - 1));
    }

    std::string literal = "'";
    for (const char c : source) literal += c == '\'' ? "~'" : std::string(1, c);
    literal += "'";

    std::ranges::sort(amounts, std::greater(), &std::string::size);

    // On paper, a digit can be half a pixel wider. "1/1484" reads as a date.
    const bool isCurrency = sign == "EUR" || sign == "$";
    const std::string signAndUnit = (isCurrency ? "" : sign) + (unit == "%" ? unit : "");
    int sufficientWidth = source.find('/') == source.npos ? 0 : INT_MAX;
    for (const std::string& amount : amounts)
      sufficientWidth = std::max(sufficientWidth, font.getTextExtent(signAndUnit + amount).cx + int(source.size()) / 2);
    const auto mode = random.oneIn(2) ? Target::screen : Target::paper;
    for (int width = 12; width <= 110; width += random.between(1, 4)) {
      const std::string shown = readCell("char(99)", literal, width, "height='16' height.autosize=yes", mode);
      std::string marked = shown;
      std::ranges::replace(marked, '\xA0', ' ');
      for (const std::string& amount : amounts) markAmount(marked, amount);
      const bool hasWrongSign = marked.find("\n-N") != marked.npos && sign != "-";
      EXPECT_TRUE(marked.find_first_of("0123456789") == marked.npos && !hasWrongSign) << shown << " for " << source << ", width " << width;
      EXPECT_TRUE(width < sufficientWidth || marked.find('#') == marked.npos) << shown << " for " << source << ", width " << width;
      wholeAmounts += std::ranges::count(marked, 'N');
      placeholders += marked.find('#') != marked.npos;
    }
  });
  EXPECT_GT(wholeAmounts, 1000);
  EXPECT_GT(placeholders, 1000);
}

// Every letter is there, and each amount is whole on one line or replaced.
TEST(FittingText, GrowingCellsLoseNoWordAndDivideNoAmount) {
  long wholeAmounts = 0;
  long placeholders = 0;
  forEachSeed(150, [&](RandomSource& random) {
    std::string source;
    std::string letters;
    std::multiset<std::string> amounts;
    for (int count = random.between(1, 5); count > 0; count--) {
      const std::string word(std::size_t(random.between(1, random.oneIn(4) ? 40 : 12)), char('a' + count));
      const std::string amount = amountText(random.between(-200'000'000, 200'000'000) / long(std::pow(10, random.between(0, 7))));
      const bool isAmount = random.oneIn(2);
      source += (source.empty() ? "" : " ") + (isAmount ? amount : word);
      if (isAmount) amounts.insert(amount);
      if (!isAmount) letters += word;
    }

    const int width = random.between(20, 120);
    const std::string look = "height='16' height.autosize=yes alignment='" + std::to_string(random.between(0, 2)) + "' border='" +
                             std::to_string(random.oneIn(2) ? 2 : 0) + "'";
    const std::string shown = readCell("char(250)", "'" + source + "'", width, look, random.oneIn(2) ? Target::screen : Target::paper);
    std::istringstream words(shown);
    std::string shownLetters;
    for (std::string word; words >> word;) {
      if (isPlaceholder(word)) {
        placeholders++;
      } else if (word.find_first_of("0123456789") == word.npos) {
        shownLetters += word;
      } else {
        EXPECT_TRUE(amounts.contains(word)) << word << " in " << shown << ", width " << width << ", " << look;
        wholeAmounts++;
      }
    }
    EXPECT_EQ(shownLetters, letters) << shown << ", width " << width << ", " << look;
  });
  EXPECT_GT(wholeAmounts, 50);
  EXPECT_GT(placeholders, 30);
}

}  // namespace
}  // namespace vn
