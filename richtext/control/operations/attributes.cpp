#include "richtext/control/operations/attributes.h"

#include <algorithm>
#include <cstddef>
#include <stdexcept>

#include "hostapi/lists/colorcode.h"
#include "mbcs/mbcs.h"
#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/pointer.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/panes.h"
#include "richtext/control/tools/iconbar.h"

namespace richtext::control {
namespace {

using vm::HostType;
using CreateMember = Attribute::CreateMember;

constexpr int noSlot = 0;
constexpr int noId = 0;
constexpr std::size_t maxAttributeTextLength = 255;

int numberIn(const DbValue& value) { return int(std::get<std::int64_t>(value)); }

DbValue asValue(std::int64_t number) { return number; }

DbValue asTextValue(std::string_view text) {
  return std::string(text.size() > maxAttributeTextLength ? text.substr(0, mbcs::charStart(text, maxAttributeTextLength)) : text);
}

void setBackColor(Control& control, const DbValue& color) {
  control.backColor = Color(numberIn(color));
  control.engine.invalidateRect();
  send(control.engine, msg::repaintPanes);
  control.engine.updateWindow();
}

void setFieldBackColor(Control& control, const DbValue& color) {
  send(control.engine, msg::setFieldColor, Color(numberIn(color)));
  send(control.engine, msg::shadesFields.set, true);
}

// The text that the user is typing into a field would be lost.
void setDisplayOnly(Control& control, const DbValue& isOn) {
  if (numberIn(isOn)) closeFieldEdit(control);
  control.isDisplayOnly = numberIn(isOn);
  send(control.engine, msg::readOnly.set, control.isDisplayOnly);
}

void setReturnsVisible(Control& control, const DbValue& isOn) {
  send(control.engine, msg::showsMarks.set, numberIn(isOn) != 0);
  send(barWindow(control, Bar::iconBar), iconbar::showsMarks.set, numberIn(isOn) != 0);
}

// Only the body clears the flags of the other panes too.
void setModified(Control& control, const DbValue& isOn) {
  const Routed routed(control.engine, Pane::body);
  send(control.engine, msg::modified.set, numberIn(isOn) != 0);
}

void setWordWrap(Control& control, const DbValue& isOn) {
  send(control.engine, msg::wraps.set, numberIn(isOn) != 0);
  fitTextIfDeferred(control);
}

bool isUnit(const DbValue& unit) { return numberIn(unit) == RTC_UNIT_INCH || numberIn(unit) == RTC_UNIT_CENTIMETER; }

void setUnit(Control& control, const DbValue& unit) {
  send(control.engine, msg::setUnits, numberIn(unit));
  refreshBars(control);
  control.audience->unitChanged(send(control.engine, msg::units));
}

void restyleScrollBar(Window engine, unsigned styleBit, bool shows) {
  using namespace platform;
  const Param style = engine.getWindowLong(GWL_STYLE);
  engine.setWindowLong(GWL_STYLE, shows ? style | styleBit : style & ~Param(styleBit));
  engine.setWindowPos(0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

// These make the rows of attributes that differ only in what they refer to.

template <const Switch& option>
void setEngineSwitch(Control& control, const DbValue& isOn) {
  send(control.engine, option.set, numberIn(isOn) != 0);
}

template <const Switch& option, auto set = &setEngineSwitch<option>>
constexpr Attribute engineSwitch(std::string_view name, int slot, int id, CreateMember member) {
  return {name, HostType::boolean, slot, id, member, [](Control& control) { return asValue(send(control.engine, option.isOn)); }, set};
}

template <Bar bar>
constexpr Attribute barSwitch(std::string_view name, int slot, int id, CreateMember member) {
  return {name,
          HostType::boolean,
          slot,
          id,
          member,
          [](Control& control) { return asValue(hasBar(control, bar)); },
          [](Control& control, const DbValue& isOn) { setBar(control, bar, numberIn(isOn) != 0); }};
}

template <bool Control::*flag, unsigned styleBit>
constexpr Attribute scrollBarSwitch(std::string_view name, int slot, CreateMember member) {
  return {name,
          HostType::boolean,
          slot,
          noId,
          member,
          [](Control& control) { return asValue(control.*flag); },
          [](Control& control, const DbValue& isOn) {
            control.*flag = numberIn(isOn);
            restyleScrollBar(control.engine, styleBit, control.*flag);
          }};
}

template <PaperSide side>
constexpr Attribute paperMargin(std::string_view name, int slot, CreateMember member) {
  return {name,
          HostType::int32,
          slot,
          noId,
          member,
          [](Control& control) { return asValue((control.printSettings.margins.*side).value_or(0)); },
          [](Control& control, const DbValue& length) {
            control.printSettings.margins.*side = numberIn(length);
            followPageMargins(control);
          }};
}

using Params = RtcCreateParams;

constexpr Attribute attributeTable[] = {
    {"BackColor", HostType::int32, 14, RTCA_BACKCOLOR, &Params::backColor, [](Control& control) { return asValue(control.backColor); },
     setBackColor},
    {"DisplayOnly", HostType::boolean, 35, RTCA_DISPLAYONLY, &Params::displayOnly,
     [](Control& control) { return asValue(control.isDisplayOnly); }, setDisplayOnly},
    {"DocumentName", HostType::text, 34, noId, &Params::documentName,
     [](Control& control) { return asTextValue(control.printSettings.name); },
     [](Control& control, const DbValue& name) { control.printSettings.name = std::get<std::string>(name); }},

    // The panes cannot be added to or removed from an existing engine window.
    {"HeaderFooter", HostType::boolean, 27, RTCA_HEADERFOOTER, &Params::headerFooter,
     [](Control& control) { return asValue(bool(panesOf(control).header)); }, [](Control&, const DbValue&) {}},

    {"InputFieldBackColor", HostType::int32, 21, RTCA_INPUTFIELDBACKCOLOR, &Params::inputFieldBackColor,
     [](Control& control) { return asValue(send(control.engine, msg::fieldColor)); }, setFieldBackColor},
    {"Pointer", HostType::text, 11, noId, &Params::pointer, [](Control& control) { return asTextValue(control.pointerName); },
     [](Control& control, const DbValue& name) { setPointer(control, std::get<std::string>(name)); }},
    {"PopMenu", HostType::boolean, 28, RTCA_POPMENU, &Params::popMenu, [](Control& control) { return asValue(control.hasPopMenu); },
     [](Control& control, const DbValue& isOn) { control.hasPopMenu = numberIn(isOn); }},
    {"UndoDepth", HostType::int16, 29, noId, &Params::undoDepth,
     [](Control& control) { return asValue(send(control.engine, msg::undoDepth)); },
     [](Control& control, const DbValue& depth) { send(control.engine, msg::setUndoDepth, numberIn(depth)); }},
    {"Unit", HostType::int16, noSlot, RTCA_UNIT, &Params::unitsPerInch,
     [](Control& control) { return asValue(send(control.engine, msg::units)); }, setUnit, isUnit},

    engineSwitch<msg::shadesFields>("InputFieldsVisible", 22, RTCA_INPUTFIELDSVISIBLE, &Params::inputFieldsVisible),
    engineSwitch<msg::showsFieldNames>("InputFieldNamesVisible", 23, RTCA_INPUTFIELDNAMESVISIBLE, &Params::inputFieldNamesVisible),
    engineSwitch<msg::modified, setModified>("Modified", 15, noId, &Params::modified),
    engineSwitch<msg::outlinesPictures>("PictureFrame", 17, RTCA_PICTUREFRAME, &Params::pictureFrame),
    engineSwitch<msg::showsMarks, setReturnsVisible>("ReturnsVisible", 18, RTCA_RETURNSVISIBLE, &Params::returnsVisible),
    engineSwitch<msg::showsSpaces>("SpacesVisible", 19, RTCA_SPACESVISIBLE, &Params::spacesVisible),
    engineSwitch<msg::showsTabs>("TabsVisible", 20, RTCA_TABSVISIBLE, &Params::tabsVisible),
    engineSwitch<msg::wraps, setWordWrap>("WordWrap", 16, RTCA_WORDWRAP, &Params::wordWrap),

    barSwitch<Bar::ruler>("RulerBar", 24, RTCA_RULERBAR, &Params::rulerBar),
    barSwitch<Bar::tabBar>("TabBar", 25, RTCA_TABBAR, &Params::tabBar),
    barSwitch<Bar::iconBar>("ToolBar", 26, RTCA_TOOLBAR, &Params::toolBar),

    scrollBarSwitch<&Control::hasHScrollBar, platform::WS_HSCROLL>("HScrollBar", 12, &Params::hScrollBar),
    scrollBarSwitch<&Control::hasVScrollBar, platform::WS_VSCROLL>("VScrollBar", 13, &Params::vScrollBar),

    paperMargin<&PaperMargins::left>("MarginLeft", 30, &Params::marginLeft),
    paperMargin<&PaperMargins::top>("MarginTop", 31, &Params::marginTop),
    paperMargin<&PaperMargins::right>("MarginRight", 32, &Params::marginRight),
    paperMargin<&PaperMargins::bottom>("MarginBottom", 33, &Params::marginBottom),
};

const Attribute* attributeWithId(int id) {
  const auto* const found = std::ranges::find(attributeTable, id, &Attribute::id);
  return id == noId || found == std::end(attributeTable) ? nullptr : found;
}

const MessageTable attributeMessages{
    on(RTCM_GETATTRIBUTE,
       [](Control& control, int id) {
         const Attribute* const attribute = attributeWithId(id);
         return attribute ? numberIn(attribute->read(control)) : 0;
       }),
    on(RTCM_SETATTRIBUTE,
       [](Control& control, int id, std::uint32_t value) {
         const Attribute* const attribute = attributeWithId(id);
         if (attribute) attribute->set(control, asValue(attribute->isColor() ? vm::colorOfCode(value) : value));
       }),
    on(RTCM_SETPOINTER,
       [](Control& control, None, const char* name) {
         setPointer(control, platform::textOrEmpty(name));
         return succeeded;
       }),
};

}  // namespace

std::span<const Attribute> attributes() { return attributeTable; }

const Attribute& attributeNamed(std::string_view name) {
  const auto* const found = std::ranges::find(attributeTable, name, &Attribute::name);
  if (found == std::end(attributeTable)) throw std::logic_error("There is no attribute " + std::string(name) + ".");
  return *found;
}

}  // namespace richtext::control
