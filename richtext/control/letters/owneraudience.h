#pragma once
// The audience of a control that is the window of a rich text Vantile: the Vantile, and through it the Vantile's owner. It also stores
// what the user types into a field in the current row.

#include <functional>
#include <memory>

#include "richtext/control/control.h"

namespace richtext::control {

std::shared_ptr<Audience> makeOwnerAudience(Control& control);

// Records that a column has the item focus, without notifying the owner.
void setCurrentColumn(Control& control, int column);

// Returns whether the user is typing, also if he has lost his row. Somebody who has gone to another window, for example to press a button
// there, is not typing any more.
bool isTyping(Control& control);

// Returns whether the user is typing into a field of the current row, or will go on there when the window takes texts again.
bool isTypingIntoRow(Control& control);

// Whoever has the caret at a field may begin to type at any moment. While the object lives, he is regarded as typing into its row. If the
// row disappears meanwhile, the window refuses his keys as if he had begun.
class ExpectedTyping {
 public:
  explicit ExpectedTyping(Control& control);
  ~ExpectedTyping();
  ExpectedTyping(const ExpectedTyping&) = delete;

  // Returns the number that the row has now, or 0 if the user is not in a field or the row has disappeared.
  long row() const;

 private:
  Control& control_;
  bool isExpected_ = false;
};

// Notes that the user or the owner has left the field.
void stopTyping(Control& control);

// Notes that the user has moved the caret.
void noteChosenPlace(Control& control);

// Ends a text that the user is typing without storing it, because the program replaces the rows. If the text was stored before and the
// program returns to the record, the user goes on with it.
void interruptTyping(Control& control);

// Notes that the row into which the user is typing, or whose field he has just chosen, will not exist any more, whatever row is shown next.
void loseTypedRow(Control& control);

// Notes which row is shown. If it is another one than that into which the user is typing, the window refuses his keys until he moves the
// caret, or until the owner chooses a row or a field for him.
void noteShownRow(Control& control);

// Notes that the row has hidden the field that the caret held. As long as the caret stays where it is now, the window refuses the user's
// keys, because they are not for the text there.
void noteHiddenField(Control& control);

// Notes that the owner has chosen the current row. If the caret is at a field, the user goes on typing there.
void confirmCurrentRow(Control& control);

// Closes the edit of a field, if one is open, without storing its text in the row.
void discardFieldEdit(Control& control);

// Stores what the user is typing into a field, and runs `work`. The user goes on typing afterwards, unless the text has been refused or the
// field has changed. Returns false if the owner has not decided on the text yet.
bool storeFieldEdit(Control& control, const std::function<void()>& work = {});

}  // namespace richtext::control
