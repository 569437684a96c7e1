#include <filesystem>

#include "hostapi/entrylibrary.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

constexpr const char* twoColumns =
    "release 8; vantile(units=1) detail(height=20) table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\" "
    "update=yes) retrieve=\"select a, b from t\" update=\"t\" updatewhere=0) "
    "column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
    "column(name=b band=detail id=2 x=\"50\" y=\"0\" height=\"18\" width=\"50\" tabsequence=20) data(1,2,3,4,5,6)";

std::string numbers(int count) {
  std::string text = "data(";
  for (int i = 1; i <= count; i++) text += (i > 1 ? "," : "") + std::to_string(i);
  return text + ")";
}

const std::string oneColumn =
    "release 8; vantile(units=1) header(height=0) detail(height=20) table(column=(type=long name=a dbname=\"a\")) "
    "column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) ";

TEST(Window, TellsItsOwnerAndGoesWithItsVantile) {
  WindowFixture stage(twoColumns);
  stage.window.moveWindow(0, 0, 300, 100);
  EXPECT_EQ(stage.owner->takeLog(), "910 (0, 300, 100)");
  stage.owner->on(0x910, [&] {
    stage.window.destroyWindow();
    return 0;
  });
  EXPECT_EQ(stage.window.sendMessage(WM_SIZE, 0, makeParam(200, 100)), -1);
  EXPECT_EQ(instanceOf(stage.window), nullptr);
}

TEST(Window, OpensTheDefinitionThatItsTextNames) {
  const std::string library = std::string(getenv("HOME")) + "/forms";
  std::filesystem::create_directory(library);
  auto forms = vm::EntryLibrary::open(library, true);
  ASSERT_TRUE(forms && forms->write("stock", twoColumns));
  Person person;
  const auto rowsIn = [](const std::string& text) {
    return createWindow({.className = "kqvn80", .text = text, .style = WS_POPUP, .width = 100, .height = 100}).sendMessage(1320);
  };
  EXPECT_EQ(rowsIn(library + "(stock)"), 3);
  EXPECT_EQ(rowsIn(library + "(other)"), 0) << "a window without a Vantile";
}

TEST(Window, KeysMoveTheCellAndTellInOrder) {
  WindowFixture stage(twoColumns);
  const auto heard = [&](int key, int held = 0) {
    stage.person.press(key, held);
    return stage.owner->takeLog();
  };
  EXPECT_EQ(heard(VK_TAB), "916 (9, 0) 700 (1, b)");
  EXPECT_EQ(heard(VK_TAB), "916 (9, 0) 802 (1, 2) 800 (2) 700 (2, a)");
  EXPECT_EQ(heard(VK_RETURN), "916 (13, 0) 904 802 (2, 3) 800 (3) 700 (3, a)");
  EXPECT_EQ(heard(VK_DOWN), "916 (40, 0) 903");
  EXPECT_EQ(heard(VK_END), "916 (35, 0)");  // the end of the text
  EXPECT_EQ(heard(VK_TAB), "916 (9, 0) 700 (3, b)");
  EXPECT_EQ(heard(VK_TAB), "916 (9, 0) 900");
  EXPECT_EQ(heard(VK_HOME, MK_CONTROL), "916 (17, 2) 916 (36, 2) 802 (3, 1) 800 (1) 700 (1, a)");
}

TEST(Window, ListsScrollByPagesLinesAndThumb) {  // 200 pixels show ten rows of 20
  WindowFixture stage(oneColumn + numbers(1000), {400, 201}, WS_VSCROLL);
  const auto firstAfter = [&](int code, int thumb = 0) {
    stage.window.sendMessage(WM_VSCROLL, makeParam(code, thumb));
    return visibleRows(stage.vantile()).first;
  };
  EXPECT_EQ(visibleRows(stage.vantile()), (VisibleRows{0, 10}));
  EXPECT_EQ(firstAfter(SB_PAGEDOWN), 10);
  EXPECT_EQ(firstAfter(SB_LINEDOWN), 11);
  EXPECT_EQ(firstAfter(SB_PAGEUP), 1);
  EXPECT_EQ(firstAfter(SB_BOTTOM), 990);
  EXPECT_EQ(firstAfter(SB_PAGEDOWN), 990);
  EXPECT_EQ(firstAfter(SB_THUMBPOSITION, 5000), 500);
  EXPECT_EQ(firstAfter(SB_TOP), 0);
}

TEST(Window, BarsComeAndGoWithTheSize) {  // rows take 50 by 180 pixels
  WindowFixture stage(oneColumn + numbers(9), {55, 100}, WS_VSCROLL | WS_HSCROLL);
  EXPECT_EQ(stage.window.getClientRect(), (Rect{0, 0, 39, 84}));
  stage.window.moveWindow(0, 0, 55, 190);
  EXPECT_EQ(stage.window.getClientRect(), (Rect{0, 0, 55, 190}));
  stage.window.moveWindow(0, 0, 100, 100);
  EXPECT_EQ(stage.window.getClientRect(), (Rect{0, 0, 84, 100}));
}

TEST(Window, PagingSkipsNothingOfARowHigherThanTheWindow) {  // row 4 of 500 pixels stands from 60 to 560
  WindowFixture stage(oneColumn + numbers(100), {400, 201}, WS_VSCROLL);
  viewOf(stage.vantile()).setCustomHeight(3, 500);
  refresh(stage.vantile(), Effects::layout);
  const auto positions = [&](int code) {
    std::string all;
    for (int i = 0; i < 5; i++) {
      stage.window.sendMessage(WM_VSCROLL, code);
      all += std::to_string(scrollPositionOf(stage.vantile()).y) + " ";
    }
    return all;
  };
  EXPECT_EQ(positions(SB_PAGEDOWN), "60 260 460 660 860 ");
  EXPECT_EQ(positions(SB_PAGEUP), "660 560 360 160 0 ");
  EXPECT_EQ(positions(SB_LINEDOWN), "20 40 60 100 140 ");
}

TEST(Window, RowsThatShowStayWhenOthersAboveThemComeOrGo) {
  WindowFixture stage(oneColumn + numbers(100), {400, 201}, WS_VSCROLL);
  vnSendMessage(stage.window.id(), 1315, 0, 51);
  EXPECT_EQ(visibleRows(stage.vantile()).first, 50);
  EXPECT_EQ(vnSendMessage(stage.window.id(), 1307, 0, 1), 1);
  EXPECT_EQ(vnSendMessage(stage.window.id(), 1313, 0, 0), 50);
  EXPECT_EQ(visibleRows(stage.vantile()).first, 49);
  EXPECT_EQ(vnSendMessage(stage.window.id(), 1307, 0, 100), -1);

  stage.owner->takeLog();
  EXPECT_EQ(vnSendMessage(stage.window.id(), 1312, 0, 1), 1);
  EXPECT_EQ(stage.owner->takeLog(), "802 (50, 51) 800 (51) 700 (51, a)");
  EXPECT_EQ(visibleRows(stage.vantile()).first, 50);
}

// Everything that a person and a program do with a window.
void doEverything(WindowFixture& stage) {
  const Window window = stage.window;
  Person& person = stage.person;
  for (const int key : {VK_RETURN, VK_TAB, VK_DOWN, VK_NEXT, VK_PRIOR}) person.press(key);
  person.press(VK_HOME, MK_CONTROL);
  person.press(VK_UP);
  person.press(VK_TAB, MK_SHIFT);
  person.press(VK_END, MK_CONTROL);
  person.press(VK_DOWN);
  person.press(VK_TAB);
  person.wheel(window, {10, 10}, 1);
  person.doubleClick(window, {10, 30});
  person.drag(window, {10, 10}, {10, 50});
  person.click(window, {10, 10}, VK_RBUTTON);
  const unsigned messages[] = {WM_RBUTTONDBLCLK, WM_SYSCHAR, WM_NCHITTEST, WM_NCLBUTTONDOWN, WM_NCLBUTTONDBLCLK, WM_NCRBUTTONDOWN, 1306};
  for (const unsigned message : messages) window.sendMessage(message);
  window.sendMessage(WM_HSCROLL, SB_LINERIGHT);
  window.sendMessage(1312);
  window.sendMessage(1304);
  window.moveWindow(20, 20, 300, 100);
  window.showWindow(SW_HIDE);
}

TEST(Window, MayCloseInEveryNotification) {
  const int codes[] = {0x300, 0x400, 0x500, 0x501, 0x502, 0x700, 0x800, 0x801, 0x802, 0x900, 0x901, 0x902, 0x903, 0x904, 0x905,
                       0x907, 0x909, 0x90A, 0x90B, 0x90D, 0x90E, 0x910, 0x911, 0x912, 0x916, 0x920, 0x921, 0x923, 0x924};
  for (const int code : codes) {
    bool hasClosed = false;
    for (const unsigned style : {0u, unsigned(VNS_SELECTCURRENTROW)}) {
      WindowFixture stage(twoColumns, {80, 50}, style | WS_VSCROLL | WS_HSCROLL);
      stage.owner->on(code, [&] {
        stage.window.destroyWindow();
        return 0;
      });
      doEverything(stage);
      hasClosed |= !stage.window.isWindow();
    }
    EXPECT_TRUE(hasClosed) << std::hex << code;
  }
}

}  // namespace
}  // namespace vn
