// Tests what an engine window shows: scrolling, the caret, the selection, the status and the panes.
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using namespace platform;

class TextView : public EngineFixture {
 public:
  void scroll(unsigned message, int request, int position = 0) { window.sendMessage(message, makeParam(request, position)); }
  int lineHeight() const { return engine().editor.text().line(0).line->height(); }
};

TEST_F(TextView, FollowsTheCaretByTheShortestWay) {
  setText(numberedLines(101));
  send(window, msg::goTo, 2, 50);
  EXPECT_EQ(caretRect(engine()).bottom, engine().view.size.cy);
  EXPECT_EQ(getCaretPos(), (Point{15, engine().view.size.cy - lineHeight()}));
  EXPECT_EQ(window.getScrollPos(SB_VERT), 50);
  send(window, msg::goTo, 0, 10);
  EXPECT_EQ(getCaretPos(), Point());
  EXPECT_EQ(takeNotifications(), "caretMoved caretMoved");

  const int width = engine().view.size.cx;
  send(window, msg::goTo, 100, 10);
  EXPECT_EQ(send(window, msg::scrollX), 800 - (width - width / 3));
  EXPECT_EQ(send(window, msg::notifiedShiftX), -send(window, msg::scrollX));
  EXPECT_EQ(takeNotifications(), "scrolledX caretMoved");
}

TEST_F(TextView, ThumbMovesTheCaretOrOnlyTheView) {
  setText(numberedLines(201));
  send(window, msg::goTo, 3, 2);
  scroll(WM_VSCROLL, SB_THUMBTRACK, 50);
  const Point inTip{engine().view.size.cx - 5, engine().view.size.cy / 2};
  EXPECT_EQ(picture("thumb tip").getPixel(inTip), getSysColor(COLOR_BTNFACE));
  EXPECT_EQ(caret(), (LinePosition{3, 100}));
  EXPECT_EQ(engine().view.top, 0);
  scroll(WM_VSCROLL, SB_THUMBPOSITION, 50);
  EXPECT_EQ(picture("after the thumb").getPixel(inTip), whiteColor);
  EXPECT_EQ(caret(), (LinePosition{3, 100}));
  EXPECT_EQ(getCaretPos().y, 2 * lineHeight());

  send(window, msg::scrollsWithoutCaret.set, true);
  scroll(WM_VSCROLL, SB_THUMBPOSITION, 10);
  takeNotifications();
  person.wheel(window, {5, 5}, -1);
  EXPECT_EQ(engine().view.top, 23 * lineHeight());
  EXPECT_EQ(send(window, msg::notifiedShiftY), -lineHeight());
  EXPECT_EQ(caret(), (LinePosition{3, 100}));
  scroll(WM_VSCROLL, SB_PAGEUP);
  scroll(WM_VSCROLL, SB_PAGEUP);
  EXPECT_EQ(engine().view.top, 0);
}

TEST_F(TextView, WheelLeavesTheCaretWhereNothingScrolls) {
  open(defaultStyle, {200, 100});
  for (const int lines : {3, 50}) {
    for (const int notches : {-1, 1}) {
      setText(numberedLines(lines));
      const int line = notches > 0 ? 1 : lines - 2;
      send(window, msg::goTo, 0, notches > 0 ? 0 : lines - 1);  // This brings the last lines into view.
      send(window, msg::goTo, 0, line);
      person.wheel(window, {5, 5}, notches);
      EXPECT_EQ(engine().editor.caretLine().number, line) << lines << " " << notches;
    }
  }
}

TEST_F(TextView, ScrollsSidewaysWithinTheRange) {
  setText("text");
  scroll(WM_HSCROLL, SB_LINELEFT);
  EXPECT_EQ(takeNotifications(), "caretMoved");
  scroll(WM_HSCROLL, SB_LINERIGHT);
  EXPECT_EQ(window.getScrollPos(SB_HORZ), engine().view.size.cx / 3);
  scroll(WM_HSCROLL, SB_THUMBPOSITION, 9999);
  EXPECT_EQ(send(window, msg::scrollX), 22 * 96);
}

TEST_F(TextView, ReportsScrollingOnlyWhereTheParentExpectsIt) {
  const auto setRedraw = [&](bool redraws) { window.sendMessage(WM_SETREDRAW, redraws); };
  const auto withoutRedraw = [&](auto action) {
    return [=] {
      setRedraw(false);
      action();
      setRedraw(true);
    };
  };
  const auto stepDown = [&] { scroll(WM_VSCROLL, SB_LINEDOWN); };
  const auto enter = [&] { send(window, msg::keyDown, VK_RETURN); };
  const auto setLeft = [&] { send(window, msg::setScrollX, 40); };
  const auto thawQuietly = [&] {
    send(window, msg::freeze, false, {});
    send(window, msg::goTo, 100, 0);
    send(window, msg::freeze, true, {});
  };

  struct Case {
    const char* name;
    std::function<void()> action;
    std::vector<Notification> expected;
  };
  const Case cases[] = {
      {"step", stepDown, {Notification::scrolledY}},
      {"step without redraw", withoutRedraw(stepDown), {}},
      {"new line", enter, {Notification::scrolledY}},
      {"new line without redraw", withoutRedraw(enter), {}},
      {"position", setLeft, {}},
      {"position without redraw", withoutRedraw(setLeft), {Notification::scrolledX}},
      {"thaw without refresh", thawQuietly, {}},
      {"whole text", [&] { window.setWindowText(std::string(68, 'm')); }, {}},
  };
  for (const auto& [name, action, expected] : cases) {
    open(defaultStyle, {200, 100});
    setText(numberedLines(50));
    std::vector<Notification> received;
    onNotification = [&](Notification notification) {
      if (notification == Notification::scrolledX || notification == Notification::scrolledY) received.push_back(notification);
      return 0;
    };
    action();
    onNotification = nullptr;
    EXPECT_EQ(received, expected) << name;
  }
}

TEST_F(TextView, BackgroundPictureAndDragBandCountFromTheOrigin) {
  constexpr Color red = 0x0000FF;
  Bitmap background(40, 40);
  Dc(background).fillRect({0, 0, 40, 40}, red);
  const Rect band{100, 50, 101, 20};
  send(window, msg::setOrigin, true, {20, 10});
  send(window, msg::setBackground, &background);
  send(window, msg::dragBand, &band);

  const Bitmap shown = picture("background and band");
  EXPECT_EQ(shown.getPixel({59, 49}), red);
  EXPECT_EQ(shown.getPixel({60, 49}), whiteColor);
  EXPECT_NE(shown.getPixel({121, 79}), whiteColor);
  EXPECT_EQ(shown.getPixel({121, 80}), whiteColor);
  send(window, msg::dragBand, nullptr);
  EXPECT_EQ(picture("no band").getPixel({121, 79}), whiteColor);
}

TEST_F(TextView, PreviewReportsTheCaretAndIgnoresTheWheel) {
  setText(numberedLines(200));
  send(window, msg::togglePreview);
  person.wait(0);
  takeNotifications();
  send(window, msg::goToPage, 2);
  EXPECT_NE(takeNotifications().find("caretMoved"), std::string::npos);

  const LinePosition before = caret();
  window.sendMessage(WM_MOUSEWHEEL, makeParam(0, WHEEL_DELTA));
  EXPECT_EQ(caret(), before);
}

TEST_F(TextView, UsesTheParentsScrollBar) {
  open(0);
  setText(numberedLines(11));
  send(window, msg::reportsScrollY, true);
  send(window, msg::goTo, 0, 5);
  EXPECT_EQ(takeNotifications(), "rangeY askScrollY askScrollY setScrollY caretMoved");
  EXPECT_EQ(send(window, msg::notifiedRangeY), 100);
  EXPECT_EQ(send(window, msg::notifiedBandY).x, 50);
}

TEST_F(TextView, InvertsTheSelectionAndShowsASnapshotWhileFrozen) {
  setText("a b\n\nc d");
  send(window, msg::setOrigin, true, {20, 10});
  send(window, msg::goTo, 1, 0);
  send(window, msg::select, 0, 2);
  const auto isInverted = [&](int column, int line) {
    return picture("selection").getPixel({20 + 8 * column + 4, 10 + line * lineHeight()}) == blackColor;
  };
  EXPECT_FALSE(isInverted(0, 0));
  EXPECT_TRUE(isInverted(2, 0));
  EXPECT_FALSE(isInverted(3, 0));
  EXPECT_TRUE(isInverted(0, 1));
  EXPECT_FALSE(isInverted(0, 2));

  send(window, msg::freeze, false, {1, 0});
  send(window, msg::goToStart);
  window.invalidateRect();
  EXPECT_TRUE(isInverted(2, 0));
  send(window, msg::freeze, true, {0, 1});
  EXPECT_FALSE(isInverted(2, 0));
}

TEST_F(TextView, DrawsIntoAGivenDcAtOnce) {
  setText("text");
  Bitmap target(100, 50);
  Dc dc(target);
  send(window, msg::drawInto, &dc);
  send(window, msg::grayBackground.set, true);
  EXPECT_EQ(target.getPixel({90, 40}), 0xC0C0C0u);
  send(window, msg::drawInto, nullptr);
}

TEST_F(TextView, StatusGoesToTheParentOrToItsOwnWindow) {
  setText("text");
  std::string texts;
  onNotification = [&](Notification) {
    texts += std::string(send(window, msg::statusText)) + "|";
    return 0;
  };
  Progress(engine(), Label::format).update(50);
  EXPECT_EQ(texts, "Format: 0%|Format: 50%||");

  const Window status = createWindow({.className = "engine frame", .style = WS_POPUP | WS_VISIBLE, .width = 60, .height = 20});
  const StatusLayout layout{.column = {.rect = {0, 0, 60, 20}}};
  send(window, msg::setStatusWindow, status, &layout);
  const std::string before = status.picture().toPng();
  takeNotifications();
  send(window, msg::goTo, 3, 0);
  EXPECT_NE(status.picture().toPng(), before);
  EXPECT_EQ(takeNotifications(), "");
}

TEST_F(TextView, SplitShowsHeaderAndFooterAndRoutesToThem) {
  setText("one\ntwo");
  const auto [header, footer] = engine().panes;
  const Rect client = window.getClientRect();
  send(window, msg::showsMarks.set, true);
  EXPECT_TRUE(send(footer, msg::showsMarks.isOn));

  ASSERT_TRUE(send(window, msg::split, true));
  EXPECT_EQ(getFocus(), header);
  EXPECT_EQ(send(window, msg::lineCount), 1);
  footer.setFocus();
  EXPECT_EQ(send(window, msg::route), Pane::footer);
  takeNotifications();
  send(window, msg::modified.set, true);
  EXPECT_EQ(takeNotifications(), "changed");

  person.drag(window, {100, 151}, {100, 61});
  EXPECT_NEAR(header.getWindowRect().height(), 60, 3);
  picture("split");

  send(window, msg::split, false);
  EXPECT_EQ(getFocus(), window);
  EXPECT_EQ(window.getClientRect(), client);
  EXPECT_EQ(send(window, msg::lineCount), 2);
  EXPECT_TRUE(send(window, msg::modified.isOn));
  send(window, msg::modified.set, false);
  EXPECT_FALSE(send(window, msg::modified.isOn));

  send(window, msg::split, true);
  EXPECT_EQ(getFocus(), footer);
  send(window, msg::newDocument);
  EXPECT_FALSE(send(window, msg::isSplit));
}

}  // namespace
}  // namespace richtext
