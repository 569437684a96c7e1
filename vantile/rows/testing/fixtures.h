#pragma once
// For tests and benchmarks.

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "vantile/expr/attributes.h"
#include "vantile/expr/parser.h"
#include "vantile/record/instance.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/compiler.h"

namespace vn {

inline std::unique_ptr<VnInstance> makeVantile(
    std::string_view definition) {  // compiled, holding the rows of its data statement; no window
  CompileResult compiled = compileSyntax(definition);
  if (!compiled.vantile) throw std::invalid_argument(compiled.error);
  loadDataStatement(*compiled.vantile);
  return std::move(compiled.vantile);
}

// What an expression is in a row; "error 8" when it does not compile.
inline std::string evaluate(VnInstance& vantile, std::string_view text, long row = 0) {
  const ParseResult parsed = parseExpression(text, *makeNameResolver(vantile));
  if (!parsed.expression()) return "error " + std::to_string(int(parsed.error()));
  Evaluation at(vantile, viewOf(vantile), row);
  return evaluateToText(*parsed.expression(), at);
}

inline std::string joinFirstColumn(VnInstance& vantile) {  // of all rows, one after the other
  std::string all;
  for (long row = 0; row < viewOf(vantile).rowCount(); row++) all += viewOf(vantile).cells(row)[1].text();
  return all;
}

}  // namespace vn
