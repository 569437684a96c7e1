#include "mbcs/mbcs.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/text/testing/scopedcodepage.h"

namespace {

class DoubleByteText : public testing::Test {
 protected:
  const platform::ScopedCodePage codePage{platform::japaneseCodePage};

  const std::string lead = "\x83";

  // The trail byte of this character has the value of a backslash.
  const std::string katakanaSo = lead + "\\";
  static constexpr unsigned katakanaSoCode = 0x835C;

  // This text has five characters. The bytes of katakanaSo occur a second time at offset 4, where they belong to two characters.
  const std::string text = "a" + katakanaSo + (lead + lead) + "\\" + "b";
};

TEST_F(DoubleByteText, FindsWholeCharactersOnly) {
  EXPECT_EQ(mbcs::find(text, '\\'), 5u);
  EXPECT_EQ(mbcs::rfind(text, '\\'), 5u);
  EXPECT_EQ(mbcs::find(katakanaSo, '\\'), mbcs::npos);
  EXPECT_EQ(mbcs::rfind(katakanaSo, '\\'), mbcs::npos);
  EXPECT_EQ(mbcs::find(text, katakanaSoCode), 1u);
  EXPECT_EQ(mbcs::rfind(text, katakanaSoCode), 1u);
  EXPECT_EQ(mbcs::find(text, katakanaSo, 3), mbcs::npos);
  EXPECT_EQ(mbcs::find(text, lead[0]), mbcs::npos);
  EXPECT_EQ(mbcs::findFirstOf(text, "\\b"), 5u);
  EXPECT_EQ(mbcs::find(text, ""), 0u);
  EXPECT_EQ(mbcs::find("", ""), mbcs::npos);
}

TEST_F(DoubleByteText, CountsAndCutsAtCharacterBoundaries) {
  EXPECT_EQ(mbcs::charCount(text), 5u);
  EXPECT_EQ(mbcs::charCount("a" + lead), 1u);
  EXPECT_EQ(mbcs::charsToBytes(text, 3), 5u);
  EXPECT_EQ(mbcs::charsToBytes("a" + lead, 9), 2u);
  EXPECT_EQ(mbcs::bytesToChars(text, 4), 2u);

  const std::size_t starts[] = {0, 1, 1, 3, 3, 5, 6, 7};
  for (std::size_t i = 0; i < std::size(starts); i++) EXPECT_EQ(mbcs::charStart(text, i), starts[i]) << i;

  using enum mbcs::ByteType;
  const mbcs::ByteType types[] = {singleByte, leadByte, trailByte, leadByte, trailByte, singleByte, singleByte, singleByte};
  for (std::size_t i = 0; i < std::size(types); i++) EXPECT_EQ(mbcs::byteType(text, i), types[i]) << i;
  EXPECT_EQ(mbcs::byteType(lead + " ", 1), invalidByte);
}

TEST_F(DoubleByteText, LoneLeadByteDoesNotTakeTheNextCharacter) {
  const std::string quoted = lead + "'";
  EXPECT_EQ(mbcs::charSize(quoted, 0), 1u);
  EXPECT_EQ(mbcs::charStart(quoted, 1), 1u);
  EXPECT_EQ(mbcs::find(quoted, '\''), 1u);
  EXPECT_TRUE(mbcs::endsWithLoneLeadByte(katakanaSo + lead));
  EXPECT_FALSE(mbcs::endsWithLoneLeadByte(lead + lead));
}

TEST_F(DoubleByteText, TrailBytesHaveNoCase) {
  EXPECT_EQ(mbcs::upper("a" + lead + "a"), "A" + lead + "a");
  EXPECT_EQ(mbcs::lower("A" + lead + "A"), "a" + lead + "A");
  EXPECT_EQ(mbcs::compareNoCase("A" + lead + "A", "a" + lead + "A"), 0);
  EXPECT_NE(mbcs::compareNoCase(lead + "A", lead + "a"), 0);
}

TEST_F(DoubleByteText, ClassifiesDoubleByteCharacters) {
  constexpr unsigned hiraganaA = 0x82A0;
  constexpr unsigned ideographicSpace = 0x8140;
  constexpr unsigned ideographicComma = 0x8141;
  EXPECT_TRUE(mbcs::isAlpha(hiraganaA));
  EXPECT_TRUE(mbcs::isSpace(ideographicSpace));
  EXPECT_FALSE(mbcs::isAlpha(ideographicComma));
}

TEST(SingleByteText, AccentedLettersAreLetters) {
  EXPECT_EQ(mbcs::upper("\xE9t\xE9"), "\xC9T\xC9");
  EXPECT_EQ(mbcs::compareNoCase("\xE9t\xE9", "\xC9T\xC9"), 0);
  EXPECT_EQ(mbcs::compare("\xE9t\xE9", "\xC9T\xC9"), -1);
  EXPECT_TRUE(mbcs::isAlpha('\xE9'));
  EXPECT_EQ(mbcs::find("caf\xE9", '\xE9'), 3u);
}

}  // namespace
