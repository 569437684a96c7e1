#pragma once
// A simulated user for tests. Each action queues the same input events as a real keyboard or mouse, and then dispatches messages until
// all its effects have taken place. No screen is needed, and no real time passes.
//
//   Person person;
//   person.answer(IDOK);  // This is for the message box that the next lines provoke.
//   person.type("12a");
//   person.press(VK_TAB);
//   EXPECT_EQ(person.modals.at(0).text, "...");

#include <deque>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/simulation.h"
#include "platform/window/window.h"

namespace platform {

// Points are in the client area of the given window. `modifiers` combines MK_SHIFT, MK_CONTROL and MK_ALT.
class Person : private FeedbackListener {
 public:
  // Stops the clock, which from then on advances only in wait and waitMessage. Only one Person may exist at a time.
  Person();

  // Destroys all windows and restarts the clock.
  ~Person() override;

  // Presses and releases a key for each byte. "\t", "\b" and "\r" stand for Tab, Backspace and Enter.
  void type(std::string_view text);

  // Presses and releases a key, given by its virtual key code.
  void press(int key, int modifiers = 0);

  void moveTo(Window window, Point point);

  // Presses or releases a mouse button where the pointer is.
  void mouseButton(bool down, int button = VK_LBUTTON);

  // Two calls of click are always two single clicks.
  void click(Window window, Point point, int button = VK_LBUTTON, int modifiers = 0);
  void doubleClick(Window window, Point point);

  // Drags with the left button, in two movements.
  void drag(Window window, Point from, Point to, int modifiers = 0);

  // Positive notches scroll towards the beginning.
  void wheel(Window window, Point point, int notches);

  // Advances the clock; timers that expire on the way fire in order. With 0 it just dispatches what is waiting.
  void wait(unsigned milliseconds);

  // Each of these plans the reaction to one future modal window: pressing the button `id`, or running `action` once the window is open.
  // A modal window for which nothing is planned is closed and recorded as unexpected.
  void answer(int id);
  void onNextModal(ModalHandler action);

  // All modal windows that have ended, in that order.
  std::vector<ModalRecord> modals;

  // The number of calls of messageBeep.
  int beeps = 0;

 private:
  void reactToModal(Window modal);
  void modalEnded(const ModalRecord& record) override { modals.push_back(record); }
  void beeped() override { beeps++; }

  std::deque<ModalHandler> plannedActions_;
};

}  // namespace platform
