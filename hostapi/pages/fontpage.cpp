#include "hostapi/pages/fontpage.h"

#include <string>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/lists/stylelists.h"
#include "platform/controls/control.h"
#include "platform/draw/dc.h"
#include "platform/draw/device.h"
#include "platform/draw/lengthunits.h"

namespace vm {

using namespace platform;

namespace {

constexpr int fontTemplateId = 165;
enum FontItemId { faceId = 101, sizeId, boldId, italicId, underlineId, strikeOutId, textColorId, backColorId, sampleId };

struct ItemPart {
  FontItemId id;
  FontPart part;
};

constexpr ItemPart partsOfItems[] = {{faceId, facePart},           {sizeId, sizePart},           {boldId, boldPart},
                                     {italicId, italicPart},       {underlineId, underlinePart}, {strikeOutId, strikeOutPart},
                                     {textColorId, textColorPart}, {backColorId, backColorPart}};

constexpr int largestPointSize = 999;

bool isBold(const LogFont& font) { return font.weight > FW_NORMAL; }

}  // namespace

FontPage::FontPage(const FontChoice& choice, Apply apply)
    : SheetPage("kqvm80", fontTemplateId), chosen_(choice), previousSize_(choice.font.height), apply_(std::move(apply)) {}

void FontPage::fill() {
  const LogFont& font = chosen_.font;
  fillFontList(item(faceId));
  selectFontFace(item(faceId), font.faceName);
  fillFontSizeList(item(sizeId));
  dialog.setDlgItemText(sizeId, std::to_string(font.height));

  dialog.checkDlgButton(boldId, isBold(font));
  dialog.checkDlgButton(italicId, font.italic != 0);
  dialog.checkDlgButton(underlineId, font.underline != 0);
  dialog.checkDlgButton(strikeOutId, font.strikeOut != 0);

  fillColorList(item(textColorId), ColorChoices::fixedOnly);
  selectColor(item(textColorId), chosen_.textColor);
  fillColorList(item(backColorId), ColorChoices::opaqueBackground);
  selectColor(item(backColorId), chosen_.backColor);
  item(sampleId).setWindowProc(sampleProc);
}

// A text that is no size leaves the size as it was.
bool FontPage::read() {
  LogFont& font = chosen_.font;
  if (selection(faceId) != CB_ERR) font.faceName = getListText(item(faceId), selection(faceId));
  font.height = typedSize().value_or(previousSize_);

  if (isChecked(boldId) != isBold(font)) font.weight = isChecked(boldId) ? FW_BOLD : FW_NORMAL;
  font.italic = isChecked(italicId);
  font.underline = isChecked(underlineId);
  font.strikeOut = isChecked(strikeOutId);

  chosen_.textColor = selectedColor(item(textColorId));
  chosen_.backColor = selectedColor(item(backColorId));
  return true;
}

std::optional<int> FontPage::typedSize() const {
  const int size = parseLeadingInteger(dialog.getDlgItemText(sizeId));
  return size > 0 && size <= largestPointSize ? std::optional(size) : std::nullopt;
}

void FontPage::update() {
  int parts = 0;
  for (const auto& [id, part] : partsOfItems) {
    if (isChanged(id)) parts |= part;
  }
  if (!typedSize()) parts &= ~sizePart;
  previousSize_ = chosen_.font.height;
  apply_(chosen_, parts);
}

void FontPage::command(int, int) {
  read();
  item(sampleId).invalidateRect();
}

void FontPage::drawItem(const DrawItem& entry) { entry.controlId == faceId ? drawFontItem(entry) : drawColorItem(entry); }

Param FontPage::sampleProc(Window sample, unsigned message, Param wParam, Param lParam) {
  if (message != WM_PAINT) return getClassInfo("static")->proc(sample, message, wParam, lParam);

  Paint painting = sample.beginPaint();
  static_cast<FontPage&>(Dialog(sample.getParent()).parameter<SheetPage>()).paintSample(painting.dc, sample.getClientRect());
  return 0;
}

void FontPage::paintSample(Dc& dc, const Rect& area) const {
  LogFont font = chosen_.font;
  font.height = -font.height * screenDevice().logPixelsY / pointsPerInch;
  font.width = 0;

  dc.fillRect(area, Brush(colorOfCode(chosen_.backColor)));
  dc.frameRect(area, fieldFrameColor);
  dc.selectObject(Font(font));
  dc.setTextColor(colorOfCode(chosen_.textColor));
  dc.setBkMode(TRANSPARENT);
  const std::string text = dialog.getDlgItemText(sampleId);
  if (dc.font().canDraw(text)) dc.drawText(text, area.inflateRect(-1, -1), DT_SINGLELINE | DT_CENTER | DT_VCENTER);
}

}  // namespace vm
