#include "hostapi/masks/maskedit.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <utility>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "platform/controls/controls.h"
#include "platform/window/clipboard.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/testing/messagelog.h"

using namespace vm;
using namespace platform;

namespace {

struct MaskEditFixture {
  Person person;
  MessageLog log;
  Window parent = log.addWindow("parent", WS_VISIBLE, {0, 0, 200, 100});
  MaskEdit edit{Window()};

  explicit MaskEditFixture(const MaskEditSettings& settings) {
    reloadLocaleSettings();
    registerMaskEdit();
    edit = MaskEdit(createWindow({.className = maskEditClass,
                                  .style = WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOHSCROLL,
                                  .width = 120,
                                  .height = 20,
                                  .parent = parent,
                                  .parameter = param(&settings)}));
    edit.setFocus();
    person.wait(0);
    log.take();
  }
};

}  // namespace

TEST(MaskEdit, NotifiesTheParentAndReturnsTheValueAsItsText) {
  MaskEditFixture fixture({.mask = "MM/DD/YYYY", .kind = MaskKind::date});
  fixture.edit.setValue({});
  EXPECT_EQ(fixture.edit.sendMessage(EM_GETMODIFY), 0);
  EXPECT_EQ(fixture.log.take().find("command"), std::string::npos);
  fixture.person.type("02x282024");
  EXPECT_EQ(fixture.person.beeps, 1);
  EXPECT_EQ(fixture.edit.getWindowText(), "2024-02-28");
  EXPECT_EQ(fixture.edit.sendMessage(EM_GETMODIFY), 1);
  EXPECT_NE(fixture.log.take().find("command " + std::to_string(EN_CHANGE << 16)), std::string::npos);
}

TEST(MaskEdit, SpinsInsideItsRange) {
  MaskEditFixture fixture({.mask = "##0", .kind = MaskKind::number, .hasSpinButtons = true, .spinIncrement = 5, .spinRange = "0~12"});
  fixture.edit.setValue(4.0);
  fixture.person.press(VK_UP);
  EXPECT_EQ(fixture.edit.getWindowText(), "9");
  fixture.person.click(fixture.edit, {115, 4});
  EXPECT_EQ(fixture.edit.getWindowText(), "12");
  fixture.person.click(fixture.edit, {115, 15});
  EXPECT_EQ(fixture.edit.getWindowText(), "7");
}

TEST(MaskEdit, SpinRangeOfDaysKeepsTheHiddenTime) {
  MaskEditFixture fixture({.mask = "DD.MM.YYYY", .kind = MaskKind::dateTime, .hasSpinButtons = true, .spinRange = "2025-02-01~2025-02-28"});
  fixture.edit.setValue(*makeDateTime(2025, 2, 27, 12, 0, 15));
  fixture.person.press(VK_UP);
  EXPECT_EQ(fixture.edit.getWindowText(), "2025-02-28 12:00:15:000000");
}

TEST(MaskEdit, CutsWithBothShortcuts) {
  for (const auto& [key, modifiers] : {std::pair<int, int>('X', MK_CONTROL), {VK_DELETE, MK_SHIFT}}) {
    MaskEditFixture fixture({.mask = "###-##", .kind = MaskKind::text});
    fixture.edit.setValue("12345");
    fixture.edit.sendMessage(EM_SETSEL, 0, 3);
    fixture.person.press(key, modifiers);
    EXPECT_EQ(getClipboardData(CF_TEXT), "123") << key;
    EXPECT_EQ(fixture.edit.getWindowText(), "   45") << key;
  }
}

TEST(MaskEdit, SkipsToTheNextFieldWhenItIsFull) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* beginning;
    const char* lastKey;
  } cases[] = {{"##", MaskKind::text, "1", "2"}, {"##0", MaskKind::number, "12", "3"}, {"##0.00", MaskKind::number, "1.2", "5"}};
  static int tabs;
  static WindowProc originalProc;
  for (const auto& [mask, kind, beginning, lastKey] : cases) {
    MaskEditFixture fixture({.mask = mask, .kind = kind, .autoSkip = true});
    tabs = 0;
    originalProc = fixture.edit.setWindowProc([](Window window, unsigned message, Param wParam, Param lParam) {
      tabs += message == WM_KEYDOWN && wParam == VK_TAB && getKeyState(VK_SHIFT) >= 0;
      return originalProc(window, message, wParam, lParam);
    });
    fixture.person.type(beginning);
    EXPECT_EQ(tabs, 0) << mask;

    // A letter may need Shift, with which Tab would lead to the field before.
    keyInput(VK_SHIFT, true);
    fixture.person.type(lastKey);
    keyInput(VK_SHIFT, false);
    fixture.person.wait(0);
    EXPECT_EQ(tabs, 1) << mask;
  }
}

TEST(MaskEdit, ShowsAPastedTextThatItRefusesUntilTheNextKey) {
  MaskEditFixture fixture({.mask = "#,##0.00", .kind = MaskKind::number});
  fixture.edit.setValue(5.0);
  setClipboardData({{CF_TEXT, "1.234,50"}});
  fixture.person.press('V', MK_CONTROL);
  EXPECT_TRUE(fixture.edit.showsRefusedText());
  EXPECT_FALSE(fixture.edit.showsSetValue());
  EXPECT_EQ(fixture.edit.getWindowText(), "1.234,50");
  fixture.person.type("7");
  EXPECT_FALSE(fixture.edit.showsRefusedText());
  EXPECT_EQ(fixture.edit.getWindowText(), "7");
}

TEST(MaskEdit, KeepsWhatTheMaskHidesAfterARefusedText) {
  MaskEditFixture fixture({.mask = "HH:MM", .kind = MaskKind::dateTime});
  fixture.edit.setValue(*makeDateTime(2024, 2, 28, 17, 30, 15));
  setClipboardData({{CF_TEXT, "half past six"}});
  fixture.person.press('V', MK_CONTROL);
  EXPECT_TRUE(fixture.edit.showsRefusedText());
  fixture.person.type("18:45");
  EXPECT_EQ(fixture.edit.getWindowText(), "2024-02-28 18:45:15:000000");
}

TEST(MaskEdit, SurvivesBeingDestroyedInANotification) {
  MaskEditFixture fixture({.mask = "##", .autoSkip = true});
  fixture.log.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message == WM_COMMAND) fixture.parent.destroyWindow();
    return {};
  };
  fixture.person.type("12");
  EXPECT_FALSE(fixture.edit.isWindow());
}
