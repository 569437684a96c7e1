#include "app/encoding.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <system_error>

#include "app/failure.h"
#include "include/kqvm80.h"

namespace app {

namespace {

std::string copyAndFree(char* text) {
  const std::unique_ptr<char, decltype(&std::free)> owner(text, std::free);
  return text;
}

// Returns the first character that the code page lacks, or an empty string.
std::string firstMissingCharacter(const std::string& utf8) {
  for (std::size_t begin = 0; begin < utf8.size();) {
    std::size_t end = begin + 1;
    while (end < utf8.size() && isContinuationByte(utf8[end])) end++;

    const std::string character = utf8.substr(begin, end - begin);
    const bool isAscii = static_cast<unsigned char>(character[0]) < 0x80 && character.size() == 1;
    if (!isAscii && toUtf8(toCodePageLossy(character).c_str()) != character) return character;
    begin = end;
  }
  return {};
}

// `advice` says what the user can do about a character that the code page lacks.
std::string convertAll(const std::string& utf8, const char* advice) {
  const std::string missing = firstMissingCharacter(utf8);
  if (missing.empty()) return toCodePageLossy(utf8);

  const bool isUtf8 = missing.size() > 1 && static_cast<unsigned char>(missing[0]) >= 0xC2;
  if (!isUtf8) throw Failure{"the text is not encoded in UTF-8", "Convert it to UTF-8."};
  throw Failure{"the active code page has no character '" + missing + "'", advice};
}

}  // namespace

std::string toCodePage(const std::string& utf8) {
  return convertAll(utf8, "Use another character, or choose another code page with iCodePage in the section [intl] of win.ini.");
}

std::string toFileName(const std::string& file) {
  const std::filesystem::path path(file);
  std::error_code ignored;
  const std::string relative =
      path.is_absolute() && !firstMissingCharacter(file).empty() ? std::filesystem::relative(path, ignored).string() : "";
  return convertAll(!relative.empty() && firstMissingCharacter(relative).empty() ? relative : file,
                    "Go to the folder of the file first and name it from there, or rename it.");
}

std::string toCodePageLossy(const std::string& utf8) { return copyAndFree(vmFromUtf8(utf8.c_str())); }

std::string quoteForModify(const std::string& utf8) {
  std::string quoted = "\"";
  for (const char byte : utf8) {
    if (byte == '"' || byte == '~') quoted += '~';
    quoted += byte;
  }
  return quoted + '"';
}

bool isUtf8Text(const std::string& bytes) {
  constexpr int maxCharacterSize = 4;
  int missingBytes = 0;
  for (const char byte : bytes) {
    if (byte == '\0' || isContinuationByte(byte) != (missingBytes > 0)) return false;

    // The first byte of a character beyond ASCII has one leading bit for each of the character's bytes.
    const int leadingBits = std::countl_one(static_cast<unsigned char>(byte));
    if (leadingBits > maxCharacterSize) return false;
    missingBytes = std::max((missingBytes > 0 ? missingBytes : leadingBits) - 1, 0);
  }
  return missingBytes == 0;
}

std::string toUtf8(const char* text) { return copyAndFree(vmToUtf8(text)); }

}  // namespace app
