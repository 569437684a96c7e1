#include "platform/screen/x11/clipboard.h"

#include <SDL.h>
#include <X11/Xlib.h>
#include <poll.h>

#include <limits>
#include <optional>

namespace platform {
namespace {

// The owner of the clipboard has this many milliseconds for each piece.
constexpr unsigned longestWaitForPiece = 3000;

// Receives the text in a property of an invisible window, on a connection of its own, so that SDL does not take the events.
class ClipboardReader {
 public:
  ClipboardReader() : display_(XOpenDisplay(nullptr)) {
    if (!display_) return;
    window_ = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 1, 1, 0, 0, 0);
    XSelectInput(display_, window_, PropertyChangeMask);
  }

  // This also destroys the window.
  ~ClipboardReader() {
    if (display_) XCloseDisplay(display_);
  }

  ClipboardReader(const ClipboardReader&) = delete;
  ClipboardReader& operator=(const ClipboardReader&) = delete;

  std::string read() {
    if (!display_) return {};

    const Atom property = atom("VANTILE_CLIPBOARD");
    XConvertSelection(display_, atom("CLIPBOARD"), atom("UTF8_STRING"), property, window_, CurrentTime);
    const auto isReply = [](const XEvent& event) { return event.type == SelectionNotify; };
    const std::optional<XEvent> reply = waitForEvent(isReply);
    if (!reply || reply->xselection.property == None) return {};

    const Piece first = takePiece(property);
    return first.type == atom("INCR") ? readPieces(property) : first.text;
  }

 private:
  struct Piece {
    Atom type;
    std::string text;
  };

  Atom atom(const char* name) const { return XInternAtom(display_, name, /*only_if_exists=*/False); }

  // The owner writes the next piece when the one before has been deleted, and an empty one at the end.
  std::string readPieces(Atom property) {
    const auto isPiece = [&](const XEvent& event) {
      return event.type == PropertyNotify && event.xproperty.atom == property && event.xproperty.state == PropertyNewValue;
    };
    std::string text;
    while (waitForEvent(isPiece)) {
      const Piece piece = takePiece(property);
      if (piece.text.empty()) return text;
      text += piece.text;
    }
    return {};
  }

  // Reads and deletes the property.
  Piece takePiece(Atom property) {
    constexpr long wholeProperty = std::numeric_limits<int>::max() / 4;
    Piece piece{};
    int bitsPerItem = 0;
    unsigned long itemCount = 0;
    unsigned long bytesLeft = 0;
    unsigned char* items = nullptr;
    XGetWindowProperty(display_, window_, property, 0, wholeProperty, /*delete=*/True, AnyPropertyType, &piece.type, &bitsPerItem,
                       &itemCount, &bytesLeft, &items);
    constexpr int bitsPerByte = 8;
    if (items && bitsPerItem == bitsPerByte) piece.text.assign(reinterpret_cast<const char*>(items), itemCount);
    if (items) XFree(items);
    return piece;
  }

  // Skips other events. Returns nullopt if the event does not come in time.
  template <class Condition>
  std::optional<XEvent> waitForEvent(const Condition& isExpected) {
    constexpr int pumpInterval = 1;
    const unsigned startTime = SDL_GetTicks();
    while (SDL_GetTicks() - startTime < longestWaitForPiece) {
      while (XPending(display_) > 0) {
        XEvent event;
        XNextEvent(display_, &event);
        if (isExpected(event)) return event;
      }

      // The clipboard may belong to this program, and then SDL has to reply.
      SDL_PumpEvents();
      pollfd connection{.fd = ConnectionNumber(display_), .events = POLLIN, .revents = 0};
      poll(&connection, 1, pumpInterval);
    }
    return std::nullopt;
  }

  ::Display* const display_;
  ::Window window_ = 0;
};

}  // namespace

std::string readX11Clipboard() { return ClipboardReader().read(); }

}  // namespace platform
