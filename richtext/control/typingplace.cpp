#include "richtext/control/typingplace.h"

#include "platform/window/input.h"

namespace richtext::control {

void TypingPlace::userChoosesPlace() {
  refusesKeys_ = false;
  isTyping_ = false;
}

void TypingPlace::ownerMovesUser() { refusesKeys_ = isTyping_ && !platform::isAnsweringInput(); }

}  // namespace richtext::control
