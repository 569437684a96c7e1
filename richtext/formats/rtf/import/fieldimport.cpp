#include "richtext/formats/rtf/import/fieldimport.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "platform/text/foreigntext.h"
#include "richtext/edit/fields.h"
#include "richtext/formats/rtf/fieldinstruction.h"

namespace richtext::rtf {
namespace {

std::string_view withoutBlanksAround(std::string_view text) {
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// Other programs do not save that a value has several lines. But they fill some fields of their own with paragraphs, which stay text.
bool canNameValueWithLines(std::string_view instruction) {
  constexpr std::string_view directories[] = {"TOC", "TOA", "INDEX", "BIBLIOGRAPHY"};
  if (isMergeInstruction(instruction)) return true;

  const std::string name = nameOfInstruction(instruction);
  return !name.empty() && name.find_first_of(" \\\"") == name.npos && !std::ranges::count(directories, instruction);
}

bool haveSameFormat(const CharState& a, const CharState& b) {
  const auto formatOf = [](const CharState& state) {
    return std::tuple(state.flags, state.font, state.size, state.color, state.raise, state.lower);
  };
  return formatOf(a) == formatOf(b);
}

CharState withoutText(CharState run) {
  run.text = {};
  return run;
}

}  // namespace

void FieldImport::begin(SectionImport& section) {
  convertToText(section);
  if (isOpen() && !isInInstruction() && !rowFields_.empty() && !hasResultOfRow()) enter(/*isBox=*/false);
  if (depth_++ == 0) pending_ = {};
  pending_.fullInstruction += ' ';
}

void FieldImport::end(SectionImport& section) {
  if (depth_ == 0) return;
  if (depth_ == 1 && !pending_.isHidden) add(section);

  if (--depth_ > 0) return;

  pending_ = {};
  if (!outerFields_.empty() && !outerFields_.back().surroundsBox) leave();
}

void FieldImport::add(SectionImport& section) {
  if (isOfOtherRow()) {
    pending_.result = unsetFieldValue;
    pending_.hasResult = true;
    if (std::exchange(pending_.isText, false) || !hasName() || !addField(section)) addResult(section);
    return;
  }
  if (const char* const name = pending_.isText || pending_.isLocked ? nullptr : pageFieldName(pending_.instruction)) {
    return addPageNumber(section, name);
  }
  if (const std::string name = formTextName(pending_.instruction); !name.empty()) {
    pending_.instruction = name;
    pending_.instructionRuns = 1;
  }
  const auto [ownText, font] = textOfInstruction(pending_.instruction);
  if (pending_.result.empty()) {
    const std::optional<int> number = font ? section.fontNumber(font) : std::nullopt;
    if (number) pending_.format.font = *number;
    const std::string text = font && !number ? "?" : ownText;
    platform::convertForeignText(pending_.result, text, platform::CodePage::active(), section.codePageOf(pending_.format.font));
  }
  if (pending_.isText || pending_.isLocked || !hasName() || !ownText.empty() || !addField(section)) addResult(section);
}

void FieldImport::describe(Report report, int number) {
  if (report == Report::instructionBegin) instructionDepth_++;
  if (report == Report::instructionEnd) instructionDepth_ = std::max(instructionDepth_ - 1, 0);
  if (depth_ > 1) return;

  if (report == Report::resultBegin) {
    pending_.isInResult = true;
    pending_.hasResult = true;
    pending_.isOfOtherRow = isOfOtherRow();
  }
  if (report == Report::resultEnd) pending_.isInResult = false;
  if (report == Report::multiLineField) {
    pending_.hasLines = true;
    pending_.showsAllLines = number != 0;
  }
  if (report == Report::fieldLocked) pending_.isLocked = true;
  if (report == Report::fieldWidth) pending_.width = std::max(number, 0);
}

bool FieldImport::takeRun(SectionImport& section, const CharState& run) {
  const bool isHidden = run.flags & hiddenFlag;
  if (pending_.resultRuns == 0 && !run.text.empty()) pending_.isHidden = isHidden;
  if (isInInstruction()) pending_.fullInstruction += run.text;
  if (isInInstruction() ? depth_ > 1 : isHidden) return true;

  if (pending_.isOfOtherRow) {
    if (pending_.resultRuns++ == 0) pending_.format = withoutText(run);
    return true;
  }
  if (!isInInstruction()) return takeResultRun(section, run);
  if (!isOpen() || pending_.isText || run.text.empty()) return true;

  if (pending_.resultRuns == 0) pending_.format = withoutText(run);
  pending_.instructionRuns++;
  pending_.instruction += run.text;
  return true;
}

bool FieldImport::takeResultRun(SectionImport& section, const CharState& run) {
  if (!isOpen() || pending_.isText || !pending_.isInResult) return false;

  const bool isFirst = pending_.resultRuns == 0;
  if (run.text.empty()) return !isFirst;

  if (isFirst) {
    pending_.format = withoutText(run);
  } else {
    if (!pending_.isLocked && pageFieldName(pending_.instruction)) return true;

    const bool continuesValue = pending_.hasLines || isFilledByRows() || (hasPlainName() && haveSameFormat(run, pending_.format));
    if (!continuesValue) {
      convertToText(section);
      return false;
    }

    // Each run of a result that is marked as one with lines is a line.
    if (pending_.hasLines && !pending_.endsWithSeparator) pending_.result += "\r\n";
  }
  pending_.resultRuns++;
  pending_.result += run.text;
  pending_.endsWithSeparator = false;
  return true;
}

bool FieldImport::takeSeparator(SectionImport& section, std::string_view separator) {
  if (isInInstruction() || pending_.isOfOtherRow) return true;

  if (!isOpen() || !(pending_.hasLines || isFilledByRows() || hasPlainName()) || pending_.isText) {
    convertToText(section);
    return false;
  }
  if (pending_.isInResult) pending_.result += separator;
  pending_.showsAllLines |= !pending_.hasLines && separator != "\t";
  pending_.endsWithSeparator = true;
  return true;
}

void FieldImport::convertToText(SectionImport& section) {
  if (!hasResultOfRow()) addResult(section);
}

void FieldImport::addResult(SectionImport& section) {
  if (!isOpen() || std::exchange(pending_.isText, true) || pending_.result.empty()) return;

  section.setFormat(pending_.format);
  section.addText(pending_.result);
}

std::string FieldImport::fieldName() const { return "{" + nameOfInstruction(withoutBlanksAround(pending_.instruction)) + "}"; }

// This engine writes its own fields as merge fields, so that other programs leave their values alone.
bool FieldImport::isOfOtherRow() const {
  return !isOfThisEngine_ && !rowFields_.empty() && dependsOnRow(pending_.fullInstruction) && !containsName(rowFields_, fieldName());
}

bool FieldImport::hasName() const {
  if (pending_.instructionRuns > 1) return pending_.hasLines || isMergeInstruction(withoutBlanksAround(pending_.instruction));
  return pending_.instructionRuns == 1;
}

bool FieldImport::isFilledByRows() const { return hasName() && containsName(rowFields_, fieldName()); }

bool FieldImport::hasResultOfRow() const {
  if (!isOpen() || !pending_.isInResult) return false;
  return pending_.isOfOtherRow || (!pending_.isText && !pending_.isLocked && isFilledByRows());
}

bool FieldImport::hasPlainName() const { return hasName() && canNameValueWithLines(withoutBlanksAround(pending_.instruction)); }

bool FieldImport::addField(SectionImport& section) {
  const std::string name = fieldName();
  std::string result;
  const bool hasItsLetters =
      platform::convertForeignText(result, pending_.result, section.codePageOf(pending_.format.font), platform::CodePage::active());
  if (!hasItsLetters && !containsName(rowFields_, name)) return false;

  const int id = fieldIdForName(fields_, name);
  const bool isNew = !findField(fields_, id);
  if (id < firstFieldId || id > maxFieldWord || !registerField(fields_, id, name.c_str())) return false;

  std::optional<std::string>& value = findField(fields_, id)->value;
  const bool hasValue = pending_.hasResult && result != unsetFieldValue;
  if (!idsWithValue_.contains(id)) {
    if (isNew || pending_.hasResult) value = result;
  } else if (hasValue && value != result && !containsName(rowFields_, name)) {
    return false;
  }
  if (hasValue) idsWithValue_.insert(id);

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
  const int id = fieldIdForName(fields_, name, NamedField::pageNumber);
  if (id > maxFieldWord || !registerField(fields_, id, name)) return section.addText(pending_.result);

  FieldEntry* const pageCount = findPageNumber(fields_, pageCountName);
  if (pageCount && pageCount->id == id && !pending_.result.empty()) pageCount->pageNumber = pending_.result;
  section.setFormat(pending_.format);
  section.addObject(Field{.flags = visible | showsValue, .text = name}, id);
}

void FieldImport::enter(bool isBox) {
  outerFields_.push_back({isBox, std::exchange(depth_, 0), std::exchange(instructionDepth_, 0), std::exchange(pending_, {})});
}

void FieldImport::leave() {
  OuterFields& outer = outerFields_.back();
  depth_ = outer.depth;
  instructionDepth_ = outer.instructionDepth;
  pending_ = std::move(outer.pending);
  outerFields_.pop_back();
}

// Fields that the box has left open end with it.
void FieldImport::leaveBox() {
  while (!outerFields_.back().surroundsBox) leave();
  leave();
}

}  // namespace richtext::rtf
