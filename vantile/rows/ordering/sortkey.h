#pragma once
// Encodes values as byte strings that compare, byte by byte, the way the values do. Sorting, group breaks, the group sort and the ranking
// functions all use this encoding, so they cannot disagree about order or equality.
//
// A key is a marker byte, which is 0 for null, followed by the value with its most significant part first. A descending key has the bits of
// its value inverted. No key is a prefix of another, so keys can be concatenated.

#include <string>
#include <string_view>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

// Returns the column's number if the expression is just the current value of a column in the current row, otherwise 0.
int plainColumnNumber(const Expression* expression);

struct SortKey {
  ExpressionPtr value;
  bool descending = false;
  int column = plainColumnNumber(value.get());
};

// Returns the compiled keys of a sort list of the definition.
std::vector<SortKey> sortKeysOf(const VnSortList& list);

// Evaluates the key in the current row and appends its encoding to `bytes`.
void appendSortKey(std::string& bytes, const SortKey& key, Evaluation& evaluation);

// Does the same for a key that is a plain column, when the caller already has the cell and the column's type.
void appendSortKey(std::string& bytes, const SortKey& key, const Cell& cell, VnValueType type);

// Returns whether the encoding of an ascending key stands for null.
inline bool isNullSortKey(std::string_view bytes) { return bytes[0] == 0; }

}  // namespace vn
