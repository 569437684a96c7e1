#pragma once
// Lets a test run under another code page.

#include "platform/text/codepage.h"

namespace platform {

// Makes a code page the active one for the lifetime of this object, and then restores the default, 1252.
class ScopedCodePage {
 public:
  explicit ScopedCodePage(int number) { CodePage::setActive(number); }
  ~ScopedCodePage() { CodePage::setActive(1252); }
  ScopedCodePage(const ScopedCodePage&) = delete;

  const CodePage* operator->() const { return &CodePage::active(); }
};

// Code page 932. Its trail bytes include ASCII letters, the backslash and the square brackets.
constexpr int japaneseCodePage = 932;

}  // namespace platform
