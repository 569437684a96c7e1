#include "richtext/edit/insert.h"

#include <optional>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "richtext/edit/erase.h"
#include "richtext/layout/pieces.h"

namespace richtext {
namespace {

// The end of a page stays with the second part of a broken line, and so does the end of a numbered item.
Marks marksOfFirstPart(Marks marks) {
  marks.pageBreak = false;
  marks.pageEnd = false;
  if (marks.kind == itemLine) marks.kind = itemFirstLine;
  if (marks.kind == itemLastLine) marks.kind = plainLine;
  return marks;
}

Marks marksOfSecondPart(Marks marks) {
  marks.attached = nullptr;
  if (marks.kind == itemLine || marks.kind == itemLastLine) {
    marks.kind = itemLastLine;
  } else {
    marks.kind = marks.kind == plainLine || marks.kind == itemFirstLine ? plainLine : bodyLine;
  }
  return marks;
}

// Call this after the line that had these marks has been broken, with the caret in its second part.
void markSecondPart(Editor& editor, const Marks& former) {
  if (marksOfSecondPart(former) == former) return;

  editor.amendCaretLine([&](Marks& marks) {
    marks.kind = marksOfSecondPart(former).kind;
    marks.attached = nullptr;
  });
}

Marks marksOfLineAbove(const Marks& below) {
  const bool isHeading = below.kind == headingLine || below.kind == altHeadingLine;
  if (below.kind == plainLine || (isHeading && below.level == 0)) return {};
  return {.kind = below.kind == itemLastLine ? plainLine : bodyLine, .level = std::uint8_t(below.level - isHeading)};
}

// Returns the range of the character that typing would overwrite, which is empty if there is none.
Range overwrittenRange(const Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  const Position caret = editor.selection().caret;
  if (!editor.options.overwrites || column >= line.columns()) return {caret, caret};
  if (line.text()[column] == fillInStartByte || line.text()[column] == fillInEndByte) return {caret, caret};
  return {caret, line.at(column + int(mbcs::charSize(line.text(), column)))};
}

// Returns what each line holds, without its end. Cutting from the back keeps the work proportional to the size of the paragraph.
std::vector<Paragraph> contentsOfLinesBackwards(const Paragraph& paragraph) {
  Paragraph rest{.bytes = paragraph.bytes, .runs = paragraph.runs, .format = paragraph.format};
  std::vector<Paragraph> contents;
  for (int index = int(paragraph.lines.size()) - 1; index >= 0; index--) {
    const Line& line = paragraph.lines[index];
    if (!line.isWrapped()) cutOff(rest, line.end - 1, /*onNextLine=*/true);
    contents.push_back(cutOff(rest, paragraph.lineStart(index), /*onNextLine=*/true));
  }
  return contents;
}

}  // namespace

bool canTypeAtCaret(const Editor& editor) {
  if (editor.caretLine().isHidden()) return false;
  return editor.runTypeAtCaret() == fillInRun || (!isLocked(editor, editor.caretLine()) && !isInFixedHeading(editor));
}

Outcome typeCharacter(Editor& editor, std::string_view character) {
  if (!canTypeAtCaret(editor)) return Outcome::refused;

  editor.dropSelection();
  editor.chooseFontForActiveCodePage();
  Fragment typed = textFragment(character, editor.selection().typing, editor.runTypeAtCaret() == fillInRun ? fillInRun : textRun);
  const CharFormat typing = editor.selection().typing;
  const Range overwritten = overwrittenRange(editor);
  overwritten.hasBytes() ? editor.change(overwritten, std::move(typed), UndoKind::typed) : editor.insert(std::move(typed), UndoKind::typed);

  // If the character has filled its line, the caret may stand before text of another format.
  editor.setTyping(typing);
  return Outcome::done;
}

Outcome insertTab(Editor& editor) {
  editor.dropSelection();
  if (!canTypeAtCaret(editor)) return Outcome::refused;

  editor.insert(textFragment("\t", editor.selection().typing), UndoKind::tab);
  return Outcome::done;
}

Outcome breakLine(Editor& editor, End how, UndoKind kind) {
  editor.dropSelection();
  const LineView line = editor.caretLine();
  if (refusesEdits(editor, line)) return Outcome::refused;

  if (editor.options.overwrites && !line.isLast) {
    editor.moveCaret(editor.text().next(line)->start);
    editor.modified = true;
    return Outcome::done;
  }

  const CharFormat typing = editor.selection().typing;
  const Marks marks = line.line->marks;
  const Position place = editor.options.overwrites ? editor.text().end() : editor.selection().caret;
  Fragment end = how == End::paragraph ? paragraphEndFragment(typing, line.paragraph->format, marksOfFirstPart(marks))
                                       : lineBreakFragment(typing, marksOfFirstPart(marks));
  editor.change({place, place}, std::move(end), kind);
  markSecondPart(editor, marks);
  editor.setTyping(typing);
  return Outcome::done;
}

Outcome openLineAbove(Editor& editor) {
  const LineView line = editor.caretLine();
  const std::optional<LineView> above = editor.text().previous(line);
  if (line.isHidden() || (isLocked(editor, line) && above && isLocked(editor, *above))) return Outcome::refused;

  editor.dropSelection();
  const int x = xOfColumn(editor.document, editor.options, line, editor.caretPlace().column);
  const CharFormat typing = editor.selection().typing;
  Fragment ends;

  // A wrapped line above would draw the new paragraph end up to itself, so it gets one of its own.
  if (above && above->line->isWrapped() && editor.options.wraps) ends = paragraphEndFragment(typing, line.paragraph->format);
  append(ends, paragraphEndFragment(typing, line.paragraph->format, marksOfLineAbove(line.line->marks)));
  editor.change({line.start, line.start}, std::move(ends), UndoKind::broken);

  const LineView opened = *editor.text().previous(editor.caretLine());
  editor.moveCaret(LinePosition{columnAtX(editor.document, editor.options, opened, x), opened.number});
  return Outcome::done;
}

void insertText(Editor& editor, std::string_view text, UndoKind kind) {
  const JoinedSteps joined(editor.undoList);
  editor.modified = true;
  if (editor.hasSelection()) deleteSelection(editor, kind == UndoKind::none ? kind : UndoKind::erased);
  if (text.empty()) return;

  const CharFormat typing = editor.selection().typing;
  const LineView line = editor.caretLine();
  const Marks former = line.line->marks;
  Marks marks = marksOfFirstPart(former);
  Fragment fragment;
  for (std::size_t end = text.find_first_of("\r\n"); end != text.npos; end = text.find_first_of("\r\n")) {
    append(fragment, textFragment(text.substr(0, end), typing));
    append(fragment, paragraphEndFragment(typing, line.paragraph->format, marks));
    marks = {.locked = marks.locked, .unprinted = marks.unprinted, .hidden = marks.hidden};
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
  append(fragment, textFragment(text, typing));

  const bool breaksLine = fragment.size() > 1;
  editor.insert(std::move(fragment), kind);
  if (breaksLine) markSecondPart(editor, former);

  // Behind a line end, the caret stands next to text of another format.
  editor.setTyping(typing);
}

bool overwriteText(Editor& editor, std::string_view text) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  if (column + std::ssize(text) > line.columns()) return false;

  const Range range{line.at(column), line.at(column + int(text.size()))};
  const Fragment former = editor.text().copy(range);
  Fragment replacement;
  for (const Run& run : former.front().runs) {
    append(replacement, textFragment(text.substr(0, run.length), run.format, run.isText() ? run.type : textRun));
    text.remove_prefix(run.length);
  }

  const Selection before = editor.selection();
  editor.change(range, std::move(replacement), UndoKind::none);
  editor.restore(before);
  return true;
}

void setAllLineEnds(Editor& editor, End how) {
  const Text& text = editor.text();
  Fragment fragment;
  std::vector<Paragraph> contents;
  for (std::optional<LineView> line = text.line(0); line; line = text.next(*line)) {
    if (contents.empty()) contents = contentsOfLinesBackwards(*line->paragraph);
    append(fragment, {std::move(contents.back())});
    contents.pop_back();
    if (line->isLast) break;

    if (how == End::paragraph) {
      append(fragment,
             paragraphEndFragment(line->paragraph->runAt(line->line->end - 1).format, line->paragraph->format, line->line->marks));
    } else {
      append(fragment, {Paragraph{.lines = {{0, how, line->line->marks}}}});
    }
  }

  const LinePosition caret = editor.caretPlace();
  editor.change(text.all(), std::move(fragment), UndoKind::none);
  editor.moveCaret(caret);
}

}  // namespace richtext
