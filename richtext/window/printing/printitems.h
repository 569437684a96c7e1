#pragma once
// Turns a document into the stream of items from which its pages are printed: one for each run of a line, one for the end of the line, and
// one for the end of a page. Foreign code may change the document between two items; the stream then goes on at the same line number.

#include <optional>
#include <vector>

#include "richtext/layout/pages.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/engine.h"

namespace richtext {

class PrintItems {
 public:
  // `body` is the rectangle that the text fills on each page, in printer pixels.
  PrintItems(Engine& engine, const Rect& body);

  // The new height counts from the next page that is begun.
  void setBody(const Rect& body) { body_ = body; }

  // Passes over the pages before this one without making their items. It must be called before `next`.
  void skipToPage(int page);

  // Advances to the next item and returns it, or null at the end of the document.
  const PrintItem* next();

  // Returns the item that `next` returned last.
  const PrintItem* current() const { return item_ ? &*item_ : nullptr; }

  // Returns the page of the current item, counted from 1.
  int page() const { return page_; }

  // Returns the line that is being printed, and the number of its characters that are done.
  const LinePosition& position() const { return position_; }

  // Draws the pictures that lie behind the text of the page that begins here. `sheet` is the corner of the sheet.
  void drawPicturesBehindPage(Dc& dc, Point sheet) const;

  // Draws the current item, if it is one that can be seen.
  void draw(Dc& dc);

  // Whether some of what was drawn on a printer lies beyond the area that it can reach.
  bool isIncomplete() const { return isIncomplete_; }

  // Sends the notification printLine for the line that is being printed.
  void describeLine();

 private:
  bool isAtEnd() const;
  PageStart findNextPage();
  bool dividesLine() const { return nextPage_ && nextPage_->line == position_.line && nextPage_->done > 0; }
  void loadLine();
  void advanceLine();
  std::optional<PrintItem> compose();
  PrintItem pieceItem(const Piece& piece) const;
  PrintItem endItem(PrintItem::Kind kind, int height) const;

  Engine& engine_;
  Rect body_;

  // Lines that are added while the document is printed are left out.
  int lineCount_;

  int page_ = 1;
  LinePosition position_{};
  int y_ = 0;

  // The height of the current line that is on earlier pages.
  int lineDone_ = 0;

  // Where the next page begins. It is found when a page is begun.
  std::optional<PageStart> nextPage_{};

  // The runs of the current line, as of `piecesVersion_` of the text, and how many of them have become items.
  std::vector<Piece> pieces_{};
  std::optional<long> piecesVersion_{};
  int baseline_ = 0;
  std::size_t piecesDone_ = 0;

  std::optional<PrintItem> item_{};
  bool isIncomplete_ = false;
};

// Prints the pictures that lie behind the text of a header or a footer.
void printPicturesBehindText(Dc& dc, const Editor& editor, Point sheet);

// Prints a header or a footer, which has no pages: all its lines follow each other from `corner` down, whatever page breaks they have.
// Returns false if some of it lies beyond the area that the printer can reach.
bool printAllLines(Dc& dc, const Editor& editor, Point corner);

}  // namespace richtext
