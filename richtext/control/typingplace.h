#pragma once
// Decides whether keys are refused. What a user types is meant for the place where he is. If a function takes him away from it, the rest of
// his text must not end up elsewhere, so his keys are refused until he goes to another place, or until a function selects one for him.

namespace richtext::control {

class TypingPlace {
 public:
  // Only the control of a Vantile refuses keys.
  explicit TypingPlace(bool isInVantile = false) : canRefuse_(isInVantile) {}

  bool refusesKeys() const { return refusesKeys_; }

  // ---- What the user does

  // He has clicked, or has pressed a key that moves the caret.
  void userChooses();

  // He has typed a character of his text, or has pressed a key that ends it.
  void userTypes() { isTyping_ = true; }
  void userEndsText() { isTyping_ = false; }

  // ---- What functions do

  // A function has selected the place where the user is to go on.
  void functionSelects() { refusesKeys_ = false; }

  // A function has ended the edit of a field, has taken the caret away from one, or shows another row there.
  void functionTakesAway() { refusesKeys_ = canRefuse_; }

  // The place has turned out to be as it was. Keys are refused only if they were before it was taken away.
  void functionGivesBack(bool refusedKeysBefore) { refusesKeys_ = refusesKeys_ && refusedKeysBefore; }

  // The owner has taken the user to a field. If he was in the middle of a text, the rest of it is refused, unless his own key or click has
  // led him there.
  void ownerMovesUser();

 private:
  bool canRefuse_;
  bool refusesKeys_ = false;

  // The user has typed a character, and has neither clicked since nor pressed a key that ends his text.
  bool isTyping_ = false;
};

}  // namespace richtext::control
