#pragma once

namespace vn {

enum ExpressionError : int {  // message ids
  badGroupLevel = 3,
  badExpression = 8,
  missingOpening = 11,
  branchesDiffer = 12,
  missingClosing = 13,
  badArgument = 14,
  missingOperand = 17,
  missingParenthesis = 18,
  missingComma = 22,
  wantsBoolean = 23,
  wantsDate = 24,
  wantsNumber = 25,
  wantsText = 26,
  wantsTime = 27,
  wantsBitmap = 29,
  badColumn = 31,
  nestedAggregate = 35,
  noCrosstabPercent = 36,
  typesDiffer = 109
};

}  // namespace vn
