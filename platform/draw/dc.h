#pragma once
// The device context, through which all drawing is done, whether into a bitmap, a window or a printed page. The functions have the names
// and the behavior of their counterparts in the Windows GDI. Coordinates are pixels of the device unless a Mapping is set, and a rectangle
// does not include its right and bottom edge. On a screen only text and drawPath are antialiased, so that hit tests agree exactly with what
// is visible.

#include <memory>
#include <span>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/draw/device.h"
#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/mapping.h"
#include "platform/draw/region.h"
#include "platform/draw/style.h"

struct _cairo_surface;

namespace platform {

struct Enlargement;

// A point of a path. Whole coordinates are the centers of pixels.
struct PathPoint {
  double x = 0;
  double y = 0;
};

enum class PathKind { open, closed };

// A new Dc has a black pen, a white brush, the system font, black text on white, the background mode OPAQUE, and no clip region.
class Dc {
 public:
  // These are implementation details, defined in dccore.h.
  struct Core;
  struct State;

  // Restores the state that saveDC has saved when it is destroyed.
  class SavedState {
   public:
    ~SavedState();

   private:
    friend Dc;
    explicit SavedState(Core& core);
    SavedState(const SavedState&) = delete;

    Core& core_;
    std::unique_ptr<State> state_;
  };

  // Draws into a bitmap. It is safe to destroy the bitmap first.
  explicit Dc(Bitmap& target);

  Dc(Dc&&) noexcept;
  Dc& operator=(Dc&&) noexcept;
  ~Dc();

  const Device& device() const;

  // Returns false for a printer and for a metafile.
  bool isScreen() const;

  // ---- For the window module ----

  // Directs the drawing to `surface`, with the coordinate (0, 0) at `origin`. Only the pixels of the surface within `visible` can change.
  // The state, including the clip region, is not affected.
  void attach(Bitmap& surface, Point origin, const Region& visible);

  // After attach, this makes the Dc draw everything on an enlarged copy of the surface, too.
  void attachEnlarged(Bitmap& copy, Point origin, const Enlargement& enlargement);

  // Returns a second object for the same device context, as a window with CS_OWNDC needs it.
  Dc share() const;

  // ---- The state; a setter with a result returns the previous value ----

  // Saves everything that this section sets, and the current position, until the result goes out of scope.
  [[nodiscard]] SavedState saveDC();

  void selectObject(const Pen& pen);
  void selectObject(const Brush& brush);
  void selectObject(Font font);
  Brush brush() const;
  Font font() const;

  Color setTextColor(Color color);
  Color getTextColor() const;
  Color setBkColor(Color color);

  // In OPAQUE mode the background color is drawn behind text and in the gaps of dashes and hatches. In TRANSPARENT mode it is not.
  int setBkMode(int mode);

  // The TA_ flags say which point of its text textOut places at the given position. The default is the top left corner.
  unsigned setTextAlign(unsigned flags);
  unsigned getTextAlign() const;

  // A mapping scales all coordinates, pens and fonts. Only regions always use pixels. Each character stays where the unscaled
  // font would put it, and no filled rectangle shrinks below one pixel. A mapping with an extent of 0 is ignored.
  Mapping mapping() const;
  void setMapping(const Mapping& mapping);

  // These convert a logical point to device pixels and back.
  Point LPtoDP(Point point) const;
  Point DPtoLP(Point point) const;

  // Replaces the clip region. The overload without an argument removes it.
  void selectClipRgn(const Region& region);
  void selectClipRgn();

  void intersectClipRect(const Rect& rect);
  void intersectClipRgn(const Region& region);

  // Returns the bounding box of all pixels that drawing can currently change.
  Rect getClipBox() const;

  // ---- Lines and shapes ----

  // lineTo draws from the current position up to, but not including, `point`. Both make `point` the current position.
  void moveTo(Point point);
  void lineTo(Point point);

  // Draws lines through the points, without the last point. It neither uses nor changes the current position.
  void polyline(std::span<const Point> points);

  // Closes the outline, fills it with the brush by the even-odd rule, and draws it with the pen.
  void polygon(std::span<const Point> points);

  // Draws antialiased lines through the points, including both ends. A closed path is first filled as by polygon. The pen's width counts in
  // pixels of a screen, so a line is as heavy on paper. A metafile records the points rounded.
  void drawPath(std::span<const PathPoint> points, PathKind kind);

  // These fill the shape with the brush and outline it with the pen. With the null pen the shape is one pixel narrower and lower.
  // `cornerWidth` and `cornerHeight` are the diameters of the ellipse that rounds the corners.
  void rectangle(const Rect& rect);
  void roundRect(const Rect& rect, int cornerWidth, int cornerHeight);
  void ellipse(const Rect& rect);

  void fillRect(const Rect& rect, const Brush& brush);

  // Fills the outermost pixels of the rectangle.
  void frameRect(const Rect& rect, const Brush& brush);

  // Inverts every other pixel along the inner edge, so a second call removes the frame. It has no effect on paper.
  void drawFocusRect(const Rect& rect);

  // ---- Text ----

  // Lays out and draws text within `rect` according to the DT_ flags in `format`. Returns the height of the text.
  int drawText(std::string_view text, const Rect& rect, unsigned format);

  // Draws one line of text at `point`; see setTextAlign. `rect` is used by the ETO_ flags in `options`. If `advances` is given, it
  // has one entry for each byte of the text and replaces the widths of the characters.
  void textOut(Point point, std::string_view text, unsigned options = 0, const Rect& rect = {}, std::span<const int> advances = {});

  // ---- Pixels ----

  // Draws the part `source` of the bitmap, stretched to `destination` without interpolation. Transparency is respected.
  void bitBlt(const Rect& destination, const Bitmap& bitmap, const Rect& source);

  // Combines each pixel with `mask` by exclusive or. On paper and in a metafile only the default mask has an effect.
  void invertRgn(const Region& region, Color mask = whiteColor);

 protected:
  // Creates a Dc that can measure but draws nothing until setPaper is called.
  explicit Dc(const Device& device);

  // Directs the drawing to a cairo surface that represents the whole sheet in points, or nowhere if it is null. The coordinate (0, 0) is
  // the corner of the device's drawable area.
  void setPaper(_cairo_surface* surface);

  // Directs the drawing to what the target draws on now; see SheetDc.
  void setSheet(Dc& target, Point origin, double scale);

  Core& core() { return *core_; }

 private:
  explicit Dc(std::shared_ptr<Core> core);

  std::shared_ptr<Core> core_;
};

}  // namespace platform
