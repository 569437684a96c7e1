#pragma once
// The pages that a print job prints, as a user writes them in a print dialog: a list of pages and intervals, and a choice of even or odd.

#include <string_view>
#include <vector>

namespace vm {

class PageRange {
 public:
  // The values of the property "print.page.rangeinclude".
  enum Parity { allPages, evenPages, oddPages };

  // `text` is a list such as "2,5-7", which is parsed up to its first error. An empty list means every page.
  PageRange(std::string_view text, int parity);

  // Whether the text names no page at all, and so means every page.
  bool isEmpty() const { return intervals_.empty(); }

  bool contains(int page) const;

  // Whether a document of this many pages has one that the range contains.
  bool containsAnyOf(int pageCount) const;

 private:
  struct Interval {
    int first;
    int last;
  };

  std::vector<Interval> intervals_;
  int parity_;
};

}  // namespace vm
