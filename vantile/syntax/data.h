#pragma once

#include "vantile/syntax/forms.h"

namespace vn {

bool readRows(Reading& from);  // the values of the "data(" statement, row by row

}  // namespace vn
