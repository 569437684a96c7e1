#pragma once
// The tree of items that a dialog consists of. The template parser and messageBox build it, and layOutDialog gives each item its place.
// This header is private to platform/controls.

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/geometry.h"

namespace platform {

// A row places its children side by side. A column places them one below another, and so does a group, which also has a captioned box.
enum class DialogItemKind { control, row, column, group };

enum class LabelPosition { none, left, above };

// The id of an item that the program never refers to.
constexpr int anonymousItemId = -1;

// An explicit position and size in dialog units: a quarter of a character's width and an eighth of its height.
struct DialogUnitRect {
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;
};

struct DialogItem {
  DialogItemKind kind = DialogItemKind::control;

  // These are passed to createWindow for a control or a group.
  std::string className{};
  std::string text{};
  unsigned style = 0;
  int id = anonymousItemId;

  // A label is a static control that is created just before the item, so that its mnemonic leads to the item.
  LabelPosition labelPosition = LabelPosition::none;
  std::string label{};
  int labelId = anonymousItemId;

  // The most bytes that can be typed into an edit control; 0 means no limit.
  int textLimit = 0;

  // The requested size. With 0, the size follows from the text or from the class of the control.
  int widthInCharacters = 0;
  int heightInLines = 0;

  // The exact size of a control of a custom class.
  std::optional<Size> sizeInPixels{};

  // If any item of a dialog has a fixed position, there is no automatic layout and every item needs one.
  std::optional<DialogUnitRect> fixedPosition{};

  std::vector<DialogItem> children{};
};

struct DialogDefinition {
  std::string caption{};
  bool noClose = false;  // The user cannot close the dialog by its close box.
  bool isChild = false;  // The dialog is a frameless panel inside its owner.
  bool hidden = false;   // createDialog does not show the dialog.

  // The automatic layout stretches the items to at least this width, in pixels.
  int minimumWidth = 0;

  // The top-level items form a column.
  std::vector<DialogItem> items{};
};

}  // namespace platform
