#pragma once
// The dialogs that ask for the file to import rows from, and for the file and the format to save them in. Prompts describes their
// results. Both may throw VantileGone.

#include <optional>
#include <string>

#include "vantile/record/instance.h"
#include "vantile/rows/prompts.h"

namespace vn {

std::optional<std::string> askForFileToImport(VnInstance& vantile);
std::optional<SaveChoice> askForFileToSave(VnInstance& vantile, int type);

}  // namespace vn
