#pragma once
// Builds the columns and objects that a dynamic crosstab displays, by repeating those of its design for each key. The first copy of an
// object keeps its name, and later ones get "_1", "_2" and so on.
//
// These functions call no foreign code. The caller reports the change with markDefinitionChanged.

#include <span>

#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/source.h"
#include "vantile/record/instance.h"

namespace vn::crosstab {

// Copies everything but the objects.
void copyBandSettings(const VnBand& from, VnBand& to);

// Gives `shown` the header bands, groups and other bands of a new design, without their objects.
void adoptBands(const VnInstance& design, VnInstance& shown);

// Replaces all table columns and objects of `shown`. The design has one column for each row and value of the lists, and there is a key.
// Expressions of bands are compiled anew; the sort order and the filter are left to the caller.
void expand(VnInstance& design, const Lists& lists, std::span<const ColumnKey> keys, VnInstance& shown);

// After a property of a designed object has changed, this gives it to the object's copies.
void updateCopies(const VnObject& designed, const PropertyEntry& property, VnInstance& shown);

// Makes each heading that stands over several columns as wide as they are now.
void fitHeadingsToColumns(VnInstance& shown);

}  // namespace vn::crosstab
