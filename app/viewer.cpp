#include "app/viewer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/scriptvalue.h"
#include "app/steps.h"
#include "app/windowlists.h"
#include "include/kqrtc80.h"

namespace app {

namespace {

// The limits of the window's initial size, in pixels.
constexpr int minWidth = 320;
constexpr int maxWidth = 1280;
constexpr int minHeight = 160;
constexpr int maxHeight = 700;

struct PixelsPerUnit {
  double x;
  double y;
};

// The index is the value of "vantile.units".
constexpr double pixelsPerInch = 96;
constexpr PixelsPerUnit unitScales[] = {
    {pixelsPerInch * 7 / 3072, pixelsPerInch / 384},  // host units
    {1, 1},                                           // pixels
    {pixelsPerInch / 1000, pixelsPerInch / 1000},     // thousandths of an inch
    {pixelsPerInch / 2540, pixelsPerInch / 2540},     // thousandths of a centimetre
};

double numberProperty(const Session& session, const std::string& name) { return std::atof(session.describe(name).c_str()); }

PixelsPerUnit scaleOf(const Session& session) {
  const auto units = std::size_t(numberProperty(session, "vantile.units"));
  return unitScales[std::min(units, std::size(unitScales) - 1)];
}

// Whether a single graph or document takes whatever space the window has.
bool fillsWindow(const Session& session) {
  const std::string processing = session.describe("vantile.processing");
  return processing == "3" || processing == "6";
}

// The width up to the last object outside the rows. A grid has no scroll bar for these, because that belongs to its columns.
double widthBesideRows(const Session& session) {
  double width = 0;
  std::istringstream names(session.describe("vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    if (session.describe(name + ".band") == "detail" || session.describe(name + ".visible") == "0") continue;
    width = std::max(width, numberProperty(session, name + ".x") + numberProperty(session, name + ".width"));
  }
  return width * scaleOf(session).x;
}

// The width that shows all objects. The window must have its minimum width, from which the scroll range is measured.
int preferredWidth(const Session& session) {
  constexpr int spaceForMarginAndScrollBar = 24;
  constexpr int letterWidth = 720;
  constexpr int graphWidth = 900;
  if (session.isLetter()) return letterWidth;
  if (fillsWindow(session)) return graphWidth;

  const double hiddenWidth = numberProperty(session, "vantile.horizontalscrollmaximum") * scaleOf(session).x;
  const double width = std::max(minWidth + hiddenWidth, widthBesideRows(session));
  return int(std::min<double>(width + spaceForMarginAndScrollBar, maxWidth));
}

bool hasRetrieveButton(const Session& session) {
  std::istringstream names(session.describe("vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    const std::string action = session.describe(name + ".action");
    if (action == "1" || action == "2") return true;
  }
  return false;
}

// The height that shows all rows, or else as many whole rows as fit. A list that is empty, or in which the user can search, has space for
// more.
int preferredHeight(const Session& session) {
  const bool hasGroups = session.describe("vantile.bands").find("trailer.") != std::string::npos;
  const bool holdsReportsOnly = session.describe("vantile.processing") == "5";
  if (hasGroups || holdsReportsOnly || session.isLetter()) return maxHeight;

  constexpr int graphHeight = 600;
  if (fillsWindow(session)) return graphHeight;

  // The window gives each band a whole number of pixels.
  const auto bandHeight = [&](const std::string& band) {
    return std::round(numberProperty(session, "vantile." + band + ".height") * scaleOf(session).y);
  };
  constexpr int lineBelowHeader = 1;
  const double fixedHeight = bandHeight("header") + lineBelowHeader + bandHeight("footer");
  const double rowHeight = std::max(bandHeight("detail"), 1.0);
  constexpr double usualListHeight = 240;
  double rowCount = double(vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0));
  const bool canSearchAgain = hasRetrieveButton(session);
  if (rowCount == 0 || canSearchAgain) rowCount = std::max({rowCount, std::floor(usualListHeight / rowHeight), 1.0});

  // The window uses only a whole number of row heights between header and footer, also for the summary.
  const double rowsNeeded = rowCount + std::ceil(bandHeight("summary") / rowHeight);
  const double rowsThatFit = std::max(std::floor((maxHeight - fixedHeight) / rowHeight), 1.0);
  const double height = fixedHeight + std::min(rowsNeeded, rowsThatFit) * rowHeight;
  return int(std::clamp<double>(std::ceil(height), minHeight, maxHeight));
}

// Rows can be higher than their band, for example around a nested report. That is known only once a window of this height displays them.
int heightForGrownRows(const Session& session, int height) {
  const double pixelsPerUnit = scaleOf(session).y;
  const double hiddenHeight = numberProperty(session, "vantile.verticalscrollmaximum") * pixelsPerUnit;
  const bool hasSpaceForRow = height + numberProperty(session, "vantile.detail.height") * pixelsPerUnit <= maxHeight;
  return hasSpaceForRow ? int(std::min<double>(height + std::ceil(hiddenHeight), maxHeight)) : height;
}

// Returns the statements that name the table and the procedures in which changes are saved, or an empty text if they cannot be.
std::string saveSettings(const Session& session) {
  std::string statements;
  for (const char* const property :
       {"vantile.table.updatetable", "vantile.table.insert.method", "vantile.table.update.method", "vantile.table.delete.method"}) {
    const std::string name = session.describe(property);
    if (name != "?") statements += std::string(property) + '=' + quoteForModify(name) + ' ';
  }
  return statements;
}

constexpr const char* neededRowAdvice = "\n\nThe row stays in the list, because others need it. Your other changes can still be saved.";
constexpr const char* refusedDeletionAdvice = "\n\nThe row stays in the list. Your other changes can still be saved.";
constexpr const char* lostConnectionAdvice = "\n\nThis window connects again as soon as you try once more. Your changes are still here.";
constexpr const char* lostCommitAdvice = " But look in another window first whether they are saved, because new rows would be saved twice.";

// The text of a letter and the settings in its property sheets are parts of its definition.
bool isLetterModified(const Session& letter) {
  if (letter.describe("vantile.syntax.modified") == "yes") return true;

  const ScriptObject control(vmObjectNew(VMO_RICHTEXT, letter.window(), nullptr), vmObjectFree);
  const ScriptCall call(vmCallNew(nullptr, control.get(), nullptr, 0), vmCallFree);
  return rtc_attrModifiedGet(call.get(), 0) == VM_CALL_DONE && vmCallValue(call.get(), VM_RESULT)->number != 0;
}

// A letter shows one row at a time and has no buttons, so F7 and F8 lead to the other rows. The text itself uses the paging keys.
void turnToLetter(VnWindow window, VnParam key) {
  constexpr VnParam priorRowKey = 118;
  constexpr VnParam nextRowKey = 119;
  if (key == priorRowKey || key == nextRowKey) vnSendMessage(window, key == priorRowKey ? VNM_SCROLLPRIORROW : VNM_SCROLLNEXTROW, 0, 0);
}

}  // namespace

Viewer::Viewer(Session& session) : session_(session), places_(session.window()), title_(session.title()) {
  // The button that has opened the preview also closes it. A letter has no buttons.
  if (!session.isLetter()) vnModify(session.window(), "vantile.print.preview.buttons=yes");

  // The steps before have changed the definition only for this run.
  vnModify(session.window(), "vantile.syntax.modified=no");

  // The rows of a saved report are here already, but its buttons can save them and read them again.
  try {
    session.lendConnection();
  } catch (const Failure& failure) {
    std::fprintf(stderr, "kqrun: the rows can only be looked at: %s\n", failure.reason.c_str());
  }

  setNotificationListener([this](int notice) { onNotification(notice); });
  vmSetCloseHandler(
      session.frame(), [](void* viewer) -> int { return static_cast<Viewer*>(viewer)->mayClose(); }, this);
  vmSetResizeHandler(
      session.frame(), [](void* viewer, int width, int height) { static_cast<Viewer*>(viewer)->onResize(width, height); }, this);
}

Viewer::~Viewer() {
  setNotificationListener({});
  vmSetCloseHandler(session_.frame(), nullptr, nullptr);
  vmSetResizeHandler(session_.frame(), nullptr, nullptr);
}

// The first call comes from the constructor.
void Viewer::onResize(int width, int height) {
  const FrameSize size{width, height};
  if (!initialSize_) initialSize_ = size;
  isResizedByUser_ |= size != *initialSize_;
  vmMoveWindow(session_.window(), 0, 0, width, height);
}

void Viewer::fitWindow() {
  isOpening_ = false;
  if (isResizedByUser_) return;

  const int height = preferredHeight(session_);
  vmChangeFrame(session_.frame(), title_.c_str(), minWidth, height);
  const int width = preferredWidth(session_);
  vmChangeFrame(session_.frame(), title_.c_str(), width, height);
  vmChangeFrame(session_.frame(), title_.c_str(), width, heightForGrownRows(session_, height));
}

void Viewer::onNotification(int notice) {
  constexpr const char* updateAction = "13";
  constexpr int cancelsAction = 1;
  const VnWindow window = session_.window();
  switch (notice) {
    case VNN_BUTTONCLICKING:
      // A button that deletes a row takes its own one if it is repeated with the rows, and else the current one.
      places_.remember(int(vnGetEventArg(window, 0)));
      places_.remember(int(vnSendMessage(window, VNM_GETROW, 0, 0)));
      replaceLostConnection();
      shownErrors_.clear();
      activity_ = Activity::none;
      isButtonActive_ = session_.describe(toUtf8(vnGetEventText(window, 1)) + ".action") != updateAction || connectToSave();
      if (!isButtonActive_) vnSetRC(window, cancelsAction);
      break;
    case VNN_RETRIEVESTART:
      if (mayDiscardChanges()) {
        places_.clear();
        hasLostCommit_ = false;
        refreshLists(window);
      } else {
        vnSetRC(window, VNR_RETRIEVE_CANCEL);
      }
      activity_ = Activity::none;
      break;
    case VNN_ITEMERROR:
      isTextRefused_ = true;
      break;
    case VNN_UPDATESTART:
      activity_ = Activity::none;
      unsavedColumns_ = session_.unsavedColumns();
      break;
    case VNN_UPDATEEND: {
      const VnParam savedRows = vnGetEventArg(window, 0) + vnGetEventArg(window, 1) + vnGetEventArg(window, 2);
      activity_ = savedRows > 0 ? Activity::saving : Activity::savingNothing;
      if (savedRows > 0) hasLostCommit_ = false;
      break;
    }
    case VNN_PRINTSTART:
      activity_ = Activity::printing;
      // A letter also sends this when it shows its preview, which it has left while it prints.
      isPrinting_ = !session_.isLetter() || session_.describe("vantile.print.preview") != "yes";
      closesAfterPrinting_ = false;
      break;
    case VNN_PRINTEND:
      isPrinting_ = false;
      break;
    case VNN_KEYDOWN:
      if (session_.isLetter()) turnToLetter(window, vnGetEventArg(window, 0));
      break;
    case VNN_BUTTONCLICKED:
      isButtonActive_ = false;
      returnUndeletedRow();
      if (!refreshChangedRow(takeDatabaseError())) reportButtonResult();
      activity_ = Activity::none;
      if (std::exchange(closesAfterPrinting_, false) && mayClose()) vmDestroyWindow(session_.frame());
      break;
    case VNN_DATABASEERROR:
      noteLostConnection(vnGetEventArg(window, 0), /*isCommitting=*/activity_ == Activity::saving);
      if (!noteRefusedRow() && !reportsErrorsLater_ && (!isOpening_ || isButtonActive_)) showDatabaseError();
      break;
    default:
      break;
  }
}

void Viewer::noteLostConnection(VnParam errorCode, bool isCommitting) {
  constexpr VnParam connectionLost = 10005;
  constexpr VnParam databaseFileMoved = 945;  // An embedded server cannot save anything then.
  hasLostConnection_ |= errorCode == connectionLost || errorCode == databaseFileMoved;
  hasLostCommit_ |= errorCode == connectionLost && isCommitting;
}

// Returns whether refreshChangedRow will report the error.
bool Viewer::noteRefusedRow() {
  constexpr int codeIndex = 0;
  constexpr int textIndex = 1;
  constexpr int bufferIndex = 3;
  constexpr int rowIndex = 4;
  constexpr VnParam foreignKeyConflict = 547;
  constexpr VnParam passingErrors[] = {
      1205,   // The transaction was the victim of a deadlock.
      1222,   // Somebody else has locked the row for too long.
      10024,  // The server has not answered in time.
  };
  const VnWindow window = session_.window();
  const VnParam code = vnGetEventArg(window, codeIndex);
  const ChangedRow row{.row = vnGetEventArg(window, rowIndex), .buffer = vnGetEventArg(window, bufferIndex)};
  const bool meetsSeveralRows = toUtf8(vnGetEventText(window, textIndex)).starts_with("Key is not unique.");
  const bool isNew = vnGetItemStatus(window, int(row.row), /*column=*/0, int(row.buffer)) >= VNST_NEW;
  const bool canBeReadAgain = !isNew && session_.describe("vantile.table.select") != "?";
  const bool isChanged = code == VNE_ROWCHANGED && !meetsSeveralRows && canBeReadAgain;
  const bool maySucceedLater = hasLostConnection_ || std::ranges::count(passingErrors, code) > 0;
  if (isChanged)
    changedRow_ = row;
  else if (row.buffer == VNB_DELETED && !maySucceedLater)
    refusedDeletion_ = {.row = row.row, .advice = code == foreignKeyConflict ? neededRowAdvice : refusedDeletionAdvice};
  return isChanged;
}

// As long as such a row is marked as deleted, the user's other changes could never be saved.
void Viewer::returnUndeletedRow() {
  const std::optional<RefusedDeletion> refused = std::exchange(refusedDeletion_, std::nullopt);
  if (!refused) return;

  vnSendMessage(session_.window(), VNM_SCROLLTOROW, 0, places_.returnToList(int(refused->row), VNB_DELETED));
}

// As long as the row has its old original values, no update can succeed, and the user's other changes could never be saved. Returns false
// if there is no such row. The failed update must have been rolled back. If the row cannot be read, the user sees `refusal`.
bool Viewer::refreshChangedRow(const std::string& refusal) {
  const std::optional<ChangedRow> changed = std::exchange(changedRow_, std::nullopt);
  if (!changed) return false;

  // The user has to see what has become of a row that was deleted or filtered out here.
  const VnWindow window = session_.window();
  const VnParam row = changed->buffer == VNB_PRIMARY ? changed->row : places_.returnToList(int(changed->row), int(changed->buffer));

  // A row that no longer exists makes this request fail for the same reason as the update.
  reportsErrorsLater_ = true;
  const bool isRead = vnSendMessage(window, VNM_RESELECTROW, 0, row) == VN_DONE;
  reportsErrorsLater_ = false;
  const bool isDeleted = std::exchange(changedRow_, std::nullopt).has_value();
  takeDatabaseError();
  if (!isRead && !isDeleted) {
    showBox(refusal, VM_BOX_ERROR);
    return true;
  }

  vnSendMessage(window, VNM_SCROLLTOROW, 0, row);
  const int rowId = places_.idOf(int(row));
  const std::string news = isDeleted ? "Somebody else has deleted this row, which therefore goes from the list."
                                     : "Somebody else has changed this row, which now shows what they have saved.";
  showBox("Nothing has been saved yet. " + news + " Your other changes are still here, and can be saved.", VM_BOX_PLAIN);
  if (const int deletedRow = places_.rowOf(rowId); isDeleted && deletedRow > 0) discardRow(deletedRow);
  return true;
}

// Only a Vantile that cannot update removes a row without deleting it in the database.
void Viewer::discardRow(VnParam row) const {
  const std::string settings = saveSettings(session_) + "vantile.syntax.modified=" + session_.describe("vantile.syntax.modified");
  vnModify(session_.window(),
           "vantile.table.updatetable='' vantile.table.insert.method='' vantile.table.update.method='' vantile.table.delete.method=''");
  vnSendMessage(session_.window(), VNM_DELETEROW, 0, row);
  vnModify(session_.window(), toCodePage(settings).c_str());
}

// The user's changes are still in the window, and can be saved once the server is back.
void Viewer::replaceLostConnection() {
  if (std::exchange(hasLostConnection_, false)) session_.connectAgain();
}

// Without a connection, a button that saves would do nothing and report no error. Returns false if the user has been told why there is
// none.
bool Viewer::connectToSave() const {
  if (session_.isConnected()) return true;

  try {
    vnSetTrans(session_.window(), session_.connection());
    return true;
  } catch (const Failure& failure) {
    showBox("Saving has failed: " + failure.reason, VM_BOX_ERROR);
    return false;
  }
}

std::string Viewer::adviceAfterFailure() const {
  if (refusedDeletion_) return refusedDeletion_->advice;
  if (!hasLostConnection_) return "";
  return std::string(lostConnectionAdvice) + (hasLostCommit_ ? lostCommitAdvice : "");
}

// The button would roll the transaction back afterwards. Until then, nobody else could save, however long the box stays open.
void Viewer::showDatabaseError() {
  std::string error = takeDatabaseError() + adviceAfterFailure();
  try {
    requireConnection();
    vmRollback(session_.connection());
  } catch (const Failure& failure) {
    error = failure.reason;
  }

  // All lists of a form can fail for the same reason.
  if (!isButtonActive_ || shownErrors_.insert(error).second) showBox(error, VM_BOX_ERROR);
}

// A failed update needs no message here, because its cause has already been shown.
void Viewer::reportButtonResult() {
  constexpr int resultIndex = 1;
  const bool hasSucceeded = vnGetEventArg(session_.window(), resultIndex) >= 0;
  if (!hasSucceeded) {
    if (activity_ == Activity::printing) showBox("Not everything has been printed.", VM_BOX_ERROR);
  } else if (activity_ == Activity::saving && !unsavedColumns_.empty()) {
    showBox("Not everything has been saved. " + describeUnsavedColumns(unsavedColumns_), VM_BOX_ERROR);
  } else if (activity_ == Activity::saving) {
    showBox("The changes have been saved.", VM_BOX_PLAIN);
  } else if (activity_ == Activity::savingNothing) {
    showBox("There are no changes to save.", VM_BOX_PLAIN);
  } else if (activity_ == Activity::printing) {
    const std::string file = toUtf8(vmLastPrintedFile());
    showBox(file.empty() ? "The pages have been sent to the printer." : "The pages are in " + file, VM_BOX_PLAIN);
  }
}

// Returns false if the user wants to go on with the changes, or if they could not be saved.
bool Viewer::mayDiscardChanges() {
  const VnWindow window = session_.window();
  if (saveSettings(session_).empty()) return true;

  // If a text is refused, the user has been told why.
  const bool isTextRefused = vnSendMessage(window, VNM_ACCEPTTEXT, 0, 0) < 0;
  const bool hasChanges =
      isTextRefused || vnSendMessage(window, VNM_MODIFIEDCOUNT, 0, 0) > 0 || vnSendMessage(window, VNM_DELETEDCOUNT, 0, 0) > 0;
  if (!hasChanges) return true;

  const int button = showBox("Do you want to save your changes?", VM_BOX_QUESTION);
  return button == VM_BUTTON_NO || (button == VM_BUTTON_YES && !isTextRefused && saveChanges());
}

// The window must stay until the last page is printed. Without it, the document would be discarded.
bool Viewer::mayClose() {
  closesAfterPrinting_ = isPrinting_;
  const bool isLetter = session_.isLetter();
  return !isPrinting_ && (!isLetter || acceptFieldText()) && mayDiscardChanges() && (!isLetter || mayCloseLetter());
}

// Returns false if what the user has typed into a field of a letter is refused. The field shows its old value then, so the user needs the
// window to type another one.
bool Viewer::acceptFieldText() {
  isTextRefused_ = false;
  vnSendMessage(session_.window(), VNM_ACCEPTTEXT, 0, 0);
  return !isTextRefused_;
}

bool Viewer::mayCloseLetter() {
  if (!isLetterModified(session_)) return true;

  const int button = showBox("You have changed the letter. Do you want to save it in " + session_.file() + "?", VM_BOX_QUESTION);
  if (button != VM_BUTTON_YES) return button == VM_BUTTON_NO;
  try {
    saveLetter(session_);
    return true;
  } catch (const Failure& failure) {
    showBox("The letter has not been saved: " + failure.reason, VM_BOX_ERROR);
    return false;
  }
}

bool Viewer::saveChanges() {
  bool isSaved = true;
  reportsErrorsLater_ = true;
  replaceLostConnection();
  try {
    app::saveChanges(session_);
    if (!unsavedColumns_.empty()) showBox("Not everything has been saved. " + describeUnsavedColumns(unsavedColumns_), VM_BOX_ERROR);
  } catch (const Failure& failure) {
    noteLostConnection(failure.commitCode, /*isCommitting=*/true);
    const std::string refusal = "Saving has failed: " + failure.reason + adviceAfterFailure();
    returnUndeletedRow();
    if (!refreshChangedRow(refusal)) showBox(refusal, VM_BOX_ERROR);
    isSaved = false;
  }
  reportsErrorsLater_ = false;
  return isSaved;
}

int Viewer::showBox(const std::string& text, VmBoxKind kind) const {
  return vmMessageBox(session_.frame(), toCodePageLossy(text).c_str(), title_.c_str(), kind);
}

}  // namespace app
