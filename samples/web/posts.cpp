#include "samples/web/posts.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "app/encoding.h"
#include "app/windowlists.h"

namespace web {

// An item is written as (2 0 'text'), and belongs to the last row that is named before it, as in (ModifyRow 0. In a text, a tilde precedes
// quotes and tildes.
std::string removeUnstorableItems(VnWindow window, std::string& context) {
  const std::string rowStart = "(ModifyRow ";
  std::string kept;
  std::string refused;
  int rowIndex = 0;
  std::size_t position = 0;
  for (std::size_t begin = 0; (begin = context.find('\'', position)) != context.npos;) {
    std::size_t end = begin + 1;
    while (end < context.size() && context[end] != '\'') end += context[end] == '~' ? 2 : 1;
    end = std::min(end + 1, context.size());

    const std::string before = context.substr(position, begin - position);
    const std::string text = context.substr(begin, end - begin);
    if (const std::size_t row = before.rfind(rowStart); row != before.npos) rowIndex = std::atoi(before.c_str() + row + rowStart.size());
    position = end;

    const std::size_t item = before.rfind('(');
    const std::string missing = app::firstMissingCharacter(text);
    if (item == before.npos || missing.empty()) {
      kept += before + text;
      continue;
    }
    const std::string column = std::to_string(std::atoi(before.c_str() + item + 1));
    const std::string name = app::toUtf8(app::describeWindow(window, "#" + column + ".name").c_str());
    refused += (refused.empty() ? "'" : ", '") + missing + "' of '" + name + "' in row " + std::to_string(rowIndex + 1);
    kept += before.substr(0, item);
    position = std::min(context.find(')', end), context.size() - 1) + 1;
  }
  context = kept + context.substr(position);
  return refused;
}

// A deletion is written as (DeleteRow ((1 0 'key'))), perhaps with a further text.
std::string withoutDeletions(const std::string& context) {
  const std::string deletion = "(DeleteRow ";
  std::string kept;
  int openParentheses = 0;
  bool isInText = false;
  for (std::size_t i = 0; i < context.size(); i++) {
    const bool isDeletion = openParentheses > 0 || (!isInText && context.compare(i, deletion.size(), deletion) == 0);
    const std::size_t length = isInText && context[i] == '~' ? 2 : 1;
    if (!isDeletion) kept += context.substr(i, length);
    if (context[i] == '\'') isInText = !isInText;
    if (isDeletion && !isInText) openParentheses += (context[i] == '(') - (context[i] == ')');
    i += length - 1;
  }
  return kept;
}

}  // namespace web
