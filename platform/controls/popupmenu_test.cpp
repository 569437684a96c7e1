#include "platform/controls/popupmenu.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/controls/controls.h"
#include "platform/window/input.h"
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

}  // namespace
}  // namespace platform
