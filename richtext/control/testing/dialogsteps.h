#pragma once
// What a simulated user does in the bars and dialogs of the control, in terms of control ids instead of points.

#include <string>
#include <string_view>

#include "platform/controls/controls.h"
#include "platform/window/testing/person.h"
#include "richtext/protocol.h"

namespace richtext::control {

inline void clickItem(platform::Person& person, Window parent, int id) {
  const Window item = parent.getDlgItem(id);
  person.click(item, {10, item.getClientRect().bottom / 2});
}

// Replaces the text of an edit or a combo box.
inline void typeInto(platform::Person& person, Window parent, int id, std::string_view text) {
  const Window item = parent.getDlgItem(id);
  item.setFocus();
  item.sendMessage(platform::EM_SETSEL, 0, -1);
  person.type(text.empty() ? "\b" : text);
}

// Opens a combo box and clicks the item with this text.
inline void chooseItem(platform::Person& person, Window parent, int id, const std::string& text) {
  using namespace platform;
  const Window box = parent.getDlgItem(id);
  const Window list = box.children().back();
  const Param index = box.sendMessage(CB_FINDSTRINGEXACT, -1, param(text.c_str()));
  person.click(box, {box.getClientRect().right - 8, 8});
  list.sendMessage(LB_SETTOPINDEX, index);
  person.click(list, {8, int((index - list.sendMessage(LB_GETTOPINDEX)) * list.sendMessage(LB_GETITEMHEIGHT)) + 4});
}

// Returns the middle of a cell in a list of the 16 colors.
inline Point colorCell(Window list, int index) {
  const Rect client = list.getClientRect();
  return {client.right * (index / 2 * 2 + 1) / 16, client.bottom * (index % 2 * 2 + 1) / 4};
}

inline std::string itemText(Window parent, int id) { return parent.getDlgItem(id).getWindowText(); }

// Returns the kinds and positions of the stops at the caret, such as "6:0 0:1062". The kinds are the numbers of TabStop::Kind.
inline std::string stopsText(Window engine) {
  TabList stops;
  send(engine, msg::tabs, &stops);
  std::string text;
  for (const TabStop& stop : stops) text += (text.empty() ? "" : " ") + std::to_string(stop.kind) + ":" + std::to_string(stop.position);
  return text;
}

}  // namespace richtext::control
