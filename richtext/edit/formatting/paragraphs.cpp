#include "richtext/edit/formatting/paragraphs.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "richtext/model/tabedits.h"

namespace richtext {
namespace {

// The document counts as modified only if a paragraph had another value.
template <class Value>
void setInSelectedParagraphs(Editor& editor, Value ParagraphFormat::*property, Value value) {
  const auto [firstLine, lastLine] = editor.selectedLines();
  const int first = firstLine.start.paragraph;
  const int last = lastLine.start.paragraph;
  bool differs = false;
  for (int index = first; index <= last; index++) differs |= editor.text()[index].format.*property != value;
  if (differs) editor.alter(first, last, [&](Paragraph& paragraph) { paragraph.format.*property = value; });
}

void markNumberingAreas(Editor& editor) {
  constexpr char marks[] = {fillInStartByte, fillInEndByte};
  const Range range = editor.selection().range();
  for (int index = range.from.paragraph; index <= range.to.paragraph; index++) {
    const Paragraph& paragraph = editor.text()[index];
    if (paragraph.bytes.starts_with(fillInStartByte)) continue;

    const Position start{index, 0};
    editor.change({start, start}, textFragment({marks, std::size(marks)}, paragraph.runs.front().format), UndoKind::none);
    editor.moveCaret(start);
  }
}

}  // namespace

void setAlignment(Editor& editor, Alignment alignment) { setInSelectedParagraphs(editor, &ParagraphFormat::alignment, alignment); }
void setSpacing(Editor& editor, Spacing spacing) { setInSelectedParagraphs(editor, &ParagraphFormat::spacing, spacing); }

void changeSelectedLines(Editor& editor, const std::function<void(Marks&)>& change) {
  const auto [first, last] = editor.selectedLines();
  editor.changeMarks(first.number, last.number, change);
}

void setTabList(Editor& editor, TabList tabs) {
  tabs = sortedTabList(std::move(tabs), editor.document.tables.page);
  changeTabLists(editor, [&](TabList& list) {
    list = tabs;
    return true;
  });
  if (numberingAreaOf(tabs)) markNumberingAreas(editor);
}

bool changeTabLists(Editor& editor, const std::function<bool(TabList&)>& change) {
  const Range range = editor.selection().range();
  const int first = range.from.paragraph;
  const int count = range.to.paragraph - first + 1;
  const bool caretIsFirst = editor.selection().caret.paragraph == first;

  std::vector<std::shared_ptr<const TabList>> lists(count);
  bool changedAny = false;
  bool changedLast = false;
  for (int step = 0; step < count; step++) {
    const int index = caretIsFirst ? count - 1 - step : step;
    lists[index] = editor.text()[first + index].format.tabs;
    TabList tabs = lists[index] ? *lists[index] : TabList();
    changedLast = change(tabs);
    changedAny |= changedLast;
    if (changedLast) lists[index] = tabs.empty() ? nullptr : std::make_shared<const TabList>(std::move(tabs));
  }

  auto next = lists.begin();
  if (changedAny) editor.alter(first, first + count - 1, [&](Paragraph& paragraph) { paragraph.format.tabs = *next++; });
  return changedLast;
}

void setDocumentUnits(Editor& editor, int unitsPerInch) {
  PageSetup& page = editor.document.tables.page;
  changeUnits(page, unitsPerInch);
  editor.convertParagraphs([&](Paragraph& paragraph) {
    if (!paragraph.format.tabs) return;

    TabList tabs = *paragraph.format.tabs;
    for (TabStop& stop : tabs) stop.position = page.xFromDevice(stop.device).units;
    paragraph.format.tabs = std::make_shared<const TabList>(std::move(tabs));
  });
}

void moveRightIndents(Editor& editor, Length distance) {
  if (distance == Length{}) return;

  editor.convertParagraphs([&](Paragraph& paragraph) {
    if (!paragraph.format.tabs) return;

    TabList tabs = *paragraph.format.tabs;
    const auto indent = std::ranges::find(tabs, TabStop::rightIndent, &TabStop::kind);
    if (indent == tabs.end()) return;

    const Length place{std::max(indent->position + distance.units, 0), std::max(indent->device + distance.device, 0)};
    moveIndent(tabs, TabStop::rightIndent, place, editor.document.tables.page);
    paragraph.format.tabs = std::make_shared<const TabList>(std::move(tabs));
  });
}

}  // namespace richtext
