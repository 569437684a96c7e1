#include "platform/draw/font.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <tuple>
#include <vector>

#include "platform/draw/dc.h"
#include "platform/draw/fontface.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/testing/asciiart.h"
#include "platform/draw/textlines.h"
#include "platform/text/testing/scopedcodepage.h"

namespace platform {
namespace {

TEST(Font, MetricsFollowFromTheFontFile) {
  // Liberation Sans has 2048 units per em, an ascent of 1854 and a descent of 434. Its "x" is 1024 units wide, or 1139 in bold.
  const struct {
    LogFont font;
    int height;
    int ascent;
    int descent;
    int internalLeading;
    int aveCharWidth;
  } cases[] = {
      {{.height = -13, .faceName = "Arial"}, 15, 12, 3, 2, 7},
      {{.height = 16, .faceName = "No such face"}, 16, 13, 3, 2, 7},  // An em of 14 pixels fits into the line.
      {{.height = 0, .faceName = "Arial"}, 16, 13, 3, 2, 7},
      {{.height = -13, .width = 20, .faceName = "Arial"}, 15, 12, 3, 2, 20},
      {Font().logFont(), 16, 13, 3, 2, 8},
  };
  for (const auto& [font, height, ascent, descent, internalLeading, aveCharWidth] : cases) {
    const TextMetrics& metrics = Font(font).getTextMetrics();
    EXPECT_EQ(std::tuple(metrics.height, metrics.ascent, metrics.descent, metrics.internalLeading, metrics.aveCharWidth),
              std::tuple(height, ascent, descent, internalLeading, aveCharWidth))
        << font.faceName << ' ' << font.height << ' ' << font.width;
  }
}

TEST(Font, AScriptSuffixDoesNotChangeTheFace) {
  const auto widthIn = [](const char* faceName) { return Font({.height = -40, .faceName = faceName}).getTextExtent("million").cx; };
  EXPECT_EQ(widthIn("Courier New CE"), widthIn("Courier New"));
  EXPECT_EQ(widthIn("Times New Roman Cyr"), widthIn("Times New Roman"));
  EXPECT_EQ(widthIn("Liberation Mono Greek"), widthIn("Liberation Mono"));
}

TEST(Font, SymbolHasGreekLettersAndMathematicalSigns) {
  const auto draw = [](const LogFont& font, const char* text) {
    Bitmap bitmap(100, 40);
    Dc dc(bitmap);
    dc.selectObject(Font(font));
    dc.textOut({0, 0}, text);
    return toAsciiArt(bitmap);
  };
  // The second text has the same letters in code page 1253.
  constexpr int greekCharSet = 161;
  EXPECT_EQ(draw({.height = -20, .charSet = 2, .faceName = "SYMBOL"}, "abgDW"),
            draw({.height = -20, .charSet = greekCharSet, .faceName = "DejaVu Sans"}, "\xE1\xE2\xE3\xC4\xD9"));

  // The signs include those for "for all", "element of", "union" and "implies".
  const std::string blank = draw({.height = -20, .faceName = "Symbol"}, " ");
  const std::string missing = draw({.height = -20, .faceName = "Symbol"}, "\xBE");
  for (const char* const sign : {"\"", "$", "@", "\\", "^", "\xB5", "\xC6", "\xC8", "\xCE", "\xD1", "\xD9", "\xDE"}) {
    const std::string drawn = draw({.height = -20, .faceName = "Symbol"}, sign);
    EXPECT_TRUE(drawn != blank && drawn != missing) << sign;
  }
}

// Arial has no stars, so the star comes from DejaVu Sans.
TEST(Font, OtherFontsStandInForMissingCharactersOfDoubleBytePages) {
  const ScopedCodePage japanese(932);
  const std::string star = "\x81\x9A";
  const Font arial({.height = -22, .faceName = "Arial"});
  const Font dejaVu({.height = -22, .faceName = "DejaVu Sans"});
  const auto draw = [](const std::vector<std::tuple<int, Font, std::string>>& texts) {
    Bitmap bitmap(100, 40);
    Dc dc(bitmap);
    dc.setTextAlign(TA_BASELINE);
    dc.setBkMode(TRANSPARENT);
    for (const auto& [x, font, text] : texts) {
      dc.selectObject(font);
      dc.textOut({x, 30}, text);
    }
    return toAsciiArt(bitmap);
  };

  const int widthOfA = arial.getTextExtent("a").cx;
  const int widthOfStar = dejaVu.getTextExtent(star).cx;
  EXPECT_EQ(arial.getTextExtent("a" + star + "b").cx, arial.getTextExtent("ab").cx + widthOfStar);
  EXPECT_EQ(draw({{0, arial, "a" + star + "b"}}), draw({{0, arial, "a"}, {widthOfA, dejaVu, star}, {widthOfA + widthOfStar, arial, "b"}}));
}

// A font for Japanese has most Chinese characters, too.
TEST(Font, FontWithMostCharactersOfALanguageStandsInForIt) {
  const auto faceCount = [](int codePage) { return facesForMissingCharacters(*CodePage::byNumber(codePage)).size(); };
  EXPECT_GE(faceCount(936), faceCount(932));
}

// The letters "tt" overlap, and no letter of the first text is as high as the "l" of the second one.
TEST(Font, OverlappingLettersKeepTheirWholeHeight) {
  const Font fonts[] = {Font({.height = -10, .weight = FW_BOLD, .faceName = "Arial"}),
                        Font({.height = -12, .faceName = "Times New Roman"})};
  for (const Font& font : fonts) {
    const int width = font.getTextExtent("Scatt").cx;
    const auto draw = [&](const char* text) {
      Bitmap bitmap(width - 1, 20);
      Dc dc(bitmap);
      dc.selectObject(font);
      dc.textOut({0, 0}, text);
      return toAsciiArt(bitmap);
    };
    EXPECT_EQ(draw("Scatt"), draw("Scatt  l"));
  }
}

TEST(Font, KnowsTheCharactersThatItCannotDraw) {
  constexpr const char* euroSign = "\x80";
  EXPECT_TRUE(Font({.faceName = "Arial"}).canDraw(euroSign));

  // This face has ornaments in place of letters.
  const Font ornaments({.faceName = "D050000L"});
  EXPECT_TRUE(ornaments.canDraw("Abc"));
  EXPECT_FALSE(ornaments.canDraw(euroSign));
}

TEST(Font, EqualDescriptionsAreTheSameFont) {
  const LogFont description{.height = -20, .faceName = "Arial"};
  const Font font(description);
  const Font wider(description, /*characterExtra=*/2);
  EXPECT_EQ(font, Font(description));
  EXPECT_EQ(Font::fromHandle(font.handle()), font);
  EXPECT_EQ(Font::fromHandle(0), Font());
  EXPECT_EQ(Font().handle(), 0);
  EXPECT_EQ(wider.getTextExtent("abc").cx, font.getTextExtent("abc").cx + 6);
}

// The characters of this font are 6 pixels wide, and its lines are 13 pixels high.
Font fixedFont(int escapement = 0) { return Font({.height = -10, .escapement = escapement, .faceName = "Courier New"}); }

// Describes what has been drawn on a white bitmap as "left top right bottom;" for each block of rows with the same horizontal extent.
std::string paintedBoxes(const Bitmap& bitmap) {
  std::vector<Rect> found;
  for (int y = 0; y < bitmap.size().cy; y++) {
    int first = 0;
    int end = bitmap.size().cx;
    while (first < end && bitmap.getPixel({first, y}) == whiteColor) first++;
    while (end > first && bitmap.getPixel({end - 1, y}) == whiteColor) end--;
    if (first == end) continue;

    if (!found.empty() && found.back() == Rect{first, found.back().top, end, y}) {
      found.back().bottom++;
    } else {
      found.push_back({first, y, end, y + 1});
    }
  }

  std::string text;
  for (const auto& [left, top, right, bottom] : found) {
    for (const int edge : {left, top, right, bottom}) text += std::to_string(edge) + ' ';
    text.back() = ';';
  }
  return text;
}

TEST(DrawText, FormatFlagsPositionTheLines) {
  const Rect rect{10, 5, 110, 70};
  const struct {
    const char* text;
    unsigned format;
    int height;
    const char* lines;
    int escapement = 0;
  } cases[] = {
      {"", 0, 0, ""},
      {"abc", DT_VCENTER, 13, "10 5 28 18;"},  // This flag needs DT_SINGLELINE.
      {"abc\r\nabcde\n", DT_CENTER, 26, "51 5 69 18;45 18 75 31;"},
      {"abc", DT_SINGLELINE | DT_VCENTER | DT_RIGHT, 13, "92 31 110 44;"},
      {"a&b&&c", DT_SINGLELINE | DT_BOTTOM, 13, "10 57 34 70;"},
      {"a&b&&c", DT_SINGLELINE | DT_NOPREFIX, 13, "10 5 46 18;"},
      {"aaaa bbbb   cccccccc dd", DT_WORDBREAK | DT_RIGHT, 26, "56 5 110 18;44 18 110 31;"},
      {"aaaa bbbb   cccccccc dd", DT_WORDBREAK | DT_JUSTIFY, 26, "10 5 110 18;10 18 76 31;"},
      {"abcdefghijklmnopqrst", DT_WORDBREAK, 13, "10 5 110 18;"},
      {"abcdefghijklmnopqrst", DT_WORDBREAK | DT_NOCLIP, 13, "10 5 130 18;"},
      {"ab abcdefghijklmnopqrst uv", DT_WORDBREAK | DT_EDITCONTROL, 39, "10 5 22 18;10 18 106 31;10 31 52 44;"},
      {"abcdefghijklmn-M1234 uv", DT_WORDBREAK | DT_EDITCONTROL, 26, "10 5 106 18;10 18 52 31;"},

      // On a single line a blank takes the place of each line break but the last.
      {"ab\r\ncd\re\n", DT_SINGLELINE, 13, "10 5 52 18;"},
      {"abcd", DT_RIGHT, 13, "97 5 110 29;", 900},
  };
  for (const auto& [text, format, height, lines, escapement] : cases) {
    Bitmap bitmap(140, 80);
    Dc dc(bitmap);
    dc.selectObject(fixedFont(escapement));

    // With black text on a black background, each line becomes a solid box.
    dc.setBkColor(blackColor);
    EXPECT_EQ(dc.drawText(text, rect, format), height) << text;
    EXPECT_EQ(paintedBoxes(bitmap), lines) << text << ' ' << format;
    if (escapement == 0) {
      EXPECT_EQ(fixedFont().calcRect(text, rect.width(), format).cy, height) << text;
    }
  }
}

// Breaks a text of words and blanks into lines of at most `lineSize` characters.
std::vector<std::string> simpleLinesOf(std::string text, std::size_t lineSize, bool dividesWords) {
  std::vector<std::string> lines;
  while (text.size() > lineSize) {
    std::size_t end = text.rfind(' ', lineSize);
    if (end == text.npos) end = dividesWords ? lineSize : std::min(text.find(' '), text.size());
    lines.push_back(text.substr(0, text.find_last_not_of(' ', end - 1) + 1));
    text.erase(0, std::min(text.find_first_not_of(' ', end), text.size()));
  }
  if (!text.empty()) lines.push_back(text);
  return lines;
}

TEST(DrawText, LongWordsAreBrokenLikeShortOnes) {
  // The second word is a number that may be divided anywhere unless its zeros fit a line.
  std::string text =
      "ab 7," + std::string(9000, '0') + ' ' + std::string(9000, 'c') + " de" + std::string(600, ' ') + std::string(700, 'f');
  for (int size = 1; size < 90; size++) text += ' ' + std::string(std::size_t(size), 'g');

  const FontRecord font(fixedFont().logFont(), /*characterExtra=*/0, /*index=*/0);
  for (const int lineSize : {2, 7, 100, 255, 256, 257, 511, 512, 513, 3000, 8999, 20000}) {
    for (const unsigned format : {DT_WORDBREAK, DT_WORDBREAK | DT_EDITCONTROL}) {
      const std::vector<std::string> expected = simpleLinesOf(text, std::size_t(lineSize), format & DT_EDITCONTROL);

      // The lines are cached after the first time.
      for (const std::string& sameText : {text, text}) {
        std::vector<std::string> lines;
        for (const TextLine& line : breakIntoLines(font, sameText, lineSize * 6, format)) lines.emplace_back(line.text);
        EXPECT_EQ(lines, expected) << lineSize << ' ' << format;
      }
    }
  }
}

// The characters beyond the clip are left out, and those that reach into it have all of their pixels.
TEST(DrawText, APartOfALineLooksAsInTheWholeLine) {
  constexpr int lineWidth = 300;
  constexpr int partWidth = 25;
  constexpr int height = 24;
  const auto drawAt = [](int left, int width, const LogFont& font, unsigned alignment) {
    Bitmap picture(width, height);
    Dc dc(picture);
    dc.selectObject(Font(font));
    dc.drawText("The fjord of Wolfgang & Jeff", {left, 0, left + lineWidth, height}, DT_SINGLELINE | alignment);
    return picture;
  };
  for (const LogFont& font :
       {LogFont{.height = -13, .faceName = "Arial"}, LogFont{.height = -16, .italic = 1, .underline = 1, .faceName = "Times New Roman"}}) {
    for (const unsigned alignment : {DT_LEFT, DT_RIGHT}) {
      const Bitmap whole = drawAt(0, lineWidth, font, alignment);
      for (int left = 0; left + partWidth <= lineWidth; left += 7) {
        const Bitmap part = drawAt(-left, partWidth, font, alignment);
        int differences = 0;
        for (int y = 0; y < height; y++) {
          for (int x = 0; x < partWidth; x++) differences += part.getPixel({x, y}) != whole.getPixel({left + x, y});
        }
        EXPECT_EQ(differences, 0) << font.faceName << " from " << left;
      }
    }
  }
}

TEST(DrawText, AdvancesReplaceWidths) {
  Bitmap bitmap(60, 20);
  Dc dc(bitmap);
  dc.selectObject(fixedFont());
  dc.setBkColor(blackColor);
  const int advances[] = {20, 5, 11};
  dc.textOut({3, 2}, "abc", ETO_CLIPPED, {0, 0, 30, 10}, advances);
  EXPECT_EQ(paintedBoxes(bitmap), "3 2 30 10;");
}

}  // namespace
}  // namespace platform
