#include "richtext/window/printing/previewpanel.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>

#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "richtext/layout/pages.h"
#include "richtext/model/decimaltext.h"
#include "richtext/widgets/buttons.h"
#include "richtext/window/printing/pagination.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int panelDialogId = 100;
constexpr int shownDecimals = 2;

enum PageButton { previousPageButton, nextPageButton };

// The code of the WM_COMMAND with which an edit asks for its stored value.
constexpr int editReverted = VK_ESCAPE;

// Returns the length in document units that an edit stands for.
int lengthOfEdit(const PageSetup& page, int id) {
  switch (id) {
    case paperWidthId:
      return paperSizeOf(page).x;
    case paperHeightId:
      return paperSizeOf(page).y;
    case leftMarginId:
      return page.left.units;
    case topMarginId:
      return page.top.units;
    case rightMarginId:
      return rightBottomMarginsOf(page).x;
    default:
      return rightBottomMarginsOf(page).y;
  }
}

std::string storedTextOfEdit(Engine& engine, int id) {
  const Editor& editor = engine.editor;
  if (id == pageNumberId) return std::to_string(currentPage(engine) + 1);
  return formatThousandths(lengthOfEdit(editor.document.tables.page, id), shownDecimals);
}

// The text area gives up what the margin gains. A margin that would leave nothing of it is refused.
void changeMargin(Engine& engine, int id, int margin) {
  const PageSetup& page = engine.editor.document.tables.page;
  const bool isHorizontal = id == leftMarginId || id == rightMarginId;
  const int extent = (isHorizontal ? page.width : page.height).units + lengthOfEdit(page, id) - margin;
  if (extent <= 0) return;

  if (id == leftMarginId) send(engine.window, msg::setLeftMargin, margin);
  if (id == topMarginId) send(engine.window, msg::setTopMargin, margin);
  send(engine.window, isHorizontal ? msg::setTextWidth : msg::setTextHeight, extent);
  send(engine.window, msg::paginate, nullptr);
}

void turnToPage(Engine& engine, int page) {
  runAndSettle(engine, [&] {
    moveToPage(engine, std::max(page, 0));
    return 0;
  });
}

// A text that the user has not changed is left alone, for it shows a rounded value.
void acceptEdit(Dialog panel, Engine& engine, int id) {
  const std::string text = panel.getDlgItemText(id);
  if (text == storedTextOfEdit(engine, id) || text.find_first_of("0123456789") == text.npos) return;

  if (id == pageNumberId) {
    turnToPage(engine, std::abs(parseThousandths(text)) / 1000 - 1);
  } else if (id != paperWidthId && id != paperHeightId) {
    changeMargin(engine, id, std::abs(parseThousandths(text)));
  }
}

void handlePanelCommand(Dialog panel, Engine& engine, int id, int code) {
  if (id == pageButtonsId && code == buttonActivated) {
    const bool goesForward = panel.getDlgItem(id).sendMessage(BGM_GETCURRENT) == nextPageButton;
    turnToPage(engine, currentPage(engine) + (goesForward ? 1 : -1));
  } else if (id >= paperWidthId && id <= pageNumberId && (code == EN_KILLFOCUS || code == editReverted)) {
    if (code == EN_KILLFOCUS) acceptEdit(panel, engine, id);
    panel.setDlgItemText(id, storedTextOfEdit(engine, id));
  }
}

ButtonSpec pageButtonSpec(const char* bitmap, const char* disabledBitmap) {
  const auto library = Library::loadLibrary("kqrtc80");
  return {.bitmap = Bitmap::loadBitmap(*library, bitmap),
          .disabledBitmap = Bitmap::loadBitmap(*library, disabledBitmap),
          .bitmapPlacement = centerHorizontally | centerVertically};
}

void initializePanel(Dialog panel) {
  for (int id = paperWidthId; id <= pageNumberId; id++) panel.getDlgItem(id).setWindowProc(previewEditProc);

  const ButtonGroupSpec buttons{.style = fillingButtons | pushButtons, .buttons = {pageButtonSpec("61", "63"), pageButtonSpec("62", "64")}};
  panel.getDlgItem(pageButtonsId).sendMessage(BGM_SETBUTTONS, 0, param(&buttons));
}

void sendEditCommand(Window edit, int code) {
  edit.getParent().sendMessage(WM_COMMAND, makeParam(int(edit.getWindowLong(GWL_ID)), code), edit.id());
  edit.sendMessage(EM_SETSEL, 0, -1);
}

// Returns false for a key that the edit control is to handle.
bool handlePanelKey(Window edit, Param key) {
  if (key == VK_RETURN || key == VK_ESCAPE) {
    sendEditCommand(edit, key == VK_RETURN ? EN_KILLFOCUS : editReverted);
  } else if (key == VK_TAB) {
    Dialog(edit.getParent()).getNextDlgTabItem(edit, getKeyState(VK_SHIFT) < 0).setFocus();
  } else if (key == VK_F2 && getKeyState(VK_CONTROL) < 0) {
    sendEditCommand(edit, EN_KILLFOCUS);
    if (const std::shared_ptr<Engine> engine = engineOfPreview(edit)) closePreview(*engine);
  } else {
    return false;
  }
  return true;
}

}  // namespace

Window createPreviewPanel(Window preview) {
  return createDialog(DialogTemplate(*Library::loadLibrary("kqrtc80"), panelDialogId), preview, previewPanelProc);
}

void fillPreviewPanel(Window panel, Engine& engine) {
  for (int id = paperWidthId; id <= pageNumberId; id++) {
    const Window edit = panel.getDlgItem(id);
    const std::string text = storedTextOfEdit(engine, id);
    if (edit.getWindowText() == text) continue;

    edit.setWindowText(text);
    if (getFocus() == edit) edit.sendMessage(EM_SETSEL, 0, -1);
  }

  const int page = currentPage(engine);
  panel.getDlgItem(pageButtonsId).sendMessage(BGM_ENABLE, page > 0, previousPageButton);
  panel.getDlgItem(pageButtonsId).sendMessage(BGM_ENABLE, page + 1 < pageCountOf(engine.editor.text()), nextPageButton);
}

Param previewPanelProc(Dialog panel, unsigned message, Param wParam, Param) {
  if (message == WM_INITDIALOG) initializePanel(panel);
  if (message != WM_COMMAND) return false;

  if (const std::shared_ptr<Engine> engine = engineOfPreview(panel)) handlePanelCommand(panel, *engine, loWord(wParam), hiWord(wParam));
  return true;
}

Param previewEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  if (message == WM_GETDLGCODE) return DLGC_WANTALLKEYS;
  if (message == WM_KEYDOWN && handlePanelKey(edit, wParam)) return 0;
  if (message == WM_CHAR && (wParam == VK_TAB || wParam == VK_RETURN || wParam == VK_ESCAPE)) return 0;

  // The message is posted so that it comes after the click that has brought the focus.
  if (message == WM_SETFOCUS) edit.postMessage(EM_SETSEL, 0, -1);
  return edit.getClass().proc(edit, message, wParam, lParam);
}

}  // namespace richtext
