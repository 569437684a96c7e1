#include "vantile/window/embedded/controldocument.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/entrylibrary.h"
#include "platform/window/messages.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/record/livedocument.h"
#include "vantile/record/units.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/describefunction.h"
#include "vantile/window/embedded/controllink.h"
#include "vantile/window/windowmessage.h"

namespace vn {
namespace {

template <class Value, class Parameter>
struct ControlSetting {
  RtcAttributeId attribute;
  Value VnRichText::*member;
  Parameter RtcCreateParams::*parameter;
};

constexpr ControlSetting<int, std::uint32_t> colorSettings[] = {
    {RTCA_BACKCOLOR, &VnRichText::backColor, &RtcCreateParams::backColor},
    {RTCA_INPUTFIELDBACKCOLOR, &VnRichText::inputFieldBackColor, &RtcCreateParams::inputFieldBackColor},
};

constexpr ControlSetting<bool, int> switchSettings[] = {
    {RTCA_HEADERFOOTER, &VnRichText::headerFooter, &RtcCreateParams::headerFooter},
    {RTCA_POPMENU, &VnRichText::popMenu, &RtcCreateParams::popMenu},
    {RTCA_WORDWRAP, &VnRichText::wordWrap, &RtcCreateParams::wordWrap},
    {RTCA_INPUTFIELDNAMESVISIBLE, &VnRichText::inputFieldNamesVisible, &RtcCreateParams::inputFieldNamesVisible},
    {RTCA_INPUTFIELDSVISIBLE, &VnRichText::inputFieldsVisible, &RtcCreateParams::inputFieldsVisible},
    {RTCA_PICTUREFRAME, &VnRichText::pictureFrame, &RtcCreateParams::pictureFrame},
    {RTCA_TABSVISIBLE, &VnRichText::tabsVisible, &RtcCreateParams::tabsVisible},
    {RTCA_RETURNSVISIBLE, &VnRichText::returnsVisible, &RtcCreateParams::returnsVisible},
    {RTCA_SPACESVISIBLE, &VnRichText::spacesVisible, &RtcCreateParams::spacesVisible},
    {RTCA_TABBAR, &VnRichText::tabBar, &RtcCreateParams::tabBar},
    {RTCA_RULERBAR, &VnRichText::rulerBar, &RtcCreateParams::rulerBar},
    {RTCA_TOOLBAR, &VnRichText::toolBar, &RtcCreateParams::toolBar},
    {RTCA_DISPLAYONLY, &VnRichText::displayOnly, &RtcCreateParams::displayOnly},
};

template <class Visitor>
void forEachControlSetting(Visitor visit) {
  for (const auto& setting : colorSettings) visit(setting);
  for (const auto& setting : switchSettings) visit(setting);
}

std::string pointerOf(const VnInstance& vantile) { return vantile.pointer ? vantile.pointer->source : std::string(); }

// The number of steps that the user can undo.
constexpr int undoDepth = 10;

// The messages that direct the control to a part of its document, by RtcBand.
constexpr unsigned routingMessages[] = {RTCM_EDITBODY, RTCM_EDITHEADER, RTCM_EDITFOOTER};

class ControlDocument : public LiveDocument {
 public:
  explicit ControlDocument(VnInstance& vantile) : vantile_(vantile), pointer_(pointerOf(vantile)) {}

  void fetch(const Record& record, RowValues rowValues) override {
    const std::optional<RtcBand> part = partOf(record);
    part ? fetchText(*part, rowValues) : fetchSettings();
  }

  void put(const Record& record) override {
    const std::optional<RtcBand> part = partOf(record);
    part ? putText(*part, textOf(*part)) : putSettings();
  }

  void definitionChanged() override {
    putPointer();
    sendToWindow(vantile_, RTCM_ENTRIESCHANGED);
  }

  void showPreview(bool shows) override { sendToWindow(vantile_, RTCM_PREVIEW, shows); }

  std::string unreadDocument() override { return reinterpret_cast<const char*>(ask(RTCM_UNREADDOCUMENT)); }

 private:
  Param ask(unsigned message, Param wParam = 0, Param lParam = 0) { return askControl(vantile_, message, wParam, lParam); }

  // A script may have given the control another pointer, which stays until that of the definition changes.
  void putPointer() {
    const std::string pointer = pointerOf(vantile_);
    if (pointer == pointer_) return;

    pointer_ = pointer;
    ask(RTCM_SETPOINTER, 0, platform::param(pointer.c_str()));
  }

  std::optional<RtcBand> partOf(const Record& record) const {
    if (&record == &vantile_.detail) return RTC_BODY;
    if (&record == vantile_.headers.front().get()) return RTC_HEADER;
    return &record == &vantile_.footer ? std::optional(RTC_FOOTER) : std::nullopt;
  }

  std::string& textOf(RtcBand part) {
    return part == RTC_BODY ? vantile_.detail.text : part == RTC_HEADER ? vantile_.headers.front()->text : vantile_.footer.text;
  }

  bool controlHas(RtcBand part) { return part == RTC_BODY || ask(RTCM_GETATTRIBUTE, RTCA_HEADERFOOTER); }

  void fetchSettings() {
    forEachControlSetting([&](const auto& setting) { vantile_.richText.*setting.member = int(ask(RTCM_GETATTRIBUTE, setting.attribute)); });
  }

  // One attribute may change another, so all are compared before the first is set.
  void putSettings() {
    struct Change {
      RtcAttributeId attribute;
      Param value;
    };
    std::vector<Change> changes;
    forEachControlSetting([&](const auto& setting) {
      const Param value = vantile_.richText.*setting.member;
      if (value != ask(RTCM_GETATTRIBUTE, setting.attribute)) changes.push_back({setting.attribute, value});
    });
    for (const Change& change : changes) ask(RTCM_SETATTRIBUTE, change.attribute, change.value);
  }

  // The control cannot give its text while the owner decides on what was typed into a field. The text that was fetched last then stays.
  void fetchText(RtcBand part, RowValues rowValues) {
    if (!controlHas(part)) return;

    const Param previousPart = ask(routingMessages[part]);
    const bool leavesOutRows = rowValues == RowValues::leftOut;
    if (const Param size = ask(RTCM_RTFSIZE, leavesOutRows); size > 0) {
      std::vector<char> buffer(std::size_t(size) + 1);
      ask(RTCM_GETRTF, leavesOutRows, platform::param(buffer.data()));
      textOf(part) = buffer.data();
    } else if (ask(RTCM_LINECOUNT) <= 1 && ask(RTCM_LINELENGTH, 0, 1) == 0) {
      textOf(part).clear();
    }
    ask(routingMessages[previousPart]);
  }

  // The text is a copy, because the owner may have the old one fetched again while the open edit ends.
  void putText(RtcBand part, std::string text) {
    if (!controlHas(part)) return;

    sendToWindow(vantile_, VNM_ACCEPTTEXT);
    sendToWindow(vantile_, VNM_RESTORETEXT);
    const bool wasInPreview = vantile_.print.preview;
    if (wasInPreview) ask(RTCM_PREVIEW, false);
    const Param isDisplayOnly = ask(RTCM_GETATTRIBUTE, RTCA_DISPLAYONLY);
    ask(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, false);

    const Param previousPart = ask(routingMessages[part]);
    ask(RTCM_SELECTALL);
    ask(platform::WM_CLEAR);
    ask(RTCM_PASTERTF, int(RTC_BODYNUMBER) + int(part), platform::param(text.c_str()));
    ask(RTCM_SETWRAPWIDTH);
    ask(routingMessages[previousPart]);

    ask(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, isDisplayOnly);
    if (wasInPreview) ask(RTCM_PREVIEW, true);
  }

  VnInstance& vantile_;
  std::string pointer_;
};

class ControlInfo : public NoWindowInfo {
 public:
  explicit ControlInfo(VnInstance& vantile) : vantile_(vantile) {}

  double page(long) const override { return double(ask(RTCM_PAGENUMBER)); }
  double pageCount(long) const override { return double(ask(RTCM_PAGECOUNT)); }
  long currentRow() const override { return ask(RTCM_GETROW) - 1; }
  bool isSelected(long row) const override { return row == currentRow(); }
  std::optional<std::string> describe(std::string_view request) const override { return describeForExpression(vantile_, request); }

  std::optional<std::string> editText() const override {
    if (ask(RTCM_FIELDTEXTLENGTH) < 0) return std::nullopt;
    return reinterpret_cast<const char*>(ask(RTCM_GETFIELDTEXT));
  }

 private:
  Param ask(unsigned message) const { return askControl(vantile_, message); }

  VnInstance& vantile_;
};

}  // namespace

std::vector<const char*> rowFieldsOf(const VnInstance& vantile) {
  std::vector<const char*> names;
  if (vantile.table) {
    for (const VnColumn& column : vantile.table->columns) names.push_back(column.name.c_str());
  }
  for (const auto* const entries : {&vantile.richTextColumns, &vantile.richTextComputes}) {
    for (const auto& entry : *entries) names.push_back(entry->name.c_str());
  }
  names.push_back(nullptr);
  return names;
}

std::string initialFileOf(const VnInstance& vantile) {
  const std::string& name = vantile.richText.initialFile;
  if (name.empty() || !vantile.host) return name;

  const std::string found = vm::findFileOrEntry(name, vantile.host->libraries);
  return found.empty() ? name : found;
}

RtcCreateParams controlParamsOf(const VnInstance& vantile, unsigned style, const std::vector<const char*>& rowFields) {
  RtcCreateParams params{};
  forEachControlSetting([&](const auto& setting) { params.*setting.parameter = vantile.richText.*setting.member; });
  params.hScrollBar = (style & VNS_HSCROLL) != 0;
  params.vScrollBar = (style & VNS_VSCROLL) != 0;
  params.inVantile = 1;
  params.undoDepth = undoDepth;
  params.unitsPerInch = richTextUnitsPerInch(vantile.units);
  params.body = vantile.detail.text.c_str();
  params.header = vantile.headers.front()->text.c_str();
  params.footer = vantile.footer.text.c_str();
  params.pointer = vantile.pointer ? vantile.pointer->source.c_str() : nullptr;
  params.rowFields = rowFields.data();
  return params;
}

void installControlDocument(VnInstance& vantile) {
  vantile.state.set<LiveDocument>(std::make_shared<ControlDocument>(vantile));
  vantile.state.set<LayoutInfo>(std::make_shared<ControlInfo>(vantile));
}

}  // namespace vn
