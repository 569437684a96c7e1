// Modal loops and beeps: the two ways in which a program demands the user's attention.
#include <cstddef>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// The result of a modal loop whose window the user did not answer.
constexpr Param unansweredResult = -1;

struct RunningModal {
  Window window;
  bool isMenu = false;
  std::optional<Param> result{};
  bool closedUnanswered = false;
};

// Modal loops nest, and the innermost is last.
std::vector<RunningModal> modalStack;
ModalHandler modalHandler;
FeedbackListener* feedbackListener = nullptr;

// Returns the innermost loop of the window, or null.
RunningModal* findRunningModal(Window window) {
  for (auto modal = modalStack.rbegin(); modal != modalStack.rend(); ++modal) {
    if (modal->window == window) return &*modal;
  }
  return nullptr;
}

// Disables the top-level windows that `modal` blocks. Returns those that were enabled, which are to be enabled again afterwards.
std::vector<Window> disableBlockedWindows(Window modal, Window owner) {
  const std::vector<Window> blocked = owner.isWindow() ? std::vector{topLevelOf(owner)} : Window().children();
  std::vector<Window> disabled;
  for (const Window window : blocked) {
    if (window == modal || !window.isWindowEnabled()) continue;
    window.enableWindow(false);
    disabled.push_back(window);
  }
  return disabled;
}

// Returns where the user had the focus. A dialog may already have moved the focus into itself while it was being initialized.
Window focusBeforeModal(Window modal) {
  if (!isWithin(getFocus(), modal)) return getFocus();
  const WindowState* active = findState(getActiveWindow());
  return active ? active->lastFocus : Window();
}

std::string firstChildText(Window modal) {
  for (const Window child : modal.children()) {
    if (std::string text = child.getWindowText(); !text.empty()) return text;
  }
  return {};
}

// This is called when the queue is empty and the modal window is still open.
void waitForUser(Window modal) {
  // The handler is called through a copy, because it may replace itself.
  if (const ModalHandler handler = modalHandler) {
    handler(modal);
  } else if (!currentDisplay() || !waitMessage()) {
    closeUnanswered(modal);
  }
}

// Shows the window and dispatches messages until the loop ends.
ModalRecord runModalLoop(const RunningModal& entry) {
  const Window modal = entry.window;

  // Nested loops may reallocate the stack, so the entry is addressed by its index.
  const std::size_t index = modalStack.size();
  modalStack.push_back(entry);
  modal.showWindow(entry.isMenu ? SW_SHOWNOACTIVATE : SW_SHOW);

  // The texts are read now because the window may be gone at the end.
  std::string caption = modal.getWindowText();
  std::string text = firstChildText(modal);

  const auto isOpen = [&] { return !modalStack[index].result && modal.isWindow(); };
  while (pumpWhile(isOpen) && isOpen()) waitForUser(modal);

  const RunningModal ended = modalStack[index];
  modalStack.pop_back();
  return {std::move(caption), std::move(text), ended.result.value_or(unansweredResult), !ended.closedUnanswered};
}

}  // namespace

Param runModal(Window modal, Window owner) {
  const Window previousFocus = focusBeforeModal(modal);
  const Window previousActive = getActiveWindow();

  // The user needs the mouse for the modal window, so any drag in progress ends here.
  openMenu().sendMessage(WM_CANCELMODE);
  previousFocus.sendMessage(WM_CANCELMODE);
  releaseCapture();
  cancelScrollBar({});

  const std::vector<Window> disabled = disableBlockedWindows(modal, owner);
  const ModalRecord record = runModalLoop({modal});
  for (const Window window : disabled) window.enableWindow(true);

  if (previousFocus.isWindow()) {
    previousFocus.setFocus();
  } else if (previousActive.isWindow()) {
    activateWindow(previousActive, WA_ACTIVE);
  }

  if (feedbackListener) feedbackListener->modalEnded(record);
  return record.result;
}

Param runMenuLoop(Window menu) {
  getCapture().sendMessage(WM_CANCELMODE);
  cancelScrollBar({});
  menu.setCapture();

  const ModalRecord record = runModalLoop({.window = menu, .isMenu = true});
  if (getCapture() == menu) releaseCapture();
  if (feedbackListener) feedbackListener->modalEnded(record);
  return record.result;
}

Window openMenu() {
  const bool isOpen = !modalStack.empty() && modalStack.back().isMenu && !modalStack.back().result;
  return isOpen ? modalStack.back().window : Window();
}

void endModal(Window modal, Param result) {
  RunningModal* running = findRunningModal(modal);
  if (running && !running->result) running->result = result;
}

void closeUnanswered(Window modal) {
  if (RunningModal* running = findRunningModal(modal)) running->closedUnanswered = true;
  modal.sendMessage(WM_CLOSE);
  endModal(modal, unansweredResult);
}

Window innermostModal() { return modalStack.empty() ? Window() : modalStack.back().window; }

void setModalHandler(ModalHandler handler) { modalHandler = std::move(handler); }

bool canModalBeAnswered() { return modalHandler || currentDisplay(); }

void setFeedbackListener(FeedbackListener* listener) { feedbackListener = listener; }

void messageBeep() {
  if (feedbackListener) feedbackListener->beeped();
}

}  // namespace platform
