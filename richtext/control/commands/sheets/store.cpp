#include "richtext/control/commands/sheets/store.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <string_view>

#include "hostapi/quoting.h"
#include "mbcs/mbcs.h"
#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/print.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/preview.h"

namespace richtext::control {
namespace {

using platform::textOrEmpty;

struct GeneralAttribute {
  RtcAttributeId id;
  int GeneralSettings::*member;
};

constexpr GeneralAttribute generalAttributes[] = {
    {RTCA_WORDWRAP, &GeneralSettings::wordWrap},
    {RTCA_POPMENU, &GeneralSettings::popMenu},
    {RTCA_DISPLAYONLY, &GeneralSettings::displayOnly},
    {RTCA_PICTUREFRAME, &GeneralSettings::pictureFrame},
    {RTCA_HEADERFOOTER, &GeneralSettings::headerFooter},
    {RTCA_INPUTFIELDNAMESVISIBLE, &GeneralSettings::inputFieldNamesVisible},
    {RTCA_INPUTFIELDSVISIBLE, &GeneralSettings::inputFieldsVisible},
    {RTCA_TABSVISIBLE, &GeneralSettings::tabsVisible},
    {RTCA_SPACESVISIBLE, &GeneralSettings::spacesVisible},
    {RTCA_RETURNSVISIBLE, &GeneralSettings::returnsVisible},
    {RTCA_UNIT, &GeneralSettings::unit},
    {RTCA_RULERBAR, &GeneralSettings::rulerBar},
    {RTCA_TABBAR, &GeneralSettings::tabBar},
    {RTCA_TOOLBAR, &GeneralSettings::toolBar},
};

// The property of a letter's column or computed field that stands for a flag of its fields.
struct FlagProperty {
  FieldFlag flag;
  const char* property;
  const char* valueIfSet;
  const char* valueIfClear;
};

constexpr FlagProperty flagProperties[] = {
    {alignsRight, ".alignment=", "1", "0"},
    {multiLine, ".multiline=", "yes", "no"},
    {fixedWidth, ".width.autosize=", "no", "yes"},
};

std::optional<std::string> expressionInVantile(VnWindow vantile, const std::string& name) {
  for (VnEntry* compute = vnrte_first_compute(vantile); compute; compute = vnrte_next_compute(compute)) {
    RtcEntryInfo info{};
    if (!vnrte_compute(vantile, compute, &info)) break;
    if (mbcs::lower(textOrEmpty(info.name)) == name) return std::string(textOrEmpty(info.expression));
  }
  return std::nullopt;
}

class ControlStore : public SettingsStore {
 public:
  explicit ControlStore(Control& control) : control_(control) {}

  GeneralSettings general() override {
    GeneralSettings settings;
    for (const auto& [id, member] : generalAttributes) settings.*member = int(attribute(id));
    settings.backColor = attribute(RTCA_BACKCOLOR);
    settings.inputFieldBackColor = attribute(RTCA_INPUTFIELDBACKCOLOR);
    return settings;
  }

  void setGeneral(const GeneralSettings& settings) override {
    for (const auto& [id, member] : generalAttributes) setAttribute(id, std::uint32_t(settings.*member));
    setBackColor(Backdrop::text, settings.backColor);
    setBackColor(Backdrop::fields, settings.inputFieldBackColor);
  }

  void setBackColor(Backdrop backdrop, std::uint32_t color) override {
    setAttribute(backdrop == Backdrop::text ? RTCA_BACKCOLOR : RTCA_INPUTFIELDBACKCOLOR, color);
  }

  PrintSpecification printSpecification() override {
    const Margins margins = marginsFrom(control_.audience->pageMargins(), engineMargins(control_));
    if (!control_.inVantile) return {control_.printSettings.name, margins};

    RtcPrintInfo info{};
    vnrte_print_info(vantile(), &info);
    return {std::string(textOrEmpty(info.documentName)), margins,
            PaperChoice{info.orientation, info.paperSize, info.paperSource, info.prompt}};
  }

  void setPrintSpecification(const PrintSpecification& specification) override {
    const Margins& margins = specification.margins;
    const bool changesMargins = margins != printSpecification().margins;
    if (changesMargins) control_.audience->setPageMargins({margins.left, margins.right, margins.top, margins.bottom});
    if (!specification.paper) {
      control_.printSettings.name = specification.documentName;
      if (!changesMargins) return;

      setEngineMargins(control_, margins);
      send(control_.engine, msg::modified.set, true);
      return;
    }

    RtcPrintInfo info{};
    info.documentName = specification.documentName.c_str();
    info.orientation = specification.paper->orientation;
    info.paperSize = specification.paper->size;
    info.paperSource = specification.paper->source;
    info.prompt = specification.paper->prompt;
    vnrte_print_info_set(vantile(), &info);
    markDefinitionChanged();
    followVantilePaper(control_);
    followPageMargins(control_);
  }

  std::string pointer() override {
    if (!control_.inVantile) return control_.pointerName;

    char* const description = vnDescribe(vantile(), "vantile.pointer");
    const std::string name(textOrEmpty(description));
    vnStgFree(vantile(), description);
    if (name.empty() || name.starts_with('?')) return control_.pointerName;
    return name.size() > 1 && name.starts_with('"') ? name.substr(1, name.size() - 2) : name;
  }

  void setPointer(const std::string& name) override {
    control_.window.sendMessage(RTCM_SETPOINTER, 0, pack(name.c_str()));
    if (control_.inVantile) vnModify(vantile(), ("vantile.pointer=" + vm::quoteForStatement(name)).c_str());
  }

  FieldSettings field(const std::string& name) override {
    return {.name = name,
            .flags = send(control_.engine, msg::fieldFlags),
            .width = std::max(send(control_.engine, msg::fieldWidth), 0),
            .expression = control_.inVantile ? expressionInVantile(vantile(), name) : std::nullopt};
  }

  // Only a design library can add a computed field, so a new one has no name here and nothing to change.
  void setField(const FieldSettings& field) override {
    if (Fields(control_.engine).atCaret() != field.name) return;

    const int formerFlags = send(control_.engine, msg::fieldFlags);
    const bool hasNewWidth = field.flags & fixedWidth && field.width != send(control_.engine, msg::fieldWidth);
    if (field.flags != formerFlags) send(control_.engine, msg::assignFieldFlags, field.flags);
    if (hasNewWidth) send(control_.engine, msg::setFieldWidth, field.width);
    if (isInDefinition(field)) changeDefinitionOfField(field, field.flags ^ formerFlags, hasNewWidth);
  }

 private:
  VnWindow vantile() const { return control_.window.id(); }

  // A document from outside may hold fields with any name. Only one that the definition has may become part of a statement.
  bool isInDefinition(const FieldSettings& field) const {
    const std::shared_ptr<BoundRows> rows = control_.rows;
    return control_.inVantile && (field.expression || (rows && rows->columnOf(field.name)));
  }

  // The definition of a letter gives the fields their look anew with each retrieve.
  void changeDefinitionOfField(const FieldSettings& field, int changedFlags, bool hasNewWidth) const {
    std::string statements;
    for (const FlagProperty& row : flagProperties) {
      if (changedFlags & row.flag)
        statements += " " + field.name + row.property + (field.flags & row.flag ? row.valueIfSet : row.valueIfClear);
    }
    if (hasNewWidth) statements += " " + field.name + ".width=" + std::to_string(field.width);
    if (!statements.empty()) vnModify(vantile(), statements.c_str());
  }

  std::uint32_t attribute(RtcAttributeId id) const { return std::uint32_t(control_.window.sendMessage(RTCM_GETATTRIBUTE, id)); }

  // Setting an attribute has side effects even if its value stays: the color of the fields, for one, turns their shading on.
  void setAttribute(RtcAttributeId id, std::uint32_t value) const {
    if (value == attribute(id)) return;

    control_.window.sendMessage(RTCM_SETATTRIBUTE, id, value);
    markDefinitionChanged();
  }

  // The definition of a letter has the settings of its control, too.
  void markDefinitionChanged() const {
    if (control_.inVantile) vnModify(vantile(), "vantile.syntax.modified=yes");
  }

  Control& control_;
};

class DesignStore : public SettingsStore {
 public:
  DesignStore(Control& control, const Designer& designer) : control_(control), designer_(designer) {}

  GeneralSettings general() override {
    GeneralSettings s;
    designer_.generalInit(&s.wordWrap, &s.popMenu, &s.headerFooter, &s.inputFieldNamesVisible, &s.inputFieldsVisible, &s.tabsVisible,
                          &s.pictureFrame, &s.spacesVisible, &s.returnsVisible, &s.rulerBar, &s.tabBar, &s.toolBar, &s.displayOnly, &s.unit,
                          &s.inputFieldBackColor, &s.backColor);
    return s;
  }

  void setGeneral(const GeneralSettings& s) override {
    designer_.generalUpdate(s.wordWrap, s.popMenu, s.headerFooter, s.inputFieldNamesVisible, s.inputFieldsVisible, s.tabsVisible,
                            s.pictureFrame, s.spacesVisible, s.returnsVisible, s.rulerBar, s.tabBar, s.toolBar, s.displayOnly, s.unit,
                            s.inputFieldBackColor, s.backColor);
  }

  void setBackColor(Backdrop backdrop, std::uint32_t color) override {
    backdrop == Backdrop::text ? designer_.backColorUpdate(color) : designer_.fieldBackColorUpdate(color);
  }

  PrintSpecification printSpecification() override {
    std::array<char, RTC_DOCUMENTNAME_SIZE> name{};
    Margins margins;
    PaperChoice paper;
    designer_.printSpecInit(name.data(), &margins.left, &margins.right, &margins.top, &margins.bottom, &paper.orientation, &paper.size,
                            &paper.source, &paper.prompt);
    name.back() = '\0';
    return {name.data(), margins, paper};
  }

  void setPrintSpecification(const PrintSpecification& specification) override {
    const Margins& margins = specification.margins;
    const PaperChoice& paper = specification.paper.value();
    designer_.printSpecUpdate(specification.documentName.c_str(), margins.left, margins.right, margins.top, margins.bottom,
                              paper.orientation, paper.size, paper.source, paper.prompt);
  }

  std::string pointer() override { return std::string(textOrEmpty(designer_.getPointer())); }
  void setPointer(const std::string& name) override { designer_.updatePointer(name.c_str()); }

  FieldSettings field(const std::string& name) override {
    FieldSettings field{.name = name};
    if (const char* const expression = designer_.getComputeExpression(name.c_str())) field.expression = expression;
    field.flags = field.expression ? designer_.getComputeAttributes(name.c_str()) : designer_.getColumnAttributes(name.c_str());
    field.width = field.expression ? designer_.getComputeWidth(name.c_str()) : designer_.getColumnWidth(name.c_str());
    return field;
  }

  void setField(const FieldSettings& field) override {
    const char* const name = field.name.c_str();
    if (!field.expression) {
      designer_.modifyColumn(name, field.flags, field.width);
    } else if (designer_.verifyComputeName(name)) {
      addCompute(field);
    } else {
      designer_.modifyCompute(name, field.expression->c_str(), field.flags, field.width, field.expressionType);
    }
  }

 private:
  void addCompute(const FieldSettings& field) const {
    const RtcEntryInfo entry{field.name.c_str(), field.expression->c_str(), nullptr, field.flags, field.width, nullptr};
    designer_.addCompute(entry.name, entry.expression, entry.flags, entry.width, field.expressionType);
    control_.window.sendMessage(RTCM_INSERTFIELD, entry.flags, pack(entry.name));
    control_.window.sendMessage(RTCM_ADDCOMPUTE, 0, pack(&entry));
  }

  Control& control_;
  const Designer& designer_;
};

}  // namespace

std::unique_ptr<SettingsStore> makeSettingsStore(Control& control) {
  if (const Designer* const designer = designerOf(control)) return std::make_unique<DesignStore>(control, *designer);
  return std::make_unique<ControlStore>(control);
}

}  // namespace richtext::control
