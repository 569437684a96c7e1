#pragma once
// Generates the text of a definition, either from a SELECT that the database describes or from a list of columns that the caller supplies.
// A style text such as "style(type=form) text(font.weight=700)" chooses the presentation; docs/generating.md lists its clauses.
//
// Both sources become a list of fields (field.h), which a layout (layouts.h) places in a draft (draft.h).

#include <string>

#include "hostapi/database/transaction.h"
#include "vantile/generate/request.h"

namespace vn::generator {

struct Generated {
  // It is empty after a failure.
  std::string syntax{};

  std::string error{};
};

// A SELECT is only described, but a procedure has to be run. Without a statement, the columns of the pending result set are used.
Generated fromSelect(vm::Transaction& database, const Request& request);

Generated fromDescription(const Description& description, const Request& request);

}  // namespace vn::generator
