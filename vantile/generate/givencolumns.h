#pragma once
// Makes the fields of a description that the caller has supplied.

#include "vantile/generate/field.h"
#include "vantile/generate/request.h"

namespace vn::generator {

// Fails for a blob and for too many columns.
FieldsOrError givenFields(const Description& description, const Request& request);

// Returns the message for more columns than a table can have.
std::string tooManyColumnsMessage();

}  // namespace vn::generator
