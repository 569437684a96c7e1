#include "richtext/formats/rtf/state/readerstate.h"

#include <algorithm>
#include <utility>

#include "mbcs/mbcs.h"

namespace richtext::rtf {
namespace {

bool isContent(Report report) {
  using enum Report;
  return report == text || report == tab || report == lineBreak || report == paragraphEnd || report == pageBreak || report == bitmap ||
         report == metafile;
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
    collectedText += ' ';
  } else if (isSeparator) {
    reportText(" ");
  }
}

void ReaderState::reportText(std::string_view text, CharState format) {
  if (!group.isInPane && std::exchange(beginsPage, false)) report(Report::pageBreak);

  std::string converted;
  format.text = text;
  if (!text.empty() && (format.flags & capsFlag)) format.text = converted = mbcs::upper(text);
  if (!text.empty() && (format.flags & smallCapsFlag) && isOfThisEngine) format.text = converted = mbcs::lower(text);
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
  format.flags |= group.chars.flags & hiddenFlag;
  return format;
}

Encoding ReaderState::encoding() const {
  if (group.isInFootnote) return {fonts.ofText(group.chars.font).source, fonts.ofText(footnote.format.font).target};
  if (group.destination == Destination::text) return fonts.ofText(group.chars.font);
  return group.destination == Destination::fontTable ? fonts.ofEntryName() : fonts.ofOtherText();
}

}  // namespace richtext::rtf
