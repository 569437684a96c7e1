#include "mbcs/mbcs.h"

#include "platform/text/codepage.h"

namespace {

class DoubleByte : public testing::Test {
 protected:
  void SetUp() override { platform::CodePage::setActive(932); }
  void TearDown() override { platform::CodePage::setActive(1252); }
};
const std::string_view so = "\x83\x5C";  // its second byte is a backslash
const std::string_view text =
    "a\x83\x5C\x83\x83\x5C"
    "b";  // a, so, the pair 8383, backslash, b

}  // namespace

TEST_F(DoubleByte, FindsWholeCharactersOnly) {
  EXPECT_EQ(mbcs::find(text, '\\'), 5u);
  EXPECT_EQ(mbcs::rfind(text, '\\'), 5u);
  EXPECT_EQ(mbcs::find(so, '\\'), mbcs::npos);
  EXPECT_EQ(mbcs::rfind(so, '\\'), mbcs::npos);
  EXPECT_EQ(mbcs::find(text, 0x835C), 1u);
  EXPECT_EQ(mbcs::rfind(text, 0x835C), 1u);  // not at 4, where the same bytes belong to two characters
  EXPECT_EQ(mbcs::find(text, so, 2 + 1), mbcs::npos);
  EXPECT_EQ(mbcs::find(text, 0x83), mbcs::npos);
  EXPECT_EQ(mbcs::findFirstOf(text, "\\b"), 5u);
  EXPECT_EQ(mbcs::find(text, ""), 0u);
  EXPECT_EQ(mbcs::find("", ""), mbcs::npos);
}

TEST_F(DoubleByte, CountsAndCutsAtCharacters) {
  EXPECT_EQ(mbcs::charCount(text), 5u);
  EXPECT_EQ(mbcs::charCount("a\x83"), 1u);
  EXPECT_EQ(mbcs::charsToBytes(text, 3), 5u);
  EXPECT_EQ(mbcs::charsToBytes("a\x83", 9), 2u);
  EXPECT_EQ(mbcs::bytesToChars(text, 4), 2u);
  const std::size_t starts[] = {0, 1, 1, 3, 3, 5, 6, 7};
  for (std::size_t i = 0; i < std::size(starts); i++) EXPECT_EQ(mbcs::charStart(text, i), starts[i]) << i;
  using enum mbcs::ByteType;
  const mbcs::ByteType types[] = {singleByte, leadByte, trailByte, leadByte, trailByte, singleByte, singleByte, singleByte};
  for (std::size_t i = 0; i < std::size(types); i++) EXPECT_EQ(mbcs::byteType(text, i), types[i]) << i;
  EXPECT_EQ(mbcs::byteType("\x83 ", 1), invalidByte);
}

TEST_F(DoubleByte, CaseLeavesPairsAlone) {
  EXPECT_EQ(mbcs::upper("a\x83"
                        "a"),
            "A\x83"
            "a");
  EXPECT_EQ(mbcs::lower("A\x83"
                        "A"),
            "a\x83"
            "A");
  EXPECT_EQ(mbcs::compareNoCase("A\x83"
                                "A",
                                "a\x83"
                                "A"),
            0);
  EXPECT_NE(mbcs::compareNoCase("\x83"
                                "A",
                                "\x83"
                                "a"),
            0);
  EXPECT_TRUE(mbcs::isAlpha(0x82A0) && mbcs::isSpace(0x8140) && !mbcs::isAlpha(0x8141));  // a kana, the wide blank, a comma
}

TEST(SingleByte, AccentedLettersAreLetters) {
  EXPECT_EQ(mbcs::upper("\xE9t\xE9"), "\xC9T\xC9");
  EXPECT_EQ(mbcs::compareNoCase("\xE9t\xE9", "\xC9T\xC9"), 0);
  EXPECT_EQ(mbcs::compare("\xE9t\xE9", "\xC9T\xC9"), -1);
  EXPECT_TRUE(mbcs::isAlpha('\xE9'));
  EXPECT_EQ(mbcs::find("caf\xE9", '\xE9'), 3u);
}
