#include "richtext/formats/builder.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace richtext {
namespace {

bool needsTabRun(char byte) { return byte == '\t' || byte == fillInStartByte || byte == fillInEndByte; }

}  // namespace

Builder::Builder(Tables initialTables, ParagraphFormat atCaret) : tables(std::move(initialTables)), text_(1) {
  format() = std::move(atCaret);
}

std::uint16_t Builder::addFont(const FontEntry& font) {
  const std::optional<std::uint16_t> index = findOrAddFont(tables.fonts, font);
  fontTableFull |= !index;
  return index.value_or(0);
}

void Builder::add(const StoredLine& line) {
  std::string_view rest = line.text;
  CharFormat lastFormat;
  for (const Run& run : line.runs) {
    lastFormat = run.format;
    const std::string_view bytes = rest.substr(0, run.object ? 1 : std::max(run.length, 0));
    rest.remove_prefix(bytes.size());
    if (!run.object) {
      add(bytes, run.format, run.type == fillInRun ? fillInRun : textRun);
    } else if (!bytes.empty()) {
      add(run);
    }
  }
  add(rest, lastFormat);

  format() = line.format();
  if (line.isWhole) endLine(line.end(), lastFormat, line.marks());
}

void Builder::add(std::string_view text, CharFormat format, int runType) {
  while (!text.empty()) {
    const std::size_t beforeTab = std::find_if(text.begin(), text.end(), needsTabRun) - text.begin();
    const std::size_t length = std::max<std::size_t>(beforeTab, 1);
    addRun(text.substr(0, length), {.type = beforeTab == 0 ? tabRun : runType, .format = format});
    text.remove_prefix(length);
  }
}

void Builder::add(Run object) {
  const char byte = byteOfObject(object.type);
  if (object.field()) object.format.font = fontForActiveCodePage(tables.fonts, object.format.font);
  addRun({&byte, 1}, std::move(object));
}

void Builder::endLine(End how, CharFormat markFormat, Marks marks) {
  if (how == End::paragraph) addRun({&markByte, 1}, {.type = markRun, .format = markFormat});
  if (how == End::lineBreak) addRun({&lineBreakByte, 1}, {.type = lineBreakRun, .format = markFormat});
  if (atLineStart()) return;

  Paragraph& paragraph = text_.back();
  paragraph.lines.push_back({paragraph.size(), how, std::move(marks)});
  if (how == End::paragraph) text_.push_back({.format = paragraph.format});
}

void Builder::insertParagraphs(Fragment paragraphs) {
  text_.insert(text_.end() - 1, std::make_move_iterator(paragraphs.begin()), std::make_move_iterator(paragraphs.end()));
}

void Builder::endParagraphAtLineBreak() {
  if (!atLineStart() || text_.back().lines.empty() || text_.back().lines.back().how != End::lineBreak) return;

  LineEnd end = takeBackLineEnd();
  endLine(End::paragraph, end.format, std::move(end.marks));
}

void Builder::reopenLastParagraph() {
  if (text_.size() == 1 || !text_.back().bytes.empty()) return;

  text_.pop_back();
  lastEnd_ = takeBackLineEnd();
}

Builder::LineEnd Builder::takeBackLineEnd() {
  Paragraph& last = text_.back();
  LineEnd end{std::move(last.lines.back().marks), last.runs.back().format};
  last.bytes.pop_back();
  last.runs.pop_back();
  last.lines.pop_back();
  return end;
}

Marks* Builder::lineBefore() { return text_.back().lines.empty() ? paragraphBefore() : &text_.back().lines.back().marks; }

Marks* Builder::paragraphBefore() { return text_.size() > 1 ? &text_[text_.size() - 2].lines.back().marks : nullptr; }

bool Builder::atLineStart() const {
  const Paragraph& paragraph = text_.back();
  return paragraph.size() == paragraph.lineStart(int(paragraph.lines.size()));
}

Section Builder::finish() {
  Section section{std::move(tables), std::move(text_)};
  if (lastEnd_) {
    section.lastMarks = std::move(lastEnd_->marks);
    section.lastMarkFormat = lastEnd_->format;
  }
  return section;
}

CharFormat Builder::checked(CharFormat format) const {
  if (format.font >= tables.fonts.size()) format.font = 0;
  if (format.color >= tables.colors.size()) format.color = 0;
  return format;
}

void Builder::addRun(std::string_view bytes, Run run) {
  run.length = int(bytes.size());
  run.format = checked(run.format);
  text_.back().bytes += bytes;
  appendRun(text_.back().runs, std::move(run));
}

}  // namespace richtext
