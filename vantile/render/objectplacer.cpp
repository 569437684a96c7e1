#include "vantile/render/objectplacer.h"

#include "vantile/expr/attributes.h"
#include "vantile/render/celltext.h"

namespace vn {

using namespace platform;

namespace {

Rect designOf(const VnObject& object, const Scale& scale) {
  const auto across = [&](const VnAttr& attr) { return scale.toPixelsX(attr.integer()); };
  const auto down = [&](const VnAttr& attr) { return scale.toPixelsY(attr.integer()); };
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

int heightOfText(const VnObject& object, const Appearance& look, Evaluation& at) {
  constexpr unsigned alignments[] = {DT_LEFT, DT_RIGHT, DT_CENTER, DT_JUSTIFY};
  const std::string_view text = displayText(object, at).text;
  if (isBlank(text)) return 0;
  const TextMetrics& metrics = look.font.getTextMetrics();
  const bool isShort = long(text.size()) * metrics.maxCharWidth <= look.rect.width() && text.find_first_of("\r\n") == text.npos;
  if (isShort) return metrics.height;
  return look.font.calcRect(text, look.rect.width(), DT_WORDBREAK | DT_NOCLIP | DT_NOPREFIX | alignments[look.alignment & 3]).cy;
}

int widthOfText(const VnObject& object, const Appearance& look, Evaluation& at) {
  const auto* column = cast<VnColumnObject>(&object);
  const bool hasButtons =
      column && (std::holds_alternative<VnCheckBox>(column->style) || std::holds_alternative<VnRadioButtons>(column->style));
  if (!isTextual(object) || look.alignment != 0 || hasButtons) return look.rect.width();
  const bool isText = object.type == VnObjectType::text;  // a sign in it may be underlined, and it may stand out of its place
  const int width = look.font.calcRect(displayText(object, at).text, 0, isText ? DT_LEFT : DT_NOPREFIX).cx;
  return isText ? width : std::min(width, look.rect.width());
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

long dataRowOf(const VnObject& object, long first) {
  const auto* column = cast<VnColumnObject>(&object);
  return column ? first + column->rowInDetail - 1 : first;
}

ObjectPlacer::ObjectPlacer(const VnBand& band, BandAppearances& looks, const Target& target)
    : appearances_(looks), bandHeight_(target.scale.toPixelsY(band.height)) {
  int lowest = 0;
  for (const auto& object : band.objects) {
    if (object->type == VnObjectType::crosstab || object->sizeToDisplay) continue;
    items_.push_back({.object = object.get(), .designRect = designOf(*object, target.scale)});
    if (object->visible.integer(1)) lowest = std::max(lowest, items_.back().designRect.bottom);
  }
  bottomGap_ = items_.empty() ? 0 : std::max(bandHeight_ - lowest, 0);
  std::stable_sort(items_.begin(), items_.end(), [](const Item& a, const Item& b) { return a.designRect.top < b.designRect.top; });

  std::set<int> moving;
  for (std::size_t i = 0; i < items_.size(); i++) {
    Item& item = items_[i];
    findNeighbours(item);
    moving.insert(item.leftNeighbours.begin(), item.leftNeighbours.end());
    moving.insert(item.upperNeighbours.begin(), item.upperNeighbours.end());
    if (growsDown(*item.object) || dependsOnRow(*item.object) || !item.leftNeighbours.empty() || !item.upperNeighbours.empty())
      moving.insert(int(i));
  }
  movingByTop_.assign(moving.begin(), moving.end());
  movingByLeft_ = movingByTop_;
  std::stable_sort(movingByLeft_.begin(), movingByLeft_.end(),
                   [&](int a, int b) { return items_[a].designRect.left < items_[b].designRect.left; });
  for (const int i : movingByTop_) movingIndexes_[items_[i].object] = i;
}

void ObjectPlacer::findNeighbours(Item& item) {
  const VnObject& object = *item.object;
  if (!object.slideLeft && object.slideUp == SlideUp::no) return;
  for (std::size_t i = 0; i < items_.size(); i++) {
    Item& other = items_[i];
    if (object.slideUp != SlideUp::no && isAbove(other.designRect, item.designRect, object.slideUp)) item.upperNeighbours.push_back(int(i));
    if (!object.slideLeft || !isLeftOf(other.designRect, item.designRect)) continue;
    item.leftNeighbours.push_back(int(i));
    other.isLeftNeighbour = true;
  }
  if (std::none_of(item.upperNeighbours.begin(), item.upperNeighbours.end(), [&](int i) { return growsDown(*items_[i].object); }))
    item.upperNeighbours.clear();
}

// On the row that the object shows; false: there is none, and `at` stays where it is.
bool ObjectPlacer::moveToRowOf(const Line& line, const VnObject& object, Evaluation& at) {
  const long row = dataRowOf(object, line.first);
  if (row >= line.end && row > line.first) return false;
  if (at.row() != row) at.moveTo(row);
  return true;
}

void ObjectPlacer::placeVertically(Evaluation& at, const Line& line) {
  for (const int i : movingByTop_) {
    Item& item = items_[i];
    const VnObject& object = *item.object;
    const bool hasRow = moveToRowOf(line, object, at);
    const Appearance& look = appearances_.of(object, at);
    item.isVisible = hasRow && evalInt(object.visible, at, 1) != 0;
    item.unmovedRect = item.rect = look.rect;
    if (item.isVisible && growsDown(object)) item.rect.bottom = item.rect.top + heightOfText(object, look, at);

    const Item* lowest = nullptr;
    for (const int other : item.upperNeighbours) {
      const Item& above = items_[other];
      if (above.isVisible && (!lowest || above.rect.bottom >= lowest->rect.bottom)) lowest = &above;
    }
    if (!lowest) continue;
    // What is empty leaves its place to the next one, the space between them included.
    const int top =
        lowest->rect.height() == 0 ? lowest->rect.bottom : item.unmovedRect.top + lowest->rect.bottom - lowest->unmovedRect.bottom;
    item.rect = item.rect.offsetRect(0, top - item.unmovedRect.top);
  }
}

void ObjectPlacer::placeHorizontally(Evaluation& at, const Line& line) {
  for (const int i : movingByLeft_) {
    Item& item = items_[i];
    const Item* widest = nullptr;
    for (const int other : item.leftNeighbours) {
      const Item& left = items_[other];
      if (left.isVisible && (!widest || left.contentRight > widest->contentRight)) widest = &left;
    }
    if (widest) item.rect = item.rect.offsetRect(widest->contentRight - widest->unmovedRect.right, 0);
    if (!item.isLeftNeighbour || !item.isVisible) continue;
    moveToRowOf(line, *item.object, at);
    item.contentRight = item.rect.left + widthOfText(*item.object, appearances_.of(*item.object, at), at);
  }
}

void ObjectPlacer::placeObjects(Evaluation& at, long end) {
  const Line line{at.row(), end};
  placeVertically(at, line);
  placeHorizontally(at, line);
  if (at.row() != line.first) at.moveTo(line.first);
}

Rect ObjectPlacer::rectOf(const VnObject& object, const Appearance& usually) const {
  const auto found = movingIndexes_.find(&object);
  return found == movingIndexes_.end() ? usually.rect : items_[found->second].rect;
}

int ObjectPlacer::heightNeeded(Evaluation& at, long end) {
  placeVertically(at, {at.row(), end});
  int height = bandHeight_;
  for (const int i : movingByTop_) {
    if (items_[i].isVisible) height = std::max(height, items_[i].rect.bottom + bottomGap_);
  }
  return height;
}

int ObjectPlacer::pageBreakAbove(Evaluation& at, int y) {
  for (int before = y + 1; y < before;) {  // what ends higher for one may cut another
    before = y;
    for (const Item& item : items_) {
      const VnObject& object = *item.object;
      if ((!isTextual(object) && object.type != VnObjectType::bitmap) || evalInt(object.visible, at, 1) == 0) continue;
      const Appearance& look = appearances_.of(object, at);
      const Rect place = rectOf(object, look);
      if (place.top >= y || place.bottom <= y) continue;
      const int line = look.font.getTextMetrics().height;
      const bool isWhole = !isTextual(object) || place.height() < line * 3 / 2;
      y = isWhole ? place.top : place.top + (y - place.top) / line * line;
    }
  }
  return y;
}

}  // namespace vn
