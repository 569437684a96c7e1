// Objects of other programs: placed in a band, or kept in a column.
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnOle> oleProperties[] = {
    {commonProperties},
    {placeProperties, required},
    {borderProperties},
    {"groupby", &VnOle::groupBy},
    {"target", &VnOle::target},
    {"clientname", &VnOle::clientName},
    {"range", &VnOle::range, always},
    {"displaytype", &VnOle::displayType, always},
    {"activation", &VnOle::activation, always | unlisted},
    {"contentsallowed", &VnOle::contentsAllowed, always},
    {"linkupdateoptions", &VnOle::linkUpdateOptions, always},
    {"binaryindex", &VnOle::binaryIndex, always},
    {"type", &VnOle::oleType, unwritten},
};

constexpr PropertyOf<VnTableBlob> tableBlobProperties[] = {
    {commonProperties},
    {"id", &VnTableBlob::column, required},
    {placeProperties, required},
    {"table", &VnTableBlob::table, required},
    {"keyclause", &VnTableBlob::keyClause, required},
    {"template", &VnTableBlob::templateFile},
    {"oleclass", &VnTableBlob::oleClass},
    {"clientname", &VnTableBlob::clientName, required},
    {borderProperties, unwritten},
};

PropertyList oleRows() { return oleProperties; }
PropertyList tableBlobRows() { return tableBlobProperties; }

}  // namespace vn
