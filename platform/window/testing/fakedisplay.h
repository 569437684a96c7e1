#pragma once
// Stands in for the screen and for the other programs on it.

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/display.h"

namespace platform {

// Connects itself as the display, and logs its calls, one line for each.
struct FakeDisplay : Display {
  explicit FakeDisplay(double factor = 1) : factor_(factor) { setDisplay(this); }
  ~FakeDisplay() override { setDisplay(nullptr); }

  std::string take() { return std::exchange(calls, "\n"); }
  void record(const std::string& call) { calls += call + "\n"; }

  Enlargement enlargement() const override { return {factor_}; }
  void windowChanged(Window topLevel) override {
    if (!topLevel.isWindow()) return record("changed dead");
    record("changed " + topLevel.getWindowText() + (topLevel.isWindowVisible() ? " visible" : ""));
  }
  void keyboardMoved(Window topLevel) override { record("keyboard " + topLevel.getWindowText()); }
  void windowPainted(Window, const Rect& area) override { record("painted " + format(area)); }
  void cursorChanged(const Cursor& cursor) override { record(cursor == IDC_WAIT ? "pointer wait" : "pointer other"); }
  void caretChanged(Window, const Rect& caret) override { record("caret " + format(caret)); }
  void compositionAreaChanged(Window, const Rect& area) override { record("composition " + format(area)); }
  std::vector<Rect> monitors() const override { return monitorAreas; }
  void writeClipboard(const std::string& text) override { record("clipboard " + text); }
  std::optional<std::string> readChangedClipboard() override { return std::exchange(copiedElsewhere, std::nullopt); }
  void poll(int) override {
    if (const auto queueInput = std::exchange(onNextPoll, nullptr)) queueInput();
  }

  static std::string format(const Rect& rect) {
    return std::to_string(rect.left) + "," + std::to_string(rect.top) + "," + std::to_string(rect.right) + "," +
           std::to_string(rect.bottom);
  }

  std::string calls = "\n";
  std::function<void()> onNextPoll;
  std::vector<Rect> monitorAreas;

  // What another program has just copied, in UTF-8.
  std::optional<std::string> copiedElsewhere;

 private:
  double factor_;
};

}  // namespace platform
