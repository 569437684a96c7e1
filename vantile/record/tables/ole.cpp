// The properties of OLE objects, whether they are embedded in the definition or stored in a blob column.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnOle> oleRows[] = {
    {commonRows},
    {positionRows, required},
    {borderRows},
    {"groupby", &VnOle::groupBy},
    {"target", &VnOle::target},
    {"clientname", &VnOle::clientName},
    {"range", &VnOle::range, alwaysWritten},
    {"displaytype", &VnOle::displayType, alwaysWritten},
    {"activation", &VnOle::activation, alwaysWritten | unlisted},
    {"contentsallowed", &VnOle::contentsAllowed, alwaysWritten},
    {"linkupdateoptions", &VnOle::linkUpdateOptions, alwaysWritten},
    {"binaryindex", &VnOle::binaryIndex, alwaysWritten},
    {"type", &VnOle::oleType, unwritten},
};

constexpr PropertyOf<VnTableBlob> tableBlobRows[] = {
    {commonRows},
    {"id", &VnTableBlob::column, required},
    {positionRows, required},
    {"table", &VnTableBlob::table, required},
    {"keyclause", &VnTableBlob::keyClause, required},
    {"template", &VnTableBlob::templateFile},
    {"oleclass", &VnTableBlob::oleClass},
    {"clientname", &VnTableBlob::clientName, required},
    {borderRows, unwritten},
};

PropertyList rowsOfOle() { return oleRows; }
PropertyList rowsOfTableBlob() { return tableBlobRows; }

}  // namespace vn::tables
