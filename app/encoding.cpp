#include "app/encoding.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <sstream>
#include <string_view>
#include <system_error>

#include "app/failure.h"
#include "include/kqvm80.h"

namespace app {

namespace {

std::string copyAndFree(char* text) {
  const std::unique_ptr<char, decltype(&std::free)> owner(text, std::free);
  return text;
}

// Returns the number of bytes of the character that begins here, or 0 if it is not valid UTF-8.
std::size_t characterSize(const std::string& bytes, std::size_t begin) {
  constexpr std::size_t longestCharacter = 4;

  // The first byte of a character beyond ASCII has one leading bit for each of the character's bytes.
  const auto leadingBits = std::size_t(std::countl_one(static_cast<unsigned char>(bytes[begin])));
  if (leadingBits == 0) return 1;
  if (leadingBits == 1 || leadingBits > longestCharacter || leadingBits > bytes.size() - begin) return 0;
  const std::string_view rest = std::string_view(bytes).substr(begin + 1, leadingBits - 1);
  return std::ranges::all_of(rest, isContinuationByte) ? leadingBits : 0;
}

bool keepsEveryCharacter(const std::string& utf8) { return toUtf8(toCodePageLossy(utf8).c_str()) == utf8; }

bool isForeignTextInCodePage(const std::string& utf8) {
  return std::unique_ptr<char, decltype(&std::free)>(vmFromForeignText(utf8.c_str()), std::free) != nullptr;
}

// Returns the first character that cannot be converted, or a byte that is not valid UTF-8. Returns an empty string if there is none.
std::string findUnconvertible(const std::string& utf8, bool (*canBeConverted)(const std::string&)) {
  std::size_t letter = 0;
  for (std::size_t begin = 0; begin < utf8.size();) {
    const std::size_t size = characterSize(utf8, begin);
    const std::size_t end = begin + std::max<std::size_t>(size, 1);
    const std::string character = utf8.substr(begin, end - begin);

    // An accent can only be converted with the letter before it.
    if (size == 1 || (size > 1 && canBeConverted(character))) {
      letter = begin;
    } else if (size == 0 || !canBeConverted(utf8.substr(letter, end - letter))) {
      return character;
    }
    begin = end;
  }
  return {};
}

void requireNoneMissing(const std::string& missing, const char* advice) {
  if (missing.size() == 1) throw Failure{"the text is not encoded in UTF-8", "Convert it to UTF-8."};
  if (!missing.empty()) throw Failure{"the active code page has no character '" + missing + "'", advice};
}

// `advice` says what the user can do about a character that the code page lacks.
std::string convertAll(const std::string& utf8, const char* advice) {
  requireNoneMissing(firstMissingCharacter(utf8), advice);
  return toCodePageLossy(utf8);
}

constexpr const char* adviceForTexts =
    "Use another character, or choose another code page with iCodePage in the section [intl] of win.ini.";

}  // namespace

std::string firstMissingCharacter(const std::string& utf8) { return findUnconvertible(utf8, keepsEveryCharacter); }

std::string toCodePage(const std::string& utf8) { return convertAll(utf8, adviceForTexts); }

std::string rowsToCodePage(const std::string& utf8) {
  requireNoneMissing(findUnconvertible(utf8, isForeignTextInCodePage), adviceForTexts);
  return copyAndFree(vmFromForeignText(utf8.c_str()));
}

std::string convertLines(const std::string& utf8, std::string (*convert)(const std::string&)) {
  try {
    return convert(utf8);
  } catch (const Failure&) {
    std::istringstream lines(utf8);
    long number = 1;
    for (std::string line; std::getline(lines, line); number++) {
      try {
        convert(line);
      } catch (const Failure& failure) {
        throw Failure{"line " + std::to_string(number) + ": " + failure.reason, failure.advice};
      }
    }
    throw;
  }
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

bool isMeantAsUtf8(const std::string& bytes) {
  long validCharacters = 0;
  long wrongBytes = 0;
  for (std::size_t begin = 0; begin < bytes.size();) {
    const std::size_t size = characterSize(bytes, begin);
    if (size == 0) wrongBytes++;
    if (size > 1) validCharacters++;
    begin += std::max<std::size_t>(size, 1);
  }
  return validCharacters >= wrongBytes;
}

std::string textOfFile(const std::string& bytes) {
  if (!isMeantAsUtf8(bytes)) return toUtf8(bytes.c_str());
  return bytes.substr(bytes.starts_with(byteOrderMark) ? byteOrderMark.size() : 0);
}

std::string toUtf8(const char* text) { return copyAndFree(vmToUtf8(text)); }

}  // namespace app
