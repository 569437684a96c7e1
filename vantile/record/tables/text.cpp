// The properties of texts, group boxes and computed fields.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnText> textRows[] = {
    {commonRows},
    {textualRows},
    {"color", &VnText::color, Effects::paint},
    {"alignment", &VnText::alignment, ifMissing("0")},
    {borderRows},
    {positionRows, required},
    {"text", &VnText::text, required, Effects::layout},
    {htmlRows, subrecord<&VnText::html>},
};

constexpr PropertyOf<VnGroupBox> groupBoxRows[] = {
    {commonRows},
    {textualRows},
    {"color", &VnGroupBox::color, Effects::paint},
    {borderRows},
    {positionRows, required},
    {"text", &VnGroupBox::text, Effects::layout},
};

constexpr PropertyOf<VnCompute> computeRows[] = {
    {commonRows},
    {textualRows},
    {"color", &VnCompute::color, Effects::paint},
    {positionRows},
    {"format", &VnCompute::format},
    {"expression", &VnCompute::expression, required, Effects::layout},
    {"alignment", &VnCompute::alignment, ifMissing("0")},
    {borderRows},
    {htmlRows, subrecord<&VnCompute::html>},
    {"crosstab.repeat", &VnCompute::crosstabRepeat, alwaysWritten | unlisted},
    {"lineremove", &VnCompute::lineRemove, unwritten},
    {"multiline", &VnCompute::multiLine, unwritten},
};

constexpr PropertyOf<VnCompute> richTextComputeRows[] = {
    {"name", &VnCompute::name, asName | noBlanks},
    {"lineremove", &VnCompute::lineRemove, alwaysWritten | blanksAround},
    {"multiline", &VnCompute::multiLine, alwaysWritten},
    {"width.autosize", &VnCompute::widthAutosize, alwaysWritten},
    {"width", &VnCompute::width},
    {"alignment", &VnCompute::alignment},
    {"format", &VnCompute::format},
    {"expression", &VnCompute::expression},
    {"visible", &VnCompute::visible},
};

PropertyList rowsOfText() { return textRows; }
PropertyList rowsOfGroupBox() { return groupBoxRows; }
PropertyList rowsOfCompute() { return computeRows; }
PropertyList rowsOfRichTextCompute() { return richTextComputeRows; }

}  // namespace vn::tables
