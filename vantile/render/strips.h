// Divides the pages of a Vantile that is wider than the paper into strips, each for a sheet of its own. Whatever fits on a sheet is whole
// on one of them: a column together with its heading and its total, a text, wherever its field begins, and a picture. Only a shape, or a
// text that is wider than the paper, continues on the next strip.
//
// A grid is different. Its columns have been placed on whole sheets already (see gridcolumns.h), and so its strips follow each other
// evenly.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/draw/geometry.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/render/appearance.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

// Positions are pixels of the target from the left edge of the page.
struct PageStrips {
  // All strips are as wide as the paper. There is at least one.
  int width = 0;
  std::vector<int> lefts{0};

  // The strip on which an object is displayed. Other objects are displayed wherever the strips show a part of them, except for texts that
  // one strip shows whole.
  std::unordered_map<const VnObject*, int> stripOfObject{};

  // The strips on which a bar has some of its columns or headings, if it is divided.
  std::unordered_map<const VnObject*, std::set<int>> stripsOfBar{};

  // Beside a wide grid, the lists and the other objects are divided on their own.
  std::unordered_map<const VnObject*, std::shared_ptr<const PageStrips>> divisionOfObject{};

  // Returns null if the object is divided like the page.
  const PageStrips* ownDivisionOf(const VnObject& object) const;

  // Returns the first strip that shows all of the span, or nullopt if there is none.
  std::optional<int> firstShowing(Span span) const;
};

// One of the strips as it appears on the device.
struct VisibleStrip {
  // This is null if the page is not divided.
  const PageStrips* page = nullptr;

  int index = 0;

  // The left edge of the strip.
  int deviceLeft = 0;

  // Returns whether what stands at `content` on the device is displayed here. It is, unless another strip shows it whole.
  bool shows(Span content) const;
};

// Returns where a text stands that may leave its field but has to end between two edges: it moves inwards if one of them would cut it. A
// text that is too wide gets all of the space.
Span movedBetween(Span edges, Span text);

// Does not keep a text from going anywhere.
inline constexpr Span noEdges{-Scale::maxPixels, Scale::maxPixels};

// Where the text of an object stands, or nullopt if it has none on the evaluation's row. Objects without text take up their whole
// rectangle, and so do those with a visible border if that fits on a sheet. The title of a group box goes with the corner beside it.
std::optional<Span> contentOf(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                              Evaluation& evaluation);

// Whether the object has a text whose lines can go on with their next words on the next sheet, beginning at the left of its field.
bool canContinueOnSheets(const VnObject& object, const Appearance& appearance, const Evaluation& evaluation);

// Returns what the sheets have to show of contentOf(). A text that is wider than the paper continues on the next sheets, apart from a
// static one that may leave its field and has several lines or is too long for its field: that one ends with dots on the sheet that has
// most of its field, and needs no other. `edges` are those of the nested report that the object belongs to, which a static text does not
// cross.
std::optional<Span> contentOnSheets(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                                    Evaluation& evaluation, Span edges);

// Returns the part of a sheet's width that a text which is too wide for it is content with. If its field has less, it gets all of the
// sheet.
constexpr int mostOf(int width) { return width * 3 / 4; }

// Returns what answers the questions of expressions about a page. The result is valid until the next call.
using InfoOfPage = std::function<const LayoutInfo&(const Page& page)>;

PageStrips divideIntoStrips(VnInstance& vantile, const Target& target, const InfoOfPage& infoOf);

}  // namespace vn
