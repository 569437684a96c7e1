#include "vantile/render/places.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/text.h"

namespace vn {

namespace {

Rect designOf(const VnObject& object, const Scale& scale) {
  const auto across = [&](const VnAttr& attr) { return scale.pixelsAcross(attr.integer()); };
  const auto down = [&](const VnAttr& attr) { return scale.pixelsDown(attr.integer()); };
  if (const auto* line = cast<VnLine>(&object)) {
    const auto [left, right] = std::minmax({across(line->x1), across(line->x2)});
    const auto [top, bottom] = std::minmax({down(line->y1), down(line->y2)});
    return {left, top, right + 1, bottom + 1};
  }
  const int left = across(object.x), top = down(object.y);
  return {left, top, left + across(object.width), top + down(object.height)};
}

bool dependsOnRow(const VnObject& object) {  // from top to bottom
  const auto hasExpression = [](const VnAttr& attr) { return attr && attr->expression; };
  const auto* line = cast<VnLine>(&object);
  return line ? hasExpression(line->y1) || hasExpression(line->y2) : hasExpression(object.y) || hasExpression(object.height);
}

bool isTextual(const VnObject& object) {
  return object.type == VnObjectType::column || object.type == VnObjectType::compute || object.type == VnObjectType::text;
}
bool growsDown(const VnObject& object) { return object.heightAutosize && isTextual(object); }

bool isBlank(std::string_view text) { return text.find_first_not_of(' ') == text.npos; }

int heightOfText(const VnObject& object, const Look& look, Evaluation& at) {
  constexpr unsigned alignments[] = {DT_LEFT, DT_RIGHT, DT_CENTER, DT_JUSTIFY};
  const std::string_view text = displayText(object, at).text;
  if (isBlank(text)) return 0;
  const TextMetrics& metrics = look.font.getTextMetrics();
  const bool isShort = long(text.size()) * metrics.maxCharWidth <= look.place.width() && text.find_first_of("\r\n") == text.npos;
  if (isShort) return metrics.height;
  return look.font.calcRect(text, look.place.width(), DT_WORDBREAK | DT_NOCLIP | DT_NOPREFIX | alignments[look.alignment & 3]).cy;
}

int widthOfText(const VnObject& object, const Look& look, Evaluation& at) {
  const auto* column = cast<VnColumnObject>(&object);
  const bool hasButtons =
      column && (std::holds_alternative<VnCheckBox>(column->style) || std::holds_alternative<VnRadioButtons>(column->style));
  if (!isTextual(object) || look.alignment != 0 || hasButtons) return look.place.width();
  const bool isText = object.type == VnObjectType::text;  // a sign in it may be underlined, and it may stand out of its place
  const int width = look.font.calcRect(displayText(object, at).text, 0, isText ? DT_LEFT : DT_NOPREFIX).cx;
  return isText ? width : std::min(width, look.place.width());
}

// Both orders are strict, so that no two objects wait for each other.
bool isLeftOf(const Rect& other, const Rect& own) {
  const bool isBeside = other.top < own.bottom && own.top < other.bottom;
  return isBeside && other.right >= 0 && other.right < own.left && other.left < own.left;
}
bool isAbove(const Rect& other, const Rect& own, SlideUp slides) {
  const bool isOver = other.left < own.right && own.left < other.right;
  return (isOver || slides == SlideUp::allAbove) && other.bottom <= own.top && other.top < own.top;
}

}  // namespace

long rowShownBy(const VnObject& object, long first) {
  const auto* column = cast<VnColumnObject>(&object);
  return column ? first + column->rowInDetail - 1 : first;
}

Places::Places(const VnBand& band, Looks& looks, const Target& target) : looks_(looks), height_(target.scale.pixelsDown(band.height)) {
  int lowest = 0;
  for (const auto& object : band.objects) {
    if (object->type == VnObjectType::crosstab || object->sizeToDisplay) continue;
    items_.push_back({.object = object.get(), .design = designOf(*object, target.scale)});
    if (object->visible.integer(1)) lowest = std::max(lowest, items_.back().design.bottom);
  }
  gap_ = items_.empty() ? 0 : std::max(height_ - lowest, 0);
  std::stable_sort(items_.begin(), items_.end(), [](const Item& a, const Item& b) { return a.design.top < b.design.top; });

  std::set<int> moving;
  for (std::size_t i = 0; i < items_.size(); i++) {
    Item& item = items_[i];
    findNeighbours(item);
    moving.insert(item.left.begin(), item.left.end());
    moving.insert(item.above.begin(), item.above.end());
    if (growsDown(*item.object) || dependsOnRow(*item.object) || !item.left.empty() || !item.above.empty()) moving.insert(int(i));
  }
  moving_.assign(moving.begin(), moving.end());
  fromLeft_ = moving_;
  std::stable_sort(fromLeft_.begin(), fromLeft_.end(), [&](int a, int b) { return items_[a].design.left < items_[b].design.left; });
  for (const int i : moving_) numbers_[items_[i].object] = i;
}

void Places::findNeighbours(Item& item) {
  const VnObject& object = *item.object;
  if (!object.slideLeft && object.slideUp == SlideUp::no) return;
  for (std::size_t i = 0; i < items_.size(); i++) {
    Item& other = items_[i];
    if (object.slideUp != SlideUp::no && isAbove(other.design, item.design, object.slideUp)) item.above.push_back(int(i));
    if (!object.slideLeft || !isLeftOf(other.design, item.design)) continue;
    item.left.push_back(int(i));
    other.decidesAcross = true;
  }
  if (std::none_of(item.above.begin(), item.above.end(), [&](int i) { return growsDown(*items_[i].object); })) item.above.clear();
}

// On the row that the object shows; false: there is none, and `at` stays where it is.
bool Places::standOn(const Line& line, const VnObject& object, Evaluation& at) {
  const long row = rowShownBy(object, line.first);
  if (row >= line.end && row > line.first) return false;
  if (at.row() != row) at.moveTo(row);
  return true;
}

void Places::placeDown(Evaluation& at, const Line& line) {
  for (const int i : moving_) {
    Item& item = items_[i];
    const VnObject& object = *item.object;
    const bool hasRow = standOn(line, object, at);
    const Look& look = looks_.of(object, at);
    item.isShown = hasRow && evalInt(object.visible, at, 1) != 0;
    item.usual = item.place = look.place;
    if (item.isShown && growsDown(object)) item.place.bottom = item.place.top + heightOfText(object, look, at);

    const Item* lowest = nullptr;
    for (const int other : item.above) {
      const Item& above = items_[other];
      if (above.isShown && (!lowest || above.place.bottom >= lowest->place.bottom)) lowest = &above;
    }
    if (!lowest) continue;
    // What is empty leaves its place to the next one, the space between them included.
    const int top = lowest->place.height() == 0 ? lowest->place.bottom : item.usual.top + lowest->place.bottom - lowest->usual.bottom;
    item.place = item.place.offsetRect(0, top - item.usual.top);
  }
}

void Places::placeAcross(Evaluation& at, const Line& line) {
  for (const int i : fromLeft_) {
    Item& item = items_[i];
    const Item* widest = nullptr;
    for (const int other : item.left) {
      const Item& left = items_[other];
      if (left.isShown && (!widest || left.end > widest->end)) widest = &left;
    }
    if (widest) item.place = item.place.offsetRect(widest->end - widest->usual.right, 0);
    if (!item.decidesAcross || !item.isShown) continue;
    standOn(line, *item.object, at);
    item.end = item.place.left + widthOfText(*item.object, looks_.of(*item.object, at), at);
  }
}

void Places::workOut(Evaluation& at, long end) {
  const Line line{at.row(), end};
  placeDown(at, line);
  placeAcross(at, line);
  if (at.row() != line.first) at.moveTo(line.first);
}

Rect Places::of(const VnObject& object, const Look& usually) const {
  const auto found = numbers_.find(&object);
  return found == numbers_.end() ? usually.place : items_[found->second].place;
}

int Places::heightNeeded(Evaluation& at, long end) {
  placeDown(at, {at.row(), end});
  int height = height_;
  for (const int i : moving_) {
    if (items_[i].isShown) height = std::max(height, items_[i].place.bottom + gap_);
  }
  return height;
}

int Places::betweenLines(Evaluation& at, int y) {
  for (int before = y + 1; y < before;) {  // what ends higher for one may cut another
    before = y;
    for (const Item& item : items_) {
      const VnObject& object = *item.object;
      if ((!isTextual(object) && object.type != VnObjectType::bitmap) || evalInt(object.visible, at, 1) == 0) continue;
      const Look& look = looks_.of(object, at);
      const Rect place = of(object, look);
      if (place.top >= y || place.bottom <= y) continue;
      const int line = look.font.getTextMetrics().height;
      const bool isWhole = !isTextual(object) || place.height() < line * 3 / 2;
      y = isWhole ? place.top : place.top + (y - place.top) / line * line;
    }
  }
  return y;
}

}  // namespace vn
