#pragma once

#include <memory>
#include <span>
#include <vector>

#include "include/kqvm80.h"
#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

class Dependents {  // who shows what; made anew after the definition has changed
 public:
  struct Entry {
    VnObject* object;
    bool otherRows;
  };  // otherRows: it reads another row than its own
  explicit Dependents(const VnInstance& vantile);
  std::span<const Entry> ofColumn(int column) const, ofPage() const, ofClock() const, ofRowSet() const,
      ofCurrentRow() const;  // newest first
};
std::vector<std::shared_ptr<Aggregate>> aggregatesOf(const VnInstance& vantile);  // each once; equal ones share what `rows` computes

}  // namespace vn
