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
  // Continues the newest step if that has typed what stands directly before.
  typed,

  deleted,
  broken,
  backspaced,
  joined,
  cut,

  // The window asks its parent before it undoes such a step, because that deletes what has been inserted.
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

  // The same command has made the step before this one, as when a typed character replaces the selection. Both are undone together.
  bool joinsOlder = false;
};

class UndoList {
 public:
  static constexpr int defaultDepth = 10;

  // Adds a step, and drops the oldest ones if there are more than depth(). Steps that are undone together count as one.
  void push(UndoStep step);

  // Removes and returns the newest step. The list must not be empty.
  UndoStep pop();

  // Returns a step, counting from 0 for the newest, or null if there are not that many.
  UndoStep* at(int index);

  bool empty() const { return steps_.empty(); }
  void clear() { steps_.clear(); }

  // Drops all steps but the newest and those that are undone together with it.
  void keepNewest() { trimTo(1); }

  // The depth is at least 1.
  int depth() const { return depth_; }
  void setDepth(int depth);

 private:
  friend class JoinedSteps;
  enum class Joining { off, fromNextStep, on };

  void trimTo(int count);

  std::deque<UndoStep> steps_;
  int depth_ = defaultDepth;
  Joining joining_ = Joining::off;
};

// The steps that are recorded during the lifetime of this object are undone together. Such objects can be nested.
class JoinedSteps {
 public:
  explicit JoinedSteps(UndoList& steps);
  ~JoinedSteps();
  JoinedSteps(const JoinedSteps&) = delete;
  JoinedSteps& operator=(const JoinedSteps&) = delete;

 private:
  UndoList& steps_;
  const UndoList::Joining outer_;
};

}  // namespace richtext
