#include "richtext/formats/rtf/state/readerstate.h"

#include <utility>

#include "mbcs/mbcs.h"

namespace richtext::rtf {
namespace {

bool isContent(Report report) {
  using enum Report;
  return report == text || report == tab || report == lineBreak || report == paragraphEnd || report == pageBreak || report == bitmap ||
         report == metafile;
}

}  // namespace

// Only the text of a footnote is taken, in which a blank stands between two paragraphs.
void ReaderState::report(const Event& event) {
  if (group.isDeleted && isContent(event.report)) return;

  if (group.destination != Destination::footnote || event.report == Report::optionalBegin || event.report == Report::optionalEnd) {
    isStopped = isStopped || listener_(event) == stopReading;
  } else if (event.report == Report::paragraphEnd || event.report == Report::lineBreak || event.report == Report::tab) {
    collectedText += ' ';
  }
}

void ReaderState::reportText(std::string_view text) {
  if (!group.isInPane && std::exchange(beginsPage, false)) report(Report::pageBreak);

  CharState run = group.chars;
  run.text = text;

  std::string converted;
  if (!text.empty() && (run.flags & capsFlag)) run.text = converted = mbcs::upper(text);
  if (!text.empty() && (run.flags & smallCapsFlag) && isOfThisEngine) run.text = converted = mbcs::lower(text);
  report(Report::text, pack(&run));
}

void ReaderState::resetFormat() {
  group.isDeleted = false;
  CharState& chars = group.chars;
  chars = {.font = fonts.defaultFont(), .size = plainSize, .doubleByte = chars.doubleByte, .charSetKind = chars.charSetKind};
}

Encoding ReaderState::encoding() const {
  if (group.destination == Destination::text) return fonts.ofText(group.chars.font);
  return group.destination == Destination::fontTable ? fonts.ofEntryName() : fonts.ofOtherText();
}

}  // namespace richtext::rtf
