#pragma once
// Tells the user where the caret is, how far a long operation has come, and that a command was refused. If a status window was given with
// msg::setStatusWindow, the engine draws there; otherwise the parent is notified.

#include <string>
#include <string_view>

#include "richtext/window/engine.h"

namespace richtext {

// The ids of the library's texts.
enum class Label {
  load = 20,
  save,
  format,
  field = 24,
  paginate,
  page = 27,
  printerAdjustment = 29,
  copy = 32,
  insert,
  printPage,
  printName,
  printPort,
  product
};

std::string loadLabel(Label label);

// Draws the caret's page, line and column. Returns false if there is no status window.
bool drawCaretPosition(Engine& engine);

// Returns the status text that names the field that the caret holds, or an empty text if there is none.
std::string fieldStatusText(const Editor& editor);

// Beeps if the command was refused.
void beepIfRefused(Outcome outcome);

// Shows a label and a percentage for the lifetime of the object. Each step may notify the parent; see notifications.h.
class Progress {
 public:
  Progress(Engine& engine, Label label, std::string_view text = "0%");
  ~Progress();
  Progress(const Progress&) = delete;

  // These replace what follows the label. The first does nothing if the percentage is the same as before.
  void update(int percent);
  void show(std::string_view text);

 private:
  Engine& engine_;
  std::string label_;
  int percent_ = 0;
};

}  // namespace richtext
