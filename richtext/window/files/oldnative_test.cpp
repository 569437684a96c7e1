// Native documents of older versions. Most cases read the same records on both sides of the version that changed their meaning.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "richtext/model/image.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

class OldNativeFiles : public FileFixture {
 public:
  void read(Version version, const std::string& records) { ASSERT_TRUE(openBytes(nativeFile(version, records))) << version.minorNumber; }

  static std::string earliestLine(unsigned flags, const std::string& text, const std::string& runs = "") {
    return nativeRecord(0xC003, wordsOf({int(flags)}) + text) + runs + nativeRecord(0xC01C);
  }
};

TEST_F(OldNativeFiles, EarliestLayout) {
  ASSERT_TRUE(openBytes(sampleOldDocument()));
  EXPECT_EQ(plain(), "Title\r\nred\r\nBonn");
  EXPECT_EQ(text().line(0).line->marks.kind, headingLine);
  EXPECT_EQ(*text().line(0).line->marks.attached, "note");
  EXPECT_EQ(text().line(1).line->marks.kind, itemFirstLine);

  EXPECT_EQ(fontAt(1, 0).face(), "Arial");
  EXPECT_EQ(fontAt(1, 0).size, 48);
  EXPECT_EQ(fontAt(1, 0).style, bold);
  EXPECT_EQ(*text()[1].format.tabs, (TabList{{300, 1270, TabStop::leftIndent}, {300, 1270, TabStop::firstIndent}}));
  EXPECT_EQ(runAt(2, 0).field()->width, 200);
  EXPECT_EQ(runAt(2, 1).picture()->box, (Box{16, 2, 1}));
  EXPECT_EQ(runAt(2, 1).picture()->image->bitmap().getPixel({0, 0}), platform::whiteColor);
}

TEST_F(OldNativeFiles, HeadingsDivideTheLinesBelowIntoItems) {
  const auto marker = [](int id) { return earliestLine(0x14, "\1", nativeRecord(0xC018, bytesOf({id, 0, 0, 0, 0, 0, 0, 0}))); };
  const std::string body = earliestLine(0x14, "text");
  read({1, 8}, marker(8) + body + marker(8) + body + body + marker(8) + body + marker(9) + body);

  std::vector<int> kinds;
  for (int line = 0; line < text().totals().lines; line++) kinds.push_back(text().line(line).line->marks.kind);
  EXPECT_EQ(kinds, (std::vector<int>{headingLine, itemLine, headingLine, itemFirstLine, itemLastLine, headingLine, itemFirstLine,
                                     groupEndLine, plainLine}));
}

TEST_F(OldNativeFiles, FlagsCountFromTheVersionThatKnowsThem) {
  const struct {
    Version before;
    Version since;
    unsigned flag;
    bool Marks::*mark;
  } cases[] = {
      {{1, 4, 'd'}, {1, 4, 'e'}, hiddenFlag, &Marks::hidden}, {{1, 4, 'z'}, {1, 5}, pageEndFlag, &Marks::pageEnd},
      {{1, 11}, {1, 12}, lockedFlag, &Marks::locked},         {{1, 12, ' '}, {1, 12, 'a'}, lockedFlag, &Marks::locked},
      {{1, 24}, {1, 25}, unprintedFlag, &Marks::unprinted},
  };
  for (const auto& [before, since, flag, mark] : cases) {
    for (const Version version : {before, since}) {
      read(version, (version < Version{1, 14} ? earliestLine(0x14 | flag, "a") : nativeLine(0x14 | flag, "a")) + nativeLine(0x14, "b"));
      EXPECT_EQ(text().line(0).line->marks.*mark, version == since) << flag;
    }
  }
  for (const int minor : {27, 28}) {
    read({1, minor}, nativeLine(0x1C, "a") + nativeLine(0x14, "b"));
    EXPECT_EQ(text().line(0).line->how, minor == 27 ? End::paragraph : End::lineBreak);
  }
}

TEST_F(OldNativeFiles, BlanksAtWrapsAreRestored) {
  const struct {
    Version version;
    const char* first;
    const char* second;
    const char* joined;
  } cases[] = {
      {{1, 10, 'a'}, "one", "two", "one two"}, {{1, 10, 'b'}, "one", "two", "onetwo"},    {{1, 5}, "one", "-two", "one-two"},
      {{1, 5}, "one-", "two", "one-two"},      {{1, 5}, "\2a\3", "\2b\3", "\2a \3\2b\3"},
  };
  for (const auto& [version, first, second, joined] : cases) {
    read(version, earliestLine(0x0C, first) + earliestLine(0x14, second));
    EXPECT_EQ(plain(), joined);
  }
}

TEST_F(OldNativeFiles, PageColorsAndRevision) {
  const std::string page = nativeRecord(0xC022, wordsOf({300, 300})) + nativeRecord(0xC023, wordsOf({0, 0, 2540, 3000, 150}));
  read({1, 4, 'e'}, page);
  EXPECT_EQ(tables().page.width.device, 5080);
  read({1, 4, 'f'}, page);
  EXPECT_EQ(tables().page.width.device, 600);

  for (const int minor : {8, 9}) {
    read({1, minor}, earliestLine(0x14, "a", nativeRecord(0xC00A, bytesOf({0, 0, 0, 0, 0, 0, 4, 1, 0}))));
    EXPECT_EQ(runAt(0, 0).format.color, minor == 8 ? 2 : 4);
    EXPECT_EQ(tables().info.revision, minor == 8 ? 1u : 7u);
  }
}

TEST_F(OldNativeFiles, FontTables) {
  const platform::LogFont font{.height = -100, .width = 30, .faceName = "Arial"};
  const std::string fonts = nativeRecord(0xC012, wordsOf({1})) + nativeRecord(0xC013, wordsOf({48}) + font.toBytes() + char(bold | italic));
  for (const int build : {'a', 'b'}) {
    read({1, 10, build}, fonts + earliestLine(0x14, "a", nativeRecord(0xC00A, bytesOf({0, 1, 0, bold | italic, 0, 9, 0}))));
    const platform::LogFont& read = fontAt(0, 0).printer.logFont();
    EXPECT_TRUE(read.faceName == "Arial" && read.italic && !read.underline);
    EXPECT_EQ(read.width, build == 'a' ? 0 : 30);
  }

  // The height of the printer font does not go with its size, so its width is dropped. The screen font was made for 48 pixels per inch.
  const std::string shortFont = wordsOf({48, -20, 3, 0, 0, 400}) + font.toBytes().substr(20);
  const std::string rest = nativeRecord(0xC013, shortFont + '\0') + nativeLine(0x14, "a", nativeRecord(0xC040, wordsOf({0, 1, 0, 0})));
  read({1, 14}, nativeRecord(0xC012, wordsOf({1})) + rest);
  EXPECT_EQ(fontAt(0, 0).printer.logFont().width, 0);
  read({3, 0}, nativeRecord(0xC052, wordsOf({48, 48})) + nativeRecord(0xC012, wordsOf({1})) + nativeRecord(0xC051, shortFont) + rest);
  ASSERT_TRUE(openBytes(savedBlock()));
  EXPECT_TRUE(fontAt(0, 0).asDescribed);
  EXPECT_EQ(fontAt(0, 0).screen.logFont().height, -40);
}

TEST_F(OldNativeFiles, TabListsAndPictureHeaders) {
  const auto tabsOf = [&](Version version, const std::string& entry) {
    read(version, nativeLine(0x94, "a", nativeRecord(0xC019, wordsOf({1}) + entry)) + nativeLine(0x94, "b"));
    return *text()[1].format.tabs;
  };
  const TabStop left{600, 2540, TabStop::leftIndent};
  const TabList both{left, {600, 2540, TabStop::firstIndent}};
  const std::string entry = longsOf({600, 2540}) + wordsOf({TabStop::leftIndent});
  EXPECT_EQ(tabsOf({1, 90}, wordsOf({600, TabStop::leftIndent})), both);
  EXPECT_EQ(tabsOf({1, 91}, entry), both);
  EXPECT_EQ(tabsOf({2, 2}, entry), both);
  EXPECT_EQ(tabsOf({2, 3}, entry), TabList{left});

  for (const int minor : {21, 22, 27, 28}) {
    const std::string header = wordsOf({0, 0, 9, 8, 0, 1, 0, 2, 2, 0, 0, int(Scaling::fitted)}) + std::string(minor < 28 ? 0 : 24, '\0');
    read({1, minor}, nativeLine(0x14, "\4", nativeRecord(0xC048, header + longsOf({40}) + platform::fourPixelDib())));
    EXPECT_EQ(runAt(0, 0).picture()->scaling, minor < 22 ? Scaling::natural : Scaling::fitted);
  }
}

TEST_F(OldNativeFiles, EarlierFieldsAndHeaders) {
  const auto field = [](int id) { return nativeRecord(0xC046, wordsOf({id, 0, 0, 50, 3, visible, 0x0501}) + "own"); };
  read({1, 20}, nativeLine(0x14, "\1\1!", field(7) + field(11)));
  EXPECT_EQ(plain(), "own!");
  EXPECT_EQ(runAt(0, 0).field()->number, 5);

  // Only the old layout replaces a value that is set.
  const std::string value = nativeRecord(0xC03E, wordsOf({11, 0, 0, 0, 0}) + "new");
  for (const int minor : {13, 14}) {
    *editor().document.fields = {{11, {}, "set"}};
    setFile(nativeFile({1, minor}, value));
    EXPECT_TRUE(send(window, msg::loadFieldValues, 0, path()));
    EXPECT_EQ(fieldValue(*editor().document.fields, 11), minor == 13 ? "new" : "set");
  }

  // The early header states no lines, and a header may lack the version.
  const std::string rest = value + nativeLine(0x14, "a") + nativeRecord(0xC002);
  setFile(nativeRecord(0xC000, "abc") + rest);
  EXPECT_TRUE(send(window, msg::openNative, 0, path()));
  EXPECT_TRUE(send(window, msg::loadFieldValues, 0, path()));
  EXPECT_EQ(plain() + std::string(fieldValue(*editor().document.fields, 11)), "new");
  EXPECT_TRUE(openBytes(nativeRecord(0xC001, longsOf({1})) + rest));
  EXPECT_EQ(plain(), "a");
}

}  // namespace
}  // namespace richtext
