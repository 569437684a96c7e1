#pragma once
// What a button does by itself when it is clicked.

namespace vn {

// The values of a button's "action" property.
enum class ButtonAction {
  // The button only notifies the owner.
  none = 0,
  retrieveYielding = 1,
  retrieve = 2,
  cancelRetrieve = 3,
  nextPage = 4,
  priorPage = 5,
  firstPage = 6,
  lastPage = 7,
  sort = 8,
  filter = 9,
  deleteRow = 10,
  appendRow = 11,
  insertRow = 12,
  update = 13,
  saveAs = 14,
  print = 15,
  preview = 16,
  previewRulers = 17,
  queryMode = 18,
  querySort = 19,
  queryClear = 20,
};

// Returns ButtonAction::none for a value that stands for no action.
constexpr ButtonAction buttonActionOf(int value) {
  const bool isAction = value >= int(ButtonAction::none) && value <= int(ButtonAction::queryClear);
  return isAction ? ButtonAction(value) : ButtonAction::none;
}

}  // namespace vn
