#pragma once
// Turns the requests of events.h into RTF text. It knows nothing of documents; exporter.h decides what is requested, and in which order.

#include <string>

#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

// Returns whether the writer knows a request of this number.
bool isWriteRequest(unsigned number);

class Writer {
 public:
  // The text for a file has CR LF before each table, paragraph end and page break. That for memory has none.
  explicit Writer(Medium medium) : medium_(medium) {}

  // Returns false for an unknown request, a missing record, or a font of an unknown family.
  bool write(Write request, Param value = 0);

  // Returns the text that has been written, and leaves the writer empty.
  std::string take();

 private:
  Medium medium_;
  std::string text_;
  int nextColor_ = 0;
};

}  // namespace richtext::rtf
