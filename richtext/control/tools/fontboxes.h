#pragma once
// The two combo boxes of the icon bar, in which the user chooses or types the name and the size of a font. Together they hold the bar's
// current font. The bar passes their notifications and keys on to this class, which returns what the user has chosen.

#include <optional>

#include "richtext/control/dialogs/fontlists.h"

namespace richtext::control {

// The space before each child of the icon bar.
inline constexpr int iconBarGap = 6;

// The control ids of the boxes.
enum FontBoxId { faceBoxId = 3239, sizeBoxId };

// A key that was pressed in one of the boxes.
struct BoxKey {
  Window box{};
  int key = 0;
};

// The edit fields of the boxes send these to the bar for Tab, Enter and Escape, together with the id of their box. No request of
// iconbar.h has these numbers.
inline constexpr Request<void, int, const BoxKey*> faceBoxKey{1044};
inline constexpr Request<void, int, const BoxKey*> sizeBoxKey{1045};

enum class FontPart { face, size };

class FontBoxes {
 public:
  explicit FontBoxes(Window bar) : bar_(bar) {}

  // Creates and fills the boxes, and returns the x at which the bar's next child goes.
  int create();

  // Lists the faces of the current printer anew. The texts in the boxes stay.
  void listFonts();

  const FontDescription& font() const { return font_; }
  bool isScreenFont() const { return isScreenFont_; }

  // `unit` is that of the font's height.
  void showFont(const FontDescription& font, FontChange unit);
  void showSize(int size) const;

  std::optional<FontPart> onNotification(int id, int code);
  std::optional<FontPart> onFaceKey(int key);
  std::optional<FontPart> onSizeKey(int key);
  void drawItem(const platform::DrawItem& item) const;

 private:
  // These take the text of a box over into the current font. The second returns false if the text is no valid size.
  void takeFace();
  bool takeSize();

  void listSizes();

  const Window bar_;
  Window faceBox_;
  Window sizeBox_;
  FontLists lists_;
  FontDescription font_;
  bool isScreenFont_ = false;
};

// The window procedures of the edit fields in the two boxes.
Param faceEditProc(Window edit, unsigned message, Param wParam, Param lParam);
Param sizeEditProc(Window edit, unsigned message, Param wParam, Param lParam);

}  // namespace richtext::control
