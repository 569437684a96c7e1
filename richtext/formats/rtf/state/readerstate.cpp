#include "richtext/formats/rtf/state/readerstate.h"

#include <algorithm>
#include <cstddef>
#include <utility>

namespace richtext::rtf {
namespace {

using platform::CodePage;

bool isContent(Report report) {
  using enum Report;
  return report == text || report == tab || report == lineBreak || report == paragraphEnd || report == pageBreak || report == bitmap ||
         report == metafile;
}

using Case = unsigned (CodePage::*)(unsigned character) const;

std::string inCase(std::string_view text, Case convert, const CodePage& codePage) {
  std::string result;
  for (std::size_t offset = 0; offset < text.size(); offset += codePage.charSize(text, offset))
    CodePage::appendCharacter(result, (codePage.*convert)(codePage.charAt(text, offset)));
  return result;
}

bool isOfFootnote(Report report) {
  using enum Report;
  constexpr Report reports[] = {text,       fieldBegin, fieldEnd,       instructionBegin, instructionEnd, resultBegin, resultEnd,
                                fieldDirty, fieldWidth, multiLineField, fieldLocked,      optionalBegin,  optionalEnd};
  return std::ranges::count(reports, report) > 0;
}

}  // namespace

void ReaderState::report(const Event& event) {
  const bool isSeparator = event.report == Report::paragraphEnd || event.report == Report::lineBreak || event.report == Report::tab;
  if (group.isDeleted && isContent(event.report)) return;

  if (!group.isInFootnote || isOfFootnote(event.report)) {
    isStopped = isStopped || listener_(event) == stopReading;
  } else if (isSeparator && group.destination == Destination::footnote) {
    footnote.text += ' ';
  } else if (isSeparator) {
    reportText(" ");
  }
}

void ReaderState::reportText(std::string_view text, CharState format) {
  if (!group.isInPane && std::exchange(beginsPage, false)) report(Report::pageBreak);

  std::string converted;
  format.text = text;
  const CodePage& codePage = group.isInInstruction ? CodePage::active() : *fonts.ofText(format.font).target;
  const auto convert = [&](Case toCase) { format.text = converted = inCase(text, toCase, codePage); };
  if (!text.empty() && (format.flags & capsFlag)) convert(&CodePage::charUpper);
  if (!text.empty() && (format.flags & smallCapsFlag) && isOfThisEngine) convert(&CodePage::charLower);
  report(Report::text, pack(&format));
}

void ReaderState::resetFormat() {
  group.isDeleted = false;
  CharState& chars = group.chars;
  chars = {.font = fonts.defaultFont(), .size = plainSize, .doubleByte = chars.doubleByte, .charSetKind = chars.charSetKind};
}

CharState ReaderState::format() const {
  if (!group.isInFootnote) return group.chars;

  CharState format = footnote.format;
  format.font = group.chars.font;
  format.flags |= group.chars.flags & hiddenFlag;
  return format;
}

Encoding ReaderState::encoding() const {
  const Encoding ofFont = fonts.ofText(group.chars.font);
  if (group.isInInstruction) return {ofFont.source, &CodePage::active(), ofFont.repertoire};
  if (group.isInFootnote || group.destination == Destination::text) return ofFont;
  return group.destination == Destination::fontTable ? fonts.ofEntryName() : fonts.ofOtherText();
}

}  // namespace richtext::rtf
