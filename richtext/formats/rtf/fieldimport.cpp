#include "richtext/formats/rtf/fieldimport.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "richtext/edit/fields.h"
#include "richtext/formats/rtf/fieldinstruction.h"

namespace richtext::rtf {

void FieldImport::begin(SectionImport& section) {
  convertToText(section);
  if (depth_++ == 0) pending_ = {};
}

void FieldImport::end(SectionImport& section) {
  if (depth_ == 0) return;

  if (const char* const name = pending_.isText ? nullptr : pageFieldName(pending_.instruction)) {
    depth_--;
    return addPageNumber(section, name);
  }
  if (const std::string name = formTextName(pending_.instruction); !name.empty()) {
    pending_.instruction = name;
    pending_.instructionRuns = 1;
  }
  const std::string ownText = pending_.result.empty() ? textOfInstruction(pending_.instruction) : std::string();
  if (!ownText.empty()) pending_.result = ownText;

  const bool hasName = pending_.instructionRuns == 1 || (pending_.instructionRuns > 1 && pending_.hasLines);
  if (pending_.isText || !hasName || !ownText.empty() || !addField(section)) convertToText(section);
  depth_--;
}

void FieldImport::describe(Report report, int number) {
  if (report == Report::instructionBegin) instructionDepth_++;
  if (report == Report::instructionEnd) instructionDepth_ = std::max(instructionDepth_ - 1, 0);
  if (report == Report::resultBegin || report == Report::resultEnd) pending_.isInResult = report == Report::resultBegin;
  if (report == Report::multiLineField) {
    pending_.hasLines = true;
    pending_.showsAllLines = number != 0;
  }
  if (report == Report::fieldWidth) pending_.width = std::max(number, 0);
}

bool FieldImport::takeRun(SectionImport& section, const CharState& run) {
  if (!isOpen() || pending_.isText || (!isInInstruction() && !pending_.isInResult)) return isInInstruction();
  if (!isInInstruction() && pending_.resultRuns > 0 && pageFieldName(pending_.instruction)) return true;
  if (run.text.empty()) return pending_.resultRuns > 0 || isInInstruction();

  if (!isInInstruction() && pending_.resultRuns > 0 && !pending_.hasLines) {
    convertToText(section);
    return false;
  }
  if (pending_.resultRuns == 0) {
    pending_.format = run;
    pending_.format.text = {};
  }
  if (isInInstruction()) {
    pending_.instructionRuns++;
    pending_.instruction += run.text;
    return true;
  }

  // Each run of a result with lines is a line.
  if (pending_.resultRuns++ > 0 && !pending_.endsWithSeparator) pending_.result += "\r\n";
  pending_.result += run.text;
  pending_.endsWithSeparator = false;
  return true;
}

bool FieldImport::takeSeparator(SectionImport& section, std::string_view separator) {
  if (isInInstruction()) return true;

  if (!isOpen() || !pending_.hasLines || pending_.isText) {
    convertToText(section);
    return false;
  }
  if (pending_.isInResult) pending_.result += separator;
  pending_.endsWithSeparator = true;
  return true;
}

void FieldImport::convertToText(SectionImport& section) {
  if (!isOpen() || std::exchange(pending_.isText, true) || pending_.result.empty()) return;

  section.setFormat(pending_.format);
  section.addText(pending_.result);
}

bool FieldImport::addField(SectionImport& section) {
  const std::string name = "{" + pending_.instruction + "}";
  const int id = fieldIdForName(fields_, name);
  if (id < firstFieldId || id > maxFieldWord || !registerField(fields_, id, name.c_str())) return false;

  std::optional<std::string>& value = findField(fields_, id)->value;
  if (!idsWithResult_.contains(id)) {
    value = pending_.result;
  } else if (!pending_.result.empty() && value != pending_.result) {
    return false;
  }
  if (!pending_.result.empty()) idsWithResult_.insert(id);

  Field field{.flags = editable | visible | showsValue, .text = name};
  if (pending_.showsAllLines) field.flags |= multiLine;
  if (const int width = scaled(pending_.width, section.tables().page.printer.device.logPixelsX, twipsPerInch); width > 0) {
    field.flags |= fixedWidth;
    field.width = std::min(width, maxFieldWord);
  }
  section.setFormat(pending_.format);
  section.addObject(std::move(field), id);
  return true;
}

void FieldImport::addPageNumber(SectionImport& section, const char* name) {
  const int id = fieldIdForName(fields_, name);
  if (id > maxFieldWord || !registerField(fields_, id, name)) return section.addText(pending_.result);

  FieldEntry* const pageCount = findPageNumber(fields_, pageCountName);
  if (pageCount && pageCount->id == id && !pending_.result.empty()) pageCount->pageNumber = pending_.result;
  section.setFormat(pending_.format);
  section.addObject(Field{.flags = visible | showsValue, .text = name}, id);
}

void FieldImport::enterBox() {
  aroundBoxes_.push_back({std::exchange(depth_, 0), std::exchange(instructionDepth_, 0), std::exchange(pending_, {})});
}

void FieldImport::leaveBox() {
  OpenFields& around = aroundBoxes_.back();
  depth_ = around.depth;
  instructionDepth_ = around.instructionDepth;
  pending_ = std::move(around.pending);
  aroundBoxes_.pop_back();
}

}  // namespace richtext::rtf
