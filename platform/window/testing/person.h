#pragma once
// Plays the person at the machine

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/window.h"

namespace platform {

class Person {
 public:
  Person();   // stops the clock; it goes on in wait() and waitMessage() only
  ~Person();  // destroys all windows
  void type(std::string_view text);
  void press(int key, int held = 0);  // held: MK_SHIFT, MK_CONTROL, MK_ALT
  void moveTo(Window, Point client);
  void mouseButton(bool down, int button = VK_LBUTTON);
  void click(Window, Point client, int button = VK_LBUTTON, int held = 0);
  void doubleClick(Window, Point client);
  void drag(Window, Point from, Point to, int held = 0);
  void wheel(Window, Point client, int notches);
  void wait(unsigned milliseconds);    // timers that fall due on the way fire in order
  void answer(int id);                 // what to press in the next modal window
  void onNextModal(ModalHandler act);  // or what to do in it

  struct ModalRecord {
    std::string caption, text;
    Param result;
    bool expected;
  };
  std::vector<ModalRecord> modals;  // every modal window that ended
  int beeps = 0;

 private:
  std::deque<ModalHandler> told_;
};

}  // namespace platform
