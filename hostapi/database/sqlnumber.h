#pragma once
// Writes floating-point numbers into SQL statements and scripts, whatever the user's settings are. A server reads exactly the same number.

#include <optional>
#include <string>

namespace vm {

// Returns nullopt for an infinite number and for NaN, which SQL cannot express. A number with more than 15 digits gets an exponent.
std::optional<std::string> numberLiteral(double number);

// Returns the number in a form like "3.0e+10". It must be finite.
std::string scientificLiteral(double number);

}  // namespace vm
