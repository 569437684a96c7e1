#include "richtext/control/operations/files.h"

#include <cstddef>
#include <memory>

#include "mbcs/mbcs.h"
#include "platform/controls/messagebox.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fields.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/pointer.h"

namespace richtext::control {
namespace {

enum FileText : unsigned { errorCaptionText = 538, noDocumentInFieldText = 539, unreadDocumentMessage = 543 };

struct SavedFile {
  std::string path{};
};

// The message about the initial document, or an empty text.
struct UnreadDocument {
  std::string text{};
};

void forgetUnreadDocument(Control& control) {
  if (control.isCreated) control.state<UnreadDocument>().text.clear();
}

const ListenerTable unreadDocumentListeners{{Notification::changed, forgetUnreadDocument}};

bool isKnownMode(int mode) { return mode == RTC_FILE_TEXT || mode == RTC_FILE_RTF; }

// A new document resets these options, but they are attributes of the control. They are put back when the object dies.
class PreservedAttributes {
 public:
  explicit PreservedAttributes(Window engine) : engine_(engine) {}

  ~PreservedAttributes() {
    if (!wraps_) send(engine_, msg::wraps.set, false);
    send(engine_, msg::showsFieldNames.set, showsNames_);
    send(engine_, msg::setFieldColor, fieldColor_);
    send(engine_, msg::setUndoDepth, undoDepth_);
  }

  PreservedAttributes(const PreservedAttributes&) = delete;

 private:
  const Window engine_;
  const bool wraps_ = send(engine_, msg::wraps.isOn);
  const bool showsNames_ = send(engine_, msg::showsFieldNames.isOn);
  const Color fieldColor_ = send(engine_, msg::fieldColor);
  const int undoDepth_ = send(engine_, msg::undoDepth);
};

bool replaceDocument(Window engine, const std::string& path, int mode) {
  const PreservedAttributes preserved(engine);
  return send(engine, mode == RTC_FILE_TEXT ? msg::openText : msg::openRtf, path.c_str());
}

// A document can neither be inserted nor opened while the caret is on an input field, because the text of the field may be being edited. A
// message box says so.
bool refusesDocument(const Control& control) {
  if (!Fields(control.engine).idAtCaret()) return false;

  platform::messageBox(control.window, loadText(noDocumentInFieldText), loadText(errorCaptionText), platform::MB_ICONEXCLAMATION);
  return true;
}

int finishLoading(Control& control, bool wasLoaded) {
  if (!wasLoaded) return failed;

  forgetUnreadDocument(control);
  if (control.isCreated) markDesignChanged(control);
  if (const std::shared_ptr<BoundRows> rows = control.rows) rows->documentChanged();
  return succeeded;
}

}  // namespace

std::string fileExtension(std::string_view path) {
  constexpr std::size_t maxLength = 3;
  const std::size_t point = mbcs::rfind(path, '.');
  return point == std::string_view::npos || point == 0 ? std::string() : mbcs::lower(path.substr(point + 1, maxLength));
}

void startNewDocument(Control& control) {
  const PreservedAttributes preserved(control.engine);
  send(control.engine, msg::newDocument);
  setMarginsOfNewText(control);
  forgetUnreadDocument(control);
}

int openFile(Control& control, const std::string& path, int mode) {
  if (refusesDocument(control) || !isKnownMode(mode)) return failed;

  const bool wasLoaded = replaceDocument(control.engine, path, mode);
  wasLoaded&& mode == RTC_FILE_RTF ? keepMarginsOfText(control) : setMarginsOfNewText(control);
  return finishLoading(control, wasLoaded);
}

int insertFile(Control& control, const std::string& path, int mode) {
  if (refusesDocument(control) || !isKnownMode(mode)) return failed;

  const Margins oldMargins = engineMargins(control);
  const bool wasLoaded = send(control.engine, mode == RTC_FILE_TEXT ? msg::insertTextFile : msg::insertRtfFile, path.c_str());
  if (engineMargins(control) != oldMargins) keepMarginsOfText(control);
  refreshBars(control);
  return finishLoading(control, wasLoaded);
}

int saveFile(Control& control, const std::string& path, int mode) {
  if (path.empty() || !isKnownMode(mode)) return failed;

  control.state<SavedFile>().path = path;
  return send(control.engine, mode == RTC_FILE_TEXT ? msg::saveText : msg::saveRtf, createFile, path.c_str()) ? succeeded : failed;
}

void openInitialFile(Control& control, const std::string& path) {
  if (openFile(control, path, RTC_FILE_RTF) == succeeded) return;

  constexpr std::string_view pathInMessage = "%s";
  std::string text = loadText(unreadDocumentMessage);
  control.state<UnreadDocument>().text = text.replace(text.find(pathInMessage), pathInMessage.size(), path);
}

const std::string& unreadDocumentText(Control& control) { return control.state<UnreadDocument>().text; }

bool showUnreadDocumentText(Control& control) {
  const std::string text = unreadDocumentText(control);
  if (text.empty()) return false;

  platform::messageBox(control.window, text, loadText(errorCaptionText), platform::MB_ICONEXCLAMATION);
  return true;
}

std::string fileBeingSaved(Control& control) { return control.state<SavedFile>().path; }

int insertPicture(Control& control, const std::string& path) {
  const bool wasInserted = send(control.engine, msg::insertBitmapFile, Scaling::stretched, path.c_str());
  setPointer(control, control.pointerName);
  return wasInserted ? 0 : failed;
}

}  // namespace richtext::control
