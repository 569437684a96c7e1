// The properties of nested reports and crosstabs.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnReport> reportRows[] = {
    {commonRows},
    {positionRows, required},
    {borderRows},
    {"trail_footer", &VnReport::trailFooter, Effects::layout},
    {"newpage", &VnReport::newPage, Effects::layout},
    {"criteria", &VnReport::criteria},
    {"dataobject", &VnReport::dataObject},
    {"nest_arguments", &VnReport::nestArguments, writtenAs("@=\n%")},
};

constexpr PropertyOf<VnCrosstab> crosstabRows[] = {
    {"columns", &VnCrosstab::columns, Effects::crosstab},
    {"rows", &VnCrosstab::rows, Effects::crosstab},
    {"values", &VnCrosstab::values, Effects::crosstab},
    {"sourcenames", &VnCrosstab::sourceNames, unlisted | plainBackslashes | writtenAs("@ = % "), Effects::crosstab},
    {"crosstabonly", &VnCrosstab::crosstabOnly, unlisted | alwaysWritten},
    {"band", &VnCrosstab::band, unlisted | writtenAs(" @=foreground ")},
};

PropertyList rowsOfReport() { return reportRows; }
PropertyList rowsOfCrosstab() { return crosstabRows; }

}  // namespace vn::tables
