#include <gtest/gtest.h>

#include <string>

#include "platform/window/cursor.h"
#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

class Mouse : public EngineFixture {
 protected:
  std::string selection() const { return plainText(engine().editor.document, engine().editor.selection().range()); }

  // Returns the point before a column, in the middle of a line of text that is counted from the top of the view.
  Point at(int column, int line) const {
    const int height = engine().editor.text().line(0).line->height();
    return {8 * column, line * height + height / 2};
  }

  Cursor cursorOver(Point point) {
    person.moveTo(window, point);
    return setCursor(IDC_NONE);
  }
};

TEST_F(Mouse, ClickPlacesTheCaret) {
  setText("first\nsecond\nlast");
  const struct {
    Point point;
    LinePosition caret;
  } cases[] = {
      {{19, at(0, 1).y}, {2, 1}}, {{21, at(0, 1).y}, {3, 1}}, {at(12, 0), {12, 0}}, {at(12, 2), {4, 2}}, {at(1, 9), {1, 2}},
  };
  for (const auto& [point, place] : cases) {
    person.click(window, point);
    EXPECT_EQ(caret(), place);
    EXPECT_FALSE(send(window, msg::canCopy));
  }

  person.click(window, at(12, 0), VK_LBUTTON, MK_SHIFT);
  EXPECT_EQ(selection(), "\r\nsecond\r\nl");

  send(window, msg::readOnly.set, true);
  person.click(window, at(1, 1));
  EXPECT_EQ(caret(), (LinePosition{5, 0}));
}

TEST_F(Mouse, AShortDragSelectsANarrowLetterAndARightClickLeavesTheCaret) {
  send(window, msg::newDocument);
  ASSERT_TRUE(send(window, msg::insertText, 4, "llll"));
  person.drag(window, {4, 8}, {8, 8});
  EXPECT_EQ(selection(), "l");

  person.click(window, {300, 8}, VK_RBUTTON);
  EXPECT_EQ(selection(), "l");
}

TEST_F(Mouse, AWrappedFieldIsToldApartFromTheTextBehindIt) {
  // A line has room for 59 characters, so the field has the lines "aaa... bbb..." and "ccc...".
  send(window, msg::setTextArea, {12700, 0});
  setText(" behind\n" + std::string(40, 'n'));
  const NewField field{.id = 10, .flags = visible | showsValue, .name = "{note}"};
  ASSERT_TRUE(send(window, msg::insertField, &field));
  send(window, msg::setFieldValue, 10, (std::string(30, 'a') + " " + std::string(20, 'b') + " " + std::string(20, 'c')).c_str());
  ASSERT_EQ(engine().editor.text().totals().lines, 2);

  const int step = engine().editor.text().line(0).line->height() / 2;
  const auto click = [&](int column, int row) {
    person.click(window, {8 * column + 1, row * step + step / 2});
    return engine().editor.heldObject() ? -1 : caret().column;
  };
  EXPECT_EQ(click(25, 0), -1) << "The field stands above the text.";
  EXPECT_EQ(click(25, 1), 6);
  EXPECT_EQ(click(10, 1), -1);
  EXPECT_EQ(click(60, 0), 1) << "Nothing stands behind the first line of the field.";

  // Only the last line of the field has the caret and the selection behind it.
  EXPECT_EQ(caretRect(engine()).top, step);
  ASSERT_TRUE(send(window, msg::select, 5, 0));
  const Bitmap shown = picture("behind-field");
  const auto isInverted = [&](int column, int row) {
    return shown.getPixel({8 * column + 4, row * step + 1}) == (engine().editor.options.fieldColor ^ 0xFFFFFF);
  };
  EXPECT_TRUE(isInverted(22, 1));
  EXPECT_FALSE(isInverted(22, 0));
  EXPECT_FALSE(isInverted(10, 1));

  send(window, msg::goTo, 25, 1);
  person.press(VK_UP);
  EXPECT_EQ(caret(), (LinePosition{6, 0})) << "This is what stands above the caret.";
}

TEST_F(Mouse, NotificationsComeInOrder) {
  setText("one two");
  person.click(window, at(1, 0));
  EXPECT_EQ(takeNotifications(), "mouseMove leftDown caretMoved leftUp clicked caretSettled");
  person.click(window, at(1, 0), VK_RBUTTON);
  EXPECT_EQ(takeNotifications(), "mouseMove rightDown rightUp");
  person.drag(window, at(1, 0), at(5, 0));
  EXPECT_EQ(takeNotifications(), "mouseMove leftDown caretMoved mouseMove caretMoved mouseMove caretMoved leftUp caretSettled");
  EXPECT_EQ(selection(), "ne t");

  window.setTimer(1, 100);
  person.wait(100);
  EXPECT_EQ(takeNotifications(), "timer");
}

TEST_F(Mouse, ParentSelectsTheWordAtADoubleClick) {
  setText("one two");
  send(window, msg::setOrigin, true, {16, 0});
  onNotification = [&](Notification notification) {
    return notification == Notification::textDoubleClicked && send(window, msg::selectWord);
  };
  person.doubleClick(window, at(7, 0));
  EXPECT_EQ(selection(), "two");
  EXPECT_FALSE(getCapture());

  person.doubleClick(window, {at(5, 0).x - 2, at(5, 0).y});
  EXPECT_EQ(selection(), "one") << "The right half of the last letter belongs to the word.";

  person.doubleClick(window, at(1, 0));
  EXPECT_EQ(selection(), "");
}

TEST_F(Mouse, DragScrollsWhileThePointerIsOutside) {
  setText(numberedLines(60));
  const int height = engine().view.size.cy;
  person.moveTo(window, at(2, 1));
  person.mouseButton(/*down=*/true);
  person.moveTo(window, {16, height + 30});
  const int firstBelow = caret().line;
  EXPECT_EQ(firstBelow, height / engine().editor.caretLine().line->height());

  takeNotifications();
  person.wait(100);
  person.mouseButton(/*down=*/true, VK_RBUTTON);
  person.mouseButton(/*down=*/false, VK_RBUTTON);
  EXPECT_EQ(takeNotifications(), "scrolledY caretMoved scrolledY caretMoved");
  EXPECT_EQ(caret(), (LinePosition{2, firstBelow + 2}));
  picture("dragged-selection");

  person.wait(5000);
  EXPECT_EQ(caret().line, 59);
  person.moveTo(window, {16, -30});
  person.wait(5000);
  EXPECT_EQ(selection(), "ne 0\r\nli");

  person.mouseButton(/*down=*/false);
  takeNotifications();
  person.wait(1000);
  EXPECT_EQ(takeNotifications(), "");
  EXPECT_FALSE(getCapture());
}

TEST_F(Mouse, DragScrollsSidewaysAndEndsWhenTheCaptureIsLost) {
  open(notifiesInput, {160, 100});
  setText(std::string(60, 'x').append("\nend"));
  person.moveTo(window, at(2, 0));
  person.mouseButton(/*down=*/true);
  person.moveTo(window, at(22, 0));
  person.wait(100);
  EXPECT_EQ(caret().column, 26);
  EXPECT_EQ(send(window, msg::scrollX), 6 * 8);

  releaseCapture();
  person.wait(1000);
  EXPECT_EQ(caret().column, 26);
}

TEST_F(Mouse, ClickTakesHoldOfAPictureWhoseHandlesResizeIt) {
  setText("ab");
  send(window, msg::goTo, 1, 0);
  const Bitmap bitmap(40, 30, blackColor);
  send(window, msg::insertBitmap, &bitmap);
  send(window, msg::setScaling, Scaling::stretched);

  person.click(window, {7, 10});
  EXPECT_EQ(send(window, msg::runType), textRun);
  person.doubleClick(window, {40, 10});
  EXPECT_EQ(send(window, msg::runType), pictureRun);
  EXPECT_NE(takeNotifications().find("pictureActivated"), std::string::npos);

  const Rect frame = sizingFrameRect(engine()).value();
  const Point corner{frame.right - 2, frame.bottom - 2};
  EXPECT_TRUE(cursorOver(corner).picture());
  person.drag(window, corner, {corner.x + 20, corner.y + 10});
  EXPECT_EQ(sizingFrameRect(engine()).value().width(), 60);
  EXPECT_EQ(sizingFrameRect(engine()).value().height(), 40);
}

TEST_F(Mouse, ScrollBarMovesTheCaretOrOnlyTheView) {
  for (const bool withoutCaret : {false, true}) {
    setText(numberedLines(200));
    send(window, msg::scrollsWithoutCaret.set, withoutCaret);
    send(window, msg::goToStart);
    const Size view = engine().view.size;
    const int barX = view.cx + getSystemMetrics(SM_CXVSCROLL) / 2;
    const int arrowHeight = getSystemMetrics(SM_CYVSCROLL);

    person.drag(window, {barX, arrowHeight + 2}, {barX, view.cy / 2});
    const long long top = engine().view.top;
    EXPECT_NEAR(engine().editor.text().lineAtY(top).number, 100, 10);

    person.click(window, {barX, view.cy - arrowHeight / 2});
    EXPECT_GT(engine().view.top, top);
    EXPECT_LE(engine().view.top, top + engine().editor.caretLine().line->height());
    EXPECT_EQ(caret().line == 0, withoutCaret);
  }
}

TEST_F(Mouse, PointerShape) {
  send(window, msg::setOrigin, true, {16, 0});
  EXPECT_EQ(cursorOver({30, 5}), IDC_ARROW);
  EXPECT_TRUE(cursorOver({5, 5}).picture());

  const Cursor beam = IDC_IBEAM;
  const Cursor cross = IDC_CROSS;
  EXPECT_EQ(send(window, msg::setCursor, &beam), nullptr);
  const Cursor* const previous = send(window, msg::setCursor, &cross);
  EXPECT_EQ(cursorOver({31, 5}), IDC_CROSS);
  send(window, msg::setCursor, previous);
  EXPECT_EQ(cursorOver({32, 5}), IDC_IBEAM);

  send(window, msg::readOnly.set, true);
  EXPECT_EQ(cursorOver({6, 5}), IDC_ARROW);
}

}  // namespace
}  // namespace richtext
