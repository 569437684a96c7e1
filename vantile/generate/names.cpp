#include "vantile/generate/names.h"

#include <algorithm>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vn::generator {
namespace {

constexpr std::size_t maxNameLength = 261;

std::string withFourDigits(int number) {
  const std::string digits = std::to_string(number);
  return std::string(4 - std::min<std::size_t>(digits.size(), 4), '0') + digits;
}

// Returns the part of a name after its last period.
std::string_view unqualified(std::string_view name) { return name.substr(name.rfind('.') + 1); }

std::string rawNameOf(const ColumnOrigin& origin) {
  if (origin.isComputed) return "compute_" + withFourDigits(origin.number);
  if (origin.name.empty()) return "column_" + withFourDigits(origin.number);
  return (origin.table.empty() ? "" : origin.table + "_") + std::string(unqualified(origin.name));
}

std::string cutToLength(std::string name, std::size_t length) {
  name.resize(std::min(name.size(), length));
  if (mbcs::endsWithLoneLeadByte(name)) name.pop_back();
  return name;
}

}  // namespace

std::string generatedName(const ColumnOrigin& origin, NameOf what, int pass) {
  std::string name = rawNameOf(origin);
  if (what == NameOf::heading) name += "_t";
  if (pass > 0) name += "_" + std::to_string(pass);
  name = cutToLength(name, maxNameLength);

  if (name.empty()) name = "c";
  if (vm::isAscii(name[0]) && !vm::isAsciiLetter(name[0])) name[0] = 'c';

  // Neither a definition nor an expression could use these as names.
  if (vm::equalsIgnoringAsciiCase(name, "column") || vm::equalsIgnoringAsciiCase(name, "not")) name += "_c";
  for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
    const char byte = name[offset];
    if (vm::isAscii(byte) && !vm::isAsciiLetter(byte) && !vm::isDigit(byte) && byte != '$') name[offset] = '_';
  }
  return mbcs::lower(name);
}

// A single ampersand would underline the next character, and a tab would begin an expression.
std::string asHeading(std::string_view text) {
  std::string heading;
  for (const char byte : text) {
    heading += byte == '\t' ? ' ' : byte;
    if (byte == '&') heading += '&';
  }
  return heading;
}

std::string textOfHeading(std::string_view heading) {
  std::string text;
  for (std::size_t offset = 0; offset < heading.size(); offset++) {
    if (heading[offset] == '&' && offset + 1 < heading.size()) offset++;
    text += heading[offset];
  }
  return text;
}

std::string UsedNames::claimNumbered(std::string_view name, NameOf what) {
  for (int number = 1;; number++) {
    const std::string suffix = "_" + std::to_string(number) + (what == NameOf::heading ? "_t" : "");
    const std::string candidate = cutToLength(std::string(name), maxNameLength - suffix.size()) + suffix;
    if (claim(candidate)) return candidate;
  }
}

}  // namespace vn::generator
