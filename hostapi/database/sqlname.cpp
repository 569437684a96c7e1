#include "hostapi/database/sqlname.h"

#include <algorithm>

#include "hostapi/database/sqltext.h"
#include "mbcs/mbcs.h"

namespace vm {
namespace {

struct NamePart {
  // The part as it is written, without the period that follows it.
  std::string_view text;

  bool isQuoted;
};

// A part counts as quoted only if the quotes enclose all of it. Otherwise they are ordinary characters of the name.
NamePart namePartAt(std::string_view name, std::size_t begin) {
  if (name[begin] == '[' || name[begin] == '"') {
    const std::size_t closingQuote = findClosingQuote(name, begin);
    const bool enclosesPart = closingQuote != mbcs::npos && (closingQuote + 1 == name.size() || name[closingQuote + 1] == '.');
    if (enclosesPart) return {.text = name.substr(begin, closingQuote + 1 - begin), .isQuoted = true};
  }

  const std::size_t end = std::min(mbcs::find(name, '.', begin), name.size());
  return {.text = name.substr(begin, end - begin), .isQuoted = false};
}

}  // namespace

std::string sqlName(std::string_view name, const Transaction& database) {
  return sqlName(name, [&](std::string_view part) { return database.qualifyName(part); });
}

std::string sqlName(std::string_view name, const std::function<std::string(std::string_view)>& quotePart) {
  std::string result;
  for (std::size_t offset = 0; offset < name.size(); offset++) {
    const NamePart part = namePartAt(name, offset);
    const std::string identifier = part.isQuoted ? unquote(part.text) : std::string(part.text);

    // An empty part stays empty, like the owner in "master..users".
    if (!identifier.empty()) result += quotePart(identifier);

    offset += part.text.size();
    if (offset < name.size()) result += '.';
  }
  return result;
}

std::string asNamePart(std::string_view identifier) {
  const bool isAmbiguous = identifier.starts_with('[') || identifier.starts_with('"') || mbcs::find(identifier, '.') != mbcs::npos;
  return isAmbiguous ? bracketName(identifier) : std::string(identifier);
}

std::string_view lastNamePart(std::string_view name) {
  std::size_t lastBegin = 0;
  for (std::size_t offset = 0; offset < name.size(); offset += namePartAt(name, offset).text.size() + 1) lastBegin = offset;
  return name.substr(lastBegin);
}

}  // namespace vm
