#pragma once
// Gives a Vantile another SELECT.

#include <string>

#include "vantile/record/instance.h"

namespace vn {

// Replaces the table's SELECT. If the Vantile is updatable, the database checks that the new statement has matching columns, and its table
// becomes the update table; a statement with several tables ends the updatability. Returns false and changes nothing if the statement is
// empty or fails that check, or if the old one uses arguments. May throw VantileGone.
bool replaceSelect(VnInstance& vantile, const std::string& sql);

}  // namespace vn
