#include "mssdriver/typebox.h"

#include <algorithm>
#include <string>

#include "mssdriver/messages.h"
#include "platform/controls/controls.h"

namespace mss {
namespace {

// The ids of the type boxes in the dialogs of the design environment.
constexpr DbArgument typeBoxIds[] = {6111, 6601, 6606, 6611, 6616, 6621, 6626, 6631, 6636,
                                     6641, 6646, 6651, 6656, 6661, 6666, 6671, 6676, 6681};

constexpr int firstTypeCode = int(DbServerType::character);
constexpr int lastTypeCode = int(DbServerType::identityTinyInt);

// The name that the user sees for a type is the string whose id is the type's code plus this number.
constexpr unsigned typeNameStringOffset = 25;

std::string displayedTypeName(DbArgument code) { return driverString(typeNameStringOffset + unsigned(code)); }

// Returns no window, which ignores all messages, if the request names a control that is no type box.
platform::Window typeBoxOf(const DbTransaction& block) {
  if (std::ranges::count(typeBoxIds, block.arg5) == 0) return {};
  return platform::Window(block.arg2).getDlgItem(int(block.arg5));
}

}  // namespace

void typeBoxFill(DbTransaction& block) {
  for (int code = firstTypeCode; code <= lastTypeCode; code++) {
    typeBoxOf(block).sendMessage(platform::CB_ADDSTRING, 0, platform::param(displayedTypeName(code).c_str()));
  }
}

void typeBoxSelect(DbTransaction& block) {
  if (block.arg1 < firstTypeCode || block.arg1 > lastTypeCode) return;
  typeBoxOf(block).sendMessage(platform::CB_SELECTSTRING, -1, platform::param(displayedTypeName(block.arg1).c_str()));
}

void typeBoxSelection(DbTransaction& block) {
  const platform::Window box = typeBoxOf(block);
  const std::string selected = platform::getListText(box, int(box.sendMessage(platform::CB_GETCURSEL)));
  for (int code = firstTypeCode; code <= lastTypeCode; code++) {
    if (displayedTypeName(code) == selected) block.result = code;
  }
}

}  // namespace mss
