#pragma once
// A document for tests that need no window. Its default font is Courier New of 10 points, in which every character is 50 printer pixels and
// 8 screen pixels wide. Its text area is 1000 printer pixels (160 screen pixels) wide, so a line holds 19 characters and a hanging blank.

#include <string>
#include <string_view>
#include <vector>

#include "richtext/layout/fit.h"

namespace richtext {

class TestDocument {
 public:
  // The text is read as by `fragmentOf`.
  explicit TestDocument(std::string_view text = {}, ParagraphFormat format = {});

  // In `text`, "\n" ends a paragraph and "\v" is a line break.
  static Fragment fragmentOf(std::string_view text, CharFormat format = {}, const ParagraphFormat& paragraphFormat = {});

  Text& text() { return document.text; }
  LineView line(int number) const { return document.text.line(number); }
  Fit fit() const { return fitFor(document, options); }

  Change replace(Range range, Fragment fragment) { return text().replace(range, std::move(fragment), fit()); }
  Change insert(Position position, std::string_view text) { return replace({position, position}, fragmentOf(text)); }

  // These add to the end of the text. A field also gets an entry in the field table.
  void add(Fragment fragment) { replace({text().end(), text().end()}, std::move(fragment)); }
  void add(std::string_view text, CharFormat format = {});
  void addField(int id, Field field, std::string value, CharFormat format = {});
  void addPicture(Box box);

  // Returns the format with a font, which is added to the table if necessary.
  CharFormat format(std::string face, int points, int style = 0);

  void setMarks(int line, Marks marks);

  // Returns the text of each line. A field appears as "F" and a picture as "P".
  std::vector<std::string> lines() const;

  Options options{.decimalSeparator = '.'};
  Document document;
};

// Returns a paragraph format with these stops and indents, of which only `device` and `kind` need to be set.
ParagraphFormat formatWithTabs(TabList tabs, Alignment alignment = Alignment::left);

}  // namespace richtext
