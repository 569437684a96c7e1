#include "vantile/expr/compare.h"

namespace vn {

namespace {

// Compares a number with a literal that has decimals.
int compareWithFraction(const ComparedNumber& number, const Decimal& fraction) {
  const std::optional<Cell> stored = storedNumber(*number.source, *number.evaluation);
  return stored && hasMoreDigitsThanDouble(*stored) ? compareLastDigits(*stored, Cell(fraction)) : 0;
}

}  // namespace

int compareLastDigits(const Cell& a, const Cell& b) {
  if (!a.isDecimal() || !b.isDecimal() || a.decimal() == b.decimal()) return 0;
  return a.decimal() < b.decimal() ? -1 : 1;
}

int compareLastDigits(const ComparedNumber& a, const ComparedNumber& b) {
  if (isFraction(*a.source)) return compareWithFraction(b, *a.source->exactValue) * -1;
  if (isFraction(*b.source)) return compareWithFraction(a, *b.source->exactValue);

  const std::optional<Cell> storedA = storedNumber(*a.source, *a.evaluation);
  const std::optional<Cell> storedB = storedA ? storedNumber(*b.source, *b.evaluation) : std::nullopt;
  return storedB ? compareLastDigits(*storedA, *storedB) : 0;
}

}  // namespace vn
