#include "vantile/record/checkboxvalues.h"

#include <string>
#include <vector>

#include "vantile/record/codetabletext.h"

namespace vn {

namespace {

// The "values" property that a check box has given to the column. An application can replace it afterwards.
struct ValuesOfCheckBox {
  std::string text;
};

std::string checkBoxCodeTable(const VnCheckBox& box) {
  std::vector<CodeTableEntry> entries = {{box.text, box.on}, {box.text, box.off}};
  if (box.threeState) entries.push_back({box.text, box.other});
  return formatCodeTable(entries);
}

}  // namespace

void makeCodeTable(VnColumn& column, const VnCheckBox& box) {
  column.values = checkBoxCodeTable(box);
  column.state.get<ValuesOfCheckBox>().text = column.values;
}

bool hasCodeTableOfCheckBox(const VnColumn& column) {
  const auto* const made = column.state.find<ValuesOfCheckBox>();
  return made && made->text == column.values;
}

}  // namespace vn
