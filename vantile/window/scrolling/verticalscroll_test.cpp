// Scrolling through rows by lines, pages and the thumb, and the scroll bars that come with it.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"

namespace vn {

using namespace platform;

namespace {

// Each row is 50 pixels wide and 20 high.
std::string numberedRows(int count) { return TestTable{{{"a", "long", "width='50'"}}, numbersUpTo(count)}.definition(); }

constexpr Size tenRowWindow{400, 201};

TEST(VerticalScroll, MovesByPagesLinesAndThumb) {
  WindowFixture fixture(numberedRows(1000), tenRowWindow, VNS_VSCROLL);
  const auto [first, end] = visibleRows(fixture.vantile());
  EXPECT_EQ(first, 0);
  EXPECT_EQ(end, 10);

  const auto firstRowAfter = [&](int code, int thumb = 0) {
    fixture.send(WM_VSCROLL, makeParam(code, thumb));
    return visibleRows(fixture.vantile()).first;
  };
  EXPECT_EQ(firstRowAfter(SB_PAGEDOWN), 10);
  EXPECT_EQ(firstRowAfter(SB_LINEDOWN), 11);
  EXPECT_EQ(firstRowAfter(SB_PAGEUP), 1);
  EXPECT_EQ(firstRowAfter(SB_BOTTOM), 990);
  EXPECT_EQ(firstRowAfter(SB_PAGEDOWN), 990);
  EXPECT_EQ(firstRowAfter(SB_THUMBPOSITION, 5000), 500);
  EXPECT_EQ(firstRowAfter(SB_TOP), 0);
}

TEST(VerticalScroll, ScrollBarsAppearOnlyWhenNeeded) {
  WindowFixture fixture(numberedRows(9), {55, 100}, VNS_VSCROLL | VNS_HSCROLL);
  EXPECT_EQ(fixture.window.getClientRect(), (Rect{0, 0, 39, 84}));
  fixture.window.moveWindow(0, 0, 55, 190);
  EXPECT_EQ(fixture.window.getClientRect(), (Rect{0, 0, 55, 190}));
  fixture.window.moveWindow(0, 0, 100, 100);
  EXPECT_EQ(fixture.window.getClientRect(), (Rect{0, 0, 84, 100}));
}

TEST(VerticalScroll, PagesOverlapByALineInARowTallerThanTheWindow) {
  // The fourth row reaches from y = 60 to 560. A line is a fifth of the window.
  WindowFixture fixture(numberedRows(100), tenRowWindow, VNS_VSCROLL);
  viewOf(fixture.vantile()).setCustomHeight(3, 500);
  refresh(fixture.vantile(), Effects::layout);

  const auto positionsAfterFive = [&](int code) {
    std::string positions;
    for (int step = 0; step < 5; step++) {
      fixture.send(WM_VSCROLL, code);
      positions += std::to_string(scrollPositionOf(fixture.vantile()).y) + " ";
    }
    return positions;
  };
  EXPECT_EQ(positionsAfterFive(SB_PAGEDOWN), "60 220 380 580 780 ");
  EXPECT_EQ(positionsAfterFive(SB_PAGEUP), "580 560 360 200 40 ");
  EXPECT_EQ(positionsAfterFive(SB_LINEDOWN), "60 100 140 180 220 ");
}

TEST(VerticalScroll, PagesShowEveryLineOfATallTextWhole) {
  // The lines of the two texts have different heights.
  const auto textsOf = [](const std::string& height) {
    return "compute(name=left band=detail expression=\"fill('word ', 900 * mod(a, 3))\" x='2' y='20' width='100' font.face='Arial' "
           "font.height='-10' " +
           height +
           ") compute(name=right band=detail expression=\"fill('word ', 700)\" x='110' y='23' width='140' font.face='Arial' "
           "font.height='-13' " +
           height + ")";
  };
  const TestTable list{.columns = {{"a", "long"}}, .data = numbersUpTo(4), .statements = textsOf("height='18' height.autosize=yes")};
  const TestTable form{.columns = {{"a", "long"}}, .data = "1", .rowHeight = 323, .statements = textsOf("height='300'")};
  const struct {
    const char* name;
    const TestTable& table;
    std::string autosize;
    std::function<void(WindowFixture&)> pageDown;
    std::function<void(WindowFixture&)> pageUp;
  } cases[] = {
      {"keys", list, "yes", [](WindowFixture& fixture) { fixture.person.press(VK_NEXT); },
       [](WindowFixture& fixture) { fixture.person.press(VK_PRIOR); }},
      {"bar of a list", list, "yes", [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEDOWN); },
       [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEUP); }},
      {"bar of a form", form, "no", [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEDOWN); },
       [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEUP); }},
  };
  for (const auto& [name, table, autosize, pageDown, pageUp] : cases) {
    for (const int windowHeight : {101, 128, 199}) {
      WindowFixture fixture(table.definition(), {300, windowHeight}, VNS_VSCROLL);
      fixture.modify("vantile.detail.height.autosize=" + autosize);
      VnInstance& vantile = fixture.vantile();
      const int pageHeight = screenTargetOf(vantile).page.cy;

      const auto linesNeverSeenWhole = [&](const std::function<void(WindowFixture&)>& turnPage) {
        std::vector<long> tops;
        const auto top = [&] { return scrollPositionOf(vantile).y + scrollPositionOf(vantile).offsetInRow; };
        for (; tops.empty() || tops.back() != top(); turnPage(fixture)) tops.push_back(top());

        int count = 0;
        for (const char* const text : {"left", "right"}) {
          const VnObject& object = *vantile.findObject(text);
          for (long row = 0; row < viewOf(vantile).rowCount(); row++) {
            const Rect rect = objectRect(vantile, object, row)->offsetRect(0, int(top()) - detailArea(vantile).top);
            const int lineHeight = appearanceOf(vantile, object, row).font.getTextMetrics().height;
            for (int line = rect.top; line + lineHeight <= rect.bottom; line += lineHeight)
              count += std::ranges::none_of(tops, [&](long page) { return page <= line && line + lineHeight <= page + pageHeight; });
          }
        }
        return count;
      };
      EXPECT_EQ(linesNeverSeenWhole(pageDown), 0) << name << " down " << windowHeight;
      EXPECT_EQ(linesNeverSeenWhole(pageUp), 0) << name << " up " << windowHeight;
    }
  }
}

TEST(VerticalScroll, PagesShowAllOfASingleRecordThatGrows) {
  const TestTable table{.columns = {{"a", "long"}}, .data = "1", .rowHeight = 500};
  WindowFixture fixture(table.definition(), {200, 201}, VNS_VSCROLL);
  fixture.modify("vantile.detail.height.autosize=yes");
  for (const int position : {160, 300}) {
    fixture.person.press(VK_NEXT);
    EXPECT_EQ(verticalScrollPosition(fixture.vantile()), position);
  }
}

TEST(VerticalScroll, AFormThatGrowsMovesByRecordsInAWindowOfItsHeight) {
  const TestTable table{.columns = {{"a", "long"}}, .data = numbersUpTo(3), .rowHeight = 200};
  WindowFixture fixture(table.definition(), {200, 200}, VNS_VSCROLL);
  fixture.modify("vantile.detail.height.autosize=yes");
  fixture.send(WM_VSCROLL, SB_LINEDOWN);
  EXPECT_EQ(verticalScrollPosition(fixture.vantile()), 200);
}

TEST(VerticalScroll, PageKeysTurnToTheNextRecordOfAFormThatGrows) {
  const TestTable table{.columns = {{"a", "long"}}, .data = numbersUpTo(3), .rowHeight = 200};
  WindowFixture fixture(table.definition(), {200, 180}, VNS_VSCROLL);
  fixture.modify("vantile.detail.height.autosize=yes");
  for (const int position : {200, 400}) {
    fixture.person.press(VK_NEXT);
    EXPECT_EQ(verticalScrollPosition(fixture.vantile()), position);
  }
  fixture.person.press(VK_PRIOR);
  EXPECT_EQ(verticalScrollPosition(fixture.vantile()), 200);
}

TEST(VerticalScroll, PagesStayInsideARecordTallerThanTheWindow) {
  const TestTable table{.columns = {{"a", "long"}}, .data = numbersUpTo(3), .rowHeight = 500};
  WindowFixture fixture(table.definition(), {200, 201}, VNS_VSCROLL);
  std::string positions;
  for (const int code : {SB_PAGEDOWN, SB_PAGEDOWN, SB_PAGEDOWN, SB_PAGEUP, SB_PAGEUP}) {
    fixture.send(WM_VSCROLL, code);
    positions += std::to_string(verticalScrollPosition(fixture.vantile())) + " ";
  }
  EXPECT_EQ(positions, "160 300 300 140 0 ");
}

TEST(VerticalScroll, WheelAndBarReachEveryRecordOfAForm) {
  // Each record is 100 pixels high. A window of that height lacks one pixel, because of the line below the header.
  const TestTable records{.columns = {{"a", "long"}}, .data = numbersUpTo(4), .rowHeight = 100};
  constexpr int steps = 20;
  for (const int windowHeight : {100, 101, 130, 199, 210}) {
    WindowFixture fixture(records.definition(), {200, windowHeight}, VNS_VSCROLL);
    const auto recordsSeen = [&](const std::function<void()>& scroll) {
      std::string seen;
      for (int step = 0; step < steps; step++) {
        const std::string first = std::to_string(visibleRows(fixture.vantile()).first + 1);
        if (!seen.ends_with(first)) seen += first;
        scroll();
      }
      return seen;
    };
    const bool showsTwo = windowHeight > 200;
    const std::string expected = showsTwo ? "13" : "1234";
    EXPECT_EQ(recordsSeen([&] { fixture.person.wheel(fixture.window, {50, 10}, -1); }), expected) << windowHeight;
    EXPECT_EQ(recordsSeen([&] { fixture.person.wheel(fixture.window, {50, 10}, 1); }), showsTwo ? "31" : "4321") << windowHeight;
    EXPECT_EQ(recordsSeen([&] { fixture.send(WM_VSCROLL, SB_LINEDOWN); }), showsTwo ? "123" : "1234") << windowHeight;
    EXPECT_EQ(recordsSeen([&] { fixture.send(WM_VSCROLL, SB_PAGEUP); }), showsTwo ? "31" : "4321") << windowHeight;
  }
}

TEST(VerticalScroll, WheelUpPassesNoHighRowUnseen) {
  const TestTable table{.columns = {{"a", "long"}},
                        .data = numbersUpTo(12),
                        .statements = "rectangle(band=detail x='0' y='0' width='9' height='9~tif(a < 3, 150, 9)')"};
  WindowFixture fixture(table.definition(), {200, 201}, VNS_VSCROLL);
  fixture.modify("vantile.detail.height.autosize=yes");
  fixture.send(WM_VSCROLL, SB_BOTTOM);
  fixture.person.wheel(fixture.window, {50, 10}, 1);
  EXPECT_EQ(visibleRows(fixture.vantile()).first, 1);
}

TEST(VerticalScroll, LeavesTheCurrentRowWhereItIs) {
  const std::function<void(WindowFixture&)> steps[] = {
      [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_LINEDOWN); },
      [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEDOWN); },
      [](WindowFixture& fixture) {
        fixture.person.wheel(fixture.window, {50, 10}, -1);
      },
  };
  for (const int rowHeight : {20, 250, 500}) {
    for (const auto& scroll : steps) {
      const TestTable table{.columns = {{"a", "long"}}, .data = numbersUpTo(30), .rowHeight = rowHeight};
      WindowFixture fixture(table.definition(), {200, 300}, VNS_VSCROLL);
      for (int step = 0; step < 9; step++) scroll(fixture);
      EXPECT_EQ(fixture.send(VNM_GETROW), 1) << rowHeight;
      EXPECT_EQ(fixture.owner->log.find("ROWFOCUS"), std::string::npos) << rowHeight;
      EXPECT_EQ(visibleRows(fixture.vantile()).first > 0, rowHeight < 300) << rowHeight;
    }
  }
}

TEST(VerticalScroll, TypedTextIsSeenBesideARowThatIsTallerThanTheWindow) {
  // Each row begins with a field. Only the fourth has a long text below it.
  constexpr int fieldHeight = 18;
  const TestTable list{.columns = {{"a", "long"}},
                       .data = numbersUpTo(12),
                       .statements =
                           "compute(band=detail expression=\"if(a = 4, fill('word ', 900), '')\" x='2' y='20' width='100' height='0' "
                           "height.autosize=yes)"};
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> scroll;
  } steps[] = {
      {"PageDown", [](WindowFixture& fixture) { fixture.person.press(VK_NEXT); }},
      {"wheel",
       [](WindowFixture& fixture) {
         fixture.person.wheel(fixture.window, {50, 10}, -1);
       }},
      {"End and PageUp",
       [](WindowFixture& fixture) {
         if (fixture.send(VNM_GETROW) == 1) fixture.person.press(VK_END, MK_CONTROL);
         fixture.person.press(VK_PRIOR);
       }},
  };
  for (const auto& [name, scroll] : steps) {
    for (int count = 1; count < 9; count++) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(count));
      WindowFixture fixture(list.definition(), tenRowWindow, VNS_VSCROLL);
      fixture.modify("vantile.detail.height.autosize=yes");
      ASSERT_GT(screenLayout(fixture.vantile())->rowHeight(3), 2 * tenRowWindow.cy);
      for (int step = 0; step < count; step++) scroll(fixture);
      fixture.person.type("7");

      // Only keys lead to another row of a list.
      const long row = fixture.send(VNM_GETROW) - 1;
      EXPECT_TRUE(row == 0 || std::string_view(name) != "wheel") << "row " << row;
      const long fieldTop = screenLayout(fixture.vantile())->detailTop(row) - scrollPositionOf(fixture.vantile()).y;
      EXPECT_GE(fieldTop, 0) << "row " << row;
      EXPECT_LE(fieldTop + fieldHeight, tenRowWindow.cy) << "row " << row;
    }
  }
}

TEST(VerticalScroll, VisibleRowsStayWhenRowsAboveAreInsertedOrDeleted) {
  WindowFixture fixture(numberedRows(100), tenRowWindow, VNS_VSCROLL);
  fixture.send(VNM_SCROLLTOROW, 0, 51);
  EXPECT_EQ(visibleRows(fixture.vantile()).first, 50);

  EXPECT_EQ(fixture.send(VNM_DELETEROW, 0, 1), VN_DONE);
  EXPECT_EQ(fixture.send(VNM_GETROW), 50);
  EXPECT_EQ(visibleRows(fixture.vantile()).first, 49);
  EXPECT_EQ(fixture.send(VNM_DELETEROW, 0, 100), VNE_BADROW);

  fixture.owner->takeLog();
  EXPECT_EQ(fixture.send(VNM_INSERTROW, 0, 1), 1);
  EXPECT_EQ(fixture.owner->takeLog(), "ROWFOCUSCHANGING (50, 51) ROWFOCUSCHANGED (51) ITEMFOCUSCHANGED (51, a)");
  EXPECT_EQ(visibleRows(fixture.vantile()).first, 50);
}

TEST(VerticalScroll, NewHeightLeadsToTheTopUnlessAllRowsAreAlike) {
  const std::string alike = numberedRows(100);
  const std::string group = " group(level=1 by=('int(a / 9)') header.height=20)";
  const struct {
    std::string definition;
    long firstRow;
  } cases[] = {{alike, 50}, {alike + group, 0}, {alike + " detail(height=20 height.autosize=yes)", 0}};
  for (const auto& [definition, firstRow] : cases) {
    WindowFixture fixture(definition, tenRowWindow, VNS_VSCROLL);
    fixture.send(VNM_SCROLLTOROW, 0, 51);
    const long before = visibleRows(fixture.vantile()).first;
    EXPECT_GT(before, 30) << definition;

    fixture.window.moveWindow(0, 0, 300, tenRowWindow.cy);
    EXPECT_EQ(visibleRows(fixture.vantile()).first, before) << definition;
    fixture.window.moveWindow(0, 0, 300, 160);
    EXPECT_EQ(visibleRows(fixture.vantile()).first, firstRow) << definition;
  }
}

}  // namespace
}  // namespace vn
