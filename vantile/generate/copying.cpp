#include "vantile/generate/copying.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "vantile/syntax/propertyvalues.h"

namespace vn::generator {
namespace {

// The edit styles, in the order of the generated text, which programs compare. "!" marks a property that is written even with its default
// value, and "=" one that gets the value behind it instead of its own. Properties that are neither here nor in `ownProperties` follow.
constexpr const char* orderedProperties =
    "edit.limit! edit.case! edit.format edit.focusrectangle=no edit.autoselect=no edit.password edit.required edit.nilisnull "
    "edit.autohscroll edit.autovscroll edit.hscrollbar edit.vscrollbar edit.displayonly edit.codetable edit.validatecode "
    "ddlb.limit! ddlb.sorted ddlb.allowedit! ddlb.case! ddlb.required ddlb.nilisnull ddlb.autohscroll ddlb.vscrollbar ddlb.showlist "
    "ddlb.useasborder "
    "ddvn.name ddvn.displaycolumn ddvn.datacolumn ddvn.percentwidth! ddvn.limit! ddvn.allowedit! ddvn.useasborder! ddvn.case! "
    "ddvn.required ddvn.nilisnull ddvn.autohscroll ddvn.autoretrieve! ddvn.hsplitscroll ddvn.hscrollbar ddvn.vscrollbar ddvn.showlist "
    "radiobuttons.columns! radiobuttons.lefttext radiobuttons.scale! radiobuttons.3d! "
    "editmask.required editmask.autoskip editmask.readonly editmask.codetable editmask.spin editmask.useformat editmask.mask! "
    "editmask.spinrange editmask.spinincr! editmask.focusrectangle=no";

// The properties that the other object keeps for itself, and those that looks.cpp writes.
constexpr std::string_view ownProperties[] = {
    // Its name, its place and what it does.
    "name", "band", "id", "row_in_detail", "x", "y", "height", "width", "height.autosize", "width.autosize", "slideleft", "slideup",
    "hidesnaked", "moveable", "resizeable", "righttoleft", "visible", "pointer", "tag", "tabsequence", "accelerator", "protect",
    "criteria.", "crosstab.repeat", "lineremove", "multiline", "html.",

    // Its content.
    "expression", "bitmapname", "edit.name", "edit.imemode", "ddlb.imemode", "ddvn.imemode", "editmask.imemode", "ddvn.lines",
    "radiobuttons.threed", "checkbox.",

    // Its look.
    "format", "alignment", "border", "accent", "color", "background.mode", "background.color", "font.charset", "font.face", "font.family",
    "font.height", "font.italic", "font.pitch", "font.strikethrough", "font.weight", "font.width", "font.underline", "font.escapement",
    "font.orientation"};

struct CopiedProperty {
  const PropertyEntry* property;
  bool isAlwaysWritten = false;
  std::string fixedValue{};
};

std::vector<CopiedProperty> copiedPropertiesOf(VnObjectType type) {
  const PropertyTable& table = propertiesOf(type);
  std::vector<CopiedProperty> copied;
  std::istringstream words(orderedProperties);
  for (std::string word; words >> word;) {
    const std::size_t end = std::min(word.find_first_of("!="), word.size());
    const PropertyEntry* const property = table.find(word.substr(0, end));
    if (property) copied.push_back({property, end < word.size(), word.substr(std::min(end + 1, word.size()))});
  }
  for (const PropertyEntry& property : table.entries()) {
    const bool isOrdered = std::ranges::count(copied, &property, &CopiedProperty::property) > 0;
    if (!isOrdered && !isNamedIn(ownProperties, property.name)) copied.push_back({&property});
  }
  return copied;
}

}  // namespace

void copyProperties(Draft& draft, const VnObject& object, VnObjectType type) {
  const VnInstance anyVantile;
  for (const auto& [property, isAlwaysWritten, fixedValue] : copiedPropertiesOf(object.type)) {
    const Record* const holder = property->holderIn(object);
    if (!holder || !propertiesOf(type).find(property->name)) continue;

    const auto condition = property->options.writeCondition;
    if (isAlwaysWritten ? condition && !condition(anyVantile, *holder) : hasDefaultValue(*property, object)) continue;

    std::string value = fixedValue.empty() ? formatProperty(anyVantile, *property, object).value_or("") : fixedValue;
    if (value.empty() && !isAlwaysWritten) continue;
    if (value.empty()) value = " ";

    draft << property->name << "=";
    if (isQuoted(*property)) {
      draft << Quoted{value};
    } else if (property->options.has(PropertyFlag::asWord)) {
      draft << Name{value};
    } else {
      draft << value;
    }
    draft << " ";
  }
}

}  // namespace vn::generator
