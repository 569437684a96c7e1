#include "hostapi/lists/stylelists.h"

#include <span>
#include <string>

#include "platform/controls/control.h"
#include "platform/draw/font.h"
#include "platform/window/messages.h"

namespace vm {

using namespace platform;

namespace {

struct ListEntry {
  const char* text;
  Param data;
};

constexpr const char* transparentName = "Transparent";
constexpr const char* customColorName = "Custom";

constexpr ListEntry textColors[] = {{"Window Text", windowTextCode}, {"Disabled Text", indexedColorFlag | COLOR_GRAYTEXT}};
constexpr ListEntry backgroundColors[] = {{"Window Background", windowBackgroundCode}, {"Button Face", buttonFaceCode}};
constexpr ListEntry transparentColors[] = {{transparentName, transparentCode}};
constexpr ListEntry fixedColors[] = {
    {"Black", 0x000000}, {"White", 0xFFFFFF}, {"Red", 0x0000FF},    {"Fuchsia", 0xFF00FF}, {"Lime", 0x00FF00},  {"Yellow", 0x00FFFF},
    {"Blue", 0xFF0000},  {"Aqua", 0xFFFF00},  {"Maroon", 0x000080}, {"Purple", 0x800080},  {"Green", 0x008000}, {"Olive", 0x008080},
    {"Navy", 0x800000},  {"Teal", 0x808000},  {"Gray", 0x808080},   {"Silver", 0xC0C0C0},
};

constexpr Param noLineData = 0;
constexpr Param dataOfLineStyle(int style) { return style == PS_NULL ? noLineData : style + 1; }
constexpr int lineStyleOfData(Param data) { return data == noLineData ? PS_NULL : int(data) - 1; }

constexpr ListEntry lineStyles[] = {
    {"None", dataOfLineStyle(PS_NULL)}, {"Solid", dataOfLineStyle(PS_SOLID)},      {"Dash", dataOfLineStyle(PS_DASH)},
    {"Dot", dataOfLineStyle(PS_DOT)},   {"Dash Dot", dataOfLineStyle(PS_DASHDOT)}, {"Dash Dot Dot", dataOfLineStyle(PS_DASHDOTDOT)},
};

constexpr unsigned itemTextFormat = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;

Param addText(Window combo, const char* text) { return combo.sendMessage(CB_ADDSTRING, 0, param(text)); }

void addEntries(Window combo, std::span<const ListEntry> entries) {
  for (const auto& [text, data] : entries) combo.sendMessage(CB_SETITEMDATA, addText(combo, text), data);
}

Param findOrAddText(Window combo, const char* text) {
  const Param found = combo.sendMessage(CB_FINDSTRINGEXACT, CB_ERR, param(text));
  return found == CB_ERR ? addText(combo, text) : found;
}

Param findData(Window combo, Param data) {
  for (Param index = 0; index < combo.sendMessage(CB_GETCOUNT); index++) {
    if (combo.sendMessage(CB_GETITEMDATA, index) == data) return index;
  }
  return CB_ERR;
}

std::optional<Param> selectedData(Window combo) {
  const Param index = combo.sendMessage(CB_GETCURSEL);
  return index == CB_ERR ? std::nullopt : std::optional(combo.sendMessage(CB_GETITEMDATA, index));
}

Rect contentOf(const DrawItem& item) { return item.rect.inflateRect(-textPadding, 0); }

}  // namespace

void fillColorList(Window combo, ColorChoices choices) {
  combo.sendMessage(CB_RESETCONTENT);
  if (choices == ColorChoices::text) addEntries(combo, textColors);
  if (choices == ColorChoices::background || choices == ColorChoices::opaqueBackground) addEntries(combo, backgroundColors);
  if (choices == ColorChoices::background) addEntries(combo, transparentColors);
  addEntries(combo, fixedColors);
}

void selectColor(Window combo, ColorCode code) {
  Param index = findData(combo, code);
  if (index == CB_ERR) {
    index = findOrAddText(combo, code & transparentCode ? transparentName : customColorName);
    combo.sendMessage(CB_SETITEMDATA, index, code);
  }
  combo.sendMessage(CB_SETCURSEL, index);
}

ColorCode selectedColor(Window combo) { return ColorCode(selectedData(combo).value_or(blackColor)); }

// A swatch precedes the name. That of a transparent color is hatched.
void drawColorItem(const DrawItem& item) {
  constexpr Size swatchSize{24, 13};
  Rect area = contentOf(item);
  const Rect swatch = Rect{0, 0, swatchSize.cx, swatchSize.cy}.offsetRect(area.left, area.top + (area.height() - swatchSize.cy) / 2);
  const ColorCode code = ColorCode(item.data);
  item.dc.fillRect(swatch, whiteBrush);
  item.dc.fillRect(swatch, code & transparentCode ? Brush::hatch(HS_BDIAGONAL, getSysColor(COLOR_GRAYTEXT)) : Brush(colorOfCode(code)));
  item.dc.frameRect(swatch, getSysColor(COLOR_GRAYTEXT));

  area.left = swatch.right + 2 * textPadding;
  item.dc.drawText(getListText(item.control, item.item), area, itemTextFormat);
}

void fillFontList(Window combo) {
  combo.sendMessage(CB_RESETCONTENT);
  for (const LogFont& face : Font::enumFonts()) addText(combo, face.faceName.c_str());
}

void selectFontFace(Window combo, std::string_view faceName) {
  combo.sendMessage(CB_SETCURSEL, faceName.empty() ? CB_ERR : findOrAddText(combo, std::string(faceName).c_str()));
}

// The name is written in the dialog's font, because not every face has letters. A sample of the face follows if it has them and there is
// space.
void drawFontItem(const DrawItem& item) {
  constexpr std::string_view sample = "Abc";
  const std::string name = getListText(item.control, item.item);
  const Rect area = contentOf(item);
  const Font dialogFont = item.dc.font();
  item.dc.drawText(name, area, itemTextFormat);

  const Font face({.height = dialogFont.logFont().height, .faceName = name});
  if (!face.canDraw(sample)) return;
  if (dialogFont.getTextExtent(name).cx + textPadding + face.getTextExtent(sample).cx > area.width()) return;
  item.dc.selectObject(face);
  item.dc.drawText(sample, area, itemTextFormat | DT_RIGHT);
}

void fillFontSizeList(Window combo) {
  combo.sendMessage(CB_RESETCONTENT);
  for (const int size : standardFontSizes) addText(combo, std::to_string(size).c_str());
}

void fillLineStyleList(Window combo) {
  combo.sendMessage(CB_RESETCONTENT);
  addEntries(combo, lineStyles);
}

void selectLineStyle(Window combo, int style) {
  combo.sendMessage(CB_SETCURSEL, style < 0 ? CB_ERR : findData(combo, dataOfLineStyle(style)));
}

std::optional<int> selectedLineStyle(Window combo) {
  const std::optional<Param> data = selectedData(combo);
  return data ? std::optional(lineStyleOfData(*data)) : std::nullopt;
}

void drawLineStyleItem(const DrawItem& item) {
  const Rect area = contentOf(item);
  if (item.data == noLineData) {
    item.dc.drawText(getListText(item.control, item.item), area, itemTextFormat);
    return;
  }
  const int middle = (area.top + area.bottom) / 2;
  item.dc.selectObject(Pen{.style = lineStyleOfData(item.data), .color = item.dc.getTextColor()});
  item.dc.moveTo({area.left, middle});
  item.dc.lineTo({area.right, middle});
}

}  // namespace vm
