#pragma once

#include <functional>
#include <string>
#include <vector>

#include "vantile/record/objects.h"
#include "vantile/rows/view.h"

namespace vn {

// The objects named by `sparse` that show nothing in a row, because they and all named before them repeat the row above. A row at which a
// page begins shows everything: that is for the caller to know. `textOf` gives what people see of a computed field.
using TextOf = std::function<std::optional<std::string>(const VnObject& object, long row)>;
std::vector<const VnObject*> repeatedObjects(const View& view, long row, const TextOf& textOf);

}  // namespace vn
