#include "vantile/window/testing/randomsession.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/testing/seededruns.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/printing/print.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/notificationname.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/testing/randomoperations.h"
#include "vantile/window/testing/testowner.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

constexpr int stepsPerSession = 40;

// The limit ends the chains in which each operation of the owner causes further notifications.
constexpr int maxOwnerActionsPerStep = 3;

constexpr Size initialWindowSize = {260, 160};

const std::vector<unsigned> extraWindowStyles = {
    0, 0, 0, VNS_LIVESCROLL | VNS_BORDER, VNS_SELECTCURRENTROW, VNS_NOAUTOHSCROLL, VNS_SPLITSCROLL, VNS_SPLITSCROLL};

vm::HostContext* hostWithLibraries() {
  static vm::HostContext host;
  host.libraries = librariesOfRandomTests();
  return &host;
}

std::string describeStep(const RandomOperation& operation, const RandomStep& step) {
  std::ostringstream text;
  text << operation.name << (operation.texts.empty() ? "" : " " + testing::PrintToString(step.text)) << " [rows " << step.row << " "
       << step.otherRow << ", column " << step.column << ", points " << step.point.x << "," << step.point.y << " " << step.otherPoint.x
       << "," << step.otherPoint.y << ", variant " << step.variant << "]";
  return text.str();
}

void invalidateWithChildren(Window window) {
  window.invalidateRect();
  for (const Window child : window.children()) invalidateWithChildren(child);
}

Window openCommonParent() {
  registerClass({.name = "common parent", .proc = defWindowProc, .background = Brush(0xFFFFFF)});
  return createWindow({.className = "common parent", .style = WS_VISIBLE | WS_POPUP, .width = 600, .height = 340});
}

// The heights of the rows are not measured again when only the current row or the selection changes.
bool mayKeepOlderRowHeights(VnInstance& vantile) {
  const Dependents& dependents = dependentsOf(vantile);
  return vantile.detail.heightAutosize && !(dependents.ofCurrentRow().empty() && dependents.ofSelection().empty());
}

// This also discards the cached layout, groups and totals. It would recreate an edit mask, which resets its selection, and it
// would cancel a drag.
void layOutAgain(Window window) {
  VnInstance* const vantile = instanceOf(window);
  if (!vantile || isDragging(*vantile)) return;
  if (!currentCell(*vantile).style<VnEditMask>() && !mayKeepOlderRowHeights(*vantile)) window.sendMessage(VNM_RELAYOUT);
}

bool hasRowBeingDeleted(VnInstance& vantile) {
  const View& view = viewOf(vantile);
  for (long row = 0; row < view.rowCount(); row++) {
    if (view.isBeingDeleted(row)) return true;
  }
  return false;
}

bool hasEditWindowOverSplitBar(VnInstance& vantile) {
  const Window edit = editWindowOf(vantile);
  const int split = splitPosition(vantile);
  if (!edit || split == 0) return false;

  const Point corner = windowOf(vantile).clientToScreen({split, 0});
  const Rect splitBar{corner.x, corner.y, corner.x + splitBarWidth(), corner.y + windowOf(vantile).getClientRect().height()};
  return !edit.getWindowRect().intersectRect(splitBar).isRectEmpty();
}

// The positions in the definition are compared, because those on the screen are computed so that they cannot overlap.
bool hasOverlappingGridColumns(VnInstance& vantile) {
  const GridTable* const table = gridTableOf(vantile);
  const auto overlap = [](const GridTable::Entry& left, const GridTable::Entry& right) {
    return left.column->x.integer() + left.column->width.integer() > right.column->x.integer();
  };
  return table && std::ranges::adjacent_find(table->entries(), overlap) != table->entries().end();
}

// A split window keeps its horizontal bars.
bool hasUnneededScrollBars(VnInstance& vantile) {
  const Rect area = contentArea(vantile);
  const bool hasBars = sizeWithoutScrollBars(vantile) != Size{area.width(), area.height()};
  return hasBars && splitPosition(vantile) == 0 && fitsWithoutScrollBars(vantile);
}

// Something that must never be true of a Vantile between two steps.
struct ForbiddenState {
  const char* description;
  bool (*isPresent)(VnInstance& vantile);
};

constexpr ForbiddenState forbiddenStates[] = {
    {"the current row does not exist", [](VnInstance& vantile) { return currentRow(vantile) >= viewOf(vantile).rowCount(); }},
    {"the columns of a grid overlap", hasOverlappingGridColumns},
    {"a row is half deleted", hasRowBeingDeleted},
    {"a scroll bar is shown that nothing but another one justifies", hasUnneededScrollBars},
    {"the edit window covers the split bar", hasEditWindowOverSplitBar},
    {"rows that fit into the window have not been fetched",
     [](VnInstance& vantile) {
       const bool showsRows = !isInPreview(vantile) && screenTargetOf(vantile).page.cy > 0;
       return showsRows && hasRemainingRows(vantile) && maxVerticalScroll(vantile) == 0;
     }},
    {"a retrieve has not ended", [](VnInstance& vantile) { return retrievalOf(vantile).state() == Retrieval::fetching; }},
    {"an update has not ended", [](VnInstance& vantile) { return connectionOf(vantile).isUpdating(); }},
    {"a print job has not ended", [](VnInstance& vantile) { return isPrinting(vantile); }},
    {"a list is open without the focus", [](VnInstance& vantile) { return isDropDownOpen(vantile) && !hasFocus(vantile); }},
    {"the Vantile is wrong about having the focus",
     [](VnInstance& vantile) {
       const Window focus = getFocus();
       return hasFocus(vantile) != (focus && (focus == windowOf(vantile) || focus == editWindowOf(vantile)));
     }},
};

class RandomSession {
 public:
  RandomSession(const std::string& definition, VmTransaction* database, RandomSource& random, RandomWindows arrangement)
      : definition_(definition),
        database_(database),
        random_(random),
        style_(VNS_VSCROLL | VNS_HSCROLL | random_.pick(extraWindowStyles)),
        commonParent_(arrangement == RandomWindows::neighbours ? openCommonParent() : Window()),
        fixture_(definition, initialWindowSize, style_, hostWithLibraries(), commonParent_) {
    log((std::ostringstream() << definition << "\nwindow style 0x" << std::hex << style_).str());
    windows_.push_back(fixture_.window);
    vnSetTrans(fixture_.window.id(), database_);
    if (fixture_.send(VNM_ROWCOUNT) == 0) retrieveWithArguments(fixture_.window, /*yields=*/false);

    planMessageBox();
    fixture_.settle();
  }

  void run() {
    if (commonParent_ || random_.oneIn(3)) openSecondWindow();
    fixture_.owner->onAny([this](int code) { return onNotification(code); });
    for (int count = random_.between(0, 2); count > 0; count--) perform(pickByWeight(windowStates(), random_), "at first, ");
    fixture_.settle();

    for (int count = 0; count < stepsPerSession && !openWindows().empty() && !hasFailed_; count++) {
      takeStep();
      checkAppearance();
    }
  }

  std::string runOperationInState(const RandomOperation& state, const RandomOperation& operation) {
    openSecondWindow();

    // The values of the operation must not depend on the state. A retrieve as needed has fetched only the first rows.
    constexpr int rowsInEveryState = 4;
    RandomStep step = chooseStep(windows_[0], windows_[1], operation);
    if (step.row > rowsInEveryState) step.row = step.row % rowsInEveryState + 1;
    perform(state, chooseStep(windows_[0], windows_[1], state), "at first, ");
    fixture_.settle();
    fixture_.person.modals.clear();
    perform(operation, step, "");
    fixture_.settle();
    fixture_.settle();
    printNotifications();

    checkAppearance();
    std::string outcome = allRowsOf(windows_[0]);
    for (const ModalRecord& box : fixture_.person.modals) outcome += "shown: " + box.text + "\n";
    const auto isChecked = [&](RandomOperation::Unchecked exception) {
      return operation.unchecked != exception && operation.unchecked != RandomOperation::rowsAndAppearance;
    };
    if (isChecked(RandomOperation::rows)) checkRowsAfterUpdate();
    if (isChecked(RandomOperation::appearance)) checkCopy();
    return outcome;
  }

 private:
  void log(const std::string& line) {
    steps_ += line + "\n";
    if (isSingleRandomRun()) std::cout << line << std::endl;
  }

  void printNotifications() {
    const std::string notifications = fixture_.owner->takeLog();
    if (isSingleRandomRun() && !notifications.empty()) std::cout << "    notified: " << notifications << std::endl;
  }

  std::vector<Window> openWindows() const {
    std::vector<Window> open = windows_;
    std::erase_if(open, [](Window window) { return !instanceOf(window); });
    return open;
  }

  // The second window has the same definition and the same owner.
  void openSecondWindow() {
    const int left = commonParent_ ? initialWindowSize.cx - 10 : 500;
    const Window window = openWindow(style_ | WS_VISIBLE | (commonParent_ ? WS_CHILD : WS_POPUP), left, commonParent_);
    if (random_.oneIn(2)) retrieveWithArguments(window, /*yields=*/false);
    windows_.push_back(window);
    fixture_.window.setFocus();
  }

  Window openWindow(unsigned style, int left, Window parent = {}) {
    VnVantile* const vantile = vnCompile(definition_.c_str(), nullptr, hostWithLibraries(), 0);
    const Window window(vnCreateWindow(0, "", style, left, 0, initialWindowSize.cx, initialWindowSize.cy, parent.id(), 0, 0, vantile));
    setOwner(*instanceOf(window), fixture_.owner);
    vnSetTrans(window.id(), database_);
    return window;
  }

  std::string nameOf(Window window) const {
    const auto found = std::ranges::find(windows_, window);
    return found == windows_.end() ? "a pop-up" : "window " + std::to_string(found - windows_.begin() + 1);
  }

  void perform(const RandomOperation& operation, const std::string& prefix) {
    const std::vector<Window> open = openWindows();
    if (open.empty()) return;

    const Window window = random_.pick(open);
    perform(operation, chooseStep(window, random_.pick(open), operation), prefix);
  }

  RandomStep chooseStep(Window window, Window otherWindow, const RandomOperation& operation) {
    RandomStep step{.person = fixture_.person, .database = database_, .window = window, .otherWindow = otherWindow};
    chooseStepValues(step, operation, random_);
    return step;
  }

  void perform(const RandomOperation& operation, const RandomStep& step, const std::string& prefix) {
    log(prefix + nameOf(step.window) + ": " + describeStep(operation, step) +
        (step.otherWindow == step.window ? "" : " [the other is " + nameOf(step.otherWindow) + "]"));
    operation.perform(step);

    // A Vantile that was loaded into the window has no owner yet.
    for (const Window each : openWindows()) setOwner(*instanceOf(each), fixture_.owner);
  }

  void setRedraw(bool isOn) {
    log(isOn ? "redraw on" : "redraw off");
    for (const Window window : openWindows()) window.sendMessage(WM_SETREDRAW, isOn);
  }

  // Several operations of the application in a row meet each other's work before anything has been painted.
  void performApplicationBatch() {
    const bool turnsRedrawOff = random_.oneIn(2);
    if (turnsRedrawOff) setRedraw(/*isOn=*/false);
    for (int count = random_.between(1, 3); count > 0; count--) perform(pickByWeight(applicationOperations(), random_), "in a batch, ");
    if (turnsRedrawOff) setRedraw(/*isOn=*/true);
  }

  void takeStep() {
    ownerActionsLeft_ = random_.oneIn(2) ? maxOwnerActionsPerStep : 0;
    if (random_.oneIn(8)) {
      performApplicationBatch();
    } else {
      perform(random_.oneIn(3) ? pickByWeight(applicationOperations(), random_) : pickByWeight(userOperations(), random_), "");
    }
    fixture_.settle();
    ownerActionsLeft_ = 0;

    // One round paints each window once. A message box that comes up during a paint leaves the scroll bars for a second. The frame of a
    // drag that a change of the definition has cancelled goes with its next timer.
    constexpr unsigned dragTimerInterval = 100;
    fixture_.person.wait(dragTimerInterval);

    printNotifications();
  }

  // An application goes on working while a message box is open, for example in a timer.
  void planMessageBox() {
    fixture_.person.onNextModal([this](Window box) {
      planMessageBox();
      if (ownerActionsLeft_ > 0 && !openWindows().empty()) interfere("  during a message box, ");
      closeUnanswered(box);
    });
  }

  void interfere(const std::string& prefix) {
    ownerActionsLeft_--;
    if (!random_.oneIn(25)) return perform(pickByWeight(applicationOperations(), random_), prefix);

    const Window window = random_.pick(openWindows());
    log(prefix + nameOf(window) + " is closed");
    window.destroyWindow();
  }

  int onNotification(int code) {
    // A button commits after its update. Nothing must be left to commit, or the following runs would find other rows.
    if (code == VNN_UPDATEEND) vmRollback(database_);

    // The notifications that precede every click are mostly passed over, so that the owner also gets to act in the later ones.
    const bool isFrequent = code == VNN_NCHITTEST || code == VNN_MOUSEMOVE || code == VNN_RETRIEVEROW;
    if (ownerActionsLeft_ == 0 || openWindows().empty() || !random_.oneIn(isFrequent ? 20 : 3)) return 0;

    const std::string prefix = "  in notification " + notificationName(code) + ", ";
    interfere(prefix);

    constexpr int highestReply = VNR_ERROR_DISCARD;
    const int reply = random_.oneIn(4) ? random_.between(1, highestReply) : 0;
    if (reply) log(prefix + "the reply is " + std::to_string(reply));
    return reply;
  }

  void fail(const std::string& fault) {
    hasFailed_ = true;
    ADD_FAILURE() << fault << (isSingleRandomRun() ? "" : ", after these steps:\n" + steps_);
  }

  void checkInvariants() {
    for (const Window window : openWindows()) {
      for (const ForbiddenState& state : forbiddenStates) {
        if (state.isPresent(*instanceOf(window))) fail("The state of " + nameOf(window) + " is wrong: " + state.description);
      }
    }
  }

  std::string savePicture(const Bitmap& picture, const std::string& name) const {
    const auto path = std::filesystem::temp_directory_path() / ("vantile-" + name + ".png");
    std::ofstream(path) << picture.toPng();
    return path.string();
  }

  void comparePictures(const Bitmap& shown, Window window, const std::string& renewalName) {
    const Bitmap fresh = window.picture();
    if (haveSamePixels(shown, fresh)) return;

    const std::string files = isSingleRandomRun() ? ": " + savePicture(shown, "shown") + " " + savePicture(fresh, "fresh") : "";
    fail("The picture of " + nameOf(window) + " is changed by " + renewalName + files);
  }

  void checkAppearance() {
    checkInvariants();
    checkPictures("repainting", invalidateWithChildren);

    // This is not done after every step, so that the caches also get to live through several steps.
    if (random_.oneIn(3)) checkPictures("a new layout", layOutAgain);
  }

  // `renew` must have no visible effect on any top-level window, which includes an open drop-down list.
  void checkPictures(const std::string& renewalName, void (*renew)(Window)) {
    for (const Window window : Window().children()) {
      if (!window.isWindowVisible() || hasFailed_) continue;

      const Bitmap shown = window.picture();
      const Param rowCount = window.sendMessage(VNM_ROWCOUNT);
      renew(window);
      fixture_.settle();

      // During a retrieve as needed, a new layout may fetch rows.
      if (window.sendMessage(VNM_ROWCOUNT) == rowCount) comparePictures(shown, window, renewalName);
    }
  }

  // Timestamps are left out, because only the database changes them.
  static std::string textOfRow(Window window, int row, VnBuffer buffer, bool isOriginal = false) {
    std::string text;
    for (int column = 1; const VnColumn* description = columnAt(*instanceOf(window), column); column++) {
      if (description->type.type == VnValueType::timestamp) continue;

      char item[256] = "";
      const bool isNull = vnGetItemString(window.id(), row, column, item, sizeof item, buffer, isOriginal) == VNE_NULLITEM;
      text += description->name + " " + (isNull ? "null" : item) + " ";
    }
    return text;
  }

  // Returns the rows of the primary and the filter buffer in their order. Saving fetches those that a retrieve as needed has left out.
  static std::string allRowsOf(Window window) {
    if (!instanceOf(window) || isInQueryMode(*instanceOf(window))) return "";
    fullStateOf(window);

    std::string rows;
    for (const VnBuffer buffer : {VNB_PRIMARY, VNB_FILTERED}) {
      const int count = int(window.sendMessage(buffer == VNB_PRIMARY ? VNM_ROWCOUNT : VNM_FILTEREDCOUNT));
      for (int row = 1; row <= count; row++) rows += textOfRow(window, row, buffer) + "\n";
      rows += "--\n";
    }
    return rows;
  }

  // Returns the rows that are or should be in the database. An update leaves out new rows without values.
  static std::set<std::string> rowsOf(Window window) {
    std::set<std::string> rows;
    for (const VnBuffer buffer : {VNB_PRIMARY, VNB_FILTERED}) {
      const int count = int(window.sendMessage(buffer == VNB_PRIMARY ? VNM_ROWCOUNT : VNM_FILTEREDCOUNT));
      for (int row = 1; row <= count; row++) {
        if (vnGetItemStatus(window.id(), row, 0, buffer) != VNST_NEW) rows.insert(textOfRow(window, row, buffer));
      }
    }
    return rows;
  }

  // Returns the rows that the next update deletes, as they are in the database.
  static std::vector<std::string> deletedRowsOf(Window window) {
    std::vector<std::string> rows;
    const int count = int(window.sendMessage(VNM_DELETEDCOUNT));
    for (int row = 1; row <= count; row++) rows.push_back(textOfRow(window, row, VNB_DELETED, /*isOriginal=*/true));
    return rows;
  }

  // An operation may have made rows that the table refuses.
  bool hasUpdateFailedForGoodReason() const {
    // These are a text in a timestamp, a null in a key, and a duplicate key.
    constexpr const char* reasons[] = {"DATABASEERROR (257,", "DATABASEERROR (515,", "DATABASEERROR (2627,"};
    const std::string& notifications = fixture_.owner->log;
    const bool isKnown = std::ranges::any_of(reasons, [&](const char* reason) { return notifications.find(reason) != notifications.npos; });
    return isKnown || notifications.find("ITEMERROR") != notifications.npos;
  }

  // After an update, a new retrieve must find every row of the window, and none that was deleted.
  void checkRowsAfterUpdate() {
    const Window window = windows_[0];
    const VnInstance* const vantile = instanceOf(window);
    if (!vantile || !vantile->table || !vantile->table->isUpdatable() || hasFailed_) return;

    const std::vector<std::string> deleted = deletedRowsOf(window);
    const bool isUpdated = window.sendMessage(VNM_UPDATE) == VN_OK;
    if (!isUpdated && !hasUpdateFailedForGoodReason()) fail("The update has failed: " + fixture_.owner->log);
    printNotifications();
    if (!isUpdated || !instanceOf(window) || isInQueryMode(*instanceOf(window))) return;

    const Window reference = openWindow(WS_POPUP, /*left=*/0);
    retrieveWithArguments(reference, /*yields=*/false);
    const std::set<std::string> stored = rowsOf(reference);
    reference.destroyWindow();
    const std::set<std::string> displayed = rowsOf(window);
    for (const std::string& row : displayed) {
      if (!stored.contains(row)) return fail("After an update, the database lacks the row: " + row);
    }
    for (const std::string& row : deleted) {
      if (stored.contains(row) && !displayed.contains(row)) return fail("After an update, the database still has the deleted row: " + row);
    }
  }

  static void clearSelection(Window window) {
    window.sendMessage(VNM_SELECTROW, /*isSelected=*/false, 0);
    vnModify(window.id(), "vantile.selected=''");
  }

  // A program can move or widen a heading of a grid freely. Loading assigns the heading to the column at that position and fits it to this
  // column, so the same is done here. A grid whose headings are all in place is left alone.
  static void assignMovedHeadings(VnInstance& grid) {
    std::vector<const VnObject*> moved;
    for (const GridTable::Entry& entry : gridTableOf(grid)->entries()) {
      const auto isMoved = [&](const VnObject* member) {
        const bool isOverColumn =
            member->x.integer() == entry.column->x.integer() && member->width.integer() == entry.column->width.integer();
        return member->type == VnObjectType::text && !isOverColumn;
      };
      std::ranges::copy_if(entry.members, std::back_inserter(moved), isMoved);
    }
    if (moved.empty()) return;

    for (const VnObject* heading : moved) gridTableOf(grid)->remove(*heading);
    updateGridTable(grid);
    markDefinitionChanged(grid);
    refresh(grid, Effects::layout);
  }

  // A copy of the Vantile takes its place. The selection, a text that is being typed, a drag and the query mode are not saved.
  void checkCopy() {
    const Window window = windows_[0];
    if (!instanceOf(window) || hasFailed_ || isInQueryMode(*instanceOf(window))) return;

    fixture_.person.mouseButton(/*down=*/false);
    window.sendMessage(WM_VSCROLL, SB_ENDSCROLL);
    // Loading sorts and filters the rows, and computes the cells and columns of a crosstab anew.
    for (const unsigned message : {VNM_RESTORETEXT, VNM_SORT, VNM_FILTER}) window.sendMessage(message);
    if (instanceOf(window)->processing == crosstabStyle) loadFullState(window, fullStateOf(window));
    if (instanceOf(window)->processing == gridStyle) assignMovedHeadings(*instanceOf(window));

    clearSelection(window);
    focusOtherWindow();
    fixture_.settle();

    // Saving fetches the rows that a retrieve as needed has left out, which changes the scroll bar.
    const std::string saved = fullStateOf(window);
    fixture_.settle();
    const Bitmap shown = window.picture();
    if (!loadFullState(window, saved)) return fail("The Vantile cannot be saved and loaded");

    clearSelection(window);
    fixture_.settle();
    comparePictures(shown, window, "loading a saved copy");
  }

  const std::string definition_;
  VmTransaction* const database_;
  RandomSource& random_;
  const unsigned style_;
  std::string steps_;
  std::vector<Window> windows_;
  int ownerActionsLeft_ = 0;
  bool hasFailed_ = false;

  // Null if the windows are apart.
  const Window commonParent_;
  WindowFixture fixture_;
};

}  // namespace

void runRandomSession(const std::string& definition, VmTransaction* database, RandomSource& random, RandomWindows arrangement) {
  RandomSession(definition, database, random, arrangement).run();
  vmRollback(database);
}

std::string runOperationInState(const std::string& definition, VmTransaction* database, const RandomOperation& state,
                                const RandomOperation& operation, RandomSource& random) {
  std::string rows = RandomSession(definition, database, random, RandomWindows::apart).runOperationInState(state, operation);
  vmRollback(database);
  return rows;
}

}  // namespace vn
