// The exported functions that describe one object.
#include <cstdint>
#include <variant>

#include "include/kqvne80info.h"
#include "vantile/host/inspect/members.h"
#include "vantile/record/columns.h"
#include "vantile/storage/image/layouts.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/syntax/sourcenames.h"

using namespace vn;
using namespace vn::inspect;

namespace {

const Members<VnInfoFont> fontMembers = {
    {&VnInfoFont::height, "height"},           {&VnInfoFont::width, "width"},
    {&VnInfoFont::weight, "weight"},           {&VnInfoFont::italic, "italic"},
    {&VnInfoFont::underline, "underline"},     {&VnInfoFont::strikethrough, "strikethrough"},
    {&VnInfoFont::charset, "charset"},         {&VnInfoFont::pitch, "pitch"},
    {&VnInfoFont::family, "family"},           {&VnInfoFont::face, "face"},
    {&VnInfoFont::orientation, "orientation"}, {&VnInfoFont::escapement, "escapement"},
};

const Members<VnInfoBackground> backgroundMembers = {
    {&VnInfoBackground::mode, "mode"},
    {&VnInfoBackground::color, "color"},
};

const Members<VnInfoPen> penMembers = {
    {&VnInfoPen::style, "style"},
    {&VnInfoPen::width, "width"},
    {&VnInfoPen::color, "color"},
};

const Members<VnInfoBrush> brushMembers = {
    {&VnInfoBrush::color, "color"},
    {&VnInfoBrush::hatch, "hatch"},
};

const Members<VnInfoHtml> htmlMembers = {
    {&VnInfoHtml::link, "link"},
    {&VnInfoHtml::linkTarget, "linktarget"},
    {&VnInfoHtml::linkArgs, "linkargs"},
    {&VnInfoHtml::valueIsHtml, "valueishtml?"},
    {&VnInfoHtml::appendedHtml, "appendedhtml"},
};

const Members<VnInfoSwitches> switchMembers = {
    {&VnInfoSwitches::resizeable, "resizeable"},
    {&VnInfoSwitches::moveable, "moveable"},
    {&VnInfoSwitches::heightAutosize, "height.autosize?"},
    {&VnInfoSwitches::sizeToDisplay, "sizetodisplay?"},
    {&VnInfoSwitches::rightToLeft, "righttoleft?"},
    {&VnInfoSwitches::hideSnaked, "hidesnaked"},
    {&VnInfoSwitches::slideLeft, "slideleft"},
    {&VnInfoSwitches::slideUpAllAbove, "slideup=allabove"},
    {&VnInfoSwitches::slideUpDirectlyAbove, "slideup=directlyabove"},
};

template <class Info>
Members<Info> commonMembers() {
  return {
      {&Info::name, "name"},       {&Info::visible, "visible"},          {&Info::tag, "tag"},
      {&Info::pointer, "pointer"}, {&Info::switches, "", switchMembers},
  };
}

// The members of an object that occupies a rectangle.
template <class Info>
Members<Info> boxMembers() {
  return {
      {commonMembers<Info>()}, {&Info::x, "x"}, {&Info::y, "y"}, {&Info::width, "width"}, {&Info::height, "height"},
  };
}

template <class Info>
Members<Info> textualMembers() {
  return {
      {boxMembers<Info>()},
      {&Info::color, "color"},
      {&Info::font, "font.", fontMembers},
      {&Info::background, "background.", backgroundMembers},
  };
}

const Members<VnInfoBitmap> bitmapMembers = {
    {boxMembers<VnInfoBitmap>()},      {&VnInfoBitmap::border, "border"},           {&VnInfoBitmap::fileName, "filename"},
    {&VnInfoBitmap::invert, "invert"}, {&VnInfoBitmap::html, "html.", htmlMembers},
};

const Members<VnInfoBlob> blobMembers = {
    {boxMembers<VnInfoBlob>()},
    {&VnInfoBlob::border, "border"},
    {&VnInfoBlob::table, "table"},
    {&VnInfoBlob::keyClause, "keyclause"},
    {&VnInfoBlob::oleClass, "oleclass"},
    {&VnInfoBlob::clientName, "clientname"},
    {&VnInfoBlob::templateFile, "template"},
};

const Members<VnInfoButton> buttonMembers = {
    {textualMembers<VnInfoButton>()},
    {&VnInfoButton::text, "text"},
    {&VnInfoButton::fileName, "filename"},
    {&VnInfoButton::action, "action"},
    {&VnInfoButton::vTextAlign, "vtextalign"},
    {&VnInfoButton::hTextAlign, "htextalign"},
    {&VnInfoButton::defaultPicture, "defaultpicture"},
    {&VnInfoButton::suppressEventProcessing, "suppresseventprocessing"},
};

const Members<VnInfoColumn> columnMembers = {
    {textualMembers<VnInfoColumn>()},
    {&VnInfoColumn::border, "border"},
    {&VnInfoColumn::format, "format"},
    {&VnInfoColumn::alignment, "alignment"},
    {&VnInfoColumn::protect, "protect"},
    {&VnInfoColumn::id, "id"},
    {&VnInfoColumn::rowInDetail, "row_in_detail"},
    {&VnInfoColumn::tabSequence, "tabsequence"},
    {&VnInfoColumn::accelerator, "accelerator"},
    {&VnInfoColumn::bitmapName, "bitmapname"},
    {&VnInfoColumn::criteriaRequired, "criteria.required"},
    {&VnInfoColumn::criteriaOverrideEdit, "criteria.override_edit"},
    {&VnInfoColumn::crosstabRepeat, "crosstab.repeat"},
    {&VnInfoColumn::editName, "edit.name"},
    {&VnInfoColumn::editFormat, "edit.format editmask.mask"},
    {&VnInfoColumn::spinRange, "editmask.spinrange"},
    {&VnInfoColumn::ddvnName, "ddvn.name"},
    {&VnInfoColumn::ddvnDisplayColumn, "ddvn.displaycolumn"},
    {&VnInfoColumn::ddvnDataColumn, "ddvn.datacolumn"},
    {&VnInfoColumn::limit, "edit.limit ddlb.limit ddvn.limit"},
    {&VnInfoColumn::focusRectangle, "edit.focusrectangle editmask.focusrectangle"},
    {&VnInfoColumn::spinIncrement, "editmask.spinincr"},
    {&VnInfoColumn::radioButtonColumns, "radiobuttons.columns"},
    {&VnInfoColumn::ddvnPercentWidth, "ddvn.percentwidth"},
    {&VnInfoColumn::ddvnLines, "ddvn.lines"},
    {&VnInfoColumn::imeMode, "edit.imemode editmask.imemode ddvn.imemode"},
    {&VnInfoColumn::html, "html.", htmlMembers},
};

const Members<VnInfoCompute> computeMembers = {
    {textualMembers<VnInfoCompute>()},
    {&VnInfoCompute::border, "border"},
    {&VnInfoCompute::expression, "expression"},
    {&VnInfoCompute::format, "format"},
    {&VnInfoCompute::alignment, "alignment"},
    {&VnInfoCompute::crosstabRepeat, "crosstab.repeat"},
    {&VnInfoCompute::html, "html.", htmlMembers},
};

const Members<VnInfoCrosstab> crosstabMembers = {
    {&VnInfoCrosstab::columns, "columns"},
    {&VnInfoCrosstab::rows, "rows"},
    {&VnInfoCrosstab::values, "values"},
    {&VnInfoCrosstab::crosstabOnly, "crosstabonly"},
};

const Members<VnInfoDispAttr> dispAttrMembers = {
    {&VnInfoDispAttr::font, "font.", fontMembers},
    {&VnInfoDispAttr::backColor, "backcolor"},
    {&VnInfoDispAttr::textColor, "textcolor"},
    {&VnInfoDispAttr::alignment, "alignment"},
    {&VnInfoDispAttr::format, "format"},
    {&VnInfoDispAttr::autoSize, "autosize"},
    {&VnInfoDispAttr::displayExpression, "displayexpression"},
};

const Members<VnInfoAxis> axisMembers = {
    {&VnInfoAxis::autoScale, "autoscale"},
    {&VnInfoAxis::displayEveryNLabels, "displayeverynlabels"},
    {&VnInfoAxis::dropLines, "droplines"},
    {&VnInfoAxis::frame, "frame"},
    {&VnInfoAxis::label, "label"},
    {&VnInfoAxis::majorDivisions, "majordivisions"},
    {&VnInfoAxis::majorGridLine, "majorgridline"},
    {&VnInfoAxis::majorTic, "majortic"},
    {&VnInfoAxis::maximumValue, "maximumvalue"},
    {&VnInfoAxis::minimumValue, "minimumvalue"},
    {&VnInfoAxis::maxValDateTime, "maxvaldatetime"},
    {&VnInfoAxis::minValDateTime, "minvaldatetime"},
    {&VnInfoAxis::minorDivisions, "minordivisions"},
    {&VnInfoAxis::minorGridLine, "minorgridline"},
    {&VnInfoAxis::minorTic, "minortic"},
    {&VnInfoAxis::originLine, "originline"},
    {&VnInfoAxis::primaryLine, "primaryline"},
    {&VnInfoAxis::roundTo, "roundto"},
    {&VnInfoAxis::roundToUnit, "roundtounit"},
    {&VnInfoAxis::scaleType, "scaletype"},
    {&VnInfoAxis::scaleValue, "scalevalue"},
    {&VnInfoAxis::secondaryLine, "secondaryline"},
    {&VnInfoAxis::shadeBackEdge, "shadebackedge"},
    {&VnInfoAxis::dispAttr, "dispattr.", dispAttrMembers},
    {&VnInfoAxis::labelDispAttr, "labeldispattr.", dispAttrMembers},
};

const Members<VnInfoGraph> graphMembers = {
    {boxMembers<VnInfoGraph>()},
    {&VnInfoGraph::border, "border"},
    {&VnInfoGraph::color, "color"},
    {&VnInfoGraph::graphType, "graphtype"},
    {&VnInfoGraph::title, "title"},
    {&VnInfoGraph::legend, "legend"},
    {&VnInfoGraph::backColor, "backcolor"},
    {&VnInfoGraph::shadeColor, "shadecolor"},
    {&VnInfoGraph::perspective, "perspective"},
    {&VnInfoGraph::rotation, "rotation"},
    {&VnInfoGraph::elevation, "elevation"},
    {&VnInfoGraph::depth, "depth"},
    {&VnInfoGraph::spacing, "spacing"},
    {&VnInfoGraph::overlapPercent, "overlappercent"},
    {&VnInfoGraph::series, "series"},
    {&VnInfoGraph::seriesSort, "series.sort"},
    {&VnInfoGraph::category, "category"},
    {&VnInfoGraph::categorySort, "category.sort"},
    {&VnInfoGraph::values, "values"},
    {&VnInfoGraph::range, "range"},
    {&VnInfoGraph::titleDispAttr, "title.dispattr.", dispAttrMembers},
    {&VnInfoGraph::pieDispAttr, "pie.dispattr.", dispAttrMembers},
    {&VnInfoGraph::legendDispAttr, "legend.dispattr.", dispAttrMembers},
    {&VnInfoGraph::seriesAxis, "series.", axisMembers},
    {&VnInfoGraph::categoryAxis, "category.", axisMembers},
    {&VnInfoGraph::valuesAxis, "values.", axisMembers},
};

const Members<VnInfoGroupBox> groupBoxMembers = {
    {textualMembers<VnInfoGroupBox>()},
    {&VnInfoGroupBox::border, "border"},
    {&VnInfoGroupBox::text, "text"},
};

const Members<VnInfoLine> lineMembers = {
    {commonMembers<VnInfoLine>()},
    {&VnInfoLine::x1, "x1"},
    {&VnInfoLine::y1, "y1"},
    {&VnInfoLine::x2, "x2"},
    {&VnInfoLine::y2, "y2"},
    {&VnInfoLine::pen, "pen.", penMembers},
    {&VnInfoLine::background, "background.", backgroundMembers},
};

const Members<VnInfoOle> oleMembers = {
    {boxMembers<VnInfoOle>()},
    {&VnInfoOle::border, "border"},
    {&VnInfoOle::target, "target"},
    {&VnInfoOle::groupBy, "groupby"},
    {&VnInfoOle::clientName, "clientname"},
    {&VnInfoOle::type, "type"},
    {&VnInfoOle::activation, "activation"},
    {&VnInfoOle::displayType, "displaytype"},
    {&VnInfoOle::contentsAllowed, "contentsallowed"},
    {&VnInfoOle::linkUpdateOptions, "linkupdateoptions"},
    {&VnInfoOle::range, "range"},
    {&VnInfoOle::binaryIndex, "binaryindex"},
};

const Members<VnInfoReport> reportMembers = {
    {boxMembers<VnInfoReport>()},
    {&VnInfoReport::border, "border"},
    {&VnInfoReport::dataObject, "dataobject"},
    {&VnInfoReport::criteria, "criteria"},
    {&VnInfoReport::nestArguments, "nest_arguments"},
    {&VnInfoReport::newPage, "newpage"},
    {&VnInfoReport::trailFooter, "trail_footer"},
};

const Members<VnInfoShape> shapeMembers = {
    {boxMembers<VnInfoShape>()},
    {&VnInfoShape::ellipseWidth, "ellipsewidth?"},
    {&VnInfoShape::ellipseHeight, "ellipseheight?"},
    {&VnInfoShape::pen, "pen.", penMembers},
    {&VnInfoShape::brush, "brush.", brushMembers},
    {&VnInfoShape::background, "background.", backgroundMembers},
};

const Members<VnInfoText> textMembers = {
    {textualMembers<VnInfoText>()},        {&VnInfoText::border, "border"},           {&VnInfoText::text, "text"},
    {&VnInfoText::alignment, "alignment"}, {&VnInfoText::html, "html.", htmlMembers},
};

// Tools receive the edit style as the same word that an image stores.
std::uint32_t editStyleWordOf(const VnColumnObject& column) {
  const image::EditStyleLayout& style = image::layouts().editStyles[column.style.index()];
  std::uint32_t word = style.kindBit;
  for (const image::Field& field : style.layout.fields)
    if (field.form == image::FieldForm::bits32 && numberOf(*field.property, column) == field.valueIfSet) word |= field.mask;

  const auto* const box = std::get_if<VnCheckBox>(&column.style);
  return box && box->threeState ? word | image::object_record::threeStateCheckBox : word;
}

int typeOfFirstItem(const ListAttr& list) {
  return exportedTypeOf(list && list->expression ? list->expression->operands.front().get() : nullptr);
}

// The overloads of addDerivedMembers fill the members that no keyword stands for.
template <class Object, class Info>
void addDerivedMembers(Inspection&, const Object&, Info&) {}

void addDerivedMembers(Inspection& inspection, const VnTableBlob& blob, VnInfoBlob& info) {
  if (const VnColumn* column = columnOf(inspection.vantile, blob)) info.dbName = inspection.memory.copyTextOrNull(column->dbName);
}

void addDerivedMembers(Inspection&, const VnColumnObject& column, VnInfoColumn& info) {
  constexpr int tabSequenceStep = 10;
  if (info.tabSequence == 0) info.tabSequence = info.id * tabSequenceStep;
  info.editStyle = editStyleWordOf(column);
}

void addDerivedMembers(Inspection&, const VnCompute& field, VnInfoCompute& info) {
  info.resultType = exportedTypeOf(field.expression ? field.expression->expression.get() : nullptr);
}

void addDerivedMembers(Inspection& inspection, const VnCrosstab& crosstab, VnInfoCrosstab& info) {
  info.sourceNames = inspection.memory.copyTexts(parseSourceNames(crosstab.sourceNames));
  info.dynamic = inspection.vantile.crosstabDynamic;
}

void addDerivedMembers(Inspection&, const VnGraph& graph, VnInfoGraph& info) {
  info.seriesType = typeOfFirstItem(graph.series);
  info.categoryType = typeOfFirstItem(graph.category);
  info.valuesType = typeOfFirstItem(graph.values);
}

template <class Object, class Info>
int fillObjectRecord(VnInfoContext* context, const void* handle, const Members<Info>& members, Info* record) {
  *record = {};
  const Object* const object = cast<Object>(static_cast<const VnObject*>(handle));
  if (!object) return 0;

  Inspection& inspection = inspectionOf(context);
  fill({inspection, propertiesOf(Object::kind), *object}, members, *record);
  addDerivedMembers(inspection, *object, *record);
  return 1;
}

}  // namespace

int vnInfoBitmap(VnInfoContext* context, const void* object, VnInfoBitmap* record) {
  return fillObjectRecord<VnBitmap>(context, object, bitmapMembers, record);
}

int vnInfoBlob(VnInfoContext* context, const void* object, VnInfoBlob* record) {
  return fillObjectRecord<VnTableBlob>(context, object, blobMembers, record);
}

int vnInfoButton(VnInfoContext* context, const void* object, VnInfoButton* record) {
  return fillObjectRecord<VnButton>(context, object, buttonMembers, record);
}

int vnInfoColumn(VnInfoContext* context, const void* object, VnInfoColumn* record) {
  return fillObjectRecord<VnColumnObject>(context, object, columnMembers, record);
}

int vnInfoCompute(VnInfoContext* context, const void* object, VnInfoCompute* record) {
  return fillObjectRecord<VnCompute>(context, object, computeMembers, record);
}

int vnInfoCrosstab(VnInfoContext* context, const void* object, VnInfoCrosstab* record) {
  return fillObjectRecord<VnCrosstab>(context, object, crosstabMembers, record);
}

int vnInfoGraph(VnInfoContext* context, const void* object, VnInfoGraph* record) {
  return fillObjectRecord<VnGraph>(context, object, graphMembers, record);
}

int vnInfoGroupBox(VnInfoContext* context, const void* object, VnInfoGroupBox* record) {
  return fillObjectRecord<VnGroupBox>(context, object, groupBoxMembers, record);
}

int vnInfoLine(VnInfoContext* context, const void* object, VnInfoLine* record) {
  return fillObjectRecord<VnLine>(context, object, lineMembers, record);
}

int vnInfoOle(VnInfoContext* context, const void* object, VnInfoOle* record) {
  return fillObjectRecord<VnOle>(context, object, oleMembers, record);
}

int vnInfoOval(VnInfoContext* context, const void* object, VnInfoShape* record) {
  return fillObjectRecord<VnEllipse>(context, object, shapeMembers, record);
}

int vnInfoRect(VnInfoContext* context, const void* object, VnInfoShape* record) {
  return fillObjectRecord<VnRectangle>(context, object, shapeMembers, record);
}

int vnInfoReport(VnInfoContext* context, const void* object, VnInfoReport* record) {
  return fillObjectRecord<VnReport>(context, object, reportMembers, record);
}

int vnInfoRoundRect(VnInfoContext* context, const void* object, VnInfoShape* record) {
  return fillObjectRecord<VnRoundRectangle>(context, object, shapeMembers, record);
}

int vnInfoText(VnInfoContext* context, const void* object, VnInfoText* record) {
  return fillObjectRecord<VnText>(context, object, textMembers, record);
}
