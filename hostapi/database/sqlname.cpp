#include "hostapi/database/sqlname.h"

namespace vm {

namespace {

struct NamePart {
  std::string_view text;  // without the quotes around it
  std::size_t end;        // of the part, quotes included
};
NamePart partAt(std::string_view name, std::size_t from) {
  const char closing = name[from] == '[' ? ']' : name[from] == '"' ? '"' : '\0';
  const std::size_t close = closing ? name.find(closing, from + 1) : name.npos;
  if (close != name.npos && (close + 1 == name.size() || name[close + 1] == '.'))
    return {name.substr(from + 1, close - from - 1), close + 1};
  const std::size_t end = std::min(name.find('.', from), name.size());
  return {name.substr(from, end - from), end};
}

}  // namespace

std::string sqlName(std::string_view name, const Transaction& database) {
  std::string text;
  for (std::size_t at = 0; at < name.size(); at++) {
    const NamePart part = partAt(name, at);
    if (!part.text.empty()) text += database.qualifyName(part.text);  // "master..users" leaves one out
    if (part.end < name.size()) text += '.';
    at = part.end;
  }
  return text;
}

std::string_view lastNamePart(std::string_view name) {
  std::size_t last = 0;
  for (std::size_t at = 0; at < name.size(); at++) {
    last = at;
    at = partAt(name, at).end;
  }
  return name.substr(last);
}

}  // namespace vm
