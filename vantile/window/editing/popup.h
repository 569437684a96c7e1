#pragma once
// The list under a drop-down cell: a list box over the column's code table, or a child Vantile. dropdown.cpp opens and places either kind
// by this interface, and listchoice.cpp steps through it. A Popup knows its entries from the start, and has a window only after `open`.
//
// Entries are counted from 0. The methods may call foreign code, so hold a copy of the shared pointer while calling them.

#include <optional>
#include <string>

#include "platform/window/window.h"
#include "vantile/record/basetypes.h"

namespace vn {

class Popup {
 public:
  virtual ~Popup() = default;

  // ---- The entries ----

  // Returns whether the current cell needs another list by now.
  virtual bool isOutdated() = 0;

  virtual long count() const = 0;
  virtual std::string text(long entry) const = 0;

  // Returns the value that choosing the entry stores, as a text. Null is nullValueText.
  virtual std::string value(long entry) const = 0;

  // These return the first entry with this text, and the first that stands for the item of the current cell.
  virtual std::optional<long> findText(const std::string& text) const = 0;
  virtual std::optional<long> findCurrentItem() const = 0;

  // ---- The window ----

  // Returns the size that the window should have under a cell of this width.
  virtual Size sizeFor(int cellWidth) const = 0;

  // Makes the window ready at a rectangle of the screen, without showing it.
  virtual void open(const Rect& rect) = 0;

  virtual void moveTo(const Rect& rect) = 0;
  virtual void close() = 0;
  virtual Window window() const = 0;

  virtual std::optional<long> highlighted() const = 0;

  // Also scrolls the entry into view.
  virtual void highlight(std::optional<long> entry) = 0;

  // The list stays where it is scrolled to.
  virtual void removeHighlight() = 0;
};

}  // namespace vn
