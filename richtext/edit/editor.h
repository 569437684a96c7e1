#pragma once
// A document that is being edited: its text, the selection, and the steps that can be undone. The editing commands of this module are
// functions that take an Editor. They need no window and call no foreign code; the window shows their result afterwards
// (window/view/settle.h).
//
// Change the text only through the functions of the Editor, which keep the selection and the undo steps valid.

#include <functional>

#include "richtext/edit/selection.h"
#include "richtext/edit/undo.h"
#include "richtext/layout/fit.h"
#include "richtext/model/document.h"

namespace richtext {

// What a command did. The window beeps if it was refused.
enum class Outcome { done, nothing, refused };

// The details of a caret move.
struct Placement {
  // The number of columns beyond the end of the line. It counts only if the position is that end.
  int beyond = 0;

  // If a picture or a visible field follows the position, the caret takes hold of it.
  bool takesObject = false;

  // The anchor stays, or is set where the caret was. Otherwise the selection is dropped.
  bool extends = false;
};

struct LineRange {
  LineView first;
  LineView last;
};

class Editor {
 public:
  explicit Editor(const Options& initialOptions = {}, Tables tables = newTables());

  Options options;
  Document document;
  UndoList undoList;

  // Every edit sets this flag; breaking the lines anew does not.
  bool modified = false;

  const Text& text() const { return document.text; }

  // Starts over with another document: the caret is at its start, and it is unmodified and has no undo steps.
  void reset(Document other);

  // ---- The caret and the selection

  const Selection& selection() const { return selection_; }
  bool hasSelection() const { return selection_.anchor.has_value(); }

  // A read-only document has neither a caret nor a selection, unless Options::caretWhileReadOnly is on.
  bool allowsSelection() const { return !options.readOnly || options.caretWhileReadOnly; }

  LineView caretLine() const { return text().lineOf(selection_.caret); }

  // Returns the lines that the selection touches, or the caret's line. A line at whose start the selection ends is left out.
  LineRange selectedLines() const;

  // Returns the format of the caret's paragraph. With a selection, it is that of the first or last selected one, where the caret is.
  const ParagraphFormat& paragraphFormat() const;

  // The column includes those beyond the end of the line.
  LinePosition caretPlace() const;

  // Returns the place before the byte that messages mean by "at the caret": the one that follows the caret, or at the end of a line the
  // one that precedes it. The end of the text does not count as the end of a line.
  Position byteAtCaret() const;

  // Returns the run of the picture or field that the caret holds, or null. It is valid until the text changes.
  const Run* heldObject() const;

  // Returns the type of the held object, or else fillInRun inside a fill-in stretch, or else textRun.
  int runTypeAtCaret() const;

  // These move the caret and read the typing format at the new place. The second accepts a column beyond the end of any line but the last.
  void moveCaret(Position caret, Placement placement = {});
  void moveCaret(LinePosition place, Placement placement = {});

  // Selects the text between two positions. If they are equal, nothing is selected.
  void select(Position anchor, Position caret);

  // The caret and the typing format stay.
  void dropSelection() { selection_.anchor.reset(); }

  // Puts back a selection that was saved earlier. It is brought into the text if that has become shorter.
  void restore(const Selection& saved);

  // The typing format is set, or taken from the text at the caret.
  void setTyping(CharFormat format) { selection_.typing = format; }
  void readTypingFormat() { selection_.typing = formatAtCaret(); }

  // Gives the typing format a font that shows the active code page. Call this before inserting what the user types or pastes, because a
  // font for another script would show other letters.
  void chooseFontForActiveCodePage();

  // ---- Edits

  // Replaces a range, records the step, and puts the caret behind the new text, whose range is returned. Characters that are `typed` one
  // after the other on a line form one step. An edit of the kind `none` drops all steps, unless it leaves every offset as it was.
  Range change(Range range, Fragment fragment, UndoKind kind);

  // Inserts at the caret, as `change` does. If the caret is beyond the end of its line, blanks fill the gap first.
  Range insert(Fragment fragment, UndoKind kind);

  // These complete the `change` that was just made: they change the caret's line or paragraph, and undoing that step changes it back.
  void amendCaretLine(const std::function<void(Marks&)>& change);
  void amendCaretParagraph(const std::function<void(ParagraphFormat&)>& change);

  // Changes formats, marks or objects in the paragraphs from `first` to `last`; see Text::alter. This is an edit, but no undo step.
  void alter(int first, int last, const std::function<void(Paragraph&)>& change);

  // Changes the marks of the lines from `first` to `last` without breaking them anew. It does not set `modified`.
  void changeMarks(int first, int last, const std::function<void(Marks&)>& change);

  // Fits all paragraphs again, after the page, a field's value or an option has changed. It does not set `modified`.
  void refit(const Fit& fit);
  void refit() { refit(fitFor(document, options)); }

  // Fits one paragraph again, after `change`, which may be empty, has altered its objects or marks. It neither sets `modified` nor drops
  // undo steps.
  void refitParagraph(int index, const std::function<void(Paragraph&)>& change = {});

  // Calls `convert` for all paragraphs, including those that undo would bring back, after the unit or the printer's resolution has changed.
  // The lines are not broken anew.
  void convertParagraphs(const std::function<void(Paragraph&)>& convert);

  // Reverses the newest step and restores the selection from before it. Returns false if there is no step.
  bool undo();

  // Replaces all steps that are recorded between these two calls by a single one, however many they are.
  void beginLargeStep();
  void endLargeStep();

  // Counts the edits, including those that undo makes.
  long editCount() const { return editCount_; }

 private:
  struct LargeStep {
    Text before{};
    Selection selection{};
    UndoList olderSteps{};
  };

  void record(UndoStep step, int line);
  void revertAmendments(const UndoStep& step);
  void noteEdit();
  void keepSelectionInText();
  bool canHoldObject(Position position) const;

  // Returns the format of the selected character next to the caret, or else that in which text continues there.
  CharFormat formatAtCaret() const;

  Selection selection_{};
  long editCount_ = 0;
  std::optional<LargeStep> largeStep_{};
};

}  // namespace richtext
