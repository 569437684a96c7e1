#pragma once
// The client script that stands for each operation of the expression language. Operations that need more than a pattern, such as column
// references and IF, are translated by translate.cpp.

#include <string_view>

#include "vantile/expr/opcode.h"

namespace vn::html {

// When the result of a client form is null. In every case it is null if an operand is null.
enum class NullResult {
  onlyForNullOperands,

  // The client function may return null, for example for a text that is no date. It also accepts null operands.
  fromFunction,

  // The client function may return null, for example for a division by 0, but it accepts no null operands.
  alsoFromFunction,

  // The operand may be a date without a time of day.
  forMissingTime,
};

struct ClientForm {
  OpCode code;

  // "$1" stands for the first operand. "{, $3}" is written only if there is a third operand, and "{$2|null}" is "null" without a second
  // one: braces depend on the first operand in them.
  std::string_view pattern;

  // The names of the script sections that the pattern calls, separated by blanks and in the order in which the page needs them.
  std::string_view sections{};

  NullResult nullResult = NullResult::onlyForNullOperands;

  // Only browsers of the fourth generation have the functions that the pattern calls.
  bool needsModernScript = false;
};

// Returns null if the operation has no pattern.
const ClientForm* findClientForm(OpCode code);

// The section that tells the client script the values of ROWCOUNT, PAGE, PAGECOUNT and ROWHEIGHT. It is the only section of a form that
// needs arguments.
inline constexpr std::string_view pageValuesSection = "PageValues";

}  // namespace vn::html
