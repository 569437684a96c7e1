#include "platform/window/testing/person.h"

#include <string>
#include <utility>

#include "platform/window/display.h"
#include "platform/window/input.h"

namespace platform {
namespace {

// Queues the presses of the modifier keys, the events of `gesture`, and the releases. Then it dispatches all of them.
// Queuing everything first matters for a handler that runs its own message loop, such as a drag: it finds the rest already waiting.
template <class Gesture>
void perform(int modifiers, Gesture gesture) {
  const auto queueModifiers = [modifiers](bool down) {
    if (modifiers & MK_SHIFT) keyInput(VK_SHIFT, down);
    if (modifiers & MK_CONTROL) keyInput(VK_CONTROL, down);
    if (modifiers & MK_ALT) keyInput(VK_MENU, down);
  };
  queueModifiers(/*down=*/true);
  gesture();
  queueModifiers(/*down=*/false);
  pumpMessages();
}

void queueKeystroke(int key, std::string_view characters) {
  keyInput(key, /*down=*/true, characters);
  keyInput(key, /*down=*/false);
}

void queueClick(Point screen, int button) {
  mouseInput(screen, button, /*down=*/true);
  mouseInput(screen, button, /*down=*/false);
}

// Queues a movement of the pointer and returns its target on the screen. A user would first make sure that the window is not covered.
Point queueMove(Window window, Point point) {
  bringToFront(topLevelOf(window));
  const Point screen = window.clientToScreen(point);
  mouseInput(screen);
  return screen;
}

bool isLetterKey(int key) { return key >= 'A' && key <= 'Z'; }
bool isDigitKey(int key) { return key >= '0' && key <= '9'; }

int keyForCharacter(char character) {
  if (character >= 'a' && character <= 'z') return character - 'a' + 'A';
  if (isLetterKey(character) || isDigitKey(character)) return character;
  switch (character) {
    case ' ':
      return VK_SPACE;
    case '\r':
    case '\n':
      return VK_RETURN;
    case '\t':
      return VK_TAB;
    case '\b':
      return VK_BACK;
    case '\x1B':
      return VK_ESCAPE;
    case '+':
      return VK_OEM_PLUS;
    default:
      return VK_PACKET;
  }
}

// Returns the text that a keyboard reports with the key. Control characters are not included; the window system derives those.
std::string charactersForKey(int key, int modifiers) {
  if (modifiers & (MK_CONTROL | MK_ALT)) return {};
  if (isLetterKey(key)) return {char(modifiers & MK_SHIFT ? key : key - 'A' + 'a')};
  if (isDigitKey(key) || key == VK_SPACE) return {char(key)};
  return {};
}

}  // namespace

Person::Person() {
  clearQueue();
  releaseKeys();
  resetDoubleClick();
  stopClock();
  setFeedbackListener(this);
  setModalHandler([this](Window modal) { reactToModal(modal); });
}

Person::~Person() {
  for (const Window topLevel : Window().children()) topLevel.destroyWindow();
  setModalHandler({});
  setFeedbackListener(nullptr);
  startClock();
  clearQueue();
}

void Person::type(std::string_view text) {
  for (const char character : text) queueKeystroke(keyForCharacter(character), std::string(1, character == '\n' ? '\r' : character));
  pumpMessages();
}

void Person::press(int key, int modifiers) {
  perform(modifiers, [&] { queueKeystroke(key, charactersForKey(key, modifiers)); });
}

void Person::moveTo(Window window, Point point) {
  queueMove(window, point);
  pumpMessages();
}

void Person::mouseButton(bool down, int button) {
  mouseInput(getCursorPos(), button, down);
  pumpMessages();
}

void Person::click(Window window, Point point, int button, int modifiers) {
  resetDoubleClick();
  perform(modifiers, [&] { queueClick(queueMove(window, point), button); });
}

void Person::doubleClick(Window window, Point point) {
  resetDoubleClick();
  const Point screen = queueMove(window, point);
  queueClick(screen, VK_LBUTTON);
  queueClick(screen, VK_LBUTTON);
  pumpMessages();
}

void Person::drag(Window window, Point from, Point to, int modifiers) {
  resetDoubleClick();
  perform(modifiers, [&] {
    mouseInput(queueMove(window, from), VK_LBUTTON, /*down=*/true);
    queueMove(window, {(from.x + to.x) / 2, (from.y + to.y) / 2});
    mouseInput(queueMove(window, to), VK_LBUTTON, /*down=*/false);
  });
}

void Person::wheel(Window window, Point point, int notches) {
  queueMove(window, point);
  wheelInput(notches);
  pumpMessages();
}

void Person::wait(unsigned milliseconds) { advanceClock(milliseconds); }

void Person::answer(int id) {
  onNextModal([id](Window modal) {
    // A missing or disabled button means that this is not the window that the test expected.
    const Window button = modal.getDlgItem(id);
    if (!button.isWindowEnabled()) return closeUnanswered(modal);
    modal.sendMessage(WM_COMMAND, id, button.id());
  });
}

void Person::onNextModal(ModalHandler action) { plannedActions_.push_back(std::move(action)); }

void Person::reactToModal(Window modal) {
  if (plannedActions_.empty()) return closeUnanswered(modal);

  // The action may open further modal windows, so it leaves the list before it runs.
  const ModalHandler action = std::move(plannedActions_.front());
  plannedActions_.pop_front();
  action(modal);
}

}  // namespace platform
