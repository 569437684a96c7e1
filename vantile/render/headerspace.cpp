// Measures the headings of crosstabs.
#include <algorithm>
#include <string_view>

#include "vantile/crosstab/headingspace.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/celltext.h"
#include "vantile/render/objectplacer.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// A longer heading gets a wider column instead of more lines.
constexpr int usualLines = 4;

// On paper, letters can be a little wider than on the screen.
constexpr int spareWidth = 6;

int widthNeededBy(std::string_view text, const platform::Font& font) {
  const int longestWord = font.calcRect(text, 1, platform::DT_WORDBREAK).cx;
  return std::max(longestWord, font.calcRect(text, 0, platform::DT_LEFT).cx / usualLines) + spareWidth;
}

crosstab::HeaderSpace measureHeader(VnInstance& shown) {
  const VnBand& header = *shown.headers.back();
  const platform::Device screen = platform::screenDevice();
  const Target target{.mode = Target::screen, .device = screen, .scale = gridScaleOf(shown)};
  BandObjects band(shown, header, target);
  Evaluation evaluation(shown, viewOf(shown));

  crosstab::HeaderSpace space{.height = band.placer.heightNeeded(evaluation, evaluation.row() + 1)};
  for (const auto& object : header.objects) {
    if (object->type != VnObjectType::text || !object->heightAutosize) continue;

    const Appearance& appearance = band.appearances.of(*object, evaluation);
    space.headings.push_back({object.get(), widthNeededBy(displayText(*object, evaluation).text, appearance.font)});
  }
  return space;
}

const crosstab::HeaderMeasure measure(measureHeader);

}  // namespace

}  // namespace vn
