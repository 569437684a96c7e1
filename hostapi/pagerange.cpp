#include "hostapi/pagerange.h"

#include <algorithm>
#include <limits>

#include "hostapi/formats/number.h"
#include "hostapi/tokenizer.h"

namespace vm {

PageRange::PageRange(std::string_view text, int parity) : parity_(parity) {
  Tokenizer tokens(text);
  while (tokens.peek().kind != TokenKind::end) {
    const auto first = tokens.take(TokenKind::integer);
    const bool isInterval = tokens.take(TokenKind::symbol, "-");
    const auto last = isInterval ? tokens.take(TokenKind::integer) : first;
    if (!first && !last) return;
    intervals_.push_back(
        {first ? parseLeadingInteger(first->text) : 1, last ? parseLeadingInteger(last->text) : std::numeric_limits<int>::max()});

    // After a single page the comma is optional.
    const bool hasComma = tokens.take(TokenKind::symbol, ",");
    if (isInterval && !hasComma) break;
  }
  isComplete_ = tokens.peek().kind == TokenKind::end;
}

bool PageRange::hasOnlyPages() const {
  return std::ranges::all_of(intervals_, [](const Interval& interval) { return interval.first >= 1 && interval.first <= interval.last; });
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

int PageRange::lastBeginning() const {
  int page = 0;
  for (const Interval& interval : intervals_) page = std::max(page, interval.first);
  return page;
}

}  // namespace vm
