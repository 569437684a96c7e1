#pragma once
// Decides whether a control refuses keys. What the user types is meant for the place of the caret. If a function moves the caret away or
// ends the edit of a field, the rest of the text must not end up elsewhere, so keys are refused until the user chooses another place, or a
// function selects one.

namespace richtext::control {

class TypingPlace {
 public:
  // Only the control of a Vantile refuses keys.
  explicit TypingPlace(bool isInVantile = false) : canRefuse_(isInVantile) {}

  bool refusesKeys() const { return refusesKeys_; }

  // ---- What the user does

  // The user has clicked, or has pressed a key that moves the caret.
  void userChoosesPlace();

  // The user has typed a character, or has pressed a key that ends the text.
  void userTypes() { isTyping_ = true; }
  void userEndsText() { isTyping_ = false; }

  // ---- What functions do

  // A function has selected the place where the user is to go on.
  void functionSelectsPlace() { refusesKeys_ = false; }

  // A function has ended the edit of a field, has taken the caret away from one, or shows another row there.
  void functionRemovesPlace() { refusesKeys_ = canRefuse_; }

  // The place has turned out to be as it was. Keys are refused only if they were before it was taken away.
  void functionRestoresPlace(bool refusedKeysBefore) { refusesKeys_ = refusesKeys_ && refusedKeysBefore; }

  // The owner has moved the caret to a field. In the middle of a text the rest of it is refused, unless a key or a click of the user has
  // caused the move.
  void ownerMovesUser();

 private:
  bool canRefuse_;
  bool refusesKeys_ = false;

  // The user has typed a character, and has neither clicked since nor pressed a key that ends the text.
  bool isTyping_ = false;
};

}  // namespace richtext::control
