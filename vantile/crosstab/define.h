#pragma once
// Generates the definition of a crosstab: a grid with its row columns, value columns, subtotals, totals and bands of headings.

#include <memory>
#include <span>
#include <vector>

#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/source.h"
#include "vantile/record/instance.h"

namespace vn::crosstab {

// The Vantile from which a new definition takes its statement, its units and its look.
struct Model {
  const VnInstance& vantile;

  // For each row expression and then each value expression, the number of the column that it continues, or 0.
  std::vector<int> columnOfItem{};

  // The same for the columns whose look they take. These can also belong to another expression.
  std::vector<int> lookOfItem{};

  // The model is an earlier definition of the same crosstab, and passes on its names and headings too.
  bool isCrosstab = false;
};

// In a Vantile that displays the source rows, each expression takes the look of the first column of its own type that it reads.
Model modelOfSourceRows(const VnInstance& vantile, const Lists& lists);

// In an earlier definition, each expression whose text is unchanged takes the look of its former column. A new value looks like a former
// one that was computed from the same argument, such as an average like a sum.
Model modelOfFormerCrosstab(const VnInstance& vantile, const Lists& lists);

// Returns the only key of a dynamic design, whose headers are placeholders.
ColumnKey placeholderKey(const Lists& lists);

// These return null if the lists are too long for a definition. `lists` are those of `source`.
std::unique_ptr<VnInstance> defineStatic(const VnInstance& source, const Lists& lists, std::span<const ColumnKey> keys, const Model& model);
std::unique_ptr<VnInstance> defineDynamic(const VnInstance& source, const Lists& lists, const Model& model);

}  // namespace vn::crosstab
