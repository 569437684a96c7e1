#pragma once
// The fonts of an RTF text. They decide what its bytes stand for.

#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/text/codepage.h"
#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

// What the bytes of a font stand for: letters, the Greek letters and signs of Symbol, the pictures of Wingdings, or what only the font
// knows, such as the bars of a bar code.
enum class Repertoire { letters, symbol, wingdings, unknown };

// Returns the face that a font has in documents. A font with the character set of another script has the face for that script, such as
// "Arial CE" for Arial, and so keeps all its letters.
std::string faceOf(const FontName& font);

// Returns the code page in which documents show the text of a face.
const platform::CodePage& codePageOfFace(std::string_view face);

// Texts are converted from the code page of the file to that in which the document shows them.
struct Encoding {
  const platform::CodePage* source = &platform::CodePage::active();
  const platform::CodePage* target = source;
  Repertoire repertoire = Repertoire::letters;
};

class Fonts {
 public:
  // Sets the code page of the texts whose font determines none. Until then it is the active one. A number that RTF does not use is ignored.
  void setCodePage(int number);

  // Sets the font of text after \plain.
  void setDefault(int number) { defaultFont_ = number; }
  int defaultFont() const { return defaultFont_; }

  // ---- The entry of the font table that is being read

  void setNumber(int number) { entry_.number = number; }
  void setFamily(Family family) { entry_.family = family; }
  void setCharSet(int charSet);

  // Adds the entry to the table and begins another one. The result refers to `name`.
  FontName finishEntry(std::string_view name);

  // ---- Encodings

  Encoding ofText(int font) const;

  // Returns the encoding of the name of the entry that is being read.
  Encoding ofEntryName() const;

  // Returns the encoding of texts that have no font.
  Encoding ofOtherText() const { return {codePage_, &platform::CodePage::active()}; }

 private:
  Encoding encodingOfEntry() const;

  const platform::CodePage* codePage_ = &platform::CodePage::active();
  int defaultFont_ = CharState().font;
  FontName entry_{};

  // Null if the character set of the entry determines none.
  const platform::CodePage* codePageOfEntry_ = nullptr;

  std::unordered_map<int, Encoding> encodings_{};
};

}  // namespace richtext::rtf
