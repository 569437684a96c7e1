#include "richtext/control/operations/bars.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string>

#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "richtext/control/operations/attributes.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/panes.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/dialogsteps.h"
#include "richtext/control/tools/fontboxes.h"
#include "richtext/control/tools/tools.h"

namespace richtext::control {
namespace {

using namespace platform;

class Bars : public ControlFixture {
 public:
  Bars() {
    RtcCreateParams params = defaultParams();
    for (int* option : {&params.toolBar, &params.rulerBar, &params.tabBar, &params.hScrollBar}) *option = 1;
    open(params, {640, 240});
    setText("first line\rsecond\tline");
  }

  Window iconBar() const { return window.getDlgItem(iconBarId); }
  Window tabBar() const { return window.getDlgItem(tabBarId); }
  FontDescription font() const { return describedFontAtCaret(control()).description; }

  void clickButton(IconBarChild id, int column, int columns, int row = 0, int rows = 1) {
    const Window group = iconBar().getDlgItem(id);
    const Rect area = group.getClientRect();
    person.click(group, {area.right * (2 * column + 1) / (2 * columns), area.bottom * (2 * row + 1) / (2 * rows)});
  }

  // Returns only the tab stops.
  std::string tabStops() const {
    TabList stops;
    send(engine, msg::tabs, &stops);
    std::string text;
    for (const TabStop& stop : stops) {
      if (stop.kind <= TabStop::centered) text += std::to_string(stop.kind) + ":" + std::to_string(stop.position) + " ";
    }
    return text;
  }
};

TEST_F(Bars, ButtonsFormatTheTextAndFollowTheCaret) {
  person.press(VK_END, MK_SHIFT);
  int style = 0;
  for (int column = 0; const Style flag : {bold, italic, underline, strikeOut}) {
    clickButton(styleGroupId, column++, 4);
    EXPECT_EQ(send(engine, msg::style), style |= flag);
  }
  clickButton(baselineGroupId, 0, 1, 0, 2);
  EXPECT_EQ(send(engine, msg::style), style | superscript);
  clickButton(baselineGroupId, 0, 1, 1, 2);
  EXPECT_EQ(send(engine, msg::style), style | subscript);
  for (int column = 4; const Alignment alignment : {Alignment::justified, Alignment::right, Alignment::centered}) {
    clickButton(alignmentGroupId, --column, 4);
    EXPECT_EQ(send(engine, msg::alignment), alignment);
  }
  clickButton(spacingGroupId, 2, 3);
  EXPECT_EQ(send(engine, msg::spacing), Spacing::twice);
  clickButton(marksButtonId, 0, 1);
  EXPECT_TRUE(send(engine, msg::showsMarks.isOn) && send(engine, msg::showsSpaces.isOn) && send(engine, msg::showsTabs.isOn));
  EXPECT_EQ(getFocus(), engine);
  picture(window, "bars-pressed");

  send(engine, msg::goTo, 3, 1);
  EXPECT_EQ(send(iconBar(), iconbar::style), 0);
  EXPECT_EQ(send(iconBar(), iconbar::alignment), Alignment::left);
  EXPECT_EQ(send(iconBar(), iconbar::spacing), Spacing::single);
  person.press(VK_UP);
  EXPECT_EQ(send(iconBar(), iconbar::style), style | subscript);
  EXPECT_EQ(send(iconBar(), iconbar::alignment), Alignment::centered);

  // The bars are made anew after a preview.
  showPreview(control(), true);
  showPreview(control(), false);
  EXPECT_EQ(send(iconBar(), iconbar::spacing), send(engine, msg::spacing));
  EXPECT_TRUE(send(iconBar(), iconbar::showsMarks.isOn));
}

TEST_F(Bars, ShowTheMarksSwitchAndTheDefaultTabStops) {
  call(rtc_attrReturnsVisibleSet, {true});
  EXPECT_TRUE(send(iconBar(), iconbar::showsMarks.isOn));

  EXPECT_EQ(send(tabBar(), tabbar::defaultInterval), 500);
  picture(window, "bars-default-tabs");
  send(engine, msg::setDefaultTab, 750);
  EXPECT_EQ(send(tabBar(), tabbar::defaultInterval), 750);
  call(rtcPasteRTF, {"{\\rtf1\\deftab1440 x}"});
  EXPECT_EQ(send(tabBar(), tabbar::defaultInterval), 1000);

  const std::string path = std::string(std::getenv("VANTILE_DATA")) + "/tabs.rtf";
  FileWriter file(path);
  ASSERT_TRUE(file.write("{\\rtf1\\deftab720 y}") && file.commit());
  EXPECT_EQ(call(rtcInsertDocument, {path, false}), "1");
  EXPECT_EQ(send(tabBar(), tabbar::defaultInterval), 500);
  call(rtc_attrUnitSet, {RTC_UNIT_CENTIMETER});
  EXPECT_EQ(send(tabBar(), tabbar::defaultInterval), 1270);
}

TEST_F(Bars, ColorButtonAsksForTheColor) {
  person.press(VK_END, MK_SHIFT);
  const auto pick = [&](int index, int button) {
    person.onNextModal([&](Window dialog) {
      person.click(dialog.getDlgItem(602), colorCell(dialog.getDlgItem(602), index));
      picture(dialog, "dialog-color");
      clickItem(person, dialog, button);
    });
    clickButton(colorButtonId, 0, 1);
  };
  pick(9, IDOK);
  EXPECT_EQ(font().color, 0x7F0000u);
  pick(0, IDCANCEL);
  EXPECT_EQ(font().color, 0x7F0000u);
  EXPECT_EQ(send(iconBar(), iconbar::color), 0x7F0000u);
}

TEST_F(Bars, BoxesSetTheFontAndKeepTheirKeysFromTheText) {
  const int plainSize = font().size;
  const std::string plainFace = font().font.faceName;
  person.press(VK_END, MK_SHIFT);
  chooseItem(person, iconBar(), faceBoxId, "Courier New");
  chooseItem(person, iconBar(), sizeBoxId, "18");
  EXPECT_EQ(font().font.faceName, "Courier New");
  EXPECT_EQ(font().size, 72);

  typeInto(person, iconBar(), faceBoxId, "Arial\r");
  typeInto(person, iconBar(), sizeBoxId, "10.3\r");
  EXPECT_EQ(font().font.faceName, "Arial");
  EXPECT_EQ(font().size, 41);
  EXPECT_EQ(itemText(iconBar(), sizeBoxId), "10.25");

  typeInto(person, iconBar(), sizeBoxId, "200\r");
  EXPECT_EQ(person.beeps, 1);
  typeInto(person, iconBar(), sizeBoxId, "12");
  person.press(VK_DOWN);
  person.press(VK_DOWN);
  EXPECT_EQ(font().size, 41);
  person.press(VK_F4);
  person.press(VK_DOWN);
  person.press(VK_RETURN);
  EXPECT_EQ(font().size, 40);
  EXPECT_EQ(text(), "first line\r\nsecond\tline");

  person.click(iconBar().getDlgItem(faceBoxId), {110, 8});
  picture(iconBar().getDlgItem(faceBoxId).children().back(), "bars-faces");
  send(iconBar(), iconbar::closeLists);
  send(engine, msg::goTo, 3, 1);
  EXPECT_EQ(itemText(iconBar(), faceBoxId), plainFace);
  EXPECT_EQ(itemText(iconBar(), sizeBoxId), std::to_string(plainSize / 4));
}

TEST_F(Bars, ChoosingTheShownFontGivesItToTheWholeSelection) {
  person.press(VK_END, MK_SHIFT);
  chooseItem(person, iconBar(), faceBoxId, "Courier New");
  chooseItem(person, iconBar(), sizeBoxId, "18");

  person.press('A', MK_CONTROL);
  ASSERT_EQ(itemText(iconBar(), sizeBoxId), "18");
  chooseItem(person, iconBar(), faceBoxId, "Courier New");
  chooseItem(person, iconBar(), sizeBoxId, "18");
  send(engine, msg::goToEnd);
  EXPECT_EQ(itemText(iconBar(), faceBoxId), "Courier New");
  EXPECT_EQ(itemText(iconBar(), sizeBoxId), "18");
}

TEST_F(Bars, TabStopsAreAddedMovedAndRemoved) {
  send(engine, msg::goTo, 0, 1);
  person.click(tabBar(), {textMargin + 100, 8});
  EXPECT_EQ(tabStops(), "0:1062 ");
  for (int kind = 1; kind < 4; kind++) {
    clickButton(tabKindGroupId, kind % 2, 2, kind / 2, 2);
    person.click(tabBar(), {textMargin + 96 + 96 * kind, 8});
  }
  EXPECT_EQ(tabStops(), "0:1062 1:2000 2:3000 3:4000 ");
  picture(window, "bars-tabs");

  person.drag(tabBar(), {textMargin + 101, 8}, {textMargin + 240, 8});
  EXPECT_EQ(tabStops(), "1:2000 0:2500 2:3000 3:4000 ");
  person.drag(tabBar(), {textMargin + 240, 8}, {textMargin + 290, 8});
  EXPECT_EQ(tabStops(), "1:2000 0:2500 2:3000 3:4000 ") << "a stop bounces off another";
  person.drag(tabBar(), {textMargin + 240, 8}, {textMargin + 240, 60});
  EXPECT_EQ(tabStops(), "1:2000 2:3000 3:4000 ");

  // With the right button a marker does not snap, and keeps its distance from the pointer.
  person.moveTo(tabBar(), {textMargin + 194, 8});
  person.mouseButton(true, VK_RBUTTON);
  person.moveTo(tabBar(), {textMargin + 102, 8});
  person.moveTo(tabBar(), {-30, 8});
  person.mouseButton(false, VK_RBUTTON);
  EXPECT_EQ(tabStops(), "1:1041 2:3000 3:4000 ");

  // The first paragraph has no stops, so a click at the place of one adds it there.
  person.press(VK_UP);
  person.click(tabBar(), {textMargin + 288, 8});
  EXPECT_EQ(tabStops(), "3:3000 ");
}

TEST_F(Bars, IndentsAreDragged) {
  person.drag(tabBar(), {textMargin + 2, 3}, {textMargin + 48, 3});
  EXPECT_TRUE(stopsText(engine).starts_with("6:0 9:500 7:")) << stopsText(engine);
  person.drag(tabBar(), {textMargin + 2, 11}, {textMargin + 96, 40});
  EXPECT_TRUE(stopsText(engine).starts_with("6:1000 9:1500 7:")) << stopsText(engine);
  const int rightEdge = send(tabBar(), tabbar::rightIndent)->position * 96 / 1000;
  person.drag(tabBar(), {textMargin + rightEdge - 3, 8}, {textMargin + 480, 8});
  EXPECT_EQ(stopsText(engine), "6:1000 9:1500 7:5000");
  picture(window, "bars-indents");
}

TEST_F(Bars, IndentsKeepTheTextOnThePaper) {
  window.moveWindow(0, 0, 1200, 240);
  for (const int row : {3, 11}) person.drag(tabBar(), {textMargin + 2, row}, {textMargin + 800, row});
  EXPECT_TRUE(stopsText(engine).starts_with("6:0 9:0 ")) << stopsText(engine);
  EXPECT_EQ(person.beeps, 2);

  // The first line hangs out to the left of the others, and may not leave the text area with them.
  person.drag(tabBar(), {textMargin + 2, 11}, {textMargin + 96, 11});
  person.drag(tabBar(), {textMargin + 98, 3}, {textMargin + 48, 3});
  person.drag(tabBar(), {textMargin + 98, 11}, {textMargin, 11});
  EXPECT_TRUE(stopsText(engine).starts_with("9:500 6:1000 ")) << stopsText(engine);
  EXPECT_EQ(send(tabBar(), tabbar::leftIndent)->position, 1000);
}

TEST_F(Bars, FollowScrollingTheUnitAndTheHeader) {
  send(engine, msg::setTextWidth, 12000);
  const Color majorTick = picture(window.getDlgItem(rulerId), "ruler").getPixel({textMargin + 96, 4});
  engine.sendMessage(WM_HSCROLL, makeParam(SB_THUMBPOSITION, 50));
  ASSERT_EQ(send(engine, msg::scrollX), 50);
  EXPECT_EQ(majorTick, blackColor);
  EXPECT_EQ(picture(window.getDlgItem(rulerId), "ruler").getPixel({textMargin + 46, 4}), blackColor);
  person.click(tabBar(), {textMargin + 46, 8});
  EXPECT_EQ(tabStops(), "0:1000 ");

  showHeaderAndFooter(control(), true);
  const Window header = panesOf(control()).header;
  EXPECT_EQ(send(tabBar(), tabbar::origin), -textMargin);
  header.sendMessage(WM_HSCROLL, makeParam(SB_THUMBPOSITION, 20));
  EXPECT_EQ(send(tabBar(), tabbar::origin), 20 - textMargin);
  person.click(tabBar(), {textMargin + 172, 8});
  EXPECT_EQ(tabStops(), "0:2000 ");
  person.drag(tabBar(), {textMargin + 192 - send(header, msg::scrollX), 8}, {textMargin + 200, 60});
  EXPECT_EQ(tabStops(), "");
  person.press('B', MK_CONTROL);
  person.type("x");
  EXPECT_EQ(send(iconBar(), iconbar::style), bold);
  clickButton(styleGroupId, 1, 4);
  EXPECT_EQ(send(header, msg::style), bold | italic);
  EXPECT_EQ(getFocus(), header);
  showHeaderAndFooter(control(), false);
  EXPECT_EQ(send(iconBar(), iconbar::style), 0);
  EXPECT_EQ(send(tabBar(), tabbar::origin), send(engine, msg::scrollX) - textMargin);

  RtcCreateParams params = defaultParams();
  params.tabBar = params.rulerBar = 1;
  params.unitsPerInch = RTC_UNIT_CENTIMETER;
  open(params);
  person.click(tabBar(), {textMargin + 100, 8});
  EXPECT_EQ(tabStops(), "0:2750 ");
  picture(window, "bars-metric");
}

TEST_F(Bars, ShowTheHeaderAfterItsWindowWasResized) {
  send(engine, msg::goTo, 0, 1);
  clickButton(alignmentGroupId, 2, 4);
  showHeaderAndFooter(control(), true);
  window.moveWindow(0, 0, 600, 220);
  EXPECT_EQ(send(iconBar(), iconbar::alignment), Alignment::left);
}

TEST_F(Bars, ChangeNothingWhileDisplayOnly) {
  attributeNamed("DisplayOnly").write(control(), std::int64_t(1));
  clickButton(alignmentGroupId, 2, 4);
  person.click(tabBar(), {100, 8});
  person.doubleClick(window.getDlgItem(rulerId), {50, 8});
  EXPECT_EQ(send(iconBar(), iconbar::alignment), Alignment::left);
  EXPECT_EQ(tabStops(), "");
  EXPECT_FALSE(send(engine, msg::modified.isOn));
  EXPECT_TRUE(person.modals.empty());
}

TEST_F(Bars, AgreeWithTheEngineAfterRandomInput) {
  constexpr int keys[] = {VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_HOME, VK_END, VK_RETURN, VK_BACK, VK_TAB};
  constexpr int shortcuts[] = {'B', 'I', 'E', 'L', '2', '1', 'Z', VK_OEM_PLUS};
  forEachSeed(4, [&](RandomSource& random) {
    setText("first line\rsecond\tline\rthird");
    const auto anyPoint = [&] { return Point{random.between(0, 630), random.between(0, 28)}; };
    for (int step = 0; step < 60 && !HasFailure(); step++) {
      const Point from = anyPoint();
      if (random.oneIn(3)) person.drag(tabBar(), {from.x, from.y / 2}, anyPoint());
      if (random.oneIn(3)) person.click(iconBar(), {200 + from.x / 2, from.y});
      engine.setFocus();
      if (random.oneIn(3)) person.press(random.pick(shortcuts), MK_CONTROL);
      const int modifiers = random.oneIn(3) ? MK_SHIFT : 0;
      person.press(random.pick(keys), modifiers);
      if (random.oneIn(8)) showHeaderAndFooter(control(), random.oneIn(2));
      if (random.oneIn(3)) person.click(engine, {from.x, from.y * 4});

      const Bitmap shown = picture(window, "bars-random");
      refreshBars(control());
      const Size size = shown.size();
      EXPECT_TRUE(std::equal(shown.pixels(), shown.pixels() + size.cx * size.cy, picture(window, "bars-refreshed").pixels()));

      TabList stops;
      send(engine, msg::tabs, &stops);
      EXPECT_EQ(send(tabBar(), tabbar::firstIndent)->key, std::ranges::find(stops, TabStop::firstIndent, &TabStop::kind)->device);
      EXPECT_EQ(send(tabBar(), tabbar::origin), send(activePaneWindow(control()), msg::scrollX) - textMargin);
      EXPECT_EQ(send(iconBar(), iconbar::style), send(engine, msg::style));
      EXPECT_EQ(send(iconBar(), iconbar::alignment), send(engine, msg::alignment));
      EXPECT_EQ(send(iconBar(), iconbar::spacing), send(engine, msg::spacing));
    }
  });
}

TEST_F(Bars, DialogsOpenAndSurviveTheDestructionOfTheControl) {
  const std::function<void()> openers[] = {
      [&] {
        person.doubleClick(window.getDlgItem(rulerId), {50, 8});
      },
      [&] {
        person.doubleClick(iconBar(), {630, 8});
      },
      [&] { clickButton(colorButtonId, 0, 1); },
      [&] { window.sendMessage(RTCM_FIND); },
  };
  RtcCreateParams params = defaultParams();
  params.toolBar = params.rulerBar = 1;
  for (const auto& openDialog : openers) {
    open(params, {640, 240});
    person.onNextModal([&](Window dialog) {
      window.destroyWindow();
      dialog.sendMessage(WM_COMMAND, IDOK);
    });
    openDialog();
  }
  std::string captions;
  for (const ModalRecord& modal : person.modals) captions += modal.caption + ";";
  EXPECT_EQ(captions, "Paragraph;Replace Font;Font color;Find;");
}

}  // namespace
}  // namespace richtext::control
