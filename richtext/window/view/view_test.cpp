// Tests what an engine window shows: scrolling, the caret, the selection, the status and the panes.
#include <gtest/gtest.h>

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

TEST_F(TextView, ScrollsSidewaysWithinTheRange) {
  setText("text");
  scroll(WM_HSCROLL, SB_LINELEFT);
  EXPECT_EQ(takeNotifications(), "caretMoved");
  scroll(WM_HSCROLL, SB_LINERIGHT);
  EXPECT_EQ(window.getScrollPos(SB_HORZ), engine().view.size.cx / 3);
  scroll(WM_HSCROLL, SB_THUMBPOSITION, 9999);
  EXPECT_EQ(send(window, msg::scrollX), 22 * 96);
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
