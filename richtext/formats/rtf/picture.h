#pragma once
// Collect the words and the hexadecimal text of a \pict group, and make a bitmap or a metafile of them when the group ends.

#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/metafile.h"
#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

class PictureGroup {
 public:
  // Blanks are skipped. The data ends at any other byte that is no hexadecimal digit.
  void addHexText(std::string_view text);

  // Returns the report of the picture, or nullopt if the data is not what `kind` says. The report refers to this object.
  std::optional<Event> finish();

  // The report is bitmap or metafile. A group that names neither kind holds nothing that can be read.
  std::optional<Report> kind;

  PictureData record;

  // The data of the bitmap is a PNG or JPEG file.
  bool isEncoded = false;

  // The layout of a bitmap's rows.
  int planes = 1;
  int bitsPerPixel = 1;
  int bytesPerRow = 0;

 private:
  bool finishBitmap();
  bool finishMetafile();

  std::string bytes_;
  std::optional<int> firstDigit_;
  bool hasEnded_ = false;
  std::optional<platform::Bitmap> bitmap_;
  std::optional<platform::Metafile> metafile_;
};

// Collects the place and the properties of a \shpinst group.
class ShapeGroup {
 public:
  // The name of the property whose value follows.
  std::string property;

  // Returns whether that is the picture, or says what is cut off from it.
  bool isOnPicture() const;

  void setProperty(std::string_view value);

  // Gives the picture the size of the shape, and cuts off what the shape does not show. The picture keeps its own size if the shape is a
  // part of a group, whose place is not known.
  void fitPicture();

  // In twips.
  Rect place;

  PictureGroup picture;

 private:
  // The parts of the whole picture that are cut off at its sides.
  struct Crop {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
  };
  struct CropProperty;
  static const CropProperty cropProperties[];

  Crop crop_;
};

}  // namespace richtext::rtf
