#pragma once
// Writes the parts of an interactive page that belong to no row: the client's runtime, the client object of the Vantile, and the form
// through which the client object posts an action.

#include "vantile/expr/evaluation.h"
#include "vantile/html/pagewriter.h"

namespace vn::html {

// Writes what must stand in front of the form with the input controls.
void writePageScript(PageWriter& page, Evaluation& evaluation);

// Writes the script that must stand behind that form.
void writeCompletionScript(PageWriter& page);

}  // namespace vn::html
