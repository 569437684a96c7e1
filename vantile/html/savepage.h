#pragma once
// Writes a Vantile to a file as a web page. The functions return false if that fails, and an existing file is then as it was.

#include <string_view>

#include "vantile/record/instance.h"

namespace vn::html {

// Writes all rows as they are displayed, without input controls.
bool saveTablePage(VnInstance& vantile, std::string_view file);

// Writes what the settings of the Vantile say, with the HTML and BODY elements.
bool saveWholePage(VnInstance& vantile, std::string_view file);

}  // namespace vn::html
