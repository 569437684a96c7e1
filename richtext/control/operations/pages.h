#pragma once
// The pages of a control's text: their margins and their paper, the width of the lines, and how many pages there are.

#include <optional>

#include "richtext/control/control.h"

namespace richtext::control {

// The margins that the engine lays its pages out with, which are those of the document except during a print and the preview. The setter
// keeps the left and top margin outside the unprintable border. It changes neither the caret nor the modified flag.
Margins engineMargins(const Control& control);
void setEngineMargins(Control& control, const Margins& margins);

// Gives a new text the margins that were set for the control.
void setMarginsOfNewText(Control& control);

// Says that the text came with margins of its own, which later settings of the control leave as they are.
void keepMarginsOfText(Control& control);

// Gives the text the margins that have been set for the control since, unless it came with margins of its own.
void updateMarginsOfText(Control& control);

// Makes the text as wide as the window, if lines are wrapped and the control does not keep its width. The caret stays.
void fitTextToWindow(Control& control);

// Makes up for a call of fitTextToWindow that came during the preview or while lines were not wrapped.
void fitTextIfDeferred(Control& control);

// Returns whether the document was written for landscape paper, unless the definition of a Vantile names an orientation.
bool isForLandscapePaper(const Control& control);

// Turns the paper of the printer for such a document while the object lives.
class DocumentOrientation {
 public:
  explicit DocumentOrientation(const Control& control);
  ~DocumentOrientation();
  DocumentOrientation(const DocumentOrientation&) = delete;

 private:
  const Window engine_;
  std::optional<PrinterChoice> formerChoice_{};
};

// The page that is being printed or previewed, counted from 1 over all rows. A print job maintains it while it runs.
struct PageProgress {
  int page = 0;
  int total = 0;
  bool isPrinting = false;
};

PageProgress& pageProgressOf(Control& control);

// These count the pages of all rows as if each had as many as the current one. During a print job they return its progress.
int pageCount(Control& control);
int pageNumber(Control& control);

// Returns the page of the caret within the current document, counted from 1.
int caretPage(Control& control);

}  // namespace richtext::control
