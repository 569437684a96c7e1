#pragma once
// What a dialog consists of, and where it all goes. Nobody outside this module includes it.

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/font.h"

namespace platform {

enum class Arranged { control, row, column, group };
enum class Label { none, left, above };

struct DialogItem {
  Arranged arranged = Arranged::control;
  std::string className{}, text{};
  unsigned style = 0;
  int id = -1;
  Label labelled = Label::none;
  std::string label{};
  int labelId = -1;
  int limit = 0;                  // of an edit's text
  int characters = 0, lines = 0;  // 0: as the text or the kind of control asks for
  std::optional<Rect> at{};       // in dialog units: left, top, width, height
  std::vector<DialogItem> inside{};
};

struct DialogItems {
  std::string caption{};
  bool noClose = false, child = false, hidden = false;
  std::vector<DialogItem> items{};
};

struct PlacedItem {  // in pixels of the dialog
  const DialogItem* item;
  Rect area;  // of a group: all of it
  Rect label{};
};

struct DialogLayout {
  Size size;
  std::vector<PlacedItem> items;  // in the order of the template, without rows and columns
};
DialogLayout arrangeDialog(const DialogItems&, const Font&);

Font dialogFont();
constexpr int fieldBorder = 2;  // between a field and the frame that the dialog draws around it

}  // namespace platform
