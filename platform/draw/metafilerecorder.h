#pragma once
// Writes the records of a MetafileDc. The Dc hands each drawing call to its recorder after it has applied its mapping, so all coordinates
// here are pixels. The state is read from the Dc and written only where it has changed. This header is private to platform/draw.

#include <cstddef>
#include <initializer_list>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/draw/dc.h"
#include "platform/draw/metafilerecords.h"

namespace platform {

struct PlacedText;

class MetafileRecorder {
 public:
  MetafileRecorder(const Dc::Core& dc, Size extent);

  void line(Point from, Point to);

  // `function` is polygon or polyline.
  void points(MetaFunction function, std::span<const Point> points);

  // `function` is rectangle, ellipse or roundRect; only the last of them uses `corner`.
  void box(MetaFunction function, const Rect& rect, Size corner = {});

  void fill(const Rect& rect, const Brush& brush);
  void invert(const Rect& rect);
  void text(const PlacedText& placed, Font font);
  void bitmap(const Rect& destination, const Bitmap& bitmap, const Rect& source);

  // Returns the complete metafile.
  std::string finish();

 private:
  // The pen, brush or font that was created last.
  struct RecordedObject {
    std::string definition;
    int slot = 0;
  };

  void write(MetaFunction function, std::string_view arguments = {});
  void writeNumbers(MetaFunction function, std::initializer_list<int> arguments);

  // Writes a record that changes the state, unless the same record is still in effect. `setting` identifies what it changes.
  void writeSetting(MetaFunction setting, MetaFunction function, const std::string& arguments);

  void useObject(MetaFunction createFunction, const std::string& definition);
  void useClip();
  void useBackground(bool isOpaque);
  void usePen();
  void useBrush(const Brush& brush);
  void useFont(const LogFont& font);

  const Dc::Core& dc_;
  std::string bytes_;
  std::size_t longestRecordWords_ = 0;
  std::optional<Rect> clip_;

  // The objects by the function that created them, and the arguments of the settings that are in effect.
  std::map<MetaFunction, RecordedObject> objects_;
  std::map<MetaFunction, std::string> settings_;
};

}  // namespace platform
