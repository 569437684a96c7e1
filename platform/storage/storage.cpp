#include "platform/storage/storage.h"

#include <algorithm>
#include <utility>

namespace platform {

std::string& Storage::createStream(std::string_view name) { return add({.name = std::string(name)}).bytes; }

Storage& Storage::createStorage(std::string_view name) {
  return *add({.name = std::string(name), .storage = std::make_shared<Storage>()}).storage;
}

Storage::Element& Storage::add(Element element) {
  remove(element.name);
  const auto added = elements_.insert(elements_.end(), std::move(element));
  index_.emplace(added->name, added);
  return *added;
}

Storage::Element* Storage::find(std::string_view name) const {
  const auto found = index_.find(name);
  return found == index_.end() ? nullptr : &*found->second;
}

std::string* Storage::stream(std::string_view name) {
  Element* element = find(name);
  return element && !element->storage ? &element->bytes : nullptr;
}

const std::string* Storage::stream(std::string_view name) const { return const_cast<Storage*>(this)->stream(name); }

std::shared_ptr<Storage> Storage::sharedStorage(std::string_view name) const {
  const Element* element = find(name);
  return element ? element->storage : nullptr;
}

bool Storage::remove(std::string_view name) {
  const auto found = index_.find(name);
  if (found == index_.end()) return false;

  const auto element = found->second;
  index_.erase(found);
  elements_.erase(element);
  return true;
}

bool Storage::isOrContains(const Storage& other) const {
  return this == &other ||
         std::ranges::any_of(elements_, [&](const Element& element) { return element.storage && element.storage->isOrContains(other); });
}

Storage Storage::deepCopy() const {
  Storage copy;
  for (const Element& element : elements_) {
    Element& added = copy.add(element);
    if (element.storage) added.storage = std::make_shared<Storage>(element.storage->deepCopy());
  }
  return copy;
}

bool Storage::copyTo(Storage& target) const {
  if (isOrContains(target)) return false;

  // This storage may be one of the target's elements that are replaced, so everything is copied before the target changes.
  Storage copy = deepCopy();
  for (Element& element : copy.elements_) target.add(std::move(element));
  return true;
}

}  // namespace platform
