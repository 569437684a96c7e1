#include "vantile/window/mouse/objectdrag.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "vantile/window/mouse/mousepointer.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

// One row that is 150 pixels high and begins at y = 1.
struct DraggableObjects : WindowFixture {
  explicit DraggableObjects(const std::string& objects)
      : WindowFixture(
            TestTable{.columns = {{"a"}}, .data = "1", .rowHeight = 150, .statements = objects, .hasColumnObjects = false}.definition()) {}

  // Returns four properties of the object "it", separated by blanks.
  std::string geometry(const std::string& requests = "it.x it.y it.width it.height") const {
    std::string values = describe(requests);
    std::ranges::replace(values, '\n', ' ');
    return values;
  }

  void dragBy(Point from, Point distance) { person.drag(window, from, {from.x + distance.x, from.y + distance.y}); }

  void pressAndMove(Point from, Point to) {
    person.moveTo(window, from);
    person.mouseButton(/*down=*/true);
    person.moveTo(window, to);
  }
};

const std::string resizeableBox = "text(band=detail name=it text='box' x='100' y='39' width='100' height='60' resizeable=1)";

TEST(ObjectDrag, MoveWritesOnlyThePosition) {
  DraggableObjects form("column(band=detail name=it id=1 tabsequence=0 x='0\t5 + 5' y='5' width='60\t30 * 2' height='20' moveable=1)");
  form.dragBy({20, 15}, {30, 4});
  EXPECT_EQ(form.geometry("it.x it.y it.height vantile.syntax.modified"), "40 9 20 yes");
  EXPECT_NE(form.describe("it.width").find("30 * 2"), std::string::npos);
  EXPECT_TRUE(form.owner->takeLog().ends_with("OBJECTPLACED"));

  form.modify("vantile.zoom=200");
  form.dragBy({100, 30}, {30, 4});
  EXPECT_EQ(form.geometry("it.x it.y"), "55 11");
}

TEST(ObjectDrag, EdgesAndCornersResize) {
  struct Case {
    Point grip;
    CursorShape pointer;
    const char* geometry;
  };
  const Case cases[] = {
      {{98, 70}, IDC_SIZEWE, "110 39 90 60"},     {{201, 70}, IDC_SIZEWE, "100 39 110 60"},
      {{150, 38}, IDC_SIZENS, "100 44 100 55"},   {{150, 101}, IDC_SIZENS, "100 39 100 65"},
      {{98, 50}, IDC_SIZENWSE, "110 44 90 55"},   {{190, 38}, IDC_SIZENESW, "100 44 110 55"},
      {{110, 101}, IDC_SIZENESW, "110 39 90 65"}, {{201, 101}, IDC_SIZENWSE, "100 39 110 65"},
      {{150, 70}, IDC_NONE, "100 39 100 60"},  // The object is not moveable.
  };
  for (const auto& [grip, pointer, geometry] : cases) {
    DraggableObjects form(resizeableBox);
    EXPECT_EQ(mousePointerAt(form.vantile(), grip), Cursor(pointer)) << geometry;
    form.dragBy(grip, {10, 5});
    EXPECT_EQ(form.geometry(), geometry);
  }
}

TEST(ObjectDrag, LastAllowedFrameCounts) {
  for (const Point refused : {Point{250, 70}, Point{-20, 70}}) {
    DraggableObjects form(resizeableBox);
    form.pressAndMove({98, 70}, {118, 70});
    form.person.moveTo(form.window, refused);
    form.person.mouseButton(/*down=*/false);
    EXPECT_EQ(form.geometry(), "120 39 80 60");
  }
}

TEST(ObjectDrag, EndsOfLineFollowTheirEdges) {
  struct Case {
    const char* line;
    Point grip;
    const char* ends;
  };
  const Case cases[] = {
      {"x1='200' y1='20' x2='100' y2='80' moveable=1", {150, 51}, "210 25 110 85"},
      {"x1='100' y1='50' x2='200' y2='50' resizeable=1", {195, 53}, "100 50 210 55"},
      {"x1='200' y1='50' x2='100' y2='50' resizeable=1", {195, 53}, "210 55 100 50"},
  };
  for (const auto& [line, grip, ends] : cases) {
    DraggableObjects form("line(band=detail name=it " + std::string(line) + ")");
    form.dragBy(grip, {10, 5});
    EXPECT_EQ(form.geometry("it.x1 it.y1 it.x2 it.y2"), ends) << line;
  }
}

TEST(ObjectDrag, MoveableButtonIsClickedOnlyIfItStays) {
  DraggableObjects form("button(band=detail name=it text='+' x='10' y='10' width='60' height='30' moveable=1)");
  form.dragBy({20, 20}, {5, 0});
  EXPECT_EQ(form.owner->takeLog().find("BUTTONCLICKED"), std::string::npos);
  form.person.click(form.window, {50, 20});
  EXPECT_NE(form.owner->takeLog().find("BUTTONCLICKED"), std::string::npos);
  EXPECT_EQ(form.geometry(), "15 10 60 30");
}

TEST(ObjectDrag, FrameSurvivesRepaintAndLeavesNoMarks) {
  DraggableObjects form(resizeableBox);
  const Bitmap before = form.window.picture();
  form.pressAndMove({201, 101}, {230, 120});
  form.person.moveTo(form.window, {250, 110});
  EXPECT_FALSE(haveSamePixels(before, form.window.picture()));
  EXPECT_TRUE(form.matchesFreshPainting());

  form.send(WM_CANCELMODE);
  form.person.mouseButton(/*down=*/false);
  EXPECT_TRUE(haveSamePixels(before, form.window.picture()));
}

TEST(ObjectDrag, DestroyingTheObjectCancelsTheDrag) {
  DraggableObjects form(resizeableBox);
  form.pressAndMove({201, 101}, {230, 120});
  form.owner->once(VNN_MOUSEMOVE, [&] { form.modify("destroy it"); });
  form.person.moveTo(form.window, {250, 110});
  EXPECT_FALSE(getCapture());

  form.person.mouseButton(/*down=*/false);
  EXPECT_EQ(form.owner->takeLog().find("OBJECTPLACED"), std::string::npos);
}

}  // namespace
}  // namespace vn
