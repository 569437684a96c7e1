#pragma once
// Input events as they wait in the queue. An event has no target window yet: `dispatch` chooses the target and turns the event into
// messages, so that input which was typed ahead follows the focus. This header is private to platform/window.

#include <string>

#include "platform/window/messages.h"
#include "platform/window/queue.h"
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

// Modifier keys do nothing by themselves.
inline bool isModifierKey(int key) { return key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU; }

void dispatch(const KeyEvent& event);
void dispatch(const MouseEvent& event);
void dispatch(const WheelEvent& event);
void dispatch(const ActivateEvent& event);
void dispatch(const CharEvent& event);

// These return the message that an event would become if it were dispatched now. They send no messages, so a mouse event always counts as
// a single click or a movement in the client area of the window under the pointer.
Message preview(const KeyEvent& event);
Message preview(const CharEvent& event);
Message preview(const MouseEvent& event);
Message preview(const WheelEvent& event);

// These update the state of keys, buttons and pointer. That has to happen even for an event that is not dispatched.
void recordState(const KeyEvent& event);
void recordState(const MouseEvent& event);

// Puts the event at the front of the queue, so that a character directly follows its key.
void queueAtFront(const CharEvent& event);

}  // namespace platform
