#pragma once
// The steps that can be undone. A step holds what one Text::replace took out and where it put the new text, so undoing it is the same call
// with the two exchanged. The Editor records and applies the steps.

#include <deque>
#include <optional>
#include <vector>

#include "richtext/edit/selection.h"

namespace richtext {

// The command that made a step. The values up to `picture` are those that msg::undoKind returns.
enum class UndoKind {
  typed,
  deleted,
  broken,
  backspaced,
  joined,
  cut,
  inserted,
  erased,
  picture,

  // A tab counts as typed, but is always a step of its own.
  tab,

  // The edit is not recorded.
  none,
};

// The lines of several consecutive paragraphs.
using ParagraphLines = std::vector<std::vector<Line>>;

struct UndoStep {
  UndoKind kind = UndoKind::none;
  Range inserted{};
  Fragment removed{};
  Selection before{};

  // The lines of the touched paragraphs before and after the step. Breaking lines anew may move or merge their marks, which reversing the
  // edit would not repair, so undo puts the former lines back, unless something else has changed the lines since.
  ParagraphLines linesBefore{};
  ParagraphLines linesAfter{};

  // What the line and the paragraph behind the inserted text had before the step amended them.
  std::optional<Marks> marksBehind{};
  std::optional<ParagraphFormat> formatBehind{};
};

class UndoList {
 public:
  static constexpr int defaultDepth = 10;

  // Adds a step, and drops the oldest one if there are more than depth().
  void push(UndoStep step);

  // Removes and returns the newest step. The list must not be empty.
  UndoStep pop();

  // Returns a step, counting from 0 for the newest, or null if there are not that many.
  UndoStep* at(int index);

  bool empty() const { return steps_.empty(); }
  void clear() { steps_.clear(); }

  // Drops the older steps. If the newest one has put text in the place of what the step before it took out, both are kept, so that the
  // replaced text can be brought back.
  void keepNewest();

  // The depth is at least 1.
  int depth() const { return depth_; }
  void setDepth(int depth);

 private:
  void trimTo(int count);

  std::deque<UndoStep> steps_;
  int depth_ = defaultDepth;
};

}  // namespace richtext
