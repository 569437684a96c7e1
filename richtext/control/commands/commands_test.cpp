// What a user does with a control: Ctrl keys, the pop-up menu, and the events that the owner receives.
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>

#include "platform/controls/filedialog.h"
#include "platform/controls/messagebox.h"
#include "platform/files/testing/workingfolder.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "richtext/control/testing/controlfixture.h"

namespace richtext::control {
namespace {

using namespace platform;

class ControlUser : public ControlFixture {
 protected:
  void chooseFromMenu(const char* mnemonic) {
    person.onNextModal([=, this](Window) { person.type(mnemonic); });
    person.click(engine, {10, 8}, VK_RBUTTON);
  }
};

TEST_F(ControlUser, FormatKeys) {
  constexpr int withShift = MK_CONTROL | MK_SHIFT;
  const struct {
    int key;
    unsigned query;
    Param expected;
    int modifiers = MK_CONTROL;
  } cases[] = {
      {'A', msg::canCopy.number, 1},
      {'B', msg::style.number, bold},
      {'B', msg::style.number, 0},
      {'I', msg::style.number, italic},
      {'U', msg::style.number, italic | underline},
      {'K', msg::style.number, italic | underline | strikeOut},
      {VK_OEM_PLUS, msg::style.number, italic | underline | strikeOut | subscript},
      {VK_OEM_PLUS, msg::style.number, italic | underline | strikeOut | superscript, withShift},
      {'E', msg::alignment.number, pack(Alignment::centered)},
      {'J', msg::alignment.number, pack(Alignment::justified)},
      {'R', msg::alignment.number, pack(Alignment::right)},
      {'L', msg::alignment.number, pack(Alignment::left)},
      {'2', msg::spacing.number, pack(Spacing::twice)},
      {'5', msg::spacing.number, pack(Spacing::oneAndAHalf)},
      {'1', msg::spacing.number, pack(Spacing::single)},
      {'8', msg::showsSpaces.isOn.number, 0},
      {'8', msg::showsSpaces.isOn.number, 1, withShift},
      {VK_F2, msg::isPreviewing.number, 1},
      {VK_F2, msg::isPreviewing.number, 0},
  };
  setText("word");
  for (const auto& [key, query, expected, modifiers] : cases) {
    person.press(key, modifiers);
    EXPECT_EQ(engine.sendMessage(query), expected) << char(key);
    EXPECT_EQ(text(), "word") << char(key);
  }
}

TEST_F(ControlUser, ClipboardKeysAndWhatSuppressesThem) {
  const auto pressAll = [&](std::string_view keys) {
    for (const char key : keys) person.press(key, MK_CONTROL);
    return text();
  };
  setText("ab");
  EXPECT_EQ(pressAll("AX"), "");
  EXPECT_EQ(pressAll("VV"), "abab");
  EXPECT_EQ(pressAll("Z"), "ab");
  setText("c");
  EXPECT_EQ(pressAll("ACVV"), "cc");

  onEvent = [](RtcEventCode event) { return event == RTCE_KEY; };
  EXPECT_EQ(pressAll("V"), "cc");
  onEvent = nullptr;

  call(rtc_attrDisplayOnlySet, {true});
  EXPECT_EQ(pressAll("VZAXE"), "cc");
  EXPECT_EQ(send(engine, msg::alignment), Alignment::left);
}

TEST_F(ControlUser, PopupMenu) {
  call(rtc_attrPopMenuSet, {true});
  setText("ab");
  setClipboardData({});
  person.onNextModal([&](Window menu) {
    person.press(VK_DOWN);
    picture(menu, "popup menu");
    person.type("tcpd");
  });
  person.click(engine, {10, 8}, VK_RBUTTON);
  EXPECT_FALSE(person.modals.at(0).expected) << "Without a selection and a clipboard, these items are disabled.";
  EXPECT_EQ(takeEvents().find("8"), std::string::npos);

  const struct {
    const char* mnemonic;
    const char* text;
  } steps[] = {{"t", ""}, {"p", "ab"}, {"c", "ab"}, {"d", ""}, {"p", "ab"}};
  for (const auto& step : steps) {
    person.press('A', MK_CONTROL);
    chooseFromMenu(step.mnemonic);
    EXPECT_EQ(text(), step.text) << step.mnemonic;
  }

  setText("");
  person.onNextModal([&](Window) { person.type("i"); });
  person.onNextModal([&](Window dialog) {
    dialog.getDlgItem(fileNameEditId).setWindowText("resources/kqrtc80/strings.txt");
    person.press(VK_RETURN);
  });
  person.click(engine, {10, 8}, VK_RBUTTON);
  EXPECT_NE(text().find("Select a File Name"), std::string::npos);
  EXPECT_EQ(getFocus(), engine);
}

// Each action causes the event, so the owner can destroy the control in it.
TEST_F(ControlUser, EventsReachTheOwnerWhoMayDestroyTheControl) {
  const ScopedWorkingFolder scratch(std::getenv("VANTILE_DATA"));
  const Bitmap logo(40, 40, blackColor);
  const struct {
    RtcEventCode event;
    const char* logged;
    std::function<void()> action;
  } cases[] = {
      {RTCE_PICTURESELECTED, "1",
       [&] {
         send(engine, msg::insertBitmap, &logo);
         person.press(VK_RETURN);
       }},
      {RTCE_INPUTFIELDSELECTED, "2(city)",
       [&] {
         call(rtcInputFieldInsert, {"City"});
         person.doubleClick(engine, {4, 8});
       }},
      {RTCE_DOUBLECLICKED, "3",
       [&] {
         person.doubleClick(engine, {8, 8});
       }},
      {RTCE_FILEEXISTS, "4(twice.rtf)",
       [&] {
         call(rtcSaveDocument, {"twice.rtf"});
         call(rtcSaveDocument, {"twice.rtf"});
       }},
      {RTCE_PRINTHEADER, "5(1,1)", [&] { person.press(VK_F2, MK_CONTROL); }},
      {RTCE_PRINTFOOTER, "6(1,1)", [&] { call(rtcPreview, {true}); }},
      {RTCE_MODIFIED, "7", [&] { call(rtcPasteRTF, {"{\\rtf1 more}"}); }},
      {RTCE_RIGHTBUTTONDOWN, "8",
       [&] {
         person.click(engine, {8, 8}, VK_RBUTTON);
       }},
      {RTCE_HSCROLL, "9", [&] { engine.sendMessage(WM_HSCROLL, SB_LINERIGHT); }},
      {RTCE_VSCROLL, "10", [&] { call(rtcScroll, {29}); }},
      {RTCE_MOUSEDOWN, "11",
       [&] {
         person.click(engine, {8, 8});
       }},
      {RTCE_MOUSEUP, "12",
       [&] {
         person.click(engine, {8, 8}, VK_MBUTTON);
       }},
      {RTCE_MOUSEMOVE, "13",
       [&] {
         person.moveTo(engine, {9, 9});
       }},
      {RTCE_RIGHTBUTTONUP, "14",
       [&] {
         person.click(engine, {8, 8}, VK_RBUTTON);
       }},
      {RTCE_KEY, "15(66,3)", [&] { person.press('B', MK_CONTROL | MK_SHIFT); }},
      {RTCE_GETFOCUS, "16",
       [&] {
         frame.setFocus();
         call(rtcSelectTextAll);
       }},
      {RTCE_LOSEFOCUS, "17", [&] { frame.setFocus(); }},
      {RTCE_ERROR, "18(5)",
       [&] {
         call(rtcInsertDocument, {"missing.rtf", true});
       }},
  };
  for (const auto& sample : cases) {
    SCOPED_TRACE(sample.logged);
    onEvent = nullptr;
    open();
    setText("word" + std::string(30, '\r'));
    onEvent = [&](RtcEventCode event) -> Param {
      const bool isModifier = event == RTCE_KEY && control().eventArguments[0] != 'B';
      if (event != sample.event || isModifier) return 0;

      const std::string log = " " + takeEvents();
      EXPECT_EQ(log.substr(log.rfind(' ') + 1), sample.logged);
      window.destroyWindow();
      return 1;
    };
    sample.action();
    person.wait(0);
    EXPECT_FALSE(window.isWindow());
  }
}

TEST_F(ControlUser, ADoubleClickSelectsAWordAndATypedFieldIsStored) {
  setText("one two");
  person.doubleClick(engine, {8, 8});
  EXPECT_EQ(call(rtcSelectedText), "one");

  call(rtcClear);
  call(rtcInputFieldInsert, {"name"});
  call(rtcInputFieldLocate, {RTC_FIRST});
  person.type("Ida\r");
  EXPECT_EQ(text(), "Ida two");

  // Only a letter refuses keys once a function has ended the edit.
  person.type("Eva");
  for (const bool isOn : {true, false}) call(rtcPreview, {isOn});
  setClipboardData({{CF_TEXT, "Dear "}});
  person.press('V', MK_CONTROL);
  EXPECT_EQ(text(), "Dear Eva two");

  onEvent = [](RtcEventCode) { return 7; };
  EXPECT_EQ(window.sendMessage(WM_SETFOCUS), 7);
}

}  // namespace
}  // namespace richtext::control
