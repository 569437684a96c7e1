#include "richtext/control/dialogs/paragraph.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <set>
#include <string>

#include "platform/window/input.h"
#include "richtext/control/dialogs/localtext.h"
#include "richtext/control/dialogs/resources.h"

namespace richtext::control {
namespace {

using namespace platform;

class ParagraphDialog : public RecordDialog {
 public:
  static constexpr int templateId = 1800;
  ParagraphDialog(Dialog dialog, Window engine) : RecordDialog(dialog), engine_(engine) {}

 private:
  enum ItemId {
    leftIndentId = 1801,
    rightIndentId,
    firstIndentId,
    alignLeftId,
    alignRightId,
    alignCenterId,
    justifyId,
    deleteId,
    addId,
    deleteAllId,
    leftTabId,
    rightTabId,
    centeredTabId,
    decimalTabId,
    defaultTabId,
    tabBoxId,
    singleSpacingId,
    oneAndAHalfSpacingId,
    doubleSpacingId,
  };

  // The radio buttons, in the order of Alignment, Spacing and TabStop::Kind.
  static constexpr int alignmentIds[] = {alignLeftId, alignRightId, alignCenterId, justifyId};
  static constexpr int spacingIds[] = {singleSpacingId, oneAndAHalfSpacingId, doubleSpacingId};
  static constexpr int tabKindIds[] = {leftTabId, rightTabId, decimalTabId, centeredTabId};

  static constexpr int firstTabBitmapId = 26;
  static constexpr int excessiveIndentsText = 541;

  // A paragraph has at most 255 stops, three of which are its indents.
  static constexpr std::size_t maxStops = 252;

  // As the user reads them: the right indent counts from the right edge of the text, and the first line's from the left indent.
  struct Indents {
    int left = 0;
    int right = 0;
    int first = 0;
  };

  void start() override;
  void command(int id, int code) override;
  void drawItem(const DrawItem& entry) override;

  void showIndents(const TabList& tabs) const;
  void onTabBox(int code);
  void onTabKind();
  void addStop();
  void deleteStop();
  void deleteAllStops();
  void changeKind(TabStop& stop);

  // Fills the box anew from `stops_`, and gives it the focus.
  void showChangedStops();
  void fillTabBox() const;
  void enableButtons() const;

  // Returns the stop whose position is in the box, or the end of `stops_`.
  TabList::const_iterator typedStop() const;

  Indents typedIndents() const;

  // Returns whether the lines would begin on the paper, and end there behind their start.
  bool fit(const Indents& indents) const;

  void apply() const;
  TabListChange changedTabs() const;

  // Returns the width of the text to which the paragraph belongs, from whose right edge its right indent counts.
  int textWidth() const { return send(routedWindow(engine_), msg::textArea).x; }

  // Returns whether there may be selected paragraphs whose stops the dialog does not show.
  bool selectsSeveralLines() const;

  void reformatInPlace() const;

  const Window engine_;

  // The items of the tab box, in ascending order.
  TabList stops_;

  // What the dialog showed at first.
  TabList formerStops_;

  // The selected paragraphs may differ, so only what the user has chosen is applied, even if it is what the dialog showed already.
  TabListChange stopChange_;
  std::set<int> typedIndentIds_;
  bool hasChosenAlignment_ = false;
  bool hasChosenSpacing_ = false;
};

void ParagraphDialog::start() {
  checkIndex(alignmentIds, int(send(engine_, msg::alignment)));
  checkIndex(spacingIds, int(send(engine_, msg::spacing)));
  checkIndex(tabKindIds, TabStop::left);
  setDlgItemThousandths(dialog, defaultTabId, send(engine_, msg::defaultTab));

  if (send(engine_, msg::tabs, &stops_)) showIndents(stops_);
  std::erase_if(stops_, [](const TabStop& stop) { return stop.kind > TabStop::centered; });
  formerStops_ = stops_;
  fillTabBox();
}

void ParagraphDialog::showIndents(const TabList& tabs) const {
  const auto positionOf = [&](TabStop::Kind kind, int fallback) {
    const auto found = std::ranges::find(tabs, kind, &TabStop::kind);
    return found == tabs.end() ? fallback : found->position;
  };
  const int left = positionOf(TabStop::leftIndent, 0);
  setDlgItemThousandths(dialog, leftIndentId, left);
  setDlgItemThousandths(dialog, rightIndentId, textWidth() - positionOf(TabStop::rightIndent, textWidth()));
  setDlgItemThousandths(dialog, firstIndentId, positionOf(TabStop::firstIndent, left) - left);
}

void ParagraphDialog::command(int id, int code) {
  switch (id) {
    case IDOK:
      if (!typedIndentIds_.empty() && !fit(typedIndents())) {
        messageBox(dialog, resourceText(excessiveIndentsText), dialog.getWindowText(), MB_ICONEXCLAMATION);
        item(leftIndentId).setFocus();
        return;
      }
      apply();
      return dialog.endDialog(dialogAccepted);
    case tabBoxId:
      return onTabBox(code);
    case addId:
      return addStop();
    case deleteId:
      return deleteStop();
    case deleteAllId:
      return deleteAllStops();
    case alignLeftId:
    case alignRightId:
    case alignCenterId:
    case justifyId:
      hasChosenAlignment_ = true;
      return;
    case singleSpacingId:
    case oneAndAHalfSpacingId:
    case doubleSpacingId:
      hasChosenSpacing_ = true;
      return;
    case leftTabId:
    case rightTabId:
    case centeredTabId:
    case decimalTabId:
      return onTabKind();
    case defaultTabId:
      if (code == EN_KILLFOCUS) setDlgItemThousandths(dialog, id, std::abs(getDlgItemThousandths(dialog, id)));
      return;
    default:
      // A text that the dialog itself sets leaves the edit unmodified.
      if (code == EN_CHANGE && item(id).sendMessage(EM_GETMODIFY)) typedIndentIds_.insert(id);
      if (code == EN_KILLFOCUS) normalizeThousandths(dialog, id);
  }
}

void ParagraphDialog::drawItem(const DrawItem& entry) {
  if (std::size_t(entry.item) >= stops_.size()) return;
  drawBitmapAndText(entry, firstTabBitmapId + stops_[entry.item].kind, thousandthsToText(stops_[entry.item].position));
}

// ---- The tab stops

void ParagraphDialog::onTabBox(int code) {
  if (code == CBN_KILLFOCUS && !dialog.getDlgItemText(tabBoxId).empty()) normalizeThousandths(dialog, tabBoxId);
  if (code == CBN_SELCHANGE && typedStop() != stops_.end()) checkIndex(tabKindIds, typedStop()->kind);
  if (code == CBN_SELCHANGE || code == CBN_EDITCHANGE) enableButtons();
}

void ParagraphDialog::onTabKind() {
  if (typedStop() != stops_.end()) changeKind(stops_[typedStop() - stops_.begin()]);
  item(tabBoxId).setFocus();
}

// Only the paragraphs that have the stop get its new kind, unless the user has added it to all of them.
void ParagraphDialog::changeKind(TabStop& stop) {
  stop.kind = TabStop::Kind(checkedIndex(tabKindIds));
  const auto added = std::ranges::find(stopChange_.addedStops, stop.position, &TabStop::position);
  added != stopChange_.addedStops.end() ? void(added->kind = stop.kind) : stopChange_.changedKinds.push_back(stop);
}

void ParagraphDialog::addStop() {
  const TabStop stop{.position = getDlgItemThousandths(dialog, tabBoxId), .kind = TabStop::Kind(checkedIndex(tabKindIds))};
  std::erase_if(stops_, [&](const TabStop& shown) { return shown.position == stop.position; });
  if (stops_.size() >= maxStops) return messageBeep();

  stops_.insert(std::ranges::upper_bound(stops_, stop.position, {}, &TabStop::position), stop);
  stopChange_.addedStops.push_back(stop);
  normalizeThousandths(dialog, tabBoxId);
  showChangedStops();
}

void ParagraphDialog::deleteStop() {
  if (typedStop() != stops_.end()) {
    const auto isDeleted = [position = typedStop()->position](const TabStop& stop) { return stop.position == position; };
    std::erase_if(stops_, isDeleted);
    std::erase_if(stopChange_.addedStops, isDeleted);
    std::ranges::copy_if(formerStops_, std::back_inserter(stopChange_.removedStops), isDeleted);
  }
  showChangedStops();
}

void ParagraphDialog::deleteAllStops() {
  stops_.clear();
  formerStops_.clear();
  stopChange_ = {.removesAllStops = true};
  showChangedStops();
}

void ParagraphDialog::showChangedStops() {
  fillTabBox();
  item(tabBoxId).setFocus();
}

void ParagraphDialog::fillTabBox() const {
  const Window box = item(tabBoxId);
  const std::string text = box.getWindowText();
  box.sendMessage(CB_RESETCONTENT);
  for (const TabStop& stop : stops_) box.sendMessage(CB_ADDSTRING, 0, param(thousandthsToText(stop.position).c_str()));
  box.setWindowText(text);
  enableButtons();
}

void ParagraphDialog::enableButtons() const {
  const TabList::const_iterator listed = typedStop();
  const bool isListed = listed != stops_.end();
  const bool allHaveListed = isListed && (!selectsSeveralLines() || std::ranges::count(stopChange_.addedStops, *listed) > 0);
  item(addId).enableWindow(!allHaveListed && !dialog.getDlgItemText(tabBoxId).empty());
  item(deleteId).enableWindow(isListed);
  item(deleteAllId).enableWindow(!stops_.empty() || (selectsSeveralLines() && !stopChange_.removesAllStops));
}

bool ParagraphDialog::selectsSeveralLines() const {
  const LinePosition* const anchor = send(engine_, msg::anchor);
  if (!anchor) return false;

  // The next message may overwrite the place.
  const int anchorLine = anchor->line;
  return anchorLine != send(engine_, msg::caret)->line;
}

TabList::const_iterator ParagraphDialog::typedStop() const {
  const std::string text = dialog.getDlgItemText(tabBoxId);
  return text.empty() ? stops_.end() : std::ranges::find(stops_, textToThousandths(text), &TabStop::position);
}

// ---- OK

ParagraphDialog::Indents ParagraphDialog::typedIndents() const {
  return {getDlgItemThousandths(dialog, leftIndentId), getDlgItemThousandths(dialog, rightIndentId),
          getDlgItemThousandths(dialog, firstIndentId)};
}

bool ParagraphDialog::fit(const Indents& indents) const {
  const long long left = indents.left;
  const long long right = indents.right;
  const long long first = left + indents.first;

  // The text area may be as wide as the window, which says nothing about the paper. Without a printer there may be no paper.
  const int paperWidth = send(engine_, msg::paperSize).x;
  const int rightMargin = send(engine_, msg::rightBottomMargins).x;
  const int lineWidth = paperWidth - send(engine_, msg::leftTopMargins).x - rightMargin;
  if (paperWidth == 0) return true;
  return std::min(left, first) >= 0 && right >= -rightMargin && std::max(left, first) + right < lineWidth;
}

// Wrapping is off for the first changes, so that the lines are broken only once.
void ParagraphDialog::apply() const {
  const bool wraps = send(engine_, msg::wraps.isOn);
  const int defaultTab = std::min(std::abs(getDlgItemThousandths(dialog, defaultTabId)), maxTabPosition);
  const bool changesDefaultTab = defaultTab != send(engine_, msg::defaultTab);

  engine_.sendMessage(WM_SETREDRAW, 0);
  send(engine_, msg::wraps.set, false);
  if (changesDefaultTab) send(engine_, msg::setDefaultTab, defaultTab);
  if (hasChosenAlignment_) send(engine_, msg::setAlignment, Alignment(checkedIndex(alignmentIds)));
  if (hasChosenSpacing_) send(engine_, msg::setSpacing, Spacing(checkedIndex(spacingIds)));
  send(engine_, msg::wraps.set, wraps);

  // The engine does not count this change, but the program has to offer to save it.
  if (changesDefaultTab) send(engine_, msg::modified.set, true);

  if (const TabListChange change = changedTabs(); change != TabListChange{}) send(engine_, msg::changeTabs, &change);
  if (wraps && changesDefaultTab) reformatInPlace();
  engine_.sendMessage(WM_SETREDRAW, 1);
  engine_.invalidateRect();
}

TabListChange ParagraphDialog::changedTabs() const {
  const Indents indents = typedIndents();
  TabListChange change = stopChange_;
  if (typedIndentIds_.contains(leftIndentId)) change.leftIndent = indents.left;
  if (typedIndentIds_.contains(firstIndentId)) change.firstIndent = indents.first;
  if (typedIndentIds_.contains(rightIndentId)) change.rightIndent = textWidth() - indents.right;
  return change;
}

// The message alone would leave the user at the start of the document.
void ParagraphDialog::reformatInPlace() const {
  send(engine_, msg::pushView);
  send(engine_, msg::reformat);
  send(engine_, msg::popView);
}

}  // namespace

bool paragraphDialogBox(Window owner, Window engine) { return runDialog(ParagraphDialog::templateId, owner, paragraphDialogProc, &engine); }

Param paragraphDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<ParagraphDialog, Window>(dialog, message, wParam, lParam);
}

}  // namespace richtext::control
