// The properties of column objects and their edit styles.
#include <algorithm>
#include <variant>

#include "vantile/record/tables/common.h"

namespace vn::tables {

// Leads to the settings of one edit style. Creating them switches the column to that style.
template <class Style>
constexpr Subrecord<VnColumnObject, Style> styleRecord{[](Record& column, IfAbsent ifAbsent) -> Record* {
  VnEditStyle& style = static_cast<VnColumnObject&>(column).style;
  if (ifAbsent == IfAbsent::create && !std::holds_alternative<Style>(style)) style.emplace<Style>();
  return std::get_if<Style>(&style);
}};

constexpr int largestLimit = 32000;
constexpr PropertyOptions cappedAtLimit = normalizedBy([](int value) { return std::min(value, largestLimit); });
constexpr PropertyOptions zeroAboveLimit = normalizedBy([](int value) { return value > largestLimit ? 0 : value; });

// Older definitions use this tab sequence instead of 0.
constexpr int legacyNoTabStop = 32766;
constexpr PropertyOptions asTabSequence = normalizedBy([](int value) { return value == legacyNoTabStop ? 0 : value; });

constexpr PropertyOptions writtenIfThreeState =
    writtenIf([](const VnInstance&, const Record& box) { return static_cast<const VnCheckBox&>(box).threeState; });

constexpr PropertyOptions writtenIfSpin =
    writtenIf([](const VnInstance&, const Record& mask) { return static_cast<const VnEditMask&>(mask).spin; });

// The label style does not write "rows_per_detail", without which any row but the first would be a syntax error.
constexpr PropertyOptions writtenIfSeveralRows =
    writtenIf([](const VnInstance& vantile, const Record&) { return vantile.rowsPerDetail != 1 && vantile.processing != labelStyle; });

constexpr PropertyOf<VnEdit> editRows[] = {
    {"format", &VnEdit::format, followsId},
    {"focusrectangle", &VnEdit::focusRectangle},
    {"autohscroll", &VnEdit::autoHScroll, alwaysWritten},
    {"autoselect", &VnEdit::autoSelect, alwaysWritten},
    {"autovscroll", &VnEdit::autoVScroll, alwaysWritten},
    {"case", &VnEdit::textCase, alwaysWritten},
    {"codetable", &VnEdit::codeTable, alwaysWritten},
    {"displayonly", &VnEdit::displayOnly, alwaysWritten},
    {"hscrollbar", &VnEdit::hScrollBar, alwaysWritten},
    {"imemode", &VnEdit::imeMode, alwaysWritten | sharedByStyles},
    {"limit", &VnEdit::limit, alwaysWritten | cappedAtLimit},
    {"password", &VnEdit::password, alwaysWritten},
    {"vscrollbar", &VnEdit::vScrollBar, alwaysWritten},
    {"validatecode", &VnEdit::validateCode, alwaysWritten},
    {"nilisnull", &VnEdit::nilIsNull, alwaysWritten},
    {"required", &VnEdit::required, alwaysWritten},
};

constexpr PropertyOf<VnDropDownList> dropDownListRows[] = {
    {"allowedit", &VnDropDownList::allowEdit, alwaysWritten},
    {"autohscroll", &VnDropDownList::autoHScroll, alwaysWritten},
    {"imemode", &VnDropDownList::imeMode, alwaysWritten | sharedByStyles},
    {"limit", &VnDropDownList::limit, alwaysWritten | cappedAtLimit},
    {"showlist", &VnDropDownList::showList, alwaysWritten},
    {"sorted", &VnDropDownList::sorted, alwaysWritten},
    {"useasborder", &VnDropDownList::useAsBorder, alwaysWritten},
    {"vscrollbar", &VnDropDownList::vScrollBar, alwaysWritten},
    {"case", &VnDropDownList::textCase},
    {"nilisnull", &VnDropDownList::nilIsNull, alwaysWritten},
    {"required", &VnDropDownList::required, alwaysWritten},
};

constexpr PropertyOf<VnCheckBox> checkBoxRows[] = {
    {"lefttext", &VnCheckBox::leftText, alwaysWritten},    {"scale", &VnCheckBox::scale, alwaysWritten},
    {"threed", &VnCheckBox::threeD, alwaysWritten},        {"3d", &VnCheckBox::threeD, unwritten},
    {"text", &VnCheckBox::text, alwaysWritten | required}, {"on", &VnCheckBox::on, alwaysWritten | required},
    {"off", &VnCheckBox::off, alwaysWritten | required},   {"other", &VnCheckBox::other, alwaysWritten | writtenIfThreeState},
};

constexpr PropertyOf<VnRadioButtons> radioButtonsRows[] = {
    {"columns", &VnRadioButtons::columns, alwaysWritten | cappedAtLimit},
    {"lefttext", &VnRadioButtons::leftText, alwaysWritten},
    {"scale", &VnRadioButtons::scale, alwaysWritten},
    {"threed", &VnRadioButtons::threeD, alwaysWritten},
    {"3d", &VnRadioButtons::threeD, unwritten},
};

constexpr PropertyOf<VnDropDownVantile> dropDownVantileRows[] = {
    {"allowedit", &VnDropDownVantile::allowEdit, alwaysWritten},
    {"autohscroll", &VnDropDownVantile::autoHScroll, alwaysWritten},
    {"autoretrieve", &VnDropDownVantile::autoRetrieve, alwaysWritten},
    {"useasborder", &VnDropDownVantile::useAsBorder, alwaysWritten},
    {"case", &VnDropDownVantile::textCase},
    {"datacolumn", &VnDropDownVantile::dataColumn, asWord | required},
    {"displaycolumn", &VnDropDownVantile::displayColumn, asWord | required},
    {"hscrollbar", &VnDropDownVantile::hScrollBar, alwaysWritten},
    {"hsplitscroll", &VnDropDownVantile::hSplitScroll, alwaysWritten},
    {"imemode", &VnDropDownVantile::imeMode, alwaysWritten | sharedByStyles},
    {"limit", &VnDropDownVantile::limit, alwaysWritten | cappedAtLimit},
    {"name", &VnDropDownVantile::name, asWord | required},
    {"nilisnull", &VnDropDownVantile::nilIsNull, alwaysWritten},
    {"percentwidth", &VnDropDownVantile::percentWidth, alwaysWritten},
    {"lines", &VnDropDownVantile::lines, zeroAboveLimit},
    {"required", &VnDropDownVantile::required, alwaysWritten},
    {"showlist", &VnDropDownVantile::showList, alwaysWritten},
    {"vscrollbar", &VnDropDownVantile::vScrollBar, alwaysWritten},
};

constexpr PropertyOf<VnEditMask> editMaskRows[] = {
    {"focusrectangle", &VnEditMask::focusRectangle, alwaysWritten},
    {"autoskip", &VnEditMask::autoSkip, alwaysWritten},
    {"required", &VnEditMask::required, alwaysWritten},
    {"readonly", &VnEditMask::readOnly, alwaysWritten},
    {"codetable", &VnEditMask::codeTable, alwaysWritten},
    {"spin", &VnEditMask::spin, alwaysWritten},
    {"spinincr", &VnEditMask::spinIncrement, alwaysWritten | overridesPlainEdit | writtenIfSpin},
    {"spinrange", &VnEditMask::spinRange, overridesPlainEdit | writtenIfSpin},
    {"mask", &VnEditMask::mask},
    {"imemode", &VnEditMask::imeMode, alwaysWritten | sharedByStyles},
    {"useformat", &VnEditMask::useFormat, unwritten | selectsNoStyle},
};

constexpr PropertyOf<VnColumnObject> columnObjectRows[] = {
    {commonRows},
    {"id", &VnColumnObject::column, required},
    {"row_in_detail", &VnColumnObject::rowInDetail, range(1) | alwaysWritten | writtenIfSeveralRows, Effects::layout},
    {positionRows},
    {"color", &VnColumnObject::color, Effects::paint},
    {borderRows},
    {"alignment", &VnColumnObject::alignment, ifMissing("0")},
    {"format", &VnColumnObject::format},
    {"protect", &VnColumnObject::protect, ifMissing("0")},
    {"bitmapname", &VnColumnObject::bitmapName},
    {"accelerator", &VnColumnObject::accelerator, Effects::editWindows},
    {htmlRows, subrecord<&VnColumnObject::html>},
    {"edit.name", &VnColumnObject::editName},
    {editRows, styleRecord<VnEdit>, "edit.", editStyle, Effects::editWindows},
    {dropDownListRows, styleRecord<VnDropDownList>, "ddlb.", editStyle, Effects::editWindows},
    {checkBoxRows, styleRecord<VnCheckBox>, "checkbox.", editStyle, Effects::editWindows},
    {radioButtonsRows, styleRecord<VnRadioButtons>, "radiobuttons.", editStyle, Effects::editWindows},
    {dropDownVantileRows, styleRecord<VnDropDownVantile>, "ddvn.", editStyle, Effects::editWindows},
    {editMaskRows, styleRecord<VnEditMask>, "editmask.", editStyle, Effects::editWindows},
    {"criteria.required", &VnColumnObject::criteriaRequired, alwaysWritten},
    {"criteria.override_edit", &VnColumnObject::criteriaOverrideEdit, alwaysWritten},
    {"crosstab.repeat", &VnColumnObject::crosstabRepeat, alwaysWritten | unlisted},
    {backgroundRows, subrecord<&VnColumnObject::background>},
    {fontRows, subrecord<&VnColumnObject::font>},
    {orientationRows, subrecord<&VnColumnObject::font>, {}, unwritten},
    {"tabsequence", &VnColumnObject::tabSequence, alwaysWritten | asTabSequence, Effects::names},
    {"lineremove", &VnColumnObject::lineRemove, unwritten},
    {"multiline", &VnColumnObject::multiLine, unwritten},
};

// Of its edit style, a field of a document needs only what decides which text stands for a value.
constexpr PropertyOf<VnEdit> richTextEditRows[] = {
    {"codetable", &VnEdit::codeTable},
    {"nilisnull", &VnEdit::nilIsNull},
    {"password", &VnEdit::password},
};
constexpr PropertyOf<VnDropDownList> richTextListRows[] = {
    {"limit", &VnDropDownList::limit, alwaysWritten},
    {"nilisnull", &VnDropDownList::nilIsNull},
};
constexpr PropertyOf<VnDropDownVantile> richTextDropDownRows[] = {
    {"autoretrieve", &VnDropDownVantile::autoRetrieve, alwaysWritten},
    {"datacolumn", &VnDropDownVantile::dataColumn, asWord | required},
    {"displaycolumn", &VnDropDownVantile::displayColumn, asWord | required},
    {"name", &VnDropDownVantile::name, asWord | required},
    {"nilisnull", &VnDropDownVantile::nilIsNull},
};
constexpr PropertyOf<VnEditMask> richTextMaskRows[] = {
    {"codetable", &VnEditMask::codeTable},
    {"mask", &VnEditMask::mask},
    {"useformat", &VnEditMask::useFormat, unwritten},
};

constexpr PropertyOf<VnColumnObject> richTextColumnRows[] = {
    {"id", &VnColumnObject::column},
    {"width", &VnColumnObject::width},
    {"alignment", &VnColumnObject::alignment},
    {"format", &VnColumnObject::format},
    {"visible", &VnColumnObject::visible},
    {"tabsequence", &VnColumnObject::tabSequence, alwaysWritten},
    {"lineremove", &VnColumnObject::lineRemove, alwaysWritten},
    {"multiline", &VnColumnObject::multiLine, alwaysWritten},
    {"width.autosize", &VnColumnObject::widthAutosize, alwaysWritten},
    {richTextEditRows, styleRecord<VnEdit>, "edit.", editStyle},
    {richTextListRows, styleRecord<VnDropDownList>, "ddlb.", editStyle},
    {richTextDropDownRows, styleRecord<VnDropDownVantile>, "ddvn.", editStyle},
    {richTextMaskRows, styleRecord<VnEditMask>, "editmask.", editStyle},
};

PropertyList rowsOfColumn() { return columnObjectRows; }
PropertyList rowsOfRichTextColumn() { return richTextColumnRows; }

}  // namespace vn::tables
