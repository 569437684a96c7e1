#include "richtext/control/operations/preview.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "richtext/control/audience.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

struct OpenPreview {
  // The bars that it has replaced.
  std::vector<Bar> bars{};

  // The margins that were set for the control, and those with which the preview shows the pages unless the user changes them.
  PaperMargins pageMargins{};
  Margins shownMargins{};

  std::shared_ptr<const DocumentOrientation> orientation{};
};

// Returns nullopt while no preview is open.
std::optional<OpenPreview>& openPreviewOf(Control& control) { return control.state<std::optional<OpenPreview>>(); }

void showWithMargins(const Control& control, OpenPreview& preview, const PaperMargins& margins) {
  send(control.engine, msg::layOutForPaper, &margins);
  preview.pageMargins = margins;
  preview.shownMargins = engineMargins(control);
}

void openPreview(Control& control) {
  const FieldWatch watch(control);
  if (!closeFieldEdit(control)) return;

  send(control.engine, msg::split, false);
  send(control.engine, msg::routeTo, Pane::body);
  OpenPreview preview{.orientation = std::make_shared<const DocumentOrientation>(control)};
  showWithMargins(control, preview, control.audience->pageMargins());
  for (const Bar bar : {Bar::iconBar, Bar::ruler, Bar::tabBar}) {
    if (barWindow(control, bar)) preview.bars.push_back(bar);
    showBar(control, bar, false);
  }

  // The preview shows the page of the caret, and begins with the first.
  send(control.engine, msg::goToStart);
  send(control.engine, msg::paginate, nullptr);
  send(control.engine, msg::togglePreview);
  openPreviewOf(control) = std::move(preview);
}

// Returns the margins that the user has changed in the preview.
PaperMargins changedMargins(const Control& control, const OpenPreview& preview) {
  constexpr int Margins::*sides[] = {&Margins::left, &Margins::right, &Margins::top, &Margins::bottom};
  const Margins now = engineMargins(control);
  PaperMargins changed;
  for (std::size_t index = 0; index < std::size(sides); index++) {
    if (now.*sides[index] != preview.shownMargins.*sides[index]) changed.*paperSides[index] = now.*sides[index];
  }
  return changed;
}

// Puts back what openPreview has replaced, once the engine has left its preview. Returns whether that was due.
bool restoreAfterPreview(Control& control) {
  std::optional<OpenPreview>& open = openPreviewOf(control);
  if (!open || !control.exists() || send(control.engine, msg::isPreviewing)) return false;

  const OpenPreview preview = *std::exchange(open, std::nullopt);
  const Routed routed(control.engine, Pane::body);
  const PaperMargins changed = changedMargins(control, preview);
  if (changed != PaperMargins{}) control.audience->setPageMargins(changed);
  for (const Bar bar : preview.bars) showBar(control, bar, true);
  send(control.engine, msg::layOutForPaper, nullptr);
  fitTextIfDeferred(control);
  return true;
}

// The user can close the preview without the control's help. The engine then takes the focus.
void noticeClosedPreview(Control& control) {
  if (restoreAfterPreview(control)) control.audience->previewChanged(false);
}

const ListenerTable previewListeners{
    {Notification::focusGained, noticeClosedPreview},

    // Each pane notifies only what changes at its own caret, and the user may have come from another pane. This follows the row above it,
    // which brings back the bars that the preview has replaced.
    {Notification::focusGained, refreshBars},
};

}  // namespace

void showPreview(Control& control, bool shows) {
  if (send(control.engine, msg::isPreviewing) != shows) shows ? openPreview(control) : void(send(control.engine, msg::togglePreview));
  restoreAfterPreview(control);
  control.audience->previewChanged(send(control.engine, msg::isPreviewing));
}

void followPageMargins(Control& control) {
  std::optional<OpenPreview>& preview = openPreviewOf(control);
  if (!preview) return updateMarginsOfText(control);

  const PaperMargins wanted = control.audience->pageMargins();
  if (preview->pageMargins != wanted) showWithMargins(control, *preview, wanted);
}

bool hasBar(Control& control, Bar bar) {
  const std::optional<OpenPreview>& preview = openPreviewOf(control);
  return preview ? std::ranges::find(preview->bars, bar) != preview->bars.end() : bool(barWindow(control, bar));
}

void setBar(Control& control, Bar bar, bool shows) {
  std::optional<OpenPreview>& preview = openPreviewOf(control);
  if (!preview) return showBar(control, bar, shows);

  std::erase(preview->bars, bar);
  if (shows) preview->bars.push_back(bar);
}

void showHeaderAndFooter(Control& control, bool shows) {
  const Panes panes = panesOf(control);
  if (!panes.header) return;

  if (send(control.engine, msg::isPreviewing)) showPreview(control, false);
  send(control.engine, msg::split, shows);
  for (const Window pane : {panes.header, panes.footer}) send(pane, msg::setTextWidth, 0);
}

}  // namespace richtext::control
