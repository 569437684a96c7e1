#include "vantile/record/instance.h"

#include <algorithm>
#include <climits>
#include <cstddef>
#include <tuple>
#include <utility>

#include "mbcs/mbcs.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"

namespace vn {

namespace {

std::unique_ptr<VnObject> extractObject(std::vector<std::unique_ptr<VnObject>>& objects, const VnObject& object) {
  const auto position = std::ranges::find(objects, &object, &std::unique_ptr<VnObject>::get);
  std::unique_ptr<VnObject> extracted = std::move(*position);
  objects.erase(position);
  return extracted;
}

// A name that several objects have means the last on the page, so that the sum below the rows can have the name of what it adds up. The
// order of their statements must not matter, because a definition is saved in another order.
std::tuple<std::ptrdiff_t, int, std::size_t> searchPosition(const VnObject& object) {
  constexpr VnBand::Kind bands[] = {VnBand::background,   VnBand::header,  VnBand::groupHeader, VnBand::detail,
                                    VnBand::groupTrailer, VnBand::summary, VnBand::footer,      VnBand::foreground};
  if (!object.band) return {};
  return {std::ranges::find(bands, object.band->kind) - bands, object.band->index, object.band->positionOf(object)};
}

}  // namespace

std::size_t VnBand::positionOf(const VnObject& object) const {
  return std::size_t(std::ranges::find(objects, &object, &std::unique_ptr<VnObject>::get) - objects.begin());
}

void VnBand::moveLastObjectTo(std::size_t position) { std::rotate(objects.begin() + position, objects.end() - 1, objects.end()); }

VnInstance::VnInstance() { headers.push_back(std::make_unique<VnBand>(VnBand::header)); }

std::vector<VnBand*> VnInstance::bands() const {
  std::vector<VnBand*> result;
  const auto append = [&](const VnBand* band) {
    if (band) result.push_back(const_cast<VnBand*>(band));
  };

  append(background.get());
  for (const auto& header : headers) append(header.get());
  append(&summary);
  append(&footer);
  append(&detail);
  append(foreground.get());
  for (const auto& group : groups) {
    append(&group->header);
    append(&group->trailer);
  }
  return result;
}

VnBand* VnInstance::findHeader(int number) const {
  for (const auto& header : headers)
    if (header->index + 1 == number) return header.get();
  return nullptr;
}

VnObject& VnInstance::addObject(VnBand& band, std::unique_ptr<VnObject> object) {
  VnObject& added = *band.objects.emplace_back(std::move(object));
  added.band = &band;

  ++objectCounts_[std::size_t(added.type)];
  if (!added.name.empty()) objectsByName_.emplace(added.name, &added);
  linkToColumn(added);
  return added;
}

std::unique_ptr<VnObject> VnInstance::removeObject(VnObject& object) {
  unregisterName(object);
  if (!object.band) {
    std::unique_ptr<VnObject> field = extractObject(object.type == VnObjectType::column ? richTextColumns : richTextComputes, object);
    unlinkFromColumn(object);
    return field;
  }

  if (GridTable* const grid = gridTableOf(*this)) grid->remove(object);
  std::unique_ptr<VnObject> removed = extractObject(object.band->objects, object);
  object.band = nullptr;
  --objectCounts_[std::size_t(object.type)];
  unlinkFromColumn(object);
  return removed;
}

void VnInstance::linkToColumn(VnObject& object) {
  VnColumn* const column = columnOf(*this, object);
  if (column && !column->object) column->object = &object;
}

// If another object displays the same column, it takes over.
void VnInstance::unlinkFromColumn(const VnObject& object) {
  VnColumn* const column = columnOf(*this, object);
  if (!column || column->object != &object) return;

  column->object = nullptr;
  forEachObject(*this, [&](VnObject& other) {
    if (columnOf(*this, other) == column) linkToColumn(other);
  });
}

void VnInstance::unregisterName(const VnObject& object) {
  const auto [first, last] = objectsByName_.equal_range(object.name);
  const auto entry = std::find_if(first, last, [&](const auto& candidate) { return candidate.second == &object; });
  if (entry != last) objectsByName_.erase(entry);
}

bool VnInstance::renameObject(VnObject& object, std::string_view name) {
  std::string newName = mbcs::lower(name);
  const VnObject* const namesake = findObject(newName);
  if (namesake && namesake != &object) return false;

  unregisterName(object);
  object.name = std::move(newName);
  if (!object.name.empty()) objectsByName_.emplace(object.name, &object);
  return true;
}

VnObject* VnInstance::findObject(std::string_view name) const {
  // Expressions look up names for every row, and theirs are already in lower case.
  auto [first, last] = objectsByName_.equal_range(name);
  if (first == last) std::tie(first, last) = objectsByName_.equal_range(mbcs::lower(name));
  if (first == last) return nullptr;
  return std::ranges::max_element(first, last, {}, [](const auto& entry) { return searchPosition(*entry.second); })->second;
}

std::vector<VnColumnObject*> VnInstance::columnObjects() const {
  std::vector<VnColumnObject*> columns;
  for (const VnBand* band : bands())
    for (const auto& object : band->objects)
      if (auto* column = cast<VnColumnObject>(object.get())) columns.push_back(column);

  // Labels cannot be edited, and neither can a Vantile that contains a nested report.
  const bool hasTabOrder = processing != labelStyle && objectCount(VnObjectType::report) == 0;
  const auto tabPosition = [&](const VnColumnObject* column) {
    const bool isTabStop = hasTabOrder && column->band == &detail && column->tabSequence != 0;
    return isTabStop ? column->tabSequence : INT_MAX;
  };
  std::ranges::stable_sort(columns, {}, tabPosition);
  return columns;
}

vm::HostContext& detachHostContext(VnInstance& vantile) {
  const auto copy = vantile.host ? std::make_shared<vm::HostContext>(*vantile.host) : std::make_shared<vm::HostContext>();
  vantile.host = copy;
  return *copy;
}

void forEachExpression(const VnInstance& vantile, const std::function<void(const Expression&)>& visit) {
  const auto visitRecord = [&](const PropertyTable& table, const Record& record) {
    // The cast is safe because the attributes are only read.
    forEachAttr(table, const_cast<Record&>(record), [&](const VnAttr& attr) {
      if (attr->expression) visit(*attr->expression);
    });
  };

  visitRecord(vantileProperties(), vantile);
  if (vantile.table) visitRecord(tableProperties(), *vantile.table);
  for (const VnBand* band : vantile.bands()) visitRecord(bandProperties(band->kind), *band);
  for (const auto& group : vantile.groups) visitRecord(groupProperties(), *group);
  visitRecord(htmlSettingsProperties(), vantile);
  forEachObject(vantile, [&](const VnObject& object) { visitRecord(propertiesOf(object.type), object); });
}

}  // namespace vn
