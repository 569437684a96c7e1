#include "richtext/model/paragraph.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace richtext {
namespace {

bool canMerge(const Run& first, const Run& second) { return first.isText() && first.type == second.type && first.format == second.format; }

// Moves the elements from `first` on into a new vector.
template <class T>
std::vector<T> takeFrom(std::vector<T>& elements, typename std::vector<T>::iterator first) {
  std::vector<T> taken(std::make_move_iterator(first), std::make_move_iterator(elements.end()));
  elements.erase(first, elements.end());
  return taken;
}

Paragraph singleByte(char byte, Run run) {
  Paragraph paragraph;
  paragraph.bytes = byte;
  paragraph.runs.push_back(std::move(run));
  return paragraph;
}

}  // namespace

char byteOfObject(int runType) {
  if (runType == pictureRun) return pictureByte;
  if (runType == drawingRun) return drawingByte;
  return runType == embeddedRun ? embeddedByte : fieldByte;
}

void appendRun(std::vector<Run>& runs, Run run) {
  if (!runs.empty() && canMerge(runs.back(), run)) {
    runs.back().length += run.length;
  } else {
    runs.push_back(std::move(run));
  }
}

bool ParagraphFormat::operator==(const ParagraphFormat& other) const {
  const bool sameTabs = tabs && other.tabs ? *tabs == *other.tabs : tabs == other.tabs;
  return alignment == other.alignment && spacing == other.spacing && sameTabs;
}

int Paragraph::lineAt(int offset, bool onNextLine) const {
  auto line = std::ranges::lower_bound(lines, offset, {}, &Line::end);
  if (line != lines.end() && line->end == offset && (onNextLine || !line->isWrapped())) ++line;
  return std::min(static_cast<int>(line - lines.begin()), static_cast<int>(lines.size()) - 1);
}

const Run& Paragraph::runAt(int offset) const {
  for (const Run& run : runs) {
    offset -= run.length;
    if (offset < 0) return run;
  }
  return runs.back();
}

int splitRunAt(Paragraph& paragraph, int offset) {
  std::vector<Run>& runs = paragraph.runs;
  int index = 0;
  while (index < std::ssize(runs) && offset >= runs[index].length) offset -= runs[index++].length;
  if (offset == 0 || index == std::ssize(runs)) return index;

  Run rest = runs[index];
  rest.length -= offset;
  runs.insert(runs.begin() + index + 1, std::move(rest));
  runs[index].length = offset;
  return index + 1;
}

void mergeRuns(Paragraph& paragraph) {
  std::vector<Run> merged;
  for (const Run& run : paragraph.runs) appendRun(merged, run);
  paragraph.runs = std::move(merged);
}

Paragraph cutOff(Paragraph& paragraph, int offset, bool onNextLine) {
  Paragraph tail;
  tail.format = paragraph.format;
  tail.bytes = paragraph.bytes.substr(offset);
  paragraph.bytes.resize(offset);

  const int firstRun = splitRunAt(paragraph, offset);
  tail.runs = takeFrom(paragraph.runs, paragraph.runs.begin() + firstRun);

  const auto staysBehind = [&](const Line& line) { return line.end < offset || (line.end == offset && (onNextLine || !line.isWrapped())); };
  tail.lines = takeFrom(paragraph.lines, std::ranges::partition_point(paragraph.lines, staysBehind));
  for (Line& line : tail.lines) line.end -= offset;
  return tail;
}

void join(Paragraph& paragraph, Paragraph tail) {
  for (Line& line : tail.lines) {
    line.end += paragraph.size();
    if (line.end > paragraph.lineStart(static_cast<int>(paragraph.lines.size()))) paragraph.lines.push_back(std::move(line));
  }
  for (Run& run : tail.runs) appendRun(paragraph.runs, std::move(run));
  paragraph.bytes += tail.bytes;
  paragraph.format = std::move(tail.format);
}

Fragment textFragment(std::string_view text, CharFormat format, int runType) {
  constexpr char tabBytes[] = {'\t', fillInStartByte, fillInEndByte};

  Fragment fragment(1);
  Paragraph& paragraph = fragment.front();
  paragraph.bytes = text;
  for (std::size_t start = 0; start < text.size();) {
    // None of the three can be the second byte of a double-byte character.
    const std::size_t tab = std::min(text.find_first_of(tabBytes, start, std::size(tabBytes)), text.size());
    if (tab > start) paragraph.runs.push_back({static_cast<int>(tab - start), runType, format});
    if (tab < text.size()) paragraph.runs.push_back({1, tabRun, format});
    start = tab + 1;
  }
  return fragment;
}

Fragment objectFragment(Object object, int runType, CharFormat format) {
  return {singleByte(byteOfObject(runType), {1, runType, format, std::make_shared<const Object>(std::move(object))})};
}

Fragment paragraphEndFragment(CharFormat format, ParagraphFormat paragraphFormat, Marks marks) {
  Paragraph paragraph = singleByte(markByte, {1, markRun, format});
  paragraph.lines.push_back({1, End::paragraph, std::move(marks)});
  paragraph.format = std::move(paragraphFormat);
  return {std::move(paragraph), Paragraph{}};
}

Fragment lineBreakFragment(CharFormat format, Marks marks) {
  Paragraph paragraph = singleByte(lineBreakByte, {1, lineBreakRun, format});
  paragraph.lines.push_back({1, End::lineBreak, std::move(marks)});
  return {std::move(paragraph)};
}

void append(Fragment& fragment, Fragment tail) {
  if (tail.empty()) return;
  if (fragment.empty()) {
    fragment = std::move(tail);
    return;
  }
  join(fragment.back(), std::move(tail.front()));
  fragment.insert(fragment.end(), std::make_move_iterator(tail.begin() + 1), std::make_move_iterator(tail.end()));
}

long long byteCount(const Fragment& fragment) {
  long long count = 0;
  for (const Paragraph& paragraph : fragment) count += paragraph.size();
  return count;
}

}  // namespace richtext
