#pragma once
// Writes a Vantile as a definition text. The text always compiles, and gives the same Vantile except for the rows and, normally, for the
// properties that are marked PropertyFlag::unwritten.

#include <string>

#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

enum class WrittenProperties { normal, all };

std::string writeSyntax(const VnInstance& vantile, WrittenProperties written = WrittenProperties::normal);

// Appends the "keyword=value" pairs of one statement to `out`. Properties that have no value or their default value are normally left out.
void writeProperties(std::string& out, const VnInstance& vantile, const PropertyTable& table, const Record& record,
                     WrittenProperties written = WrittenProperties::normal);

}  // namespace vn
