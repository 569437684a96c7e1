// The properties of nested reports and crosstabs.
#include "vantile/record/tables/common.h"

namespace vn::tables {

// In a composite the default is "yes", so that "no" has to be written.
constexpr PropertyOptions writtenInCompositeOrIfSet = writtenIf([](const VnInstance& vantile, const Record& report) {
  return vantile.processing == compositeStyle || static_cast<const VnReport&>(report).trailFooter;
});

constexpr PropertyOf<VnReport> reportRows[] = {
    {commonRows},
    {positionRows, required},
    {borderRows},
    {"trail_footer", &VnReport::trailFooter, alwaysWritten | writtenInCompositeOrIfSet, Effects::layout},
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
