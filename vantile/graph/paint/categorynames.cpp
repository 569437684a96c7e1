#include "vantile/graph/paint/categorynames.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/graph/paint/layout.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/scene/text.h"

namespace vn::graph {

namespace {

class CategoryNames {
 public:
  CategoryNames(Graph& graph, Labels& labels)
      : labels_(labels),
        format_(graph.texts[BGR_TEXT_CATEGORY_LABELS]),
        givenHeight_(format_.font.height),
        canBeCut_(canCutLabels(graph, labels, BGR_CATEGORY_AXIS)) {
    for (int item = 1; item <= std::ssize(graph.categories); item++)
      names_.push_back(labels.text(BGR_TEXT_CATEGORY_LABELS, {.item = item}).text);
  }

  Size fitBelowPlot(const CategoryNamesSpace& space) {
    if (shrinkUntil([&] { return fitInLines(space); })) {
      const int width = widthOfLine(space);
      arrange([style = TextStyle(format_), width](const std::string& name) { return style.brokenIntoLines(name, width); });
    } else if (canBeTurned() && turn(space)) {
      arrange([style = TextStyle(format_), space](const std::string& name) {
        return cutLines(style, uprightLines(style, name, space), space.height);
      });
    } else {
      format_.font.escapement = 0;
      format_.font.height = givenHeight_;
      return largest();
    }

    // The title of the axis must not look like a further line of a name.
    const Size size = largest();
    return {size.cx, size.cy + int(spaceBetweenLabels * TextStyle(format_).lineHeight())};
  }

  Size fitBesidePlot(int width) {
    shrinkUntil([&] { return largest().cx <= width; });
    return largest();
  }

 private:
  // Makes the font smaller until the names fit. Returns false if they do not even fit at half the height.
  bool shrinkUntil(const auto& fits) {
    int& height = format_.font.height;
    height = givenHeight_;
    while (!fits()) {
      if (!format_.autoSize || std::abs(height) <= std::abs(givenHeight_) / 2) return false;
      height += height > 0 ? -1 : 1;
    }
    return true;
  }

  int widthOfLine(const CategoryNamesSpace& space) const {
    return int(space.distance - spaceBetweenLabels * TextStyle(format_).lineHeight());
  }

  bool fitInLines(const CategoryNamesSpace& space) const {
    const TextStyle style(format_);
    const int width = widthOfLine(space);
    return width > 0 && std::ranges::all_of(names_, [&](const std::string& name) {
             const Size size = style.extent(canBeCut_ ? style.brokenIntoLines(name, width) : name);
             return size.cx <= width && size.cy <= space.height;
           });
  }

  // Returns false if the names would have to be cut, but must not, or if a font of a given size leaves no space for each of them.
  bool turn(const CategoryNamesSpace& space) {
    format_.font.escapement = quarterTurn;
    return shrinkUntil([&] { return fitUpright(space); }) || (canBeCut_ && (format_.autoSize || haveSpaceUpright(space)));
  }

  bool haveSpaceUpright(const CategoryNamesSpace& space) const {
    return tightestLineSpacing * TextStyle(format_).lineHeight() <= space.distance;
  }

  bool fitUpright(const CategoryNamesSpace& space) const {
    const TextStyle style(format_);
    return haveSpaceUpright(space) && std::ranges::all_of(names_, [&](const std::string& name) {
             return style.extent(canBeCut_ ? uprightLines(style, name, space) : name).cy <= space.height;
           });
  }

  // An upright name has several lines if there is space for them up to the next name.
  static std::string uprightLines(const TextStyle& style, const std::string& name, const CategoryNamesSpace& space) {
    const std::string lines = style.brokenIntoLines(name, space.height);
    return style.extent(lines).cx + spaceBetweenLabels * style.lineHeight() <= space.distance ? lines : name;
  }

  static std::string cutLines(const TextStyle& style, const std::string& lines, int length) {
    std::string result;
    for (std::size_t start = 0, end = 0; end != lines.npos; start = end + 1) {
      end = lines.find('\n', start);
      result += (start > 0 ? "\n" : "") + style.shortened(std::string_view(lines).substr(start, end - start), length);
    }
    return result;
  }

  // Many dates or numbers are in an order, from which a reader knows those that are left out.
  bool canBeTurned() const { return std::ssize(names_) <= fewCategories || canBeCut_; }

  // Numbers and dates stay as they are. Two lines of 12 500 would be two numbers.
  void arrange(const std::function<std::string(const std::string&)>& arrangement) {
    if (!canBeCut_) return;

    for (std::string& name : names_) name = arrangement(name);
    labels_.arrangeTexts(BGR_TEXT_CATEGORY_LABELS, arrangement);
  }

  Size largest() const {
    const TextStyle style(format_);
    Size size;
    for (const std::string& name : names_) size = largerOf(size, style.extent(name));
    return size;
  }

  Labels& labels_;
  TextFormat& format_;
  int givenHeight_;
  bool canBeCut_;
  std::vector<std::string> names_;
};

}  // namespace

Size fitNamesBelowPlot(Graph& graph, Labels& labels, const CategoryNamesSpace& space) {
  return CategoryNames(graph, labels).fitBelowPlot(space);
}

Size fitNamesBesidePlot(Graph& graph, Labels& labels, int width) { return CategoryNames(graph, labels).fitBesidePlot(width); }

}  // namespace vn::graph
