#pragma once
// The state of one window of the text engine. A message handler changes this state and returns; it does not paint, scroll or report the
// change to the parent, because `settle` (view/settle.h) does all that after every message.

#include <memory>
#include <vector>

#include "platform/support/stateslots.h"
#include "richtext/edit/editor.h"
#include "richtext/protocol.h"

namespace richtext {

// The part of the document that the window shows. All lengths are screen pixels.
struct Viewport {
  // The point of the document that is shown at `origin`.
  long long top = 0;
  int left = 0;

  // Where the text begins in the client area, and the size of the area from there on.
  Point origin{};
  Size size{};

  bool operator==(const Viewport&) const = default;
};

struct Engine {
  Engine(Window ownWindow, unsigned engineStyle, const Options& options) : window(ownWindow), style(engineStyle), editor(options) {}

  const Window window;

  // The style with which the window was created, including the EngineStyle flags.
  const unsigned style;

  Editor editor;
  Viewport view{};

  // While this is false, most editing messages are refused.
  bool usable = true;

  // An input field is being edited in the overlay.
  bool editsField = false;

  // A key is down, or a menu or a modal window is open. Pagination in the background waits meanwhile.
  bool userIsBusy = false;

  // The selection is an insertion that is being undone, and the parent is asked before it is deleted.
  bool asksBeforeDeleting = false;

  // While this is false, the window is not brought up to date.
  bool redraws = true;

  // The child window that covers this one while the print preview is shown.
  Window preview{};

  // The Dc into which the page in the preview is being painted, or null. That page is no part of a job that may be under way.
  Dc* previewDc = nullptr;

  // The header and the footer. They cover the window while it is split. Without the style hasPanes, they exist only if an opened document
  // brought them, and nobody outside learns of them.
  Panes panes{};
  bool isSplit = false;

  // The window to which most messages are passed on.
  Pane route = Pane::body;

  // Each module of the window keeps its own state here.
  platform::StateSlots state{};

  bool hasStyle(EngineStyle flag) const { return style & flag; }

  // The parent may destroy the window during any notification. The Engine then lives on until the current message returns.
  bool isAlive() const { return window.isWindow(); }
};

// Returns the state of an engine window, or null for any other window.
std::shared_ptr<Engine> engineOf(Window window);

// Returns the states of all engine windows, in order of creation.
std::vector<std::shared_ptr<Engine>> allEngines();

// These attach the state to its window when that is created, and detach it when it is destroyed.
void addEngine(std::shared_ptr<Engine> engine);
void removeEngine(Window window);

// Closes the print preview if it is shown.
void closePreview(Engine& engine);

// Returns the engine whose open preview is or contains this window, or null.
std::shared_ptr<Engine> engineOfPreview(Window window);

// The message by which the preview's window learns that the document may have changed.
inline constexpr unsigned updatePreviewMessage = platform::WM_USER + 2;

}  // namespace richtext
