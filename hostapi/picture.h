#pragma once
// Loads the pictures and mouse pointers that definitions name. A name is tried as a file, then as an entry of the libraries, and last as a
// web address.

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/hostcontext.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/metafile.h"
#include "platform/draw/style.h"
#include "platform/files/file.h"
#include "platform/window/cursor.h"

namespace vm {

struct PictureRequest {
  std::string name{};
  std::span<const std::string> libraries{};

  // The size in pixels to which the picture is stretched. Unless both are positive, it has its own size.
  int width = 0;
  int height = 0;

  // Which picture of an icon or a TIFF file is meant, or with which frame an animation begins, from 0.
  int page = 0;

  // Degrees clockwise, rounded to the nearest quarter turn.
  int rotation = 0;
  std::optional<platform::Color> transparentColor{};
  WebLoader webLoader{};

  // Compares everything but the places where the picture is searched.
  bool namesSamePicture(const PictureRequest& other) const;
};

class Picture {
 public:
  // Returns null if the picture is not found, cannot be decoded or lacks the page.
  static std::unique_ptr<Picture> load(const PictureRequest& request);

  // Returns whether the file from which the picture was loaded is still the same. A picture from the web may always have changed.
  bool isCurrent() const { return version_ && version_ == platform::fileVersion(file_); }

  // Returns the memory in bytes that the decoded picture occupies.
  std::size_t memorySize() const;

  // Draws the page that was requested.
  void draw(platform::Dc& dc, platform::Point topLeft) const { drawFrame(dc, topLeft, 0); }

  // Only an animation has more than one frame. Frames count from 0, which is the page that was requested, and each is shown for its delay
  // in milliseconds.
  int frameCount() const { return metafile_ ? 1 : int(frames_.size()); }
  unsigned delayOf(int frame) const;
  void drawFrame(platform::Dc& dc, platform::Point topLeft, int frame) const;

 private:
  static std::unique_ptr<Picture> decode(std::string_view contents, const PictureRequest& request);

  Picture(std::vector<platform::ImageFrame> frames, platform::Size size) : frames_(std::move(frames)), size_(size) {}
  Picture(platform::PlaceableMetafile metafile, platform::Size size) : metafile_(std::move(metafile)), size_(size) {}

  // A picture consists either of frames or of a metafile.
  std::vector<platform::ImageFrame> frames_;
  std::optional<platform::PlaceableMetafile> metafile_;
  platform::Size size_;

  std::string file_;
  std::optional<platform::FileVersion> version_;
};

// Loads a cursor file or any picture as a mouse pointer. Web addresses are not tried. Returns nullopt if it is not found or not readable.
std::optional<platform::Cursor> loadCursor(std::string_view name, std::span<const std::string> libraries);

}  // namespace vm
