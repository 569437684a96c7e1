#pragma once
// Support for tests of nested reports: definitions in thousandths of an inch, a library for them, and the words of a printed document.

#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "hostapi/hostcontext.h"
#include "vantile/render/testing/printedwords.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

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

  return wordsOfDocument(file);
}

}  // namespace vn
