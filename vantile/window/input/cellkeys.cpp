#include "vantile/window/input/cellkeys.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/navigation.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// "&Save" answers to Alt+S; "&&" is a character, and the last mark counts.
bool hasMnemonic(std::string_view text, Param character) {
  unsigned found = 0;
  for (std::size_t at = 0; at + 1 < text.size(); at += mbcs::charSize(text, at)) {
    if (text[at] != '&') continue;
    at++;
    if (text[at] != '&') found = mbcs::charAt(text, at);
  }
  return found && foldCharacter(found) == foldCharacter(unsigned(character));
}

struct AcceleratorTarget {
  const VnColumnObject* column = nullptr;
  int radio = -1;
};
AcceleratorTarget columnFor(VnInstance& vantile, Param character) {
  for (const VnColumnObject* column : vantile.columnObjects()) {
    if (column->accelerator && foldCharacter(std::uint8_t(column->accelerator)) == foldCharacter(unsigned(character))) return {column};
    if (const auto* box = std::get_if<VnCheckBox>(&column->style); box && hasMnemonic(box->text, character)) return {column};
    const bool isRadio = std::holds_alternative<VnRadioButtons>(column->style);
    const CodeTable* codes = isRadio ? codeTableOf(vantile, column->column.value) : nullptr;
    for (int i = 0; codes && i < codes->count(); i++)
      if (hasMnemonic(codes->entry(i).display.value_or(""), character)) return {column, i};
  }
  return {};
}

}  // namespace

bool jumpToMnemonic(VnInstance& vantile, Param character) {
  if (!character || viewOf(vantile).rowCount() == 0) return false;
  if (const auto [column, radio] = columnFor(vantile, character); column) {
    const bool isThere = currentDataCell(vantile).object == column, isBox = std::holds_alternative<VnCheckBox>(column->style);
    performNavigation(vantile, toColumn, column->column.value);
    if (isThere && isBox) toggleCheckBox(vantile);
    if (isThere && radio >= 0) selectRadioButton(vantile, radio);
    return true;
  }
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects) {
      const auto* button = cast<VnButton>(object.get());
      if (!button) continue;
      Evaluation at(vantile, viewOf(vantile), currentCell(vantile).row);
      if (!hasMnemonic(displayText(*button, at).text, character)) continue;
      clickButton(vantile, *button, currentCell(vantile).row);
      return true;
    }
  return false;
}

bool handleCellKey(VnInstance& vantile, int key) {
  if (key == VK_ESCAPE) {
    discardEdit(vantile);
    return true;
  }
  const bool isAcross = key == VK_LEFT || key == VK_RIGHT, isDown = key == VK_UP || key == VK_DOWN;
  if (!isRadioCell(vantile) || !(isAcross || (isDown && viewOf(vantile).rowCount() == 1))) return false;
  selectRadioButton(vantile, key == VK_LEFT || key == VK_UP ? previousRadio : nextRadio);
  return true;
}

Param onChar(VnInstance& vantile, Param character, Param) {
  if (const Window edit = editWindowOf(vantile)) return callForeign(vantile, [&] { return edit.sendMessage(WM_CHAR, character); });
  if (character != VK_SPACE) return jumpToMnemonic(vantile, character);
  const long row = currentCell(vantile).row;
  if (currentDataCell(vantile).object)
    toggleCheckBox(vantile);
  else
    notify(vantile, clicked, 0, 0, row + 1, ObjectRef{windowOf(vantile)});
  return 0;
}

}  // namespace vn
