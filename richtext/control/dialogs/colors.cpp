#include "richtext/control/dialogs/colors.h"

#include <iterator>

namespace richtext::control {
namespace {

using namespace platform;

// The list fills its columns from the top, so each bright color lies above its dark shade. Black comes last.
constexpr Color listColors[] = {0x0000FF, 0x00007F, 0x00FFFF, 0x007F7F, 0x00FF00, 0x007F00, 0xFFFF00, 0x7F7F00,
                                0xFF0000, 0x7F0000, 0xFF00FF, 0x7F007F, 0xC0C0C0, 0x7F7F7F, 0xFFFFFF, 0x000000};
constexpr int colorColumns = 8;

bool acceptsColors(int id, int code) { return id == IDOK || code == LBN_DBLCLK; }

class ColorDialog : public RecordDialog {
 public:
  static constexpr int templateId = 1000;
  ColorDialog(Dialog dialog, Color& color) : RecordDialog(dialog), color_(color) {}

 private:
  static constexpr int listId = 602;

  void start() override { fillColorList(item(listId), color_); }
  void cancel() override { dialog.endDialog(noColorChosen); }
  void drawItem(const DrawItem& cell) override { drawColorItem(cell); }

  void command(int id, int code) override {
    if (!acceptsColors(id, code)) return;
    color_ = selectedColor(item(listId));
    dialog.endDialog(item(listId).sendMessage(LB_GETCURSEL));
  }

  Color& color_;
};

class BackColorDialog : public RecordDialog {
 public:
  static constexpr int templateId = 1600;
  BackColorDialog(Dialog dialog, BackColors& colors) : RecordDialog(dialog), colors_(colors) {}

 private:
  enum ItemId { textListId = 1601, fieldListId };

  void start() override {
    fillColorList(item(textListId), colors_.text);
    fillColorList(item(fieldListId), colors_.field);
  }

  void drawItem(const DrawItem& cell) override { drawColorItem(cell); }

  void command(int id, int code) override {
    if (!acceptsColors(id, code)) return;
    colors_ = {.text = selectedColor(item(textListId)), .field = selectedColor(item(fieldListId))};
    dialog.endDialog(dialogAccepted);
  }

  BackColors& colors_;
};

}  // namespace

void fillColorList(Window list, Color color) {
  const Rect bounds = list.getWindowRect();
  list.setWindowPos(0, 0, bounds.width() - list.getClientRect().width() % colorColumns, bounds.height(), SWP_NOMOVE);
  list.sendMessage(LB_RESETCONTENT);
  list.sendMessage(LB_SETCOLUMNWIDTH, list.getClientRect().width() / colorColumns);
  for (const Color listed : listColors) list.sendMessage(LB_SETITEMDATA, list.sendMessage(LB_ADDSTRING, 0, param("")), listed);

  const Color* const black = std::end(listColors) - 1;
  list.sendMessage(LB_SETCURSEL, std::find(listColors, black, color) - listColors);
}

Color selectedColor(Window list) { return Color(list.sendMessage(LB_GETITEMDATA, list.sendMessage(LB_GETCURSEL))); }

void drawColorItem(const DrawItem& item) {
  const Rect cell = item.rect.inflateRect(-1, -1);
  item.dc.fillRect(cell, Color(item.data));
  item.dc.frameRect(cell, blackBrush);
  if (!(item.state & ODS_SELECTED)) return;

  item.dc.frameRect(cell.inflateRect(-1, -1), whiteBrush);
  item.dc.frameRect(cell.inflateRect(-2, -2), blackBrush);
}

int colorDialogBox(Window owner, Color& color) { return runDialog(ColorDialog::templateId, owner, colorDialogProc, &color, noColorChosen); }

Param colorDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<ColorDialog, Color>(dialog, message, wParam, lParam);
}

bool backColorDialogBox(Window owner, BackColors& colors) {
  return runDialog(BackColorDialog::templateId, owner, recordDialogProc<BackColorDialog, BackColors>, &colors);
}

}  // namespace richtext::control
