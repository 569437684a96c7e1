#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "platform/draw/bitmap.h"
#include "platform/draw/device.h"
#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "platform/draw/style.h"

struct _cairo_surface;

namespace platform {

class Dc {
 public:
  explicit Dc(Bitmap& target);  // draws into a picture, and may outlive it
  Dc(Dc&&) noexcept;
  Dc& operator=(Dc&&) noexcept;
  ~Dc();
  // For `window`: where it lies on its surface, what of it shows, in pixels of the surface. State and clip stay.
  void attach(Bitmap& surface, Point origin, const Region& visible);
  Dc share() const;  // for `window`: this very Dc once more, as a window with CS_OWNDC hands out its own
  const Device& device() const;

  // state; a setter answers the former value
  struct Core;
  struct State;
  class SavedState {
   public:
    ~SavedState();

   private:
    friend Dc;
    explicit SavedState(Core& core);
    SavedState(const SavedState&) = delete;
    Core& core_;
    std::unique_ptr<State> former_;
  };
  [[nodiscard]] SavedState saveDC();  // all state is back when the answer goes
  void selectObject(const Pen& pen);
  void selectObject(const Brush& brush);
  void selectObject(Font font);
  Font font() const;
  Color setTextColor(Color color);
  Color setBkColor(Color color);
  Color getTextColor() const;
  Color getBkColor() const;
  int setBkMode(int mode);                   // OPAQUE, TRANSPARENT
  void selectClipRgn(const Region& region);  // replaces the former one
  void selectClipRgn();                      // none
  void intersectClipRect(const Rect& rect);
  Rect getClipBox() const;

  // drawing
  void moveTo(Point point);
  void lineTo(Point point);
  void rectangle(const Rect& rect);
  void roundRect(const Rect& rect, int width, int height);
  void ellipse(const Rect& rect);
  void fillRect(const Rect& rect, const Brush& brush);
  void drawFocusRect(const Rect& rect);
  int drawText(std::string_view text, const Rect& rect, unsigned format);  // answers the height
  void textOut(Point point, std::string_view text, unsigned options = 0, const Rect& rect = {},
               std::span<const int> advances = {});                     // and ExtTextOut
  void bitBlt(const Rect& to, const Bitmap& bitmap, const Rect& from);  // stretches when the sizes differ
  Region scrollDC(int dx, int dy, const Rect& rect, const Rect& clip);  // moves pixels; answers what they uncover
  void invertRgn(const Region& region, Color mask = 0xFFFFFF);          // pixel ^= mask

 protected:
  // For paper and whatever else cairo can draw on. (0, 0) is the corner of the area that `device` can draw on, one unit its pixel.
  explicit Dc(const Device& device);       // measures, and draws nowhere
  void setPaper(_cairo_surface* surface);  // drawing goes there from now on; null: nowhere. Its units are points, its corner the sheet's

 private:
  explicit Dc(std::shared_ptr<Core> core);
  std::shared_ptr<Core> core_;
};

}  // namespace platform
