#pragma once
// The properties "vantile.crosstab.columns", ".rows", ".values" and ".sourcenames". Setting one only checks and remembers its text, so that
// a list of statements can change several and redefine the crosstab once.

#include "vantile/record/instance.h"

namespace vn {

// Redefines the crosstab with the remembered texts, or only forgets them if a statement of the list has failed. Returns false if the
// crosstab stays as it was. May throw VantileGone.
bool applyCrosstabTexts(VnInstance& vantile, bool isListComplete);

}  // namespace vn
