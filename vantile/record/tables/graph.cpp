#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnDisplayText> displayTextProperties[] = {
    {"alignment", &VnDisplayText::alignment},
    {"autosize", &VnDisplayText::autoSize},
    {"backcolor", &VnDisplayText::backColor},
    {fontProperties, part<&VnDisplayText::font>},
    {orientationProperties, part<&VnDisplayText::font>},
    {"format", &VnDisplayText::format},
    {"textcolor", &VnDisplayText::textColor},
    {"displayexpression", &VnDisplayText::displayExpression},
};

constexpr PropertyOf<VnAxis> axisProperties[] = {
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
    {displayTextProperties, part<&VnAxis::text>, "dispattr."},
    {displayTextProperties, part<&VnAxis::labels>, "labeldispattr."},
};

constexpr PropertyOf<VnGraph> graphProperties[] = {
    {commonProperties},
    {placeProperties, required},
    {"graphtype", &VnGraph::graphType},
    {"title", &VnGraph::title},
    {displayTextProperties, part<&VnGraph::titleText>, "title.dispattr."},
    {displayTextProperties, part<&VnGraph::pieText>, "pie.dispattr."},
    {"backcolor", &VnGraph::backColor},
    {borderProperties},
    {"color", &VnGraph::color},
    {"depth", &VnGraph::depth},
    {"elevation", &VnGraph::elevation},
    {"legend", &VnGraph::legend},
    {displayTextProperties, part<&VnGraph::legendText>, "legend.dispattr."},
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
    {axisProperties, part<&VnGraph::seriesAxis>, "series."},
    {axisProperties, part<&VnGraph::categoryAxis>, "category."},
    {axisProperties, part<&VnGraph::valuesAxis>, "values."},
    {"range", &VnGraph::range, always | as(" @=%")},
};

PropertyList graphRows() { return graphProperties; }

}  // namespace vn
