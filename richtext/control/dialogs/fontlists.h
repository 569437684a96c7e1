#pragma once
// The faces and sizes that the font dialog and the icon bar offer, and the combo boxes that show them. Sizes are in quarter points.

#include <string_view>
#include <vector>

#include "platform/controls/controls.h"
#include "richtext/protocol.h"

namespace richtext::control {

inline constexpr int maxFaceNameLength = 32;

// The flags that say what kind a face is of.
enum FontType { rasterFont = 1, deviceFont = 2, trueTypeFont = 4 };

struct FontFace {
  platform::LogFont font{};
  int type = 0;

  // The printer does not have this face.
  bool isScreenFont = false;
};

class FontLists {
 public:
  // Lists the faces of the current printer, and no sizes. Without a printer there are no faces.
  void listFaces();

  // Lists the sizes of a face. A suffix such as " CE" chooses the character set. An unknown face has none.
  void listSizes(std::string_view faceName);

  // These add to the two lists, which are sorted and have no duplicates. Of the screen's faces only raster fonts are listed.
  void addFace(const FontFace& face);
  void addSize(platform::LogFont font, int type, bool isScreenFont);

  const std::vector<FontFace>& faces() const { return faces_; }

  // Returns the face with exactly this name, or null.
  const FontFace* findFace(std::string_view name) const;

  // Returns the listed sizes of a raster font, and otherwise the standard sizes.
  std::vector<int> offeredSizes() const;

  // Gives `description` this size and the face whose sizes are listed, or no face name if there are none. Its style and color stay.
  void applySize(FontDescription& description, int size) const;

  // Converts the height of a font in screenPixels or printerPixels.
  int sizeOfHeight(int height, FontChange unit) const;

 private:
  struct FaceSize {
    FontFace face{};
    int size = 0;
  };

  int resolutionOf(FontChange unit) const;

  std::vector<FontFace> faces_;
  std::vector<FaceSize> sizes_;
  int printerResolution_ = platform::screenDevice().logPixelsY;
};

// Fills an owner-drawn combo box with the faces, which drawFaceItem draws with an icon for their kind.
void fillFaceBox(Window box, const FontLists& lists);
void drawFaceItem(const platform::DrawItem& item, const FontLists& lists);

// Fills a combo box with the offered sizes. The text in the box stays.
void fillSizeBox(Window box, const FontLists& lists);

// Rewrites a typed size in its normal form.
void normalizeSizeBox(Window box);

}  // namespace richtext::control
