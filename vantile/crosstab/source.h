#pragma once
// The source of a crosstab is a Vantile without a window. It has the columns and the rows that the statement returns, and a crosstab object
// whose three lists of expressions are compiled for those columns.

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/expression.h"
#include "vantile/record/instance.h"

namespace vn::crosstab {

// What a crosstab object says.
struct Texts {
  std::string columns{};
  std::string rows{};
  std::string values{};
  std::string sourceNames{};
};

// Returns empty texts if the Vantile has no crosstab object.
Texts textsOf(const VnInstance& vantile);

// Gives the texts to the Vantile's crosstab object, which it creates if necessary, and compiles them for the Vantile's own columns.
void setTexts(VnInstance& vantile, const Texts& texts);

struct ListItem {
  std::string text;
  ExpressionPtr value;

  // The type of a column that stores the item's values.
  VnColumnType type;
};

struct Lists {
  std::vector<ListItem> columns{};
  std::vector<ListItem> rows{};
  std::vector<ListItem> values{};
};

// Returns nullopt if a list is empty or has not compiled.
std::optional<Lists> listsOf(const VnInstance& source);

// Returns the texts of the items of a list, which need not compile.
std::vector<std::string> itemTextsOf(const std::string& list);

// Returns a column with a unique name for each column of a result.
std::vector<VnColumn> columnsOfResult(std::span<const DbColumnInfo> result);

// Returns a source without rows. The columns take the source names of `texts` if there is one for each. `model` supplies the host, the
// retrieval arguments and the place where rows are stored.
std::shared_ptr<VnInstance> makeSource(std::vector<VnColumn> columns, const Texts& texts, const VnInstance& model);

// Returns a source with other texts for the columns and rows of `holder`. Both Vantiles then have the same Rows object.
std::shared_ptr<VnInstance> makeSourceFrom(VnInstance& holder, const Texts& texts);

}  // namespace vn::crosstab
