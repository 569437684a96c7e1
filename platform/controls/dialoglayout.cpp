#include "platform/controls/dialoglayout.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/controls/control.h"
#include "platform/controls/controls.h"

namespace platform {
namespace {

using DialogItems = std::vector<DialogItem>;

// Distances and sizes in pixels.
constexpr int itemGap = 8;
constexpr int labelAboveGap = 4;
constexpr int dialogMargin = 16;
constexpr int groupPadding = 12;
constexpr int minPushButtonWidth = 84;
constexpr int minIndicatorHeight = 16;

// What each class of control needs in addition to its text, in pixels.
constexpr Size pushButtonPadding{32, 12};
constexpr Size checkBoxPadding{34, 4};
constexpr Size editPadding{16, 10};
constexpr Size comboBoxPadding{editPadding.cx + comboArrowWidth, editPadding.cy};
constexpr Size listBoxPadding{16, 2 * fieldFrameWidth};

// The size of a control whose template gives none, in characters and lines. A scroll bar uses one of the two values.
constexpr Size defaultEditSize{28, 1};
constexpr Size defaultMultilineEditSize{48, 5};
constexpr Size defaultComboBoxSize{24, 1};
constexpr Size defaultListBoxSize{24, 8};
constexpr Size defaultScrollBarSize{24, 8};
constexpr Size defaultCustomControlSize{48, 10};
constexpr int minEditCharacters = 6;

constexpr int pixelsPerDialogUnit = 2;

bool isPushButtonItem(const DialogItem& item) {
  const unsigned type = item.style & BS_TYPEMASK;
  return item.className == "button" && (type == BS_PUSHBUTTON || type == BS_DEFPUSHBUTTON);
}

// A row of nothing but push buttons, such as OK and Cancel, is aligned to the right and set off from the items above it.
bool isButtonRow(const DialogItems& items) { return std::ranges::all_of(items, isPushButtonItem); }

bool isVerticalScrollBar(const DialogItem& item) { return item.className == "scrollbar" && item.style & SBS_VERT; }

bool growsVertically(const DialogItem& item) {
  if (item.className == "edit") return item.style & ES_MULTILINE;
  if (item.kind == DialogItemKind::control) return item.className == "listbox" || isVerticalScrollBar(item);
  return std::ranges::any_of(item.children, growsVertically);
}

// Containers grow, and so do the controls that can have a label: edits, lists, combo boxes and scroll bars.
bool growsHorizontally(const DialogItem& item) { return item.kind != DialogItemKind::control || item.labelPosition != LabelPosition::none; }

// Lays out a dialog in two passes. The measure functions compute the size that an item needs, from the inside out.
// The place functions then divide the available area among the items, from the outside in.
//
// `labelWidth` is the space reserved for a label to the left of a control. It is the same for all controls of a column, so they line up.
class AutomaticLayout {
 public:
  explicit AutomaticLayout(const Font& font)
      : font_(font), lineHeight_(font.getTextMetrics().height), characterWidth_(font.getTextMetrics().aveCharWidth) {}

  DialogLayout layOut(const DialogItems& items, int margin, int minimumWidth) {
    Size content = measureColumn(items);
    content.cx = std::max(content.cx, minimumWidth);
    placeColumn(items, Rect{0, 0, content.cx, content.cy}.offsetRect(margin, margin), PushButtons::alignRight);
    return {{content.cx + 2 * margin, content.cy + 2 * margin}, std::move(placed_)};
  }

 private:
  // Says what happens to a push button that is narrower than its column.
  enum class PushButtons { stretch, alignRight };

  Size measureText(const std::string& text, int maxWidth = maxTextWidth, unsigned format = 0) const {
    return font_.calcRect(text, maxWidth, DT_WORDBREAK | format);
  }

  int leftLabelWidth(const DialogItem& item) const {
    return item.labelPosition == LabelPosition::left && !item.label.empty() ? measureText(item.label).cx + itemGap : 0;
  }

  int widestLeftLabel(const DialogItems& items) const {
    int widest = 0;
    for (const DialogItem& item : items) widest = std::max(widest, leftLabelWidth(item));
    return widest;
  }

  Size measureItem(const DialogItem& item, int labelWidth) const {
    switch (item.kind) {
      case DialogItemKind::row:
        return measureRow(item.children);
      case DialogItemKind::column:
        return measureColumn(item.children);
      case DialogItemKind::group:
        return measureGroup(item);
      default:
        return measureControlWithLabel(item, labelWidth);
    }
  }

  Size measureColumn(const DialogItems& items) const {
    const int labelWidth = widestLeftLabel(items);
    Size total;
    for (const DialogItem& item : items) {
      const Size size = measureItem(item, labelWidth);
      if (total.cy > 0) total.cy += itemGap;
      total.cy += size.cy;
      total.cx = std::max(total.cx, size.cx);
    }
    return total;
  }

  Size measureRow(const DialogItems& items) const {
    Size total;
    for (const DialogItem& item : items) {
      const Size size = measureItem(item, leftLabelWidth(item));
      if (total.cx > 0) total.cx += itemGap;
      total.cx += size.cx;
      total.cy = std::max(total.cy, size.cy);
    }
    if (isButtonRow(items)) total.cy += itemGap;
    return total;
  }

  Size measureGroup(const DialogItem& group) const {
    const Size content = measureColumn(group.children);
    return {std::max(content.cx, measureText(group.text).cx) + 2 * groupPadding, lineHeight_ + itemGap + content.cy + groupPadding};
  }

  Size measureControlWithLabel(const DialogItem& item, int labelWidth) const {
    const Size control = measureControl(item);
    if (item.labelPosition == LabelPosition::left) return {labelWidth + control.cx, control.cy};
    if (item.labelPosition == LabelPosition::none || item.label.empty()) return control;

    const Size label = measureText(item.label);
    return {std::max(control.cx, label.cx), label.cy + labelAboveGap + control.cy};
  }

  Size measureControl(const DialogItem& item) const {
    if (item.className == "static") return measureStatic(item);
    if (item.className == "button") return measureButton(item);
    if (item.className == "edit") return measureEdit(item);
    if (item.className == "combobox") return addPadding(requestedSize(item, defaultComboBoxSize, lineHeight_), comboBoxPadding);
    if (item.className == "listbox") return addPadding(requestedSize(item, defaultListBoxSize, lineHeight_ + textPadding), listBoxPadding);
    if (item.className == "scrollbar") {
      const Size size = requestedSize(item, defaultScrollBarSize, lineHeight_);
      return isVerticalScrollBar(item) ? Size{getSystemMetrics(SM_CXVSCROLL), size.cy} : Size{size.cx, getSystemMetrics(SM_CYHSCROLL)};
    }
    return item.sizeInPixels.value_or(requestedSize(item, defaultCustomControlSize, lineHeight_));
  }

  Size measureStatic(const DialogItem& item) const {
    const int width = item.widthInCharacters * characterWidth_;
    const int height = item.heightInLines * lineHeight_;
    const Size text = measureText(item.text, width ? width : maxTextWidth, item.style & SS_NOPREFIX ? DT_NOPREFIX : 0);
    return {width ? width : text.cx, height ? height : std::max(text.cy, lineHeight_)};
  }

  Size measureButton(const DialogItem& item) const {
    const int requestedWidth = item.widthInCharacters * characterWidth_;
    const int textWidth = measureText(item.text).cx;
    if (isPushButtonItem(item)) {
      return {std::max({requestedWidth, minPushButtonWidth, textWidth + pushButtonPadding.cx}), lineHeight_ + pushButtonPadding.cy};
    }
    return {std::max(requestedWidth, textWidth + checkBoxPadding.cx), std::max(lineHeight_, minIndicatorHeight) + checkBoxPadding.cy};
  }

  // A single-line edit with a small text limit is only as wide as the limit needs.
  Size measureEdit(const DialogItem& item) const {
    Size defaultSize = defaultEditSize;
    if (item.style & ES_MULTILINE) {
      defaultSize = defaultMultilineEditSize;
    } else if (item.textLimit && item.textLimit < defaultSize.cx) {
      defaultSize.cx = std::max(minEditCharacters, item.textLimit + 1);
    }
    return addPadding(requestedSize(item, defaultSize, lineHeight_), editPadding);
  }

  // Converts the item's size in characters and lines to pixels, taking from `defaultSize` what the template does not give.
  Size requestedSize(const DialogItem& item, Size defaultSize, int pixelsPerLine) const {
    const int characters = item.widthInCharacters ? item.widthInCharacters : defaultSize.cx;
    const int lines = item.heightInLines ? item.heightInLines : defaultSize.cy;
    return {characters * characterWidth_, lines * pixelsPerLine};
  }

  static Size addPadding(Size size, Size padding) { return {size.cx + padding.cx, size.cy + padding.cy}; }

  void placeItem(const DialogItem& item, const Rect& area, int labelWidth) {
    switch (item.kind) {
      case DialogItemKind::row:
        return placeRow(item.children, area);
      case DialogItemKind::column:
        return placeColumn(item.children, area, PushButtons::stretch);
      case DialogItemKind::group:
        return placeGroup(item, area);
      case DialogItemKind::control:
        return placeControl(item, area, labelWidth);
    }
  }

  // The first item that can grow vertically gets all the spare height.
  void placeColumn(const DialogItems& items, const Rect& area, PushButtons pushButtons) {
    const int labelWidth = widestLeftLabel(items);
    int spareHeight = std::max(0, area.height() - measureColumn(items).cy);
    int top = area.top;
    for (const DialogItem& item : items) {
      Size size = measureItem(item, labelWidth);
      if (growsVertically(item)) size.cy += std::exchange(spareHeight, 0);
      const int left = isPushButtonItem(item) && pushButtons == PushButtons::alignRight ? area.right - size.cx : area.left;
      placeItem(item, {left, top, area.right, top + size.cy}, labelWidth);
      top += size.cy + itemGap;
    }
  }

  // The items that can grow horizontally share the spare width equally.
  void placeRow(const DialogItems& items, Rect area) {
    const int spareWidth = area.width() - measureRow(items).cx;
    const int growingCount = int(std::ranges::count_if(items, growsHorizontally));
    if (isButtonRow(items)) {
      area.left += spareWidth;
      area.top += itemGap;
    }

    for (const DialogItem& item : items) {
      const int labelWidth = leftLabelWidth(item);
      const Size size = measureItem(item, labelWidth);
      const int width = size.cx + (growsHorizontally(item) ? spareWidth / growingCount : 0);
      Rect itemArea{area.left, area.top, area.left + width, area.bottom};

      // A control of fixed height is centred vertically, but stays within a line of the top beside a much taller neighbour.
      if (item.kind == DialogItemKind::control && !growsVertically(item)) {
        itemArea.top += std::min((area.height() - size.cy) / 2, lineHeight_);
        itemArea.bottom = itemArea.top + size.cy;
      }
      placeItem(item, itemArea, labelWidth);
      area.left += width + itemGap;
    }
  }

  void placeGroup(const DialogItem& group, const Rect& area) {
    placed_.push_back({&group, area});
    const Rect content{area.left + groupPadding, area.top + lineHeight_ + itemGap, area.right - groupPadding, area.bottom - groupPadding};
    placeColumn(group.children, content, PushButtons::stretch);
  }

  void placeControl(const DialogItem& item, Rect area, int labelWidth) {
    Rect labelArea;
    if (!item.label.empty()) {
      const Size label = measureText(item.label);
      labelArea = {area.left, area.top, area.left + label.cx, area.top + label.cy};
      if (item.labelPosition == LabelPosition::above) {
        area.top += label.cy + labelAboveGap;
      } else {
        // A label on the left is centred on the control's first line, which is as high as a plain control of the same class.
        const int firstLineHeight = std::min(area.height(), measureControl({.className = item.className}).cy);
        labelArea = labelArea.offsetRect(0, std::max(0, (firstLineHeight - label.cy) / 2));
      }
    }
    if (item.labelPosition == LabelPosition::left) area.left += labelWidth;
    placed_.push_back({&item, area, labelArea});
  }

  const Font font_;
  const int lineHeight_;
  const int characterWidth_;
  std::vector<PlacedItem> placed_;
};

bool hasFixedPositions(const DialogItems& items) {
  return std::ranges::any_of(items, [](const DialogItem& item) { return item.fixedPosition || hasFixedPositions(item.children); });
}

// Adds the items to `layout` at the positions that the template gives, and enlarges the layout to contain them.
void placeAtFixedPositions(const DialogItems& items, DialogLayout& layout) {
  for (const DialogItem& item : items) {
    const auto [x, y, width, height] = item.fixedPosition.value_or(DialogUnitRect{});
    const Rect area{x * pixelsPerDialogUnit, y * pixelsPerDialogUnit, (x + width) * pixelsPerDialogUnit,
                    (y + height) * pixelsPerDialogUnit};
    if (item.kind == DialogItemKind::control || item.kind == DialogItemKind::group) layout.items.push_back({&item, area});
    layout.size = {std::max(layout.size.cx, area.right), std::max(layout.size.cy, area.bottom)};
    placeAtFixedPositions(item.children, layout);
  }
}

}  // namespace

DialogLayout layOutDialog(const DialogDefinition& definition, const Font& font) {
  const int margin = definition.isChild ? 0 : dialogMargin;
  if (!hasFixedPositions(definition.items)) return AutomaticLayout(font).layOut(definition.items, margin, definition.minimumWidth);

  // Fixed positions already include the margin at the top and on the left.
  DialogLayout layout{};
  placeAtFixedPositions(definition.items, layout);
  layout.size = {layout.size.cx + margin, layout.size.cy + margin};
  return layout;
}

}  // namespace platform
