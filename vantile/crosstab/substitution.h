#pragma once
// Adapts the copy of a designed object to its key. The texts of its attributes are rewritten and compiled anew, so that the displayed
// Vantile is a complete definition of its own.

#include <cstddef>
#include <string>
#include <unordered_map>

#include "vantile/crosstab/headers.h"
#include "vantile/expr/attributepool.h"
#include "vantile/record/objects.h"

namespace vn::crosstab {

// A default-constructed one changes no text.
struct Substitution {
  // The names of the design's value columns and objects, and those of their copies for this key.
  std::unordered_map<std::string, std::string> names{};

  // A reference such as "#3" to a column behind the row columns moves by `columnShift`.
  int rowColumnCount = 0;
  int columnShift = 0;

  // The placeholder and the header of each level. Without headers, placeholders stay as they are.
  Headers placeholders{};
  Headers headers{};
  Joining joining = Joining::runTogether;

  // The innermost level that all columns under the copy have in common.
  std::size_t innermostLevel = 0;
};

// Returns the innermost level that a placeholder in the object's text stands for, or -1 if there is none.
int placeholderLevelIn(const VnText& designed, const Substitution& substitution);

// Returns a copy with the same name that belongs to no band. Its expressions are pending in `attributes`.
std::unique_ptr<VnObject> adaptedCopy(const VnObject& designed, const Substitution& substitution, AttributePool& attributes);

// Makes all expressions of a record pending in `attributes`, so that they can be compiled for other columns.
void renewExpressions(const PropertyTable& table, Record& record, AttributePool& attributes);

}  // namespace vn::crosstab
