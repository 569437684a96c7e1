// Lays out a dialog by the size of its texts.
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialogitems.h"

namespace platform {
namespace {

constexpr int gap = 8, margin = 16, inGroup = 12, leastButton = 84, widestText = 420, markWidth = 34, barWidth = 16;
constexpr Size dialogUnits{4, 8}, baseUnits{8, 16};

bool isPushButtonItem(const DialogItem& item) { return item.className == "button" && (item.style & 0xF) <= BS_DEFPUSHBUTTON; }
bool isButtonRow(const std::vector<DialogItem>& items) { return std::all_of(items.begin(), items.end(), isPushButtonItem); }
bool isUprightBar(const DialogItem& item) { return item.className == "scrollbar" && item.style & SBS_VERT; }

// Takes the height that is left over.
bool isTall(const DialogItem& item) {
  if (item.className == "edit") return item.style & ES_MULTILINE;
  if (item.arranged == Arranged::control) return item.className == "listbox" || isUprightBar(item);
  return std::any_of(item.inside.begin(), item.inside.end(), isTall);
}

class Layout {
 public:
  explicit Layout(const Font& font) : font_(font), line_(font.getTextMetrics().height), character_(font.getTextMetrics().aveCharWidth) {}

  std::vector<PlacedItem> placed;

  Size sizeOfColumn(const std::vector<DialogItem>& items) const {
    const int label = widestLabel(items);
    Size size{0, 0};
    for (const DialogItem& item : items) {
      const Size one = sizeOf(item, label);
      size = {std::max(size.cx, one.cx), size.cy + one.cy + (size.cy ? gap : 0)};
    }
    return size;
  }

  void placeColumn(const std::vector<DialogItem>& items, Rect area, bool stretchButtons) {
    const int label = widestLabel(items);
    const auto tall = std::find_if(items.begin(), items.end(), isTall);
    const int rest = area.height() - sizeOfColumn(items).cy;
    for (auto item = items.begin(); item != items.end(); ++item) {
      Size size = sizeOf(*item, label);
      if (item == tall) size.cy += std::max(0, rest);
      const int left = isPushButtonItem(*item) && !stretchButtons ? area.right - size.cx : area.left;
      place(*item, {left, area.top, area.right, area.top + size.cy}, label);
      area.top += size.cy + gap;
    }
  }

 private:
  Size textSize(const std::string& text, int width = widestText, unsigned format = 0) const {
    return font_.calcRect(text, width, DT_WORDBREAK | format);
  }

  int widestLabel(const std::vector<DialogItem>& items) const {
    int widest = 0;
    for (const DialogItem& item : items) {
      if (item.labelled == Label::left && !item.label.empty()) widest = std::max(widest, textSize(item.label).cx + gap);
    }
    return widest;
  }

  Size sizeOf(const DialogItem& item, int label) const {
    Size size = item.arranged == Arranged::row ? sizeOfRow(item.inside) : sizeOfColumn(item.inside);
    if (item.arranged == Arranged::group) return {std::max(size.cx, textSize(item.text).cx) + 2 * inGroup, size.cy + line_ + gap + inGroup};
    if (item.arranged != Arranged::control) return size;
    size = sizeOfControl(item);
    if (item.labelled == Label::left) size.cx += label;
    if (item.labelled == Label::above && !item.label.empty()) {
      const Size above = textSize(item.label);
      size = {std::max(size.cx, above.cx), size.cy + above.cy + gap / 2};
    }
    return size;
  }

  Size sizeOfRow(const std::vector<DialogItem>& items) const {
    Size size{0, 0};
    for (const DialogItem& item : items) {
      const Size one = sizeOf(item, widestLabel({item}));
      size = {size.cx + one.cx + (size.cx ? gap : 0), std::max(size.cy, one.cy)};
    }
    if (isButtonRow(items)) size.cy += gap;  // it closes what stands above
    return size;
  }

  Size sizeOfControl(const DialogItem& item) const {
    const int width = item.characters * character_;
    const auto wide = [&](int characters) { return width ? width : characters * character_; };
    const auto high = [&](int lines, int height) { return (item.lines ? item.lines : lines) * height; };
    if (item.className == "static") {
      const Size text = textSize(item.text, width ? width : widestText, item.style & SS_NOPREFIX ? DT_NOPREFIX : 0);
      return {width ? width : text.cx, item.lines ? item.lines * line_ : std::max(text.cy, line_)};
    }
    if (isPushButtonItem(item)) return {std::max({width, leastButton, textSize(item.text).cx + 2 * margin}), line_ + 12};
    if (item.className == "button") return {std::max(width, textSize(item.text).cx + markWidth), std::max(line_, 16) + 4};
    if (item.className == "scrollbar") return isUprightBar(item) ? Size{barWidth, high(8, line_)} : Size{wide(24), barWidth};
    if (item.className == "listbox") return {wide(24) + 2 * gap, high(8, line_ + 4) + 2 * fieldBorder};
    if (item.className == "edit") {
      const bool many = item.style & ES_MULTILINE;
      const int usual = many ? 48 : item.limit && item.limit < 28 ? std::max(6, item.limit + 1) : 28;
      return {wide(usual) + 2 * gap, high(many ? 5 : 1, line_) + gap + 2};
    }
    return {wide(48), high(10, line_)};
  }

  void place(const DialogItem& item, Rect area, int label) {
    if (item.arranged == Arranged::row) return placeRow(item.inside, area);
    if (item.arranged == Arranged::column) return placeColumn(item.inside, area, true);
    if (item.arranged == Arranged::group) {
      placed.push_back({&item, area});
      return placeColumn(item.inside, {area.left + inGroup, area.top + line_ + gap, area.right - inGroup, area.bottom - inGroup}, true);
    }
    Rect labelArea;
    if (!item.label.empty()) {
      const Size size = textSize(item.label);
      labelArea = {area.left, area.top, area.left + size.cx, area.top + size.cy};
      if (item.labelled == Label::above) area.top += size.cy + gap / 2;
      if (item.labelled == Label::left) {
        const int line = std::min(area.height(), sizeOfControl({.className = item.className}).cy);
        labelArea = labelArea.offsetRect(0, std::max(0, (line - size.cy) / 2));
      }
    }
    if (item.labelled == Label::left) area.left += label;
    placed.push_back({&item, area, labelArea});
  }

  void placeRow(const std::vector<DialogItem>& items, Rect area) {
    const auto stretches = [](const DialogItem& item) { return item.arranged != Arranged::control || item.labelled != Label::none; };
    const int stretched = int(std::count_if(items.begin(), items.end(), stretches)), rest = area.width() - sizeOfRow(items).cx;
    if (isButtonRow(items)) area = {area.left + rest, area.top + gap, area.right, area.bottom};
    for (const DialogItem& item : items) {
      const int label = widestLabel({item});
      const Size size = sizeOf(item, label);
      const int width = size.cx + (stretches(item) ? rest / stretched : 0);
      const bool small = item.arranged == Arranged::control && !isTall(item);
      const int top = area.top + (small ? std::min(area.height() - size.cy, 2 * line_) / 2 : 0);
      place(item, {area.left, top, area.left + width, small ? top + size.cy : area.bottom}, label);
      area.left += width + gap;
    }
  }

  const Font& font_;
  const int line_, character_;
};

void placeAsTold(const std::vector<DialogItem>& items, DialogLayout& layout) {
  for (const DialogItem& item : items) {
    const Rect at = item.at.value_or(Rect{});  // right and bottom: width and height
    const auto x = [](int units) { return mulDiv(units, baseUnits.cx, dialogUnits.cx); };
    const auto y = [](int units) { return mulDiv(units, baseUnits.cy, dialogUnits.cy); };
    const Rect area{x(at.left), y(at.top), x(at.left + at.right), y(at.top + at.bottom)};
    if (item.arranged == Arranged::control || item.arranged == Arranged::group) layout.items.push_back({&item, area});
    layout.size = {std::max(layout.size.cx, area.right), std::max(layout.size.cy, area.bottom)};
    placeAsTold(item.inside, layout);
  }
}

bool isTold(const std::vector<DialogItem>& items) {
  return std::any_of(items.begin(), items.end(), [](const DialogItem& item) { return item.at || isTold(item.inside); });
}

}  // namespace

DialogLayout arrangeDialog(const DialogItems& dialog, const Font& font) {
  DialogLayout arranged{};
  const int around = dialog.child ? 0 : margin;
  if (isTold(dialog.items)) {
    placeAsTold(dialog.items, arranged);
  } else {
    Layout layout(font);
    const Size size = layout.sizeOfColumn(dialog.items);
    arranged.size = {size.cx + around, size.cy + around};
    layout.placeColumn(dialog.items, {around, around, around + size.cx, around + size.cy}, false);
    arranged.items = std::move(layout.placed);
  }
  arranged.size = {arranged.size.cx + around, arranged.size.cy + around};
  return arranged;
}

Font dialogFont() { return Font({.height = -13, .faceName = "MS Sans Serif"}); }

}  // namespace platform
