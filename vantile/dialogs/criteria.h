#pragma once
// The dialog "Specify Retrieval Criteria", which lets the user restrict a SELECT by example. criteriapage.cpp offers the same grid as a
// page of a property sheet.

#include <optional>
#include <string>

#include "vantile/dialogs/criteriagrid.h"
#include "vantile/record/instance.h"

namespace vn {

struct CriteriaRequest {
  // The statement to which the criteria are added; it must not be a KQSELECT.
  std::string sql{};

  ArgumentNames argumentNames{};

  // The criteria to start with, instead of the remembered ones.
  std::optional<std::string> criteria{};
};

// Returns the statement with the criteria, which the Vantile also remembers. Returns nullopt if the user cancels, if no dialog may be
// shown, or after a message if the Vantile's SELECT takes no criteria. May throw VantileGone.
std::optional<std::string> askForCriteria(VnInstance& vantile, const CriteriaRequest& request);

// Copies a list of names that ends with a null pointer. A null list gives nullopt.
ArgumentNames toArgumentNames(const char* const* names);

}  // namespace vn
