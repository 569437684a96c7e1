#pragma once
// A block of bytes for each format

#include <map>
#include <optional>
#include <string>

namespace platform {

constexpr unsigned CF_TEXT = 1, CF_BITMAP = 2, CF_METAFILEPICT = 3, CF_DIB = 8, CF_OWNERDISPLAY = 0x80;

std::optional<std::string> getClipboardData(unsigned format);
void setClipboardData(std::map<unsigned, std::string> formats);  // the old contents are gone

}  // namespace platform
