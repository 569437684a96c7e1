#pragma once
// The two windows of kqdb. Both only present what the driver describes: its administration menu, and its profile pages.

#include <optional>
#include <string>
#include <vector>

#include "samples/database/database.h"

namespace kqdb {

// Shows a button for each entry of the administration menu until the user closes the window.
void administer(Database& database);

// Shows the profile pages. After OK it returns a line "name=value" for each setting that differs from its default, except the password.
// Returns nullopt if the user has cancelled.
std::optional<std::vector<std::string>> editProfile();

}  // namespace kqdb
