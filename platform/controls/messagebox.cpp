#include "platform/controls/messagebox.h"

#include "platform/controls/classes.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialogwindow.h"
#include "platform/controls/shapes.h"

namespace platform {
namespace {

struct Choice {
  int id;
  const char* text;
};
constexpr Choice ok{IDOK, "OK"}, cancel{IDCANCEL, "Cancel"}, yes{IDYES, "&Yes"}, no{IDNO, "&No"};

std::vector<Choice> choicesOf(unsigned style) {
  switch (style & 0xF) {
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

struct Sign {
  unsigned icon;
  Color color;
  const char* text;
};
constexpr Sign signs[] = {{MB_ICONSTOP, 0x2B2BC4, "\xD7"}, {MB_ICONQUESTION, 0xD77800, "?"}, {MB_ICONEXCLAMATION, 0x007AD8, "!"}};
constexpr unsigned iconMask = 0xF0;

class Icon : public Control {
 public:
  Icon(Window window, const CreateStruct&) : Control(window) {}
  Param handle(unsigned message, Param wParam, Param lParam) override {
    if (message == WM_ERASEBKGND) return erase(object<Dc>(wParam), WM_CTLCOLORSTATIC);
    if (message != WM_PAINT) return Control::handle(message, wParam, lParam);
    Paint paint = window.beginPaint();
    const int size = window.getClientRect().height();
    const Rect area{0, 0, size, size};
    for (const Sign& sign : signs) {
      if ((style() & iconMask) != sign.icon) continue;
      drawBox(paint.dc, area, size / 2.0, sign.color, sign.color);
      paint.dc.selectObject(Font({.height = -size * 5 / 8, .weight = 700, .faceName = "Arial"}));
      paint.dc.setTextColor(0xFFFFFF);
      paint.dc.setBkMode(TRANSPARENT);
      paint.dc.drawText(sign.text, area, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    return 0;
  }
};

DialogItems itemsOf(std::string_view text, std::string_view caption, unsigned style) {
  DialogItem message{.arranged = Arranged::row}, buttons{.arranged = Arranged::row};
  const bool icon = std::any_of(std::begin(signs), std::end(signs), [&](const Sign& sign) { return sign.icon == (style & iconMask); });
  if (icon) message.inside.push_back({.className = "messageicon", .style = WS_VISIBLE | (style & iconMask), .characters = 5, .lines = 2});
  message.inside.push_back({.className = "static", .text = std::string(text), .style = WS_VISIBLE | SS_NOPREFIX});
  const std::vector<Choice> choices = choicesOf(style);
  const std::size_t chief = style & MB_DEFBUTTON2 && choices.size() > 1 ? 1 : 0;
  for (std::size_t at = 0; at < choices.size(); at++) {
    const unsigned kind = at == chief ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON, group = at ? 0 : WS_GROUP;
    buttons.inside.push_back(
        {.className = "button", .text = choices[at].text, .style = WS_VISIBLE | WS_TABSTOP | group | kind, .id = choices[at].id});
  }
  return {.caption = std::string(caption), .items = {message, buttons}};
}

Param runBox(Dialog box, unsigned message, Param wParam, Param) {
  const std::vector<Choice> choices = choicesOf(unsigned(box.getWindowLong(GWL_USERDATA)));
  if (message == WM_INITDIALOG) {
    for (const Window control : box.children()) {
      if (control.getClass().name == "button" && control.getWindowLong(GWL_STYLE) & BS_DEFPUSHBUTTON) control.setFocus();
    }
  }
  if (message != WM_COMMAND) return 0;
  const int id = loWord(wParam);
  const bool known = std::any_of(choices.begin(), choices.end(), [&](const Choice& choice) { return choice.id == id; });
  box.endDialog(known ? id : choices.back().id);  // the close box: the last button
  return 1;
}

}  // namespace

int messageBox(Window owner, std::string_view text, std::string_view caption, unsigned style) {
  const Window stopped = style & MB_TASKMODAL ? Window() : owner;
  const Param pressed = runDialog(DialogTemplate(itemsOf(text, caption, style)), owner, stopped, runBox, Param(style));
  return pressed > 0 ? int(pressed) : choicesOf(style).back().id;
}

void registerMessageIcon() { registerClass({.name = "messageicon", .proc = controlProc<Icon>}); }

}  // namespace platform
