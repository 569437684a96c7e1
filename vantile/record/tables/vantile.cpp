// The settings of the whole: "vantile(".
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnPrint> printMargins[] = {
    {"orientation", &VnPrint::orientation, range(0, 3)},
    {"margin.left", &VnPrint::marginLeft},
    {"margin.right", &VnPrint::marginRight},
    {"margin.top", &VnPrint::marginTop},
    {"margin.bottom", &VnPrint::marginBottom},
    {"paper.size", &VnPrint::paperSize, range(0, 32000)},
    {"paper.source", &VnPrint::paperSource, range(0, 32000)},
};
constexpr PropertyOptions withColumns =
    when([](const VnInstance&, const Record& print) { return static_cast<const VnPrint&>(print).columns > 1; });
constexpr PropertyOf<VnPrint> printProperties[] = {
    {"documentname", &VnPrint::documentName, as(" @=% ")},
    {printMargins, always | device},
    {"prompt", &VnPrint::prompt},
    {"buttons", &VnPrint::buttons},
    {"preview.buttons", &VnPrint::previewButtons},
    {"columns", &VnPrint::columns, range(1) | layout | device},
    {"columns.width", &VnPrint::columnsWidth, range(1) | layout | device | withColumns},
    {"filename", &VnPrint::fileName, unwritten},
    {"page.range", &VnPrint::pageRange, unwritten},
    {"page.rangeinclude", &VnPrint::pageRangeInclude, unwritten},
    {"color", &VnPrint::color, range(0, 2) | unwritten},
    {"copies", &VnPrint::copies, range(0) | unwritten},
    {"duplex", &VnPrint::duplex, range(0, 3) | unwritten},
    {"quality", &VnPrint::quality, range(0, 4) | unwritten},
    {"scale", &VnPrint::scale, range(0) | unwritten},
    {"collate", &VnPrint::collate, unwritten},
    {"preview", &VnPrint::preview, unwritten | device},
};

constexpr PropertyOf<VnLabel> labelProperties[] = {
    {"name", &VnLabel::name, bareBackslash},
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

constexpr PropertyOf<VnRichText> richTextProperties[] = {
    {"inputfieldbackcolor", &VnRichText::inputFieldBackColor, always},
    {"backcolor", &VnRichText::backColor, always | as(" @=% ")},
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

constexpr PropertyOf<VnSettings> settingsProperties[] = {
    {"units", &VnSettings::units, range(0, 3) | always | fixed | as("@=%")},
    {"timer_interval", &VnSettings::timerInterval, always},
    {"color", &VnSettings::color, always},
    {"processing", &VnSettings::processing, range(formStyle, richTextStyle) | always | fixed},
    {"pointer", &VnSettings::pointer, as(" @=% ")},
    {printProperties, part<&VnSettings::print>, "print."},
    {"grid.lines", &VnSettings::gridLines, always | inStyle<gridStyle, crosstabStyle>},
    {"grid.columnmove", &VnSettings::gridColumnMove, inStyle<gridStyle, crosstabStyle>},
    {"selected.mouse", &VnSettings::selectedMouse, always},
    {"row.resize", &VnSettings::rowResize, range(1)},
    {"crosstab.dynamic", &VnSettings::crosstabDynamic, unlisted | inStyle<crosstabStyle>},
    {"crosstab.ignorenew", &VnSettings::crosstabDynamic, inverse | hidden},
    {labelProperties, part<&VnSettings::label>, "label.", always | layout | labels | inStyle<labelStyle>},
    {"rows_per_detail", &VnSettings::rowsPerDetail,
     range(1) | layout | when([](const VnInstance& vantile, const Record&) { return vantile.processing != labelStyle; })},
    {richTextProperties, part<&VnSettings::richText>, "richtext.", inDocuments | inStyle<richTextStyle>},
    {"message.title", &VnSettings::messageTitle, unwritten},
    {"font.bias", &VnSettings::fontBias, unwritten | device},
    {"grid.color", &VnSettings::gridColor, hidden},
    {"htmlvn", &VnSettings::htmlVn, unwritten},
    {"nouserprompt", &VnSettings::noUserPrompt, unwritten},
    {"ole.client.class", &VnSettings::oleClientClass, unwritten},
    {"ole.client.name", &VnSettings::oleClientName, unwritten},
};

const PropertyTable& vantileProperties() {
  static const PropertyTable table = tableOf(settingsProperties, as(" @=%"));
  return table;
}

}  // namespace vn
