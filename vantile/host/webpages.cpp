// The exported functions that generate web pages and text files laid out like them.
#include <algorithm>
#include <climits>
#include <optional>
#include <string>

#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "vantile/host/withvantile.h"
#include "vantile/html/page.h"
#include "vantile/html/textgrid.h"

using namespace vn;

int vnGenerateHTMLForm(VnWindow window, char** form, char** style, const char* action, int firstRow, int lastRow, int firstColumn,
                       int lastColumn, VnParam) {
  if (form) *form = nullptr;
  if (style) *style = nullptr;

  return withVantile(window, [&](VnInstance& vantile) {
    const html::FormRange range{.rows = {std::max(firstRow, 1) - 1L, std::max(lastRow, 0)},
                                .firstColumn = firstColumn,
                                .lastColumn = lastColumn < 1 ? INT_MAX : lastColumn};
    const std::optional<std::string> text = html::generateForm(vantile, platform::textOrEmpty(action), range);
    if (!text) return VNE_BADARGUMENT;

    constexpr const char* noStyle = "  ";
    if (form) *form = strdup(text->c_str());
    if (style) *style = strdup(noStyle);
    return VN_OK;
  });
}

int vnSaveAsAscii(VnWindow window, const char* file, const char* separator, const char* quote, const char* lineEnd) {
  return withVantile(window, [&](VnInstance& vantile) {
    const std::string separatorText = platform::textOrEmpty(separator);
    const std::string quoteText = platform::textOrEmpty(quote);
    const std::string lineEndText = platform::textOrEmpty(lineEnd);
    const bool isSaved = file && html::saveTextGrid(vantile, file, {separatorText, quoteText, lineEndText});
    return isSaved ? VN_DONE : VNE_FAILED;
  });
}
