#pragma once
// Lays a window, its header and its footer out for paper: on the printer's sheet, with the margins of the document, whatever the width of
// the window. Counting pages, the preview and printing all happen in this layout, so they agree. The document's own page is put back
// afterwards, and is what files are saved with meanwhile.

#include <memory>
#include <optional>
#include <vector>

#include "richtext/window/engine.h"

namespace richtext {

// Begins that layout, or changes its margins. The chosen margins replace those of the document, and all stay within the printable area.
// Without them, a document that names no sheet of its own has exactly its text area.
void layOutForPaper(Engine& engine, const std::optional<PaperMargins>& chosen = {});

// Puts the former layout back. Margins that the user has changed in the preview become those of the document.
void layOutForScreen(Engine& engine);

// Adapts the page of a window to another printer. The fonts and the lines are left to the caller.
void changePrinter(Engine& engine, const PrinterPage& printer);

// Returns the page of the document, which is not that of its layout while it is laid out for paper.
PageSetup documentPageOf(Engine& engine);

// Gives the window, its header and its footer the pages of the document while the object lives, so that they can be saved. The lines stay.
class DocumentPages {
 public:
  explicit DocumentPages(const Engine& engine);
  ~DocumentPages();
  DocumentPages(const DocumentPages&) = delete;

 private:
  struct Replaced {
    std::shared_ptr<Engine> engine;
    PageSetup layout;
  };

  std::vector<Replaced> replaced_;
};

// A new document has no layout to go back to.
void resetPaperLayout(Engine& engine);

// Makes the lines as wide as the window as soon as the document is no longer laid out for paper. Returns false if it is not.
bool followWindowLater(Engine& engine, Length windowWidth);

// Lays the document out for paper while the object lives, unless it is already.
class PaperLayout {
 public:
  explicit PaperLayout(Engine& engine, const std::optional<PaperMargins>& chosen = {});
  ~PaperLayout();
  PaperLayout(const PaperLayout&) = delete;

  // Whether the lines end elsewhere while the object lives.
  bool changesLines() const { return textVersion_ != engine_.editor.text().version(); }

 private:
  Engine& engine_;
  const long textVersion_;
  const bool begins_;
};

}  // namespace richtext
