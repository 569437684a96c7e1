#pragma once
// The page of a property sheet on which the user chooses a font and its colors, and sees a sample of them.

#include <functional>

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

class FontPage : public SheetPage {
 public:
  // `previous` is what was shown at first or applied last, so that the function can leave alone what the user has not changed.
  using Apply = std::function<void(const FontChoice& chosen, const FontChoice& previous)>;

  FontPage(const FontChoice& choice, Apply apply);
  void update() override;

 private:
  void fill() override;
  bool read() override;
  void command(int id, int code) override;
  void drawItem(const platform::DrawItem& entry) override;

  static platform::Param sampleProc(platform::Window sample, unsigned message, platform::Param wParam, platform::Param lParam);
  void paintSample(platform::Dc& dc, const platform::Rect& area) const;

  FontChoice chosen_;
  FontChoice previous_;
  Apply apply_;
};

}  // namespace vm
