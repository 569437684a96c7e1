#include "hostapi/masks/maskedit.h"

#include "hostapi/formats/localesettings.h"
#include "platform/controls/controls.h"
#include "platform/window/testing/messagelog.h"

using namespace vm;
using namespace platform;

namespace {

struct Stage {
  Person person;
  MessageLog heard;
  Window parent = heard.addWindow("parent", WS_VISIBLE, {0, 0, 200, 100});
  MaskEdit edit{Window()};
  explicit Stage(const MaskEditSettings& settings) {
    reloadLocaleSettings();
    registerMaskEdit();
    edit = MaskEdit(createWindow({.className = "KQEDIT80",
                                  .style = WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOHSCROLL,
                                  .width = 120,
                                  .height = 20,
                                  .parent = parent,
                                  .parameter = param(&settings)}));
    edit.setFocus();
    person.wait(0);
    heard.take();
  }
};

}  // namespace

TEST(MaskEdit, ReportsWhatIsTypedAndHandsItOn) {
  Stage stage({.mask = "MM/DD/YYYY", .kind = MaskKind::date});
  stage.edit.setValue({});
  EXPECT_EQ(stage.edit.sendMessage(EM_GETMODIFY), 0);
  EXPECT_EQ(stage.heard.take().find("command"), std::string::npos);
  stage.person.type("02x282024");
  EXPECT_EQ(stage.person.beeps, 1);
  EXPECT_EQ(stage.edit.getWindowText(), "2024-02-28");
  EXPECT_EQ(stage.edit.sendMessage(EM_GETMODIFY), 1);
  EXPECT_NE(stage.heard.take().find("command " + std::to_string(EN_CHANGE << 16)), std::string::npos);
}

TEST(MaskEdit, SpinsInsideItsRange) {
  Stage stage({.mask = "##0", .kind = MaskKind::number, .hasSpinButtons = true, .spinIncrement = 5, .spinRange = "0~12"});
  stage.edit.setValue(4.0);
  stage.person.press(VK_UP);
  EXPECT_EQ(stage.edit.getWindowText(), "9");
  stage.person.click(stage.edit, {115, 4});
  EXPECT_EQ(stage.edit.getWindowText(), "12");
  stage.person.click(stage.edit, {115, 15});
  EXPECT_EQ(stage.edit.getWindowText(), "7");
}

TEST(MaskEdit, SkipsToTheNextFieldWhenItIsFull) {
  Stage stage({.mask = "##", .autoSkip = true});
  static int tabs;
  static WindowProc former;
  tabs = 0;
  former = stage.edit.setWindowProc([](Window window, unsigned message, Param wParam, Param lParam) {
    tabs += message == WM_KEYDOWN && wParam == VK_TAB;
    return former(window, message, wParam, lParam);
  });
  stage.person.type("1");
  EXPECT_EQ(tabs, 0);
  stage.person.type("2");
  EXPECT_EQ(tabs, 1);
}

TEST(MaskEdit, MayBeDestroyedByWhatItReports) {
  Stage stage({.mask = "##", .autoSkip = true});
  stage.heard.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message == WM_COMMAND) stage.parent.destroyWindow();
    return {};
  };
  stage.person.type("12");
  EXPECT_FALSE(stage.edit.isWindow());
}
