#pragma once
// An edit style as the table kqcatedt stores it. The rows of a style share its name and are read in the order of their sequence numbers:
//
//   kqe_flag  of the first row: the kind and its options, as bits
//   kqe_edit  of the first row: the format, the mask, the text of a check box, or the name of a drop-down Vantile
//   kqe_edit  of the other rows: for a check box its values on, off and other; for a drop-down Vantile its display column and its data
//             column; for all other kinds the code table, with a displayed text and its value in turn
//   kqe_work  of any row: settings, separated by semicolons, such as "limit=20;key=n". Unknown ones are ignored.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbcatalog.h"

namespace vm {

struct StoredEditStyle {
  enum Kind : std::uint32_t { edit = 1, dropDownList = 2, checkBox = 4, radioButtons = 8, dropDownVantile = 16, editMask = 32 };

  std::string name{};

  // A Kind, together with the options of that kind in the bits 19 to 31.
  std::uint32_t flags = 0;

  // The texts of the first row and of the others.
  std::string text{};
  std::vector<std::string> items{};

  // The setting "limit": the longest text, the number of radio buttons side by side, or the step of a spin control.
  int limit = 0;

  // The settings "width" and "lines": the size of a drop-down Vantile, in percent of its cell's width and in rows.
  int percentWidth = 100;
  int lines = 0;

  // The setting "range": the lowest and highest value of a spin control, as in "1~100".
  std::string spinRange{};

  // The settings "key" and "focus".
  char accelerator{};
  bool focusRectangle = true;
};

// Returns the style of this name, in any letter case, from the result of DbOperation::listEditStyles.
std::optional<StoredEditStyle> findEditStyle(std::span<const DbCatalogEntry> rows, std::string_view name);

}  // namespace vm
