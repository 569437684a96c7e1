#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace vn {

class StateSlots {  // what higher rooms keep with a record, each under a type of its own
 public:
  StateSlots() = default;
  StateSlots(const StateSlots&) {}  // a copied record starts without state
  StateSlots(StateSlots&&) noexcept = default;
  StateSlots& operator=(const StateSlots&) {
    values_.clear();
    return *this;
  }
  StateSlots& operator=(StateSlots&&) noexcept = default;
  template <class T>
  T* find() const {  // null until there is one
    for (const auto& [key, value] : values_)
      if (key == &keyOf<T>) return static_cast<T*>(value.get());
    return nullptr;
  }
  template <class T>
  T& get() {  // made as T{} at the first use, gone with the record
    if (T* value = find<T>()) return *value;
    const auto made = std::make_shared<T>();
    set<T>(made);
    return *made;
  }
  template <class T>
  void set(std::shared_ptr<T> value) {  // also for an interface that a higher room fills in; null takes it away
    std::erase_if(values_, [](const auto& entry) { return entry.first == &keyOf<T>; });
    if (value) values_.emplace_back(&keyOf<T>, std::move(value));
  }

 private:
  template <class T>
  static inline char keyOf = 0;  // its address is the key
  std::vector<std::pair<const void*, std::shared_ptr<void>>> values_;
};

}  // namespace vn
