#pragma once
// The Unicode properties that code pages need: which characters are letters, and their case and accents. Only the alphabets that occur in
// Windows code pages are covered. No locale is consulted, so the results are the same on every machine.

namespace platform {

struct LetterForms {
  char16_t upper;
  char16_t lower;

  // The upper-case letter without its accents.
  char16_t base;
};

bool isLetter(char16_t character);

// For a character that has no case, `upper` and `lower` are the character itself.
LetterForms letterForms(char16_t character);

}  // namespace platform
