#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/testing/person.h"

namespace platform {
namespace {

struct ComboBoxes : testing::Test {
  using Commands = std::vector<Param>;
  static constexpr int chosenId = 10;
  static constexpr int typedId = 11;

  ComboBoxes() {
    registerControls();
    const DialogTemplate content("dialog\n  combo 10 \"&Fruit:\" sort\n  combo 11 \"&Other:\" type limit=6\n  button 1 \"OK\" default");
    dialog = createDialog(content, {}, recordCommand, param(&commands));
    chosen = dialog.getDlgItem(chosenId);
    typed = dialog.getDlgItem(typedId);
    for (const Window combo : {chosen, typed}) {
      for (const char* text : {"pear", "Apple", "fig"}) combo.sendMessage(CB_ADDSTRING, 0, param(text));
    }
    person.wait(0);
    commands.clear();
  }

  static Param recordCommand(Dialog dialog, unsigned message, Param wParam, Param) {
    if (message == WM_COMMAND) dialog.parameter<Commands>().push_back(wParam);
    return message == WM_INITDIALOG;
  }

  Commands takeCommands() { return std::exchange(commands, {}); }
  static Window listOf(Window combo) { return combo.children().back(); }

  Commands commands;
  Person person;
  Dialog dialog;
  Window chosen;
  Window typed;
};

TEST_F(ComboBoxes, MessagesChangeTheTextWithoutNotifying) {
  EXPECT_EQ(getListText(chosen, 0), "Apple");
  EXPECT_EQ(getListText(typed, 0), "pear");
  for (const Window combo : {chosen, typed}) {
    EXPECT_NE(combo.sendMessage(CB_SELECTSTRING, -1, param("FI")), CB_ERR);
    EXPECT_EQ(combo.sendMessage(CB_SELECTSTRING, -1, param("x")), CB_ERR);
    EXPECT_EQ(combo.getWindowText(), "fig");
    combo.setWindowText("plum");
    EXPECT_EQ(combo.getWindowText(), combo == typed ? "plum" : "fig");
    combo.sendMessage(CB_RESETCONTENT);
    EXPECT_EQ(combo.getWindowText(), "");
  }
  EXPECT_EQ(takeCommands(), Commands{});
}

TEST_F(ComboBoxes, MouseChoosesFromTheListAndAClickElsewhereClosesIt) {
  person.click(chosen, {5, 5});
  const Window list = listOf(chosen);
  ASSERT_TRUE(list.isWindowVisible());
  person.click(list, {5, list.getClientRect().bottom - 3});
  EXPECT_EQ(chosen.getWindowText(), "pear");
  EXPECT_EQ(getFocus(), chosen);
  EXPECT_EQ(takeCommands(),
            (Commands{makeParam(chosenId, CBN_DROPDOWN), makeParam(chosenId, CBN_SELCHANGE), makeParam(chosenId, CBN_CLOSEUP)}));

  person.click(chosen, {5, 5});
  person.moveTo(list, {5, 3});
  person.click(dialog, {2, 2});
  EXPECT_FALSE(list.isWindowVisible());
  EXPECT_EQ(chosen.sendMessage(CB_GETCURSEL), 2);
}

TEST_F(ComboBoxes, ScrollBarOfALongListWorks) {
  for (int number = 0; number < 20; number++) chosen.sendMessage(CB_ADDSTRING, 0, param(std::to_string(number).c_str()));
  person.click(chosen, {5, 5});
  const Window list = listOf(chosen);
  person.click(list, {list.getClientRect().right + 5, list.getClientRect().bottom - 5});
  EXPECT_EQ(list.sendMessage(LB_GETTOPINDEX), 1);
  EXPECT_TRUE(chosen.sendMessage(CB_GETDROPPEDSTATE));
}

TEST_F(ComboBoxes, ListIsEnabledInAModalDialogWithoutOwner) {
  person.onNextModal([&](Dialog modal) {
    person.press(VK_F4);
    EXPECT_TRUE(listOf(modal.getDlgItem(chosenId)).isWindowEnabled());
  });
  dialogBox(DialogTemplate("dialog\n  combo 10"), {}, recordCommand, param(&commands));
}

TEST_F(ComboBoxes, EnterAndEscapeReachTheDialogOnlyWhileTheListIsClosed) {
  person.type("f");
  EXPECT_EQ(chosen.getWindowText(), "fig");
  for (const int key : {VK_F4, VK_DOWN, VK_ESCAPE}) person.press(key);
  EXPECT_EQ(chosen.getWindowText(), "fig");
  person.press(VK_DOWN, MK_ALT);
  for (const int key : {VK_UP, VK_RETURN}) person.press(key);
  EXPECT_EQ(chosen.getWindowText(), "Apple");
  for (const Param command : takeCommands()) EXPECT_EQ(loWord(command), chosenId);

  person.press(VK_RETURN);
  EXPECT_EQ(takeCommands(), Commands{IDOK});
}

TEST_F(ComboBoxes, TypingReplacesTheChosenItem) {
  person.press('O', MK_ALT);
  person.press(VK_DOWN);
  EXPECT_EQ(typed.getWindowText(), "pear");
  person.type("cherry pie");
  EXPECT_EQ(typed.getWindowText(), "cherry");
  EXPECT_EQ(typed.sendMessage(CB_GETCURSEL), CB_ERR);
  EXPECT_EQ(takeCommands().back(), makeParam(typedId, CBN_EDITCHANGE));

  person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(takeCommands(), (Commands{makeParam(typedId, CBN_KILLFOCUS), makeParam(chosenId, CBN_SETFOCUS)}));
}

}  // namespace
}  // namespace platform
