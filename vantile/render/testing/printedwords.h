#pragma once
// Reads the words of a printed document with their places. The tests read thousands of sheets, so no program is started for it.

#include <string>
#include <vector>

#include "platform/draw/geometry.h"

namespace vn {

// Sheets count from 0, and lengths are thousandths of an inch from the corner of the margins, which are an inch wide.
struct PrintedWord {
  std::string text;
  int sheet;
  platform::Rect rect;
};

// Returns also what lies outside the margins, where it has been cut off.
std::vector<PrintedWord> wordsOfDocument(const std::string& pdfPath);

// Returns the text of each sheet, with a line feed after each line.
std::vector<std::string> sheetsOfDocument(const std::string& pdfPath);

}  // namespace vn
