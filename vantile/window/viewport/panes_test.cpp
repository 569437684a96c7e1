#include "vantile/window/viewport/panes.h"

#include <gtest/gtest.h>

#include <string>

#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "vantile/window/mouse/handle.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/viewport/contentarea.h"

namespace vn {
namespace {

using namespace platform;

constexpr unsigned splitWindowStyle = VNS_SPLITSCROLL | VNS_HSCROLL | VNS_VSCROLL;

// A form that is 1000 pixels wide, in a window of 400 by 200.
struct WideForm : WindowFixture {
  explicit WideForm(int rowCount = 1, unsigned style = splitWindowStyle)
      : WindowFixture(
            TestTable{.columns = {{"a"}, {"b", "long", "x='200'"}, {"c", "long", "x='900' width='100'"}}, .data = numbersUpTo(3 * rowCount)}
                .definition(),
            {400, 200}, style) {}

  Window bar(ChildBar child) const { return childBarOf(vantile(), child); }
  Rect barRect(ChildBar child) const { return bar(child).isWindowVisible() ? rectOf(bar(child)) : Rect{}; }

  // Returns the split and the positions of both panes.
  std::string state() const {
    return describe("vantile.horizontalscrollsplit") + " " + describe("vantile.horizontalscrollposition") + " " +
           describe("vantile.horizontalscrollposition2");
  }
};

TEST(SplitWindow, PropertiesSplitAndScroll) {
  WideForm form;
  EXPECT_FALSE(form.modify("vantile.horizontalscrollposition2=10"));

  ASSERT_TRUE(form.modify("vantile.horizontalscrollsplit=150"));
  EXPECT_EQ(form.state(), "150 0 155");
  EXPECT_EQ(form.describe("vantile.horizontalscrollmaximum vantile.horizontalscrollmaximum2"), "850\n755");

  // A split that only moves leaves the right pane's position alone, as far as its range allows.
  ASSERT_TRUE(form.modify("vantile.horizontalscrollposition2=9000 vantile.horizontalscrollsplit=200"));
  EXPECT_EQ(form.state(), "200 0 755");
  ASSERT_TRUE(form.modify("vantile.horizontalscrollsplit=100"));
  EXPECT_EQ(form.state(), "100 0 705");

  ASSERT_TRUE(form.modify("vantile.horizontalscrollsplit=400"));
  EXPECT_EQ(form.state(), "0 0 0");
  EXPECT_EQ(form.describe("vantile.syntax.modified"), "no");
}

TEST(SplitWindow, BoxIsDraggedOutAndBack) {
  WideForm form(/*rowCount=*/30);
  const int thickness = getSystemMetrics(SM_CXVSCROLL);
  const int right = 400 - thickness;
  const int bottom = 200 - thickness;
  EXPECT_EQ(form.barRect(ChildBar::left), (Rect{5, bottom, right, 200}));
  EXPECT_EQ(form.barRect(ChildBar::vertical), (Rect{right, 0, 400, bottom}));
  EXPECT_EQ(form.barRect(ChildBar::cornerBox), (Rect{right, bottom, 400, 200}));
  EXPECT_EQ(mousePointerAt(form.vantile(), {2, 195}), loadDragPointer(DragPointer::splitBar));

  form.person.click(form.window, {3, 195});
  EXPECT_EQ(form.state(), "0 0 0");

  form.person.drag(form.window, {2, 195}, {151, 100});
  EXPECT_EQ(form.state(), "150 0 155");
  EXPECT_EQ(form.barRect(ChildBar::left), (Rect{0, bottom, 150, 200}));
  EXPECT_EQ(form.barRect(ChildBar::splitBox), (Rect{150, bottom, 155, 200}));
  EXPECT_EQ(form.barRect(ChildBar::right), (Rect{155, bottom, right, 200}));
  EXPECT_TRUE(form.matchesFreshPainting());

  form.person.drag(form.window, {152, 195}, {0, 195});
  EXPECT_EQ(form.state(), "0 0 0");
  EXPECT_EQ(form.barRect(ChildBar::right), Rect{});
}

TEST(SplitWindow, EachBarScrollsItsOwnPane) {
  WideForm form(/*rowCount=*/30);
  form.modify("vantile.horizontalscrollsplit=150");
  form.owner->takeLog();

  // The clicks page forward. The right pane is as wide as its bar.
  const int rightWidth = form.barRect(ChildBar::right).width();
  const std::string rightPosition = std::to_string(155 + rightWidth);
  form.person.click(form.bar(ChildBar::right), {rightWidth - 30, 5});
  EXPECT_EQ(form.owner->takeLog(), "HSCROLL (" + rightPosition + ", 2)");
  form.person.click(form.bar(ChildBar::left), {120, 5});
  EXPECT_EQ(form.owner->takeLog(), "HSCROLL (150, 1)");

  form.person.click(form.bar(ChildBar::vertical), {5, 150});
  EXPECT_EQ(form.describe("vantile.firstrowonpage"), "10");
  EXPECT_EQ(form.state(), "150 150 " + rightPosition);
}

TEST(SplitWindow, UserTypesInEitherPane) {
  WideForm form;
  form.modify("vantile.horizontalscrollsplit=150 vantile.horizontalscrollposition2=0");

  // Both panes display column a. Going to the same cell in the other pane accepts the text.
  form.person.type("77");
  form.person.click(form.window, {160, 10});
  EXPECT_EQ(form.item(1, 1), "77");
  EXPECT_EQ(form.rectOf(form.editWindow()).left, 155);
  EXPECT_TRUE(form.matchesFreshPainting());

  // Only the pane with the edit window follows the current cell.
  form.person.press(VK_TAB);
  form.person.press(VK_TAB);
  EXPECT_EQ(form.state(), "150 0 755");
  form.modify("vantile.horizontalscrollposition=850");
  form.settle();
  form.person.type("88\r");
  form.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(form.item(1, 3), "88");
  EXPECT_TRUE(form.matchesFreshPainting());

  // The edit window never covers the split bar.
  form.modify("vantile.horizontalscrollposition=810");
  form.person.click(form.window, {100, 10});
  EXPECT_EQ(form.rectOf(form.editWindow()).left, 90);
  EXPECT_EQ(form.rectOf(form.editWindow()).right, 150);
}

TEST(SplitWindow, EditWindowLeavesAPaneWithoutWidth) {
  WideForm form(/*rowCount=*/30);
  form.modify("vantile.horizontalscrollsplit=150 vantile.horizontalscrollposition2=0");
  form.person.click(form.window, {160, 10});

  // The split is now under the vertical bar.
  form.window.moveWindow(0, 0, 160, 200);
  form.settle();
  EXPECT_EQ(form.rectOf(form.editWindow()).left, 0);
}

TEST(SplitWindow, StyleChangeExchangesTheBars) {
  WideForm form(/*rowCount=*/30, VNS_HSCROLL | VNS_VSCROLL);
  const Rect clientWithOwnBars = form.window.getClientRect();

  vnStyleChange(form.window.id(), splitWindowStyle);
  EXPECT_EQ(form.window.getClientRect(), (Rect{0, 0, 400, 200}));
  EXPECT_EQ(contentArea(form.vantile()), clientWithOwnBars);
  form.modify("vantile.horizontalscrollsplit=150");

  vnStyleChange(form.window.id(), splitWindowStyle & ~VNS_VSCROLL);
  EXPECT_EQ(form.barRect(ChildBar::right).right, 400);

  vnStyleChange(form.window.id(), VNS_HSCROLL | VNS_VSCROLL);
  EXPECT_EQ(form.state(), "0 0 0");
  EXPECT_EQ(form.window.getClientRect(), clientWithOwnBars);
  EXPECT_EQ(form.window.children().size(), 1u);
}

}  // namespace
}  // namespace vn
