#pragma once
// The client objects of columns and computed fields, with their validation rules, formats and expressions.

#include <string>
#include <string_view>

#include "vantile/html/pagewriter.h"
#include "vantile/html/script/translate.h"

namespace vn::html {

// Writes the client object of a column, and those of the objects that depend on it. Must be called inside a script.
void writeColumnScript(PageWriter& page, int column);

// Appends a client function that evaluates `value` and returns its name, such as "htmlvn_price_validate". Returns "null", and appends a
// comment, if the expression has no client form; returns "null" if there is no value.
std::string writeExpressionFunction(PageWriter& page, std::string& script, std::string_view baseName, std::string_view role,
                                    const AttrValue* value, ClientType type);

}  // namespace vn::html
