#pragma once
// The Find and Replace dialogs of the control. They only collect the settings; the caller searches and replaces.

#include <functional>
#include <optional>
#include <string>

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

// `all` searches down from the top of the text.
enum class FindDirection { down, up, all };

struct FindSettings {
  // There is no text until a dialog has been accepted.
  std::optional<std::string> text{};

  FindDirection direction = FindDirection::all;
  bool matchesCase = false;
  bool wholeWords = false;

  bool operator==(const FindSettings&) const = default;
};

// Returns false after Cancel, which leaves the settings as they were.
bool findDialogBox(Window owner, FindSettings& settings);
Param findDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

// The values are the ids of the buttons.
enum class ReplaceAction { findNext = 2007, replace, replaceAll };

struct ReplaceDialogRecord {
  FindSettings& settings;

  // This is called for each button, after the settings have been updated. The dialog stays open until Cancel.
  std::function<void(ReplaceAction action, const std::string& replacement)> perform;
};

void replaceDialogBox(Window owner, ReplaceDialogRecord& record);
Param replaceDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

}  // namespace richtext::control
