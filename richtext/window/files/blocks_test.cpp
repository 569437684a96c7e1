// Formatted text on the clipboard and in blocks of all versions.
#include <gtest/gtest.h>

#include <iterator>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

class NativeBlocks : public FileFixture {
 public:
  Blocks copy(Position from, Position to) {
    editor().select(from, to);
    Blocks blocks;
    EXPECT_EQ(send(window, msg::selectedBlocks, &blocks), &blocks);
    return blocks;
  }

  // Returns a block of a printer with 300 pixels per inch. It has one font, and black and the sixth color of a new document.
  static std::string blockOf(Version version, int lineCount, const std::string& lines, int insertionMode = 2) {
    std::string block = longsOf({0x7FFF, lineCount}) + versionBytes(version) + longsOf({insertionMode});
    if (version >= Version{2, 1}) block += longsOf({0});
    block += longsOf({300, 300, 0, 0, 0, 0, 0, 1, 48}) + platform::LogFont{.faceName = "Arial"}.toBytes();
    return block + longsOf({0, 2, 0, defaultColors()[5]}) + lines;
  }

  static std::string lineHead(Version version, unsigned flags) {
    return wordsOf({1, 0, 0, int(flags)}) + (version < Version{1, 14} ? "" : bytesOf({2, headingLine}));
  }

  static std::string lastRun(Version version, int type) {
    return wordsOf({0, 0}) + (version < Version{1, 13} ? bytesOf({type}) : wordsOf({type})) + wordsOf({1, 0x0100, 0});
  }
};

TEST_F(NativeBlocks, BytesOfASmallSelection) {
  setText("one\ntwo\nthree");
  editor().changeMarks(0, 1, [](Marks& marks) { marks.pageBreak = true; });
  const Blocks blocks = copy({0, 1}, {2, 2});
  EXPECT_EQ(blocks.text, "ne\r\ntwo\r\n\fth");
  EXPECT_TRUE(blocks.native.starts_with(longsOf({0x7FFF, 3, engineVersion, 2, 0, 600, 600})));

  const auto lineOf = [&](int number, int length, int flags) {
    const Line& line = *text().line(number).line;
    return wordsOf({length, line.ascent, line.descent, flags, 0, 0, 0, 0, length, 0, 1});
  };
  EXPECT_EQ(blocks.native.substr(14 * 4 + 2 * 68 + 16 * 4), lineOf(0, 2, 0x14) + lineOf(1, 3, 0x34) + lineOf(2, 2, 0x0C));
}

TEST_F(NativeBlocks, AnyStretchComesBackAndIsOneUndoStep) {
  platform::forEachSeed(40, [&](platform::RandomSource& random) {
    const platform::ScopedCodePage codePage(random.oneIn(2) ? 1252 : 932);
    open();
    fillWithEverything(random.oneIn(8) ? 70'000 : 0);
    const auto anyPlace = [&] { return editor().text().position({random.between(0, 12), random.between(0, text().totals().lines - 1)}); };
    editor().select(anyPlace(), anyPlace());
    const Range range = editor().selection().range();
    if (!range.hasBytes()) return;

    const std::string copied = describeRuns(editor().document, range);
    const Fragment paragraphs = text().copy(range);
    window.sendMessage(platform::WM_COPY);
    random.oneIn(2) ? open() : editor().moveCaret(anyPlace());
    const std::string before = describeRuns(editor().document, text().all());
    const int first = editor().selection().caret.paragraph;

    window.sendMessage(platform::WM_PASTE);
    const Range pasted = editor().undoList.at(0)->inserted;
    EXPECT_EQ(describeRuns(editor().document, pasted), copied);
    EXPECT_FALSE((Range{editor().selection().caret, pasted.from}.hasBytes()));
    for (int index = 1; index + 1 < std::ssize(paragraphs); index++) EXPECT_EQ(text()[first + index].format, paragraphs[index].format);

    EXPECT_TRUE(send(window, msg::undo, 0));
    EXPECT_EQ(describeRuns(editor().document, text().all()), before);
  });
}

TEST_F(NativeBlocks, JoinedTextKeepsItsAlignment) {
  setText("one\ntwo\nthree");
  send(window, msg::selectAll);
  send(window, msg::setAlignment, Alignment::right);
  const Blocks blocks = copy({}, text().end());
  const auto alignments = [&] { return std::vector{text()[0].format.alignment, text()[1].format.alignment, text()[2].format.alignment}; };

  setText("ab");
  editor().select({0, 1}, {0, 1});
  EXPECT_TRUE(paste(blocks));
  EXPECT_EQ(alignments(), (std::vector{Alignment::left, Alignment::right, Alignment::left}));

  setText("replaced");
  send(window, msg::selectAll);
  EXPECT_TRUE(paste(blocks));
  EXPECT_EQ(plain(), "one\r\ntwo\r\nthree");
  EXPECT_EQ(alignments(), std::vector(3, Alignment::right));
  send(window, msg::undo, 1);
  EXPECT_EQ(plain(), "replaced");
  EXPECT_EQ(text()[0].format.alignment, Alignment::left);
}

TEST_F(NativeBlocks, OtherProgramsReceiveTheValuesOfCopiedFields) {
  const std::string letter = R"({\rtf1 Dear {\field{\*\fldinst name}{\fldrslt Ida}}, you owe {\field{\*\fldinst debt}{\fldrslt 120.50}}.})";
  ASSERT_TRUE(send(window, msg::insertRtf, &letter));
  const std::string copied = describeRuns(editor().document, text().all());
  send(window, msg::selectAll);
  window.sendMessage(platform::WM_COPY);
  EXPECT_EQ(platform::getClipboardData(platform::CF_TEXT), "Dear Ida, you owe 120.50.");

  window.sendMessage(platform::WM_PASTE);
  EXPECT_EQ(describeRuns(editor().document, text().all()), copied);

  // The other program has changed the text.
  platform::setClipboardData({{platform::CF_TEXT, "Dear Bob"}});
  send(window, msg::selectAll);
  window.sendMessage(platform::WM_PASTE);
  EXPECT_EQ(plain(), "Dear Bob");
}

TEST_F(NativeBlocks, LettersThatTheCodePageLacksArePastedOnlyWithTheirFont) {
  const std::string letter = R"({\rtf1{\fonttbl{\f0\fcharset238 Arial CE;}}\f0 Dvo\'f8\'e1k})";
  ASSERT_TRUE(send(window, msg::insertRtf, &letter));
  const std::string copied = describeRuns(editor().document, text().all());
  send(window, msg::selectAll);
  window.sendMessage(platform::WM_COPY);
  EXPECT_EQ(platform::getClipboardData(platform::CF_TEXT), "Dvo?\xE1k");
  EXPECT_EQ(platform::textToPaste(), std::nullopt);

  window.sendMessage(platform::WM_PASTE);
  EXPECT_EQ(describeRuns(editor().document, text().all()), copied);

  // The other letters are pasted anywhere.
  send(window, msg::goTo, 4, 0);
  send(window, msg::select, 2, 0);
  window.sendMessage(platform::WM_COPY);
  EXPECT_EQ(platform::textToPaste(), "\xE1k");
}

TEST_F(NativeBlocks, MessagesForHeldPicturesTheClipboardAndTextAlone) {
  Blocks blocks;
  EXPECT_EQ(send(window, msg::selectedBlocks, &blocks), nullptr);
  EXPECT_EQ(takeErrors(), "nothingSelected");

  const platform::Bitmap bitmap(4, 4);
  send(window, msg::insertBitmap, &bitmap);
  ASSERT_TRUE(send(window, msg::selectedBlocks, &blocks));
  EXPECT_TRUE(send(window, msg::insertBlocks, false, &blocks));
  EXPECT_TRUE(runAt(0, 0).picture() && runAt(0, 1).picture());
  EXPECT_FALSE(send(window, msg::canUndo));

  setText("word");
  const Blocks word = copy({}, text().end());
  window.sendMessage(platform::WM_CUT);
  EXPECT_EQ(send(window, msg::clipboardBlocks, &blocks)->native, word.native);
  EXPECT_EQ(platform::getClipboardData(platform::registerClipboardFormat("Scrivane")), word.native);
  EXPECT_TRUE(paste({"a\r\nb", ""}));
  EXPECT_EQ(plain(), "a\r\nb");

  send(window, msg::lineEditable.set, false);
  EXPECT_TRUE(paste(word));
  EXPECT_EQ(plain(), "a\r\nb");
}

TEST_F(NativeBlocks, CutDeletesNothingIfTheParentMovesTheCaretMeanwhile) {
  setText("one\ntwo");
  editor().select({0, 0}, {0, 2});
  onNotification = [&](Notification notification) {
    if (notification == Notification::status) send(window, msg::goTo, 0, 1);
    return 0;
  };
  window.sendMessage(platform::WM_CUT);
  EXPECT_EQ(plain(), "one\r\ntwo");
}

TEST_F(NativeBlocks, ThresholdsOfOldVersions) {
  for (const Version version : {Version{1, 11},
                                {1, 12},
                                {1, 13},
                                {1, 14},
                                {1, 15},
                                {1, 19},
                                {1, 20},
                                {1, 21},
                                {1, 22},
                                {1, 24},
                                {1, 25},
                                {1, 27},
                                {1, 28},
                                {1, 90},
                                {1, 91},
                                {2, 0},
                                {2, 1}}) {
    SCOPED_TRACE(version.majorNumber * 100 + version.minorNumber);
    const auto since = [&](Version threshold, const std::string& bytes, const std::string& former = "") {
      return version >= threshold ? bytes : former;
    };
    std::string lines = lineHead(version, 0x7094) + wordsOf({1}) + since({1, 91}, longsOf({300, 2540}), wordsOf({300})) + wordsOf({0});
    lines += since({2, 1}, longsOf({2}) + "hi") + lastRun(version, textRun);
    lines += lineHead(version, 0x14) + lastRun(version, 11) + wordsOf({0, 0, 100, 3}) + char(visible);
    lines += since({1, 14}, bytesOf({0, 1})) + since({1, 15}, bytesOf({9}));
    lines += lineHead(version, 0x0C) + lastRun(version, pictureRun) + wordsOf({0, 0, 9, 8, 0, 1, 0, 2, 2, 0, 0, int(Scaling::fitted)});
    lines += since({1, 28}, std::string(24, '\0')) + since({1, 21}, longsOf({0}) + platform::fourPixelDib(), oldBitmapBytes());

    setText("");
    ASSERT_TRUE(paste({"a\r\nown\r\n\4", blockOf(version, 3, lines, 1)}));
    EXPECT_EQ(plain(), "a\r\nown\r\n");
    const Marks& marks = text().line(0).line->marks;
    EXPECT_EQ(marks.locked, version >= (Version{1, 12}));
    EXPECT_EQ(marks.unprinted, version >= (Version{1, 25}));
    EXPECT_EQ(marks.kind == headingLine && marks.level == 2 && *marks.attached == "hi", version >= (Version{2, 1}));
    EXPECT_EQ(runAt(0, 0).format.color, version >= (Version{1, 20}) ? 5 : 1);
    EXPECT_EQ(*text()[0].format.tabs, (TabList{{600, 2540, TabStop::left}}));
    EXPECT_EQ(runAt(1, 0).field()->width, 200);
    EXPECT_EQ(runAt(2, 0).picture()->scaling, version >= (Version{1, 22}) ? Scaling::fitted : Scaling::natural);
  }
}

TEST_F(NativeBlocks, PageBreakWithoutItsByteSkipsNoCharacter) {
  const Version version{4, 0};
  const std::string lines = lineHead(version, 0x34) + lastRun(version, textRun) + lineHead(version, 0x0C) + lastRun(version, textRun);
  ASSERT_TRUE(paste({"a\r\nb", blockOf(version, 2, lines)}));
  EXPECT_EQ(plain(), "a\r\nb");
}

TEST_F(NativeBlocks, OlderFormAndItsDrawingInThePresentForm) {
  ASSERT_TRUE(paste(sampleOlderBlocks()));
  EXPECT_EQ(plain(), "onecity\r\ntwo");
  EXPECT_EQ(caret(), LinePosition{});
  EXPECT_EQ(fontAt(0, 0).face() + std::to_string(fontAt(0, 0).size), "Arial48");
  EXPECT_EQ(fontAt(0, 0).style, italic);
  EXPECT_EQ(runAt(0, 0).format.color, 5);
  EXPECT_EQ(text()[0].format.tabs->size(), 2u);
  EXPECT_EQ(runAt(0, 4).drawing()->box, (Box{25, 16, 2}));
  EXPECT_EQ(runAt(0, 4).drawing()->segments.at(0).to, (Point{30, 40}));

  // The last line gives its tab list to the paragraph in which it ends.
  EXPECT_EQ(text()[1].format.tabs, nullptr);
  const std::string noFonts(244, '\0');
  const std::string line = wordsOf({1, 0, 0x94, 1, 600, TabStop::right}) + bytesOf({0, 0, 0, 0, textRun, 0, 0, 1, 0});
  const Blocks oneLine{"x", wordsOf({0}) + longsOf({1, 0}) + noFonts + line};
  send(window, msg::goTo, 0, 1);
  EXPECT_TRUE(paste(oneLine));
  EXPECT_EQ(plain(), "onecity\r\nxtwo");
  EXPECT_EQ(*text()[1].format.tabs, (TabList{{600, 2540, TabStop::right}}));

  editor().insert(objectFragment(Drawing{.box = {7, 7, 0}}, embeddedRun, {}), UndoKind::none);
  const std::string before = describeRuns(editor().document, text().all());
  EXPECT_TRUE(paste(copy({}, text().end())));
  EXPECT_EQ(describeRuns(editor().document, text().all()), before);
}

}  // namespace
}  // namespace richtext
