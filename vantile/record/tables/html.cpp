// The properties of the statements "htmltable(" and "htmlgen(", which control the generation of web pages.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnHtmlTable> htmlTableRows[] = {
    {"border", &VnHtmlTable::border},
    {"cellPadding", &VnHtmlTable::cellPadding},
    {"cellSpacing", &VnHtmlTable::cellSpacing},
    {"generateCSS", &VnHtmlTable::generateCss},
    {"noWrap", &VnHtmlTable::noWrap},
    {"width", &VnHtmlTable::width},
    {"styleSheet", &VnHtmlTable::styleSheet, blanksAround},
};

constexpr PropertyOf<VnHtmlGen> htmlGenRows[] = {
    {"browser", &VnHtmlGen::browser},
    {"clientComputedFields", &VnHtmlGen::clientComputedFields},
    {"clientEvents", &VnHtmlGen::clientEvents},
    {"clientFormatting", &VnHtmlGen::clientFormatting},
    {"clientScriptable", &VnHtmlGen::clientScriptable},
    {"clientValidation", &VnHtmlGen::clientValidation},
    {"firstOnPage", &VnHtmlGen::firstOnPage},
    {"generateJavaScript", &VnHtmlGen::generateJavaScript},
    {"htmlVersion", &VnHtmlGen::htmlVersion},
    {"objectName", &VnHtmlGen::objectName},
    {"pageSize", &VnHtmlGen::pageSize},
    {"selfLink", &VnHtmlGen::selfLink},
    {"selfLinkArgs", &VnHtmlGen::selfLinkArguments, blanksAround},
    {"resourceBase", &VnHtmlGen::resourceBase, unwritten},
    {"commonJsFile", &VnHtmlGen::commonJsFile, unwritten},
    {"dateJsFile", &VnHtmlGen::dateJsFile, unwritten},
    {"numberJsFile", &VnHtmlGen::numberJsFile, unwritten},
    {"stringJsFile", &VnHtmlGen::stringJsFile, unwritten},
    {"userJsFile", &VnHtmlGen::userJsFile, unwritten},
    {"netscapeLayers", &VnHtmlGen::netscapeLayers, unwritten},
    {"tabIndexBase", &VnHtmlGen::tabIndexBase, unwritten},
};

constexpr PropertyOf<VnInstance> htmlSettingsRows[] = {
    {htmlTableRows, subrecord<&VnInstance::htmlTable>, "htmltable."},
    {htmlGenRows, subrecord<&VnInstance::htmlGen>, "htmlgen."},
};

}  // namespace vn::tables

namespace vn {

const PropertyTable& htmlTableProperties() {
  static const PropertyTable table = tables::makeTable(tables::htmlTableRows, tables::blankAfter);
  return table;
}

const PropertyTable& htmlGenProperties() {
  static const PropertyTable table = tables::makeTable(tables::htmlGenRows, tables::blankAfter);
  return table;
}

const PropertyTable& htmlSettingsProperties() {
  static const PropertyTable table = tables::makeTable(tables::htmlSettingsRows);
  return table;
}

}  // namespace vn
