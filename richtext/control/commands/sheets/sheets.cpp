// The messages and the menu command that open a property sheet, and the procedures of the pages under their exported names.
#include "richtext/control/commands/sheets/sheets.h"

#include <optional>

#include "hostapi/pages/sheetpage.h"
#include "platform/window/input.h"
#include "richtext/control/commands/commands.h"
#include "richtext/control/fields.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/designer.h"

namespace richtext::control {
namespace {

bool showSheetForCaret(Control& control) {
  if (const std::optional<std::string> field = Fields(control.engine).atCaret()) return showFieldSheet(control, *field);
  if (send(control.engine, msg::selectionExtent)) return showSelectedTextSheet(control);
  return send(control.engine, msg::runType) == pictureRun ? showPictureSheet(control) : showControlSheet(control);
}

void showProperties(Control& control) {
  platform::releaseCapture();
  showSheetForCaret(control);
  redoDesignView(control);
}

const MessageTable sheetMessages{
    on(RTCM_NEWCOMPUTESHEET, showNewComputeSheet),
    on(RTCM_OBJECTSHEET, showSheetForCaret),
    on(RTCM_CONTROLSHEET, showControlSheet),
};

const CommandTable sheetCommands{on(propertiesCommand, showProperties)};

}  // namespace
}  // namespace richtext::control

// The data of a page is its object, which knows how the page is filled, read and applied.
#define RTC_PAGE_PROC(name)                                                                  \
  extern "C" VnParam name(VnWindow page, uint32_t message, VnParam wParam, VnParam lParam) { \
    return vm::SheetPage::dialogProc(platform::Window(page), message, wParam, lParam);       \
  }
#define RTC_PAGE_UPDATE(name) \
  extern "C" void name(vm::SheetPage* page) { page->update(); }

RTC_PAGE_PROC(RTC_DlgBitmapProc)
RTC_PAGE_PROC(RTC_DlgComputeProc)
RTC_PAGE_PROC(RTC_DlgGeneralProc)
RTC_PAGE_PROC(RTC_DlgIFProc)
RTC_PAGE_PROC(RTC_DlgPrintSpecProc)
RTC_PAGE_PROC(RTC_DlgSelectedTextProc)

RTC_PAGE_UPDATE(RTC_BitmapUpdate)
RTC_PAGE_UPDATE(RTC_ComputeUpdate)
RTC_PAGE_UPDATE(RTC_GeneralUpdate)
RTC_PAGE_UPDATE(RTC_IFUpdate)
RTC_PAGE_UPDATE(RTC_PrintSpecUpdate)
RTC_PAGE_UPDATE(RTC_PropPtrUpdate)
RTC_PAGE_UPDATE(RTC_SelectedTextUpdate)
RTC_PAGE_UPDATE(RTC_UtilPropFontUpdate)
