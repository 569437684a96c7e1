#pragma once
// Gives the client script the compiled form of a display format, so that a page writes and reads texts by the same pieces as the engine.

#include <string>

#include "hostapi/formats/displayformat.h"

namespace vn::html {

// Returns an array with an object for each section, as the functions of formats.js compile them.
std::string compiledFormatScript(const vm::DisplayFormat& format);

}  // namespace vn::html
