#pragma once
// The state that the parsing functions of this module pass to each other. Unless they say otherwise, these functions return false or an
// empty result on a syntax error, and leave the tokenizer just behind the last token that they accepted.

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/tokenizer.h"
#include "vantile/expr/attributepool.h"
#include "vantile/record/instance.h"

namespace vn {

struct SyntaxContext {
  enum class Mode {
    // A whole definition is being compiled. Expressions may use names that are declared later, so they are compiled at the end.
    definition,

    // A single statement changes a complete Vantile.
    modification,
  };

  Tokenizer& tokens;
  VnInstance& vantile;

  // Collects the attribute values, whose expressions are compiled later.
  AttributePool& attributes;

  Mode mode = Mode::definition;

  // If this is set, parseProperty calls it after parsing a value, and stores the value only if it returns true.
  std::function<bool()> acceptValue{};

  // Says what is wrong, as in "x needs quotes". It stays empty where the position alone has to tell the user.
  std::string mistake{};

  // Records the cause of a syntax error. The innermost parsing function knows it best, and is the first to call this.
  void explain(std::string_view cause) {
    if (mistake.empty()) mistake = cause;
  }

  // The index that the last keyword of the form "crosstabdata(2)" has given.
  int listIndex = 0;

  // A Vantile has no background or foreground band until an object is placed there. The band waits here until the statement has succeeded.
  std::unique_ptr<VnBand> newBackground{};
  std::unique_ptr<VnBand> newForeground{};

  // Hands the waiting bands over to the Vantile.
  void commitNewBands() {
    if (newBackground) vantile.background = std::move(newBackground);
    if (newForeground) vantile.foreground = std::move(newForeground);
  }
};

}  // namespace vn
