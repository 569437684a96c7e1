#pragma once
// The window procedure finds the handler of a message in one of two tables: messages.cpp has that of the standard window messages, and
// requests.cpp that of the VnMessage requests.

#include <span>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/sharing.h"

namespace vn {

enum class MessageScope {
  anyVantile,
  // A Vantile that shares the rows of another one forwards the message to that primary Vantile.
  primaryVantile,
  // A Vantile that shows the rows of a crosstab ignores the message and returns 0.
  notCrosstab,
  // A nested report refuses the message with VNE_FAILED.
  notNested,
};

struct MessageEntry {
  unsigned message;
  Param (*handler)(VnInstance& vantile, Param wParam, Param lParam);
  MessageScope scope = MessageScope::anyVantile;
};

// Returns the entries for the VnMessage requests. Their order does not matter.
std::span<const MessageEntry> requestTable();

// The handler of a message that needs nothing but a fixed result.
template <Param result>
Param returnConstant(VnInstance&, Param, Param) {
  return result;
}

}  // namespace vn
