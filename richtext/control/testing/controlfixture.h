#pragma once
// The fixture of all tests that need a rich text control. The control fills a frame that logs its events, and has the focus.

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/scripting/callframe.h"
#include "platform/window/testing/person.h"
#include "richtext/control/control.h"

namespace richtext::control {

// An argument of a script's call, written as a C++ literal. nullptr is a null.
struct Argument : vm::HostValue {
  Argument(int number) : HostValue{vm::HostType::int32, std::int64_t(number)} {}
  Argument(bool flag) : HostValue{vm::HostType::boolean, std::int64_t(flag)} {}
  Argument(std::string text) : HostValue{vm::HostType::text, std::move(text)} {}
  Argument(const char* text) : Argument(std::string(text)) {}
  Argument(std::nullptr_t) {}
  Argument(vm::HostObject* given) : HostValue{.object = given} {}
};

class ControlFixture : public testing::Test {
 public:
  static constexpr int controlId = 77;

  ControlFixture();
  ~ControlFixture() override;

  // A white control in thousandths of an inch that wraps its lines, with a header, a footer and a vertical scroll bar, but without bars.
  static RtcCreateParams defaultParams();

  // Replaces the control with a new one. `size` is that of the frame's client area.
  void open(const RtcCreateParams& params = defaultParams(), Size size = {600, 300});

  // Replaces the text; "\r" ends a paragraph. Afterwards the caret is at the start, the text is unmodified, and the log is empty.
  void setText(const std::string& text);

  // Makes the control show the first of some rows that have no columns.
  void showEmptyRows(long count);

  // Returns the text of the active pane, with CR LF between paragraphs.
  std::string text() const { return engine.getWindowText(); }

  // Calls a script function on `object`. Returns its result as a number, a text, "true", "false" or "null", or "failed" for
  // VM_CALL_FAILED. `lastCall` has the details.
  std::string call(VmFunction function, const std::vector<Argument>& arguments = {});

  // Returns the events since the previous call, separated by blanks. Each is its number and its arguments, as in "7" or "15(66,2)".
  std::string takeEvents();

  Control& control() const { return *controlOf(window); }

  // Paints what is pending and returns a window's pixels. If the variable VANTILE_PICTURES names a folder, they are also saved there.
  platform::Bitmap picture(Window shown, std::string_view name);

  platform::Person person;
  Window frame;
  Window window;
  Window engine;
  vm::HostContext host;
  vm::HostObject object{VMO_RICHTEXT};
  vm::CallFrame lastCall;

  // If this is set, it is called for each event after logging, and returns the parent's result.
  std::function<Param(RtcEventCode)> onEvent;

 private:
  static Param frameProc(Window frame, unsigned message, Param wParam, Param lParam);

  std::string log_;
};

}  // namespace richtext::control
