#pragma once
// The moving pictures that a window shows. A painter draws the current frame of an animation, and the window runs a timer for each, which
// advances the frame and invalidates the places where it was drawn. Rows that show the same file in the same object move in step.

#include <memory>
#include <optional>
#include <vector>

#include "hostapi/picture.h"
#include "platform/draw/dc.h"
#include "platform/draw/region.h"
#include "vantile/record/instance.h"

namespace vn {

class Animations {
 public:
  // The timer of an animation has this id plus the animation's index.
  static constexpr int firstTimerId = 100;

  struct Timer {
    int id;
    unsigned delay;
  };

  // Draws the current frame if this object is already showing that picture. Returns false otherwise.
  bool drawIfRunning(Dc& dc, const VnObject& object, const vm::PictureRequest& request, const Rect& rect);

  // Adds an animation, which begins with its first frame.
  void add(const VnObject& object, vm::PictureRequest request, std::shared_ptr<const vm::Picture> picture);

  // Returns the timers that have to be set because their animation is new or has advanced.
  std::vector<Timer> takeTimersToStart();

  // Advances the animation of a timer, and returns the area to invalidate. An animation that has not been drawn since it last advanced is
  // out of sight; it is freed, and the result is nullopt.
  std::optional<Region> advance(Param timerId);

 private:
  struct Animation {
    // This only tells the objects apart, and may have been destroyed.
    const VnObject* object;
    vm::PictureRequest request;
    std::shared_ptr<const vm::Picture> picture;
    int frame = 0;
    std::optional<Region> drawnArea{};
    bool needsTimer = true;
  };

  // The place of a freed animation stays empty until it is used again, so that the others keep their timers.
  std::vector<std::optional<Animation>> slots_;
};

// Returns the animations of the window in which the Vantile is painted, which for a nested report is that of an ancestor.
Animations& animationsOf(VnInstance& vantile);

}  // namespace vn
