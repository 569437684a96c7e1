#pragma once
// Collects the place and the properties of a \shpinst group, which may have a picture.

#include <string>
#include <string_view>

#include "richtext/formats/rtf/state/picture.h"

namespace richtext::rtf {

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

  // In twips. It counts from the corner of the sheet with `isOnSheet`, and otherwise from something in the text.
  Rect place;
  bool isOnSheet = false;

  // How the text runs around the shape.
  enum Wrapping { notNamed, aboveAndBelow, besides, throughShape };
  int wrapping = notNamed;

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
