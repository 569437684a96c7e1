#pragma once

#include <memory>

#include "vantile/record/value.h"

namespace vn {

class Slots {  // what higher rooms keep with a record, each under a type of its own
 public:
  Slots();
  Slots(const Slots&);  // a copied record starts without state
  Slots& operator=(const Slots&);
  template <class T>
  T* find() const;  // null until there is one
  template <class T>
  T& get();  // made as T{} at the first use, gone with the record
  template <class T>
  void set(std::shared_ptr<T> value);  // also for an interface that a higher room fills in
};

}  // namespace vn
