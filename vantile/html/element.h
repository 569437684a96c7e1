#pragma once
// Works out what an object shows on a row and how it looks, once for all layouts. The layouts place the element, and controls.h writes it.

#include <compare>
#include <optional>
#include <string>
#include <unordered_map>

#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/html/settings.h"
#include "vantile/record/objects.h"
#include "vantile/record/units.h"

namespace vn::html {

// The appearance of an element. Elements with the same look share a style class.
struct ElementLook {
  // A color of the definition is resolved to RGB in an element of an object, but not in that of a band.
  Color textColor = 0;
  Color backColor = 0;

  enum Alignment { left, right, center };
  int alignment = left;
  int weight = 0;

  // The border style of the definition, or -1 for none.
  int border = -1;

  bool isItalic = false;
  bool isUnderlined = false;
  bool isStruckOut = false;

  // False if the element has a background of its own, which is `backColor`.
  bool isTransparent = true;

  // The size and the face, such as "10pt \"Arial\", sans-serif"; empty for an element without text.
  std::string font{};

  auto operator<=>(const ElementLook&) const = default;
};

struct Element {
  // A copy, because a function of the host that an expression calls may change the rows.
  std::string text{};
  ElementLook look{};

  // The place within the band, in the pixels of the Scale.
  std::optional<int> x{}, y{}, width{}, height{};

  // The size of a picture in pixels of the screen, whatever the Scale is.
  platform::Size pictureSize{};

  std::optional<int> tabIndex{};

  // The height of the font and the average width of a character, in the pixels of the Scale.
  int fontHeight = 0;
  int charWidth = 0;

  // The number of lines that the height holds.
  int lines = 1;

  bool isMultiLine = false;

  // What is larger than the element is cut off at its edges.
  bool isCutOff = false;

  // The element is as high as its text, and grows with it. Its lines are only an estimate.
  bool growsWithText = false;

  bool isReadOnly = false;

  // The text is a number or a date, which would read as another one if its field cut it off.
  bool mustBeWhole = false;

  // The element has no place of its own, but begins below the one before it. A printed page does not cut it in two.
  bool isInFlow = false;
};

// Returns the style with which a page edits the column on this row.
const VnEditStyle& editStyleOf(const Settings& settings, const VnInstance& vantile, const VnColumnObject& column, long row);

class Elements {
 public:
  // `scale` decides how lengths are measured. Where elements have a position (Styling::positions), its screen has 1000 pixels per
  // inch unless the definition is in pixels.
  Elements(const VnInstance& vantile, const Settings& settings, const Scale& scale);

  // Returns the element for the evaluation's row. `colorBehind` is the color of the place where the object lies, as the definition gives
  // it; it shows through a transparent object. The result is valid until the next call for the same object.
  const Element& elementOf(const VnObject& object, Evaluation& evaluation, Color colorBehind);

 private:
  struct CachedElement {
    Element element{};

    // Whether some property besides the text has an expression, so that the element must be made anew for each row.
    bool variesByRow = false;
    Color colorBehind = 0;

    // The text color, unless the display format of the value gives another one.
    Color textColor = 0;
    bool isTabStop = false;
  };

  class Reader;

  CachedElement makeElement(const VnObject& object, Evaluation& evaluation, Color colorBehind) const;
  void readPlace(Reader& reader, const VnObject& object, Element& element) const;
  void readLook(Reader& reader, const VnTextual& object, Element& element, Color colorBehind) const;
  static void readFilling(Reader& reader, const VnShape& shape, Element& element);
  void readFont(Reader& reader, const VnFont& font, Element& element) const;
  void readLines(Reader& reader, const VnTextual& object, Element& element) const;
  void readText(const VnObject& object, Evaluation& evaluation, CachedElement& cached) const;
  void readTabIndex(const VnColumnObject& column, Evaluation& evaluation, CachedElement& cached) const;

  const VnInstance& vantile_;
  const Settings& settings_;
  const Scale scale_;
  std::unordered_map<const VnObject*, CachedElement> elements_;
};

}  // namespace vn::html
