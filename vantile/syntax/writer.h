#pragma once
// Writes a Vantile as a definition text. The text always compiles, and gives the same Vantile except for the rows and for the properties
// that are marked PropertyFlag::unwritten.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

std::string writeSyntax(const VnInstance& vantile);

// Appends the "keyword=value" pairs of one statement to `out`. Properties that have no value or their default value are normally left out.
void writeProperties(std::string& out, const VnInstance& vantile, const PropertyTable& table, const Record& record);

}  // namespace vn
