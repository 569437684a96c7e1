#pragma once
// The part of an import that goes into one document: the body, the header or the footer. It translates the fonts, colors and lengths of RTF
// into those of that document. importer.h decides which reports reach it.

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "richtext/formats/builder.h"
#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

// In twips. The defaults are those of RTF.
struct Paper {
  int width = 12240;
  int height = 15840;
  int left = 1800;
  int right = 1800;
  int top = 1440;
  int bottom = 1440;

  // The distances of the header and the footer from the edges, if the text names them.
  std::optional<int> header{};
  std::optional<int> footer{};

  // The text names at least one of the lengths above.
  bool isNamed = false;
};

class SectionImport {
 public:
  // `typing` is the format at the caret. With `continuesParagraph`, there is text in front of the caret in its paragraph.
  SectionImport(Section start, CharFormat typing, bool continuesParagraph = false);

  Tables& tables() { return builder_.tables; }
  bool isFontTableFull() const { return builder_.fontTableFull; }
  bool isEmpty() const { return builder_.isEmpty(); }
  bool atLineStart() const { return builder_.atLineStart(); }

  // The paragraphs of a table's cells have no lines of their own.
  bool mayBeginParagraph() const { return atLineStart() || isInCell_ || isWithinRow_; }

  // ---- The tables and the page

  void beginFontTable();
  void addFont(const FontName& font);

  // Returns the number of a font, or nullopt if the file does not list it.
  std::optional<int> fontNumber(std::string_view face) const;

  // Returns the code page in which the text of a font is shown.
  const platform::CodePage& codePageOf(int font) const;

  void addColor(const ColorEntry& entry);
  void setDefaultTab(int twips);
  void setPaper(Paper paper);

  // Lets the header or the footer begin in the margin.
  void useMargin(Length PageSetup::*room, int twips);

  // ---- The paragraph

  void resetParagraph();
  void setAlignment(Alignment alignment);
  void setSpacing(int twips);

  // Each paragraph begins a page until resetParagraph.
  void beginPage();

  void setNextTabKind(TabStop::Kind kind) { nextTabKind_ = kind; }

  // A stop at a place that is taken is left out.
  void addTab(int twips);

  // Takes the report leftIndent, rightIndent, firstIndent or frameWidth.
  void setIndent(Report report, int twips);

  // ---- The content

  // Makes the run's format the current one, in which the following functions add their content.
  void setFormat(const CharState& run);
  void setPlainFormat(int defaultFont);

  // CR or CR LF ends a paragraph.
  void addText(std::string_view text);

  void addObject(Object object, int runType);
  void addPicture(const PictureData& data, bool isBehindPage);
  void endLine(End how);
  void breakPage();

  // ---- Tables. Each row becomes a paragraph in the format of its first cell, with blanks between the cells.

  // The paragraph belongs to a cell.
  void enterCell() { isInCell_ = true; }
  void endCell();
  void endRow();

  // A cell of the row has ended, so that the format of further ones does not count.
  bool isWithinRow() const { return isWithinRow_; }

  // ---- Boxes. The text of one stands in paragraphs of its own, before the paragraph at which the box is anchored if that has no text yet,
  // or else behind it.

  // Returns an empty section for the text of a box, with the same fonts and colors.
  SectionImport frame();

  void addFrame(SectionImport frame);

  // The text ends with its last paragraph, even if that has an end of its own.
  void endWithParagraph() { builder_.reopenLastParagraph(); }

  Section finish();

 private:
  // A font is made from an entry of the RTF font table, or else from the font that is current.
  struct FontKey {
    bool isListed = false;
    int source = 0;
    int size = 0;
    std::uint8_t style = 0;

    auto operator<=>(const FontKey&) const = default;
  };

  const PageSetup& page() const { return builder_.tables.page; }
  int unitsOf(int twips) const;
  std::uint16_t fontFor(int number, int halfPoints, std::uint8_t style);
  std::uint8_t colorFor(int number) const;
  void storeTabs();
  void finishLine(End how);
  void continueCell();
  void placePageBreak(End how);
  void placeBreakBeforeParagraph();
  void placeFrames();
  void endPageAtCaret();

  Builder builder_;
  const ParagraphFormat formatAtCaret_;
  const bool continuesParagraph_;
  CharFormat format_;

  // The format of what was added last.
  CharFormat lastFormat_;

  // It is nullopt until a font table begins.
  std::optional<std::unordered_map<int, platform::LogFont>> listedFonts_;
  std::map<FontKey, std::uint16_t> fontCache_;

  // The index in the document's table for each color number.
  std::vector<std::uint8_t> colorIndexes_;

  // The paragraph's stops as the text gives them. An indent may be negative for a while, until the next word corrects it.
  TabList tabs_;
  bool tabsChanged_ = false;
  TabStop::Kind nextTabKind_ = TabStop::left;

  // The second says that the current paragraph is one of them even if it has no text.
  bool beginsPage_ = false;
  bool namesPageBreak_ = false;

  // The text begins with a page break, but is not inserted within a paragraph.
  bool textBeginsPage_ = false;

  // The paragraphs of boxes that are anchored at the current paragraph.
  Fragment frames_;

  bool isInCell_ = false;
  bool isWithinRow_ = false;
  bool followsRow_ = false;

  // A paragraph has ended that may be the last one of its cell, and then does not end the line.
  bool endsCellParagraph_ = false;

  // A page break stands behind text of the current line. What follows it decides how that line ends.
  bool hasPendingPageBreak_ = false;
};

}  // namespace richtext::rtf
