#include "app/rowname.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <sstream>
#include <tuple>
#include <vector>

#include "app/encoding.h"
#include "app/windowlists.h"

namespace app {

namespace {

struct ShownColumn {
  std::string name;
  bool isKey;
  int x;
  int y;
};

// Returns the columns whose texts the user sees on every row, with the keys first and otherwise from top left to bottom right.
std::vector<ShownColumn> shownColumns(VnWindow window) {
  std::vector<ShownColumn> columns;
  std::istringstream names(describeWindow(window, "vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    const auto property = [&](const char* which) { return describeWindow(window, name + which); };
    const bool isShown = property(".type") == "column" && property(".band") == "detail" && property(".visible") == "1";
    const bool isText = property(".edit.style") != "checkbox" && property(".edit.password") != "yes" && property(".bitmapname") != "yes";
    if (isShown && isText)
      columns.push_back({name, property(".key") == "yes", std::atoi(property(".x").c_str()), std::atoi(property(".y").c_str())});
  }
  std::ranges::stable_sort(columns, {}, [](const ShownColumn& column) { return std::tuple(!column.isKey, column.y, column.x); });
  return columns;
}

// Returns the beginning of a text that may have many lines.
std::string shorten(const std::string& text) {
  constexpr std::size_t maxSize = 40;
  std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
  if (end > maxSize) {
    end = maxSize;
    while (isContinuationByte(text[end])) end--;
  }
  return end < text.size() ? text.substr(0, end) + "..." : text;
}

}  // namespace

std::string nameRow(VnWindow window, int row) {
  // The first texts are often the same in many rows. The others that the user sees near this one are those to tell it from.
  constexpr std::size_t fewestTexts = 3;
  constexpr int rowsNearby = 100;
  std::vector<int> rowsWithSameTexts;
  const int rowCount = int(vnSendMessage(window, VNM_ROWCOUNT, 0, 0));
  for (int other = std::max(row - rowsNearby, 1); other <= std::min(row + rowsNearby, rowCount); other++)
    if (other != row) rowsWithSameTexts.push_back(other);

  std::string texts;
  std::size_t count = 0;
  for (const ShownColumn& column : shownColumns(window)) {
    const std::string item = "evaluate('lookupdisplay(#" + describeWindow(window, column.name + ".id") + ")', ";
    const auto textIn = [&](int anyRow) { return describeWindow(window, item + std::to_string(anyRow) + ")"); };
    const std::string text = textIn(row);
    if (text.empty()) continue;
    texts += (texts.empty() ? "" : ", ") + shorten(toUtf8(text.c_str()));
    std::erase_if(rowsWithSameTexts, [&](int other) { return textIn(other) != text; });
    if (++count >= fewestTexts && rowsWithSameTexts.empty()) break;
  }
  return texts.empty() ? "" : '"' + texts + '"';
}

}  // namespace app
