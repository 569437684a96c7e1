#include "hostapi/lists/stylelists.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "platform/controls/dialog.h"
#include "platform/window/testing/person.h"

namespace vm {
namespace {

using namespace platform;

struct StyleLists : testing::Test {
  enum { colorsId = 10, fontsId, linesId };
  static constexpr int itemHeight = 30;

  static Param dialogProc(Dialog, unsigned message, Param, Param lParam) {
    if (message == WM_MEASUREITEM && object<MeasureItem>(lParam).controlId == colorsId) object<MeasureItem>(lParam).height = itemHeight;
    if (message == WM_DRAWITEM && object<DrawItem>(lParam).controlId == colorsId) drawColorItem(object<DrawItem>(lParam));
    return 0;
  }

  Person person;
  Dialog dialog = createDialog(DialogTemplate("dialog\n  combo 10 owner\n  combo 11 owner\n  combo 12 owner"), {}, dialogProc);
  Window colors = dialog.getDlgItem(colorsId);
};

TEST_F(StyleLists, TheParentMeasuresAndDrawsTheItemsThatTheUserChoosesFrom) {
  constexpr Color red = 0x0000FF;
  fillColorList(colors, ColorChoices::fixedOnly);
  selectColor(colors, blackColor);
  person.click(colors, {20, 10});

  const Window list = colors.children().back();
  const Point thirdSwatch{15, 2 * itemHeight + itemHeight / 2};
  EXPECT_EQ(list.picture().getPixel(thirdSwatch), red);
  person.click(list, thirdSwatch);
  EXPECT_EQ(selectedColor(colors), red);
  EXPECT_EQ(colors.picture().getPixel({15, 12}), red);
}

TEST_F(StyleLists, EveryColorCodeIsReadBackUnchanged) {
  const struct {
    ColorCode code;
    const char* name;
  } cases[] = {{0x123456, "Custom"}, {desktopCode, "Custom"}, {0x20FFFFFF, "Transparent"}, {buttonFaceCode, "Button Face"}, {0, "Black"}};
  fillColorList(colors, ColorChoices::background);
  for (const auto& [code, name] : cases) {
    selectColor(colors, code);
    EXPECT_EQ(selectedColor(colors), code);
    EXPECT_EQ(colors.getWindowText(), name);
  }
  EXPECT_EQ(colors.sendMessage(CB_GETCOUNT), 3 + 16 + 1);
}

TEST_F(StyleLists, FontsAreListedOnceAndAMissingFaceSurvives) {
  const std::vector<LogFont> faces = Font::enumFonts();
  for (const std::string name : {"Arial", "Courier New", "Times New Roman", "Liberation Sans"}) {
    EXPECT_EQ(std::ranges::count(faces, name, &LogFont::faceName), 1) << name;
  }

  const Window fonts = dialog.getDlgItem(fontsId);
  fillFontList(fonts);
  selectFontFace(fonts, "ARIAL");
  EXPECT_EQ(fonts.getWindowText(), "Arial");
  selectFontFace(fonts, "No Such Face");
  EXPECT_EQ(fonts.getWindowText(), "No Such Face");
}

TEST_F(StyleLists, LineStylesAreStoredFromOneWithZeroForNone) {
  const Window lines = dialog.getDlgItem(linesId);
  fillLineStyleList(lines);
  for (int style = PS_SOLID; style <= PS_NULL; style++) {
    selectLineStyle(lines, style);
    EXPECT_EQ(selectedLineStyle(lines), style);
    EXPECT_EQ(lines.sendMessage(CB_GETITEMDATA, lines.sendMessage(CB_GETCURSEL)), (style + 1) % 6);
  }
}

}  // namespace
}  // namespace vm
