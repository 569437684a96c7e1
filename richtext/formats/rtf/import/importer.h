#pragma once
// Builds the text of a body, a header and a footer from the reports of the reader. The reading has the page, the default tab distance and
// the information of the RTF text, also when the text is only inserted.

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "richtext/formats/formats.h"
#include "richtext/formats/rtf/import/fieldimport.h"
#include "richtext/formats/rtf/import/sectionimport.h"

namespace richtext::rtf {

class Importer {
 public:
  explicit Importer(Target target);
  Importer(const Importer&) = delete;

  // Returns a Reply. A report that lacks its record is ignored.
  int report(const Event& event);

  // The Importer cannot be used afterwards.
  ReadResult finish();

 private:
  // Each of these returns false if the report is not of its subject.
  bool handleGroup(const Event& event);
  bool handleTable(Report report, Param value);
  bool handlePage(Report report, int twips);
  bool handleInfo(Report report, Param value);
  bool handleField(SectionImport& section, Report report, Param value);
  bool handleParagraph(SectionImport& section, Report report, int twips);
  void handleContent(SectionImport& section, Report report, Param value);

  bool isBehindPage(const PictureData& picture) const;

  void enterPane(std::optional<SectionImport>& pane);

  // The header of the first page becomes the beginning of the text, and its footer joins that of all pages. What is inserted has no first
  // page.
  void enterFirstPane(const Event& event);

  void beginFrame(SectionImport* owner);
  void endFrame();
  void closeFrame();
  void keepFormatAtCaret(Fragment& text) const;
  void endWithParagraph(SectionImport& section);
  bool usesPaper() const { return !inserts_ || paper_.isNamed; }
  void applyPaper();

  // The header and the footer stand at their distances from the edges of the paper. The text of a body alone names the distances if its
  // document has them.
  void placePanes();

  const bool inserts_;
  const bool hasTextBefore_;
  const bool hasTextBehind_;
  const ParagraphFormat formatAtCaret_;

  SectionImport body_;
  std::optional<SectionImport> header_;
  std::optional<SectionImport> footer_;

  // Those of the three that exist.
  std::vector<SectionImport*> sections_;

  // The last entry is where content goes. It is null within a table, and within a header or footer that the document cannot hold.
  std::vector<SectionImport*> destinations_{&body_};

  // A text that is being read, and the section that gets it. Both are null where the text is passed over.
  struct Frame {
    std::unique_ptr<SectionImport> text;
    SectionImport* owner = nullptr;
  };

  // The innermost one is the last.
  std::vector<Frame> frames_;

  bool isFirstSection_ = true;

  // The footer holds nothing but that of the first page.
  bool hasOnlyFirstFooter_ = false;

  FieldImport fields_;

  // The paper is applied once, when the content begins. That of further sections is ignored.
  Paper paper_;
  bool isPaperApplied_ = false;

  int defaultFont_ = 0;
  int optionalDepth_ = 0;

  // The text is the number of a list item. Other programs also write an empty one, with its tab, for each heading that has none.
  bool isInNumberText_ = false;
  bool hasNumber_ = false;

  bool followsParagraphEnd_ = false;
};

// Reads a whole text. One that ends too early gives what it holds.
ReadResult readRtf(std::string_view bytes, Medium medium, Target target, const ProgressCallback& progress);

}  // namespace richtext::rtf
