#pragma once
// Where the user is in a text: the caret, the other end of the selection, and the format in which the next character is typed.

#include <algorithm>
#include <optional>

#include "richtext/model/text.h"

namespace richtext {

struct Selection {
  Position caret{};

  // The number of columns by which the caret stands beyond the end of its line. They become blanks when something is inserted there.
  int beyond = 0;

  // The fixed end of the selection, or nullopt if nothing is selected. It may equal the caret.
  std::optional<Position> anchor{};

  // The caret holds the picture or input field that follows it.
  bool onObject = false;

  CharFormat typing{};

  // Returns the selected range, which is empty and at the caret if nothing is selected.
  Range range() const { return {std::min(caret, anchor.value_or(caret)), std::max(caret, anchor.value_or(caret))}; }

  bool operator==(const Selection&) const = default;
};

}  // namespace richtext
