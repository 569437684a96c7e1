#pragma once
// The page of a property sheet on which the user chooses a font and its colors, and sees a sample of them.

#include <functional>
#include <optional>

#include "hostapi/lists/colorcode.h"
#include "hostapi/pages/sheetpage.h"
#include "platform/draw/font.h"

namespace vm {

struct FontChoice {
  // The height is the size in points.
  platform::LogFont font{};

  ColorCode textColor = 0;
  ColorCode backColor = 0;
};

// The parts of a FontChoice, as flags.
enum FontPart {
  facePart = 1,
  sizePart = 2,
  boldPart = 4,
  italicPart = 8,
  underlinePart = 16,
  strikeOutPart = 32,
  textColorPart = 64,
  backColorPart = 128
};

class FontPage : public SheetPage {
 public:
  // `parts` holds the FontPart flags of what the user has chosen since the choice was shown or applied, so that the function can leave
  // alone the rest. The value may be the same as before.
  using Apply = std::function<void(const FontChoice& chosen, int parts)>;

  FontPage(const FontChoice& choice, Apply apply);
  void update() override;

 private:
  void fill() override;
  bool read() override;
  void command(int id, int code) override;
  void drawItem(const platform::DrawItem& entry) override;

  static platform::Param sampleProc(platform::Window sample, unsigned message, platform::Param wParam, platform::Param lParam);
  void paintSample(platform::Dc& dc, const platform::Rect& area) const;

  // Returns the size in the box, or nullopt if its text is none.
  std::optional<int> typedSize() const;

  FontChoice chosen_;
  int previousSize_;
  Apply apply_;
};

}  // namespace vm
