#include "vantile/expr/compare.h"

#include <optional>

#include "vantile/expr/exactnumber.h"

namespace vn {

int compareLastDigits(const Cell& a, const Cell& b) {
  if (!hasMoreDigitsThanDouble(a) || !hasMoreDigitsThanDouble(b) || a.decimal() == b.decimal()) return 0;
  return a.decimal() < b.decimal() ? -1 : 1;
}

int compareLastDigits(const ComparedNumber& a, const ComparedNumber& b) {
  const std::optional<Cell> storedA = storedNumber(*a.source, *a.evaluation);
  const std::optional<Cell> storedB = storedA ? storedNumber(*b.source, *b.evaluation) : std::nullopt;
  return storedB ? compareLastDigits(*storedA, *storedB) : 0;
}

}  // namespace vn
