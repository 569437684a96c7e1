#include "richtext/edit/editor.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace richtext {
namespace {

bool sameOffset(Position one, Position other) { return !Range{one, other}.hasBytes(); }

// Returns whether putting one fragment in the place of the other leaves all positions behind it as they were.
bool sameShape(const Fragment& one, const Fragment& other) {
  if (byteCount(one) == 0 && byteCount(other) == 0) return true;
  return std::ranges::equal(one, other, {}, &Paragraph::size, &Paragraph::size);
}

ParagraphLines linesOfParagraphs(const Text& text, Range range) {
  ParagraphLines lines;
  const int last = text.normalize(range.to).paragraph;
  for (int index = text.normalize(range.from).paragraph; index <= last; index++) lines.push_back(text[index].lines);
  return lines;
}

// Hides or shows the lines as they were before, also if they are wrapped at other places now. A line that was joined with one that has been
// hidden since would otherwise stay hidden.
void restoreHiddenLines(std::vector<Line>& lines, const std::vector<Line>& before) {
  std::vector<bool> wasHidden;
  for (const Line& line : before) {
    if (!line.isWrapped()) wasHidden.push_back(line.marks.hidden);
  }
  std::size_t index = 0;
  for (Line& line : lines) {
    if (index == wasHidden.size()) return;
    line.marks.hidden = wasHidden[index];
    index += !line.isWrapped();
  }
}

// Returns the contents of the paragraphs between the first `above` and the last `below` ones.
Range paragraphsBetween(const Text& text, int above, int below) {
  const int last = text.paragraphs() - 1 - below;
  return {{above, 0}, {last, text[last].size() - 1}};
}

}  // namespace

Editor::Editor(const Options& initialOptions, Tables tables) : options(initialOptions), document(newDocument(options, std::move(tables))) {}

void Editor::reset(Document other) {
  document = std::move(other);
  undoList = {};
  largeStep_.reset();
  modified = false;
  editCount_++;
  moveCaret(Position{});
}

LineRange Editor::selectedLines() const {
  const Range range = selection_.range();
  const LineView first = text().lineOf(range.from);
  const LineView last = text().lineOf(range.to);
  const bool endsAtLineStart = last.number > first.number && range.to.offset == last.start.offset;
  return {first, endsAtLineStart ? *text().previous(last) : last};
}

const ParagraphFormat& Editor::paragraphFormat() const {
  const auto [first, last] = selectedLines();
  return (selection_.caret == selection_.range().from ? first : last).paragraph->format;
}

LinePosition Editor::caretPlace() const {
  const LineView line = caretLine();
  return {selection_.caret.offset - line.start.offset + selection_.beyond, line.number};
}

Position Editor::byteAtCaret() const {
  const LineView line = caretLine();
  const Position caret = selection_.caret;
  const bool isAtLineEnd = !line.isLast && line.columns() > 0 && caret.offset == line.start.offset + line.columns();
  return {caret.paragraph, isAtLineEnd ? caret.offset - 1 : caret.offset};
}

const Run* Editor::heldObject() const {
  return selection_.onObject ? &text()[selection_.caret.paragraph].runAt(selection_.caret.offset) : nullptr;
}

int Editor::runTypeAtCaret() const {
  if (const Run* object = heldObject()) return object->type;

  const LineView line = caretLine();
  const std::string_view before = line.text().substr(0, selection_.caret.offset - line.start.offset);
  const auto isMark = [&](std::size_t column) { return column != before.npos && line.runAt(int(column)).type == tabRun; };
  const bool atStartMark = line.paragraph->bytes[selection_.caret.offset] == fillInStartByte;
  return isMark(before.find(fillInStartByte)) && !isMark(before.find(fillInEndByte)) && !atStartMark ? fillInRun : textRun;
}

void Editor::moveCaret(Position caret, Placement placement) {
  selection_.anchor = placement.extends ? selection_.anchor.value_or(selection_.caret) : std::optional<Position>();
  selection_.caret = caret;
  selection_.beyond = placement.beyond;
  selection_.onObject = placement.takesObject;
  keepSelectionInText();
  selection_.typing = formatAtCaret();
}

void Editor::moveCaret(LinePosition place, Placement placement) {
  const LineView line = text().line(place.line);
  if (!line.isLast) placement.beyond = std::min(place.column, maxLineLength) - line.columns();
  moveCaret(text().position(place), placement);
}

void Editor::select(Position anchor, Position caret) {
  moveCaret(anchor);
  if (text().normalize(caret) != selection_.caret) moveCaret(caret, {.extends = true});
}

void Editor::restore(const Selection& saved) {
  selection_ = saved;
  selection_.caret = text().atCharacterStart(saved.caret);
  if (saved.anchor) selection_.anchor = text().atCharacterStart(*saved.anchor);
  keepSelectionInText();
  const Tables& tables = document.tables;
  if (saved.typing.font >= tables.fonts.size() || saved.typing.color >= tables.colors.size()) selection_.typing = formatAtCaret();
}

void Editor::chooseFontForActiveCodePage() {
  selection_.typing.font = fontForActiveCodePage(document.tables.fonts, selection_.typing.font);
}

Range Editor::change(Range range, Fragment fragment, UndoKind kind) {
  const int line = text().lineOf(range.from).number;
  const bool keepsOffsets = kind == UndoKind::none && sameShape(text().copy(range), fragment);
  ParagraphLines linesBefore = linesOfParagraphs(text(), range);
  const Run replaced = text()[range.from.paragraph].runAt(range.from.offset);
  Change made = document.text.replace(range, std::move(fragment), fitFor(document, options));
  const Selection before = selection_;
  moveCaret(made.inserted.to);
  noteEdit();

  // Whoever types into an emptied line goes on in the format of what stood there. An empty last line continues the one above instead.
  if (!replaced.endsLine() && caretLine().columns() == 0 && !caretLine().isLast) setTyping(replaced.format);

  if (kind != UndoKind::none) {
    record({kind, made.inserted, std::move(made.removed), before, std::move(linesBefore), linesOfParagraphs(text(), made.inserted)}, line);
  } else if (!keepsOffsets) {
    undoList.clear();
  }
  if (made.movedWords) undoList.keepNewest();
  return made.inserted;
}

Range Editor::insert(Fragment fragment, UndoKind kind) {
  if (selection_.beyond > 0) {
    Fragment padded = textFragment(std::string(selection_.beyond, ' '), formatAtCaret());
    append(padded, std::move(fragment));
    fragment = std::move(padded);
  }
  return change({selection_.caret, selection_.caret}, std::move(fragment), kind);
}

void Editor::amendCaretLine(const std::function<void(Marks&)>& change) {
  const LineView line = caretLine();
  const Marks former = line.line->marks;
  changeMarks(line.number, line.number, change);
  if (UndoStep* const step = undoList.at(0)) {
    step->marksBehind = former;
    step->linesAfter = linesOfParagraphs(text(), step->inserted);
  }
}

void Editor::amendCaretParagraph(const std::function<void(ParagraphFormat&)>& change) {
  const ParagraphFormat former = caretLine().paragraph->format;
  refitParagraph(selection_.caret.paragraph, [&](Paragraph& paragraph) { change(paragraph.format); });
  if (UndoStep* const step = undoList.at(0)) {
    step->formatBehind = former;
    step->linesAfter = linesOfParagraphs(text(), step->inserted);
  }
}

void Editor::alter(int first, int last, const std::function<void(Paragraph&)>& change) {
  if (document.text.alter(first, last, change, fitFor(document, options))) undoList.keepNewest();
  keepSelectionInText();
  noteEdit();
}

void Editor::changeMarks(int first, int last, const std::function<void(Marks&)>& change) {
  const LineView firstLine = text().line(first);
  int number = firstLine.number - int(firstLine.line - firstLine.paragraph->lines.data());
  const auto changeLines = [&](Paragraph& paragraph) {
    for (Line& line : paragraph.lines) {
      if (number >= first && number <= last) change(line.marks);
      number++;
    }
  };
  document.text.alter(firstLine.start.paragraph, text().line(last).start.paragraph, changeLines, measuringFit(document, options));
}

void Editor::refit(const Fit& fit) {
  fitAll(document, fit);
  keepSelectionInText();
}

void Editor::refitParagraph(int index, const std::function<void(Paragraph&)>& change) {
  document.text.alter(index, index, change, fitFor(document, options));
  keepSelectionInText();
}

void Editor::convertParagraphs(const std::function<void(Paragraph&)>& convert) {
  document.text.alter(0, text().paragraphs() - 1, convert, measuringFit(document, options));
  for (int index = 0; UndoStep* const step = undoList.at(index); index++) {
    std::ranges::for_each(step->removed, convert);
    if (!step->formatBehind) continue;

    Paragraph carrier{.format = *step->formatBehind};
    convert(carrier);
    step->formatBehind = carrier.format;
  }
}

bool Editor::undo() {
  const UndoStep* const step = undoList.at(0);
  if (!step) return false;

  const bool restoresLines = linesOfParagraphs(text(), step->inserted) == step->linesAfter;
  const Fit fit = fitFor(document, options);
  std::size_t fitted = 0;
  const auto restoreAndFit = [&](Paragraph& paragraph, bool isLast) {
    if (fitted < step->linesBefore.size()) {
      const std::vector<Line>& before = step->linesBefore[fitted++];
      restoresLines ? void(paragraph.lines = before) : restoreHiddenLines(paragraph.lines, before);
    }
    return fit(paragraph, isLast);
  };
  revertAmendments(*step);
  document.text.replace(step->inserted, step->removed, restoreAndFit);
  restore(undoList.pop().before);
  noteEdit();
  return true;
}

void Editor::beginLargeStep() {
  if (!largeStep_) largeStep_ = {text(), selection_, std::exchange(undoList, {})};
}

void Editor::endLargeStep() {
  const std::optional<LargeStep> large = std::exchange(largeStep_, std::nullopt);
  if (!large) return;

  undoList = large->olderSteps;
  const Text& before = large->before;
  if (text().version() == before.version()) return;

  // Copies of a text share the paragraphs that have not changed. One of the others must be left even if all are the same.
  const int comparable = std::min(text().paragraphs(), before.paragraphs()) - 1;
  const auto isSame = [&](int index, int indexBefore) { return &text()[index] == &before[indexBefore]; };
  int above = 0;
  while (above < comparable && isSame(above, above)) above++;
  int below = 0;
  while (below < comparable - above && isSame(text().paragraphs() - 1 - below, before.paragraphs() - 1 - below)) below++;

  const Range replaced = paragraphsBetween(before, above, below);
  const Range inserted = paragraphsBetween(text(), above, below);
  undoList.push({UndoKind::erased, inserted, before.copy(replaced), large->selection, linesOfParagraphs(before, replaced),
                 linesOfParagraphs(text(), inserted)});
}

// `line` is the number of the line on which the edit began.
void Editor::record(UndoStep step, int line) {
  UndoStep* const newest = undoList.at(0);
  const bool continuesTyping = newest && newest->kind == UndoKind::typed && step.kind == UndoKind::typed && step.before.beyond == 0 &&
                               sameOffset(newest->inserted.to, step.inserted.from) && text().lineOf(newest->inserted.from).number >= line;
  if (!continuesTyping) return undoList.push(std::move(step));

  append(newest->removed, std::move(step.removed));
  newest->inserted.to = step.inserted.to;
  if (newest->linesAfter != step.linesBefore) newest->linesBefore.clear();
  newest->linesAfter = std::move(step.linesAfter);
}

void Editor::revertAmendments(const UndoStep& step) {
  if (step.marksBehind) {
    const int line = text().lineOf(step.inserted.to).number;
    changeMarks(line, line, [&](Marks& marks) { marks = *step.marksBehind; });
  }
  if (step.formatBehind) refitParagraph(step.inserted.to.paragraph, [&](Paragraph& paragraph) { paragraph.format = *step.formatBehind; });
}

void Editor::noteEdit() {
  modified = true;
  editCount_++;
}

void Editor::keepSelectionInText() {
  selection_.caret = text().normalize(selection_.caret);
  if (selection_.anchor) selection_.anchor = text().normalize(*selection_.anchor);

  // The number of the caret's line is of no interest here, and counting the lines above it after each change would take long.
  const Paragraph& paragraph = text()[selection_.caret.paragraph];
  const Line& line = paragraph.lines[paragraph.lineAt(selection_.caret.offset, selection_.caret.onNextLine)];
  const bool atLineEnd = selection_.caret.offset == line.end - !line.isWrapped();
  selection_.beyond = atLineEnd ? std::max(selection_.beyond, 0) : 0;
  selection_.onObject = selection_.onObject && !atLineEnd && canHoldObject(selection_.caret);
}

bool Editor::canHoldObject(Position position) const {
  const Run& run = text()[position.paragraph].runAt(position.offset);
  const Field* const field = run.field();
  if (!field) return run.object != nullptr;
  return isFieldShown(options, *field) || (!(field->flags & showsValue) && field->width == 0);
}

CharFormat Editor::formatAtCaret() const {
  LineView line = caretLine();
  int column = selection_.caret.offset - line.start.offset;
  if (selection_.onObject) return line.paragraph->runAt(selection_.caret.offset).format;

  // The line before has the last selected character, or is the one that an empty last line continues.
  const Range selected = selection_.range();
  const bool endsSelection = selected.from < selection_.caret;
  const bool startsSelection = selection_.caret < selected.to;
  if (line.number > 0 && ((endsSelection && column == 0) || (line.isLast && line.columns() == 0))) {
    line = *text().previous(line);
    column = line.columns();
  }

  // After a line end, the first selected character is on the next line.
  if (startsSelection && column == line.columns() && text().next(line)->start < selected.to) {
    line = *text().next(line);
    column = 0;
  }

  const bool readsNext = column == 0 || (startsSelection && column < line.columns());
  return line.runAt(readsNext ? column : column - 1).format;
}

}  // namespace richtext
