// The settings that an application makes at run time, and that are not part of the written definition.
#include "vantile/props/helpsettings.h"
#include "vantile/props/runtimeproperty.h"

namespace vn {

namespace {

constexpr PropertyOf<HelpSettings> helpRows[] = {
    {"command", &HelpSettings::command},
    {"file", &HelpSettings::file},
    {"typeid", &HelpSettings::defaultTopic},
    {"typeid.importfile", &HelpSettings::importTopic},
    {"typeid.retrieve.argument", &HelpSettings::argumentsTopic},
    {"typeid.retrieve.criteria", &HelpSettings::criteriaTopic},
    {"typeid.saveas", &HelpSettings::saveAsTopic},
    {"typeid.setcrosstab", &HelpSettings::crosstabTopic},
    {"typeid.setfilter", &HelpSettings::filterTopic},
    {"typeid.setsort", &HelpSettings::sortTopic},
    {"typeid.setsortexpr", &HelpSettings::sortExpressionTopic},
};

constexpr Subrecord<VnInstance, HelpSettings> helpSettings{
    [](Record& vantile, IfAbsent) -> Record* { return &static_cast<VnInstance&>(vantile).state.get<HelpSettings>(); }};

constexpr PropertyOf<VnInstance> sessionRows[] = {
    {"showdefinition", &VnInstance::showDefinition, Effects::layout},
    {helpRows, helpSettings, "help."},
};

}  // namespace

const PropertyTable& sessionProperties() {
  static const PropertyTable table = [] {
    VnInstance prototype;
    return PropertyTable(sessionRows, prototype, {});
  }();
  return table;
}

}  // namespace vn
