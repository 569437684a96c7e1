#pragma once
// The edit styles of a column object, which decide how its item is displayed and edited. Each member is named after its keyword:
// "ddlb.allowedit" is VnDropDownList::allowEdit. These members mean the same in every style that has them:
//
//   limit      the maximum length of the text; 0 means no limit
//   nilIsNull  an empty text is stored as null
//   required   the user cannot leave the cell without a value
//   imeMode    the mode of the input method for double-byte text

#include <string>
#include <variant>

#include "vantile/record/attr.h"
#include "vantile/record/property.h"

namespace vn {

// The letter case that typed text is converted to.
enum class TextCase { any, upper, lower };

// The plain edit field, "edit.".
struct VnEdit : Record {
  // The format of the text while the cell is being edited on a web page. In a window the text keeps the format of the column object.
  FormatAttr format;

  bool focusRectangle = true;
  bool autoHScroll = false;
  bool autoSelect = true;
  bool autoVScroll = false;

  // Values are displayed and entered through the column's code table.
  bool codeTable = false;

  bool displayOnly = false;
  bool hScrollBar = false;
  bool password = false;
  bool vScrollBar = false;

  // Only texts from the code table are accepted.
  bool validateCode = false;

  bool nilIsNull = false;
  bool required = false;
  TextCase textCase = TextCase::any;
  int imeMode = 0;
  int limit = 0;
};

// A drop-down list of the entries in the column's code table, "ddlb.".
struct VnDropDownList : Record {
  bool allowEdit = false;
  bool autoHScroll = false;

  // The list is open whenever the cell is the current one.
  bool showList = false;

  bool sorted = false;

  // Every row displays the box and the arrow button, not only the current cell.
  bool useAsBorder = false;

  bool vScrollBar = false;
  bool nilIsNull = false;
  bool required = false;
  TextCase textCase = TextCase::any;
  int imeMode = 0;
  int limit = 0;
};

// "checkbox."
struct VnCheckBox : Record {
  bool leftText = false;

  // The size of the box follows that of the font.
  bool scale = true;

  bool threeD = false;
  std::string text;

  // The item's values for the three states.
  std::string on;
  std::string off;
  std::string other;

  // Whether the `other` state exists. Its value may be the empty text.
  bool threeState = false;
};

// One radio button for each entry in the column's code table, "radiobuttons.".
struct VnRadioButtons : Record {
  // The number of buttons side by side.
  int columns = 1;

  bool leftText = false;
  bool scale = true;
  bool threeD = false;
};

// A drop-down list that is another Vantile, "ddvn.".
struct VnDropDownVantile : Record {
  // The name of that Vantile's definition, and of its columns that supply the stored value and the displayed text.
  std::string name;
  std::string dataColumn;
  std::string displayColumn;

  bool allowEdit = false;
  bool autoHScroll = false;
  bool autoRetrieve = true;
  bool useAsBorder = true;
  bool hScrollBar = false;
  bool hSplitScroll = false;
  bool nilIsNull = false;
  bool required = false;
  bool showList = false;
  bool vScrollBar = false;
  TextCase textCase = TextCase::any;
  int imeMode = 0;
  int limit = 0;

  // The width of the list as a percentage of the cell's width, and its height in rows (0 for the default).
  int percentWidth = 100;
  int lines = 0;

  // A definition must give all three names. Modify statements set them one at a time, so some may still be missing.
  bool isComplete() const { return !name.empty() && !dataColumn.empty() && !displayColumn.empty(); }
};

// An edit field with a fixed pattern such as "##/##/####", "editmask.".
struct VnEditMask : Record {
  TextAttr mask;
  bool focusRectangle = true;

  // The focus moves to the next cell when the mask is full.
  bool autoSkip = false;

  bool required = false;
  bool readOnly = false;
  bool codeTable = false;

  // The field has arrow buttons that step through its values.
  bool spin = false;

  // Cells other than the current one are displayed with the column's format instead of the mask.
  bool useFormat = false;

  int spinIncrement = 0;
  int imeMode = 0;

  // The lowest and highest value that the arrow buttons reach, such as "1~100".
  std::string spinRange;
};

using VnEditStyle = std::variant<VnEdit, VnDropDownList, VnCheckBox, VnRadioButtons, VnDropDownVantile, VnEditMask>;

// Returns whether the user can select the text, but not change it.
inline bool isDisplayOnly(const VnEditStyle& style) {
  if (const auto* edit = std::get_if<VnEdit>(&style)) return edit->displayOnly;
  if (const auto* mask = std::get_if<VnEditMask>(&style)) return mask->readOnly;
  return false;
}

// Returns whether asterisks stand for the text.
inline bool isPassword(const VnEditStyle& style) {
  const auto* const edit = std::get_if<VnEdit>(&style);
  return edit && edit->password;
}

}  // namespace vn
