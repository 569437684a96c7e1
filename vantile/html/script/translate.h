#pragma once
// Translates the engine's expressions into client script. A translated expression gives what the engine gives; what cannot be translated
// is left to the server.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/expr/expression.h"
#include "vantile/record/attr.h"

namespace vn::html {

// The type that the client function of an expression returns.
enum class ClientType { boolean = 0, text = 1, number = 2, displayFormat = 3, dateTime = 5 };
ClientType clientTypeOf(ResultType type);

struct Translation {
  // Statements that set the variable `result`.
  std::string body;

  // The support sections that the statements use, in the order in which the page needs them.
  std::vector<std::string_view> sections;

  // The computed fields whose client functions are called.
  std::vector<std::string> fields;
};

// Returns nullopt if some part of the expression has no client form. `hasModernScript` is that of the Settings.
std::optional<Translation> translate(const AttrValue& value, ClientType type, bool hasModernScript);

// The expression's source as a comment of the client script.
std::string sourceComment(const AttrValue& value);

}  // namespace vn::html
