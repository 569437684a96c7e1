#pragma once
// The definition text of a Vantile, which compiles into the same Vantile again.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

std::string writeSyntax(const VnInstance& vantile);
void writeProperties(std::string& out, const VnInstance& vantile, const PropertyTable& table, const Record& record);

}  // namespace vn
