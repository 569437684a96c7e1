#include "vantile/record/instance.h"

#include <algorithm>
#include <climits>
#include <cstdint>

#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/units.h"

namespace vn {

namespace {

int borderWidth(int border) {
  constexpr int pixels[] = {0, 4, 1, 4, 0, 2, 2};  // none, shadow, box, the frame of a window that can be resized, line, two with depth
  return border >= 0 && border < int(std::size(pixels)) ? pixels[border] : 0;
}

int rightEdge(const VnInstance& vantile, const VnObject& object) {
  if (const auto* line = cast<VnLine>(&object)) return std::max(line->x1.integer(), line->x2.integer());
  using enum VnObjectType;
  const bool hasFrameInside = object.type == ole || object.type == button || object.type == groupBox;
  const std::int64_t border = hasFrameInside ? 0 : Scale{vantile.units}.toUnitsX(borderWidth(object.border.integer()));
  return int(std::clamp<std::int64_t>(border + object.x.integer() + object.width.integer(), INT_MIN, INT_MAX));
}

}  // namespace

VnInstance::VnInstance() { headers.push_back(std::make_unique<VnBand>(VnBand::header)); }

std::vector<VnBand*> VnInstance::bands() const {
  std::vector<VnBand*> all;
  const auto take = [&](const VnBand* band) {
    if (band) all.push_back(const_cast<VnBand*>(band));
  };
  take(background.get());
  for (const auto& header : headers) take(header.get());
  take(&summary);
  take(&footer);
  take(&detail);
  take(foreground.get());
  for (const auto& group : groups) {
    take(&group->header);
    take(&group->trailer);
  }
  return all;
}

VnObject& VnInstance::addObject(VnBand& band, std::unique_ptr<VnObject> object) {
  VnObject& added = *object;
  band.objects.push_back(std::move(object));
  added.band = &band;
  ++objectCounts_[std::size_t(added.type)];
  if (!added.name.empty()) objectsByName_.emplace(added.name, &added);
  if (!added.sizeToDisplay) rightmostEdge = std::max(rightmostEdge, rightEdge(*this, added));
  linkToColumn(added);
  return added;
}

std::unique_ptr<VnObject> VnInstance::removeObject(VnObject& object) {
  auto& siblings = object.band->objects;
  const auto place = std::find_if(siblings.begin(), siblings.end(), [&](const auto& other) { return other.get() == &object; });
  std::unique_ptr<VnObject> removed = std::move(*place);
  siblings.erase(place);
  object.band = nullptr;
  --objectCounts_[std::size_t(object.type)];
  unregisterName(object);
  if (VnColumn* column = columnOf(*this, object); column && column->object == &object) {
    column->object = nullptr;
    for (VnBand* band : bands())
      for (const auto& other : band->objects)
        if (columnOf(*this, *other) == column) linkToColumn(*other);
  }
  return removed;
}

void VnInstance::linkToColumn(VnObject& object) {
  if (VnColumn* column = columnOf(*this, object); column && !column->object) column->object = &object;
}

void VnInstance::unregisterName(const VnObject& object) {
  const auto [first, end] = objectsByName_.equal_range(object.name);
  const auto entry = std::find_if(first, end, [&](const auto& named) { return named.second == &object; });
  if (entry != end) objectsByName_.erase(entry);
}

bool VnInstance::renameObject(VnObject& object, std::string_view name) {
  std::string wanted = mbcs::lower(name);
  if (VnObject* holder = findObject(wanted); holder && holder != &object) return false;
  unregisterName(object);
  object.name = std::move(wanted);
  if (!object.name.empty()) objectsByName_.emplace(object.name, &object);
  return true;
}

VnObject* VnInstance::findObject(std::string_view name) const {
  auto entry = objectsByName_.find(name);  // expressions ask for every row, and in lower case
  if (entry == objectsByName_.end()) entry = objectsByName_.find(mbcs::lower(name));
  return entry == objectsByName_.end() ? nullptr : entry->second;
}

std::vector<VnColumnObject*> VnInstance::columnObjects() const {
  const bool tabs = processing != labelStyle && !objectCount(VnObjectType::report);
  std::vector<std::pair<int, VnColumnObject*>> found;
  for (VnBand* band : bands())
    for (const auto& object : band->objects)
      if (auto* column = cast<VnColumnObject>(object.get()))
        found.emplace_back(tabs && band == &detail && column->tabSequence ? column->tabSequence : INT_MAX, column);
  std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<VnColumnObject*> ordered;
  for (const auto& [place, column] : found) ordered.push_back(column);
  return ordered;
}

}  // namespace vn
