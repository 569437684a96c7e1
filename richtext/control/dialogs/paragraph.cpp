#include "richtext/control/dialogs/paragraph.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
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

  void start() override;
  void command(int id, int code) override;
  void drawItem(const DrawItem& entry) override;

  void showIndents(const TabList& tabs) const;
  void onTabBox(int code);
  void onTabKind();
  void addStop();
  void deleteStop();

  // Fills the box anew from `stops_`, and gives it the focus.
  void showChangedStops();
  void fillTabBox() const;
  void enableButtons() const;

  // A text that the dialog itself sets leaves the edit unmodified.
  bool isTyped(int id, int code) const { return code == EN_CHANGE && item(id).sendMessage(EM_GETMODIFY) != 0; }

  // Returns the stop whose position is in the box, or the end of `stops_`.
  TabList::const_iterator typedStop() const;

  bool indentsFit() const;

  // Returns the width of the text to which the paragraph belongs, from whose right edge its right indent counts.
  int textWidth() const { return send(routedWindow(engine_), msg::textArea).x; }

  void apply() const;
  void reformatInPlace() const;
  TabList indentsAndStops() const;

  const Window engine_;

  // The items of the tab box, in ascending order.
  TabList stops_;

  // The selected paragraphs may differ, so only what the user has touched is applied.
  bool hasTouchedAlignment_ = false;
  bool hasTouchedSpacing_ = false;
  bool hasTouchedTabs_ = false;
  bool hasTouchedDefaultTab_ = false;
};

void ParagraphDialog::start() {
  checkIndex(alignmentIds, int(send(engine_, msg::alignment)));
  checkIndex(spacingIds, int(send(engine_, msg::spacing)));
  checkIndex(tabKindIds, TabStop::left);
  setDlgItemThousandths(dialog, defaultTabId, send(engine_, msg::defaultTab));

  if (send(engine_, msg::tabs, &stops_)) showIndents(stops_);
  std::erase_if(stops_, [](const TabStop& stop) { return stop.kind > TabStop::centered; });
  fillTabBox();
}

// The right indent is shown from the right edge of the text, and the first line's from the left indent.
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
      if (hasTouchedTabs_ && !indentsFit()) {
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
      stops_.clear();
      return showChangedStops();
    case alignLeftId:
    case alignRightId:
    case alignCenterId:
    case justifyId:
      hasTouchedAlignment_ = true;
      return;
    case singleSpacingId:
    case oneAndAHalfSpacingId:
    case doubleSpacingId:
      hasTouchedSpacing_ = true;
      return;
    case leftTabId:
    case rightTabId:
    case centeredTabId:
    case decimalTabId:
      return onTabKind();
    case defaultTabId:
      hasTouchedDefaultTab_ |= isTyped(id, code);
      if (code == EN_KILLFOCUS) setDlgItemThousandths(dialog, id, std::abs(getDlgItemThousandths(dialog, id)));
      return;
    default:
      hasTouchedTabs_ |= isTyped(id, code);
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
  if (selected < stops_.size()) {
    stops_[selected].kind = TabStop::Kind(checkedIndex(tabKindIds));
    hasTouchedTabs_ = true;
  }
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

void ParagraphDialog::showChangedStops() {
  hasTouchedTabs_ = true;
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

bool ParagraphDialog::indentsFit() const {
  const int left = getDlgItemThousandths(dialog, leftIndentId);
  return indentsFitOnPaper(engine_, left, left + getDlgItemThousandths(dialog, firstIndentId),
                           getDlgItemThousandths(dialog, rightIndentId));
}

// Wrapping is off for the first changes, so that the lines are broken only once.
void ParagraphDialog::apply() const {
  const bool wraps = send(engine_, msg::wraps.isOn);
  const int defaultTab = std::min(std::abs(getDlgItemThousandths(dialog, defaultTabId)), maxTabPosition);

  engine_.sendMessage(WM_SETREDRAW, 0);
  send(engine_, msg::wraps.set, false);
  if (hasTouchedDefaultTab_) send(engine_, msg::setDefaultTab, defaultTab);
  if (hasTouchedAlignment_) send(engine_, msg::setAlignment, Alignment(checkedIndex(alignmentIds)));
  if (hasTouchedSpacing_) send(engine_, msg::setSpacing, Spacing(checkedIndex(spacingIds)));
  send(engine_, msg::wraps.set, wraps);

  // The engine does not count this change, but the program has to offer to save it.
  if (hasTouchedDefaultTab_) send(engine_, msg::modified.set, true);

  if (hasTouchedTabs_) {
    const TabList tabs = indentsAndStops();
    send(engine_, msg::setTabs, &tabs);
  }
  if (wraps && hasTouchedDefaultTab_) reformatInPlace();
  engine_.sendMessage(WM_SETREDRAW, 1);
  engine_.invalidateRect();
}

// The message alone would leave the user at the start of the document.
void ParagraphDialog::reformatInPlace() const {
  send(engine_, msg::pushView);
  send(engine_, msg::reformat);
  send(engine_, msg::popView);
}

// A paragraph without indents of its own follows the width of the text area.
TabList ParagraphDialog::indentsAndStops() const {
  const int left = getDlgItemThousandths(dialog, leftIndentId);
  const int right = getDlgItemThousandths(dialog, rightIndentId);
  const int first = getDlgItemThousandths(dialog, firstIndentId);
  if (left == 0 && right == 0 && first == 0) return stops_;

  TabList tabs{{.position = left, .kind = TabStop::leftIndent},
               {.position = left + first, .kind = TabStop::firstIndent},
               {.position = textWidth() - right, .kind = TabStop::rightIndent}};
  tabs.insert(tabs.end(), stops_.begin(), stops_.end());
  return tabs;
}

}  // namespace

// The text area may be as wide as the window, which says nothing about the paper. Without a printer there may be no paper.
bool indentsFitOnPaper(Window engine, int left, int first, int right) {
  const int paperWidth = send(engine, msg::paperSize).x;
  const int rightMargin = send(engine, msg::rightBottomMargins).x;
  const int lineWidth = paperWidth - send(engine, msg::leftTopMargins).x - rightMargin;
  return paperWidth == 0 || (std::min(left, first) >= 0 && right >= -rightMargin && std::max(left, first) + right < lineWidth);
}

bool paragraphDialogBox(Window owner, Window engine) { return runDialog(ParagraphDialog::templateId, owner, paragraphDialogProc, &engine); }

Param paragraphDialogProc(Dialog dialog, unsigned message, Param wParam, Param lParam) {
  return recordDialogProc<ParagraphDialog, Window>(dialog, message, wParam, lParam);
}

}  // namespace richtext::control
