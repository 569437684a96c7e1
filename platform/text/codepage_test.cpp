#include "platform/text/codepage.h"

using platform::CodePage;

namespace {

struct Page {  // for the length of a test
  explicit Page(int number) { CodePage::setActive(number); }
  ~Page() { CodePage::setActive(1252); }
  const CodePage* operator->() const { return &CodePage::active(); }
};
int sign(int value) { return (value > 0) - (value < 0); }

}  // namespace

TEST(CodePage, LettersAboveAsciiChangeCaseByThePage) {
  const struct {
    int page;
    unsigned lower, upper;
  } cases[] = {
      {1252, 'a', 'A'},   {1252, 0xE9, 0xC9}, {1252, 0xFF, 0x9F}, {1250, 0xB9, 0xA5},  // y with two dots; Polish a
      {1251, 0xE6, 0xC6}, {1251, 0xB8, 0xA8}, {1253, 0xDC, 0xA2}, {1254, 'i', 'I'},  // Cyrillic, Greek; the Turkish dot changes no keyword
  };
  for (const auto& [number, lower, upper] : cases) {
    const Page page(number);
    EXPECT_EQ(page->charUpper(lower), upper) << number << ' ' << lower;
    EXPECT_EQ(page->charLower(upper), lower) << number << ' ' << upper;
    EXPECT_TRUE(page->isCharAlpha(lower) && page->isCharAlpha(upper));
  }
  const Page page(1252);
  for (const unsigned same : {0xDFu, 0xD7u, 0xF7u, 0xB5u, unsigned('1')})
    EXPECT_EQ(page->charUpper(same), same);                                                           // sharp s, times, divided by
  EXPECT_FALSE(page->isCharAlpha(0xD7) || page->isCharAlpha('1') || page->isCharAlphaNumeric(0xB2));  // a raised 2 is no digit
}

TEST(CodePage, OrdersWordsAsADictionaryDoes) {
  // Every text stands before all that follow it.
  const std::string_view words[] = {"",
                                    " a",
                                    "#a",
                                    "1",
                                    "10",
                                    "2",
                                    "a",
                                    "A",
                                    "\xE1",
                                    "\xC1",  // a with an accent
                                    "ab",
                                    "Ab",
                                    "AB",
                                    "\xE1"
                                    "b",
                                    "b",
                                    "coop",
                                    "co'op",
                                    "co-op",
                                    "Co-op",
                                    "coops",
                                    "\xC9"
                                    "cole",
                                    "ecolf",
                                    "zebra"};
  const Page page(1252);
  std::vector<std::string> keys;
  for (const auto word : words) page->appendSortKey(keys.emplace_back(), word);
  for (std::size_t i = 0; i < std::size(words); i++) {
    for (std::size_t j = 0; j < std::size(words); j++) {
      const int expected = (i > j) - (i < j);
      EXPECT_EQ(page->compare(words[i], words[j]), expected) << words[i] << " : " << words[j];
      EXPECT_EQ(sign(keys[i].compare(keys[j])), expected) << words[i] << " : " << words[j];
    }
  }
}

TEST(CodePage, OnlyEqualBytesAreEqualTexts) {
  for (const int number : {1250, 1252, 1253, 932}) {
    const Page page(number);
    for (int a = 0; a < 256; a++) {
      for (int b = 0; b < 256; b++) {
        const std::string x{'x', char(a)}, y{'x', char(b)};
        std::string keyX, keyY;
        page->appendSortKey(keyX, x);
        page->appendSortKey(keyY, y);
        ASSERT_EQ(page->compare(x, y) == 0, a == b) << number << ' ' << a << ' ' << b;
        ASSERT_EQ(page->compare(x, y), sign(keyX.compare(keyY))) << number << ' ' << a << ' ' << b;
      }
    }
  }
}

TEST(CodePage, TextSurvivesUnicode) {
  for (const int number : {874, 932, 936, 949, 950, 1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258, 1361}) {
    const Page page(number);
    for (int byte = 0; byte < 256; byte++) {
      const std::string text(1, char(byte));
      ASSERT_EQ(page->fromUtf8(page->toUtf8(text)), text) << number << ' ' << byte;
    }
  }
  const Page western(1252);
  EXPECT_EQ(western->toUtf8("\x80 \xE9\x81"), "\u20AC \u00E9\u0081");
  EXPECT_EQ(western->fromUtf8("\u20AC\u0416\U0001F600x\xFF\xE2\x82"), "\x80??x???");  // what the page lacks, and what is no UTF-8

  const Page japanese(932);
  EXPECT_EQ(japanese->toUtf8("\x83\x5C\x5C"), "\u30BD\\");
  EXPECT_EQ(japanese->fromUtf8("\u30BD\\"), "\x83\x5C\x5C");
}
