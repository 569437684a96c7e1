#pragma once
// Chooses the printer of a Vantile, and translates the print settings of its definition into the printer's terms.

#include <optional>
#include <string>
#include <string_view>

#include "platform/print/printer.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// Returns the printer set by choosePrinter, or else the default printer, or nullopt if that printer does not exist.
// If the definition names a print file, that file replaces the printer's port.
std::optional<Printer> printerOf(const VnInstance& vantile);

// Makes the Vantile print on the named printer, or on the default printer if the name is empty. Returns false if there is no such printer.
bool choosePrinter(VnInstance& vantile, std::string_view device);

// The orientation, paper size, number of copies and so on. Whatever the definition leaves open is taken from the
// user's printer setup, or else left to the printer.
DevMode paperSettings(const VnInstance& vantile);

// Returns an error message if the settings name a paper size that the printer does not have.
std::optional<std::string> paperSizeError(const Printer& printer, const DevMode& settings);

}  // namespace vn
