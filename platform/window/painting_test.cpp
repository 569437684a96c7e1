#include <gtest/gtest.h>

#include <string>

#include "platform/window/display.h"
#include "platform/window/testing/fakedisplay.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr Color red = 0x0000FF;
constexpr Color green = 0x00FF00;
constexpr Color white = 0xFFFFFF;

struct Painting : testing::Test {
  Person person;
  MessageLog log;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 100, 100});
  Window inner = log.addWindow("inner", visibleChild, {10, 10, 50, 50}, main);

  Painting() { paintAndClearLog(); }

  void paintAndClearLog() {
    person.wait(0);
    log.take();
  }

  // Returns the bounding box of the invalid region as "left top right bottom".
  static std::string invalidBox(Window window) {
    const Rect box = window.getUpdateRgn().getRgnBox();
    return std::to_string(box.left) + " " + std::to_string(box.top) + " " + std::to_string(box.right) + " " + std::to_string(box.bottom);
  }
};

TEST_F(Painting, IsClippedToClientAreaWithoutChildren) {
  main.getDc().fillRect({-10, -10, 200, 200}, red);
  inner.getDc().fillRect({-10, -10, 20, 200}, green);
  const Bitmap picture = main.picture();
  EXPECT_EQ(picture.getPixel({9, 30}), red);
  EXPECT_EQ(picture.getPixel({10, 30}), green);
  EXPECT_EQ(picture.getPixel({30, 30}), white);
  EXPECT_EQ(picture.getPixel({50, 30}), red);
  EXPECT_EQ(inner.picture().getPixel({0, 0}), green);
}

// The later of two siblings is in front, with its frame and its children.
TEST_F(Painting, SiblingsNeverPaintOverEachOther) {
  const Window above = log.addWindow("above", visibleChild, {40, 0, 100, 30}, main);
  const Window belowInner = log.addWindow("belowInner", visibleChild, {0, 0, 40, 40}, inner);
  paintAndClearLog();
  above.getDc().fillRect({0, 0, 100, 100}, green);
  inner.getDc().fillRect({0, 0, 100, 100}, red);
  belowInner.getDc().fillRect({0, 0, 100, 100}, red);
  EXPECT_EQ(main.picture().getPixel({45, 29}), green);
  EXPECT_EQ(main.picture().getPixel({45, 30}), red);

  // The display draws the caret, within the same limits.
  EXPECT_EQ(visibleOnSurface(inner, {0, 0, 40, 40}).getRgnBox(), Rect());
  const Region caretArea = visibleOnSurface(belowInner, {20, 10, 60, 60});
  EXPECT_EQ(caretArea.getRgnBox(), (Rect{30, 20, 50, 50}));
  EXPECT_FALSE(caretArea.ptInRegion({45, 29}));

  inner.setScrollInfo(SB_VERT, {.max = 10, .page = 1});
  EXPECT_EQ(main.picture().getPixel({45, 29}), green);
  EXPECT_EQ(main.picture().getPixel({45, 35}), getSysColor(COLOR_BTNFACE));

  above.showWindow(SW_HIDE);
  paintAndClearLog();
  EXPECT_EQ(main.picture().getPixel({48, 12}), getSysColor(COLOR_BTNFACE));
}

TEST_F(Painting, RepaintsOnlyTheInvalidRegion) {
  main.getDc().fillRect({0, 0, 100, 100}, red);
  main.invalidateRect(Rect{60, 60, 70, 200});
  EXPECT_EQ(invalidBox(main), "60 60 70 100");
  EXPECT_EQ(invalidBox(inner), "0 0 0 0");
  main.validateRect(Rect{60, 60, 70, 65});
  paintAndClearLog();
  EXPECT_EQ(main.picture().getPixel({65, 64}), red);
  EXPECT_EQ(main.picture().getPixel({65, 65}), white);
  EXPECT_EQ(main.picture().getPixel({70, 65}), red);

  main.invalidateRect({}, /*erase=*/false);
  main.updateWindow();
  EXPECT_EQ(log.take(), "\nmain paint 0\n");  // There is no "erase" line.
}

// Otherwise, traces of old letters and lines would remain on a screen of high resolution.
TEST_F(Painting, AnEnlargedWindowThatIsPaintedInPartsLooksLikeOnePaintedWhole) {
  log.intercept = [](Window window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message != WM_PAINT) return std::nullopt;
    Dc dc = window.beginPaint().dc;
    dc.fillRect({0, 0, 100, 100}, Brush::hatch(HS_DIAGCROSS, green));
    dc.selectObject(Font(LogFont{.height = -13, .italic = 1, .faceName = "Times New Roman"}));
    for (int y = -3; y < 100; y += 11) dc.textOut({y, y}, "fjord f\xC4W");
    dc.ellipse({10, 20, 81, 63});
    dc.selectObject(Pen{.width = 3, .color = red});
    dc.moveTo({3, 99});
    dc.lineTo({98, 50});
    return 0;
  };
  inner.destroyWindow();
  main.invalidateRect();
  paintAndClearLog();
  const std::string notEnlarged = main.picture().toPng();

  for (const double factor : {1.25, 1.5, 2.0}) {
    const FakeDisplay display(factor);
    paintAndClearLog();
    const std::string whole = windowSurface(main)->toPng();
    for (int y = 0; y < 100; y += 7) {
      for (int x = 0; x < 100; x += 9) {
        main.invalidateRect(Rect{x, y, x + 9, y + 7});
        main.updateWindow();
      }
    }
    EXPECT_EQ(windowSurface(main)->size().cx, int(100 * factor));
    EXPECT_TRUE(windowSurface(main)->toPng() == whole) << factor;
    EXPECT_TRUE(main.picture().toPng() == notEnlarged) << factor;
  }
}

TEST_F(Painting, ShowingAndHidingInvalidateWhatTheyUncover) {
  inner.showWindow(SW_HIDE);
  EXPECT_EQ(invalidBox(main), "10 10 50 50");
  inner.invalidateRect();
  EXPECT_EQ(invalidBox(inner), "0 0 0 0");
  paintAndClearLog();
  inner.showWindow(SW_SHOW);
  EXPECT_EQ(invalidBox(main), "0 0 0 0");
  EXPECT_EQ(invalidBox(inner), "0 0 40 40");
  paintAndClearLog();

  main.showWindow(SW_HIDE);
  main.showWindow(SW_SHOW);
  EXPECT_EQ(invalidBox(main), "0 0 100 100");
  EXPECT_EQ(invalidBox(inner), "0 0 40 40");
  paintAndClearLog();

  // A sibling that was partly covered is invalidated too.
  const Window above = log.addWindow("above", visibleChild, {40, 40, 60, 60}, main);
  paintAndClearLog();
  above.destroyWindow();
  EXPECT_EQ(invalidBox(inner), "30 30 40 40");
}

TEST_F(Painting, ResizingInvalidatesAccordingToClassStyle) {
  const Window fullRedraw = log.addWindow("fullRedraw", visibleChild, {60, 0, 80, 20}, main, MessageLog::fullRedrawClass);
  paintAndClearLog();
  inner.moveWindow(10, 10, 50, 40);
  EXPECT_EQ(invalidBox(inner), "40 0 50 40");
  fullRedraw.moveWindow(60, 0, 20, 21);
  EXPECT_EQ(invalidBox(fullRedraw), "0 0 20 21");
  paintAndClearLog();

  // A top-level window retains its pixels when it is moved and enlarged.
  main.getDc().fillRect({0, 0, 100, 100}, red);
  main.moveWindow(500, 500, 200, 100);
  EXPECT_EQ(invalidBox(main), "100 0 200 100");
  paintAndClearLog();
  EXPECT_EQ(main.picture().getPixel({99, 99}), red);
  EXPECT_EQ(main.picture().getPixel({100, 99}), white);

  inner.moveWindow(0, 0, 1, 1, /*repaint=*/false);
  EXPECT_EQ(invalidBox(main), "0 0 0 0");
}

TEST_F(Painting, WaitsWhileRedrawIsOff) {
  main.sendMessage(WM_SETREDRAW, 0);
  main.invalidateRect();
  inner.invalidateRect();
  paintAndClearLog();
  EXPECT_EQ(invalidBox(main), "0 0 100 100");
  EXPECT_FALSE(waitMessage());

  main.sendMessage(WM_SETREDRAW, 1);
  person.wait(0);
  EXPECT_EQ(log.take(), "\nmain paint 0\nmain erase\ninner paint 0\ninner erase\n");
}

TEST_F(Painting, OwnDcRetainsItsSettings) {
  registerClass({.name = "own", .style = CS_OWNDC, .proc = defWindowProc});
  const Window own = createWindow({.className = "own", .style = visibleChild, .width = 10, .height = 10, .parent = main});
  own.getDc().setTextColor(red);
  EXPECT_EQ(own.getDc().getTextColor(), red);
  own.showWindow(SW_HIDE);
  EXPECT_EQ(own.getDc().getTextColor(), red);

  inner.getDc().setTextColor(red);
  EXPECT_EQ(inner.getDc().getTextColor(), 0u);
}

}  // namespace
}  // namespace platform
