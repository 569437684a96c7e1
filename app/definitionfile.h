#pragma once
// Reads and compiles the definition file that the user has named.

#include <string>

#include "include/kqvne80.h"

namespace app {

// Returns the compiled definition, which the caller owns. Throws Failure if the file cannot be read or does not compile; a syntax error
// quotes the line and marks the position.
VnVantile* compileDefinitionFile(const std::string& file);

}  // namespace app
