// The exported functions that describe a Vantile as a whole.
#include <memory>
#include <vector>

#include "include/kqvne80info.h"
#include "vantile/host/inspect/members.h"
#include "vantile/host/withvantile.h"
#include "vantile/render/layout/contentwidth.h"
#include "vantile/rows/truncate.h"
#include "vantile/storage/definitions.h"
#include "vantile/window/viewport/screentarget.h"

using namespace vn;
using namespace vn::inspect;

namespace {

const Members<VnInfoPrint> printMembers = {
    {&VnInfoPrint::orientation, "orientation"},
    {&VnInfoPrint::marginLeft, "margin.left"},
    {&VnInfoPrint::marginRight, "margin.right"},
    {&VnInfoPrint::marginTop, "margin.top"},
    {&VnInfoPrint::marginBottom, "margin.bottom"},
    {&VnInfoPrint::columns, "columns"},
    {&VnInfoPrint::columnsWidth, "columns.width"},
    {&VnInfoPrint::paperSize, "paper.size"},
    {&VnInfoPrint::paperSource, "paper.source"},
    {&VnInfoPrint::prompt, "prompt"},
    {&VnInfoPrint::buttons, "buttons"},
    {&VnInfoPrint::previewButtons, "preview.buttons"},
};

const Members<VnInfoLabel> labelMembers = {
    {&VnInfoLabel::name, "name"},
    {&VnInfoLabel::ellipseHeight, "ellipse_height"},
    {&VnInfoLabel::ellipseWidth, "ellipse_width"},
};

const Members<VnInfoLabel> labelSheetMembers = {
    {&VnInfoLabel::width, "width"},     {&VnInfoLabel::height, "height"},
    {&VnInfoLabel::rows, "rows"},       {&VnInfoLabel::rowsSpacing, "rows.spacing"},
    {&VnInfoLabel::columns, "columns"}, {&VnInfoLabel::columnsSpacing, "columns.spacing"},
    {&VnInfoLabel::topDown, "topdown"}, {&VnInfoLabel::sheet, "sheet"},
    {&VnInfoLabel::shape, "shape"},
};

const Members<VnInfoVantile> settingsMembers = {
    {&VnInfoVantile::units, "units"},
    {&VnInfoVantile::processing, "processing"},
    {&VnInfoVantile::timerInterval, "timer_interval"},
    {&VnInfoVantile::color, "color"},
    {&VnInfoVantile::rowsPerDetail, "rows_per_detail"},
    {&VnInfoVantile::gridLines, "grid.lines"},
    {&VnInfoVantile::gridColumnMove, "grid.columnmove"},
    {&VnInfoVantile::rowResize, "row.resize"},
    {&VnInfoVantile::selectedMouse, "selected.mouse"},
    {&VnInfoVantile::htmlVn, "htmlvn"},
    {&VnInfoVantile::pointer, "pointer"},
    {&VnInfoVantile::oleClientClass, "ole.client.class"},
    {&VnInfoVantile::oleClientName, "ole.client.name"},
    {&VnInfoVantile::print, "print.", printMembers},
    {&VnInfoVantile::label, "label.", labelMembers},
};

const Members<VnInfoHtmlTable> htmlTableMembers = {
    {&VnInfoHtmlTable::generateCss, "generatecss"},
    {&VnInfoHtmlTable::noWrap, "nowrap"},
    {&VnInfoHtmlTable::border, "border"},
    {&VnInfoHtmlTable::cellSpacing, "cellspacing"},
    {&VnInfoHtmlTable::cellPadding, "cellpadding"},
    {&VnInfoHtmlTable::styleSheet, "stylesheet"},
    {&VnInfoHtmlTable::width, "width"},
};

const Members<VnInfoHtmlGen> htmlGenMembers = {
    {&VnInfoHtmlGen::generateJavaScript, "generatejavascript"},
    {&VnInfoHtmlGen::clientEvents, "clientevents"},
    {&VnInfoHtmlGen::clientValidation, "clientvalidation"},
    {&VnInfoHtmlGen::clientComputedFields, "clientcomputedfields"},
    {&VnInfoHtmlGen::clientFormatting, "clientformatting"},
    {&VnInfoHtmlGen::clientScriptable, "clientscriptable"},
    {&VnInfoHtmlGen::firstOnPage, "firstonpage"},
    {&VnInfoHtmlGen::pageSize, "pagesize"},
    {&VnInfoHtmlGen::selfLink, "selflink"},
    {&VnInfoHtmlGen::selfLinkArgs, "selflinkargs"},
    {&VnInfoHtmlGen::objectName, "objectname"},
    {&VnInfoHtmlGen::browser, "browser"},
    {&VnInfoHtmlGen::htmlVersion, "htmlversion"},
    {&VnInfoHtmlGen::resourceBase, "resourcebase"},
    {&VnInfoHtmlGen::commonJsFile, "commonjsfile"},
    {&VnInfoHtmlGen::dateJsFile, "datejsfile"},
    {&VnInfoHtmlGen::numberJsFile, "numberjsfile"},
    {&VnInfoHtmlGen::stringJsFile, "stringjsfile"},
    {&VnInfoHtmlGen::userJsFile, "userjsfile"},
    {&VnInfoHtmlGen::netscapeLayers, "netscapelayers"},
    {&VnInfoHtmlGen::tabIndexBase, "tabindexbase"},
};

const Members<VnInfoVantile> htmlSettingsMembers = {
    {&VnInfoVantile::htmlTable, "htmltable.", htmlTableMembers},
    {&VnInfoVantile::htmlGen, "htmlgen.", htmlGenMembers},
};

const Members<VnInfoRichText> richTextMembers = {
    {&VnInfoRichText::initialFile, "initialfile"},
    {&VnInfoRichText::backColor, "backcolor"},
    {&VnInfoRichText::inputFieldBackColor, "inputfieldbackcolor"},
    {&VnInfoRichText::headerFooter, "headerfooter"},
    {&VnInfoRichText::wordWrap, "wordwrap"},
    {&VnInfoRichText::popMenu, "popmenu"},
    {&VnInfoRichText::pictureFrame, "pictureframe"},
    {&VnInfoRichText::inputFieldNamesVisible, "inputfieldnamesvisible"},
    {&VnInfoRichText::inputFieldsVisible, "inputfieldsvisible"},
    {&VnInfoRichText::tabsVisible, "tabsvisible"},
    {&VnInfoRichText::spacesVisible, "spacesvisible"},
    {&VnInfoRichText::returnsVisible, "returnsvisible"},
    {&VnInfoRichText::tabBar, "tabbar"},
    {&VnInfoRichText::rulerBar, "rulerbar"},
    {&VnInfoRichText::toolBar, "toolbar"},
    {&VnInfoRichText::displayOnly, "displayonly"},
};

const Members<VnInfoField> fieldMembers = {
    {&VnInfoField::name, "name"},
    {&VnInfoField::visible, "visible"},
    {&VnInfoField::width, "width"},
    {&VnInfoField::alignment, "alignment"},
    {&VnInfoField::format, "format"},
    {&VnInfoField::expression, "expression?"},
    {&VnInfoField::id, "id?"},
    {&VnInfoField::tabSequence, "tabsequence?"},
    {&VnInfoField::lineRemove, "lineremove"},
    {&VnInfoField::multiLine, "multiline"},
    {&VnInfoField::widthAutosize, "width.autosize"},
};

// Tools receive the first field first, and the others in reverse order.
VnInfoFieldList exportFields(Inspection& inspection, const std::vector<std::unique_ptr<VnObject>>& objects) {
  std::vector<VnInfoField> fields;
  for (const auto& object : objects) fill({inspection, propertiesOf(object->type), *object}, fieldMembers, fields.emplace_back());
  if (!fields.empty()) std::reverse(fields.begin() + 1, fields.end());
  return {int(fields.size()), inspection.memory.keepArray(fields)};
}

void fillRichText(Inspection& inspection, VnInfoRichText& info) {
  const VnInstance& vantile = inspection.vantile;
  fill({inspection, vantileProperties(), vantile, "richtext."}, richTextMembers, info);
  info.detailText = inspection.memory.copyTextOrNull(vantile.detail.text);
  info.headerText = inspection.memory.copyTextOrNull(vantile.headers.front()->text);
  info.footerText = inspection.memory.copyTextOrNull(vantile.footer.text);
  info.computes = exportFields(inspection, vantile.richTextComputes);
  info.columns = exportFields(inspection, vantile.richTextColumns);
  info.unitsPerInch = richTextUnitsPerInch(vantile.units);
}

}  // namespace

void vnInfoVantile(VnInfoContext* context, VnInfoVantile* record) {
  Inspection& inspection = inspectionOf(context);
  const VnInstance& vantile = inspection.vantile;
  *record = {};
  fill({inspection, vantileProperties(), vantile}, settingsMembers, *record);
  fill({inspection, htmlSettingsProperties(), vantile}, htmlSettingsMembers, *record);
  copyToBuffer(vantile.print.documentName, record->print.documentName, sizeof record->print.documentName);

  if (vantile.processing == richTextStyle) fillRichText(inspection, record->richText);
  if (vantile.processing == labelStyle) {
    fill({inspection, vantileProperties(), vantile, "label."}, labelSheetMembers, record->label);
    record->rowsPerDetail = 1;
  }
}

const char* vnInfoSparse(VnInfoContext* context) {
  Inspection& inspection = inspectionOf(context);
  return inspection.memory.copyTextOrNull(inspection.vantile.sparseNames);
}

int vnInfoProcessType(VnVantile* vantile) { return vantile ? reinterpret_cast<VnInstance*>(vantile)->processing : 0; }

int vnInfoGetVNWidth(VnWindow window) {
  return withVantile(window, [](const VnInstance& vantile) {
    const Scale scale = screenTargetOf(vantile).scale;
    const VnPrint& print = vantile.print;
    return print.columns > 1 ? scale.toPixelsX(long(print.columnsWidth) * print.columns) : definedWidth(vantile, scale);
  });
}

void vnInfoSetHVRFileName(VnVantile* vantile, const char* file, VnParam) {
  if (vantile && file) setReportFile(*reinterpret_cast<VnInstance*>(vantile), file);
}
