#pragma once
// The fixture of all tests that need an engine window. The window fills a frame that logs its notifications, and has the focus.

#include <gtest/gtest.h>

#include <functional>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/testing/person.h"
#include "richtext/window/engine.h"

namespace richtext {

inline std::ostream& operator<<(std::ostream& out, LinePosition place) {
  return out << "column " << place.column << " of line " << place.line;
}
inline std::ostream& operator<<(std::ostream& out, Pair pair) { return out << pair.x << "," << pair.y; }

// Returns the name of the enumerator.
std::string nameOf(Notification notification);

class EngineFixture : public testing::Test {
 public:
  static constexpr unsigned defaultStyle = platform::WS_VSCROLL | platform::WS_HSCROLL | notifiesInput | keepsUndo | hasPanes;
  static constexpr int engineId = 3232;

  EngineFixture();
  ~EngineFixture() override;

  // Replaces the window with a new one. `size` is that of the frame's client area.
  void open(unsigned style = defaultStyle, Size size = {500, 300});

  // Replaces the text, in Courier New of 10 points, whose characters are 8 screen pixels and 50 printer pixels wide. "\n" ends a
  // paragraph. Afterwards the caret is at the start, the document is unmodified, there are no undo steps, and the log is empty.
  void setText(std::string_view text);

  // Returns the text of each line, without its paragraph mark.
  std::vector<std::string> lines() const;

  // Returns the names of the notifications since the previous call, separated by blanks.
  std::string takeNotifications();

  LinePosition caret() const { return *send(window, msg::caret); }
  Engine& engine() const { return *engineOf(window); }

  // Paints what is pending and returns the window's pixels. If the variable VANTILE_PICTURES names a folder, they are also saved there.
  platform::Bitmap picture(std::string_view name);

  platform::Person person;
  Window frame;
  Window window;

  // If this is set, it is called for each notification after logging, and returns the parent's result.
  std::function<Param(Notification)> onNotification;

 private:
  static Param frameProc(Window frame, unsigned message, Param wParam, Param lParam);

  std::string log_;
};

// Returns `count` paragraphs, from "line 0" on.
std::string numberedLines(int count);

}  // namespace richtext
