// Windows that stop their owner until they are answered.
#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct Modal {
  Window window;
  std::optional<Param> result{};
  bool expected = true;
};
std::vector<Modal> modals;  // the innermost is last
ModalHandler attendant;

bool isOpen(const Modal& modal) { return !modal.result && modal.window.isWindow(); }

std::vector<Window> disableAround(Window modal, Window owner) {
  std::vector<Window> disabled;
  for (const Window window : owner.isWindow() ? std::vector{topLevelOf(owner)} : Window().children()) {
    if (window == modal || !window.isWindowEnabled()) continue;
    window.enableWindow(false);
    disabled.push_back(window);
  }
  return disabled;
}

// The focus of the person, and not one that a dialog has set in itself before it is shown.
Window focusOutside(Window modal) {
  const Window focus = getFocus();
  if (!isInside(focus, modal)) return focus;
  const WindowState* active = findState(getActiveWindow());
  return active ? active->lastFocus : Window();
}

std::string firstText(Window modal) {
  for (const Window child : modal.children()) {
    if (std::string text = child.getWindowText(); !text.empty()) return text;
  }
  return {};
}

// A person acts by the queue; where there is none, somebody has to act once nothing else will.
void waitForAnswer(Window modal) {
  if (const ModalHandler act = attendant) {
    act(modal);
  } else if (!display() || !waitMessage()) {
    closeUnanswered(modal);
  }
}

}  // namespace

Param runModal(Window modal, Window owner) {
  const Window focus = focusOutside(modal), active = getActiveWindow();
  focus.sendMessage(WM_CANCELMODE);
  releaseCapture();  // whoever else has it: the person needs the mouse
  cancelScrollBar({});
  const std::vector<Window> disabled = disableAround(modal, owner);

  const std::size_t depth = modals.size();
  modals.push_back({modal});
  modal.showWindow(SW_SHOW);
  const std::string caption = modal.getWindowText(), text = firstText(modal);
  const auto open = [depth] { return isOpen(modals[depth]); };
  while (pumpWhile(open) && open()) waitForAnswer(modal);
  const Modal ended = modals[depth];
  modals.pop_back();

  for (const Window window : disabled) window.enableWindow(true);
  if (focus.isWindow()) {
    focus.setFocus();
  } else if (active.isWindow()) {
    activateWindow(active, WA_ACTIVE);
  }
  noteModal(caption, text, ended.result.value_or(-1), ended.expected);
  return ended.result.value_or(-1);
}

void endModal(Window modal, Param result) {
  const auto found = std::find_if(modals.rbegin(), modals.rend(), [&](const Modal& open) { return open.window == modal; });
  if (found != modals.rend() && !found->result) found->result = result;
}

void setModalHandler(ModalHandler act) { attendant = std::move(act); }

Window innermostModal() { return modals.empty() ? Window() : modals.back().window; }

void closeUnanswered(Window modal) {
  for (Modal& open : modals) open.expected &= open.window != modal;
  modal.sendMessage(WM_CLOSE);
  endModal(modal, -1);
}

}  // namespace platform
