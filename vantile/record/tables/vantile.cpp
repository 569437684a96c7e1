// The properties of the "vantile(" statement.
#include <cstdint>

#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnPrint> paperRows[] = {
    {"orientation", &VnPrint::orientation, range(0, 3)},
    {"margin.left", &VnPrint::marginLeft},
    {"margin.right", &VnPrint::marginRight},
    {"margin.top", &VnPrint::marginTop},
    {"margin.bottom", &VnPrint::marginBottom},
    {"paper.size", &VnPrint::paperSize, range(0, 32000)},
    {"paper.source", &VnPrint::paperSource, range(0, 32000)},
};

constexpr PropertyOptions writtenIfNewspaper =
    writtenIf([](const VnInstance&, const Record& print) { return static_cast<const VnPrint&>(print).columns > 1; });

constexpr PropertyOf<VnPrint> printRows[] = {
    {"documentname", &VnPrint::documentName, blanksAround},
    {paperRows, alwaysWritten, Effects::device},
    {"prompt", &VnPrint::prompt},
    {"buttons", &VnPrint::buttons},
    {"preview.buttons", &VnPrint::previewButtons},
    {"columns", &VnPrint::columns, range(1), Effects::layout | Effects::device},
    {"columns.width", &VnPrint::columnsWidth, range(1) | writtenIfNewspaper, Effects::layout | Effects::device},
    {"filename", &VnPrint::fileName, unwritten},
    {"page.range", &VnPrint::pageRange, unwritten},
    {"page.rangeinclude", &VnPrint::pageRangeInclude, unwritten},
    {"color", &VnPrint::color, range(0, 2) | unwritten},
    {"copies", &VnPrint::copies, range(0) | unwritten},
    {"duplex", &VnPrint::duplex, range(0, 3) | unwritten},
    {"quality", &VnPrint::quality, range(0, 4) | unwritten},
    {"scale", &VnPrint::scale, range(0) | unwritten, Effects::device},
    {"collate", &VnPrint::collate, unwritten},
    {"preview", &VnPrint::preview, unwritten, Effects::device},
};

constexpr PropertyOf<VnLabel> labelRows[] = {
    {"name", &VnLabel::name, plainBackslashes},
    {"width", &VnLabel::width},
    {"height", &VnLabel::height},
    {"rows", &VnLabel::rows},
    {"rows.spacing", &VnLabel::rowsSpacing},
    {"columns", &VnLabel::columns},
    {"columns.spacing", &VnLabel::columnsSpacing},
    {"topdown", &VnLabel::topDown},
    {"sheet", &VnLabel::sheet},
    {"shape", &VnLabel::shape},
    {"ellipse_height", &VnLabel::ellipseHeight},
    {"ellipse_width", &VnLabel::ellipseWidth},
};

constexpr PropertyOf<VnRichText> richTextRows[] = {
    {"inputfieldbackcolor", &VnRichText::inputFieldBackColor, alwaysWritten},
    {"backcolor", &VnRichText::backColor, alwaysWritten | blanksAround},
    {"headerfooter", &VnRichText::headerFooter},
    {"popmenu", &VnRichText::popMenu},
    {"wordwrap", &VnRichText::wordWrap},
    {"inputfieldnamesvisible", &VnRichText::inputFieldNamesVisible},
    {"inputfieldsvisible", &VnRichText::inputFieldsVisible},
    {"pictureframe", &VnRichText::pictureFrame},
    {"tabsvisible", &VnRichText::tabsVisible},
    {"returnsvisible", &VnRichText::returnsVisible},
    {"spacesvisible", &VnRichText::spacesVisible},
    {"tabbar", &VnRichText::tabBar},
    {"rulerbar", &VnRichText::rulerBar},
    {"toolbar", &VnRichText::toolBar},
    {"displayonly", &VnRichText::displayOnly},
    {"readonly", &VnRichText::displayOnly, unwritten},
    {"initialfile", &VnRichText::initialFile, unwritten},
};

constexpr PropertyOptions writtenUnlessLabels =
    writtenIf([](const VnInstance& vantile, const Record&) { return vantile.processing != labelStyle; });

constexpr PropertyOptions truncatedTo16Bits = normalizedBy([](int value) { return int(std::int16_t(value)); });

constexpr PropertyOf<VnSettings> settingsRows[] = {
    {"units", &VnSettings::units, range(hostUnits, centimetreUnits) | alwaysWritten | readOnly | noBlanks},
    {"timer_interval", &VnSettings::timerInterval, alwaysWritten},
    {"color", &VnSettings::color, alwaysWritten},
    {"processing", &VnSettings::processing, range(formStyle, richTextStyle) | alwaysWritten | readOnly},
    {"pointer", &VnSettings::pointer, blanksAround},
    {printRows, subrecord<&VnSettings::print>, "print."},
    {"grid.lines", &VnSettings::gridLines, alwaysWritten | writtenInStyle<gridStyle, crosstabStyle>},
    {"grid.columnmove", &VnSettings::gridColumnMove, writtenInStyle<gridStyle, crosstabStyle>},
    {"selected.mouse", &VnSettings::selectedMouse, alwaysWritten},
    {"row.resize", &VnSettings::rowResize, range(1)},
    {"crosstab.dynamic", &VnSettings::crosstabDynamic, requiresCrosstab | unlisted | writtenInStyle<crosstabStyle>},
    {"crosstab.staticmode", &VnSettings::crosstabDynamic, requiresCrosstab | inverted | unwritten},
    {"crosstab.ignorenew", &VnSettings::crosstabDynamic, requiresCrosstab | inverted | alias},
    {labelRows, subrecord<&VnSettings::label>, "label.", alwaysWritten | writtenInStyle<labelStyle>, Effects::layout | Effects::labels},
    {"rows_per_detail", &VnSettings::rowsPerDetail, range(1) | writtenUnlessLabels, Effects::layout},
    {richTextRows, subrecord<&VnSettings::richText>, "richtext.", richTextOnly | writtenInStyle<richTextStyle>},
    {"message.title", &VnSettings::messageTitle, unwritten},
    {"font.bias", &VnSettings::fontBias, unwritten, Effects::device},
    {"grid.color", &VnSettings::gridColor, unlisted | unwritten | truncatedTo16Bits},
    {"htmlvn", &VnSettings::htmlVn, unwritten},
    {"nouserprompt", &VnSettings::noUserPrompt, unwritten},
    {"ole.client.class", &VnSettings::oleClientClass, unwritten},
    {"ole.client.name", &VnSettings::oleClientName, unwritten},
};

}  // namespace vn::tables

namespace vn {

const PropertyTable& vantileProperties() {
  static const PropertyTable table = tables::makeTable(tables::settingsRows, tables::blankBefore);
  return table;
}

}  // namespace vn
