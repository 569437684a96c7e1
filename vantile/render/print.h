#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "platform/print/printer.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

class PageRange {  // "2,5-7" out of all, only the even or only the odd pages (0, 1, 2)
 public:
  PageRange(std::string_view text, int include);
  bool contains(int page) const;

 private:
  std::vector<std::pair<int, int>> intervals_;  // none: every page
  int include_;
};
int printJob(VnInstance& vantile, bool quiet);            // 0; -1: refused, cancelled or failed. quiet: without any dialog
int printInto(VnInstance& vantile, PrinterDc& document);  // as further pages of a document that somebody else has begun and will end
int cancelPrint(VnInstance& vantile);                     // 1: what is being printed never arrives; -1: nothing is
bool isPrinting(const VnInstance& vantile);

}  // namespace vn
