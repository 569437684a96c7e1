#include "vantile/rows/errordialog.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/font.h"
#include "platform/files/library.h"
#include "platform/window/messages.h"

namespace vn {

namespace {

constexpr int errorTemplateId = 11;
constexpr int longErrorEditId = 110;
constexpr int shortErrorTextId = 111;
constexpr std::size_t maxShortErrorSize = 100;

struct ErrorReport {
  std::string_view text;
  std::string_view caption;
};

// An edit control breaks lines only at CR LF.
std::string withEditLineBreaks(std::string_view text) {
  std::string result;
  for (const char character : text) {
    if (character == '\n' && !result.ends_with('\r')) result += '\r';
    result += character;
  }
  return result;
}

// The rectangle of a control within its dialog.
platform::Rect placeOf(platform::Dialog dialog, platform::Window control) {
  const platform::Rect place = control.getWindowRect();
  const platform::Point corner = dialog.screenToClient({place.left, place.top});
  return platform::Rect{0, 0, place.width(), place.height()}.offsetRect(corner.x, corner.y);
}

// Returns the size that the control needs for its text. An edit also breaks words that are too long, and scrolls if it has very many lines.
platform::Size sizeForText(platform::Dialog dialog, platform::Window control, std::string_view text) {
  constexpr int minWidth = 180;
  constexpr int maxWidth = 460;
  constexpr int maxLines = 24;
  constexpr platform::Size editPadding{8, 5};

  const auto font = platform::Font::fromHandle(dialog.sendMessage(platform::WM_GETFONT));
  platform::Size size = font.calcRect(text, maxWidth, platform::DT_WORDBREAK | platform::DT_NOPREFIX);
  if (control == dialog.getDlgItem(longErrorEditId)) {
    // An edit adds up the rounded widths of the letters, which can be more than the width of the line.
    size.cx = std::min(size.cx, maxWidth) * 11 / 10 + 2 * editPadding.cx;
    control.setWindowPos(0, 0, size.cx, size.cy, platform::SWP_NOMOVE);
    const int lines = std::min(int(control.sendMessage(platform::EM_GETLINECOUNT)), maxLines);
    size.cy = lines * font.getTextMetrics().height + 2 * editPadding.cy;
  }
  return {std::max(size.cx, minWidth), size.cy};
}

// Makes the dialog as large as its text, and keeps its middle where it is.
void fitToText(platform::Dialog dialog, platform::Window control, std::string_view text) {
  const platform::Rect oldPlace = placeOf(dialog, control);
  const platform::Size size = sizeForText(dialog, control, text);
  const int wider = size.cx - oldPlace.width();
  const int higher = size.cy - oldPlace.height();
  control.moveWindow(oldPlace.left, oldPlace.top, size.cx, size.cy);

  const platform::Window button = dialog.getDlgItem(platform::IDOK);
  const platform::Rect buttonPlace = placeOf(dialog, button);
  button.moveWindow(buttonPlace.left + wider / 2, buttonPlace.top + higher, buttonPlace.width(), buttonPlace.height());

  const platform::Rect frame = dialog.getWindowRect();
  dialog.moveWindow(std::max(frame.left - wider / 2, 0), std::max(frame.top - higher / 2, 0), frame.width() + wider,
                    frame.height() + higher);
}

platform::Param errorDialogProc(platform::Dialog dialog, unsigned message, platform::Param wParam, platform::Param) {
  // Escape and the close box send IDCANCEL, which leaves the message open.
  if (message == platform::WM_COMMAND && platform::loWord(wParam) == platform::IDOK) dialog.endDialog(platform::IDOK);
  if (message != platform::WM_INITDIALOG) return message == platform::WM_COMMAND;

  // The static control gets the text even if it is hidden, because a program without a screen logs the text from there.
  const ErrorReport& report = dialog.parameter<ErrorReport>();
  dialog.setWindowText(report.caption);
  dialog.setDlgItemText(shortErrorTextId, report.text);
  dialog.setDlgItemText(longErrorEditId, withEditLineBreaks(report.text));
  const bool isLong = report.text.size() > maxShortErrorSize;
  dialog.getDlgItem(isLong ? shortErrorTextId : longErrorEditId).showWindow(platform::SW_HIDE);
  fitToText(dialog, dialog.getDlgItem(isLong ? longErrorEditId : shortErrorTextId), report.text);
  dialog.getDlgItem(platform::IDOK).setFocus();
  return 0;
}

}  // namespace

void showErrorDialog(platform::Window owner, std::string_view text, std::string_view caption) {
  const ErrorReport report{text, caption};
  const platform::DialogTemplate content(*platform::Library::loadLibrary("kqvne80"), errorTemplateId);
  platform::dialogBox(content, owner, errorDialogProc, platform::param(&report), platform::Modality::allWindows);
}

}  // namespace vn
