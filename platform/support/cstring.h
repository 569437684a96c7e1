#pragma once
// Takes over the texts that C callers pass.

#include <string>

namespace platform {

// A null pointer counts as an empty text.
inline std::string textOrEmpty(const char* text) { return text ? text : ""; }

}  // namespace platform
