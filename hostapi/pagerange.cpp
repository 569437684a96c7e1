#include "hostapi/pagerange.h"

#include <algorithm>

#include "hostapi/formats/number.h"
#include "hostapi/tokenizer.h"

namespace vm {

PageRange::PageRange(std::string_view text, int parity) : parity_(parity) {
  Tokenizer tokens(text);
  while (const auto first = tokens.take(TokenKind::integer)) {
    const bool isInterval = tokens.take(TokenKind::symbol, "-");
    const auto last = isInterval ? tokens.take(TokenKind::integer) : first;
    if (!last) return;
    intervals_.push_back({parseLeadingInteger(first->text), parseLeadingInteger(last->text)});

    // After a single page the comma is optional.
    const bool hasComma = tokens.take(TokenKind::symbol, ",");
    if (isInterval && !hasComma) return;
  }
}

bool PageRange::contains(int page) const {
  if (parity_ == (page % 2 == 0 ? oddPages : evenPages)) return false;

  const auto containsPage = [page](const Interval& interval) { return interval.first <= page && page <= interval.last; };
  return intervals_.empty() || std::ranges::any_of(intervals_, containsPage);
}

bool PageRange::containsAnyOf(int pageCount) const {
  for (int page = 1; page <= pageCount; page++) {
    if (contains(page)) return true;
  }
  return false;
}

}  // namespace vm
