#pragma once
// State that higher modules attach to a record of a lower one. A module declares a struct of its own and calls
// `record.state.get<MyState>()`. The record then owns that struct without having to know its type.

#include <memory>
#include <utility>
#include <vector>

namespace platform {

// Holds at most one value of each type.
class StateSlots {
 public:
  StateSlots() = default;

  // State belongs to one record, so a copy starts empty, and assigning a copy discards the state of the target.
  StateSlots(const StateSlots&) {}
  StateSlots& operator=(const StateSlots&) {
    slots_.clear();
    return *this;
  }

  StateSlots(StateSlots&&) noexcept = default;
  StateSlots& operator=(StateSlots&&) noexcept = default;

  // Returns the value of type T, or null if there is none.
  template <class T>
  T* find() const {
    for (const Slot& slot : slots_)
      if (slot.key == &typeKey<T>) return static_cast<T*>(slot.value.get());
    return nullptr;
  }

  // Returns the value of type T, and default-constructs it on first use.
  template <class T>
  T& get() {
    if (T* value = find<T>()) return *value;

    const auto value = std::make_shared<T>();
    set<T>(value);
    return *value;
  }

  // Replaces the value of type T; null removes it. T may be an interface that a higher module implements.
  template <class T>
  void set(std::shared_ptr<T> value) {
    std::erase_if(slots_, [](const Slot& slot) { return slot.key == &typeKey<T>; });
    if (value) slots_.push_back({&typeKey<T>, std::move(value)});
  }

 private:
  struct Slot {
    const void* key;
    std::shared_ptr<void> value;
  };

  // Every type gets its own variable, whose address identifies the type.
  template <class T>
  static inline char typeKey = 0;

  std::vector<Slot> slots_;
};

}  // namespace platform
