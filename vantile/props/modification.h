#pragma once
// The three kinds of modify statements: assignments, "create" and "destroy". Each function runs one statement and records its effects in
// the Modification. It returns false, and changes nothing, if the statement is refused.

#include <cstddef>
#include <string>

#include "hostapi/tokenizer.h"
#include "vantile/props/lookup.h"
#include "vantile/record/effects.h"
#include "vantile/record/instance.h"

namespace vn {

// What one list of statements has done so far.
struct Modification {
  VnInstance& vantile;

  // This stays Effects::none until a statement changes the definition.
  Effects effects = Effects::none;

  // The offset of the last value that was given to a list of the crosstab. These take effect together, after all statements.
  std::size_t lastCrosstabStatement = 0;

  // Only the look of objects has changed since the last call of markDefinitionChanged. An expression that reads properties may still give
  // another result. Searching all expressions after every statement would take too long, so that waits until the result is needed.
  bool mayHaveChangedResults = false;

  // Records a change of the definition.
  void noteChange(Effects changeEffects);

  // Call this before code that may evaluate expressions or call foreign code.
  void invalidateResults();
};

// The right-hand side of an assignment.
struct AssignedValue {
  // The quotes and escapes of a string have been removed, and so have the parentheses around an integer.
  std::string text;

  // The value is a list in parentheses, which are part of `text`.
  bool isList = false;
};

bool setProperty(Modification& modification, const ResolvedProperty& property, const AssignedValue& value);

// Parses what follows "create": an object statement, or "tablecolumn(...)".
bool runCreateStatement(Modification& modification, Tokenizer& tokens);

// Parses what follows "destroy": the name of an object, or "column" and the name of a column.
bool runDestroyStatement(Modification& modification, Tokenizer& tokens);

}  // namespace vn
