// A dialog may be destroyed in any handler that one of its controls calls. These tests are most telling under the address sanitizer.
#include <gtest/gtest.h>

#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr const char* allControlsTemplate = R"(dialog "form"
  edit 10 "&Edit:"
  edit 11 "&Notes:" multiline
  list 20 "&List:" multi
  check 30 "&Check"
  radio 31 "&Radio"
  scroll 40
  button 1 "OK" default)";

enum FormId { formEdit = 10, formNotes = 11, formList = 20, formCheck = 30, formRadio = 31, formScrollBar = 40 };

int messagesLeft;
Window victim;

// After `messagesLeft` messages, this procedure destroys `victim`, or the dialog itself if there is no victim.
Param countdownProc(Dialog dialog, unsigned message, Param, Param) {
  if (message == WM_INITDIALOG) {
    for (const char* text : {"a", "b", "c"}) dialog.getDlgItem(formList).sendMessage(LB_ADDSTRING, 0, param(text));
  }
  if (messagesLeft-- == 0) (victim.isWindow() ? victim : Window(dialog)).destroyWindow();
  return message == WM_INITDIALOG;
}

void useEveryControl(Person& person, Dialog dialog) {
  person.type("x\ty\t ");
  person.press(VK_DOWN);
  person.type("\t \t ");
  for (const int id : {formEdit, formNotes, formList, formCheck, formRadio, formScrollBar}) {
    person.doubleClick(dialog.getDlgItem(id), {20, 8});
    person.drag(dialog.getDlgItem(id), {5, 5}, {40, 9});
  }
  for (const int id : {formEdit, formNotes}) {
    for (const unsigned message : {EM_REPLACESEL, WM_CUT, WM_PASTE, WM_UNDO}) dialog.getDlgItem(id).sendMessage(message, 0, 0);
    dialog.setDlgItemText(id, "z");
  }
  person.press(VK_RETURN);
}

TEST(DialogDestruction, IsSafeInAnyMessage) {
  registerControls();
  const DialogTemplate dialogTemplate(allControlsTemplate);

  // Each round destroys the dialog or its owner at a later message, in growing steps, until the actions end before that message.
  bool survived = false;
  for (int fatalMessage = 0; !survived; fatalMessage += 1 + fatalMessage / 40) {
    MessageLog log;
    Person person;
    const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 500, 500});
    messagesLeft = fatalMessage;
    victim = fatalMessage % 2 ? main : Window();
    const Dialog dialog = createDialog(dialogTemplate, main, countdownProc);
    useEveryControl(person, dialog);
    survived = dialog.isWindow();
    ASSERT_LT(fatalMessage, 5000);
  }
}

TEST(DialogDestruction, IsSafeInANestedMessageBox) {
  registerControls();
  for (const bool modal : {false, true}) {
    MessageLog log;
    Person person;
    const Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 500, 500});
    const DialogProc confirmChangeProc = [](Dialog dialog, unsigned message, Param wParam, Param) -> Param {
      if (message == WM_COMMAND && hiWord(wParam) == EN_CHANGE) messageBox(dialog, "Sure?", "form", MB_YESNO);
      return 0;
    };
    const auto typeAndDestroyOwner = [&](Window) {
      person.onNextModal([&](Window) { main.destroyWindow(); });
      person.type("x");
    };

    if (modal) {
      person.onNextModal(typeAndDestroyOwner);
      EXPECT_EQ(dialogBox(DialogTemplate(allControlsTemplate), main, confirmChangeProc), -1);
    } else {
      typeAndDestroyOwner(createDialog(DialogTemplate(allControlsTemplate), main, confirmChangeProc));
    }
    EXPECT_TRUE(Window().children().empty());
    EXPECT_EQ(person.modals.at(0).text, "Sure?");
  }
}

}  // namespace
}  // namespace platform
