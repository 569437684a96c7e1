#include "richtext/control/operations/designer.h"

#include <optional>
#include <string>

#include "richtext/control/events.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/selection.h"

namespace richtext::control {
namespace {

enum StatusText : unsigned { columnStatus = 533, pictureStatus, allSelectedStatus, nothingSelectedStatus, textSelectedStatus };

struct DesignState {
  std::optional<Designer> designer{};
  RtcClickInfo click{};
};

Window designWindowOf(const Control& control) { return control.window.getParent().getParent(); }

void showDesignStatus(const Control& control, const std::string& text) {
  designWindowOf(control).sendMessage(RTC_DESIGN_STATUS, 0, pack(text.c_str()));
}

bool isOnPicture(const Control& control) { return send(control.engine, msg::runType) == pictureRun; }

RtcClickInfo describeClick(const Control& control) {
  FontDescription description;
  send(control.engine, msg::printerFont, indexAtCaret, &description);
  const LinePosition caret = caretOf(control);

  RtcClickInfo click{};
  click.window = control.window.id();
  click.column = caret.column;
  click.line = caret.line;
  click.pointSize = description.size / quartersPerPoint;
  click.style = send(control.engine, msg::style);
  description.font.faceName.copy(click.faceName, sizeof click.faceName - 1);
  click.isInField = Fields(control.engine).idAtCaret().has_value();
  click.backColor = click.isInField ? send(control.engine, msg::fieldColor) : control.backColor;
  click.textColorIndex = send(control.engine, msg::colorIndex);
  click.alignment = int(send(control.engine, msg::alignment));
  return click;
}

std::string statusAfterClick(const Control& control) {
  if (const std::optional<std::string> field = Fields(control.engine).atCaret()) return loadText(columnStatus) + *field;
  if (isOnPicture(control)) return loadText(pictureStatus);
  return loadText(selectedLength(control) > 0 ? textSelectedStatus : nothingSelectedStatus);
}

// A picture keeps the focus, so that the user can go on to resize it.
void reportClick(Control& control) {
  markDesignChanged(control);
  RtcClickInfo& click = control.state<DesignState>().click;
  click = describeClick(control);
  control.window.setProp(RTC_CLICK_PROPERTY, pack(&click));

  showDesignStatus(control, statusAfterClick(control));
  designWindowOf(control).sendMessage(platform::WM_COMMAND, platform::makeParam(RTC_DESIGN_CLICKID, RTC_DESIGN_CLICKED),
                                      control.window.id());
  if (const Window window = designWindowOf(control); window && !isOnPicture(control)) window.setFocus();
}

void reportActivatedField(Control& control) {
  const std::optional<std::string> name = Fields(control.engine).atCaret();
  sendEvent(control, RTCE_INPUTFIELDSELECTED, {name ? pack(name->c_str()) : 0});
}

}  // namespace

Designer::Designer(const RtcDesign& design)
    : design_{platform::Library::loadLibrary("kqvnp80"), design.context},
      system_{platform::Library::loadLibrary("kqsys80"), design.helpContext} {}

const Designer* designerOf(Control& control) {
  if (!control.design || !control.exists()) return nullptr;

  std::optional<Designer>& designer = control.state<DesignState>().designer;
  if (!designer) designer.emplace(*control.design);
  return designer->isComplete() ? &*designer : nullptr;
}

void markDesignChanged(Control& control) {
  if (const Designer* const designer = designerOf(control)) designer->setNeedSave();
}

void redoDesignView(Control& control) {
  if (const Designer* const designer = designerOf(control)) designer->redoView();
}

void reportAllSelected(Control& control) {
  if (control.design) showDesignStatus(control, loadText(allSelectedStatus));
}

void reportSelection(Control& control) {
  if (control.design) showDesignStatus(control, loadText(send(control.engine, msg::canCopy) ? textSelectedStatus : nothingSelectedStatus));
}

bool handleInDesign(Control& control, Notification notification) {
  if (!control.design) return false;

  switch (notification) {
    case Notification::leftUp:
      reportClick(control);
      return true;
    case Notification::rightUp:
      if (const Window window = designWindowOf(control)) window.setFocus();
      return true;
    case Notification::fieldActivated:
      reportActivatedField(control);
      return true;
    case Notification::objectResized:
      redoDesignView(control);
      return true;
    default:
      return false;
  }
}

}  // namespace richtext::control
