#pragma once
// Turns the \field groups of an import into input fields. A field is named after its instruction in braces, and its result is the value. If
// the instruction has several runs or the result several formats, and neither the field is marked as one with lines nor rows fill it, or if
// the result holds anything but text, it becomes ordinary text. Fields of one name show one value, so a result that differs from an earlier
// one of that name becomes text too, unless rows fill that field. A hidden field is left out. Where rows fill fields, a result that another
// program has made from a row of its own would be wrong for all others, so that field has no value.

#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "richtext/formats/rtf/import/sectionimport.h"

namespace richtext::rtf {

class FieldImport {
 public:
  // `rowFields` are the names of the fields that rows fill.
  explicit FieldImport(FieldNames rowFields) : rowFields_(std::move(rowFields)) {}

  void noteProgramVersion(int version) { isOfThisEngine_ = version >= firstEngineVersion; }

  // A field within another one becomes text, and so does the outer one. Where rows fill fields, one within a result is a field of its own.
  void begin(SectionImport& section);
  void end(SectionImport& section);

  bool isOpen() const { return depth_ > 0; }
  bool isInInstruction() const { return instructionDepth_ > 0; }

  // Takes the reports that divide a field or give its properties.
  void describe(Report report, int number);

  // These return true if the field has taken the run, the tab or the line end, and false if it belongs into the text.
  bool takeRun(SectionImport& section, const CharState& run);
  bool takeSeparator(SectionImport& section, std::string_view separator);

  // Returns whether a row decides what the open field shows, so that nothing of its result belongs into the text.
  bool hasResultOfRow() const;

  // Adds the result so far to the text, so that other content can follow it. The open field does not become an input field then, unless a
  // row decides what it shows.
  void convertToText(SectionImport& section);

  // The text of a box has fields of its own, whatever is open around it.
  void enterBox() { enter(/*isBox=*/true); }
  void leaveBox();

  FieldTable finish() { return std::move(fields_); }

 private:
  struct Pending {
    std::string instruction{};
    std::string result{};

    // The instruction with those of the fields within it.
    std::string fullInstruction{};
    int instructionRuns = 0;
    int resultRuns = 0;

    // The format of the result's first run, or else that of the instruction.
    CharState format{};

    // In twips, or 0 if the width follows the value.
    int width = 0;

    // The value may have several lines, of which the field shows all or only the first.
    bool hasLines = false;
    bool showsAllLines = false;

    // Other programs do not compute the result again, so it is text.
    bool isLocked = false;

    bool isInResult = false;

    // A result may be empty, which is another value than none.
    bool hasResult = false;
    bool endsWithSeparator = false;
    bool isText = false;

    // The result is left out, because another program has made it from a row of its own.
    bool isOfOtherRow = false;

    // Nothing of the result is visible, or of the instruction if there is no result.
    bool isHidden = false;
  };

  // Returns what takeRun does, for a run that is no part of an instruction.
  bool takeResultRun(SectionImport& section, const CharState& run);

  // Adds the open field to the text, as a field or as its result.
  void add(SectionImport& section);
  void addResult(SectionImport& section);

  // Returns the name that the open field gets, in braces.
  std::string fieldName() const;

  // Whether the result depends on a row, and no field of the document shows that.
  bool isOfOtherRow() const;

  // Whether the instruction can be the name of a field of ours. If it is a plain one, the value may have several lines.
  bool hasName() const;
  bool hasPlainName() const;

  // Whether rows fill the field. Its result may then have several formats, of which the field takes the first.
  bool isFilledByRows() const;

  // Returns false if the table has no room for the field, or if a former one of its name has another result.
  bool addField(SectionImport& section);

  // A page number gets no value, so that it counts.
  void addPageNumber(SectionImport& section, const char* name);

  const FieldNames rowFields_;
  bool isOfThisEngine_ = false;
  FieldTable fields_;
  std::unordered_set<int> idsWithValue_;

  int depth_ = 0;
  int instructionDepth_ = 0;
  Pending pending_;

  // What is open around a box, or around a field of its own.
  struct OuterFields {
    bool surroundsBox = false;
    int depth = 0;
    int instructionDepth = 0;
    Pending pending{};
  };

  void enter(bool isBox);
  void leave();

  // The innermost is the last.
  std::vector<OuterFields> outerFields_;
};

}  // namespace richtext::rtf
