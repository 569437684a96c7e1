#include "richtext/control/dispatch/creation.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

#include "hostapi/formats/localesettings.h"
#include "hostapi/lists/colorcode.h"
#include "hostapi/scripting/callframe.h"
#include "platform/support/cstring.h"
#include "richtext/control/dispatch/parentaudience.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/owneraudience.h"
#include "richtext/control/operations/attributes.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

// The default tab stops are half an inch or one and a half centimeters apart.
constexpr int defaultTabInInches = 500;
constexpr int defaultTabInCentimeters = 1500;

int unitOf(const RtcCreateParams& params) {
  if (params.unitsPerInch == RTC_UNIT_INCH || params.unitsPerInch == RTC_UNIT_CENTIMETER) return params.unitsPerInch;
  return vm::localeSettings().isMetric ? RTC_UNIT_CENTIMETER : RTC_UNIT_INCH;
}

DbValue initialValueOf(const Attribute& attribute, const RtcCreateParams& params) {
  const auto read = [&](auto member) -> DbValue {
    if constexpr (std::is_same_v<decltype(member), const char * RtcCreateParams::*>) {
      return std::string(platform::textOrEmpty(params.*member));
    } else {
      return attribute.isColor() ? std::int64_t(vm::colorOfCode(params.*member)) : std::int64_t(params.*member);
    }
  };
  return std::visit(read, attribute.initialValue);
}

void applyAttributes(Control& control, const RtcCreateParams& params, std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) {
    const Attribute& attribute = attributeNamed(name);
    attribute.write(control, initialValueOf(attribute, params));
  }
}

Window createEngineWindow(Window parent, const RtcCreateParams& params) {
  using namespace platform;
  unsigned style = WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | notifiesInput | keepsUndo;
  if (params.hScrollBar) style |= WS_HSCROLL;
  if (params.vScrollBar) style |= WS_VSCROLL;
  if (params.headerFooter) style |= hasPanes;
  return createWindow(
      {.className = engineClass, .style = style, .parent = parent, .id = engineId, .instance = parent.getWindowLong(GWL_HINSTANCE)});
}

// A null ends the list.
FieldNames namesIn(const char* const* list) {
  FieldNames names;
  for (; list && *list; list++) names.push_back(*list);
  return names;
}

void insertInitialText(Control& control, Pane pane, const char* rtf) {
  if (!rtf || !*rtf) return;

  pasteRtf(control, rtf, pane);
  const Routed routed(control.engine, pane);
  send(control.engine, msg::goToStart);
}

void loadInitialTexts(Control& control, const RtcCreateParams& params) {
  if (params.file && *params.file) openInitialFile(control, params.file);
  insertInitialText(control, Pane::body, params.body);
  if (!params.headerFooter) return;

  insertInitialText(control, Pane::header, params.header);
  insertInitialText(control, Pane::footer, params.footer);
}

// The texts in `params` then point into the object.
void takeSlots(RtcCreateParams& params, const vm::HostObject& object) {
  for (const Attribute& attribute : attributes()) {
    const auto slot = object.slots.find(attribute.slot);
    if (slot == object.slots.end()) continue;

    const auto store = [&]<class Member>(Member RtcCreateParams::*member) {
      if constexpr (std::is_pointer_v<Member>) {
        params.*member = std::get<std::string>(slot->second.value).c_str();
      } else {
        params.*member = Member(std::get<std::int64_t>(slot->second.value));
      }
    };
    std::visit(store, attribute.initialValue);
  }
}

}  // namespace

bool createControl(Window window, const RtcCreateParams& params) {
  const auto record = std::make_shared<Control>();
  Control& control = *record;
  control.window = window;
  control.inVantile = params.inVantile;
  control.typingPlace = TypingPlace(params.inVantile);
  control.design = params.design;
  control.keepsWrapWidth = params.keepWrapWidth;
  control.hasHScrollBar = params.hScrollBar;
  control.hasVScrollBar = params.vScrollBar;
  control.audience = params.inVantile ? makeOwnerAudience(control) : makeParentAudience(control);
  attachControl(record);

  control.engine = createEngineWindow(window, params);
  send(control.engine, msg::setOrigin, /*repaints=*/true, {textMargin, 0});
  if (params.inVantile) Fields(control.engine).setRowFields(namesIn(params.rowFields));
  const int unit = unitOf(params);
  send(control.engine, msg::setUnits, unit);
  if (!params.inVantile && !params.design) {
    applyAttributes(control, params, {"DocumentName"});
    control.printSettings.margins = marginsOf(params);
  }
  applyAttributes(control, params, {"ToolBar", "RulerBar", "TabBar"});
  layOutChildren(control);
  applyAttributes(
      control, params,
      {"WordWrap", "PictureFrame", "TabsVisible", "ReturnsVisible", "SpacesVisible", "BackColor", "UndoDepth", "PopMenu", "Pointer"});

  setMarginsOfNewText(control);
  loadInitialTexts(control, params);
  send(control.engine, msg::setDefaultTab, unit == RTC_UNIT_INCH ? defaultTabInInches : defaultTabInCentimeters);
  send(control.engine, msg::showsThumbTip.set, false);
  send(control.engine, msg::fontsAsDescribed.set, true);
  fitTextToWindow(control);

  // The color turns InputFieldsVisible on, so it comes first.
  applyAttributes(control, params, {"InputFieldBackColor", "InputFieldsVisible", "InputFieldNamesVisible", "DisplayOnly", "Modified"});
  refreshBars(control);
  control.isCreated = true;
  return control.engine.isWindow();
}

}  // namespace richtext::control

using namespace richtext::control;

VnWindow rtcCreateWindow(const RtcCreateParams* params, void* object, uint32_t style, int x, int y, int width, int height, VnWindow parent,
                         int id) {
  auto* const hostObject = static_cast<vm::HostObject*>(object);
  if (hostObject && hostObject->kind != VMO_RICHTEXT) return 0;

  // The owner may set further attributes on the object during an event, so the texts are taken from a copy.
  const vm::HostObject settings = hostObject ? *hostObject : vm::HostObject{};
  RtcCreateParams merged = params ? *params : RtcCreateParams{};
  merged.inVantile = 0;
  merged.rowFields = nullptr;
  takeSlots(merged, settings);

  const platform::Window window = platform::createWindow({.className = RTC_WINDOW_CLASS,
                                                          .style = style | platform::WS_CLIPCHILDREN,
                                                          .x = x,
                                                          .y = y,
                                                          .width = width,
                                                          .height = height,
                                                          .parent = platform::Window(parent),
                                                          .id = id,
                                                          .parameter = platform::param(&merged)});
  if (hostObject && window) hostObject->window = window.id();
  return window.id();
}
