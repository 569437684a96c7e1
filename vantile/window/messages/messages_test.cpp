// The life of a window, its messages, and the way its notifications reach an application.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "hostapi/entrylibrary.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/windowowner.h"

namespace vn {

using namespace platform;

namespace {

const std::string updatableTable = TestTable{.columns = {{"a"}, {.name = "b", .column = "update=yes"}},
                                             .data = numbersUpTo(6),
                                             .table = "retrieve='select a, b from t' update='t' updatewhere=0"}
                                       .definition();

TEST(Window, MessageFailsIfOwnerDestroysWindow) {
  WindowFixture fixture(updatableTable);
  fixture.window.moveWindow(0, 0, 300, 100);
  EXPECT_EQ(fixture.owner->takeLog(), "RESIZED (0, 300, 100)");

  fixture.owner->once(VNN_RESIZED, [&] { fixture.window.destroyWindow(); });
  EXPECT_EQ(fixture.send(WM_SIZE, 0, makeParam(200, 100)), VNE_FAILED);
  EXPECT_EQ(instanceOf(fixture.window), nullptr);
}

TEST(Window, OwnerMayDestroyWindowWhenPrintDialogMovesFocus) {
  for (const int notification : {VNN_KILLFOCUS, VNN_SETFOCUS}) {
    WindowFixture fixture(TestTable{.columns = {{"a"}}, .data = "1"}.definition());
    fixture.owner->once(notification, [&] { fixture.window.destroyWindow(); });
    EXPECT_EQ(fixture.send(VNM_PRINT), VNE_FAILED) << notification;
    EXPECT_TRUE(Window().children().empty()) << notification;
  }
}

TEST(Window, LoadsDefinitionNamedByItsText) {
  const std::string folder = std::string(std::getenv("HOME")) + "/forms";
  std::filesystem::create_directory(folder);
  auto library = vm::EntryLibrary::open(folder, vm::EntryLibrary::Access::readWrite);
  ASSERT_TRUE(library && library->write("stock.vno", updatableTable));

  const Person person;
  const auto rowCountOfWindowNamed = [](const std::string& text) {
    return createWindow({.className = "kqvn80", .text = text, .style = WS_POPUP, .width = 100, .height = 100}).sendMessage(VNM_ROWCOUNT);
  };
  EXPECT_EQ(rowCountOfWindowNamed(folder + "(stock)"), 3);
  EXPECT_EQ(rowCountOfWindowNamed(folder + "(other)"), 0) << "the window has no Vantile";
}

TEST(Window, AllowsAnySizeEvenWithoutVantile) {
  const Person person;
  MinMaxInfo limits{.minTrackSize = {100, 100}, .maxTrackSize = {800, 600}};
  createWindow({.className = "kqvn80", .style = WS_POPUP}).sendMessage(WM_GETMINMAXINFO, 0, param(&limits));
  EXPECT_EQ(limits.minTrackSize, (Point{0, 0}));
  EXPECT_EQ(limits.maxTrackSize, (Point{32767, 32767}));
}

TEST(Window, RelayoutUpdatesScrollBars) {
  WindowFixture fixture(updatableTable, {400, 100}, VNS_VSCROLL);
  fixture.vantile().detail.height = 50;
  fixture.send(VNM_RELAYOUT);
  EXPECT_GT(fixture.window.getScrollInfo(SB_VERT).max, 0);
}

TEST(Window, NullStringChangesNothing) {
  WindowFixture fixture(TestTable{.columns = {{"a"}}, .table = "retrieve='select a from t' sort='a D' filter='a > 1'"}.definition());
  const std::string requests = "vantile.table.sort vantile.table.filter vantile.table.select";
  const std::string before = fixture.describe(requests);
  for (const VnMessage message : {VNM_SETSORT, VNM_SETFILTER, VNM_SETSQLSELECT, VNM_GETSQLSELECT, VNM_LOADROWS}) {
    EXPECT_EQ(fixture.send(message), VNE_FAILED) << message;
    EXPECT_EQ(fixture.describe(requests), before) << message;
  }
}

TEST(Window, RequestsFailWithoutTable) {
  WindowFixture fixture("release 8; vantile() detail(height=20)");
  EXPECT_EQ(fixture.send(VNM_INSERTROW), VNE_FAILED);

  const char* select = "left over";
  EXPECT_EQ(fixture.send(VNM_GETSQLSELECT, 0, param(&select)), VNE_FAILED);
  EXPECT_EQ(select, nullptr);
}

TEST(Window, ColumnNameBelongsToCaller) {
  WindowFixture fixture(updatableTable);
  char* const first = reinterpret_cast<char*>(fixture.send(VNM_GETCOLUMN, 1));
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.currentCellName(), "1 b");
  EXPECT_STREQ(first, "a");
  vnStgFree(0, first);
}

TEST(Window, CallbackReadsArgumentsOfInnermostNotification) {
  static std::string seen;
  seen.clear();
  const VnCallback callback = [](VnWindow window, int code) {
    if (code != VNN_ITEMCHANGED) return;

    // This causes other notifications, which must not disturb the arguments of this one.
    vnSendMessage(window, WM_SIZE, 0, makeParam(400, 200));
    const auto* const column = reinterpret_cast<const VnObjectRef*>(vnGetEventArg(window, 1));
    ASSERT_TRUE(column && column->window == window);
    seen = std::to_string(vnGetEventArg(window, 0)) + " " + column->name + " " + std::to_string(column->column) + " " +
           vnGetEventText(window, 2);
    vnSetRC(window, VNR_CHANGE_DISCARD);
  };

  WindowFixture fixture(updatableTable);
  const auto applicationOwner = std::make_shared<WindowOwner>(fixture.window);
  fixture.vantile().state.set<WindowOwner>(applicationOwner);
  setOwner(fixture.vantile(), applicationOwner);
  fixture.send(VNM_CALLBACK, 0, reinterpret_cast<Param>(callback));

  fixture.person.press(VK_TAB);
  fixture.person.type("7");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(seen, "1 b 2 7");
  EXPECT_EQ(fixture.item(1, 2), "2");
}

// Causes every notification that OwnerMayDestroyWindowInEveryNotification lists.
void useWindowInEveryWay(WindowFixture& fixture) {
  const Window window = fixture.window;
  Person& person = fixture.person;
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

  const unsigned messages[] = {WM_RBUTTONDBLCLK, WM_SYSCHAR,   WM_NCHITTEST,  WM_NCLBUTTONDOWN, WM_NCLBUTTONDBLCLK,
                               WM_NCRBUTTONDOWN, VNM_RETRIEVE, VNM_INSERTROW, VNM_UPDATE};
  fixture.send(WM_HSCROLL, SB_LINERIGHT);
  for (const unsigned message : messages) fixture.send(message);
  window.moveWindow(20, 20, 300, 100);
  window.showWindow(SW_HIDE);
}

TEST(Window, OwnerMayDestroyWindowInEveryNotification) {
  const VnNotice codes[] = {
      VNN_RETRIEVESTART,
      VNN_UPDATESTART,
      VNN_DOUBLECLICKED,
      VNN_CLICKED,
      VNN_RIGHTDOUBLECLICKED,
      VNN_ITEMFOCUSCHANGED,
      VNN_ROWFOCUSCHANGED,
      VNN_ROWCHOSEN,
      VNN_ROWFOCUSCHANGING,
      VNN_TABOUT,
      VNN_BACKTABOUT,
      VNN_UPOUT,
      VNN_DOWNOUT,
      VNN_ENTER,
      VNN_KILLFOCUS,
      VNN_MOUSEMOVE,
      VNN_LEFTBUTTONUP,
      VNN_RIGHTBUTTONDOWN,
      VNN_RIGHTBUTTONUP,
      VNN_HSCROLL,
      VNN_VSCROLL,
      VNN_RESIZED,
      VNN_MOVED,
      VNN_SYSCHAR,
      VNN_KEYDOWN,
      VNN_NCHITTEST,
      VNN_NCRBUTTONDOWN,
      VNN_NCLBUTTONDOWN,
      VNN_NCLBUTTONDBLCLK,
  };
  for (const VnNotice code : codes) {
    bool wasDestroyed = false;
    for (const unsigned style : {0u, unsigned(VNS_SELECTCURRENTROW)}) {
      WindowFixture fixture(updatableTable, {80, 50}, style | VNS_VSCROLL | VNS_HSCROLL);
      fixture.owner->once(code, [&] { fixture.window.destroyWindow(); });
      useWindowInEveryWay(fixture);
      wasDestroyed |= !fixture.isOpen();
    }
    EXPECT_TRUE(wasDestroyed) << notificationName(code);
  }
}

}  // namespace
}  // namespace vn
