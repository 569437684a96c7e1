#include "richtext/control/tools/tools.h"

#include "platform/controls/control.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/tools/fontboxes.h"

namespace richtext::control {
namespace {

using namespace platform;

// Each test has one tool window in a parent of its own, which logs the high words of its notifications.
class Tools : public ControlFixture {
 public:
  Window create(const char* className, Size size, unsigned style = 0) {
    registerClass({.name = "toolparent", .proc = parentProc});
    const Window parent = createWindow({.className = "toolparent", .style = WS_POPUP | WS_VISIBLE, .width = 700, .height = 400});
    notifications.clear();
    return createWindow(
        {.className = className, .style = WS_CHILD | WS_VISIBLE | style, .width = size.cx, .height = size.cy, .parent = parent, .id = 9});
  }

  bool looksSame(const Bitmap& a, const Rect& part, const Bitmap& b, int shift) const {
    for (int y = part.top; y < part.bottom; y++) {
      for (int x = part.left; x < part.right; x++) {
        if (a.getPixel({x, y}) != b.getPixel({x + shift, y})) return false;
      }
    }
    return true;
  }

  static inline std::vector<int> notifications;

 private:
  static Param parentProc(Window parent, unsigned message, Param wParam, Param lParam) {
    if (message == WM_COMMAND) notifications.push_back(hiWord(wParam));
    return defWindowProc(parent, message, wParam, lParam);
  }
};

TEST_F(Tools, RulerScrollsAndWrapsItsLabels) {
  const Window scale = create(rulerClass, {500, 16}, horizontalRuler | inchRuler);
  const Rect firstInch{0, 0, 96, 16};
  const Bitmap plain = picture(scale, "ruler-inches");
  EXPECT_FALSE(looksSame(plain, firstInch, plain, 3 * 96));

  send(scale, ruler::setLabelWrap, 2);
  for (const int units : {72, 2540, 5, 1000}) send(scale, ruler::setUnits, units);
  EXPECT_TRUE(looksSame(plain, firstInch, picture(scale, "ruler-wrapped"), 3 * 96));

  EXPECT_EQ(send(scale, ruler::scroll, -30), -30);
  EXPECT_TRUE(looksSame(plain, {30, 0, 200, 16}, picture(scale, "ruler-scrolled"), -30));

  const Window vertical = create(rulerClass, {24, 300}, pointRuler);
  send(vertical, ruler::setTickSide, 1);
  const Bitmap points = picture(vertical, "ruler-vertical");
  EXPECT_EQ(points.getPixel({15, 133}), blackColor);
  EXPECT_NE(points.getPixel({23, 133}), blackColor);
}

TEST_F(Tools, TabBarKeepsKeysAndBrackets) {
  const Window bar = create(tabBarClass, {600, 16});
  send(bar, tabbar::setDefaultInterval, 1270);
  send(bar, tabbar::setUnits, 1000);
  EXPECT_EQ(send(bar, tabbar::defaultInterval), 500);

  const TabList stops{{1, 0, TabStop::leftIndent},    {2, 250, TabStop::firstIndent}, {3, 1000, TabStop::areaStart},
                      {4, 2000, TabStop::ordinal},    {5, 2500, TabStop::left},       {6, 3000, TabStop::areaEnd},
                      {7, 5500, TabStop::rightIndent}};
  send(bar, tabbar::load, true, &stops);
  const Bitmap shown = picture(bar, "tabbar");
  EXPECT_NE(shown.getPixel({384, 12}), shown.getPixel({380, 12})) << "a default stop";
  EXPECT_EQ(shown.getPixel({144, 12}), shown.getPixel({380, 12})) << "none before the last stop";

  const auto lastCode = [] { return TabBarNotification(notifications.back() >> 8); };
  person.click(bar, {400, 8});
  EXPECT_EQ(lastCode(), TabBarNotification::refused);
  person.drag(bar, {240, 8}, {240, 50});
  EXPECT_EQ(lastCode(), TabBarNotification::removed);
  EXPECT_EQ(send(bar, tabbar::currentPlace)->key, 5);

  // The right bracket moves along with the left one, and makes room for a stop.
  person.drag(bar, {92, 8}, {240, 50});
  EXPECT_EQ(notifications.back(), int(TabBarNotification::moved) << 8 | TabStop::areaStart);
  send(bar, tabbar::placeMarker, false, 400);
  EXPECT_EQ(lastCode(), TabBarNotification::added);

  // A stop that replaces the others does not move the bracket at its place.
  send(bar, tabbar::placeMarker, true, 240);
  EXPECT_EQ(notifications.back(), int(TabBarNotification::added) << 8 | TabStop::left);

  person.drag(bar, {2, 11}, {48, 11});
  const MarkerKeys keys{11, 12};
  send(bar, tabbar::setKeys, &keys);
  EXPECT_EQ(send(bar, tabbar::leftIndent)->key, 11);
  EXPECT_EQ(send(bar, tabbar::firstIndent)->key, 12);
  EXPECT_EQ(send(bar, tabbar::firstIndent)->position, 750);
}

TEST_F(Tools, IconBarDoesNotNotifyWhatItIsTold) {
  const Window bar = create(iconBarClass, {640, iconBarHeight});
  send(bar, iconbar::setStyle, bold | subscript | superscript);
  send(bar, iconbar::setAlignment, Alignment::right);
  send(bar, iconbar::setTabKind, TabStop::decimal);
  const FontDescription given{.font = {.height = -16, .faceName = "Unknown"}};
  send(bar, iconbar::setFont, screenPixels, &given);

  EXPECT_EQ(send(bar, iconbar::style), bold | subscript);
  EXPECT_EQ(send(bar, iconbar::alignment), Alignment::right);
  EXPECT_EQ(send(bar, iconbar::tabKind), TabStop::decimal);
  EXPECT_TRUE(send(bar, iconbar::isScreenFont));
  EXPECT_EQ(bar.getDlgItem(sizeBoxId).getWindowText(), "12");
  EXPECT_TRUE(notifications.empty());

  // Tab leads from the size to the name, which is applied once more.
  bar.getDlgItem(sizeBoxId).setFocus();
  person.press(VK_TAB);
  EXPECT_EQ(notifications, std::vector{int(IconBarNotification::face)});
}

TEST_F(Tools, FontBoxHasRoomForACommonName) {
  const Window box = create(iconBarClass, {640, iconBarHeight}).getDlgItem(faceBoxId);
  const std::vector<Window> parts = box.children();
  const auto edit = std::ranges::find_if(parts, [](Window part) { return part.getClass().name == "edit"; });
  ASSERT_NE(edit, parts.end());
  const Font font = Font::fromHandle(box.sendMessage(WM_GETFONT));
  EXPECT_LE(font.getTextExtent("Times New Roman").cx, edit->getClientRect().width() - 2 * textPadding);
}

TEST_F(Tools, StatusLineShowsFieldsOrProgress) {
  const Window line = create(statusLineClass, {500, 22});
  const Rect whole = line.getClientRect();
  EXPECT_EQ(send(line, statusline::wantedHeight), 22);
  send(line, statusline::addField, 220, true);
  send(line, statusline::addField, 60, false);
  send(line, statusline::setMessage, 5, "Ready, and more");
  send(line, statusline::setFieldText, 0, "1234567890123456789");
  send(line, statusline::setFieldText, 1, "INS");
  const Bitmap normal = picture(line, "status");

  send(line, statusline::showProgress, 7, "Loading");
  EXPECT_FALSE(looksSame(normal, whole, picture(line, "status-progress"), 0));
  send(line, statusline::setMessage, 99, "Ready");
  send(line, statusline::setFieldText, 0, "1234567890123456789012345");
  send(line, statusline::setFieldText, 2, "no such field");
  send(line, statusline::endProgress);
  EXPECT_TRUE(looksSame(normal, whole, picture(line, "status"), 0));

  // The message area ends at 218, and now at 302.
  send(line, statusline::setMinimumMessageWidth, 300);
  EXPECT_TRUE(looksSame(normal, {215, 0, 400, 22}, picture(line, "status-narrow"), 84));

  const ScopedCodePage japanese(932);
  send(line, statusline::setMessage, 2, "ab");
  const Bitmap wholeCharacters = picture(line, "status-japanese");
  send(line, statusline::setMessage, 3, "ab\x8A\xBF");
  EXPECT_TRUE(looksSame(wholeCharacters, whole, picture(line, "status-japanese"), 0)) << "half a character is not shown";
}

}  // namespace
}  // namespace richtext::control
