#pragma once
// The fixture of the tests of pagination, printing and the preview. Its printer writes a PDF file, which pdftotext reads back. A page of
// a new document holds 66 lines in its default font.

#include <string>
#include <string_view>
#include <vector>

#include "richtext/window/testing/enginefixture.h"

namespace richtext {

class PaperFixture : public EngineFixture {
 public:
  PaperFixture();

  // Starts a new document with this text in the default font, and empties the log. "\n" ends a paragraph.
  void newText(std::string_view text);

  bool choosePdfPrinter(const platform::DevMode& mode = {});
  void setPanes(std::string_view header, std::string_view footer);
  void setHeading(int line, int level = 1);
  void setPageBreak(int line);

  // Returns the first line of each page according to the marks in the text.
  std::vector<int> pageStarts() const;

  // Returns the lines of each page of the PDF, or no pages if there is no file. If the variable VANTILE_PICTURES names a folder, the file
  // is also copied there.
  std::vector<std::vector<std::string>> printedPages() const;

  // Returns the first and the last line of each page of the PDF, such as "line 0..line 65 | line 66..line 70".
  std::string printedOutline() const;

  const std::string pdfPath;
};

}  // namespace richtext
