#include "platform/text/codepage.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "platform/text/testing/scopedcodepage.h"

namespace platform {
namespace {

int signOf(int value) { return (value > 0) - (value < 0); }

std::string sortKeyOf(std::string_view text) {
  std::string key;
  CodePage::active().appendSortKey(key, text);
  return key;
}

TEST(CodePage, NonAsciiLettersChangeCase) {
  const struct {
    int codePage;
    unsigned lower;
    unsigned upper;
  } cases[] = {
      {1252, 'a', 'A'},   {1252, 0xE9, 0xC9},  // e with acute
      {1252, 0xFF, 0x9F},                      // y with diaeresis
      {1250, 0xB9, 0xA5},                      // Polish a with ogonek
      {1251, 0xE6, 0xC6}, {1251, 0xB8, 0xA8},  // Cyrillic
      {1253, 0xDC, 0xA2},                      // Greek
      {1254, 'i', 'I'},                        // Turkish rules would break keywords.
  };
  for (const auto& [codePage, lower, upper] : cases) {
    const ScopedCodePage page(codePage);
    EXPECT_EQ(page->charUpper(lower), upper) << codePage << ' ' << lower;
    EXPECT_EQ(page->charLower(upper), lower) << codePage << ' ' << upper;
    EXPECT_TRUE(page->isCharAlpha(lower) && page->isCharAlpha(upper));
  }

  {
    const ScopedCodePage greek(1253);
    constexpr unsigned finalSigma = 0xF2;
    constexpr unsigned capitalSigma = 0xD3;
    EXPECT_EQ(greek->charUpper(finalSigma), capitalSigma);
    EXPECT_EQ(greek->charLower(finalSigma), finalSigma);
  }

  const ScopedCodePage page(1252);
  constexpr unsigned sharpS = 0xDF;
  constexpr unsigned timesSign = 0xD7;
  constexpr unsigned divisionSign = 0xF7;
  constexpr unsigned microSign = 0xB5;
  constexpr unsigned superscriptTwo = 0xB2;
  for (const unsigned caseless : {sharpS, timesSign, divisionSign, microSign, unsigned('1')})
    EXPECT_EQ(page->charUpper(caseless), caseless);
  EXPECT_FALSE(page->isCharAlpha(timesSign) || page->isCharAlpha('1') || page->isCharAlphaNumeric(superscriptTwo));
}

TEST(CodePage, ComparesInDictionaryOrder) {
  const ScopedCodePage page(1252);
  std::vector<std::string> ascending;
  for (const char* word : {"",   " a", "#a", "1",    "10",    "2",     "a",     "A",     "á",     "Á",     "ab",   "Ab",
                           "AB", "áb", "b",  "coop", "co'op", "co-op", "Co-op", "coops", "École", "ecolf", "zebra"}) {
    ascending.push_back(page->fromUtf8(word));
  }

  for (std::size_t i = 0; i < ascending.size(); i++) {
    for (std::size_t j = 0; j < ascending.size(); j++) {
      const std::string& a = ascending[i];
      const std::string& b = ascending[j];
      const int expected = signOf(int(i) - int(j));
      EXPECT_EQ(page->compare(a, b), expected) << a << " : " << b;
      EXPECT_EQ(signOf(sortKeyOf(a).compare(sortKeyOf(b))), expected) << a << " : " << b;
    }
  }
}

TEST(CodePage, OnlyIdenticalBytesCompareEqual) {
  for (const int codePage : {1250, 1252, 1253, japaneseCodePage}) {
    const ScopedCodePage page(codePage);
    for (int byteA = 0; byteA < 256; byteA++) {
      for (int byteB = 0; byteB < 256; byteB++) {
        const std::string a{'x', char(byteA)};
        const std::string b{'x', char(byteB)};
        ASSERT_EQ(page->compare(a, b) == 0, byteA == byteB) << codePage << ' ' << byteA << ' ' << byteB;
        ASSERT_EQ(page->compare(a, b), signOf(sortKeyOf(a).compare(sortKeyOf(b)))) << codePage << ' ' << byteA << ' ' << byteB;
      }
    }
  }
}

TEST(CodePage, EveryByteSurvivesTheRoundTripThroughUtf8) {
  for (const int codePage : {874, 932, 936, 949, 950, 1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258, 1361}) {
    const ScopedCodePage page(codePage);
    for (int byte = 0; byte < 256; byte++) {
      const std::string alone(1, char(byte));
      ASSERT_EQ(page->fromUtf8(page->toUtf8(alone)), alone) << codePage << ' ' << byte;

      // A lead byte must not swallow a quote, or it could be used to break out of an SQL literal.
      ASSERT_EQ(page->toUtf8(alone + "'"), page->toUtf8(alone) + "'") << codePage << ' ' << byte;
    }
  }
}

TEST(CodePage, ConvertsToAndFromUtf8) {
  const ScopedCodePage western(1252);
  EXPECT_EQ(western->toUtf8("\x80 \xE9\x81"), "\u20AC \u00E9\u0081");
  EXPECT_EQ(western->fromUtf8("\u20AC\u0416\U0001F600x\xFF\xE2\x82"), "\x80??x???") << "missing characters and invalid UTF-8";

  const ScopedCodePage japanese(japaneseCodePage);
  EXPECT_EQ(japanese->toUtf8("\x83\x5C\x5C"), "\u30BD\\");
  EXPECT_EQ(japanese->fromUtf8("\u30BD\\"), "\x83\x5C\x5C");
  EXPECT_EQ(japanese->fromUtf8("5\u301C9"), "5\x81`9") << "a wave dash, for which the code page has a full-width tilde";
}

}  // namespace
}  // namespace platform
