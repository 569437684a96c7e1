#include "mssdriver/typebox.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "hostapi/database/dbrequests.h"
#include "mssdriver/messages.h"
#include "platform/controls/controls.h"
#include "platform/window/messages.h"

namespace mss {
namespace {

// The ids of the type boxes in the dialogs of the design environment.
constexpr int typeBoxIds[] = {6111, 6601, 6606, 6611, 6616, 6621, 6626, 6631, 6636, 6641, 6646, 6651, 6656, 6661, 6666, 6671, 6676, 6681};

constexpr int firstTypeCode = int(DbServerType::character);
constexpr int lastTypeCode = int(DbServerType::identityTinyInt);

// The name that the user sees for a type is the string whose id is the type's code plus this number.
constexpr unsigned typeNameStringOffset = 25;

std::string displayedTypeName(int code) { return driverString(typeNameStringOffset + unsigned(code)); }

// Returns no window, which ignores all messages, if the request names a control that is no type box.
platform::Window typeBox(std::intptr_t dialog, int id) {
  if (std::ranges::count(typeBoxIds, id) == 0) return {};
  return platform::Window(dialog).getDlgItem(id);
}

}  // namespace

void typeBoxFill(DbTransaction& block) {
  const auto [dialog, id] = argumentsOf(block, dbrequest::typeBoxFill);
  for (int code = firstTypeCode; code <= lastTypeCode; code++) {
    typeBox(dialog, id).sendMessage(platform::CB_ADDSTRING, 0, platform::param(displayedTypeName(code).c_str()));
  }
}

void typeBoxSelect(DbTransaction& block) {
  const auto [dialog, id, code] = argumentsOf(block, dbrequest::typeBoxSelect);
  if (code < firstTypeCode || code > lastTypeCode) return;
  typeBox(dialog, id).sendMessage(platform::CB_SELECTSTRING, -1, platform::param(displayedTypeName(code).c_str()));
}

void typeBoxSelection(DbTransaction& block) {
  const auto [dialog, id] = argumentsOf(block, dbrequest::typeBoxSelection);
  const platform::Window box = typeBox(dialog, id);
  const std::string selected = platform::getListText(box, int(box.sendMessage(platform::CB_GETCURSEL)));
  for (int code = firstTypeCode; code <= lastTypeCode; code++) {
    if (displayedTypeName(code) == selected) block.result = code;
  }
}

}  // namespace mss
