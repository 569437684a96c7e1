#pragma once

#include "vantile/syntax/forms.h"

namespace vn {

bool readStatement(Reading& from);  // the next one of a definition; false: wrong, and the tokenizer stands behind the wrong token

}  // namespace vn
