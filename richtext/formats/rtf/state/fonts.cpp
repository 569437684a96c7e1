#include "richtext/formats/rtf/state/fonts.h"

#include <algorithm>

#include "mbcs/mbcs.h"
#include "richtext/formats/rtf/characters.h"
#include "richtext/model/fonts.h"

namespace richtext::rtf {
namespace {

Repertoire repertoireOf(std::string_view face, int charSet) {
  if (mbcs::compareNoCase(face, symbolFace) == 0) return Repertoire::symbol;
  if (mbcs::compareNoCase(face, wingdingsFace) == 0) return Repertoire::wingdings;
  return charSet == symbolCharSet ? Repertoire::unknown : Repertoire::letters;
}

}  // namespace

void Fonts::setCodePage(int number) {
  if (const platform::CodePage* const codePage = codePageOfNumber(number)) codePage_ = codePage;
}

void Fonts::setCharSet(int charSet) {
  entry_.charSet = charSet;
  codePageOfEntry_ = codePageOfCharSet(charSet);
}

FontName Fonts::finishEntry(std::string_view name) {
  entry_.name = name;
  encodings_.try_emplace(entry_.number, encodingOfEntry());
  codePageOfEntry_ = nullptr;
  return std::exchange(entry_, {});
}

Encoding Fonts::ofText(int font) const {
  const auto found = encodings_.find(font);
  return found == encodings_.end() ? ofOtherText() : found->second;
}

Encoding Fonts::ofEntryName() const { return codePageOfEntry_ ? Encoding{codePageOfEntry_, &platform::CodePage::active()} : ofOtherText(); }

// Documents show a face such as "Arial CE" in the code page of its script, and any other one in the active code page.
Encoding Fonts::encodingOfEntry() const {
  const std::string_view face = entry_.name.substr(0, entry_.name.find_last_not_of(" ;") + 1);
  const platform::CodePage* const script = codePageOfCharSet(charSetOfFace(face));
  return {codePageOfEntry_ ? codePageOfEntry_
          : script         ? script
                           : codePage_,
          script ? script : &platform::CodePage::active(),
          repertoireOf(face.substr(std::min(face.find_first_not_of(' '), face.size())), entry_.charSet)};
}

}  // namespace richtext::rtf
