#include "richtext/control/control.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/library.h"
#include "platform/window/input.h"

namespace richtext::control {
namespace {

// The value of this window property is the address of a shared_ptr<Control>, which the window owns.
constexpr std::string_view recordProperty = "RTC";

std::shared_ptr<Control>* recordOf(Window window) { return unpack<std::shared_ptr<Control>*>(window.getProp(recordProperty)); }

}  // namespace

std::shared_ptr<Control> controlOf(Window window) {
  const std::shared_ptr<Control>* const record = recordOf(window);
  return record ? *record : nullptr;
}

void attachControl(const std::shared_ptr<Control>& control) {
  control->window.setProp(recordProperty, platform::param(new std::shared_ptr<Control>(control)));
}

void detachControl(Window window) {
  const std::unique_ptr<std::shared_ptr<Control>> record(recordOf(window));
  window.setProp(recordProperty, 0);

  // The window of a Vantile may live on with another Vantile, which an operation that is still running must not reach.
  if (record) (*record)->window = {};
}

Panes panesOf(const Control& control) {
  Panes panes;
  send(control.engine, msg::panes, &panes);
  return panes;
}

Window activePaneWindow(const Control& control) { return routedWindow(control.engine); }

std::optional<Pane> paneInFieldEdit(const Control& control) {
  if (send(control.engine, msg::isEditingField)) return Pane::body;

  const Panes panes = panesOf(control);
  if (send(panes.header, msg::isEditingField)) return Pane::header;
  return send(panes.footer, msg::isEditingField) ? std::optional(Pane::footer) : std::nullopt;
}

bool closeFieldEdit(Control& control) {
  const std::optional<Pane> pane = paneInFieldEdit(control);
  if (!pane) return true;

  // The owner may choose another pane while the edit ends, so the route is touched only if it has to be.
  std::optional<Routed> routed;
  if (send(control.engine, msg::route) != *pane) routed.emplace(control.engine, *pane);
  const bool hasEnded = send(control.engine, msg::endFieldEdit, true);
  if (hasEnded) control.typingPlace.functionTakesAway();
  return hasEnded;
}

FieldWatch::FieldWatch(Control& control)
    : control_(control),
      pane_(send(control.engine, msg::route)),
      runType_(send(control.engine, msg::runType)),
      wasEditing_(paneInFieldEdit(control)),
      refusedKeys_(control.typingPlace.refusesKeys()) {
  if (wasEditing_ || runType_ >= firstFieldId) control.typingPlace.functionTakesAway();
}

FieldWatch::~FieldWatch() {
  const Routed routed(control_.engine, pane_);
  const bool isAsBefore = send(control_.engine, msg::runType) == runType_ && paneInFieldEdit(control_).has_value() == wasEditing_;
  if (isAsBefore) control_.typingPlace.functionGivesBack(refusedKeys_);
}

FieldEditPause::FieldEditPause(Control& control, bool stores) : watch_(control) {
  const Panes panes = panesOf(control);
  for (const Window pane : {control.engine, panes.header, panes.footer}) {
    if (send(pane, msg::suspendFieldEdit, stores)) pane_ = pane;
  }
}

void focusText(const Control& control) {
  const Window pane = activePaneWindow(control);
  const Routed unchanged(control.engine, send(control.engine, msg::route));
  (pane.isWindowVisible() ? pane : control.engine).setFocus();
}

void routeToShownPane(const Control& control) {
  const Panes panes = panesOf(control);
  const Window focus = platform::getFocus();
  const bool isInFooter = focus == panes.footer || (focus != panes.header && send(control.engine, msg::route) == Pane::footer);
  send(control.engine, msg::routeTo, !panes.header.isWindowVisible() ? Pane::body : isInFooter ? Pane::footer : Pane::header);
}

Margins marginsFrom(const PaperMargins& set, const Margins& otherwise) {
  return {.left = set.left.value_or(otherwise.left),
          .right = set.right.value_or(otherwise.right),
          .top = set.top.value_or(otherwise.top),
          .bottom = set.bottom.value_or(otherwise.bottom)};
}

std::string loadText(unsigned id) { return platform::Library::loadLibrary("kqrtc80")->loadString(id); }

RedrawPause::RedrawPause(Window engine) : engine_(engine), pane_(send(engine, msg::route)) {
  engine_.sendMessage(platform::WM_SETREDRAW, 0);
}

RedrawPause::~RedrawPause() {
  const Routed routed(engine_, pane_);
  engine_.sendMessage(platform::WM_SETREDRAW, 1);
}

}  // namespace richtext::control
