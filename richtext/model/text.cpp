#include "richtext/model/text.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <utility>

#include "mbcs/mbcs.h"

namespace richtext {
namespace {

long newTextVersion() {
  static std::atomic<long> latest = 0;
  return ++latest;
}

Totals operator+(const Totals& a, const Totals& b) {
  return {a.lines + b.lines, a.pages + b.pages, a.height + b.height, a.printedHeight + b.printedHeight};
}

Totals totalsOf(const Line& line) { return {1, line.marks.pageEnds(), line.height(), line.printedHeight}; }

// Returns whether the next byte of an unfinished paragraph would be the first of a line.
bool endsAtLineStart(const Paragraph& paragraph) {
  return paragraph.lineStart(static_cast<int>(paragraph.lines.size())) == paragraph.size();
}

bool beginsWithWrap(const Paragraph& paragraph) { return !paragraph.lines.empty() && paragraph.lines.front().end == 0; }

}  // namespace

Position LineView::at(int column) const {
  column = std::clamp(column, 0, columns());
  return {start.paragraph, start.offset + column, !(line->isWrapped() && column == columns())};
}

Text::Text(CharFormat format, ParagraphFormat paragraphFormat) : version_(newTextVersion()) {
  entries_.push_back(makeEntry(std::move(paragraphEndFragment(format, std::move(paragraphFormat)).front())));
}

Change Text::replace(Range range, Fragment fragment, const Fit& fit) {
  range = normalize(range);
  const auto [from, to] = range;

  Paragraph last = (*this)[to.paragraph];
  Paragraph tail = cutOff(last, to.offset, to.onNextLine);
  Fragment result{(*this)[from.paragraph]};
  cutOff(result.front(), from.offset, from.onNextLine);
  const bool startsLine = endsAtLineStart(result.front());
  append(result, std::move(fragment));

  // A wrap behind the range disappears if nothing is left on its line. It then counts as removed, so that the reversal brings it back.
  const bool losesWrap = beginsWithWrap(tail) && endsAtLineStart(result.back());
  if (losesWrap) range.to.onNextLine = true;

  Change change{.removed = copy(range)};
  change.inserted.from = {from.paragraph, from.offset, startsLine};
  change.inserted.to = {from.paragraph + static_cast<int>(result.size()) - 1, result.back().size(), losesWrap || !beginsWithWrap(tail)};
  join(result.back(), std::move(tail));

  std::vector<Entry> entries;
  entries.reserve(result.size());
  for (Paragraph& paragraph : result) {
    change.movedWords |= fit(paragraph, &paragraph == &result.back() && to.paragraph == paragraphs() - 1);
    entries.push_back(makeEntry(std::move(paragraph)));
  }
  splice(from.paragraph, to.paragraph - from.paragraph + 1, std::move(entries));
  change.inserted = normalize(change.inserted);
  return change;
}

bool Text::alter(int first, int last, const std::function<void(Paragraph&)>& change, const Fit& fit) {
  first = std::max(first, 0);
  last = std::min(last, paragraphs() - 1);
  if (first > last) return false;

  bool movedWords = false;
  std::vector<Entry> entries;
  entries.reserve(last - first + 1);
  for (int index = first; index <= last; ++index) {
    Paragraph paragraph = (*this)[index];
    if (change) {
      change(paragraph);
      mergeRuns(paragraph);
    }
    movedWords |= fit(paragraph, index == paragraphs() - 1);
    entries.push_back(makeEntry(std::move(paragraph)));
  }
  splice(first, last - first + 1, std::move(entries));
  return movedWords;
}

Fragment Text::copy(Range range) const {
  const auto [from, to] = normalize(range);
  Fragment fragment;
  fragment.reserve(to.paragraph - from.paragraph + 1);
  for (int index = from.paragraph; index <= to.paragraph; ++index) fragment.push_back((*this)[index]);

  cutOff(fragment.back(), to.offset, to.onNextLine);
  fragment.front() = cutOff(fragment.front(), from.offset, from.onNextLine);
  return fragment;
}

Position Text::end() const { return {paragraphs() - 1, entries_.back().paragraph->size() - 1}; }

Totals Text::totals() const { return sumBefore(paragraphs()); }

Totals Text::before(int number) const {
  if (number >= totals().lines) return totals();

  const LineView view = line(number);
  Totals sum = sumBefore(view.start.paragraph);
  for (const Line* above = view.paragraph->lines.data(); above != view.line; ++above) sum = sum + totalsOf(*above);
  return sum;
}

LineView Text::line(int number) const {
  number = std::clamp(number, 0, totals().lines - 1);
  const auto sum = std::ranges::upper_bound(sums_, number, {}, &Totals::lines) - 1;
  return viewOf(static_cast<int>(sum - sums_.begin()), number - sum->lines);
}

LineView Text::lineAtY(long long y) const {
  y = std::max(y, 0LL);
  if (y >= totals().height) return lineOf(end());

  const auto sum = std::ranges::upper_bound(sums_, y, {}, &Totals::height) - 1;
  const int paragraph = static_cast<int>(sum - sums_.begin());
  const std::vector<Line>& lines = (*this)[paragraph].lines;
  int index = 0;
  for (y -= sum->height; y >= lines[index].height(); ++index) y -= lines[index].height();
  return viewOf(paragraph, index);
}

LineView Text::lineOf(Position position) const {
  position = normalize(position);
  return viewOf(position.paragraph, (*this)[position.paragraph].lineAt(position.offset, position.onNextLine));
}

std::optional<LineView> Text::next(const LineView& view) const {
  if (view.isLast) return std::nullopt;
  if (view.line->how == End::paragraph) return viewOf(view.start.paragraph + 1, 0);
  return viewOf(view.start.paragraph, static_cast<int>(view.line - view.paragraph->lines.data()) + 1);
}

std::optional<LineView> Text::previous(const LineView& view) const {
  if (view.number == 0) return std::nullopt;
  return line(view.number - 1);
}

LinePosition Text::locate(Position position) const {
  position = normalize(position);
  const LineView view = lineOf(position);
  return {position.offset - view.start.offset, view.number};
}

Position Text::position(LinePosition place) const {
  const LineView view = line(place.line);
  const bool isInside = place.column > 0 && place.column < view.columns();
  return view.at(isInside ? static_cast<int>(mbcs::charStart(view.text(), place.column)) : place.column);
}

Position Text::normalize(Position position) const {
  if (position.paragraph < 0) return {};
  if (position.paragraph >= paragraphs()) return end();

  const Paragraph& paragraph = (*this)[position.paragraph];
  position.offset = std::clamp(position.offset, 0, paragraph.size() - 1);
  if (!position.onNextLine) position.onNextLine = paragraph.lines[paragraph.lineAt(position.offset, false)].end != position.offset;
  return position;
}

Range Text::normalize(Range range) const {
  const Position from = normalize(range.from);
  return {from, std::max(from, normalize(range.to))};
}

Text::Entry Text::makeEntry(Paragraph paragraph) {
  assert(!paragraph.bytes.empty() && !paragraph.lines.empty() && paragraph.lines.back().end == paragraph.size());
  Totals own;
  for (const Line& line : paragraph.lines) own = own + totalsOf(line);

  // A stored paragraph never grows, so spare capacity would be wasted.
  paragraph.bytes.shrink_to_fit();
  paragraph.runs.shrink_to_fit();
  paragraph.lines.shrink_to_fit();
  return {std::make_shared<const Paragraph>(std::move(paragraph)), own};
}

void Text::splice(int first, int count, std::vector<Entry> entries) {
  // Only the insertion can throw, so it comes first.
  const int common = std::min(count, static_cast<int>(entries.size()));
  const auto surplus = entries.begin() + common;
  entries_.insert(entries_.begin() + first + count, std::make_move_iterator(surplus), std::make_move_iterator(entries.end()));
  std::move(entries.begin(), surplus, entries_.begin() + first);
  entries_.erase(entries_.begin() + first + common, entries_.begin() + first + count);

  sums_.resize(std::min<std::size_t>(sums_.size(), first + 1));
  version_ = newTextVersion();
}

const Totals& Text::sumBefore(int paragraph) const {
  while (std::ssize(sums_) <= paragraph) sums_.push_back(sums_.back() + entries_[sums_.size() - 1].own);
  return sums_[paragraph];
}

LineView Text::viewOf(int paragraphIndex, int index) const {
  const Paragraph& paragraph = (*this)[paragraphIndex];
  assert(index >= 0 && index < static_cast<int>(paragraph.lines.size()));
  const Line& line = paragraph.lines[index];
  const int start = paragraph.lineStart(index);
  const bool isLast = paragraphIndex == paragraphs() - 1 && line.how == End::paragraph;
  const int length = line.end - start - (line.isWrapped() || isLast ? 0 : 1);
  return {&paragraph, &line, {paragraphIndex, start}, sumBefore(paragraphIndex).lines + index, length, isLast};
}

}  // namespace richtext
