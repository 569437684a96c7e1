#include "vantile/render/layout.h"

#include <limits>

#include "vantile/render/objectplacer.h"
#include "vantile/rows/ordering/groups.h"

namespace vn {

long Layout::firstRowOfNextLine(long row) const {
  if (detailTops_.empty()) return std::min(rowCount_, (row / rowsPerLine_ + 1) * rowsPerLine_);
  long next = row + 1;
  while (next < rowCount_ && next - row < rowsPerLine_ && detailTops_[next] == detailTops_[row]) next++;
  return next;
}

long Layout::rowAt(long y) const {
  if (rowCount_ == 0) return -1;
  if (detailTops_.empty())
    return rowHeight_ > 0 ? std::clamp(y / rowHeight_ * rowsPerLine_, 0L, (rowCount_ - 1) / rowsPerLine_ * rowsPerLine_) : 0;
  const auto isAbove = [&](long row) { return blockTop(row) <= y; };
  long first = 0, end = rowCount_;  // the last row that begins above y lies between them
  while (end - first > 1) {
    const long middle = first + (end - first) / 2;
    (isAbove(middle) ? first : end) = middle;
  }
  while (rowsPerLine_ > 1 && first > 0 && detailTops_[first - 1] == detailTops_[first]) first--;
  return first;
}

const Page& Layout::pageOf(long row) const {
  const auto after =
      std::upper_bound(pages_.begin() + 1, pages_.end(), detailTop(row), [](long y, const Page& page) { return y < page.top; });
  return after[-1];
}

int Layout::usedHeightOfPageAt(long top) const {
  const auto next = std::upper_bound(pages_.begin(), pages_.end(), top, [](long y, const Page& page) { return y < page.top; });
  return next == pages_.end() ? pageHeight_ : int(std::min<long>(pageHeight_, next->top - top));
}

namespace {

class RowHeights {  // of detail bands, in pixels
 public:
  RowHeights(const VnInstance& vantile, const View& view, const Target& target)
      : vantile_(vantile), view_(view), target_(target), usual_(std::max(target.scale.toPixelsY(vantile.detail.height), 0)) {}
  int usual() const { return usual_; }
  bool areEqual() const { return !vantile_.detail.heightAutosize && (view_.heightsVersion() == 0 || view_.criteria); }
  int of(long row, long end) {  // of rows side by side
    if (vantile_.detail.heightAutosize) return objectsOn(row).places.heightNeeded(objects_->at, end);
    if (areEqual()) return usual_;
    int height = 0;
    for (; row < end; row++) {
      const std::optional<int> own = view_.customHeight(row);
      height = std::max(height, own ? target_.scale.toPixelsY(*own) : usual_);
    }
    return height;
  }
  int endOfPart(long row, long end, int from, int room) {  // of what a page shows of a row that is too high for it
    Objects& objects = objectsOn(row);
    objects.places.placeObjects(objects.at, end);
    const int whole = objects.places.pageBreakAbove(objects.at, from + room);
    return whole > from ? whole : from + room;
  }

 private:
  struct Objects {
    BandAppearances looks;
    ObjectPlacer places;
    Evaluation at;
    Objects(const VnInstance& vantile, const View& view, const Target& target)
        : looks(vantile, vantile.detail, target), places(vantile.detail, looks, target), at(vantile, view) {}
  };
  Objects& objectsOn(long row) {
    if (!objects_) objects_.emplace(vantile_, view_, target_);
    objects_->at.moveTo(row);
    return *objects_;
  }
  const VnInstance& vantile_;
  const View& view_;
  const Target& target_;
  int usual_;
  std::optional<Objects> objects_;  // most layouts need none
};

std::vector<int> bandHeights(const VnInstance& vantile, const Scale& scale, VnBand VnGroup::*band) {  // from each group inwards
  int units = 0;
  std::vector<int> heights{0};
  for (auto group = vantile.groups.rbegin(); group != vantile.groups.rend(); ++group) {
    units += ((**group).*band).height;
    heights.push_back(scale.toPixelsY(units));
  }
  std::reverse(heights.begin(), heights.end());
  return heights;
}

}  // namespace

class LayoutBuilder {
 public:
  LayoutBuilder(const VnInstance& vantile, const View& view, const Target& target)
      : vantile_(vantile),
        target_(target),
        groups_(vantile.groups.empty() || view.criteria ? nullptr : &view.groups()),
        heights_(vantile, view, target),
        summary_(vantile.summary.objects.empty() ? 0 : target.scale.toPixelsY(vantile.summary.height)) {
    made_.rowCount_ = view.rowCount();
    made_.rowsPerLine_ = std::max(vantile.rowsPerDetail, 1);
    made_.rowHeight_ = tallest_ = heights_.usual();
    made_.pageHeight_ = room_ = roomFor(heights_.usual());
    hasGaps_ = room_ > 0 && (isScreen() ? groups_ != nullptr : target_.mode != Target::picture);
    if (!groups_) return;
    made_.groupHeaderHeights_ = bandHeights(vantile_, target_.scale, &VnGroup::header);
    trailers_ = bandHeights(vantile_, target_.scale, &VnGroup::trailer);
  }
  Layout make() {
    if (isScreen() && !groups_ && heights_.areEqual()) {
      placeEvenRows();
    } else {
      placeRows();
    }
    made_.hasRowTallerThanPage_ = !isScreen() && !fitsPage();
    return std::move(made_);
  }

 private:
  bool isScreen() const { return target_.mode == Target::screen; }
  int roomFor(int detail) const {
    const int room = std::max(target_.page.cy, 0);
    if (room > 0 && room < detail && isScreen()) return detail;  // such rows are scrolled by pixels
    return !groups_ && heights_.areEqual() && detail > 0 && room > detail ? room / detail * detail : room;
  }
  bool fitsPage() const {
    const long headers = headersHeight(vantile_, target_.scale), first = target_.scale.toPixelsY(vantile_.headers.front()->height);
    return first + tallest_ + made_.groupHeaderHeights_[0] + summary_ <= room_ + headers;
  }
  int levels() const { return groups_ ? groups_->levelCount() : 0; }
  int startsAt(long row) const { return groups_ ? groups_->levelStartingAt(row) : 0; }
  int endsAt(long row) const { return groups_ ? groups_->levelEndingAt(row) : 0; }
  long endOfLine(long row) const {  // as many rows as stand side by side, all of one group
    const long most = std::min(row + made_.rowsPerLine_, made_.rowCount_);
    long end = row + 1;
    while (end < most && startsAt(end) == levels()) end++;
    return end;
  }
  long onPage(long y) const { return y - made_.pages_.back().top; }
  void addPage(long row, long top) {
    const Page& last = made_.pages_.back();
    made_.pages_.push_back({row, top, last.number + 1, last.numberInSection + 1, false});
  }
  void restartCount() {
    made_.pages_.back().numberInSection = 1;
    made_.pages_.back().startsSection = true;
  }
  void placeEvenRows();
  void placeRows();
  bool needsPage(int begins, long top, long height) const;
  void placeLine(long row, long end, long top, int height, int headersAbove);
  long whereItGoesOn(long row, long end);

  const VnInstance& vantile_;
  const Target& target_;
  const Groups* groups_;  // null: there are none
  RowHeights heights_;
  int summary_, tallest_, room_;
  bool hasGaps_;  // where a page is not full; a screen without groups counts its pages and shows nothing of them
  std::vector<int> trailers_{0};
  Layout made_;
};

// They fill pages as high as the window, which follow each other without a gap.
void LayoutBuilder::placeEvenRows() {
  const long lines = (made_.rowCount_ + made_.rowsPerLine_ - 1) / made_.rowsPerLine_, height = made_.rowHeight_;
  made_.height_ = lines * height;
  if (lines == 0 || room_ == 0 || height == 0) return;
  for (long line = room_ / height; line < lines; line += room_ / height) addPage(line * made_.rowsPerLine_, line * height);
  const long last = (lines - 1) * height;
  if (onPage(last) > 0 && onPage(last) + height + summary_ > room_) addPage((lines - 1) * made_.rowsPerLine_, last);
}

void LayoutBuilder::placeRows() {
  const std::size_t count = std::size_t(made_.rowCount_);
  made_.detailTops_.resize(count);
  if (!heights_.areEqual()) made_.rowHeights_.resize(count);
  if (groups_) made_.firstHeaderLevels_.resize(count);
  const bool hasAllBands = groups_ || !isScreen();  // else the summary hangs below the last row without taking part

  long top = 0;
  for (long row = 0, next; row < made_.rowCount_; row = next) {
    next = endOfLine(row);
    const int begins = startsAt(row), height = heights_.of(row, next);
    const long below = trailers_[endsAt(next - 1)] + (next == made_.rowCount_ ? summary_ : 0);

    const bool beginsPage = row == 0 || needsPage(begins, top, height + below);
    if (beginsPage && row > 0) {
      if (hasGaps_) top += std::max(room_ - onPage(top), 0L);
      addPage(row, top);
    }
    if (beginsPage && begins < levels() && vantile_.groups[begins]->resetPageCount) restartCount();

    const int above = beginsPage ? 0 : begins;  // a page begins with the headers of all groups
    top += made_.groupHeaderHeights_[above];
    placeLine(row, next, top, height, above);
    top += height + (hasAllBands ? below : 0);
    while (hasGaps_ && !isScreen() && onPage(top) > room_) addPage(row, whereItGoesOn(row, next));
  }
  made_.height_ = top;
}

// Behind the last line of text that fits on the page, or before the bands that follow the row.
long LayoutBuilder::whereItGoesOn(long row, long end) {
  const long page = made_.pages_.back().top, detail = made_.detailTops_[row], bottom = detail + made_.rowHeight(row);
  if (bottom <= page + room_) return bottom > page ? bottom : page + room_;
  const int from = int(std::max(page - detail, 0L));
  return detail + heights_.endOfPart(row, end, from, int(page + room_ - detail) - from);
}

bool LayoutBuilder::needsPage(int begins, long top, long height) const {
  if (onPage(top) == 0) return false;
  const bool isWanted = hasGaps_ && begins < levels() && vantile_.groups[begins]->newPage;
  return isWanted || (room_ > 0 && onPage(top) + made_.groupHeaderHeights_[begins] + height > room_);
}

void LayoutBuilder::placeLine(long row, long end, long top, int height, int headersAbove) {
  const auto set = [&](auto& ofRows, auto value) {
    if (!ofRows.empty()) std::fill(ofRows.begin() + row, ofRows.begin() + end, value);
  };
  set(made_.detailTops_, top);
  set(made_.rowHeights_, height);
  set(made_.firstHeaderLevels_, std::uint16_t(headersAbove));
  tallest_ = std::max(tallest_, height);
}

Layout buildLayout(const VnInstance& vantile, const View& view, const Target& target) {
  return LayoutBuilder(vantile, view, target).make();
}

namespace {

struct LayoutKey {  // what a layout was made from
  long definition = 0, rows = 0, heights = 0;
  Scale scale{};
  Size page{};
  bool operator==(const LayoutKey&) const = default;
};
struct CachedLayout {
  LayoutKey basis;
  std::weak_ptr<const Rows> rows;
  std::shared_ptr<const Layout> layout;
  std::weak_ptr<const Layout> beingMade;  // empty: what an expression finds that asks for its page while rows are laid out
};
struct KeptLayouts {
  std::array<CachedLayout, 4> ofMode;
};

}  // namespace

std::shared_ptr<const Layout> layoutOf(VnInstance& vantile, const Target& target) {
  View& view = viewOf(vantile);
  const std::shared_ptr<const Rows> rows = view.criteria ? view.criteria : view.rows;
  const bool followsValues = !vantile.groups.empty() || vantile.detail.heightAutosize;
  const LayoutKey basis{definitionVersion(vantile), followsValues ? rows->version() : rows->generation(), view.heightsVersion(),
                        target.scale, target.page};
  CachedLayout& kept = view.state.get<KeptLayouts>().ofMode[target.mode];
  if (kept.layout && kept.basis == basis && kept.rows.lock() == rows) return kept.layout;
  if (const auto unfinished = kept.beingMade.lock()) return unfinished;
  const auto unfinished = std::make_shared<const Layout>();
  kept.beingMade = unfinished;
  kept.layout = std::make_shared<const Layout>(buildLayout(vantile, view, target));
  kept.basis = basis;
  kept.rows = rows;
  return kept.layout;
}

}  // namespace vn
