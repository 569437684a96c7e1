// Texts, group boxes and computed fields.
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnText> textProperties[] = {
    {commonProperties},
    {textualProperties},
    {"color", &VnText::color},
    {"alignment", &VnText::alignment, missing("0")},
    {borderProperties},
    {placeProperties, required},
    {"text", &VnText::text, required | layout},
    {htmlProperties, part<&VnText::html>},
};

constexpr PropertyOf<VnGroupBox> groupBoxProperties[] = {
    {commonProperties}, {textualProperties},         {"color", &VnGroupBox::color},
    {borderProperties}, {placeProperties, required}, {"text", &VnGroupBox::text, layout},
};

constexpr PropertyOf<VnCompute> computeProperties[] = {
    {commonProperties},
    {textualProperties},
    {"color", &VnCompute::color},
    {placeProperties},
    {"format", &VnCompute::format},
    {"expression", &VnCompute::expression, required | layout},
    {"alignment", &VnCompute::alignment, missing("0")},
    {borderProperties},
    {htmlProperties, part<&VnCompute::html>},
    {"crosstab.repeat", &VnCompute::crosstabRepeat, always | unlisted},
    {"lineremove", &VnCompute::lineRemove, unwritten},
    {"multiline", &VnCompute::multiLine, unwritten},
};

constexpr PropertyOf<VnCompute> computedFieldProperties[] = {
    {"name", &VnCompute::name, word | as("@=%")},
    {"lineremove", &VnCompute::lineRemove, always | as(" @=% ")},
    {"multiline", &VnCompute::multiLine, always},
    {"width.autosize", &VnCompute::widthAutosize, always},
    {"width", &VnCompute::width},
    {"alignment", &VnCompute::alignment},
    {"format", &VnCompute::format},
    {"expression", &VnCompute::expression},
    {"visible", &VnCompute::visible},
};

PropertyList textRows() { return textProperties; }
PropertyList groupBoxRows() { return groupBoxProperties; }
PropertyList computeRows() { return computeProperties; }
PropertyList computedFieldRows() { return computedFieldProperties; }

}  // namespace vn
