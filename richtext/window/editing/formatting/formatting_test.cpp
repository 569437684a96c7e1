// Tests the messages that format characters, paragraphs and the page.
#include <gtest/gtest.h>

#include "richtext/layout/pieces.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using namespace platform;

class TextFormat : public EngineFixture {
 public:
  // Describes the character at a place, as in "Arial 48 1 0": face, quarter points, style and color index.
  std::string formatAt(int column, int line) {
    const Editor& editor = engine().editor;
    const Position place = editor.text().position({column, line});
    const CharFormat format = editor.text()[place.paragraph].runAt(place.offset).format;
    const FontEntry& font = editor.document.tables.fontOf(format);
    return font.face() + " " + std::to_string(font.size) + " " + std::to_string(format.style) + " " + std::to_string(format.color);
  }

  // Lists the caret's stops as kind:position.
  std::string tabs() {
    TabList list;
    send(window, msg::tabs, &list);
    std::string text;
    for (const TabStop& stop : list) text += (text.empty() ? "" : " ") + std::to_string(stop.kind) + ":" + std::to_string(stop.position);
    return text;
  }
};

TEST_F(TextFormat, FontChangesLeaveTheOtherPropertiesAlone) {
  const FontDescription arial{.size = 48, .font = {.weight = FW_BOLD, .faceName = "Arial"}, .color = makeColor(255, 0, 0)};
  const std::string red = std::to_string(findColor(defaultColors(), arial.color));
  struct Case {
    int flags;
    std::string format;
  };
  const Case cases[] = {
      {changeFace, "Arial 40 4 0"},
      {changeSize, "Courier New 48 4 0"},
      {changeStyle, "Courier New 40 1 0"},
      {changeColor, "Courier New 40 4 " + red},
      {changeFace | changeSize | changeStyle | changeColor, "Arial 48 1 " + red},
  };
  for (const auto& [flags, format] : cases) {
    setText("abc\ndef");
    send(window, msg::selectAll);
    send(window, msg::setStyleAndColor, italic, -1);
    send(window, msg::goTo, 1, 0);
    send(window, msg::select, 0, 1);
    takeNotifications();

    EXPECT_TRUE(send(window, msg::setFont, flags | quarterPoints, &arial));
    EXPECT_EQ(takeNotifications(), "faceChanged formatChanged");
    EXPECT_EQ(formatAt(0, 0), "Courier New 40 4 0");
    EXPECT_EQ(formatAt(2, 0), format);
    EXPECT_EQ(formatAt(0, 1), "Courier New 40 4 0");
  }
  EXPECT_FALSE(send(window, msg::setFont, quarterPoints, &arial));
}

TEST_F(TextFormat, ADescriptionNeedsNeitherAFaceNorASize) {
  setText("abc");
  send(window, msg::selectAll);
  const FontDescription nameless{.size = 48};
  EXPECT_TRUE(send(window, msg::setFont, changeFace | changeSize, &nameless));
  EXPECT_EQ(formatAt(1, 0), "Courier New 48 0 0");

  // The default height of a line is 16 pixels.
  const FontDescription sizeless{.font = {.faceName = "Arial"}};
  EXPECT_TRUE(send(window, msg::setFont, changeFace | changeSize, &sizeless));
  EXPECT_NEAR(engine().editor.text().line(0).line->height(), 16, 1);
}

TEST_F(TextFormat, WithoutASelectionTheNextCharactersGetTheFormat) {
  setText("ab");
  send(window, msg::goTo, 1, 0);
  send(window, msg::setStyleAndColor, bold | subscript | superscript, 0x123456);
  send(window, msg::insertText, 0, "x");
  EXPECT_EQ(formatAt(1, 0), "Courier New 40 17 0");
  EXPECT_EQ(formatAt(2, 0), "Courier New 40 0 0");

  send(window, msg::goToEnd);
  send(window, msg::setStyleAndColor, bold, -1);
  for (const char* text : {"\r", "next line"}) send(window, msg::insertText, 0, text);
  EXPECT_EQ(formatAt(0, 1), "Courier New 40 1 0");

  for (const int charSet : {238, 204}) window.sendMessage(WM_INPUTLANGCHANGE, charSet);
  EXPECT_EQ(Font::fromHandle(window.sendMessage(WM_GETFONT)).logFont().faceName, "Courier New CYR");
}

TEST_F(TextFormat, DefaultFontChangesAllTextThatHasIt) {
  window.setWindowText("text");
  const int heightBefore = engine().editor.text().line(0).line->height();
  window.sendMessage(WM_SETFONT, Font(LogFont{.height = -32, .faceName = "Arial"}).handle(), true);
  EXPECT_EQ(formatAt(0, 0), "Arial 96 0 0");
  EXPECT_GT(engine().editor.text().line(0).line->height(), 2 * heightBefore);
}

TEST_F(TextFormat, SelectionThatEndsAtALineStartLeavesThatLineOut) {
  setText("a\nb\nc");
  EXPECT_FALSE(send(window, msg::selectedLinesEditable, false));
  send(window, msg::select, 0, 2);
  send(window, msg::setAlignment, Alignment::centered);
  send(window, msg::setSpacing, Spacing::twice);
  EXPECT_TRUE(send(window, msg::selectedLinesEditable, false));
  for (const int line : {1, 2}) {
    send(window, msg::goTo, 0, line);
    EXPECT_EQ(send(window, msg::alignment), line == 1 ? Alignment::centered : Alignment::left);
    EXPECT_EQ(send(window, msg::spacing), line == 1 ? Spacing::twice : Spacing::single);
    EXPECT_EQ(send(window, msg::lineEditable.isOn), line == 2);
  }
}

TEST_F(TextFormat, OnlyAnotherFormatOfAParagraphModifiesTheDocument) {
  const struct {
    const char* what;
    std::function<void()> change;
  } cases[] = {
      {"alignment", [&] { send(window, msg::setAlignment, Alignment::centered); }},
      {"line spacing", [&] { send(window, msg::setSpacing, Spacing::twice); }},
      {"tab stop", [&] { send(window, msg::addTab, TabStop::left, 2540); }},
  };
  for (const auto& [what, change] : cases) {
    SCOPED_TRACE(what);
    const auto modifies = [&] {
      send(window, msg::modified.set, false);
      takeNotifications();
      change();
      const bool isModified = send(window, msg::modified.isOn);
      EXPECT_EQ(takeNotifications().starts_with("changed "), isModified);
      return isModified;
    };
    setText("a\nb");
    send(window, msg::goTo, 0, 1);
    EXPECT_TRUE(modifies());
    EXPECT_FALSE(modifies());
    send(window, msg::selectAll);
    EXPECT_TRUE(modifies()) << "of the other paragraph";
  }
}

TEST_F(TextFormat, RulerEditsTabsAndIndents) {
  setText("a\tb\nc");
  send(window, msg::setTextWidth, 10160);
  send(window, msg::selectAll);
  EXPECT_EQ(send(window, msg::addTab, TabStop::right, 2540), 600);
  EXPECT_EQ(send(window, msg::addTab, TabStop::left, 2540), noTabPosition);

  MarkerMove tab{.position = 5080, .device = 600};
  send(window, msg::moveTab, &tab);
  EXPECT_EQ(tab.position, 1200);
  MarkerMove first{.position = 254, .kind = TabStop::firstIndent};
  send(window, msg::moveIndent, &first);
  MarkerMove left{.position = 1270, .kind = TabStop::leftIndent};
  send(window, msg::moveIndent, &left);
  EXPECT_EQ(left.device, 360);

  send(window, msg::goTo, 0, 1);
  EXPECT_EQ(tabs(), "6:1270 9:1524 1:5080 7:10160");
  send(window, msg::setUnits, 1000);
  EXPECT_TRUE(send(window, msg::removeTab, 1200));
  EXPECT_FALSE(send(window, msg::removeTab, 300));
  EXPECT_EQ(tabs(), "6:500 9:600 7:4000");
}

TEST_F(TextFormat, UndoBringsStopsBackInTheCurrentUnit) {
  setText("a\nb");
  send(window, msg::addTab, TabStop::left, 2540);
  person.press(VK_END);
  person.press(VK_DELETE);
  send(window, msg::setUnits, 1000);
  send(window, msg::undo);
  EXPECT_TRUE(tabs().ends_with(" 0:1000")) << tabs();
}

TEST_F(TextFormat, NumberingAreaPutsItsMarksBeforeTheParagraph) {
  setText("item");
  const TabList list{{.position = 2000, .kind = TabStop::areaEnd}, {.position = 500, .kind = TabStop::areaStart}};
  for (int count = 0; count < 2; count++) send(window, msg::setTabs, &list);
  EXPECT_EQ(lines()[0], "\2\3item");
  EXPECT_EQ(send(window, msg::addTab, TabStop::left, 1000), noTabPosition);
}

TEST_F(TextFormat, PageSettingsReachThePanesAndRewrapTheText) {
  setText("the quick brown fox jumps over well-known dogs");
  send(window, msg::setTextWidth, 4235);
  EXPECT_EQ(lines().size(), 3u);
  EXPECT_FALSE(send(window, msg::modified.isOn));

  send(window, msg::setLeftTopMargins, {2000, 3000});
  send(window, msg::setRightBottomMargins, {1000, 1500});
  EXPECT_EQ(lines().size(), 1u);
  EXPECT_EQ(send(engine().panes.footer, msg::rightBottomMargins), (Pair{1000, 1500}));
  EXPECT_TRUE(send(window, msg::modified.isOn));

  send(window, msg::setTextWidth, 0);
  EXPECT_EQ(send(engine().panes.header, msg::textWidth), send(window, msg::textWidth));

  send(window, msg::setTextWidth, 21000);
  send(window, msg::setUnits, 1000);
  EXPECT_EQ(send(window, msg::textWidth), 8267);
}

// In this font the characters are wider on the screen than on paper.
TEST_F(TextFormat, LinesThatAreAsWideAsTheWindowFitThere) {
  setText(std::string(200, 'x'));
  send(window, msg::selectAll);
  const FontDescription courier{.size = 12 * quartersPerPoint};
  send(window, msg::setFont, quarterPoints | changeSize, &courier);
  send(window, msg::setTextWidth, 0);
  EXPECT_LE(widestLine(engine().editor.document, engine().editor.options), engine().view.size.cx);
}

TEST_F(TextFormat, TextMayEndAtARightTabOnTheEdgeOfTheWindow) {
  open(defaultStyle, {400, 300});
  setText("total\t12.50");
  send(window, msg::setTextWidth, 0);
  send(window, msg::addTab, TabStop::right, send(window, msg::textWidth));
  EXPECT_EQ(lines().size(), 1u);
}

TEST_F(TextFormat, OnlyTheSixTextsOfTheInformationCanBeSet) {
  DocumentInfo info;
  info.items[DocumentInfo::title] = "News";
  send(window, msg::setInfo, &info);
  send(window, msg::info, &info);
  EXPECT_EQ(info.items[DocumentInfo::title], "News");
  EXPECT_TRUE(info.items[DocumentInfo::created]);
  EXPECT_EQ(info.revision, 1u);
}

}  // namespace
}  // namespace richtext
