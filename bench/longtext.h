#pragma once
// The long document with which the text engine is measured.

#include <string>

// This many paragraphs fill a thousand pages in the default font.
constexpr int paragraphsOfThousandPages = 13'200;

// Returns 600 characters of words and blanks. The words depend on `number`.
inline std::string longTextParagraph(int number) {
  constexpr std::size_t length = 600;
  constexpr const char* words[] = {"the",        "quick", "brown", "fox", "jumps",        "over",
                                   "well-known", "dogs",  "and",   "a",   "considerable", "fence"};

  std::string text;
  for (unsigned state = number; text.size() < length; text += ' ') {
    state = state * 1103515245 + 12345;
    text += words[(state >> 16) % std::size(words)];
  }
  return text.substr(0, length);
}
