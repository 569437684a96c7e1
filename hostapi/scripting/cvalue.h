#pragma once
// Converts between HostValue and VmValue, the form in which C programs pass and read the values of a call.

#include <string>
#include <vector>

#include "hostapi/hostcontext.h"
#include "include/kqvm80.h"

namespace vm {

// Copies a value. A decimal whose text is malformed or too long becomes NaN, so that it is refused instead of being taken for a null.
HostValue fromCValue(const VmValue& value);

// Presents a HostValue as a VmValue, and owns the memory that this needs.
class CValueView {
 public:
  // The result points into `value` and into this object. Showing an unchanged value again leaves earlier results valid.
  const VmValue& show(const HostValue& value);

 private:
  void showList(const std::vector<HostValue>& list);
  void showBytes(const std::string& bytes);

  VmValue shown_{};
  std::string decimalText_;
  std::vector<CValueView> elementViews_;
  std::vector<VmValue> elements_;
};

}  // namespace vm
