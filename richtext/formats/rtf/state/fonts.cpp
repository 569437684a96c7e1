#include "richtext/formats/rtf/state/fonts.h"

#include <algorithm>
#include <utility>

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

std::string faceOf(const FontName& font) {
  constexpr std::size_t maxLength = 32;
  std::string_view name = font.name.substr(0, font.name.find_last_not_of(" ;") + 1);
  name.remove_prefix(std::min(name.find_first_not_of(' '), name.size()));
  const std::string face(name.size() > maxLength ? name.substr(0, mbcs::charStart(name, maxLength)) : name);

  const std::string faceForScript = faceForCharSet(face, font.charSet);
  const platform::CodePage& codePage = codePageOfFace(faceForScript);
  const bool isForOtherScript = charSetOfFace(faceForScript) == font.charSet && codePage.number() != platform::CodePage::active().number();
  return isForOtherScript && faceForScript.size() <= maxLength ? faceForScript : face;
}

const platform::CodePage& codePageOfFace(std::string_view face) {
  const platform::CodePage* const codePage = codePageOfCharSet(charSetOfFace(face));
  return codePage ? *codePage : platform::CodePage::active();
}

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

Encoding Fonts::encodingOfEntry() const {
  const std::string face = faceOf(entry_);
  const platform::CodePage* const target = &codePageOfFace(face);
  const platform::CodePage* const source = charSetOfFace(face) == defaultCharSet ? codePage_ : target;
  return {codePageOfEntry_ ? codePageOfEntry_ : source, target, repertoireOf(face, entry_.charSet)};
}

}  // namespace richtext::rtf
