#pragma once
// A document does not state the kind of each line. The kind of a line decides that of the next, and in old versions also divides the body
// lines below a heading into items.

#include <cstdint>

#include "richtext/formats/records.h"

namespace richtext::svd {

class LineKinds {
 public:
  explicit LineKinds(Version version) : version_(version) {}

  // The kind with which the next line begins.
  std::uint8_t carried = plainLine;

  // Call this at the end of each line. It may change the kind of that line and of the one before, which is null for the first line.
  void endLine(StoredLine& line, Marks* previous);

 private:
  void divideIntoItems(StoredLine& line, Marks* previous);
  void closeItem(Marks* previous);

  Version version_;
  bool isBelowHeading_ = false;
  bool isInItem_ = false;
};

}  // namespace richtext::svd
