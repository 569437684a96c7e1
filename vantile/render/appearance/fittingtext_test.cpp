#include "vantile/render/appearance/fittingtext.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/testing/seededruns.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/render/testing/paintedvantile.h"
#include "vantile/render/testing/visibletexts.h"

namespace vn {

using namespace platform;

namespace {

constexpr Size size{3000, 400};

void paintOn(Dc& dc, VnInstance& vantile, Target::Mode mode) {
  constexpr int paperResolution = 300;
  Target target = windowlessScreenTarget(vantile, size);
  if (mode == Target::paper) {
    target = paperTarget(vantile, {.logPixelsX = paperResolution, .logPixelsY = paperResolution, .horzRes = size.cx, .vertRes = size.cy});
  }

  View& view = viewOf(vantile);
  Evaluation evaluation(vantile, view);
  PaintContext context{
      .dc = dc, .vantile = vantile, .view = view, .target = target, .evaluation = evaluation, .dirtyRegion = Rect{0, 0, size.cx, size.cy}};
  paintBands(context, *layoutOf(vantile, target), {.deviceRect = {0, 0, size.cx, size.cy}});
}

// What a person reads in the first row of a Vantile with a single object, in a window or on paper.
std::string readText(VnInstance& vantile, Target::Mode mode) {
  MetafileDc dc(size);
  paintOn(dc, vantile, mode);

  std::string lines;
  for (const VisibleText& text : visibleTextsOf(dc.closeMetaFile())) lines += (lines.empty() ? "" : "\n") + text.text;
  return lines;
}

std::string readCell(const std::string& type, const std::string& value, int width, const std::string& keywords,
                     Target::Mode mode = Target::screen) {
  const auto vantile = makeVantile("release 8; vantile(units=1) detail(height=60) table(column=(type=" + type + " name=a dbname='a' " +
                                   "values='four thousand~t4000/2500~t25')) data(" + value + ") column(id=1 name=a x='0' y='0' width='" +
                                   std::to_string(width) + "' font.face='Arial' font.height='-10' " + keywords + ")");
  return readText(*vantile, mode);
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
      // A digit is 7 pixels wide. The last number is one pixel too wide.
      {"long", "146491", 30, "height='16'", "####"},
      {"long", "-1005", 30, "height='16'", "####"},
      {"long", "146491", 41, "height='16'", "146491"},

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
      {"date", "2025-12-27", 40, "height='16' format='mmmm'", "#####"},

      // The texts of a code table are cut off like others.
      {"long", "4000", 50, "height='16' edit.codetable=yes", "four thou"},
      {"long", "25", 20, "height='16' edit.codetable=yes", "250"},
      {"long", "25", 45, "height='16' ddlb.limit=0 ddlb.useasborder=yes", "2500"},
      {"long", "25", 45, "height='40' radiobuttons.columns=1", "four\n250"},

      // A number that is less than a quarter of a digit too wide is whole.
      {"decimal(2)", "8001.5", 45, "height='16' format='0.00'", "8001.50"},
      {"decimal(2)", "8001.5", 44, "height='16' format='0.00'", "######"},

      // Texts are clipped, whatever they say.
      {"char(30)", "'Room 112'", 50, "height='16'", "Room 11"},
      {"char(30)", "'Room 112'", 50, "height='40'", "Room\n112"},
      {"char(30)", "'2025-12-27'", 40, "height='16' alignment='1'", "5-12-27"},
      {"char(30)", "'1234'", 10, "height='16' font.escapement='900'", "1234"},
  };
  for (const auto& [type, value, width, keywords, shown] : cases) {
    EXPECT_EQ(readCell(type, value, width, keywords), shown) << value << " " << keywords;
  }
}

// On paper a quarter of a digit has several pixels.
TEST(FittingText, NoDigitOfANumberThatIsSlightlyTooWideLosesItsEdge) {
  const auto inkedPixels = [](int width, int alignment) {
    const auto vantile = makeVantile(
        "release 8; vantile(units=1) detail(height=60) table(column=(type=decimal(2) name=a dbname='a')) data(8888.88) column(id=1 x='50' "
        "y='0' height='16' format='0.00' font.face='Arial' font.height='-10' width='" +
        std::to_string(width) + "' alignment='" + std::to_string(alignment) + "')");
    Bitmap picture(size.cx, size.cy);
    Dc dc(picture);
    paintOn(dc, *vantile, Target::paper);
    long count = 0;
    for (int y = 0; y < size.cy; y++)
      for (int x = 0; x < size.cx; x++) count += picture.getPixel({x, y}) != 0xFFFFFF;
    return count;
  };
  for (const int alignment : {0, 1, 2}) {
    const long wholeNumber = inkedPixels(200, alignment);
    int narrowest = 60;
    while (readCell("decimal(2)", "8888.88", narrowest - 1, "height='16' format='0.00'", Target::paper) == "8888.88") narrowest--;
    EXPECT_EQ(inkedPixels(narrowest, alignment), wholeNumber) << alignment;
  }
}

TEST(FittingText, AFieldThatGrowsDividesWordsThatAreTooWide) {
  const std::string address = "maria.fernandez@example.com";
  for (const Target::Mode mode : {Target::screen, Target::paper}) {
    std::string text = readCell("char(99)", "'" + address + "'", 120, "height='16' height.autosize=yes", mode);
    std::erase(text, '\n');
    EXPECT_EQ(text, address);
  }
  EXPECT_EQ(readCell("char(99)", "'Anne-Marie'", 50, "height='16' height.autosize=yes"), "Anne-M\narie");
  EXPECT_EQ(readCell("char(99)", "'Bartholomew Featherstone'", 60, "height='40'"), "Bartholom\nFeathersto");
}

}  // namespace
}  // namespace vn
