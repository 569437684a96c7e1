#include "hostapi/masks/maskedit.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>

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

  // Types the text, and returns how often the control has gone on to the next field. With Shift, Tab would lead to the one before.
  int countSkips(const char* typed) {
    static int tabs;
    static WindowProc originalProc;
    tabs = 0;
    originalProc = edit.setWindowProc([](Window window, unsigned message, Param wParam, Param lParam) {
      tabs += message == WM_KEYDOWN && wParam == VK_TAB && getKeyState(VK_SHIFT) >= 0;
      return originalProc(window, message, wParam, lParam);
    });
    keyInput(VK_SHIFT, true);
    person.type(typed);
    keyInput(VK_SHIFT, false);
    person.wait(0);
    edit.setWindowProc(originalProc);
    return tabs;
  }
};

}  // namespace

TEST(MaskEdit, NotifiesTheParentAndReturnsTheValueAsItsText) {
  MaskEditFixture fixture({.mask = "MM/DD/YYYY", .kind = MaskKind::date});
  fixture.edit.setValue({});
  EXPECT_EQ(fixture.edit.sendMessage(EM_GETMODIFY), 0);
  EXPECT_EQ(fixture.log.take().find("command"), std::string::npos);
  fixture.person.type("02282024");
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

  // A step can make the number longer. What is typed then replaces all of it.
  fixture.person.press(VK_UP);
  fixture.person.type("11");
  EXPECT_EQ(fixture.edit.getWindowText(), "11");
}

TEST(MaskEdit, CountsOnOnlyFromAWholeValue) {
  const MaskEditSettings amount{.mask = "#,##0.00", .kind = MaskKind::decimal, .hasSpinButtons = true};
  const MaskEditSettings day{.mask = "DD.MM.YYYY", .kind = MaskKind::date, .hasSpinButtons = true};
  const MaskEditSettings time{.mask = "HH:MM", .kind = MaskKind::time, .hasSpinButtons = true};
  const DbValue date = *makeDateTime(2024, 2, 6);
  const struct {
    const MaskEditSettings& settings;
    DbValue value;

    // The text is typed over the whole value or, if this is false, over its beginning.
    bool replacesValue;
    const char* typed;

    // The value after Up, or "" if the key is refused and the text stays.
    const char* next;
  } cases[] = {
      {amount, 8.0, true, "1,25", ""},
      {amount, 8.0, true, "1,25.5", ""},
      {amount, 8.0, true, "12e3", ""},
      {amount, 8.0, true, "12", "13"},
      {day, date, true, "0703", ""},
      {day, date, true, "12", ""},
      {day, date, true, "7.3.", ""},
      {day, date, true, "x", ""},
      {day, date, true, "32.01.2024", ""},
      {day, date, false, "39", ""},
      {day, date, true, "7.3.24", "2025-03-07"},
      {day, {}, true, "07", ""},
      {time, {}, true, "99", ""},
      {time, {}, true, "9.5", ""},
      {time, {}, true, "9", "10:00:00:000000"},

      // The month belongs to the 31st that has been typed before it.
      {day, date, false, "31", "2024-03-31"},
  };
  for (const auto& [settings, value, replacesValue, typed, next] : cases) {
    MaskEditFixture fixture(settings);
    fixture.edit.setValue(value);
    fixture.edit.sendMessage(EM_SETSEL, 0, replacesValue ? -1 : 0);
    fixture.person.type(typed);
    const std::string text = fixture.edit.getWindowText();
    const int beeps = fixture.person.beeps;
    fixture.person.press(VK_UP);
    EXPECT_EQ(fixture.edit.getWindowText(), *next ? next : text) << typed;
    EXPECT_EQ(fixture.person.beeps - beeps, *next ? 0 : 1) << typed;
  }
}

TEST(MaskEdit, SkipsToTheNextFieldWhenItIsFull) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* beginning;
    const char* lastKey;
    DbValue old{};
  } cases[] = {{"##", MaskKind::text, "1", "2"},
               {"##0", MaskKind::number, "12", "3"},
               {"##0.00", MaskKind::number, "1.2", "5"},
               {"(!!-##)", MaskKind::text, "ab1", "2", "XY12345"},
               {"(####)", MaskKind::text, "(0316", ")"},
               {"dd.mm.", MaskKind::date, "030", "7"},
               {"dd.mm.", MaskKind::date, "03.07", "."},
               {"K-####", MaskKind::text, "k-719", "5", "9097"},
               {"PO/####-##", MaskKind::text, "po/7777-8", "8", "123456"},
               {"K (##)", MaskKind::text, "K (12", ")"}};
  for (const auto& [mask, kind, beginning, lastKey, old] : cases) {
    MaskEditFixture fixture({.mask = mask, .kind = kind, .autoSkip = true});
    fixture.edit.setValue(old);
    fixture.edit.sendMessage(EM_SETSEL, 0, -1);
    EXPECT_EQ(fixture.countSkips(beginning), 0) << mask;
    EXPECT_EQ(fixture.countSkips(lastKey), 1) << mask;
  }
}

// A doubled digit must not end the field, because the rest of the text would get into the next one.
TEST(MaskEdit, StaysInTheFieldWithADigitTooMany) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* typed;
  } cases[] = {{"###-###-####", MaskKind::text, "4155-555-0132"},
               {"##-##-##", MaskKind::text, "112-34-56"},
               {"dd.mm.yyyy", MaskKind::date, "12.122.2026"},
               {"dd.mm.yy", MaskKind::date, "05.033.26"}};
  for (const auto& [mask, kind, typed] : cases) {
    MaskEditFixture fixture({.mask = mask, .kind = kind, .autoSkip = true});
    EXPECT_EQ(fixture.countSkips(typed), 0) << mask;
    EXPECT_TRUE(fixture.edit.showsRefusedText()) << mask;
  }
}

TEST(MaskEdit, StaysInTheFieldWhenAPlaceInsideItsTextIsCorrected) {
  const DbValue time = *makeDateTime(2026, 3, 5, 9, 30);
  const struct {
    const char* mask;
    MaskKind kind;
    DbValue old;
    int caret;
    const char* typed;
    int skips;
  } cases[] = {{"hh:mm", MaskKind::time, time, 4, "5", 0},         {"hh:mm", MaskKind::time, time, 3, "45", 0},
               {"hh:mm", MaskKind::time, time, 0, "1045", 1},      {"dd.mm.yyyy", MaskKind::date, time, 9, "7", 0},
               {"##-###", MaskKind::text, "12345", 4, "78", 0},    {"##-###", MaskKind::text, "123", 4, "78", 1},
               {"#,##0.00", MaskKind::number, 1234.56, 7, "7", 0}, {"##0", MaskKind::number, 12.0, 2, "3", 1}};
  for (const auto& [mask, kind, old, caret, typed, skips] : cases) {
    MaskEditFixture fixture({.mask = mask, .kind = kind, .autoSkip = true});
    fixture.edit.setValue(old);
    fixture.edit.sendMessage(EM_SETSEL, caret, caret);
    EXPECT_EQ(fixture.countSkips(typed), skips) << mask << ": " << typed << " at " << caret;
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

TEST(MaskEdit, CutsWithBothShortcuts) {
  const struct {
    int key;
    int modifiers;
  } shortcuts[] = {{'X', MK_CONTROL}, {VK_DELETE, MK_SHIFT}};
  for (const auto& [key, modifiers] : shortcuts) {
    MaskEditFixture fixture({.mask = "###-##", .kind = MaskKind::text});
    fixture.edit.setValue("12345");
    setClipboardData({{CF_TEXT, "old"}});
    fixture.edit.sendMessage(EM_SETSEL, 0, 3);
    fixture.person.press(key, modifiers);
    EXPECT_EQ(getClipboardData(CF_TEXT), "123") << key;
    EXPECT_EQ(fixture.edit.getWindowText(), "   45") << key;
  }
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

TEST(MaskEdit, SpinRangeOfDaysKeepsTheHiddenTime) {
  MaskEditFixture fixture({.mask = "DD.MM.YYYY", .kind = MaskKind::dateTime, .hasSpinButtons = true, .spinRange = "2025-02-01~2025-02-28"});
  fixture.edit.setValue(*makeDateTime(2025, 2, 27, 12, 0, 15));
  fixture.person.press(VK_UP);
  EXPECT_EQ(fixture.edit.getWindowText(), "2025-02-28 12:00:15:000000");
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
