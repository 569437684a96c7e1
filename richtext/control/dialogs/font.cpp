#include "richtext/control/dialogs/font.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "richtext/control/dialogs/colors.h"
#include "richtext/control/dialogs/fontlists.h"
#include "richtext/control/dialogs/localtext.h"
#include "richtext/control/dialogs/resources.h"
#include "richtext/model/fonts.h"

namespace richtext::control {
namespace {

using namespace platform;

class FontDialog : public RecordDialog {
 public:
  static constexpr int templateId = 600;
  FontDialog(Dialog dialog, FontDialogRecord& record) : RecordDialog(dialog), record_(record), description_(record.description) {}

 private:
  enum ItemId { boldId = 601, colorListId, faceId, italicId, sampleId, sizeId, strikeOutId, underlineId, screenFontsId };

  struct StyleBox {
    ItemId id;
    Style flag;
  };

  static constexpr StyleBox styleBoxes[] = {{boldId, bold}, {italicId, italic}, {underlineId, underline}, {strikeOutId, strikeOut}};
  static constexpr unsigned sampleTextId = 51;

  // A typed size must be below 127 points.
  static constexpr int sizeLimit = 508;

  void start() override;
  void command(int id, int code) override;
  void drawItem(const DrawItem& entry) override;

  void listSizes();
  void takeSize();
  void takeStyle(int id);

  static Param sampleProc(Window sample, unsigned message, Param wParam, Param lParam);
  void paintSample(Dc& dc, const Rect& area) const;

  FontDialogRecord& record_;
  FontDescription& description_;
  FontLists lists_;
};

void FontDialog::start() {
  lists_.listFaces();
  fillFaceBox(item(faceId), lists_);
  item(faceId).sendMessage(CB_LIMITTEXT, maxFaceNameLength);

  const bool hasFont = description_.size > 0 && !description_.font.faceName.empty();
  showInBox(item(faceId), hasFont ? description_.font.faceName : getListText(item(faceId), 0));
  listSizes();
  if (!hasFont) lists_.applySize(description_, lists_.offeredSizes().front());
  showInBox(item(sizeId), sizeToText(description_.size));

  for (const StyleBox& box : styleBoxes) dialog.checkDlgButton(box.id, (styleOf(description_.font) & box.flag) != 0);
  dialog.checkDlgButton(screenFontsId, record_.listsScreenFonts);
  fillColorList(item(colorListId), description_.color);
  item(sampleId).setWindowProc(sampleProc);
}

void FontDialog::command(int id, int code) {
  const bool changesBox = code == CBN_SELCHANGE || code == CBN_EDITCHANGE;
  switch (id) {
    case IDOK:
      return dialog.endDialog(dialogAccepted);
    case faceId:
      if (!changesBox) return;
      listSizes();
      lists_.applySize(description_, description_.size);
      record_.changes |= changeFace;
      break;
    case sizeId:
      if (code == CBN_KILLFOCUS) normalizeSizeBox(item(sizeId));
      if (changesBox) takeSize();
      break;
    case colorListId:
      if (code != LBN_SELCHANGE) return;
      description_.color = selectedColor(item(colorListId));
      record_.changes |= changeColor;
      break;
    case screenFontsId:
      record_.listsScreenFonts = isChecked(screenFontsId);
      break;
    default:
      takeStyle(id);
  }
  item(sampleId).invalidateRect();
}

void FontDialog::drawItem(const DrawItem& entry) { entry.controlId == colorListId ? drawColorItem(entry) : drawFaceItem(entry, lists_); }

void FontDialog::listSizes() {
  const std::string name = dialog.getDlgItemText(faceId);
  const FontFace* const face = lists_.findFace(name);
  record_.isScreenFont = face && face->isScreenFont;
  lists_.listSizes(name);
  fillSizeBox(item(sizeId), lists_);
}

void FontDialog::takeSize() {
  const int size = textToSize(dialog.getDlgItemText(sizeId));
  record_.changes &= ~changeSize;
  if (size <= 0 || size >= sizeLimit) return;

  lists_.applySize(description_, size);
  record_.changes |= changeSize;
}

void FontDialog::takeStyle(int id) {
  int style = 0;
  for (const StyleBox& box : styleBoxes) {
    if (isChecked(box.id)) style |= box.flag;
    if (box.id == id) record_.changedStyles |= box.flag;
  }
  description_.font = withStyle(description_.font, std::uint8_t(style));
}

Param FontDialog::sampleProc(Window sample, unsigned message, Param wParam, Param lParam) {
  const auto owner = findControl<FontDialog>(sample.getParent());
  if (message != WM_PAINT || !owner) return getClassInfo("static")->proc(sample, message, wParam, lParam);

  Paint painting = sample.beginPaint();
  owner->paintSample(painting.dc, sample.getClientRect());
  return 0;
}

void FontDialog::paintSample(Dc& dc, const Rect& area) const {
  LogFont font = description_.font;
  font.height = -std::max(1, quarterPointsToPixels(description_.size, screenDevice().logPixelsY));
  font.width = 0;
  if (font.faceName.empty()) font.faceName = dialog.getDlgItemText(faceId);

  dc.fillRect(area, whiteBrush);
  dc.frameRect(area, fieldFrameColor);
  dc.selectObject(Font(font));
  dc.setTextColor(description_.color);
  dc.setBkMode(TRANSPARENT);
  const std::string text = resourceText(sampleTextId);
  if (dc.font().canDraw(text)) dc.drawText(text, area.inflateRect(-textPadding, -1), DT_SINGLELINE | DT_VCENTER);
}

}  // namespace

bool fontDialogBox(Window owner, FontDialogRecord& record) { return runDialog(FontDialog::templateId, owner, fontDialogProc, &record); }

Param fontDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<FontDialog, FontDialogRecord>(dialog, message, wParam, lParam);
}

}  // namespace richtext::control
