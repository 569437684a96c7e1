// The properties of graphs. Prefixes repeat the rows of the three axes and of the texts.
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnDisplayText> displayTextRows[] = {
    {"alignment", &VnDisplayText::alignment},           {"autosize", &VnDisplayText::autoSize},
    {"backcolor", &VnDisplayText::backColor},           {fontRows, subrecord<&VnDisplayText::font>},
    {orientationRows, subrecord<&VnDisplayText::font>}, {"format", &VnDisplayText::format},
    {"textcolor", &VnDisplayText::textColor},           {"displayexpression", &VnDisplayText::displayExpression},
};

constexpr PropertyOf<VnAxis> axisRows[] = {
    {"autoscale", &VnAxis::autoScale},
    {"displayeverynlabels", &VnAxis::displayEveryNLabels},
    {"droplines", &VnAxis::dropLines},
    {"frame", &VnAxis::frame},
    {"label", &VnAxis::label},
    {"majordivisions", &VnAxis::majorDivisions},
    {"majorgridline", &VnAxis::majorGridLine},
    {"majortic", &VnAxis::majorTic},
    {"maximumvalue", &VnAxis::maximumValue},
    {"minimumvalue", &VnAxis::minimumValue},
    {"maxvaldatetime", &VnAxis::maxValDateTime},
    {"minvaldatetime", &VnAxis::minValDateTime},
    {"minordivisions", &VnAxis::minorDivisions},
    {"minorgridline", &VnAxis::minorGridLine},
    {"minortic", &VnAxis::minorTic},
    {"originline", &VnAxis::originLine},
    {"primaryline", &VnAxis::primaryLine},
    {"roundto", &VnAxis::roundTo},
    {"roundtounit", &VnAxis::roundToUnit},
    {"scaletype", &VnAxis::scaleType},
    {"scalevalue", &VnAxis::scaleValue},
    {"secondaryline", &VnAxis::secondaryLine},
    {"shadebackedge", &VnAxis::shadeBackEdge},
    {displayTextRows, subrecord<&VnAxis::text>, "dispattr."},
    {displayTextRows, subrecord<&VnAxis::labels>, "labeldispattr."},
};

constexpr PropertyOf<VnGraph> graphRows[] = {
    {commonRows},
    {positionRows, required},
    {"graphtype", &VnGraph::graphType},
    {"title", &VnGraph::title},
    {displayTextRows, subrecord<&VnGraph::titleText>, "title.dispattr."},
    {displayTextRows, subrecord<&VnGraph::pieText>, "pie.dispattr."},
    {"backcolor", &VnGraph::backColor},
    {borderRows},
    {"color", &VnGraph::color},
    {"depth", &VnGraph::depth},
    {"elevation", &VnGraph::elevation},
    {"legend", &VnGraph::legend},
    {displayTextRows, subrecord<&VnGraph::legendText>, "legend.dispattr."},
    {"overlappercent", &VnGraph::overlapPercent},
    {"perspective", &VnGraph::perspective},
    {"rotation", &VnGraph::rotation},
    {"shadecolor", &VnGraph::shadeColor},
    {"spacing", &VnGraph::spacing},
    {"series", &VnGraph::series},
    {"series.sort", &VnGraph::seriesSort},
    {"category", &VnGraph::category},
    {"category.sort", &VnGraph::categorySort},
    {"values", &VnGraph::values},
    {axisRows, subrecord<&VnGraph::seriesAxis>, "series."},
    {axisRows, subrecord<&VnGraph::categoryAxis>, "category."},
    {axisRows, subrecord<&VnGraph::valuesAxis>, "values."},
    {"range", &VnGraph::range, alwaysWritten | blankBefore},
};

PropertyList rowsOfGraph() { return graphRows; }

}  // namespace vn::tables
