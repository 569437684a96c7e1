#pragma once
// What an application does with the SELECT of a Vantile: it reads the statement with the criteria of query mode, or gives the Vantile
// another one.

#include <string>

#include "vantile/record/instance.h"

namespace vn {

// Returns `sql`, which must not be a KQSELECT, with the criteria that the Vantile has. They are left out if it has neither a connection nor
// settings for one, because the driver decides how names and dates are written.
std::string withOwnCriteria(std::string sql, VnInstance& vantile);

// Replaces the table's SELECT. If the Vantile is updatable, the database checks that the new statement has matching columns, and its table
// becomes the update table; a statement with several tables ends the updatability. Returns false and changes nothing if the statement is
// empty or fails that check, or if the old one uses arguments. May throw VantileGone.
bool replaceSelect(VnInstance& vantile, const std::string& sql);

}  // namespace vn
