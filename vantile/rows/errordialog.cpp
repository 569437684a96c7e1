#include "vantile/rows/errordialog.h"

#include <cstddef>
#include <string>

#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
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

platform::Param errorDialogProc(platform::Dialog dialog, unsigned message, platform::Param wParam, platform::Param) {
  if (message == platform::WM_COMMAND && platform::loWord(wParam) == platform::IDOK) dialog.endDialog(platform::IDOK);
  if (message != platform::WM_INITDIALOG) return message == platform::WM_COMMAND;

  // The static control gets the text even if it is hidden, because a program without a screen logs the text from there.
  const ErrorReport& report = dialog.parameter<ErrorReport>();
  dialog.setWindowText(report.caption);
  dialog.setDlgItemText(shortErrorTextId, report.text);
  dialog.setDlgItemText(longErrorEditId, withEditLineBreaks(report.text));
  dialog.getDlgItem(report.text.size() > maxShortErrorSize ? shortErrorTextId : longErrorEditId).showWindow(platform::SW_HIDE);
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
