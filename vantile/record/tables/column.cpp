// Columns with their edit styles.
#include "vantile/record/tables/common.h"

namespace vn {

template <class Style>
constexpr Subrecord<VnColumnObject, Style> editStyle{[](Record& holder, bool make) -> Record* {
  VnEditStyle& style = static_cast<VnColumnObject&>(holder).style;
  if (make && !std::holds_alternative<Style>(style)) style.emplace<Style>();
  return std::get_if<Style>(&style);
}};

constexpr PropertyOf<VnEdit> editProperties[] = {
    {"format", &VnEdit::format},
    {"focusrectangle", &VnEdit::focusRectangle},
    {"autohscroll", &VnEdit::autoHScroll, always},
    {"autoselect", &VnEdit::autoSelect, always},
    {"autovscroll", &VnEdit::autoVScroll, always},
    {"case", &VnEdit::textCase, always},
    {"codetable", &VnEdit::codeTable, always},
    {"displayonly", &VnEdit::displayOnly, always},
    {"hscrollbar", &VnEdit::hScrollBar, always},
    {"imemode", &VnEdit::imeMode, always | beside},
    {"limit", &VnEdit::limit, always},
    {"password", &VnEdit::password, always},
    {"vscrollbar", &VnEdit::vScrollBar, always},
    {"validatecode", &VnEdit::validateCode, always},
    {"nilisnull", &VnEdit::nilIsNull, always},
    {"required", &VnEdit::required, always},
};
constexpr PropertyOf<VnDropDownList> dropDownListProperties[] = {
    {"allowedit", &VnDropDownList::allowEdit, always},
    {"autohscroll", &VnDropDownList::autoHScroll, always},
    {"imemode", &VnDropDownList::imeMode, always | beside},
    {"limit", &VnDropDownList::limit, always},
    {"showlist", &VnDropDownList::showList, always},
    {"sorted", &VnDropDownList::sorted, always},
    {"useasborder", &VnDropDownList::useAsBorder, always},
    {"vscrollbar", &VnDropDownList::vScrollBar, always},
    {"case", &VnDropDownList::textCase},
    {"nilisnull", &VnDropDownList::nilIsNull, always},
    {"required", &VnDropDownList::required, always},
};
constexpr PropertyOf<VnCheckBox> checkBoxProperties[] = {
    {"lefttext", &VnCheckBox::leftText, always},
    {"scale", &VnCheckBox::scale, always},
    {"threed", &VnCheckBox::threeD, always},
    {"3d", &VnCheckBox::threeD, unwritten},
    {"text", &VnCheckBox::text, always | required},
    {"on", &VnCheckBox::on, always | required},
    {"off", &VnCheckBox::off, always | required},
    {"other", &VnCheckBox::other,
     always | when([](const VnInstance&, const Record& box) { return static_cast<const VnCheckBox&>(box).threeState; })},
};
constexpr PropertyOf<VnRadioButtons> radioButtonsProperties[] = {
    {"columns", &VnRadioButtons::columns, always}, {"lefttext", &VnRadioButtons::leftText, always},
    {"scale", &VnRadioButtons::scale, always},     {"threed", &VnRadioButtons::threeD, always},
    {"3d", &VnRadioButtons::threeD, unwritten},
};
constexpr PropertyOf<VnDropDownVantile> dropDownVantileProperties[] = {
    {"allowedit", &VnDropDownVantile::allowEdit, always},
    {"autohscroll", &VnDropDownVantile::autoHScroll, always},
    {"autoretrieve", &VnDropDownVantile::autoRetrieve, always},
    {"useasborder", &VnDropDownVantile::useAsBorder, always},
    {"case", &VnDropDownVantile::textCase},
    {"datacolumn", &VnDropDownVantile::dataColumn, word | required},
    {"displaycolumn", &VnDropDownVantile::displayColumn, word | required},
    {"hscrollbar", &VnDropDownVantile::hScrollBar, always},
    {"hsplitscroll", &VnDropDownVantile::hSplitScroll, always},
    {"imemode", &VnDropDownVantile::imeMode, always | beside},
    {"limit", &VnDropDownVantile::limit, always},
    {"name", &VnDropDownVantile::name, word | required},
    {"nilisnull", &VnDropDownVantile::nilIsNull, always},
    {"percentwidth", &VnDropDownVantile::percentWidth, always},
    {"lines", &VnDropDownVantile::lines},
    {"required", &VnDropDownVantile::required, always},
    {"showlist", &VnDropDownVantile::showList, always},
    {"vscrollbar", &VnDropDownVantile::vScrollBar, always},
};
constexpr PropertyOptions withSpin = when([](const VnInstance&, const Record& mask) { return static_cast<const VnEditMask&>(mask).spin; });
constexpr PropertyOf<VnEditMask> editMaskProperties[] = {
    {"focusrectangle", &VnEditMask::focusRectangle, always},
    {"autoskip", &VnEditMask::autoSkip, always},
    {"required", &VnEditMask::required, always},
    {"readonly", &VnEditMask::readOnly, always},
    {"codetable", &VnEditMask::codeTable, always},
    {"spin", &VnEditMask::spin, always},
    {"spinincr", &VnEditMask::spinIncrement, always | beside | withSpin},
    {"spinrange", &VnEditMask::spinRange, beside | withSpin},
    {"mask", &VnEditMask::mask},
    {"imemode", &VnEditMask::imeMode, always | beside},
    {"useformat", &VnEditMask::useFormat, unwritten | beside},
};

constexpr PropertyOf<VnColumnObject> columnObjectProperties[] = {
    {commonProperties},
    {"id", &VnColumnObject::column, required},
    {"row_in_detail", &VnColumnObject::rowInDetail,
     range(1) | always | layout | when([](const VnInstance& vantile, const Record&) { return vantile.rowsPerDetail != 1; })},
    {placeProperties},
    {"color", &VnColumnObject::color},
    {borderProperties},
    {"alignment", &VnColumnObject::alignment, missing("0")},
    {"format", &VnColumnObject::format},
    {"protect", &VnColumnObject::protect, missing("0")},
    {"bitmapname", &VnColumnObject::bitmapName},
    {"accelerator", &VnColumnObject::accelerator, editWindows},
    {htmlProperties, part<&VnColumnObject::html>},
    {"edit.name", &VnColumnObject::editName},
    {editProperties, editStyle<VnEdit>, "edit.", family | editWindows},
    {dropDownListProperties, editStyle<VnDropDownList>, "ddlb.", family | editWindows},
    {checkBoxProperties, editStyle<VnCheckBox>, "checkbox.", family | editWindows},
    {radioButtonsProperties, editStyle<VnRadioButtons>, "radiobuttons.", family | editWindows},
    {dropDownVantileProperties, editStyle<VnDropDownVantile>, "ddvn.", family | editWindows},
    {editMaskProperties, editStyle<VnEditMask>, "editmask.", family | editWindows},
    {"criteria.required", &VnColumnObject::criteriaRequired, always},
    {"criteria.override_edit", &VnColumnObject::criteriaOverrideEdit, always},
    {"crosstab.repeat", &VnColumnObject::crosstabRepeat, always | unlisted},
    {backgroundProperties, part<&VnColumnObject::background>},
    {fontProperties, part<&VnColumnObject::font>},
    {orientationProperties, part<&VnColumnObject::font>, {}, unwritten},
    {"tabsequence", &VnColumnObject::tabSequence, always | names},
    {"lineremove", &VnColumnObject::lineRemove, unwritten},
    {"multiline", &VnColumnObject::multiLine, unwritten},
};

constexpr PropertyOf<VnColumnObject> columnFieldProperties[] = {
    {"id", &VnColumnObject::column},
    {"width", &VnColumnObject::width},
    {"alignment", &VnColumnObject::alignment},
    {"format", &VnColumnObject::format},
    {"visible", &VnColumnObject::visible},
    {"tabsequence", &VnColumnObject::tabSequence, always},
    {"lineremove", &VnColumnObject::lineRemove, always},
    {"multiline", &VnColumnObject::multiLine, always},
    {"width.autosize", &VnColumnObject::widthAutosize, always},
};

PropertyList columnRows() { return columnObjectProperties; }
PropertyList columnFieldRows() { return columnFieldProperties; }

}  // namespace vn
