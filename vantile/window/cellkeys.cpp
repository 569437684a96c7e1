#include "vantile/window/cellkeys.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/render/text.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/view.h"
#include "vantile/window/buttons.h"
#include "vantile/window/cell.h"
#include "vantile/window/checkbox.h"
#include "vantile/window/edit.h"
#include "vantile/window/navigate.h"

namespace vn {

namespace {

// "&Save" answers to Alt+S; "&&" is a character, and the last mark counts.
bool hasMnemonic(std::string_view text, Param character) {
  unsigned found = 0;
  for (std::size_t at = 0; at + 1 < text.size(); at += mbcs::charSize(text, at)) {
    if (text[at] != '&') continue;
    at++;
    if (text[at] != '&') found = mbcs::charAt(text, at);
  }
  return found && charFold(found) == charFold(unsigned(character));
}

struct AcceleratorTarget {
  const VnColumnObject* column = nullptr;
  int radio = -1;
};
AcceleratorTarget columnFor(VnInstance& vantile, Param character) {
  for (const VnColumnObject* column : vantile.columnObjects()) {
    if (column->accelerator && charFold(std::uint8_t(column->accelerator)) == charFold(unsigned(character))) return {column};
    if (const auto* box = std::get_if<VnCheckBox>(&column->style); box && hasMnemonic(box->text, character)) return {column};
    const bool isRadio = std::holds_alternative<VnRadioButtons>(column->style);
    const CodeTable* codes = isRadio ? codeTableOf(vantile, column->column.value) : nullptr;
    for (int i = 0; codes && i < codes->count(); i++)
      if (hasMnemonic(codes->entry(i).display.value_or(""), character)) return {column, i};
  }
  return {};
}

}  // namespace

bool followMnemonic(VnInstance& vantile, Param character) {
  if (!character || viewOf(vantile).rowCount() == 0) return false;
  if (const auto [column, radio] = columnFor(vantile, character); column) {
    const bool isThere = dataCellOf(vantile).object == column, isBox = std::holds_alternative<VnCheckBox>(column->style);
    act(vantile, toColumn, column->column.value);
    if (isThere && isBox) toggleCheckBox(vantile);
    if (isThere && radio >= 0) chooseRadio(vantile, radio);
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

bool keyInCell(VnInstance& vantile, int key) {
  if (key == VK_ESCAPE) {
    restoreCellText(vantile);
    return true;
  }
  const bool isAcross = key == VK_LEFT || key == VK_RIGHT, isDown = key == VK_UP || key == VK_DOWN;
  if (!isRadioCell(vantile) || !(isAcross || (isDown && viewOf(vantile).rowCount() == 1))) return false;
  chooseRadio(vantile, key == VK_LEFT || key == VK_UP ? previousRadio : nextRadio);
  return true;
}

Param onCharacter(VnInstance& vantile, Param character, Param) {
  if (const Window edit = editWindowOf(vantile)) return outside(vantile, [&] { return edit.sendMessage(WM_CHAR, character); });
  if (character != VK_SPACE) return followMnemonic(vantile, character);
  const long row = currentCell(vantile).row;
  if (dataCellOf(vantile).object)
    toggleCheckBox(vantile);
  else
    notify(vantile, clicked, 0, 0, row + 1, ObjectRef{windowOf(vantile)});
  return 0;
}

}  // namespace vn
