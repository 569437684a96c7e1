#pragma once
// Rows that several statements share, and how a table is made of them.

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"

namespace vn {

using namespace options;
using enum VnObjectType;

// The rows of each type of object.
PropertyList bitmapRows(), columnRows(), computeRows(), ellipseRows(), lineRows(), rectangleRows(), roundRectangleRows(), textRows(),
    tableBlobRows(), graphRows(), crosstabRows(), reportRows(), oleRows(), buttonRows(), groupBoxRows();
PropertyList columnFieldRows(), computedFieldRows();  // in a rich text Vantile

template <class T, std::size_t N>
PropertyTable tableOf(const PropertyOf<T> (&rows)[N], const PropertyOptions& usual) {
  T fresh;
  return {rows, fresh, usual};
}

template <int... Style>
constexpr PropertyOptions inStyle = when([](const VnInstance& vantile, const Record&) { return ((vantile.processing == Style) || ...); });

constexpr PropertyOf<VnObject> commonProperties[] = {
    {"name", &VnObject::name, word | names},
    {"visible", &VnObject::visible, layout | missing("1")},
    {"pointer", &VnObject::pointer},
    {"tag", &VnObject::tag},
    {"moveable", &VnObject::moveable, digit | except(report)},
    {"moveable", &VnObject::moveable, digit | ignored | only(report)},
    {"sizetodisplay", &VnObject::sizeToDisplay, digit | layout | only(ole, graph)},
    {"resizeable", &VnObject::resizeable, digit | except(report)},
    {"resizeable", &VnObject::resizeable, digit | ignored | only(report)},
    {"righttoleft", &VnObject::rightToLeft, digit | only(column, groupBox)},
    {"slideleft", &VnObject::slideLeft, layout},
    {"height.autosize", &VnObject::heightAutosize, layout | only(column, compute, text, report)},
    {"hidesnaked", &VnObject::hideSnaked, digit | unlisted | layout},
    {"slideup", &VnObject::slideUp, layout},
    {"band", &VnObject::band, layout},
    {"width.autosize", &VnObject::widthAutosize, unwritten | layout | only(column, compute)},
};
constexpr PropertyOf<VnObject> placeProperties[] = {
    {"x", &VnObject::x, layout},
    {"y", &VnObject::y, layout},
    {"height", &VnObject::height, layout},
    {"width", &VnObject::width, layout},
};
constexpr PropertyOf<VnObject> borderProperties[] = {
    {"border", &VnObject::border, missing("0")},
    {"accent", &VnObject::border, missing("0") | hidden | only(column, compute, text)},
};

constexpr PropertyOf<VnFont> fontProperties[] = {
    {"font.charset", &VnFont::charset, layout},
    {"font.face", &VnFont::face, layout},
    {"font.family", &VnFont::family, layout},
    {"font.height", &VnFont::height, layout},
    {"font.italic", &VnFont::italic, layout},
    {"font.pitch", &VnFont::pitch, layout},
    {"font.strikethrough", &VnFont::strikethrough, layout},
    {"font.weight", &VnFont::weight, layout},
    {"font.width", &VnFont::width, layout},
    {"font.underline", &VnFont::underline, layout},
    {"font.escapement", &VnFont::escapement, layout},
};
constexpr PropertyOf<VnFont> orientationProperties[] = {
    {"font.orientation", &VnFont::orientation, layout},
};
constexpr PropertyOf<VnBackground> backgroundProperties[] = {
    {"background.mode", &VnBackground::mode},
    {"background.color", &VnBackground::color},
};
constexpr PropertyOf<VnTextual> textualProperties[] = {
    {fontProperties, part<&VnTextual::font>},
    {orientationProperties, part<&VnTextual::font>, {}, unwritten},
    {backgroundProperties, part<&VnTextual::background>},
};

constexpr PropertyOf<VnHtml> htmlProperties[] = {
    {"html.link", &VnHtml::link},
    {"html.linkArgs", &VnHtml::linkArguments, as(" @=% ")},
    {"html.linkTarget", &VnHtml::linkTarget},
    {"html.valueIsHtml", &VnHtml::valueIsHtml, unwritten | except(bitmap)},
    {"html.appendedHtml", &VnHtml::appendedHtml, unwritten},
};

}  // namespace vn
