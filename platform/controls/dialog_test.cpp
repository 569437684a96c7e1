#include "platform/controls/dialog.h"

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

constexpr const char* order = R"(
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

struct Dialogs : testing::Test {
  Dialogs() { registerControls(); }
  MessageLog heard;
  Person person;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 800, 700});
};

// What a dialog procedure hears, but for painting and the pointer.
std::string told;
Param tell(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  if (message == WM_INITDIALOG) {
    for (const char* text : {"Apples", "Bananas", "Cherries"}) dialog.getDlgItem(20).sendMessage(LB_ADDSTRING, 0, param(text));
    told = "init " + std::to_string(Window(wParam).getWindowLong(GWL_ID)) + " " + std::to_string(lParam) +
           (dialog.isWindowVisible() ? " shown" : "") + "\n";
    return 1;
  }
  if (message == WM_SHOWWINDOW) told += wParam ? "shown\n" : "hidden\n";
  if (message == WM_DESTROY) told += "destroyed\n";
  if (message != WM_COMMAND) return 0;
  told += std::to_string(loWord(wParam)) + " " + std::to_string(hiWord(wParam)) + "\n";
  if (loWord(wParam) <= IDCANCEL) dialog.endDialog(loWord(wParam) * 100);
  return 1;
}

TEST_F(Dialogs, TellInOrderWhatThePersonDoes) {
  person.onNextModal([&](Window modal) {
    const Dialog dialog(modal);
    EXPECT_FALSE(main.isWindowEnabled());
    EXPECT_EQ(getFocus(), dialog.getDlgItem(10));
    EXPECT_EQ(std::exchange(told, ""), "init 10 7\n10 256\nshown\n");
    person.type("Mi");
    person.press('P', MK_ALT);  // the label leads to the field behind it
    EXPECT_EQ(std::exchange(told, ""), "10 1024\n10 768\n10 1024\n10 768\n10 512\n12 256\n");
    person.type("x\t");
    person.press(VK_DOWN);
    person.press(VK_DOWN);
    EXPECT_EQ(std::exchange(told, ""), "12 1024\n12 768\n12 512\n20 1\n20 1\n");
    person.type("\t");
    EXPECT_EQ(getFocus(), dialog.getDlgItem(30));
    person.press(VK_LEFT);  // around the group, which it does not leave
    person.type("\t \t  ");
    person.click(dialog.getDlgItem(31), {5, 5});
    EXPECT_EQ(std::exchange(told, ""), "32 0\n40 0\n41 0\n41 0\n31 0\n");
    EXPECT_EQ(dialog.getDlgItemText(10), "Mi");
    EXPECT_EQ(getListText(dialog.getDlgItem(20), int(dialog.getDlgItem(20).sendMessage(LB_GETCURSEL))), "Bananas");
    EXPECT_EQ(dialog.isDlgButtonChecked(30) + 2 * dialog.isDlgButtonChecked(31) + 4 * dialog.isDlgButtonChecked(32), 2);
    EXPECT_EQ(dialog.isDlgButtonChecked(40), 1);
    EXPECT_EQ(dialog.isDlgButtonChecked(41), 2);
    EXPECT_EQ(dialog.getDlgItem(41).getWindowText(), "Says \"yes\"");
    person.press(VK_RETURN);
  });
  main.setFocus();
  EXPECT_EQ(dialogBox(DialogTemplate(order), main, tell, 7), 100);
  EXPECT_EQ(told, "1 0\nhidden\ndestroyed\n");
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_EQ(getFocus(), main);
}

TEST_F(Dialogs, EndTheirWays) {
  const auto run = [&](ModalHandler act) {
    person.onNextModal(act);
    return dialogBox(DialogTemplate(order), main, tell);
  };
  EXPECT_EQ(run([&](Window) { person.press(VK_ESCAPE); }), 200);
  EXPECT_EQ(run([](Window dialog) { dialog.sendMessage(WM_CLOSE); }), 200);
  EXPECT_EQ(run([&](Window dialog) { person.click(dialog.getDlgItem(2), {9, 9}); }), 200);
  EXPECT_EQ(run([](Window dialog) { dialog.destroyWindow(); }), -1);
  EXPECT_EQ(dialogBox(DialogTemplate("dialog \"early\""), main,
                      [](Dialog dialog, unsigned message, Param, Param) -> Param {
                        if (message == WM_INITDIALOG) dialog.endDialog(5);
                        return 0;
                      }),
            5);
}

TEST_F(Dialogs, AnswerMessagesForTheirProcedure) {
  const Dialog dialog = createDialog(DialogTemplate("dialog \"panel\" child\n  text 5 \"here\""), main,
                                     [](Dialog dialog, unsigned message, Param wParam, Param) -> Param {
                                       dialog.setResult(42);
                                       if (message == WM_USER && wParam) dialog.sendMessage(WM_USER);  // whose answer is its own
                                       return message == WM_USER || message == WM_CTLCOLORSTATIC ? 77 : 0;
                                     });
  EXPECT_EQ(dialog.getParent(), main);
  EXPECT_TRUE(main.isWindowEnabled());
  EXPECT_EQ(dialog.sendMessage(WM_USER, 1), 42);
  EXPECT_EQ(dialog.sendMessage(WM_CTLCOLORSTATIC), 77);
  EXPECT_EQ(dialog.sendMessage(WM_USER + 1), 0);
}

TEST_F(Dialogs, ReadNumbers) {
  const Dialog dialog = createDialog(DialogTemplate("dialog \"n\"\n  edit 5"), main, nullptr);
  const std::pair<const char*, std::optional<unsigned>> cases[] = {{" 12 ", 12}, {"", {}}, {"1x", {}}, {"4294967296", {}}, {"-1", {}}};
  for (const auto& [text, number] : cases) {
    dialog.setDlgItemText(5, text);
    EXPECT_EQ(dialog.getDlgItemInt(5), number) << text;
  }
}

TEST(DialogTemplates, SayWhatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "Dialog template, line 0: no dialog"},
      {"dialog \"a\"\n  button 1 \"b", "Dialog template, line 2: a text has no end"},
      {"dialog\n    button 1", "Dialog template, line 2: indentation does not fit"},
      {"dialog\n  edit 1 default", "Dialog template, line 2: unknown word default"},
      {"dialog\n  edit 1 limit=x", "Dialog template, line 2: not a number: x"},
  };
  for (const auto& [text, reason] : cases) {
    try {
      DialogTemplate wrong{text};
      ADD_FAILURE() << text;
    } catch (const std::exception& error) {
      EXPECT_STREQ(error.what(), reason);
    }
  }
}

TEST_F(Dialogs, BoxesAnswerWithTheButtonPressed) {
  struct Case {
    unsigned style;
    std::function<void(Window)> act;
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
  for (const Case& one : cases) {
    person.onNextModal(one.act);
    EXPECT_EQ(messageBox(main, "A & B?", "Caption", one.style), one.pressed) << one.style;
    EXPECT_EQ(person.modals.back().text, "A & B?");
  }
}

TEST_F(Dialogs, BoxesStopAllWindowsWhenTheyHaveToOrNobodyOwnsThem) {
  const Window other = heard.addWindow("other", WS_VISIBLE, {0, 0, 100, 100});
  const auto stops = [&](Window owner, unsigned style) {
    bool stopped = false;
    person.onNextModal([&](Window box) {
      stopped = !other.isWindowEnabled();
      box.sendMessage(WM_CLOSE);
    });
    messageBox(owner, "text", "caption", style);
    return stopped;
  };
  EXPECT_FALSE(stops(main, MB_OK));
  EXPECT_TRUE(stops(main, MB_TASKMODAL));
  EXPECT_TRUE(stops({}, MB_OK));
  EXPECT_TRUE(other.isWindowEnabled());
}

}  // namespace
}  // namespace platform
