// Tests the header and the footer together with the rest of the window: widths, scroll bars and new documents.
#include <gtest/gtest.h>

#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using namespace platform;

class TextPanes : public EngineFixture {
 public:
  Window header() const { return engine().panes.header; }
  Window footer() const { return engine().panes.footer; }
};

TEST_F(TextPanes, TakeTheWidthOfTheViewEvenWhileHidden) {
  const int printableWidth = send(window, msg::textWidth);
  send(window, msg::setTextWidth, 0);
  EXPECT_LT(send(window, msg::textWidth), printableWidth);
  EXPECT_EQ(send(header(), msg::textWidth), send(window, msg::textWidth));

  // The body has no scroll bar while the window is split, but will have one again.
  const int viewWidth = send(window, msg::textWidth);
  send(window, msg::split, true);
  send(window, msg::setTextWidth, 0);
  EXPECT_EQ(send(window, msg::textWidth), viewWidth);

  open(hasPanes, {0, 0});
  send(window, msg::setTextWidth, 0);
  window.moveWindow(0, 0, 96, 100);
  for (const Window sized : {window, header(), footer()}) EXPECT_EQ(send(sized, msg::textWidth), 2540);
}

TEST_F(TextPanes, ScrollBarsOfTheBodyStayAwayAndReturnUpToDate) {
  setText(numberedLines(11));
  send(window, msg::split, true);
  const Rect client = window.getClientRect();
  send(window, msg::routeTo, Pane::body);
  send(window, msg::goToEnd);
  EXPECT_EQ(window.getClientRect(), client);
  send(window, msg::split, false);
  EXPECT_EQ(window.getScrollPos(SB_VERT), 100);
}

TEST_F(TextPanes, ShiftsAddUpToTheScrollPositionOfTheActiveWindow) {
  int ruler = 0;
  onNotification = [&](Notification notification) {
    if (notification == Notification::scrolledX) ruler -= send(window, msg::notifiedShiftX);
    return 0;
  };
  const auto scrollTo = [&](int left) { window.sendMessage(WM_HSCROLL, makeParam(SB_THUMBPOSITION, left)); };
  scrollTo(100);
  send(window, msg::split, true);
  EXPECT_EQ(ruler, 0);
  scrollTo(30);
  EXPECT_EQ(ruler, 30);
  footer().setFocus();
  scrollTo(7);
  EXPECT_EQ(ruler, 7);
  send(window, msg::split, false);
  EXPECT_EQ(ruler, 100);
  send(window, msg::split, true);
  send(window, msg::newDocument);
  EXPECT_EQ(ruler, 0);
}

TEST_F(TextPanes, RouteEndsWithTheSplitEvenDuringABroadcast) {
  send(window, msg::split, true);
  onNotification = [&](Notification notification) { return notification == Notification::changed && send(window, msg::split, false); };
  send(window, msg::setLeftTopMargins, {1000, 1000});
  EXPECT_EQ(send(window, msg::route), Pane::body);
}

}  // namespace
}  // namespace richtext
