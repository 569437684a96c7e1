#pragma once
// The printer of a Vantile, and how the definition wants its paper.

#include <optional>
#include <string_view>

#include "platform/print/printer.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

std::optional<Printer> printerOf(const VnInstance& vantile);       // the one chosen for it, else the current one; nothing: there is none
bool choosePrinter(VnInstance& vantile, std::string_view device);  // empty: the current one again; false: there is no such printer
DevMode paperSettings(const VnInstance& vantile);

}  // namespace vn
