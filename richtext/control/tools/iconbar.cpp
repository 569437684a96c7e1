#include "richtext/control/tools/iconbar.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>

#include "mbcs/mbcs.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "richtext/control/dialogs/colors.h"
#include "richtext/control/dialogs/resources.h"
#include "richtext/control/tools/fontboxes.h"
#include "richtext/widgets/buttons.h"

namespace richtext::control {
namespace {

using namespace platform;

constexpr int faceListWidth = 160;

// What each button of a group stands for.
constexpr int styleValues[] = {bold, italic, underline, strikeOut};
constexpr int baselineValues[] = {superscript, subscript};
constexpr int alignmentValues[] = {int(Alignment::left), int(Alignment::centered), int(Alignment::right), int(Alignment::justified)};
constexpr int spacingValues[] = {int(Spacing::single), int(Spacing::oneAndAHalf), int(Spacing::twice)};
constexpr int tabKindValues[] = {TabStop::left, TabStop::right, TabStop::decimal, TabStop::centered};
constexpr int singleButtonValues[] = {1};

struct IconGroup {
  IconBarChild id;
  ButtonGroupStyle behavior;
  std::span<const int> values;
  IconBarNotification notification;

  // The buttons show consecutive bitmap resources.
  int firstBitmapId;

  int top;
  Size size;
  unsigned placement = centerHorizontally | centerVertically;
  int gapAfter = iconBarGap;
};

// The groups from left to right. Those with two rows have their bitmaps at the top.
constexpr unsigned twoRowPlacement = centerHorizontally | placeTop;
constexpr IconGroup iconGroups[] = {
    {styleGroupId, toggleButtons, styleValues, IconBarNotification::style, 5, 3, {86, 26}},
    {alignmentGroupId, radioButtons, alignmentValues, IconBarNotification::alignment, 1, 3, {86, 26}},
    {spacingGroupId, radioButtons, spacingValues, IconBarNotification::spacing, 9, 3, {80, 24}},
    {baselineGroupId, exclusiveToggleButtons, baselineValues, IconBarNotification::style, 12, 1, {27, 26}, twoRowPlacement},
    {tabKindGroupId, radioButtons, tabKindValues, IconBarNotification::tabKind, 14, 1, {32, 26}, twoRowPlacement},
    {.id = marksButtonId,
     .behavior = toggleButtons,
     .values = singleButtonValues,
     .notification = IconBarNotification::marks,
     .firstBitmapId = 18,
     .top = 3,
     .size = {22, 24},
     .gapAfter = 2},
    {colorButtonId, pushButtons, singleButtonValues, IconBarNotification::color, 19, 3, {22, 24}},
};

const IconGroup* findIconGroup(int id) {
  const auto* found = std::ranges::find(iconGroups, id, &IconGroup::id);
  return found == std::end(iconGroups) ? nullptr : found;
}

ButtonGroupSpec buttonsOf(const IconGroup& group) {
  constexpr int bitmapMargin = 3;
  const Size bitmap = resourceBitmap(group.firstBitmapId).size();
  ButtonGroupSpec spec{.style = fixedSizeButtons | noFocusRect | group.behavior,
                       .buttonSize = {bitmap.cx + bitmapMargin, bitmap.cy + bitmapMargin}};
  for (int i = 0; i < int(group.values.size()); i++) {
    spec.buttons.push_back({.pressed = i == 0 && group.behavior == radioButtons,
                            .bitmap = resourceBitmap(group.firstBitmapId + i),
                            .bitmapPlacement = group.placement});
  }
  return spec;
}

class IconBar {
 public:
  IconBar(Window window, const CreateStruct&) : window_(window), boxes_(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  void createChildren();
  Param handleButtonRequest(unsigned message, Param wParam, Param lParam);
  Param handleFontRequest(unsigned message, Param wParam, Param lParam);
  void onButton(const IconGroup& group);
  void notify(IconBarNotification code) const;
  void notifyChoice(std::optional<FontPart> chosen) const;
  void paint(Dc& dc) const;

  // The buttons themselves store the values. That of a group combines the values of its pressed buttons.
  int valueOf(IconBarChild id) const;
  void showValue(IconBarChild id, int value) const;

  const Window window_;
  FontBoxes boxes_;
  Color color_ = blackColor;
};

Param IconBar::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_CREATE:
      createChildren();
      return 0;
    case WM_PAINT: {
      Paint painting = window_.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_MEASUREITEM:
      object<MeasureItem>(lParam).width = faceListWidth;
      return 1;
    case WM_DRAWITEM:
      boxes_.drawItem(object<DrawItem>(lParam));
      return 1;
    case WM_GETDLGCODE:
      return DLGC_WANTALLKEYS;
    case WM_WININICHANGE:
      if (mbcs::compareNoCase(stringParam(lParam), "windows") == 0) boxes_.listFonts();
      return 0;
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
      notify(IconBarNotification::doubleClicked);
      return 0;
    case WM_MOUSEACTIVATE:
      if (getActiveWindow() != Window(wParam) && loWord(lParam) == HTCLIENT) return MA_NOACTIVATE;
      return defWindowProc(window_, message, wParam, lParam);
    case WM_COMMAND:
      if (const IconGroup* group = findIconGroup(loWord(wParam))) {
        onButton(*group);
      } else {
        notifyChoice(boxes_.onNotification(loWord(wParam), hiWord(wParam)));
      }
      return 0;
    default:
      return message < WM_USER ? defWindowProc(window_, message, wParam, lParam) : handleButtonRequest(message, wParam, lParam);
  }
}

void IconBar::createChildren() {
  int x = boxes_.create();
  for (const IconGroup& group : iconGroups) {
    const ButtonGroupSpec spec = buttonsOf(group);
    createWindow({.className = buttonGroupClass,
                  .style = WS_CHILD | WS_VISIBLE,
                  .x = x,
                  .y = group.top,
                  .width = group.size.cx,
                  .height = group.size.cy,
                  .parent = window_,
                  .id = group.id,
                  .parameter = param(&spec)});
    x += group.size.cx + group.gapAfter;
  }
}

Param IconBar::handleButtonRequest(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case iconbar::style.number:
      return valueOf(styleGroupId) | valueOf(baselineGroupId);
    case iconbar::alignment.number:
      return valueOf(alignmentGroupId);
    case iconbar::spacing.number:
      return valueOf(spacingGroupId);
    case iconbar::tabKind.number:
      return valueOf(tabKindGroupId);
    case iconbar::showsMarks.isOn.number:
      return valueOf(marksButtonId);
    case iconbar::color.number:
      return color_;
    case iconbar::setStyle.number:
      showValue(styleGroupId, int(wParam));
      showValue(baselineGroupId, int(wParam));
      return 0;
    case iconbar::setAlignment.number:
      showValue(alignmentGroupId, int(wParam));
      return 0;
    case iconbar::setSpacing.number:
      showValue(spacingGroupId, int(wParam));
      return 0;
    case iconbar::setTabKind.number:
      showValue(tabKindGroupId, int(wParam));
      return 0;
    case iconbar::showsMarks.set.number:
      showValue(marksButtonId, wParam != 0);
      return 0;
    case iconbar::setColor.number:
      color_ = Color(lParam);
      return 0;
    default:
      return handleFontRequest(message, wParam, lParam);
  }
}

Param IconBar::handleFontRequest(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case iconbar::isScreenFont.number:
      return boxes_.isScreenFont();
    case iconbar::font.number:
      if (lParam) object<FontDescription>(lParam) = boxes_.font();
      break;
    case iconbar::setFont.number:
      if (lParam) boxes_.showFont(object<FontDescription>(lParam), wParam == screenPixels ? screenPixels : printerPixels);
      break;
    case iconbar::showSize.number:
      boxes_.showSize(loWord(wParam));
      break;
    case iconbar::closeLists.number:
      for (const int id : {faceBoxId, sizeBoxId}) window_.getDlgItem(id).sendMessage(CB_SHOWDROPDOWN, 0);
      break;
    case iconbar::listFontsAgain.number:
      boxes_.listFonts();
      break;
    case faceBoxKey.number:
      if (lParam) notifyChoice(boxes_.onFaceKey(object<BoxKey>(lParam).key));
      break;
    case sizeBoxKey.number:
      if (lParam) notifyChoice(boxes_.onSizeKey(object<BoxKey>(lParam).key));
      break;
  }
  return 0;
}

void IconBar::onButton(const IconGroup& group) {
  if (group.id == colorButtonId) {
    Color chosen = color_;
    if (colorDialogBox(getActiveWindow(), chosen) == noColorChosen) return;
    color_ = chosen;
  }
  notify(group.notification);
}

void IconBar::notify(IconBarNotification code) const {
  window_.getParent().sendMessage(WM_COMMAND, makeParam(int(window_.getWindowLong(GWL_ID)), int(code)), window_.id());
}

void IconBar::notifyChoice(std::optional<FontPart> chosen) const {
  if (chosen) notify(*chosen == FontPart::face ? IconBarNotification::face : IconBarNotification::size);
}

int IconBar::valueOf(IconBarChild id) const {
  const std::span<const int> values = findIconGroup(id)->values;
  int value = 0;
  for (std::size_t i = 0; i < values.size(); i++) {
    if (window_.getDlgItem(id).sendMessage(BGM_ISPRESSED, Param(i))) value |= values[i];
  }
  return value;
}

void IconBar::showValue(IconBarChild id, int value) const {
  const IconGroup& group = *findIconGroup(id);
  const bool isRadioGroup = group.behavior == radioButtons;
  for (std::size_t i = 0; i < group.values.size(); i++) {
    const bool isPressed = isRadioGroup ? value == group.values[i] : (value & group.values[i]) != 0;
    if (isPressed || !isRadioGroup) window_.getDlgItem(id).sendMessage(BGM_SETPRESSED, Param(i), isPressed);
  }
}

void IconBar::paint(Dc& dc) const {
  const Rect client = window_.getClientRect();
  const auto drawRow = [&](int y, const Brush& brush) { dc.fillRect({0, y, client.right, y + 1}, brush); };
  dc.fillRect(client, getSysColor(COLOR_BTNFACE));
  drawRow(0, whiteBrush);
  drawRow(client.bottom - 3, grayBrush);
  drawRow(client.bottom - 2, blackBrush);
  drawRow(client.bottom - 1, whiteBrush);
}

}  // namespace

Param iconBarProc(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProc<IconBar>(window, message, wParam, lParam);
}

void registerIconBar() {
  registerControls();
  registerButtonGroup();
  registerClass({.name = iconBarClass, .style = CS_DBLCLKS | CS_VREDRAW, .proc = iconBarProc});
}

}  // namespace richtext::control
