#include "platform/controls/popupmenu.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/testing/fakedisplay.h"
#include "platform/window/testing/person.h"

namespace platform {
namespace {

TEST(PopupMenu, ChoosesWithMouseAndKeysAndLeavesTheFocusedWindowAlone) {
  Person person;
  registerControls();
  const Window edit = createWindow({.className = "edit", .style = WS_POPUP | WS_VISIBLE, .width = 300, .height = 200});
  const Menu menu{{{1, "&Open"}, {2, "Cu&t", false}, {}, {3, "&Last"}}};
  const auto atHeight = [](Window popup, int percent) { return Point{30, popup.getClientRect().height() * percent / 100}; };

  const struct {
    std::function<void(Window)> action;
    int chosen;
  } cases[] = {
      {[&](Window popup) { person.click(popup, atHeight(popup, 85)); }, 3},
      {[&](Window popup) { person.click(popup, atHeight(popup, 45)); }, 0},  // A disabled item leaves the menu open.
      {[&](Window) {
         person.click(edit, {280, 190});
       },
       0},
      {[&](Window) { person.type("tL"); }, 3},
      {[&](Window) { person.press(VK_ESCAPE); }, 0},
      {[&](Window) {
         for (const int key : {VK_DOWN, VK_DOWN, VK_RETURN}) person.press(key);
       },
       3},
      {[&](Window) {
         for (const int key : {VK_UP, VK_DOWN, VK_RETURN}) person.press(key);
       },
       1},
  };
  for (const auto& [action, chosen] : cases) {
    SCOPED_TRACE(person.modals.size());
    person.onNextModal([&](Window popup) {
      EXPECT_EQ(getFocus(), edit);
      action(popup);
    });
    EXPECT_EQ(trackPopupMenu(menu, edit.clientToScreen({10, 10}), edit), chosen);
    person.wait(0);
    EXPECT_EQ(person.modals.back().expected, person.modals.size() != 2);
    EXPECT_FALSE(getCapture());
  }
  EXPECT_EQ(edit.getWindowText(), "");

  person.onNextModal([&](Window popup) {
    EXPECT_LE(popup.getWindowRect().right, getSystemMetrics(SM_CXSCREEN));
    edit.destroyWindow();
  });
  EXPECT_EQ(trackPopupMenu(menu, {getSystemMetrics(SM_CXSCREEN) - 5, 0}, edit), 0);
}

TEST(PopupMenu, OpensOnTheMonitorOfItsWindowLikeListsAndQuestions) {
  Person person;
  FakeDisplay display;
  display.monitorAreas = {{0, 0, 900, 900}, {900, 1000, 1800, 1500}};
  registerControls();
  const Window combo = createWindow(
      {.className = "combobox", .style = WS_POPUP | WS_VISIBLE | CBS_DROPDOWNLIST, .x = 950, .y = 1010, .width = 100, .height = 22});
  person.click(combo, {5, 5});
  EXPECT_GE(combo.children().back().getWindowRect().top, 1000);

  const auto closeOnMonitor = [&](Window popup) {
    EXPECT_GE(popup.getWindowRect().top, 1000);
    EXPECT_LE(popup.getWindowRect().bottom, 1500);
    person.press(VK_ESCAPE);
  };
  person.onNextModal(closeOnMonitor);
  trackPopupMenu({{{1, "&Open"}}}, {960, 1020}, combo);
  person.onNextModal(closeOnMonitor);
  messageBox(combo, "Go on?" + std::string(40, '\n'), "Question", MB_OK);
}

}  // namespace
}  // namespace platform
