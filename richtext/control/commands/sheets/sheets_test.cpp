#include <dlfcn.h>

#include <filesystem>
#include <functional>
#include <string>
#include <utility>

#include "platform/controls/messagebox.h"
#include "platform/controls/propertysheet.h"
#include "platform/window/input.h"
#include "richtext/control/commands/commands.h"
#include "richtext/control/commands/sheets/testing/standins.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/dialogsteps.h"

namespace richtext::control {
namespace {

using namespace platform;

enum FieldItem {
  fixedSizeId = 2003,
  widthId,
  alignmentId = 2006,
  multiLineId = 2009,
  nameId,
  valueId,
  expressionId = 2022,
  moreId,
  verifyId = 2025
};
enum PictureItem { originalSizeId = 2012, resizableId, pictureWidthId = 2016, pictureHeightId, xOffsetId };
enum GeneralItem { wordWrapId = 2030, headerFooterId = 2034, backColorId = 2039, centimeterUnitId = 2042, toolBarId = 2043 };
enum PrintItemId {
  documentNameId = 2110,
  inchesId,
  centimetersId,
  leftId,
  rightId,
  topId,
  orientationId = 2117,
  paperSizeId,
  promptId = 2120
};
enum HostItem { pointerId = 101, stockPointersId, faceId = 101, fontSizeId, boldId, italicId, textColorId = 107, fontBackColorId };

class Sheets : public ControlFixture {
 protected:
  // Opens a sheet with a message, takes the steps in it, and presses a button. Returns the result of the message.
  Param runSheet(unsigned message, const std::function<void()>& steps, int button = IDOK) {
    person.onNextModal([&](Window opened) {
      sheet = opened;
      steps();
      if (sheet.isWindow()) clickItem(person, sheet, button);
    });
    return window.sendMessage(message, message == WM_COMMAND ? propertiesCommand : 0);
  }

  Window page() const {
    for (const Window child : sheet.children().front().children()) {
      if (child.isWindowVisible()) return child;
    }
    return {};
  }

  void nextPage() { person.press(VK_TAB, MK_CONTROL); }
  void click(int id) { clickItem(person, page(), id); }
  void type(int id, std::string_view typed) { typeInto(person, page(), id, typed); }
  void choose(int id, const std::string& choice) { chooseItem(person, page(), id, choice); }
  std::string shown(int id) const { return itemText(page(), id); }
  bool isEnabled(int id) const { return page().getDlgItem(id).isWindowEnabled(); }
  bool isVisible(int id) const { return page().getDlgItem(id).isWindowVisible(); }
  Param attribute(RtcAttributeId id) const { return window.sendMessage(RTCM_GETATTRIBUTE, id); }

  // Leaves the caret on the field.
  void insertField(const std::string& name, int flags) {
    Fields(engine).insert(name, flags);
    Fields(engine).locate(Fields::Location::first, name);
  }

  Window sheet;
};

TEST_F(Sheets, ControlSheetEditsTheRunningControl) {
  const auto steps = [&] {
    EXPECT_FALSE(isEnabled(headerFooterId));
    EXPECT_FALSE(sheet.getDlgItem(IDAPPLY).isWindowEnabled());
    click(wordWrapId);
    click(toolBarId);
    choose(backColorId, "Yellow");
    picture(sheet, "sheet-general");

    nextPage();
    EXPECT_EQ(shown(pointerId), "Arrow!");
    person.click(page().getDlgItem(stockPointersId), {10, 5});
    picture(sheet, "sheet-pointer");

    nextPage();
    EXPECT_TRUE(isVisible(inchesId) && !isVisible(centimetersId) && !isVisible(orientationId));
    type(documentNameId, "Memo");
    type(leftId, "1.001");
    type(rightId, "0.0005");
    type(topId, "x");
    clickItem(person, sheet, IDAPPLY);
    type(leftId, "3");
  };
  EXPECT_EQ(runSheet(WM_COMMAND, steps, IDCANCEL), 0);
  EXPECT_EQ(person.modals.back().caption, "Rich Text Object");
  EXPECT_FALSE(attribute(RTCA_WORDWRAP));
  EXPECT_TRUE(attribute(RTCA_TOOLBAR));
  EXPECT_FALSE(attribute(RTCA_INPUTFIELDSVISIBLE));
  EXPECT_EQ(attribute(RTCA_BACKCOLOR), 0x00FFFF);
  EXPECT_EQ(control().pointerName, "APPSTARTING!");
  EXPECT_EQ(control().printSettings.name, "Memo");
  EXPECT_EQ(control().printSettings.margins.right, 0);
  EXPECT_EQ(engineMargins(control()).left, 1001);

  EXPECT_EQ(runSheet(
                RTCM_CONTROLSHEET, [&] { click(wordWrapId); }, IDCANCEL),
            0);
  EXPECT_FALSE(attribute(RTCA_WORDWRAP));
}

TEST_F(Sheets, MarginsAreLabeledWithTheUnitJustChosen) {
  runSheet(RTCM_CONTROLSHEET, [&] {
    person.press(VK_TAB, MK_CONTROL | MK_SHIFT);
    nextPage();
    click(centimeterUnitId);
    person.press(VK_TAB, MK_CONTROL | MK_SHIFT);
    EXPECT_TRUE(isVisible(centimetersId) && !isVisible(inchesId));
    picture(sheet, "sheet-centimeters");
  });
}

TEST_F(Sheets, MarginsKeepTheirWidthInAnotherUnit) {
  setEngineMargins(control(), {1000, 1000, 1000, 1000});
  runSheet(RTCM_CONTROLSHEET, [&] {
    click(centimeterUnitId);
    person.press(VK_TAB, MK_CONTROL | MK_SHIFT);
    EXPECT_EQ(shown(leftId), "2.540");
    type(documentNameId, "Memo");
  });
  EXPECT_EQ(engineMargins(control()).left, 2540);
}

TEST_F(Sheets, MarginsBeyondThePaperAreRefused) {
  runSheet(
      RTCM_CONTROLSHEET,
      [&] {
        nextPage();
        nextPage();
        for (const char* const left : {"9", "-1", "8.4"}) {
          type(leftId, left);
          person.answer(IDOK);
          clickItem(person, sheet, IDAPPLY);
          EXPECT_EQ(person.modals.back().text, "The margins leave no room for text on the paper.") << left;
          person.modals.clear();
        }
        type(leftId, "2");
        clickItem(person, sheet, IDAPPLY);
      },
      IDCANCEL);
  EXPECT_EQ(engineMargins(control()).left, 2000);
}

TEST_F(Sheets, DisplayOnlyContentCanOnlyBeRead) {
  insertField("city", visible | editable);
  window.sendMessage(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, 1);
  Fields(engine).locate(Fields::Location::first, "city");
  runSheet(RTCM_OBJECTSHEET, [&] {
    EXPECT_EQ(shown(nameId), "city");
    click(multiLineId);
    nextPage();
    EXPECT_FALSE(isEnabled(boldId));
    picture(sheet, "sheet-readonly");
  });
  EXPECT_FALSE(send(engine, msg::fieldFlags) & multiLine);
  runSheet(RTCM_CONTROLSHEET, [&] { EXPECT_TRUE(isEnabled(wordWrapId)); });
}

TEST_F(Sheets, InputFieldKeepsTheFlagsThatHaveNoBox) {
  insertField("city", visible | editable | hidesLine);
  const auto steps = [&] {
    EXPECT_EQ(shown(nameId), "city");
    EXPECT_FALSE(isVisible(widthId));
    for (int count = 0; count < 3; count++) click(fixedSizeId);
    EXPECT_EQ(page().getDlgItem(alignmentId).sendMessage(CB_GETCOUNT), 2);
    type(widthId, "2.5");
    choose(alignmentId, "Right");
    type(valueId, "Oslo");
    picture(sheet, "sheet-field");
    nextPage();
    click(boldId);
    choose(fontBackColorId, "Aqua");
  };
  EXPECT_EQ(runSheet(RTCM_OBJECTSHEET, steps), 1);
  EXPECT_EQ(send(engine, msg::fieldFlags) & ~showsValue, visible | editable | hidesLine | fixedWidth | alignsRight);
  EXPECT_NEAR(send(engine, msg::fieldWidth), 2500, 5);
  EXPECT_EQ(Fields(engine).value("city"), "Oslo");
  EXPECT_EQ(send(engine, msg::style), bold);
  EXPECT_EQ(attribute(RTCA_INPUTFIELDBACKCOLOR), 0xFFFF00);
}

TEST_F(Sheets, SelectedTextChangesOnlyWhatTheUserHasChosen) {
  window.sendMessage(RTCM_PASTERTF, 0, param(R"({\rtf1{\fonttbl{\f0 Arial;}}\f0\qj\fs20 one\par\qr\fs40 two})"));
  window.sendMessage(RTCM_SELECTALL);
  runSheet(RTCM_OBJECTSHEET, [&] {
    nextPage();
    click(boldId);
    click(italicId);
    choose(textColorId, "Red");
    picture(sheet, "sheet-font");
  });
  send(engine, msg::goTo, 1, 1);
  EXPECT_EQ(send(engine, msg::alignment), Alignment::right);
  EXPECT_EQ(fontAtCaret(control()).size, 80);
  send(engine, msg::goTo, 1, 0);
  EXPECT_EQ(send(engine, msg::style), bold | italic);
  EXPECT_EQ(fontAtCaret(control()).size, 40);
  EXPECT_EQ(fontAtCaret(control()).color, 0xFFu);

  window.sendMessage(RTCM_SELECTWORD);
  runSheet(RTCM_OBJECTSHEET, [&] {
    EXPECT_EQ(shown(alignmentId), "Justify");
    choose(alignmentId, "Left");
    picture(sheet, "sheet-text");
    nextPage();
    type(fontSizeId, "12");
  });
  send(engine, msg::goTo, 1, 0);
  EXPECT_EQ(send(engine, msg::alignment), Alignment::left);
  EXPECT_EQ(fontAtCaret(control()).size, 48);
}

TEST_F(Sheets, PictureIsResized) {
  const Bitmap bitmap(40, 30, 0xFF);
  send(engine, msg::insertBitmap, &bitmap);
  person.click(engine, {15, 15});
  const Pair size = send(engine, msg::pictureSize);
  runSheet(RTCM_OBJECTSHEET, [&] { click(resizableId); });
  EXPECT_EQ(send(engine, msg::pictureSize), size);

  runSheet(RTCM_OBJECTSHEET, [&] {
    EXPECT_EQ(sheet.getWindowText(), "Rich Text - Bitmap Object");
    click(originalSizeId);
    EXPECT_TRUE(isEnabled(xOffsetId) && !isEnabled(pictureWidthId));
    click(resizableId);
    EXPECT_TRUE(!isEnabled(xOffsetId) && isEnabled(pictureWidthId));
    type(pictureWidthId, "2000");
    type(pictureHeightId, "1000");
    picture(sheet, "sheet-picture");
  });
  EXPECT_EQ(send(engine, msg::scaling), Scaling::stretched);
  EXPECT_NEAR(send(engine, msg::pictureSize).x, 2000, 15);
  EXPECT_NEAR(send(engine, msg::pictureSize).y, 1000, 15);

  // 125 thousandths of an inch are 12 pixels of the screen.
  runSheet(RTCM_OBJECTSHEET, [&] {
    click(originalSizeId);
    type(xOffsetId, "-125");
  });
  runSheet(RTCM_OBJECTSHEET, [&] { EXPECT_EQ(shown(xOffsetId), "-125"); });
  EXPECT_EQ(send(engine, msg::pictureOffset).x, -125);
}

TEST_F(Sheets, ControlMayBeDestroyedWhileASheetIsOpen) {
  for (const unsigned message : {unsigned(RTCM_CONTROLSHEET), unsigned(RTCM_OBJECTSHEET), unsigned(RTCM_NEWCOMPUTESHEET)}) {
    open();
    insertField("city", visible | editable);
    EXPECT_EQ(runSheet(message, [&] { window.destroyWindow(); }), 0);
    EXPECT_FALSE(sheet.isWindow());
  }
}

TEST_F(Sheets, OwnerMayDestroyTheControlWhileASheetIsApplied) {
  setText("plane");
  window.sendMessage(RTCM_SELECTALL);
  onEvent = [&](RtcEventCode event) {
    if (event == RTCE_MODIFIED) window.destroyWindow();
    return 0;
  };
  runSheet(RTCM_OBJECTSHEET, [&] {
    choose(alignmentId, "Right");
    nextPage();
    click(boldId);
  });
  EXPECT_FALSE(window.isWindow() || sheet.isWindow());
}

TEST_F(Sheets, WithoutItsLibrariesDesignModeEditsTheControl) {
  if (Library::loadLibrary("kqvnp80")) GTEST_SKIP() << "Another test in this process has loaded the stand-ins.";

  RtcDesign design{};
  RtcCreateParams params = defaultParams();
  params.design = &design;
  open(params);
  person.click(engine, {8, 8});
  EXPECT_NE(window.getProp(RTC_CLICK_PROPERTY), 0);
  runSheet(RTCM_CONTROLSHEET, [&] { click(wordWrapId); });
  EXPECT_FALSE(attribute(RTCA_WORDWRAP));
  frame.destroyWindow();
}

class VantileSheets : public Sheets {
 protected:
  VantileSheets() {
    const char* const definition = R"(release 8; vantile(units=2 processing=7 print.margin.left=1000 print.orientation=1)
      detail(text="{\rtf1 {\field{\*\fldinst debt}{\fldrslt ??}} {\field{\*\fldinst twice}{\fldrslt ??}}}")
      table(column=(type=number name=debt dbname="debt")) data(120.567)
      column(id=1 name=debt tabsequence=10 width.autosize=yes format="0.0")
      compute(name=twice expression="debt * 2" width.autosize=yes))";
    window.destroyWindow();
    window = Window(
        vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, 600, 300, frame.id(), 1, 0, vnCompile(definition, nullptr, nullptr, 0)));
    engine = window.getDlgItem(engineId);
  }

  std::string describe(const char* request) const {
    char* const description = vnDescribe(window.id(), request);
    const std::string copy = description;
    vnStgFree(window.id(), description);
    return copy;
  }
};

TEST_F(VantileSheets, OnlyAChangedValueIsStored) {
  Fields(engine).locate(Fields::Location::first, "debt");
  runSheet(RTCM_OBJECTSHEET, [&] { EXPECT_EQ(shown(valueId), "120.6"); });
  EXPECT_EQ(window.sendMessage(VNM_MODIFIEDCOUNT), 0);

  for (const char* const typed : {"7", "abc"}) {
    runSheet(RTCM_OBJECTSHEET, [&] { type(valueId, typed); });
    EXPECT_EQ(Fields(engine).value("debt"), "7.0");
  }

  Fields(engine).locate(Fields::Location::first, "twice");
  runSheet(RTCM_OBJECTSHEET, [&] {
    EXPECT_EQ(shown(expressionId), "debt * 2");
    EXPECT_EQ(shown(valueId), "14");
    EXPECT_FALSE(isEnabled(expressionId) || isEnabled(valueId) || isEnabled(moreId));
  });
}

TEST_F(VantileSheets, ValueFlagsAndFontAreAppliedTogetherAndAgain) {
  Fields(engine).locate(Fields::Location::first, "debt");
  runSheet(RTCM_OBJECTSHEET, [&] {
    type(valueId, "7");
    nextPage();
    click(boldId);
    clickItem(person, sheet, IDAPPLY);
    nextPage();
    click(fixedSizeId);
    type(widthId, "2");
    type(valueId, "8");
  });
  Fields(engine).locate(Fields::Location::first, "debt");
  EXPECT_EQ(Fields(engine).value("debt"), "8.0");
  EXPECT_EQ(send(engine, msg::style), bold);
  EXPECT_NEAR(send(engine, msg::fieldWidth), 2000, 15);
  EXPECT_EQ(describe("debt.width debt.width.autosize"), "2000\nno");
}

TEST_F(VantileSheets, NameOfAForeignFieldCannotChangeTheDefinition) {
  insertField("debt.format='x' debt", visible | editable);
  const std::string format = describe("debt.format");
  runSheet(RTCM_OBJECTSHEET, [&] { click(multiLineId); });
  EXPECT_TRUE(send(engine, msg::fieldFlags) & multiLine);
  EXPECT_EQ(describe("debt.format"), format);
}

TEST_F(VantileSheets, PaperAndPointerReachTheDefinition) {
  runSheet(RTCM_CONTROLSHEET, [&] {
    nextPage();
    type(pointerId, R"(x" vantile.print.copies="9)");
    nextPage();
    EXPECT_EQ(shown(orientationId), "Landscape");
    EXPECT_EQ(shown(leftId), "1.000");
    choose(orientationId, "Portrait");
    type(topId, "0.75");
    picture(sheet, "sheet-print");
  });
  EXPECT_EQ(describe("vantile.print.orientation vantile.print.margin.top"), "2\n750");
  EXPECT_LT(send(engine, msg::paperSize).x, send(engine, msg::paperSize).y);
  EXPECT_NE(describe("vantile.print.copies"), "9");
  EXPECT_NE(describe("vantile.pointer").find("copies"), std::string::npos);
}

// The control's parent lies in a design window, which logs the messages that it receives.
class DesignMode : public Sheets {
 protected:
  DesignMode() {
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "standins";
    for (const char* const file : {"libkqvnp80.so", "libkqsys80.so"}) EXPECT_TRUE(dlopen((folder / file).c_str(), RTLD_NOW)) << file;

    registerClass({.name = "design window", .proc = designWindowProc});
    designWindow = createWindow({.className = "design window", .style = WS_POPUP | WS_VISIBLE, .width = 600, .height = 300});
    designWindow.setWindowLong(GWL_USERDATA, param(&reports));
    const Window parent =
        createWindow({.className = "design window", .style = WS_CHILD | WS_VISIBLE, .width = 600, .height = 300, .parent = designWindow});

    RtcCreateParams params = defaultParams();
    params.design = &design;
    window = Window(rtcCreateWindow(&params, nullptr, WS_CHILD | WS_VISIBLE, 0, 0, 600, 300, parent.id(), controlId));
    engine = window.getDlgItem(engineId);
  }

  ~DesignMode() override { designWindow.destroyWindow(); }

  static Param designWindowProc(Window receiver, unsigned message, Param wParam, Param lParam) {
    auto* const log = unpack<std::string*>(receiver.getWindowLong(GWL_USERDATA));
    if (log && message == RTC_DESIGN_STATUS) *log += unpack<const char*>(lParam) + std::string(";");
    if (log && message == WM_COMMAND && wParam == makeParam(RTC_DESIGN_CLICKID, RTC_DESIGN_CLICKED)) *log += "click;";
    return defWindowProc(receiver, message, wParam, lParam);
  }

  std::string takeCalls() {
    const std::string calls = library.log;
    library.log[0] = '\0';
    return calls;
  }

  StandInDesign library{};
  int helpId = 0;
  RtcDesign design{param(&library), "Painter", param(&helpId), 0};
  Window designWindow;
  std::string reports;
};

TEST_F(DesignMode, ClicksAndSelectionsAreReported) {
  setText(" plane");
  insertField("name", visible);
  person.click(engine, {8, 8});
  EXPECT_EQ(std::exchange(reports, {}), "Column: name;click;");
  EXPECT_EQ(getFocus(), designWindow);
  const RtcClickInfo& click = platform::object<RtcClickInfo>(window.getProp(RTC_CLICK_PROPERTY));
  EXPECT_TRUE(click.isInField);
  EXPECT_EQ(click.backColor, 0xC0C0C0u);

  window.sendMessage(RTCM_DELETE);
  EXPECT_EQ(takeCalls(), "save;delete name;view;");
  person.click(engine, {20, 8});
  EXPECT_FALSE(click.isInField);
  window.sendMessage(RTCM_SELECTWORD);
  window.sendMessage(RTCM_SELECTALL);
  EXPECT_EQ(reports, "Nothing Selected ;click;Text Selected ;All Selected ;");
}

TEST_F(DesignMode, ControlSheetEditsTheDefinition) {
  runSheet(WM_COMMAND, [&] {
    click(headerFooterId);
    clickItem(person, sheet, IDHELP);
    EXPECT_EQ(helpId, 247);
    nextPage();
    EXPECT_EQ(shown(pointerId), "Arrow!");
    type(pointerId, "Cross!");
    nextPage();
    EXPECT_TRUE(isVisible(centimetersId) && !isVisible(inchesId));
    EXPECT_EQ(shown(orientationId), "Default");
    EXPECT_EQ(shown(paperSizeId), "Unknown - 300");
    type(leftId, "2");
  });
  EXPECT_EQ(takeCalls(), "save;general 0110101001000 2540 123456 FF;pointer Cross!;print Memo 2000 2 3 4 0 300 0 1;view;");
  EXPECT_EQ(attribute(RTCA_BACKCOLOR), whiteColor);
}

TEST_F(DesignMode, ColumnSheetHasTheLibrarysPages) {
  insertField("name", visible | editable);
  Fields(engine).setValue("name", "Ida");
  runSheet(RTCM_OBJECTSHEET, [&] {
    EXPECT_FALSE(isEnabled(valueId));
    EXPECT_EQ(shown(widthId), "1.500");
    click(multiLineId);
    nextPage();
    choose(fontBackColorId, "Red");
    nextPage();
  });
  EXPECT_EQ(takeCalls(), "validation;column name 1C0 1500;fieldback FF;save;");
  EXPECT_EQ(Fields(engine).value("name"), "??");
}

TEST_F(DesignMode, NewComputedFieldIsCheckedAddedAndThenModified) {
  const auto expectRefusal = [&](const char* name, const char* message) {
    type(nameId, name);
    person.answer(IDOK);
    clickItem(person, sheet, IDOK);
    EXPECT_EQ(person.modals.back().caption, "Painter");
    EXPECT_TRUE(person.modals.back().text.starts_with(message));
  };
  runSheet(RTCM_NEWCOMPUTESHEET, [&] {
    expectRefusal("  ", "No name has been entered.");
    expectRefusal("NAME", "Name chosen is a duplicate");
    type(nameId, "Total");
    clickItem(person, sheet, IDOK);
    EXPECT_EQ(takeCalls(), "") << "The expression is not valid yet.";

    library.expressionType = 5;
    click(moreId);
    click(verifyId);
    picture(sheet, "sheet-compute");
    clickItem(person, sheet, IDAPPLY);
    EXPECT_STREQ(library.format.name, "total");
    EXPECT_STREQ(library.format.expression, "2*3");
    type(expressionId, "7");
  });
  EXPECT_EQ(takeCalls(), "verify;save;add total 2*3 24 0 5;save;modify total 7 24 0 5;");

  ASSERT_TRUE(Fields(engine).locate(Fields::Location::first, "total"));
  runSheet(RTCM_OBJECTSHEET, [&] { EXPECT_FALSE(isEnabled(nameId)); });
  EXPECT_EQ(takeCalls(), "save;modify total 2*3 20 700 5;");
}

}  // namespace
}  // namespace richtext::control
