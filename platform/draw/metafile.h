#pragma once
// Metafiles: pictures that are stored as drawing calls, and so stay sharp at any size. The format is that of WMF files, with 16-bit
// coordinates. Record a metafile with a MetafileDc, and draw it on any Dc with playMetaFile.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/draw/constants.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"

namespace platform {

class Metafile {
 public:
  // Returns nullopt unless the header is valid and states the size of `bits`, and every record lies within that size.
  static std::optional<Metafile> fromBits(std::string bits);

  // Returns the metafile at the start of `bytes`, and ignores what follows it. Returns nullopt if it is damaged or incomplete. If its
  // header counts that of the file too, as some programs do, the result has the right size.
  static std::optional<Metafile> parse(std::string_view bytes);

  // Returns the size in bytes that the header at the start of `bytes` states, or 0 if there is no valid header.
  static std::size_t statedSize(std::string_view bytes);

  // Returns the bytes exactly as they were recorded or given to fromBits.
  const std::string& bits() const { return bits_; }

  // Returns the logical size that the metafile sets first, or {0, 0} if it sets none.
  Size windowExt() const;

  // Draws the picture into the viewport of the Dc's mapping. The window of that mapping applies until the metafile sets its own.
  // The state of the Dc is preserved, and its clip region is respected. Unknown and damaged records are skipped.
  void playMetaFile(Dc& dc) const;

  bool operator==(const Metafile&) const = default;

 private:
  friend class MetafileDc;
  explicit Metafile(std::string bits) : bits_(std::move(bits)) {}

  std::string bits_;
};

// A Dc that records what is drawn. It measures like the screen. Clip regions are recorded as their bounding boxes.
class MetafileDc : public Dc {
 public:
  // The picture extends from (0, 0) to `extent`, which must not exceed 32767 in either direction.
  explicit MetafileDc(Size extent);

  // Ends the recording, which can be done only once.
  Metafile closeMetaFile();
};

// A metafile together with the size at which it is meant to be shown.
struct MetafilePict {
  // These convert from and to the clipboard format CF_METAFILEPICT: the three numbers in 32 bits each, followed by the metafile.
  static std::optional<MetafilePict> fromBytes(std::string_view bytes);
  std::string toBytes() const;

  // One of the MM_ constants.
  int mm = MM_ANISOTROPIC;

  // The size in hundredths of a millimeter. With MM_ANISOTROPIC, 0 means unknown and negative values give only the proportions.
  int xExt = 0;
  int yExt = 0;

  Metafile metafile;
};

// A metafile with its bounds, which most files state in a header.
struct PlaceableMetafile {
  // Returns nullopt unless `file` has such a header, with bounds that are not empty, and contains a valid metafile. Further bytes are
  // ignored.
  static std::optional<PlaceableMetafile> fromFile(std::string_view file);

  // Accepts files without that header too. Their bounds are what the metafile sets itself, or else the area that it covers.
  static std::optional<PlaceableMetafile> fromAnyFile(std::string_view file);

  // Stretches the picture to fill `rect`. Nothing is drawn outside.
  void draw(Dc& dc, const Rect& rect) const;

  // Returns the size on the screen in pixels.
  Size naturalSize() const;

  // The window that applies until the metafile sets its own. An extent is negative if its axis is reversed.
  Rect bounds;

  // This is 0 if the file does not say it. A unit is then a pixel of the screen.
  int unitsPerInch = 0;

  Metafile metafile;
};

}  // namespace platform
