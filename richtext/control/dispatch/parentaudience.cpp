#include "richtext/control/dispatch/parentaudience.h"

#include <algorithm>
#include <optional>
#include <string>

#include "richtext/control/audience.h"
#include "richtext/control/events.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/pages.h"

namespace richtext::control {
namespace {

struct EventOfNotification {
  Notification notification;
  RtcEventCode event;
  int argument = 0;
};

// The events whose arguments are constant.
constexpr EventOfNotification plainEvents[] = {
    {Notification::pictureActivated, RTCE_PICTURESELECTED},
    {Notification::textDoubleClicked, RTCE_DOUBLECLICKED},
    {Notification::changed, RTCE_MODIFIED},
    {Notification::rightDown, RTCE_RIGHTBUTTONDOWN},
    {Notification::scrolledX, RTCE_HSCROLL},
    {Notification::leftDown, RTCE_MOUSEDOWN},
    {Notification::middleDown, RTCE_MOUSEDOWN},
    {Notification::leftUp, RTCE_MOUSEUP},
    {Notification::middleUp, RTCE_MOUSEUP},
    {Notification::mouseMove, RTCE_MOUSEMOVE},
    {Notification::rightUp, RTCE_RIGHTBUTTONUP},
    {Notification::lowMemory, RTCE_ERROR, RTC_ERROR_LOWMEMORY},
    {Notification::lowResources, RTCE_ERROR, RTC_ERROR_LOWRESOURCES},
    {Notification::nothingSelected, RTCE_ERROR, RTC_ERROR_NOTHINGSELECTED},
    {Notification::fontTableFull, RTCE_ERROR, RTC_ERROR_TOOMANYFONTS},
    {Notification::readError, RTCE_ERROR, RTC_ERROR_READ},
    {Notification::outOfMemory, RTCE_ERROR, RTC_ERROR_OUTOFMEMORY},
    {Notification::noPrinter, RTCE_ERROR, RTC_ERROR_NOPRINTER},
    {Notification::badRtf, RTCE_ERROR, RTC_ERROR_BADRTF},
    {Notification::writeError, RTCE_ERROR, RTC_ERROR_WRITE},
    {Notification::noNewDocument, RTCE_ERROR, RTC_ERROR_NONEWDOCUMENT},
    {Notification::storeNotClosed, RTCE_ERROR, RTC_ERROR_STORENOTCLOSED},
    {Notification::storeNotMade, RTCE_ERROR, RTC_ERROR_STORENOTMADE},
    {Notification::storeFull, RTCE_ERROR, RTC_ERROR_STOREFULL},
    {Notification::fileLocked, RTCE_ERROR, RTC_ERROR_FILELOCKED},
};

class ParentAudience : public Audience {
 public:
  explicit ParentAudience(Control& control) : control_(control) {}

  Param notify(Notification notification) override {
    switch (notification) {
      case Notification::fieldActivated:
        return sendWithText(RTCE_INPUTFIELDSELECTED, Fields(control_.engine).atCaret());
      case Notification::overwrite:
        return sendWithText(RTCE_FILEEXISTS, fileBeingSaved(control_));
      case Notification::printingHeader:
        return sendPageEvent(RTCE_PRINTHEADER);
      case Notification::printingFooter:
        return sendPageEvent(RTCE_PRINTFOOTER);
      case Notification::scrolledY:
        return control_.rows ? 0 : sendEvent(control_, RTCE_VSCROLL);
      case Notification::fieldEdited:
        return pack(send(control_.engine, msg::notifiedText));
      default:
        const auto* const row = std::ranges::find(plainEvents, notification, &EventOfNotification::notification);
        return row == std::end(plainEvents) ? 0 : sendEvent(control_, row->event, {row->argument});
    }
  }

  Param keyPressed(int key, int shiftState) override { return sendEvent(control_, RTCE_KEY, {key, shiftState}); }
  Param focusChanged(bool hasFocus) override { return sendEvent(control_, hasFocus ? RTCE_GETFOCUS : RTCE_LOSEFOCUS); }
  PaperMargins pageMargins() override { return control_.printSettings.margins; }
  void setPageMargins(const PaperMargins& margins) override {
    for (const PaperSide side : paperSides) {
      if (margins.*side) control_.printSettings.margins.*side = margins.*side;
    }
  }

 private:
  Param sendWithText(RtcEventCode event, const std::optional<std::string>& text) {
    return sendEvent(control_, event, {text ? pack(text->c_str()) : 0});
  }

  Param sendPageEvent(RtcEventCode event) {
    const PageProgress& progress = pageProgressOf(control_);
    return sendEvent(control_, event, {progress.page, progress.total, control_.row});
  }

  Control& control_;
};

}  // namespace

std::shared_ptr<Audience> makeParentAudience(Control& control) { return std::make_shared<ParentAudience>(control); }

}  // namespace richtext::control
