#include "platform/controls/messagebox.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialoglayout.h"
#include "platform/controls/modaldialog.h"
#include "platform/controls/shapes.h"
#include "platform/draw/font.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

struct StandardButton {
  int id;
  const char* text;
};

std::vector<StandardButton> buttonsFor(unsigned style) {
  constexpr StandardButton ok{IDOK, "OK"};
  constexpr StandardButton cancel{IDCANCEL, "Cancel"};
  constexpr StandardButton yes{IDYES, "&Yes"};
  constexpr StandardButton no{IDNO, "&No"};
  switch (style & MB_TYPEMASK) {
    case MB_OKCANCEL:
      return {ok, cancel};
    case MB_YESNOCANCEL:
      return {yes, no, cancel};
    case MB_YESNO:
      return {yes, no};
    default:
      return {ok};
  }
}

int defaultButtonId(unsigned style) {
  const std::vector<StandardButton> buttons = buttonsFor(style);
  return style & MB_DEFBUTTON2 && buttons.size() > 1 ? buttons[1].id : buttons[0].id;
}

// An icon is a white symbol on a colored disc.
struct IconDesign {
  unsigned style;
  Color discColor;
  const char* symbol;
};

constexpr IconDesign iconDesigns[] = {
    {MB_ICONSTOP, 0x2B2BC4, "\xD7"},  // The symbol is the multiplication sign.
    {MB_ICONQUESTION, 0xD77800, "?"},
    {MB_ICONEXCLAMATION, 0x007AD8, "!"},
};

// Returns null if the style asks for no icon.
const IconDesign* iconFor(unsigned style) {
  for (const IconDesign& design : iconDesigns) {
    if (design.style == (style & MB_ICONMASK)) return &design;
  }
  return nullptr;
}

// The "messageicon" control shows the icon that the MB_ICONMASK bits of its style select.
class MessageIcon : public Control {
 public:
  MessageIcon(Window window, const CreateStruct&) : Control(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam) override {
    if (message == WM_ERASEBKGND) return eraseBackground(object<Dc>(wParam), WM_CTLCOLORSTATIC);
    if (message != WM_PAINT) return Control::handleMessage(message, wParam, lParam);

    Paint painting = window.beginPaint();
    if (const IconDesign* design = iconFor(style())) paint(painting.dc, *design);
    return 0;
  }

 private:
  void paint(Dc& dc, const IconDesign& design) const {
    constexpr int boldWeight = 700;
    constexpr Color white = 0xFFFFFF;
    const int diameter = window.getClientRect().height();
    const Rect disc{0, 0, diameter, diameter};
    drawRoundedBox(dc, disc, diameter / 2.0, design.discColor, design.discColor);

    dc.selectObject(Font({.height = -diameter * 5 / 8, .weight = boldWeight, .faceName = "Arial"}));
    dc.setTextColor(white);
    dc.setBkMode(TRANSPARENT);
    dc.drawText(design.symbol, disc, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
  }
};

// Leaves space on the screen for the icon and the edges of the box. Lines that are much longer would be hard to read.
int maxMessageWidth() {
  constexpr int longestLine = 800;
  constexpr int widthOfTheRest = 100;
  return std::clamp(getSystemMetrics(SM_CXSCREEN) - widthOfTheRest, maxTextWidth, longestLine);
}

int textHeight(std::string_view text, int width) { return dialogFont().calcRect(text, width, DT_WORDBREAK | DT_NOPREFIX).cy; }

// Leaves space on the owner's monitor for the buttons, the caption and what the desktop shows at its edges.
int maxTextHeight(Window owner) {
  constexpr int heightOfTheRest = 200;
  return std::max(monitorAt(topLevelOf(owner).getWindowRect()).height() - heightOfTheRest, heightOfTheRest);
}

// Continues a long word, such as a path, on the next line. One that would fill the box is cut, because what the message says about it can
// follow behind.
std::string withLongWordsBroken(std::string_view text) {
  constexpr int maxLinesOfWord = 10;
  const Font font = dialogFont();
  const int maxWidth = maxMessageWidth();
  std::string result;
  std::string line;
  int lineCount = 1;
  for (std::size_t i = 0; i < text.size();) {
    const std::string_view character = text.substr(i, CodePage::active().charSize(text, i));
    i += character.size();
    const bool isDoubleByte = character.size() > 1;  // Lines can end behind any such character.
    if (character == " " || character == "\n" || isDoubleByte) {
      line.clear();
      lineCount = 1;
    } else if (lineCount > maxLinesOfWord) {
      continue;
    } else if (font.calcRect(line += character, 0, DT_NOPREFIX).cx > maxWidth) {
      if (++lineCount > maxLinesOfWord) {
        result += "...";
        continue;
      }
      result += '\n';
      line = character;
    }
    result += character;
  }
  return result;
}

// Returns as much of the beginning of the text as fits into this height.
std::string cutToHeight(const std::string& text, int maxHeight) {
  const auto beginning = [&](std::size_t size) { return text.substr(0, size) + "..."; };
  std::vector<std::size_t> sizes;
  for (std::size_t i = 0; i < text.size(); i += CodePage::active().charSize(text, i)) sizes.push_back(i);
  const auto end =
      std::ranges::partition_point(sizes, [&](std::size_t size) { return textHeight(beginning(size), maxMessageWidth()) <= maxHeight; });
  return beginning(*std::prev(end));
}

// A box that is higher than its monitor would have its buttons outside. A long text therefore gets more width than other dialogs give it,
// and is cut if that is not enough.
DialogItem messageText(std::string_view text, int maxHeight) {
  constexpr std::size_t moreThanAnyScreenShows = 100'000;
  DialogItem item{
      .className = "static", .text = withLongWordsBroken(text.substr(0, moreThanAnyScreenShows)), .style = WS_VISIBLE | SS_NOPREFIX};
  if (textHeight(item.text, maxTextWidth) <= maxHeight) return item;

  if (textHeight(item.text, maxMessageWidth()) > maxHeight) item.text = cutToHeight(item.text, maxHeight);
  const Font font = dialogFont();
  const int width = font.calcRect(item.text, maxMessageWidth(), DT_WORDBREAK | DT_NOPREFIX).cx;
  item.widthInCharacters = width / font.getTextMetrics().aveCharWidth + 1;
  return item;
}

DialogItem messageRow(std::string_view text, int maxHeight, unsigned style) {
  DialogItem row{.kind = DialogItemKind::row};
  if (const IconDesign* icon = iconFor(style)) {
    row.children.push_back({.className = "messageicon", .style = WS_VISIBLE | icon->style, .widthInCharacters = 5, .heightInLines = 2});
  }
  row.children.push_back(messageText(text, maxHeight));
  return row;
}

DialogItem buttonRow(unsigned style) {
  DialogItem row{.kind = DialogItemKind::row};
  for (const StandardButton& button : buttonsFor(style)) {
    const unsigned type = button.id == defaultButtonId(style) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
    row.children.push_back({.className = "button", .text = button.text, .style = WS_VISIBLE | WS_TABSTOP | type, .id = button.id});
  }
  row.children.front().style |= WS_GROUP;
  return row;
}

// Returns `id` if the box has such a button. Every other way of ending the box counts as its last button: Cancel, No or OK.
int buttonOrLast(unsigned style, Param id) {
  const std::vector<StandardButton> buttons = buttonsFor(style);
  const auto found = std::ranges::find(buttons, id, &StandardButton::id);
  return found != buttons.end() ? found->id : buttons.back().id;
}

// The dialog's parameter is the style of the message box.
Param messageBoxProc(Dialog box, unsigned message, Param wParam, Param) {
  const auto style = unsigned(box.getWindowLong(GWL_USERDATA));
  switch (message) {
    case WM_INITDIALOG:
      box.getDlgItem(defaultButtonId(style)).setFocus();
      return 0;
    case WM_COMMAND:
      box.endDialog(buttonOrLast(style, loWord(wParam)));
      return 1;
    default:
      return 0;
  }
}

}  // namespace

int messageBox(Window owner, std::string_view text, std::string_view caption, unsigned style) {
  const DialogDefinition definition{.caption = std::string(caption),
                                    .items = {messageRow(text, maxTextHeight(owner), style), buttonRow(style)}};
  const Modality modality = style & MB_TASKMODAL ? Modality::allWindows : Modality::owner;
  return buttonOrLast(style, runModalDialog(definition, owner, modality, messageBoxProc, Param(style)));
}

void registerMessageIcon() { registerClass({.name = "messageicon", .proc = controlProc<MessageIcon>}); }

}  // namespace platform
