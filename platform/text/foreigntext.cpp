#include "platform/text/foreigntext.h"

#include <glib.h>

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "platform/text/utf8.h"

namespace platform {
namespace {

// Other programs show it only where a word is divided at the end of a line.
constexpr char16_t softHyphen = 0xAD;

struct Substitute {
  std::u16string_view text;
  std::u16string_view characters;
};

// What stands for characters that a code page lacks. It may be missing there itself, and then has a substitute, too. Narrow blanks separate
// thousands in some countries, so that no line may end there.
constexpr Substitute substitutes[] = {
    {u" ", u"\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u3000\u00A0"},
    {u"\u00A0", u"\u2007\u2008\u2009\u200A\u202F\u205F"},
    {u"-", u"\u2010\u2011\u2012\u2013\u2014\u2015\u2043\u2212"},
    {u"'", u"\u2018\u2019"},
    {u"\"", u"\u201C\u201D"},

    // The bullets of lists, boxes to tick, and check marks.
    {u"\u2022", u"\u2023\u25A0\u25AA\u25CB\u25CF\u25E6"},
    {u"*", u"\u2022"},
    {u"[ ]", u"\u25A1\u2610"},
    {u"[x]", u"\u2611\u2612\u2713\u2714"},

    // Ligatures.
    {u"IJ", u"\u0132"},
    {u"ij", u"\u0133"},
    {u"ff", u"\uFB00"},
    {u"fi", u"\uFB01"},
    {u"fl", u"\uFB02"},
    {u"ffi", u"\uFB03"},
    {u"ffl", u"\uFB04"},
    {u"st", u"\uFB05\uFB06"},

    // Characters without a width: places where a line may end, joiners, directions, and variants of the character before them.
    {u"",
     u"\u200B\u200C\u200D\u200E\u200F\u202A\u202B\u202C\u202D\u202E\u2060\u2061\u2062\u2063\u2064\u2066\u2067\u2068\u2069\uFE0E\uFE0F"
     u"\uFEFF"},
};

bool isAccent(char32_t character) { return g_unichar_combining_class(character) != 0; }

// Replaces the last letter of the text by the one with this accent, if the code page has it. In Vietnamese, another accent may stand
// between the two.
bool addAccent(std::string& text, char32_t accent, const CodePage& codePage) {
  for (std::size_t end = text.size(); end > 0;) {
    const std::size_t start = codePage.charStart(text, end - 1);
    const char16_t letter = codePage.toUnicode(codePage.charAt(text, start));
    gunichar joined = 0;
    if (const unsigned accented = g_unichar_compose(letter, accent, &joined) ? codePage.fromUnicode(joined) : 0) {
      std::string bytes;
      CodePage::appendCharacter(bytes, accented);
      text.replace(start, end - start, bytes);
      return true;
    }
    if (!isAccent(letter)) return false;
    end = start;
  }
  return false;
}

}  // namespace

bool appendForeignCharacter(std::string& text, char32_t character, const CodePage& codePage) {
  constexpr char32_t lastInTable = 0xFFFF;
  if (character == softHyphen) return true;
  if (isAccent(character) && addAccent(text, character, codePage)) return true;
  if (const unsigned same = codePage.fromUnicode(character)) {
    CodePage::appendCharacter(text, same);
    return true;
  }

  const auto contains = [character](const Substitute& substitute) {
    return character <= lastInTable && substitute.characters.find(char16_t(character)) != std::u16string_view::npos;
  };
  const auto substitute = std::ranges::find_if(substitutes, contains);
  return substitute != std::end(substitutes) &&
         std::ranges::all_of(substitute->text, [&](char16_t part) { return appendForeignCharacter(text, part, codePage); });
}

bool appendForeignText(std::string& text, std::string_view utf8, const CodePage& codePage) {
  bool isComplete = true;
  std::size_t offset = 0;
  text.reserve(text.size() + utf8.size());
  appendAscii(utf8, offset, text);
  while (offset < utf8.size()) {
    const char32_t character = decodeUtf8(utf8, offset);
    if (!appendForeignCharacter(text, character, codePage)) {
      text += '?';
      isComplete = false;
    }
    appendAscii(utf8, offset, text);
  }
  return isComplete;
}

bool convertForeignText(std::string& text, std::string_view bytes, const CodePage& from, const CodePage& to) {
  if (from.number() != to.number()) return appendForeignText(text, from.toUtf8(bytes), to);

  text += bytes;
  return true;
}

std::string fromForeignText(std::string_view utf8) {
  std::string text;
  appendForeignText(text, utf8);
  return text;
}

}  // namespace platform
