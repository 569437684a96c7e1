#include "hostapi/database/editstyle.h"

#include <sstream>

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

void applyStyleSetting(StoredEditStyle& style, std::string_view setting) {
  const std::size_t equals = setting.find('=');
  if (equals == setting.npos) return;

  const std::string_view key = trimSurroundingBlanks(setting.substr(0, equals));
  const std::string_view value = trimSurroundingBlanks(setting.substr(equals + 1));
  if (key == "limit") style.limit = parseLeadingInteger(value);
  if (key == "width") style.percentWidth = parseLeadingInteger(value);
  if (key == "lines") style.lines = parseLeadingInteger(value);
  if (key == "range") style.spinRange = value;
  if (key == "key" && !value.empty()) style.accelerator = value[0];
  if (key == "focus") style.focusRectangle = value != "no";
}

}  // namespace

std::optional<StoredEditStyle> findEditStyle(std::span<const DbCatalogEntry> rows, std::string_view name) {
  std::optional<StoredEditStyle> style;
  for (const DbCatalogEntry& row : rows) {
    if (mbcs::compareNoCase(row.name, name) != 0) continue;

    if (style) {
      style->items.push_back(row.text);
    } else {
      style = {.name = std::string(name), .flags = std::uint32_t(row.flag), .text = row.text};
    }
    std::istringstream settings(row.extra);
    for (std::string setting; std::getline(settings, setting, ';');) applyStyleSetting(*style, setting);
  }
  return style;
}

}  // namespace vm
