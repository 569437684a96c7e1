#include "platform/controls/propertysheet.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/testing/person.h"

namespace platform {
namespace {

// Each page has two edits. It refuses to be left while the first holds "stay", and to be applied while it holds "bad".
struct PropertySheets : testing::Test {
  static constexpr int firstEditId = 10;
  static constexpr int secondEditId = 11;

  static Param pageProc(Dialog page, unsigned message, Param wParam, Param lParam) {
    if (message == WM_COMMAND && hiWord(wParam) == EN_CHANGE) page.getParent().sendMessage(PSM_CHANGED, page.id());
    if (message != WM_NOTIFY) return message == WM_INITDIALOG;

    const int code = object<Notify>(lParam).code;
    const std::string text = page.getDlgItemText(firstEditId);
    if (code == PSN_APPLY || code == PSN_RESET) page.parameter<std::string>() += (code == PSN_APPLY ? "apply " : "reset ") + text + ";";
    page.setResult((code == PSN_KILLACTIVE && text == "stay") || (code == PSN_APPLY && text == "bad"));
    return 1;
  }

  int run(ModalHandler action) {
    registerControls();
    const PropertyPage page{DialogTemplate("dialog\n  edit 10 \"&One:\"\n  edit 11 \"&Two:\""), "Page", pageProc, param(&log)};
    person.onNextModal(std::move(action));
    const int result = propertySheet({}, {.caption = "Sheet", .pages = {page, page, page}});
    EXPECT_TRUE(person.modals.back().expected);
    return result;
  }

  static Param focusedId() { return getFocus().getWindowLong(GWL_ID); }

  std::string log;
  Person person;
};

TEST_F(PropertySheets, KeysLeadThroughPageButtonsAndTabs) {
  EXPECT_EQ(run([&](Dialog) {
              person.type("a\t");
              EXPECT_EQ(focusedId(), secondEditId);
              person.type("\t");
              EXPECT_EQ(focusedId(), IDOK);
              person.type("\t\t\t");
              person.press(VK_LEFT);
              person.press('O', MK_ALT);
              person.type("c\r");
            }),
            1);
  EXPECT_EQ(log, "apply a;apply c;") << "the second page was never shown";
}

TEST_F(PropertySheets, HelpGoesToPagesThatOfferIt) {
  const DialogProc countHelp = [](Dialog page, unsigned message, Param, Param lParam) -> Param {
    if (message == WM_NOTIFY && object<Notify>(lParam).code == PSN_HELP) page.parameter<int>()++;
    return 0;
  };
  int requests = 0;
  const PropertyPage plain{DialogTemplate("dialog\n  edit 10"), "Page", countHelp, param(&requests)};
  PropertyPage helpful = plain;
  helpful.help = true;

  person.onNextModal([&](Dialog sheet) {
    person.press('H', MK_ALT);
    EXPECT_EQ(requests, 0);
    sheet.getDlgItem(IDCANCEL).setFocus();
    person.press(VK_TAB, MK_CONTROL);
    person.press('H', MK_ALT);
  });
  propertySheet({}, {.pages = {plain, helpful}});
  EXPECT_EQ(requests, 1);
}

TEST_F(PropertySheets, PageCanRefuseToBeLeftOrApplied) {
  EXPECT_EQ(run([&](Dialog) {
              person.type("stay");
              person.press(VK_TAB, MK_CONTROL);
              person.type("\r\b\b\b\bbad");
              person.press(VK_TAB, MK_CONTROL);
              person.type("b\r");
              EXPECT_EQ(getFocus().getWindowText(), "bad");
              person.press(VK_ESCAPE);
            }),
            0);
  EXPECT_EQ(log, "apply bad;reset bad;reset b;");
}

TEST_F(PropertySheets, ApplyIsEnabledByAChangeAndOutlastsCancel) {
  EXPECT_EQ(run([&](Dialog sheet) {
              const Window apply = sheet.getDlgItem(IDAPPLY);
              EXPECT_FALSE(apply.isWindowEnabled());
              person.type("a");
              person.click(apply, {5, 5});
              EXPECT_FALSE(apply.isWindowEnabled());
              person.click(sheet.getDlgItem(IDCANCEL), {5, 5});
            }),
            1);
  EXPECT_EQ(log, "apply a;reset a;");
}

}  // namespace
}  // namespace platform
