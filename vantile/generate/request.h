#pragma once
// What the caller of the generator asks for: the statement or the columns, and how the definition is to look.

#include <optional>
#include <string>
#include <vector>

#include "vantile/record/instance.h"

namespace vn::generator {

// A font, as the texts of its attributes.
struct FontTexts {
  std::string face{};
  std::string height{};
  std::string width{};
  std::string weight{};
  std::string italic{};
  std::string underline{};
  std::string charset{};
  std::string pitch{};
  std::string family{};
};

// What the caller prescribes for all texts or for all columns. Empty members leave the style's choice.
struct Appearance {
  std::optional<FontTexts> font{};
  std::string backgroundMode{};
  std::string backgroundColor{};
  std::string color{};
  std::string border{};
  int height = 0;
};

struct GivenColumn {
  std::string name{};
  std::string heading{};

  // With an expression this is a computed field, which has no column in the table.
  std::string expression{};

  // Only a decimal needs a size here.
  VnColumnType type{};

  // In characters, and in the units of the definition. A width of 0 follows from the length.
  int length = 0;
  int width = 0;

  // A column object or computed field whose appearance is copied, or null. Only the tabular, grid and crosstab styles use it.
  const VnTextual* look = nullptr;

  // In a crosstab, the function for the totals below the column, or an empty text for none. By default the style's computations decide.
  std::optional<std::string> totalFunction{};
};

struct Description {
  // If this is set, it supplies the units, the color and the heights of the bands.
  const VnInstance* source = nullptr;

  // Each header band gets the height of the source's band with the same number, instead of that of the first.
  bool keepsHeaderHeights = false;

  Appearance texts{};
  Appearance columns{};
  std::vector<GivenColumn> givenColumns{};
};

struct Request {
  // A SELECT, a KQSELECT or a procedure call.
  std::optional<std::string> statement{};

  std::vector<VnRetrieveArgument> arguments{};
  std::string style{};
};

}  // namespace vn::generator
