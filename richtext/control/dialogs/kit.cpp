#include "richtext/control/dialogs/kit.h"

#include <algorithm>
#include <cstddef>

#include "richtext/control/dialogs/resources.h"

namespace richtext::control {

using namespace platform;

namespace {

// The lists with several columns are those of colors, which have two rows.
void measureColumnItem(Window list, MeasureItem& request) {
  if (list.getWindowLong(GWL_STYLE) & LBS_MULTICOLUMN) request.height = list.getClientRect().height() / 2;
}

}  // namespace

Param RecordDialog::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_INITDIALOG:
      start();
      return 1;
    case WM_MEASUREITEM:
      measureColumnItem(item(int(wParam)), object<MeasureItem>(lParam));
      return 1;
    case WM_DRAWITEM:
      drawItem(object<DrawItem>(lParam));
      return 1;
    case WM_COMMAND:
      loWord(wParam) == IDCANCEL ? cancel() : command(loWord(wParam), hiWord(wParam));
      return 1;
    default:
      return 0;
  }
}

int RecordDialog::checkedIndex(std::span<const int> ids) const {
  const auto checked = std::ranges::find_if(ids, [&](int id) { return isChecked(id); });
  return checked == ids.end() ? 0 : int(checked - ids.begin());
}

void RecordDialog::checkIndex(std::span<const int> ids, int index) const {
  const int chosen = ids[std::size_t(index) < ids.size() ? index : 0];
  for (const int id : ids) dialog.checkDlgButton(id, id == chosen);
}

int runDialog(int templateId, Window owner, DialogProc proc, void* record, int cancelResult) {
  const Param result = dialogBox(resourceDialog(templateId), owner, proc, param(record));
  return result < 0 ? cancelResult : int(result);
}

void showInBox(Window box, const std::string& text) {
  const int found = int(box.sendMessage(CB_FINDSTRINGEXACT, -1, param(text.c_str())));
  const bool isItem = found != CB_ERR && getListText(box, found) == text;
  box.sendMessage(CB_SETCURSEL, isItem ? found : CB_ERR);
  if (!isItem) box.setWindowText(text);
}

void drawBitmapAndText(const DrawItem& item, int bitmapId, std::string_view text) {
  constexpr int bitmapLeft = 4;
  constexpr int textLeft = 20;
  if (bitmapId != 0) {
    // The dark bitmaps could not be made out on the highlight.
    const Rect area = item.rect.offsetRect(bitmapLeft, 0);
    if (item.state & ODS_SELECTED)
      item.dc.fillRect({area.left - 2, area.top + 1, item.rect.left + textLeft - 2, area.bottom - 1}, whiteBrush);
    drawResourceBitmap(item.dc, bitmapId, area);
  }
  item.dc.drawText(text, item.rect.offsetRect(textLeft, 0), DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

}  // namespace richtext::control
