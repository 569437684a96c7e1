#pragma once
// Support for tests of nested reports: definitions in thousandths of an inch, a library for them, and the words of a printed document.

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "hostapi/hostcontext.h"
#include "platform/draw/lengthunits.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

// A word of a printed document. Sheets count from 0, and lengths are thousandths of an inch from the corner of the margins.
struct PrintedWord {
  std::string text;
  int sheet;
  Rect rect;
};

inline std::string placeOf(int x, int y, int width, int height) {
  return " x='" + std::to_string(x) + "' y='" + std::to_string(y) + "' width='" + std::to_string(width) + "' height='" +
         std::to_string(height) + "' ";
}

inline std::string fieldAt(const std::string& band, const std::string& expression, int x = 0, int y = 0, const std::string& more = "") {
  return " compute(band=" + band + " expression=\"" + expression + "\"" + placeOf(x, y, 1400, 170) + "font.face='Arial' font.height='-8' " +
         more + ") ";
}

// Each expression is one argument.
inline std::string nestArguments(const std::vector<std::string>& expressions) {
  std::string list;
  for (const std::string& expression : expressions) list += (list.empty() ? "(\"" : ", (\"") + expression + "\")";
  return " nest_arguments=(" + list + ") ";
}

// The paper is Letter with margins of an inch, which leaves 6500 by 9000.
inline std::string reportHead(const std::string& settings = "") {
  return "release 8; vantile(units=2 print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 print.margin.bottom=1000 " +
         settings + ") ";
}

inline std::string testFolder() { return std::getenv("HOME"); }

inline void writeDefinition(const std::string& name, const std::string& text) { std::ofstream(testFolder() + "/" + name + ".vn") << text; }

inline vm::HostContext* hostWithTestFolder() {
  static vm::HostContext host;
  host.libraries = {testFolder()};
  return &host;
}

// Returns no words if printing fails.
inline std::vector<PrintedWord> printWords(Window window) {
  const std::string file = testFolder() + "/nested.pdf";
  vnModify(window.id(), ("vantile.print.filename='" + file + "'").c_str());
  if (!window.isWindow() || window.sendMessage(VNM_PRINT, /*withoutDialogs=*/1) != VN_OK) return {};

  constexpr int margin = 1000;
  const auto toUnits = [](double points) { return int(points * 1000 / platform::pointsPerInch) - margin; };

  std::vector<PrintedWord> words;
  int sheet = -1;
  std::FILE* const pipe = popen(("pdftotext -bbox " + file + " -").c_str(), "r");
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
