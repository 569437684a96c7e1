#include "hostapi/formats/copiedtext.h"

#include "platform/text/codepage.h"

namespace vm {

namespace {

bool isSpace(char c) { return c == '\t' || c == '\r' || c == '\n' || isAnyBlank(c); }

}  // namespace

bool isAnyBlank(char c) { return platform::CodePage::active().isBlank(static_cast<unsigned char>(c)); }

std::string_view withoutSurroundingSpace(std::string_view text) {
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
  return text;
}

}  // namespace vm
