#include "platform/window/testing/person.h"

#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

constexpr int otherKey = 231;  // of characters that stand on no key with a number here

Person* present = nullptr;

constexpr std::pair<int, int> modifierKeys[] = {{MK_SHIFT, VK_SHIFT}, {MK_CONTROL, VK_CONTROL}, {MK_ALT, VK_MENU}};

void holdKeys(int held, bool down) {
  for (const auto& [flag, key] : modifierKeys) {
    if (held & flag) keyInput(key, down);
  }
}

int keyOf(char character) {
  const int letter = character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character;
  if ((letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') || letter == ' ') return letter;
  constexpr std::pair<char, int> others[] = {{'\r', VK_RETURN}, {'\n', VK_RETURN}, {'\t', VK_TAB},
                                             {'\b', VK_BACK},   {27, VK_ESCAPE},   {'+', VK_OEM_PLUS}};
  for (const auto& [of, key] : others) {
    if (character == of) return key;
  }
  return otherKey;
}

Point pointTo(Window window, Point client) {
  bringToFront(topLevelOf(window));  // whoever wants to point at a window looks for it first
  const Point screen = window.clientToScreen(client);
  mouseInput(screen);
  return screen;
}

}  // namespace

Person::Person() {
  clearQueue();
  releaseKeys();
  stopClock();
  present = this;
  setModalHandler([this](Window modal) {
    if (told_.empty()) return closeUnanswered(modal);
    const ModalHandler act = std::move(told_.front());
    told_.pop_front();
    act(modal);
  });
}

Person::~Person() {
  for (const Window window : Window().children()) window.destroyWindow();
  setModalHandler({});
  present = nullptr;
  startClock();
  clearQueue();
}

void Person::type(std::string_view text) {
  for (const char character : text) {
    const int key = keyOf(character);
    keyInput(key, true, key == VK_RETURN ? "\r" : std::string_view(&character, 1));
    keyInput(key, false);
  }
  pumpMessages();
}

void Person::press(int key, int held) {
  holdKeys(held, true);
  const bool letter = key >= 'A' && key <= 'Z', writes = letter || (key >= '0' && key <= '9') || key == VK_SPACE;
  const char character = char(letter && !(held & MK_SHIFT) ? key - 'A' + 'a' : key);
  keyInput(key, true, writes && !(held & (MK_CONTROL | MK_ALT)) ? std::string_view(&character, 1) : "");
  keyInput(key, false);
  holdKeys(held, false);
  pumpMessages();
}

void Person::moveTo(Window window, Point client) {
  pointTo(window, client);
  pumpMessages();
}

void Person::mouseButton(bool down, int button) {
  mouseInput(getCursorPos(), button, down);
  pumpMessages();
}

void Person::click(Window window, Point client, int button, int held) {
  forgetLastPress();
  holdKeys(held, true);
  const Point screen = pointTo(window, client);
  mouseInput(screen, button, true);
  mouseInput(screen, button, false);
  holdKeys(held, false);
  pumpMessages();
}

void Person::doubleClick(Window window, Point client) {
  forgetLastPress();
  const Point screen = pointTo(window, client);
  for (const bool down : {true, false, true, false}) mouseInput(screen, VK_LBUTTON, down);
  pumpMessages();
}

void Person::drag(Window window, Point from, Point to, int held) {
  forgetLastPress();
  holdKeys(held, true);
  mouseInput(pointTo(window, from), VK_LBUTTON, true);
  mouseInput(window.clientToScreen({(from.x + to.x) / 2, (from.y + to.y) / 2}));
  const Point end = window.clientToScreen(to);
  mouseInput(end);
  mouseInput(end, VK_LBUTTON, false);
  holdKeys(held, false);
  pumpMessages();
}

void Person::wheel(Window window, Point client, int notches) {
  pointTo(window, client);
  wheelInput(notches);
  pumpMessages();
}

void Person::wait(unsigned milliseconds) { advanceClock(milliseconds); }

void Person::answer(int id) {
  onNextModal([id](Window modal) {
    const Window button = modal.getDlgItem(id);
    if (!button.isWindowEnabled()) return closeUnanswered(modal);
    modal.sendMessage(WM_COMMAND, id, button.id());
  });
}

void Person::onNextModal(ModalHandler act) { told_.push_back(std::move(act)); }

void noteModal(const std::string& caption, const std::string& text, Param result, bool expected) {
  if (present) present->modals.push_back({caption, text, result, expected});
}

void messageBeep() {
  if (present) present->beeps++;
}

}  // namespace platform
