// Scrolling through rows by lines, pages and the thumb, and the scroll bars that come with it.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/rows/store/view.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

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

TEST(VerticalScroll, PagingSkipsNothingOfRowTallerThanWindow) {
  // The fourth row reaches from y = 60 to 560.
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
  EXPECT_EQ(positionsAfterFive(SB_PAGEDOWN), "60 260 460 660 860 ");
  EXPECT_EQ(positionsAfterFive(SB_PAGEUP), "660 560 360 160 0 ");
  EXPECT_EQ(positionsAfterFive(SB_LINEDOWN), "20 40 60 100 140 ");
}

TEST(VerticalScroll, WheelAndBarReachEveryRecordOfAForm) {
  // Each record is 100 pixels high. A window of that height lacks one pixel, because of the line below the header.
  const TestTable records{.columns = {{"a", "long"}}, .data = numbersUpTo(4), .rowHeight = 100};
  constexpr int steps = 20;
  for (const int windowHeight : {60, 99, 100, 101, 130, 199, 210}) {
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

TEST(VerticalScroll, AFormWithOneRecordShowsTheOneThatIsTypedInto) {
  const TestTable records{.columns = {{"a", "long"}}, .data = numbersUpTo(6), .rowHeight = 100};
  constexpr int firstRecord = 3;
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> scroll;
    int record;
  } cases[] = {
      {"wheel down",
       [](WindowFixture& fixture) {
         fixture.person.wheel(fixture.window, {50, 10}, -1);
       },
       4},
      {"wheel up",
       [](WindowFixture& fixture) {
         fixture.person.wheel(fixture.window, {50, 10}, 1);
       },
       2},
      {"line", [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_LINEDOWN); }, 4},
      {"page", [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, SB_PAGEUP); }, 2},
      {"thumb", [](WindowFixture& fixture) { fixture.send(WM_VSCROLL, makeParam(SB_THUMBPOSITION, 10000)); }, 6},
      {"position", [](WindowFixture& fixture) { fixture.modify("vantile.verticalscrollposition='400'"); }, 5},
      {"program", [](WindowFixture& fixture) { vnSetCurrentRowCol(fixture.window.id(), 5, 1); }, 5},
  };
  for (const int height : {101, 130, 199}) {
    for (const auto& [name, scroll, record] : cases) {
      WindowFixture fixture(records.definition(), {200, height}, VNS_VSCROLL);
      fixture.send(VNM_SCROLLTOROW, 0, firstRecord);
      scroll(fixture);
      EXPECT_EQ(visibleRows(fixture.vantile()).first + 1, record) << name << " " << height;

      fixture.person.type("9");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(record, 1), "9") << name << " " << height;
      EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 1) << name << " " << height;
    }
  }
}

TEST(VerticalScroll, AFormWithOneRecordFollowsItWhenRowsMove) {
  const TestTable records{.columns = {{"a", "long"}}, .data = numbersUpTo(6), .rowHeight = 100};
  const struct {
    const char* name;
    std::function<void(WindowFixture&)> change;
  } cases[] = {
      {"sort",
       [](WindowFixture& fixture) {
         fixture.modify("vantile.table.sort='a D'");
         fixture.send(VNM_SORT);
       }},
      {"filter",
       [](WindowFixture& fixture) {
         fixture.modify("vantile.table.filter='a > 1'");
         fixture.send(VNM_FILTER);
       }},
      {"insert", [](WindowFixture& fixture) { fixture.send(VNM_INSERTROW, 0, 1); }},
      {"delete", [](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 1); }},
      {"resize",
       [](WindowFixture& fixture) {
         fixture.window.moveWindow(0, 0, 200, 350);
         fixture.send(WM_VSCROLL, SB_TOP);
         fixture.window.moveWindow(0, 0, 200, 150);
       }},
  };
  for (const int height : {60, 101, 130, 199}) {
    for (const auto& [name, change] : cases) {
      WindowFixture fixture(records.definition(), {200, height}, VNS_VSCROLL);
      fixture.send(VNM_SCROLLTOROW, 0, 3);
      change(fixture);
      const Param current = fixture.send(VNM_GETROW);
      EXPECT_EQ(visibleRows(fixture.vantile()).first + 1, current) << name << " " << height;
      EXPECT_EQ(fixture.item(int(current), 1), "3") << name << " " << height;
    }
  }
}

// A record with its group bands or a long text can be taller than the window, although the window has space for all its fields.
TEST(VerticalScroll, AFormNeverShowsTheFieldsOfAnotherRecordInsteadOfTheCurrentOne) {
  constexpr int recordCount = 8;
  const TestTable grouped{.columns = {{"a", "long"}},
                          .data = numbersUpTo(recordCount),
                          .rowHeight = 190,
                          .statements = "group(level=1 header.height=24 trailer.height=20 by=('a'))"};
  const TestTable growing{.columns = {{"a", "long"}},
                          .data = numbersUpTo(recordCount),
                          .rowHeight = 100,
                          .statements =
                              "compute(band=detail expression=\"fill('word ', 100 * mod(a, 4))\" x='2' y='40' width='100' "
                              "height='16' height.autosize=yes)"};
  const struct {
    const char* name;
    std::string definition;
    std::string autosize;
    std::vector<int> windowHeights;
  } forms[] = {
      {"grouped", grouped.definition(), "no", {100, 150, 189, 190, 191, 200, 214, 225, 240}},
      {"growing", growing.definition(), "yes", {60, 80, 90, 110, 140, 180}},
  };
  for (const auto& [name, definition, autosize, windowHeights] : forms) {
    for (const int windowHeight : windowHeights) {
      WindowFixture fixture(definition, {200, windowHeight}, VNS_VSCROLL);
      fixture.modify("vantile.detail.height.autosize=" + autosize);
      const auto top = [&] {
        const ScrollPosition position = scrollPositionOf(fixture.vantile());
        return position.y + position.offsetInRow;
      };
      const auto recordsWithVisibleField = [&] {
        constexpr int fieldHeight = 18;
        const auto layout = screenLayout(fixture.vantile());
        std::vector<Param> records;
        for (long row = 0; row < recordCount; row++) {
          const long fieldTop = layout->detailTop(row) - top();
          if (fieldTop >= 0 && fieldTop + fieldHeight <= layout->pageHeight()) records.push_back(row + 1);
        }
        return records;
      };
      const struct {
        const char* name;
        bool isDown;
        std::function<void()> scroll;
      } steps[] = {
          {"line down", true, [&] { fixture.send(WM_VSCROLL, SB_LINEDOWN); }},
          {"line up", false, [&] { fixture.send(WM_VSCROLL, SB_LINEUP); }},
          {"page down", true, [&] { fixture.send(WM_VSCROLL, SB_PAGEDOWN); }},
          {"page up", false, [&] { fixture.send(WM_VSCROLL, SB_PAGEUP); }},
          {"PageDown key", true, [&] { fixture.person.press(VK_NEXT); }},
          {"PageUp key", false, [&] { fixture.person.press(VK_PRIOR); }},
      };
      for (const auto& [step, isDown, scroll] : steps) {
        const std::string place = std::string(name) + " " + std::to_string(windowHeight) + " " + step;
        for (long before = -1; top() != before;) {
          before = top();
          scroll();
          const std::vector<Param> seen = recordsWithVisibleField();
          EXPECT_TRUE(seen.empty() || std::ranges::count(seen, fixture.send(VNM_GETROW))) << place << " at " << top();

          // Only the lower part of a record without a text is empty.
          const auto layout = screenLayout(fixture.vantile());
          const long firstUnseen = before + screenTargetOf(fixture.vantile()).page.cy;
          const bool skipsLines = isDown && before >= 0 && top() > firstUnseen && layout->rowHeight(layout->rowAt(firstUnseen)) > 100;
          EXPECT_FALSE(autosize == "yes" && skipsLines) << place << " from " << before << " to " << top();
        }
        EXPECT_EQ(fixture.send(VNM_GETROW), isDown ? recordCount : 1) << place;
      }
    }
  }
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
    for (const int windowHeight : {70, 101, 128, 199}) {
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

TEST(VerticalScroll, WheelStopsInARecordOnlyIfThereIsMoreToRead) {
  // Each record has a text from 0 to 18 and another from 80 to 98. It ends at 110, which is all that the frame reaches.
  const TestTable records{.columns = {{"a", "long"}},
                          .data = numbersUpTo(3),
                          .rowHeight = 110,
                          .statements =
                              "text(band=detail text='end' x='0' y='80' width='50' height='18') "
                              "rectangle(band=detail x='0' y='0' width='90' height='109')"};
  const struct {
    int windowHeight;
    int notchesDown;
    int notchesUp;
  } cases[] = {{110, 1, 1}, {105, 1, 1}, {97, 1, 1}, {88, 2, 2}, {60, 5, 6}};
  for (const auto& [windowHeight, notchesDown, notchesUp] : cases) {
    WindowFixture fixture(records.definition(), {200, windowHeight}, VNS_VSCROLL);
    const auto notchesToNextRecord = [&](int direction) {
      const long record = visibleRows(fixture.vantile()).first;
      int count = 0;
      while (visibleRows(fixture.vantile()).first == record && count < 20) {
        fixture.person.wheel(fixture.window, {50, 10}, direction);
        count++;
      }
      return count;
    };
    EXPECT_EQ(notchesToNextRecord(-1), notchesDown) << windowHeight;
    EXPECT_EQ(notchesToNextRecord(-1), notchesDown) << windowHeight;

    // The wheel returns to the end of the second record.
    EXPECT_EQ(notchesToNextRecord(1), 1) << windowHeight;
    EXPECT_EQ(notchesToNextRecord(1), notchesUp) << windowHeight;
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

}  // namespace
}  // namespace vn
