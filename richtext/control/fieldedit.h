#pragma once
// The input field in which the user is typing, and what becomes of it while a function works on the text.

#include <optional>

#include "richtext/control/control.h"

namespace richtext::control {

// Returns the pane in which the user is typing into a field. It need not be the active one.
std::optional<Pane> paneInFieldEdit(const Control& control);

// Ends that edit, if there is one, and refuses what the user types next. Returns false if it stays open.
bool closeFieldEdit(Control& control);

// While the object lives, a function may end the edit of a field, or take the caret away from one. What the user types next is refused
// then, unless the function has selected a place for them.
class FieldWatch {
 public:
  explicit FieldWatch(Control& control);
  ~FieldWatch();
  FieldWatch(const FieldWatch&) = delete;

 private:
  Control& control_;
  const Pane pane_;
  const int runType_;
  const bool wasEditing_;
  const bool refusedKeys_;
};

// While the object lives, all functions work on the text although the user is typing into an input field. Afterwards the typing goes on,
// unless the field or the caret has changed. The column of a Vantile gets the text only when the user leaves the field, because its owner
// checks it.
class FieldEditPause {
 public:
  explicit FieldEditPause(Control& control) : FieldEditPause(control, /*stores=*/!control.inVantile) {}
  FieldEditPause(Control& control, bool stores);
  ~FieldEditPause() { send(pane_, msg::resumeFieldEdit); }
  FieldEditPause(const FieldEditPause&) = delete;

 private:
  const FieldWatch watch_;
  Window pane_;
};

}  // namespace richtext::control
