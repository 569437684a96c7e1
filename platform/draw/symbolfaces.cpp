#include "platform/draw/symbolfaces.h"

#include <algorithm>

#include "platform/text/codepage.h"

namespace platform {

bool isSymbolFace(std::string_view faceName) {
  constexpr std::string_view faces[] = {"Symbol",       "Wingdings", "Wingdings 2",    "Wingdings 3", "Webdings",
                                        "ZapfDingbats", "Marlett",   "Monotype Sorts", "MT Extra"};
  return std::ranges::any_of(faces, [&](std::string_view face) { return CodePage::active().compareNoCase(faceName, face) == 0; });
}

const CodePage& codePageForSymbols() {
  constexpr int westernCodePage = 1252;
  const CodePage& active = CodePage::active();
  return active.maxCharSize() == 1 ? active : *CodePage::byNumber(westernCodePage);
}

}  // namespace platform
