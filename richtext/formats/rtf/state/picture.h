#pragma once
// Collects the words and the hexadecimal text of a \pict group, and makes a bitmap or a metafile of them when the group ends.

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

}  // namespace richtext::rtf
