#pragma once
// Works out what an object shows on a row and how it looks, once for all layouts. The layouts place the element, and controls.h writes it.

#include <compare>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/html/settings.h"
#include "vantile/record/objects.h"

namespace vn::html {

// What the positions of a page are measured in.
struct Scale {
  // The number of units in an inch, across and down.
  int horizontal;
  int vertical;
};

// The appearance of an element. Elements with the same look share a style class.
struct ElementLook {
  // The size and the face, such as "10pt \"Arial\", sans-serif"; empty for an element without text.
  std::string font{};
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
  bool isTransparent = false;

  auto operator<=>(const ElementLook&) const = default;
};

struct Element {
  // The text is valid until the evaluation moves to another row.
  std::string_view text{};
  ElementLook look{};

  // The place within the band, in the units of the Scale.
  std::optional<int> x{}, y{}, width{}, height{};

  std::optional<int> tabIndex{};

  // The average width of a character, and the number of lines that the height holds.
  int charWidth = 0;
  int lines = 1;

  bool isMultiLine = false;
  bool isReadOnly = false;
};

class Elements {
 public:
  Elements(const VnInstance& vantile, const Settings& settings, Scale scale);

  // Returns the element for the evaluation's row. `bandColor` shows through a transparent object. The result is valid until the next call.
  const Element& elementOf(const VnObject& object, Evaluation& evaluation, Color bandColor);

 private:
  struct CachedLook;

  const VnInstance& vantile_;
  const Settings& settings_;
  Scale scale_;
  std::unordered_map<const VnObject*, Element> constantParts_;
  Element element_;
};

}  // namespace vn::html
