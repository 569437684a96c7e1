#include "richtext/formats/plain.h"

#include <algorithm>
#include <utility>

#include "platform/text/codepage.h"
#include "platform/text/foreigntext.h"
#include "richtext/formats/joining.h"

namespace richtext {
namespace {

bool isControlByte(char byte) { return static_cast<unsigned char>(byte) < ' ' && byte != '\t'; }

// Real text in a code page is practically never valid UTF-8. Only a few double-byte characters may look like it by chance.
bool isUtf8(std::string_view bytes) {
  constexpr int chanceCharacters = 4;
  const auto isLeadByte = [](char byte) { return static_cast<unsigned char>(byte) >= 0xC0; };
  const bool mayBeChance = platform::CodePage::active().maxCharSize() > 1 && std::ranges::count_if(bytes, isLeadByte) < chanceCharacters;
  return !mayBeChance && platform::isValidUtf8(bytes);
}

// Returns whether a text begins with one of the marks of UTF-16.
bool isUtf16(std::string_view bytes) { return bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF"); }

std::string textInCodePage(std::string_view bytes) {
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  const bool hasMark = bytes.starts_with(byteOrderMark);
  const std::string_view text = bytes.substr(hasMark ? byteOrderMark.size() : 0);
  const bool isConverted = hasMark ? platform::isValidUtf8(text) : isUtf8(text);
  return isConverted ? platform::fromForeignText(text) : std::string(bytes);
}

}  // namespace

ReadResult readPlain(std::string_view fileBytes, Target target, const ProgressCallback& progress) {
  if (isUtf16(fileBytes)) return ReadError::unreadable;

  const std::string bytes = textInCodePage(fileBytes);
  const ParagraphFormat atCaret = target.body.text.back().format;
  Builder builder(std::move(target.body.tables), {});
  const auto endParagraph = [&](Marks marks) {
    builder.endLine(End::paragraph, target.typing, std::move(marks));
    builder.format() = {};
  };
  if (target.isWithinLine) endParagraph({});

  // A page break ends the line in which it stands, or at the start of a line the one before. At the start of a document that is opened
  // there is none, and the break ends the first line.
  Marks marks;
  bool beginsPage = false;
  for (std::string_view rest = bytes; !rest.empty(); rest.remove_prefix(1)) {
    const std::size_t length = std::find_if(rest.begin(), rest.end(), isControlByte) - rest.begin();
    builder.add(rest.substr(0, length), target.typing, target.runType);
    rest.remove_prefix(length);
    if (rest.empty()) break;

    if (rest.front() == '\n') {
      endParagraph(std::exchange(marks, {}));
      progress(percentOf(bytes.size() - rest.size(), bytes.size()));
    } else if (rest.front() == '\f') {
      Marks* const marksBefore = builder.atLineStart() ? builder.lineBefore() : nullptr;
      const bool isAtCaret = target.inserts && builder.isEmpty();
      (marksBefore ? marksBefore->pageBreak : isAtCaret ? beginsPage : marks.pageBreak) = true;
    } else if (rest.front() != '\r') {
      builder.add(" ", target.typing, target.runType);
    }
  }

  builder.format() = atCaret;
  Reading reading{.body = builder.finish()};
  reading.body.beginsPage = beginsPage;
  keepFormatBeforeCaret(reading.body, target);
  if (marks.pageBreak) {
    reading.body.lastMarks = target.marks;
    reading.body.lastMarks->pageBreak = true;
  }
  return reading;
}

std::string writePlain(const Source& source) {
  const Text& text = source.body.text;
  std::string bytes = plainText(source.body, source.range);
  if (source.range.to == text.end() && text.lineOf(text.end()).line->marks.pageBreak) bytes += '\f';
  return bytes;
}

}  // namespace richtext
