#include "vantile/html/styles.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <optional>

#include "hostapi/uniquenumber.h"
#include "vantile/render/appearance/border.h"

namespace vn::html {

namespace {

constexpr std::string_view lineEnd = "\r\n";

std::string inHexadecimal(int number) {
  char digits[16];
  std::snprintf(digits, sizeof digits, "%X", unsigned(number));
  return digits;
}

struct NamedColor {
  Color color;
  std::string_view name;
};

// The names that Internet Explorer has for system colors.
constexpr NamedColor systemColors[] = {
    {0x02000000, "windowtext"},   {0x04000000, "buttonface"},     {0x10000000, "appworkspace"},    {0x40000000, "window"},
    {0x08000000, "scrollbar"},    {0x08000004, "menu"},           {0x08000006, "windowframe"},     {0x08000007, "menutext"},
    {0x0800000A, "activeborder"}, {0x0800000B, "inactiveborder"}, {0x0800000D, "highlight"},       {0x0800000E, "highlighttext"},
    {0x08000010, "buttonshadow"}, {0x08000012, "buttontext"},     {0x08000014, "buttonhighlight"},
};

// The frame of each border style of a definition. It is one pixel wide, and a groove of that width could hardly be seen.
constexpr std::string_view borderRules[] = {"none", "solid", "solid", "double", "none none solid", "inset", "outset", "outset", "inset"};

void appendFontRules(std::string& out, const std::string& font, Browser browser) {
  const std::size_t blank = font.find(' ');
  if (browser != Browser::mozilla || blank == std::string::npos) {
    out += ";FONT:" + font;
    return;
  }
  out += ";font-size:" + font.substr(0, blank) + ";font-family:" + font.substr(blank + 1);
}

void appendTextRules(std::string& out, const ElementLook& look, Browser browser) {
  constexpr int boldest = 500;
  constexpr std::string_view alignments[] = {"left", "right", "center"};
  constexpr std::string_view decorations[] = {"none", "underline", "line-through", "underline line-through"};

  out += ";COLOR:" + colorText(look.textColor, browser);
  appendFontRules(out, look.font, browser);
  out += look.isItalic ? ";FONT-STYLE:italic" : ";FONT-STYLE:normal";
  out += look.weight > boldest ? ";FONT-WEIGHT:bold" : ";FONT-WEIGHT:normal";
  out.append(";TEXT-DECORATION:").append(decorations[look.isUnderlined + 2 * look.isStruckOut]);
  out.append(";TEXT-ALIGN:").append(alignments[look.alignment]);
  if (look.border >= 0 && look.border < std::ssize(borderRules)) out.append(";BORDER-STYLE:").append(borderRules[look.border]);
  if (look.border > noBorder) out += ";border-width:1px";
}

}  // namespace

Styles::Styles(const VnInstance& vantile, const Settings& settings) : vantile_(vantile), settings_(settings) {}

std::string Styles::classPrefix() const {
  std::string prefix = settings_.objectName;
  std::ranges::replace(prefix, '_', '-');
  return prefix;
}

const std::string& Styles::classAttribute(const ElementLook& look) {
  const auto [found, isNew] = classAttributes_.try_emplace(look);
  std::string& attribute = found->second;
  if (!isNew) return attribute;

  const std::string name = classPrefix() + inHexadecimal(vm::uniqueNumber());
  attribute = " CLASS=" + name;

  rules_ += "." + name + "{";
  if (!look.isTransparent) {
    rules_ += ";background-color:" + colorText(look.backColor, settings_.browser);

    // In a table this would give all the width to one column.
    if (settings_.styling == Styling::positions && !settings_.isGrid) rules_ += "; width:100%";
  } else if (settings_.browser == Browser::explorer) {
    rules_ += ";background-color:transparent";
  }
  if (!look.font.empty()) {
    appendTextRules(rules_, look, settings_.browser);

    // The frame is a part of the element's width, and the text keeps a distance from it.
    if (settings_.styling == Styling::positions && look.border > noBorder) rules_ += ";box-sizing:border-box;padding-inline:1px";
  } else if (settings_.isGrid) {
    // The gaps between the objects are empty cells, which need no lines around them.
    rules_ += ";empty-cells:hide";
  }
  rules_.append("}").append(lineEnd);
  return attribute;
}

std::string Styles::positionOf(const Element& element) const {
  std::string position;
  const auto append = [&](std::string_view property, std::optional<int> length) {
    if (length) position.append(property) += lengthText(vantile_, *length);
  };
  if (element.isInFlow) {
    position = "position:relative; display:block; break-inside:avoid";
  } else if (!settings_.isGrid) {
    position = "position:absolute";
    append("; left:", element.x);
    append("; top:", element.y);
  }
  append("; width:", element.width);
  append("; height:", element.height);
  if (element.isCutOff) position += "; overflow:hidden";

  // The letters of a browser can be a little wider than those that were measured. Of "5 157" the field would then show "5".
  if (element.isCutOff && element.mustBeWhole) position += "; white-space:nowrap";
  return position;
}

void Styles::appendAttributes(std::string& out, const Element& element, bool isControl) {
  if (settings_.styling == Styling::plain) return;

  out += classAttribute(element.look);
  if (isControl && element.tabIndex) out.append(" TABINDEX=").append(std::to_string(*element.tabIndex));
  if (settings_.styling != Styling::positions) return;

  // The text area of a growing field has the lines with which its row was measured, because its frame takes no space from them.
  std::string position = positionOf(element);
  if (isControl && element.growsWithText) position += "; box-sizing:content-box; padding:0; overflow-x:hidden";

  // Netscape Navigator places an element only by its id.
  if (settings_.browser == Browser::mozilla) {
    const std::string id = "layer" + inHexadecimal(vm::uniqueNumber());
    rules_.append("#" + id + " {" + position + "}").append(lineEnd);
    out += " ID=" + id;
  } else {
    out += " STYLE=\"" + position + "\"";
  }
  if (isControl && element.isReadOnly) out += " READONLY";
}

// Netscape Navigator does not style its input controls. Today's browsers count as one, but can give a control the font, the color and the
// alignment of the element around it. There, a computed field looks like the text that it is.
std::string Styles::inheritanceRules() const {
  if (settings_.browser != Browser::mozilla || !settings_.isInputForm) return {};

  const std::string element = "[CLASS^=\"" + classPrefix() + "\"]>";
  const std::string controls = element + ":is(INPUT,SELECT)," + element + "FORM>:is(INPUT,SELECT)";
  return controls +
         "{font:inherit;color:inherit;text-align:inherit}\r\nINPUT[onFocus][TABINDEX=\"-1\"]{border-color:transparent;background:none}\r\n";
}

// A control in a layer of its own is as wide as the layer. In a table, it is at least as wide as its column, and a text area exactly so.
std::string Styles::widthRules() const {
  if (settings_.styling == Styling::plain || !settings_.isInputForm) return {};
  if (settings_.styling != Styling::positions) {
    const std::string cell = "TD[CLASS^=\"" + classPrefix() + "\"]>";
    return cell + ":is(INPUT[SIZE],SELECT,TEXTAREA){min-width:100%;box-sizing:border-box}\r\n" + cell + "TEXTAREA{width:100%}\r\n";
  }

  // On a page for a form of its owner, the layers have no FORM. The cells of a grid, which stays a table, are no layers. A computed number
  // has all the width that it has in a window.
  const std::string layer = "SPAN[CLASS^=\"" + classPrefix() + "\"]";
  return ":is(" + layer + "," + layer +
         ">FORM)>:is(INPUT[SIZE],SELECT,TEXTAREA){width:100%}\r\n:is(INPUT[SIZE],TEXTAREA){box-sizing:border-box;padding-inline:1px}\r\n"
         "INPUT[onFocus][TABINDEX=\"-1\"]{box-sizing:content-box;padding-inline:0;border-inline-width:0}\r\n";
}

// Browsers paint a field white unless it has a color, and on a dark page its text may be white too. As in a window, the page shows through,
// except behind an open list. Without the browser's own color, its frame would be a sunken one. ":where" lets the class of a field give it
// others. The picture on a button keeps its proportions.
std::string Styles::controlRules() const {
  if (!settings_.isInputForm) return {};

  const std::string page = "[CLASS^=\"" + classPrefix() + "\"] ";
  return ":where(" + page + ":is(INPUT[SIZE],SELECT,TEXTAREA)){background-color:transparent}\r\n:where(" + page +
         ":is(INPUT[SIZE],TEXTAREA)){border:1px solid #767676;padding:2px 3px}\r\n" + page +
         "OPTION{color:FieldText;background-color:Field}\r\n" + page + "INPUT[TYPE=image]{object-fit:contain}\r\n";
}

// The lines around the cells of a grid have one color, whatever color the texts have. Cells without a class hold a button, which has a
// frame of its own, or nothing. The first row only gives the columns their widths, and would be seen as a strip above the headings.
std::string Styles::gridRules() const {
  if (settings_.styling == Styling::plain || !settings_.isGrid) return {};

  const std::string row = "TABLE[CLASS^=\"" + classPrefix() + "\"]>TBODY>TR";
  return row + ">*{border-color:#c0c0c0}\r\n" + row + ">:not([CLASS]){border-style:none}\r\n" + row +
         ":first-child>TD{padding-block:0;border-block-width:0}\r\n";
}

// In a row that grows, all texts begin at the top as in a window.
std::string Styles::growingRowRules() const {
  if (!vantile_.detail.heightAutosize || settings_.styling == Styling::positions) return {};

  return "TD[CLASS^=\"" + classPrefix() + "\"]{vertical-align:top}\r\n";
}

std::string Styles::styleBlock() const {
  if (settings_.styling == Styling::plain) return {};
  return "<STYLE TYPE=\"text/css\">\r\n<!--\r\n" + rules_ + inheritanceRules() + controlRules() + widthRules() + gridRules() +
         growingRowRules() + "-->\r\n</STYLE>\r\n";
}

std::string colorText(Color color, Browser browser) {
  constexpr Color lastRgb = 0xFFFFFF;
  if (color <= lastRgb) {
    char text[16];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    return text;
  }
  if (browser != Browser::explorer) return "silver";

  const auto* named = std::ranges::find(systemColors, color, &NamedColor::color);
  return std::string(named == std::end(systemColors) ? "transparent" : named->name);
}

std::string lengthText(const VnInstance& vantile, int length) {
  // In a document of today's kind, browsers ignore a length without a unit.
  if (vantile.units == pixelUnits) return std::to_string(length) + "px";

  constexpr int thousandths = 1000;
  char text[32];
  std::snprintf(text, sizeof text, "%s%d.%03din", length < 0 ? "-" : "", std::abs(length / thousandths), std::abs(length % thousandths));
  return text;
}

}  // namespace vn::html
