// Nested reports and crosstabs.
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnReport> reportProperties[] = {
    {commonProperties},
    {placeProperties, required},
    {borderProperties},
    {"trail_footer", &VnReport::trailFooter, layout},
    {"newpage", &VnReport::newPage, layout},
    {"criteria", &VnReport::criteria},
    {"dataobject", &VnReport::dataObject},
    {"nest_arguments", &VnReport::nestArguments, as("@=\n%")},
};

constexpr PropertyOf<VnCrosstab> crosstabProperties[] = {
    {"columns", &VnCrosstab::columns, crosstabs},
    {"rows", &VnCrosstab::rows, crosstabs},
    {"values", &VnCrosstab::values, crosstabs},
    {"sourcenames", &VnCrosstab::sourceNames, unlisted | crosstabs | bareBackslash | as("@ = % ")},
    {"crosstabonly", &VnCrosstab::crosstabOnly, unlisted | always},
    {"band", &VnCrosstab::band, unlisted | as(" @=foreground ")},
};

PropertyList reportRows() { return reportProperties; }
PropertyList crosstabRows() { return crosstabProperties; }

}  // namespace vn
