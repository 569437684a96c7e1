#include "vantile/window/embedded/controllink.h"

#include <limits>
#include <memory>
#include <optional>
#include <utility>

#include "include/kqrtc80.h"
#include "platform/window/input.h"
#include "vantile/children/lists.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/typingwindow.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/windowmessage.h"

namespace vn {
namespace {

struct ControlLink {
  bool isAsking = false;

  // Every ChangeByControl holds a copy.
  std::shared_ptr<const void> changeToken = std::make_shared<char>();

  std::shared_ptr<RowsListener> listener{};
};

class ControlRowsListener : public RowsListener, public TypingWindow {
 public:
  explicit ControlRowsListener(Window window) : window_(window) {}

  void retrieveStarting() override { fillLists(); }

  void rowsReplaced() override {
    if (isListening()) showFirstRow();
  }

  void rowsAppended() override { showRowAgain(); }

  void cellChanged(long row, int column) override {
    // What somebody is typing into this item, or has typed there before, must not replace the newer value later.
    if (isListening()) discardTypedText(row, column, {});
    showRowAgain();
  }

  void changesAccepted() override { showRowAgain(); }

  void rowInserted(long row) override {
    if (window_.sendMessage(VNM_ROWCOUNT) == 1) fillLists();
    followRow(row < currentRow() ? currentRow() + 1 : currentRow());
  }

  void rowsMoved(const RowMapping& mapping) override {
    const std::optional<long> index = currentRow() > 0 ? mapping.newIndexOf(currentRow() - 1) : std::nullopt;
    if (index) {
      followRow(*index + 1);
    } else if (isListening()) {
      showFirstRow();
    }
  }

  void rowRemoved(long row) override {
    const bool isShown = isListening() && row + 1 == currentRow();
    if (!isShown) return followRow(row + 1 < currentRow() ? currentRow() - 1 : currentRow());

    window_.sendMessage(VNM_RESTORETEXT);
    window_.sendMessage(VNM_SCROLLTOROW, 0, currentRow());
  }

  // Until all rows have come, the fields show a row that the retrieve has discarded.
  bool awaitsFirstCell() const override { return isWithin(platform::getFocus(), window_); }

  void discardTypedText(long row, int column, Window otherWindow) override {
    const bool isEdited = window_ != otherWindow && row + 1 == currentRow() && window_.sendMessage(VNM_GETCOLUMN) == column;
    if (isEdited) window_.sendMessage(VNM_RESTORETEXT);
  }

  bool acceptText() override { return window_.sendMessage(VNM_ACCEPTTEXT) >= 0 || !window_.isWindow(); }

  // The control has one request for both.
  bool acceptTypedText() override { return acceptText(); }

  long rowsThatFit() const override {
    const VnInstance* const vantile = instanceOf(window_);
    const bool needsAllRows = vantile && displayNeedsAllRows(*vantile);
    return needsAllRows ? std::numeric_limits<long>::max() : window_.sendMessage(RTCM_ROWSTHATFIT);
  }

 private:
  bool isListening() const {
    VnInstance* const vantile = instanceOf(window_);
    return vantile && vantile->state.get<ControlLink>().changeToken.use_count() == 1;
  }

  // It counts from 1.
  long currentRow() const { return window_.sendMessage(RTCM_GETROW); }

  // The lists of drop-down columns are retrieved before the fields show or take a text of theirs.
  void fillLists() const {
    enterVantile(window_, [](VnInstance& vantile) { prepareLookups(vantile); });
  }

  bool hasRows() const { return window_.sendMessage(VNM_ROWCOUNT) > 0; }

  void showFirstRow() const {
    window_.sendMessage(VNM_RESTORETEXT);
    if (hasRows()) {
      window_.sendMessage(RTCM_BINDROWS);
    } else if (currentRow() > 0) {
      window_.sendMessage(VNM_SCROLLTOROW);
    }
  }

  void showRowAgain() const { followRow(currentRow()); }

  // `row` is the number that the current row has now. The text that is being typed there stays.
  void followRow(long row) const {
    if (!isListening()) return;

    if (currentRow() == 0 || !hasRows()) {
      showFirstRow();
    } else {
      window_.sendMessage(RTCM_ROWCHANGED, currentRow(), row);
    }
  }

  Window window_;
};

}  // namespace

Param askControl(VnInstance& vantile, unsigned message, Param wParam, Param lParam) {
  const bool wasAsking = std::exchange(vantile.state.get<ControlLink>().isAsking, true);
  const Param result = sendToWindow(vantile, message, wParam, lParam);
  vantile.state.get<ControlLink>().isAsking = wasAsking;
  return result;
}

bool isAskingControl(VnInstance& vantile) { return vantile.state.get<ControlLink>().isAsking; }

void makeControlFollowRows(VnInstance& vantile) {
  ControlLink& link = vantile.state.get<ControlLink>();
  link.listener = std::make_shared<ControlRowsListener>(windowOf(vantile));
  viewOf(vantile).setListener(link.listener);
}

ChangeByControl::ChangeByControl(VnInstance& vantile) : token_(vantile.state.get<ControlLink>().changeToken) {}

}  // namespace vn
