// The pages that a print job prints, as a user writes them in a print dialog: a list of pages and intervals, and a choice of even or odd.
#pragma once

#include <string_view>
#include <vector>

namespace vm {

class PageRange {
 public:
  // The values of the property "print.page.rangeinclude".
  enum Parity { allPages, evenPages, oddPages };

  // `text` is a list such as "2,5-7,9-", which is parsed up to its first error. "9-" are the pages from 9 on and "-9" those up to 9. An
  // empty list means every page.
  PageRange(std::string_view text, int parity);

  bool contains(int page) const;

  // Returns whether a document of this many pages has one that the range contains.
  bool containsAnyOf(int pageCount) const;

  // Returns whether the whole text is such a list, and names only pages that a document can have.
  bool isMeaningful() const { return isComplete_ && hasOnlyPages(); }

  // Returns the last page with which an item of the list begins, or 0 if the list is empty.
  int lastBeginning() const;

 private:
  struct Interval {
    int first;
    int last;
  };

  bool hasOnlyPages() const;

  std::vector<Interval> intervals_;
  bool isComplete_ = false;
  int parity_;
};

}  // namespace vm
