// How pages for a browser are made: "htmltable(" and "htmlgen(".
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnHtmlTable> htmlTableList[] = {
    {"border", &VnHtmlTable::border},
    {"cellPadding", &VnHtmlTable::cellPadding},
    {"cellSpacing", &VnHtmlTable::cellSpacing},
    {"generateCSS", &VnHtmlTable::generateCss},
    {"noWrap", &VnHtmlTable::noWrap},
    {"width", &VnHtmlTable::width},
    {"styleSheet", &VnHtmlTable::styleSheet, as(" @=% ")},
};

constexpr PropertyOf<VnHtmlGen> htmlGenList[] = {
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
    {"selfLinkArgs", &VnHtmlGen::selfLinkArguments, as(" @=% ")},
    {"resourceBase", &VnHtmlGen::resourceBase, unwritten},
    {"commonJsFile", &VnHtmlGen::commonJsFile, unwritten},
    {"dateJsFile", &VnHtmlGen::dateJsFile, unwritten},
    {"numberJsFile", &VnHtmlGen::numberJsFile, unwritten},
    {"stringJsFile", &VnHtmlGen::stringJsFile, unwritten},
    {"userJsFile", &VnHtmlGen::userJsFile, unwritten},
    {"netscapeLayers", &VnHtmlGen::netscapeLayers, unwritten},
    {"tabIndexBase", &VnHtmlGen::tabIndexBase, unwritten},
};

const PropertyTable& htmlTableProperties() {
  static const PropertyTable table = tableOf(htmlTableList, as("@=% "));
  return table;
}

const PropertyTable& htmlGenProperties() {
  static const PropertyTable table = tableOf(htmlGenList, as("@=% "));
  return table;
}

}  // namespace vn
