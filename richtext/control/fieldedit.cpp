#include "richtext/control/fieldedit.h"

#include "richtext/control/panes.h"

namespace richtext::control {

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
  if (hasEnded) control.typingPlace.functionRemovesPlace();
  return hasEnded;
}

FieldWatch::FieldWatch(Control& control)
    : control_(control),
      pane_(send(control.engine, msg::route)),
      runType_(send(control.engine, msg::runType)),
      wasEditing_(paneInFieldEdit(control)),
      refusedKeys_(control.typingPlace.refusesKeys()) {
  if (wasEditing_ || runType_ >= firstFieldId) control.typingPlace.functionRemovesPlace();
}

FieldWatch::~FieldWatch() {
  const Routed routed(control_.engine, pane_);
  const bool isAsBefore = send(control_.engine, msg::runType) == runType_ && paneInFieldEdit(control_).has_value() == wasEditing_;
  if (isAsBefore) control_.typingPlace.functionRestoresPlace(refusedKeys_);
}

FieldEditPause::FieldEditPause(Control& control, bool stores) : watch_(control) {
  const Panes panes = panesOf(control);
  for (const Window pane : {control.engine, panes.header, panes.footer}) {
    if (send(pane, msg::suspendFieldEdit, stores)) pane_ = pane;
  }
}

}  // namespace richtext::control
