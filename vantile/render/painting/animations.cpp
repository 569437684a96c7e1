#include "vantile/render/painting/animations.h"

#include <algorithm>
#include <utility>

#include "vantile/children/child.h"

namespace vn {

bool Animations::drawIfRunning(Dc& dc, const VnObject& object, const vm::PictureRequest& request, const Rect& rect) {
  const auto found = std::ranges::find_if(slots_, [&](const std::optional<Animation>& slot) {
    return slot && slot->object == &object && slot->request.namesSamePicture(request);
  });
  if (found == slots_.end()) return false;

  Animation& animation = **found;
  animation.picture->drawFrame(dc, {rect.left, rect.top}, animation.frame);
  if (animation.drawnArea)
    *animation.drawnArea |= Region(rect);
  else
    animation.drawnArea = Region(rect);
  return true;
}

void Animations::add(const VnObject& object, vm::PictureRequest request, std::shared_ptr<const vm::Picture> picture) {
  auto slot = std::ranges::find_if(slots_, [](const std::optional<Animation>& each) { return !each; });
  if (slot == slots_.end()) slot = slots_.emplace(slots_.end());

  *slot = Animation{&object, std::move(request), std::move(picture)};
}

std::vector<Animations::Timer> Animations::takeTimersToStart() {
  std::vector<Timer> timers;
  for (std::size_t index = 0; index < slots_.size(); index++) {
    std::optional<Animation>& slot = slots_[index];
    if (slot && std::exchange(slot->needsTimer, false)) timers.push_back({firstTimerId + int(index), slot->picture->delayOf(slot->frame)});
  }
  return timers;
}

std::optional<Region> Animations::advance(Param timerId) {
  const Param index = timerId - firstTimerId;
  if (index < 0 || index >= std::ssize(slots_)) return std::nullopt;

  std::optional<Animation>& slot = slots_[std::size_t(index)];
  if (!slot || !slot->drawnArea) {
    slot.reset();
    return std::nullopt;
  }

  slot->frame = (slot->frame + 1) % slot->picture->frameCount();
  slot->needsTimer = true;
  return std::exchange(slot->drawnArea, std::nullopt);
}

Animations& animationsOf(VnInstance& vantile) {
  const ChildLink* const link = childLinkOf(vantile);
  const bool isNestedReport = link && link->shownBy.type == VnObjectType::report;
  return isNestedReport ? animationsOf(link->parent) : vantile.state.get<Animations>();
}

}  // namespace vn
