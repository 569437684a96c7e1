// The functions that the library exports for the text engine.
#include <cstdint>

#include "richtext/protocol.h"

extern "C" std::uint32_t ScrivaneVersion() { return richtext::engineVersion; }
