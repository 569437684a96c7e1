#pragma once
// Collects what a reader finds into paragraphs. The Builder is the one place that checks runs against their text and indexes against their
// tables, so its result can be put into a document whatever the input was.

#include <cstdint>
#include <optional>
#include <string_view>

#include "richtext/formats/lines.h"
#include "richtext/model/document.h"

namespace richtext {

// A text that is ready to be inserted into a body, a header or a footer, with the tables that replace those of that document.
struct Section {
  Tables tables{};

  // It is never empty. The format of its last, open paragraph goes to the paragraph in which the inserted text ends.
  Fragment text = Fragment(1);

  // If these are set, the line in which the text ends gets these marks, and the mark of its paragraph this format.
  std::optional<Marks> lastMarks{};
  std::optional<CharFormat> lastMarkFormat{};

  // The first paragraph begins a page, so the text in front of it ends one.
  bool beginsPage = false;
};

class Builder {
 public:
  Builder(Tables initialTables, ParagraphFormat atCaret);

  // A reader adds fonts and colors before the runs that use them. An index beyond a table becomes 0.
  Tables tables;

  // Returns the index of a font, which is added if necessary. If the table is full, it returns 0 and sets `fontTableFull`.
  std::uint16_t addFont(const FontEntry& font);
  bool fontTableFull = false;

  // Adds a line, gives its format to the paragraph, and ends it if it is whole. Its runs are cut or stretched to its text, and an object
  // without a byte in the text is dropped.
  void add(const StoredLine& line);

  // Adds characters. Tabs get runs of their own; line ends are not recognized.
  void add(std::string_view text, CharFormat format, int runType = textRun);

  // Adds the run of a picture, a drawing or a field. A field gets its font without a script, because values are in the active code page.
  void add(Run object);

  // Turns the line break that was added last into the end of a paragraph. Does nothing if something else was added last.
  void endParagraphAtLineBreak();

  // Takes back the end of the last paragraph if nothing follows it, so that the text ends within that paragraph.
  void reopenLastParagraph();

  // Adds whole paragraphs before the one that is being built.
  void insertParagraphs(Fragment paragraphs);

  // `format` is that of the paragraph mark or line break. A wrap behind nothing is ignored.
  void endLine(End how, CharFormat format, Marks marks = {});

  // Returns the format of the paragraph that is being built. The next paragraph starts with a copy.
  ParagraphFormat& format() { return text_.back().format; }

  // Returns the marks of the line that was ended last, or null if there is none. The pointer is valid until something is added.
  Marks* lineBefore();

  // The same for the last line of the paragraph before the one that is being built.
  Marks* paragraphBefore();

  // Returns whether nothing has been added at all.
  bool isEmpty() const { return text_.size() == 1 && text_.front().bytes.empty(); }

  // Returns whether nothing has been added since the last line end.
  bool atLineStart() const;

  // Returns whether the paragraph that is being built is empty.
  bool isAtParagraphStart() const { return text_.back().bytes.empty(); }

  // Returns the format with 0 for each index that is beyond its table.
  CharFormat checked(CharFormat format) const;

  // The Builder cannot be used afterwards.
  Section finish();

 private:
  struct LineEnd {
    Marks marks{};
    CharFormat format{};
  };

  void addRun(std::string_view bytes, Run run);

  // Removes the line break or paragraph mark with which the last paragraph ends.
  LineEnd takeBackLineEnd();

  Fragment text_;

  // The end of the last paragraph, if it has been taken back.
  std::optional<LineEnd> lastEnd_;
};

}  // namespace richtext
