#pragma once
// An Appearance holds the visual properties of an object, evaluated for one row and converted for one target: rectangle, font, colors,
// pen and brush. BandAppearances caches them for the objects of a band and re-evaluates only the properties that are expressions.

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "hostapi/lists/colorcode.h"
#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"
#include "vantile/render/target.h"

namespace vn {

// A color in a definition is an RGB value, unless one of its high bits names a system color. These are two of those bits.
inline constexpr int transparentColor = int(vm::transparentCode);
inline constexpr int windowColor = int(vm::windowBackgroundCode);

// Converts a color of a definition to RGB, using the current system colors.
Color resolveColor(int definitionColor);

// The values of the "alignment" property.
enum TextAlignment { alignLeft, alignRight, alignCenter, alignJustify };

// The DT_ flag for a TextAlignment. An unknown value aligns left.
unsigned alignmentFlag(int alignment);

// These convert the properties of a font to the members of a LogFont. A negative height is a size in points, and a positive one is in the
// units of the definition.
int fontHeightInPixels(int height, const Scale& scale);
int fontWidthInPixels(int width, const Scale& scale);
std::uint8_t pitchAndFamilyOf(int pitch, int family);

// The distance in pixels from one line of text to the next.
int lineSpacingOf(const Font& font);

// Whether the object is a field: a column, a computed field or a text.
bool showsText(const VnObject& object);

struct Appearance {
  // The rectangle relative to the band, before the object slides or grows. For a line it contains both end points.
  Rect rect;

  Font font;
  Color color = 0;
  Color background = 0;
  bool opaque = false;
  int alignment = alignLeft;
  int border = 0;  // A Border
  Pen pen;
  Brush brush = Brush::null();

  // Whether the object belongs to a hidden column of a grid.
  bool isHidden = false;

  // The size of the ellipse that rounds the corners of a rounded rectangle.
  Size cornerEllipse{};

  // The corner of `rect` at which a line starts.
  bool startsAtRight = false;
  bool startsAtBottom = false;
};

struct LineEnds {
  Point start;
  Point end;
};

// The end points of a line object whose rectangle is `rect`.
LineEnds lineEndsOf(const Appearance& appearance, const Rect& rect);

// The area that painting an object at `rect` can touch, which includes its border and the width of its pen.
Rect paintedBounds(const Appearance& appearance, const Rect& rect, const Scale& scale);

// The rectangle relative to the band that the constants of the definition give to an object, ignoring any expressions.
Rect designRectOf(const VnObject& object, const Scale& scale);

// An instance is valid until the definition changes. A returned reference is overwritten by the next call for the same object.
class BandAppearances {
 public:
  BandAppearances(const VnInstance& vantile, const VnBand& band, const Target& target);

  // The appearance of an object on the evaluation's row.
  const Appearance& of(const VnObject& object, Evaluation& evaluation);

  // A cheaper form of `of` that brings only the rectangle and the border up to date.
  const Appearance& frameOf(const VnObject& object, Evaluation& evaluation);

  class AttributeReader;

 private:
  // Fills in one group of related members of an Appearance.
  using ReadFunction = void (*)(AttributeReader& reader, const VnObject& object, Appearance& appearance);

  struct HorizontalSpan {
    int left;
    int right;
  };

  struct Entry {
    Appearance appearance;

    // The functions that have met an expression and must therefore run for every row.
    std::vector<ReadFunction> varyingFrame;
    std::vector<ReadFunction> varyingStyle;

    // In a grid the column decides the horizontal position, whatever the object's own properties say.
    std::optional<HorizontalSpan> gridSpan{};

    void applyGridSpan();
  };

  void fitToGridColumns(const VnBand& band);
  void endWithNewspaperColumn(const VnObject& object, Appearance& appearance) const;
  void reevaluate(Entry& entry, const std::vector<ReadFunction>& functions, const VnObject& object, Evaluation& evaluation) const;

  const VnInstance& vantile_;
  Target target_;
  std::unordered_map<const VnObject*, Entry> entries_;
};

}  // namespace vn
