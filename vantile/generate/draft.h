#pragma once
// The text of a definition while it is being generated, together with the measures of its two fonts and the names that it has used.
// Programs compare generated texts with stored ones, so every blank in them is deliberate.

#include <string>
#include <string_view>

#include "vantile/generate/field.h"
#include "vantile/generate/request.h"

namespace vn::generator {

// These mark how a value is appended: between double quotes and with escapes; as a bare word, but quoted if it is not a single word and
// could add attributes; and as "yes" or "no".
struct Quoted {
  std::string_view text;
};
struct Name {
  std::string_view text;
};
struct YesNo {
  bool value;
};

// The place of an object in the units of the definition. It is appended as its four attributes and a blank.
struct Place {
  long x = 0;
  long y = 0;
  long height = 0;
  long width = 0;
};

// A font as the screen shows it. The measures are pixels.
struct MeasuredFont {
  platform::LogFont description{};
  platform::Font font{};
  int lineHeight = 0;
  int averageWidth = 0;
  int points = 0;
};

class Draft {
 public:
  // The style and the description must outlive the draft.
  Draft(const Style& chosenStyle, const Description& givenDescription, const Fields& fields);

  const Style& style;

  // It is empty if the fields are described.
  const Description& description;

  const MeasuredFont columnFont;
  const MeasuredFont textFont;

  Draft& operator<<(std::string_view text);
  Draft& operator<<(long number);
  Draft& operator<<(Quoted quoted);
  Draft& operator<<(Name name);
  Draft& operator<<(YesNo flag) { return *this << (flag.value ? "yes" : "no"); }
  Draft& operator<<(const Place& place);

  // Returns the text, and leaves the draft empty.
  std::string takeText() { return std::move(text_); }

  // ---- Measures in the units of the definition

  // A CR ends a line.
  platform::Size sizeOf(std::string_view text, const MeasuredFont& font) const;
  int textWidth(std::string_view text) const { return sizeOf(text, textFont).cx; }
  int textHeight(int lines) const { return style.unitsY(long(textFont.lineHeight) * lines); }

  // The height of a column object that has none of its own.
  int rowHeight() const;

  int widthOf(const Field& field) const;
  int heightOf(const Field& field) const { return field.height > 0 ? field.height : rowHeight(); }

  // ---- Names

  // Returns the name, or a numbered form of it if it is in use already.
  std::string claimName(const std::string& name, NameOf what);

  // Appends the name of an object of a described field. `pass` counts the rows side by side from 0. A column object whose name is in use
  // by its table column gets none, because the compiler gives it that one.
  void writeName(const Field& field, NameOf what, int pass);

 private:
  std::string text_;
  UsedNames names_;
  bool areFieldsDescribed_;
};

// These append the first and the last statement of the definition.
void writeOpening(Draft& draft);
void writeClosing(Draft& draft);

}  // namespace vn::generator
