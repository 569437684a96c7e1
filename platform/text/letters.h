#pragma once
// Letters of the alphabets that code pages hold. No locale is asked, so the answers are the same on every machine.

namespace platform {

struct LetterForms {
  char16_t upper, lower;
  char16_t base;  // the upper-case letter without its accents
};
bool isLetter(char16_t character);
LetterForms letterForms(char16_t character);  // the character itself three times when it has no case

}  // namespace platform
