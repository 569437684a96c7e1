#include "vantile/window/input/mnemonics.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <variant>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/checkbox.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/input/buttons.h"

namespace vn {

namespace {

bool isSameKey(unsigned mnemonic, Param character) {
  return mnemonic != 0 && vm::foldCharacter(mnemonic) == vm::foldCharacter(unsigned(character));
}

// "&&" stands for an ampersand. If a label marks several characters, the last one counts.
bool hasMnemonic(std::string_view label, Param character) {
  unsigned mnemonic = 0;
  for (std::size_t offset = 0; offset + 1 < label.size(); offset += mbcs::charSize(label, offset)) {
    if (label[offset] != '&') continue;
    offset++;
    if (label[offset] != '&') mnemonic = mbcs::charAt(label, offset);
  }
  return isSameKey(mnemonic, character);
}

std::optional<int> radioButtonWithMnemonic(const VnInstance& vantile, const VnColumnObject& object, Param character) {
  const CodeTable* const codes = std::holds_alternative<VnRadioButtons>(object.style) ? codeTableOf(vantile, object.column.value) : nullptr;
  for (int index = 0; codes && index < codes->count(); index++) {
    if (hasMnemonic(codes->entry(index).display.value_or(""), character)) return index;
  }
  return std::nullopt;
}

bool columnReactsTo(const VnInstance& vantile, const VnColumnObject& object, Param character) {
  if (isSameKey(std::uint8_t(object.accelerator), character)) return true;
  if (const auto* const box = std::get_if<VnCheckBox>(&object.style)) return hasMnemonic(box->text, character);
  return radioButtonWithMnemonic(vantile, object, character).has_value();
}

const VnColumnObject* findColumnByMnemonic(const VnInstance& vantile, Param character) {
  for (const VnColumnObject* object : vantile.columnObjects()) {
    if (columnReactsTo(vantile, *object, character)) return object;
  }
  return nullptr;
}

const VnButton* findButtonByMnemonic(VnInstance& vantile, Param character) {
  Evaluation evaluation(vantile, viewOf(vantile), currentRow(vantile));
  for (const VnBand* band : vantile.bands()) {
    for (const auto& object : band->objects) {
      const auto* const button = cast<VnButton>(object.get());
      if (button && hasMnemonic(displayText(*button, evaluation).text, character)) return button;
    }
  }
  return nullptr;
}

}  // namespace

bool jumpToMnemonic(VnInstance& vantile, Param character) {
  if (viewOf(vantile).rowCount() == 0) return false;

  if (const VnColumnObject* const object = findColumnByMnemonic(vantile, character)) {
    const bool wasCurrent = currentCell(vantile).column() == object->column.value;
    performNavigation(vantile, NavigationAction::toColumn, object->column.value);
    if (wasCurrent) applyMnemonicInCell(vantile, character);
    return true;
  }

  const VnButton* const button = findButtonByMnemonic(vantile, character);
  if (button) clickButton(vantile, *button, currentRow(vantile), TrackedRow(*viewOf(vantile).displayedRows(), currentRow(vantile)));
  return button != nullptr;
}

bool applyMnemonicInCell(VnInstance& vantile, Param character) {
  const VnColumnObject* const object = currentCell(vantile).object;
  if (!object || !columnReactsTo(vantile, *object, character)) return false;

  if (const std::optional<int> index = radioButtonWithMnemonic(vantile, *object, character)) {
    selectRadioButton(vantile, *index);
  } else {
    toggleCheckBox(vantile);
  }
  return true;
}

}  // namespace vn
