#pragma once
// What it takes to simulate a user reproducibly, besides the input functions of display.h: a clock that can be stopped, ways to reset
// the input state, and a listener for what a user would notice. Person, in the testing folder, is built on this.

#include <string>

#include "platform/window/window.h"

namespace platform {

// While the clock is stopped, time passes only in advanceClock and waitMessage, which jump ahead instead of sleeping.
void stopClock();
void startClock();

// Advances the stopped clock. Timers that expire on the way fire in order, and all messages are dispatched.
void advanceClock(unsigned milliseconds);

// Discards all waiting messages and input, and a pending postQuitMessage.
void clearQueue();

// Marks all keys and mouse buttons as released, without sending messages.
void releaseKeys();

// Prevents the next button press from forming a double click with the previous press.
void resetDoubleClick();

// Puts a top-level window and its pop-ups above all others, without activating it.
void bringToFront(Window topLevel);

// Ends a modal window that nobody is going to answer: it receives WM_CLOSE, and if it stays open, its loop ends with -1.
void closeUnanswered(Window modal);

// Describes a modal window that has ended.
struct ModalRecord {
  std::string caption;

  // The text of the first child that has one. For a message box that is the message.
  std::string text;

  // What runModal returned.
  Param result;

  // This is false if the window was ended by closeUnanswered.
  bool expected;
};

class FeedbackListener {
 public:
  virtual ~FeedbackListener() = default;
  virtual void modalEnded(const ModalRecord& record) = 0;
  virtual void beeped() = 0;
};

// Installs the listener, which must stay alive until it is replaced. Null removes it.
void setFeedbackListener(FeedbackListener* listener);

}  // namespace platform
