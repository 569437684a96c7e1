#pragma once
// Reads the words of a printed document with their places.

#include <cstdio>
#include <string>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/lengthunits.h"

namespace vn {

// Sheets count from 0, and lengths are thousandths of an inch from the corner of the margins, which are an inch wide.
struct PrintedWord {
  std::string text;
  int sheet;
  platform::Rect rect;
};

// Returns also what lies outside the margins, where it has been cut off.
inline std::vector<PrintedWord> wordsOfDocument(const std::string& pdfPath) {
  constexpr int margin = 1000;
  const auto toUnits = [](double points) { return int(points * 1000 / platform::pointsPerInch) - margin; };

  std::vector<PrintedWord> words;
  int sheet = -1;
  std::FILE* const pipe = popen(("pdftotext -bbox " + pdfPath + " -").c_str(), "r");
  for (char line[512]; std::fgets(line, sizeof line, pipe);) {
    double box[4];
    char text[128];
    if (std::string(line).find("<page ") != std::string::npos) sheet++;
    if (std::sscanf(line, R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf">%127[^<])", box, box + 1, box + 2, box + 3, text) == 5)
      words.push_back({text, sheet, {toUnits(box[0]), toUnits(box[1]), toUnits(box[2]), toUnits(box[3])}});
  }
  pclose(pipe);
  return words;
}

}  // namespace vn
