#pragma once
// Input events as they wait in the queue. An event has no target window yet: `dispatch` chooses the target and turns the event into
// messages, so that input which was typed ahead follows the focus. This header is private to platform/window.

#include <string>

#include "platform/window/window.h"

namespace platform {

// The members of these events are the arguments of the input functions in display.h.
struct KeyEvent {
  int key;
  bool down;
  std::string characters;
};

struct MouseEvent {
  Point screen;
  int button;
  bool down;
};

struct WheelEvent {
  int notches;
};

struct ActivateEvent {
  Window topLevel;
};

// One byte of the text that a key produced. Dispatching the KeyEvent queues it.
struct CharEvent {
  int character;
};

void dispatch(const KeyEvent& event);
void dispatch(const MouseEvent& event);
void dispatch(const WheelEvent& event);
void dispatch(const ActivateEvent& event);
void dispatch(const CharEvent& event);

// Puts the event at the front of the queue, so that a character directly follows its key.
void queueAtFront(const CharEvent& event);

}  // namespace platform
