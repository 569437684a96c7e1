#pragma once
// The picture or the shape that is being read. Programs write it in several forms, of which a document gets the first one that can be read.

#include <optional>

#include "richtext/formats/rtf/state/picture.h"
#include "richtext/formats/rtf/state/shape.h"

namespace richtext::rtf {

class Graphic {
 public:
  void beginPicture();

  // These end a \pict or a \shpinst group. They return the report of the picture, which is valid until the next one, or nullopt if there is
  // none. A picture within a shape is reported with the shape.
  std::optional<Event> finishPicture(bool isInShape);
  std::optional<Event> finishShape();

  // What the open groups have said.
  PictureGroup picture;
  ShapeGroup shape;

  // A form has been read, so the older one that follows is skipped.
  bool isRead = false;

 private:
  std::optional<Event> finish(PictureGroup ended);

  PictureGroup finished_;
};

}  // namespace richtext::rtf
