#include "richtext/control/dialogs/paragraph.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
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

    bool operator==(const Indents&) const = default;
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

  // Fills the box anew from `stops_`, and gives it the focus.
  void showChangedStops();
  void fillTabBox() const;
  void enableButtons() const;

  // Returns the stop whose position is in the box, or the end of `stops_`.
  TabList::const_iterator typedStop() const;

  Indents typedIndents() const;

  // Returns whether the lines would begin on the paper, and end there behind their start.
  bool fit(const Indents& indents) const;

  // The selected paragraphs may differ, so these leave alone what the user has not changed.
  void apply() const;
  TabListChange changedTabs() const;

  void reformatInPlace() const;

  const Window engine_;

  // The items of the tab box, in ascending order.
  TabList stops_;

  // What the dialog showed at first.
  Indents formerIndents_;
  TabList formerStops_;

  bool hasChosenAlignment_ = false;
  bool hasChosenSpacing_ = false;
  bool hasDeletedAllStops_ = false;
};

void ParagraphDialog::start() {
  checkIndex(alignmentIds, int(send(engine_, msg::alignment)));
  checkIndex(spacingIds, int(send(engine_, msg::spacing)));
  checkIndex(tabKindIds, TabStop::left);
  setDlgItemThousandths(dialog, defaultTabId, send(engine_, msg::defaultTab));

  if (send(engine_, msg::tabs, &stops_)) showIndents(stops_);
  std::erase_if(stops_, [](const TabStop& stop) { return stop.kind > TabStop::centered; });
  formerStops_ = stops_;
  formerIndents_ = typedIndents();
  fillTabBox();
}

void ParagraphDialog::showIndents(const TabList& tabs) const {
  const auto positionOf = [&](TabStop::Kind kind, int fallback) {
    const auto found = std::ranges::find(tabs, kind, &TabStop::kind);
    return found == tabs.end() ? fallback : found->position;
  };
  const int textWidth = send(engine_, msg::textArea).x;
  const int left = positionOf(TabStop::leftIndent, 0);
  setDlgItemThousandths(dialog, leftIndentId, left);
  setDlgItemThousandths(dialog, rightIndentId, textWidth - positionOf(TabStop::rightIndent, textWidth));
  setDlgItemThousandths(dialog, firstIndentId, positionOf(TabStop::firstIndent, left) - left);
}

void ParagraphDialog::command(int id, int code) {
  switch (id) {
    case IDOK:
      if (typedIndents() != formerIndents_ && !fit(typedIndents())) {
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
  const std::size_t selected = item(tabBoxId).sendMessage(CB_GETCURSEL);
  if (selected < stops_.size()) stops_[selected].kind = TabStop::Kind(checkedIndex(tabKindIds));
  item(tabBoxId).setFocus();
}

void ParagraphDialog::addStop() {
  if (stops_.size() >= maxStops) return messageBeep();

  const TabStop stop{.position = getDlgItemThousandths(dialog, tabBoxId), .kind = TabStop::Kind(checkedIndex(tabKindIds))};
  stops_.insert(std::ranges::upper_bound(stops_, stop.position, {}, &TabStop::position), stop);
  normalizeThousandths(dialog, tabBoxId);
  showChangedStops();
}

void ParagraphDialog::deleteStop() {
  if (typedStop() != stops_.end()) stops_.erase(typedStop());
  showChangedStops();
}

// This concerns all selected paragraphs, whose stops may not be in the list.
void ParagraphDialog::deleteAllStops() {
  hasDeletedAllStops_ = true;
  formerStops_.clear();
  stops_.clear();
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
  const bool isListed = typedStop() != stops_.end();
  item(addId).enableWindow(!isListed && !dialog.getDlgItemText(tabBoxId).empty());
  item(deleteId).enableWindow(isListed);
  item(deleteAllId).enableWindow(!stops_.empty());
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

  // The engine does not count these changes, but the program has to offer to save them.
  if (changesDefaultTab || hasChosenAlignment_ || hasChosenSpacing_) send(engine_, msg::modified.set, true);

  if (const TabListChange change = changedTabs(); change != TabListChange{}) send(engine_, msg::changeTabs, &change);
  if (wraps && changesDefaultTab) reformatInPlace();
  engine_.sendMessage(WM_SETREDRAW, 1);
  engine_.invalidateRect();
}

TabListChange ParagraphDialog::changedTabs() const {
  const Indents indents = typedIndents();
  TabListChange change{.removesAllStops = hasDeletedAllStops_};
  if (indents.left != formerIndents_.left) change.leftIndent = indents.left;
  if (indents.first != formerIndents_.first) change.firstIndent = indents.first;
  if (indents.right != formerIndents_.right) change.rightIndent = send(engine_, msg::textArea).x - indents.right;

  const auto copyMissing = [](const TabList& from, const TabList& other, TabList& missing) {
    std::ranges::copy_if(from, std::back_inserter(missing), [&](const TabStop& stop) { return std::ranges::count(other, stop) == 0; });
  };
  copyMissing(formerStops_, stops_, change.removedStops);
  copyMissing(stops_, formerStops_, change.addedStops);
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
