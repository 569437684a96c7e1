#include "platform/controls/dialog.h"

#include <gtest/gtest.h>

#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/device.h"
#include "platform/window/display.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr const char* orderTemplate = R"(
# a comment
dialog "New order"
  row
    column
      edit 10 "&Customer:" limit=20
      edit 12 "&Password:" password
    list 20 "&Articles:" h=6
  group "Delivery"
    row
      radio 30 "&Standard"
      radio 31 "E&xpress"
    row
      radio 32 "&Pick up"
    check 40 "&Gift wrapping"
    check3 41 "Says ""yes"""
  row
    button 1 "OK" default
    button 2 "Cancel"
)";

enum OrderId {
  customerId = 10,
  passwordId = 12,
  articlesId = 20,
  standardId = 30,
  expressId = 31,
  pickUpId = 32,
  giftWrappingId = 40,
  saysYesId = 41
};

struct Dialogs : testing::Test {
  Dialogs() { registerControls(); }
  MessageLog log;
  Person person;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 800, 700});
};

std::string dialogLog;

std::string takeDialogLog() { return std::exchange(dialogLog, ""); }

// Returns the log line for a notification from a control.
std::string notification(int id, int code) { return std::to_string(id) + " " + std::to_string(code) + "\n"; }

std::string textChange(int id) { return notification(id, EN_UPDATE) + notification(id, EN_CHANGE); }
std::string clicked(int id) { return notification(id, BN_CLICKED); }

// Logs the life of the dialog and its notifications. OK ends the dialog with 100, and Cancel with 200.
Param loggingProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG) {
    for (const char* text : {"Apples", "Bananas", "Cherries"}) dialog.getDlgItem(articlesId).sendMessage(LB_ADDSTRING, 0, param(text));
    dialogLog = "init " + std::to_string(Window(wParam).getWindowLong(GWL_ID)) + " " + std::to_string(lParam) +
                (dialog.isWindowVisible() ? " shown" : "") + "\n";
    return 1;
  }
  if (message == WM_SHOWWINDOW) dialogLog += wParam ? "shown\n" : "hidden\n";
  if (message == WM_DESTROY) dialogLog += "destroyed\n";
  if (message != WM_COMMAND) return 0;
  dialogLog += notification(loWord(wParam), hiWord(wParam));
  if (loWord(wParam) <= IDCANCEL) dialog.endDialog(loWord(wParam) * 100);
  return 1;
}

TEST_F(Dialogs, ReportUserActionsInOrder) {
  person.onNextModal([&](Window modal) {
    const Dialog dialog(modal);
    EXPECT_FALSE(main.isWindowEnabled());
    EXPECT_EQ(getFocus(), dialog.getDlgItem(customerId));
    EXPECT_EQ(takeDialogLog(), "init 10 7\n" + notification(customerId, EN_SETFOCUS) + "shown\n");

    person.type("Mi");
    person.press('P', MK_ALT);  // A label's mnemonic leads to the field after the label.
    EXPECT_EQ(takeDialogLog(), textChange(customerId) + textChange(customerId) + notification(customerId, EN_KILLFOCUS) +
                                   notification(passwordId, EN_SETFOCUS));

    person.type("x\t");
    person.press(VK_DOWN);
    person.press(VK_DOWN);
    EXPECT_EQ(takeDialogLog(), textChange(passwordId) + notification(passwordId, EN_KILLFOCUS) + notification(articlesId, LBN_SELCHANGE) +
                                   notification(articlesId, LBN_SELCHANGE));

    person.type("\t");
    EXPECT_EQ(getFocus(), dialog.getDlgItem(standardId));
    person.press(VK_LEFT);  // The focus wraps around within the group.
    person.type("\t \t  ");
    person.click(dialog.getDlgItem(expressId), {5, 5});
    EXPECT_EQ(takeDialogLog(), clicked(pickUpId) + clicked(giftWrappingId) + clicked(saysYesId) + clicked(saysYesId) + clicked(expressId));

    EXPECT_EQ(dialog.getDlgItemText(customerId), "Mi");
    EXPECT_EQ(getListText(dialog.getDlgItem(articlesId), int(dialog.getDlgItem(articlesId).sendMessage(LB_GETCURSEL))), "Bananas");
    EXPECT_EQ(dialog.isDlgButtonChecked(standardId), BST_UNCHECKED);
    EXPECT_EQ(dialog.isDlgButtonChecked(expressId), BST_CHECKED);
    EXPECT_EQ(dialog.isDlgButtonChecked(pickUpId), BST_UNCHECKED);
    EXPECT_EQ(dialog.isDlgButtonChecked(giftWrappingId), BST_CHECKED);
    EXPECT_EQ(dialog.isDlgButtonChecked(saysYesId), BST_INDETERMINATE);
    EXPECT_EQ(dialog.getDlgItem(saysYesId).getWindowText(), "Says \"yes\"");
    person.press(VK_RETURN);
  });

  main.setFocus();
  EXPECT_EQ(dialogBox(DialogTemplate(orderTemplate), main, loggingProc, 7), 100);
  EXPECT_EQ(dialogLog, clicked(IDOK) + "hidden\ndestroyed\n");
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_EQ(getFocus(), main);
}

TEST_F(Dialogs, ReturnHowTheyEnded) {
  const auto run = [&](ModalHandler action) {
    person.onNextModal(action);
    return dialogBox(DialogTemplate(orderTemplate), main, loggingProc);
  };
  EXPECT_EQ(run([&](Window) { person.press(VK_ESCAPE); }), 200);
  EXPECT_EQ(run([](Window dialog) { dialog.sendMessage(WM_CLOSE); }), 200);
  EXPECT_EQ(run([&](Window dialog) { person.click(dialog.getDlgItem(IDCANCEL), {9, 9}); }), 200);
  EXPECT_EQ(run([](Window dialog) { dialog.destroyWindow(); }), -1);
  EXPECT_EQ(dialogBox(DialogTemplate("dialog \"early\""), main,
                      [](Dialog dialog, unsigned message, Param, Param) -> Param {
                        if (message == WM_INITDIALOG) dialog.endDialog(5);
                        return 0;
                      }),
            5);
}

TEST_F(Dialogs, ReturnTheResultThatTheProcedureSet) {
  const Dialog dialog = createDialog(DialogTemplate("dialog \"panel\" child\n  text 5 \"here\""), main,
                                     [](Dialog dialog, unsigned message, Param wParam, Param) -> Param {
                                       dialog.setResult(42);
                                       // A nested message has its own result.
                                       if (message == WM_USER && wParam) dialog.sendMessage(WM_USER);
                                       return message == WM_USER || message == WM_CTLCOLORSTATIC ? 77 : 0;
                                     });
  EXPECT_EQ(dialog.getParent(), main);
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_EQ(dialog.sendMessage(WM_USER, 1), 42);
  EXPECT_EQ(dialog.sendMessage(WM_CTLCOLORSTATIC), 77);
  EXPECT_EQ(dialog.sendMessage(WM_USER + 1), 0);
}

TEST_F(Dialogs, ModelessDialogCanBeEndedFromOutsideItsHandlers) {
  const Dialog dialog = createDialog(DialogTemplate(orderTemplate), main, nullptr);
  person.wait(0);
  dialog.endDialog(0);
  EXPECT_FALSE(dialog.isWindow());
}

TEST_F(Dialogs, ParseWholeNumbers) {
  const Dialog dialog = createDialog(DialogTemplate("dialog \"n\"\n  edit 5"), main, nullptr);
  const struct {
    const char* text;
    std::optional<unsigned> number;
  } cases[] = {{" 12 ", 12}, {"", {}}, {"1x", {}}, {"4294967296", {}}, {"-1", {}}};
  for (const auto& [text, number] : cases) {
    dialog.setDlgItemText(5, text);
    EXPECT_EQ(dialog.getDlgItemInt(5), number) << text;
  }
}

TEST(DialogTemplates, ErrorsNameLineAndReason) {
  const struct {
    const char* text;
    const char* reason;
  } cases[] = {
      {"", "Dialog template, line 0: no dialog"},
      {"dialog \"a\"\n  button 1 \"b", "Dialog template, line 2: a text has no end"},
      {"dialog\n    button 1", "Dialog template, line 2: indentation does not fit"},
      {"dialog\n  edit 1 default", "Dialog template, line 2: unknown word default"},
      {"dialog\n  edit 1 limit=x", "Dialog template, line 2: not a number: x"},
  };
  for (const auto& [text, reason] : cases) {
    try {
      DialogTemplate malformed{text};
      ADD_FAILURE() << text;
    } catch (const std::exception& error) {
      EXPECT_STREQ(error.what(), reason);
    }
  }
}

TEST_F(Dialogs, MessageBoxReturnsThePressedButton) {
  struct Case {
    unsigned style;
    std::function<void(Window)> action;
    int pressed;
  };
  const Case cases[] = {
      {MB_OK, [&](Window) { person.press(VK_RETURN); }, IDOK},
      {MB_OK, [&](Window) { person.press(VK_ESCAPE); }, IDOK},
      {MB_OKCANCEL, [&](Window box) { box.sendMessage(WM_CLOSE); }, IDCANCEL},
      {MB_YESNO, [&](Window box) { box.sendMessage(WM_CLOSE); }, IDNO},
      {MB_YESNO | MB_DEFBUTTON2, [&](Window) { person.press(VK_RETURN); }, IDNO},
      {MB_YESNO | MB_DEFBUTTON2, [&](Window) { person.type("y"); }, IDYES},
      {MB_YESNOCANCEL | MB_ICONQUESTION, [&](Window) { person.type("\t "); }, IDNO},
      {MB_YESNOCANCEL,
       [&](Window box) {
         person.click(box.getDlgItem(IDYES), {9, 9});
       },
       IDYES},
      {MB_YESNOCANCEL, [&](Window) { main.destroyWindow(); }, IDCANCEL},
  };
  for (const Case& testCase : cases) {
    person.onNextModal(testCase.action);
    EXPECT_EQ(messageBox(main, "A & B?", "Caption", testCase.style), testCase.pressed) << testCase.style;
    EXPECT_EQ(person.modals.back().text, "A & B?");
  }
}

TEST_F(Dialogs, MessageBoxWithALongPathFitsTheScreen) {
  int width = 0;
  person.onNextModal([&](Window box) {
    width = box.getWindowRect().width();
    box.sendMessage(WM_CLOSE);
  });
  messageBox(main, "Replace /" + std::string(400, 'x') + "?", "Caption", MB_YESNO);
  EXPECT_LT(width, 1000);
}

TEST_F(Dialogs, MessageBoxWithALongTextFitsTheScreen) {
  std::string lines;
  for (int line = 1; line <= 60; line++) lines += "Line " + std::to_string(line) + "\r\n";
  std::string words;
  while (words.size() < 3000) words += "column, ";
  const struct {
    std::string text;
    bool isCut;
  } cases[] = {
      {lines, true},
      {words, false},  // A wider box has room for it.
      {words + words + words + words + words, true},
      {std::string(100'000, 'x'), true},
  };
  for (const auto& [text, isCut] : cases) {
    Size size;
    person.onNextModal([&](Window box) {
      size = {box.getWindowRect().width(), box.getWindowRect().height()};
      box.sendMessage(WM_CLOSE);
    });
    messageBox(main, text, "Caption", MB_YESNO | MB_ICONQUESTION);
    EXPECT_LT(size.cx, 1000) << text.substr(0, 20);
    EXPECT_LT(size.cy, getSystemMetrics(SM_CYSCREEN)) << text.substr(0, 20);
    const std::string shown = person.modals.back().text;
    EXPECT_EQ(shown.ends_with("..."), isCut) << text.substr(0, 20);
    EXPECT_TRUE(shown.starts_with(text.substr(0, 20)));
  }
}

TEST_F(Dialogs, MessageBoxOnASmallScreenShowsTheQuestionBehindALongWord) {
  const Device usual = screenDevice();
  Device small = usual;
  small.horzRes = 640;
  small.vertRes = 480;
  setScreenDevice(small);

  int width = 0;
  person.onNextModal([&](Window box) {
    width = box.getWindowRect().width();
    box.sendMessage(WM_CLOSE);
  });
  messageBox(main, "The value '" + std::string(5000, 'W') + "' is no number. Keep it?", "Caption", MB_YESNO | MB_ICONQUESTION);
  EXPECT_LE(width, small.horzRes);
  EXPECT_TRUE(person.modals.back().text.ends_with("W... is no number. Keep it?"));
  setScreenDevice(usual);
}

TEST_F(Dialogs, TaskModalOrOwnerlessMessageBoxDisablesAllWindows) {
  const Window other = log.addWindow("other", WS_VISIBLE, {0, 0, 100, 100});
  const auto disablesOther = [&](Window owner, unsigned style) {
    bool disabled = false;
    person.onNextModal([&](Window box) {
      disabled = !other.isWindowEnabled();
      box.sendMessage(WM_CLOSE);
    });
    messageBox(owner, "text", "caption", style);
    return disabled;
  };
  EXPECT_FALSE(disablesOther(main, MB_OK));
  EXPECT_TRUE(disablesOther(main, MB_TASKMODAL));
  EXPECT_TRUE(disablesOther({}, MB_OK));
  EXPECT_TRUE(other.isWindowEnabled());
}

}  // namespace
}  // namespace platform
