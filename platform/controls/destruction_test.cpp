// Windows that die inside whatever their controls call.
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr const char* form = R"(dialog "form"
  edit 10 "&Edit:"
  edit 11 "&Notes:" multiline
  list 20 "&List:" multi
  check 30 "&Check"
  radio 31 "&Radio"
  scroll 40
  button 1 "OK" default)";

int messagesLeft;
Window victim;

// Counts what the dialog hears; at the message whose turn it is somebody dies.
Param die(Dialog dialog, unsigned message, Param, Param) {
  if (message == WM_INITDIALOG) {
    for (const char* text : {"a", "b", "c"}) dialog.getDlgItem(20).sendMessage(LB_ADDSTRING, 0, param(text));
  }
  if (messagesLeft-- == 0) victim.isWindow() ? victim.destroyWindow() : dialog.destroyWindow();
  return message == WM_INITDIALOG;
}

void useAll(Person& person, Dialog dialog) {
  person.type("x\ty\t ");
  person.press(VK_DOWN);
  person.type("\t \t ");
  for (const int id : {10, 11, 20, 30, 31, 40}) {
    person.doubleClick(dialog.getDlgItem(id), {20, 8});
    person.drag(dialog.getDlgItem(id), {5, 5}, {40, 9});
  }
  for (const int id : {10, 11}) {
    for (const unsigned message : {EM_REPLACESEL, WM_CUT, WM_PASTE, WM_UNDO}) dialog.getDlgItem(id).sendMessage(message, 0, 0);
    dialog.setDlgItemText(id, "z");
  }
  person.press(VK_RETURN);
}

TEST(DyingWindows, MayDieInAnyMessageOfADialog) {
  registerControls();
  const DialogTemplate wanted(form);
  int survived = 0;
  for (int turn = 0; !survived; turn += 1 + turn / 40) {
    MessageLog heard;
    Person person;
    const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 500, 500});
    messagesLeft = turn;
    victim = turn % 2 ? main : Window();
    const Dialog dialog = createDialog(wanted, main, die);
    useAll(person, dialog);
    survived = dialog.isWindow();
    ASSERT_LT(turn, 5000);
  }
}

TEST(DyingWindows, MayDieInABoxThatTheyHaveOpened) {
  registerControls();
  for (const bool modal : {false, true}) {
    MessageLog heard;
    Person person;
    const Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 500, 500});
    const DialogProc ask = [](Dialog dialog, unsigned message, Param wParam, Param) -> Param {
      if (message == WM_COMMAND && hiWord(wParam) == EN_CHANGE) messageBox(dialog, "Sure?", "form", MB_YESNO);
      return 0;
    };
    const auto type = [&](Window) {
      person.onNextModal([&](Window) { main.destroyWindow(); });
      person.type("x");
    };
    if (modal) {
      person.onNextModal(type);
      EXPECT_EQ(dialogBox(DialogTemplate(form), main, ask), -1);
    } else {
      type(createDialog(DialogTemplate(form), main, ask));
    }
    EXPECT_TRUE(Window().children().empty());
    EXPECT_EQ(person.modals.at(0).text, "Sure?");
  }
}

}  // namespace
}  // namespace platform
