#pragma once
// The vocabulary in which the property tables of this folder are written, and the rows that several statements share.
// See property.h for the form of a row. Only the tables and record/objects.cpp include this header.

#include <climits>
#include <cstddef>

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"

namespace vn::tables {

using enum PropertyFlag;
using enum VnObjectType;

// A second keyword for a member that already has one.
constexpr PropertyOptions alias = unlisted | unwritten;

// The name of an object or a column.
constexpr PropertyOptions asName = asWord | lowerCase;

// Each of these functions sets one member of PropertyOptions, where its meaning is explained.
constexpr PropertyOptions range(int minimum, int maximum = INT_MAX) {
  PropertyOptions options;
  options.minimum = minimum;
  options.maximum = maximum;
  return options;
}

constexpr PropertyOptions ifMissing(const char* value) {
  PropertyOptions options;
  options.missingValue = value;
  return options;
}

constexpr PropertyOptions writtenAs(const char* pattern) {
  PropertyOptions options;
  options.writePattern = pattern;
  return options;
}

constexpr PropertyOptions writtenIf(PropertyOptions::WriteCondition condition) {
  PropertyOptions options = hasWriteCondition;
  options.writeCondition = condition;
  return options;
}

constexpr PropertyOptions normalizedBy(PropertyOptions::Normalizer normalizer) {
  PropertyOptions options = hasNormalizer;
  options.normalizer = normalizer;
  return options;
}

// Restricts a row to some types of objects, or some kinds of bands.
template <class... Type>
constexpr PropertyOptions only(Type... type) {
  PropertyOptions options;
  options.typeMask = ((1u << unsigned(type)) | ...);
  return options;
}

template <class... Type>
constexpr PropertyOptions except(Type... type) {
  PropertyOptions options;
  options.typeMask = ~only(type...).typeMask;
  return options;
}

// The spacing of the written syntax is irregular, and must stay so because applications search and compare these texts.
// In these patterns "@" is replaced by the keyword and "%" by the value.
constexpr PropertyOptions noBlanks = writtenAs("@=%");
constexpr PropertyOptions blankBefore = writtenAs(" @=%");
constexpr PropertyOptions blankAfter = writtenAs("@=% ");
constexpr PropertyOptions blanksAround = writtenAs(" @=% ");
constexpr PropertyOptions lineBreakAfter = writtenAs(" @=%\r\n ");

// The property is written only if the Vantile has one of these presentation styles.
template <VnStyle... Style>
constexpr PropertyOptions writtenInStyle = writtenIf([](const VnInstance& vantile, const Record&) {
  return ((vantile.processing == Style) || ...);
});

// Builds the table for the record T, whose initial member values become the defaults. `commonOptions` apply to all rows, and give a write
// pattern to those that have none of their own.
template <class T, std::size_t Size>
PropertyTable makeTable(const PropertyOf<T> (&rows)[Size], const PropertyOptions& commonOptions = blanksAround) {
  T prototype;
  return {rows, prototype, commonOptions};
}

// The rows of each type of object. Rectangles and ellipses share those of a shape.
PropertyList rowsOfBitmap();
PropertyList rowsOfButton();
PropertyList rowsOfColumn();
PropertyList rowsOfCompute();
PropertyList rowsOfCrosstab();
PropertyList rowsOfGraph();
PropertyList rowsOfGroupBox();
PropertyList rowsOfLine();
PropertyList rowsOfOle();
PropertyList rowsOfReport();
PropertyList rowsOfRichTextColumn();
PropertyList rowsOfRichTextCompute();
PropertyList rowsOfRoundRectangle();
PropertyList rowsOfShape();
PropertyList rowsOfTableBlob();
PropertyList rowsOfText();

constexpr PropertyOf<VnObject> commonRows[] = {
    {"name", &VnObject::name, asName, Effects::names},
    {"visible", &VnObject::visible, ifMissing("1"), Effects::layout},
    {"pointer", &VnObject::pointer},
    {"tag", &VnObject::tag},
    {"moveable", &VnObject::moveable, asDigit | except(report)},
    {"moveable", &VnObject::moveable, asDigit | ignored | only(report)},
    {"sizetodisplay", &VnObject::sizeToDisplay, asDigit | only(ole, graph), Effects::layout},
    {"resizeable", &VnObject::resizeable, asDigit | except(report)},
    {"resizeable", &VnObject::resizeable, asDigit | ignored | only(report)},
    {"righttoleft", &VnObject::rightToLeft, asDigit | only(column, groupBox)},
    {"slideleft", &VnObject::slideLeft, Effects::layout},
    {"height.autosize", &VnObject::heightAutosize, only(column, compute, text, report), Effects::layout},
    {"hidesnaked", &VnObject::hideSnaked, asDigit | unlisted, Effects::layout},
    {"slideup", &VnObject::slideUp, Effects::layout},
    {"band", &VnObject::band, Effects::layout},
    {"width.autosize", &VnObject::widthAutosize, unwritten | only(column, compute), Effects::layout},
};

constexpr PropertyOf<VnObject> positionRows[] = {
    {"x", &VnObject::x, Effects::layout},
    {"y", &VnObject::y, Effects::layout},
    {"height", &VnObject::height, Effects::layout},
    {"width", &VnObject::width, Effects::layout},
};

constexpr PropertyOf<VnObject> borderRows[] = {
    {"border", &VnObject::border, ifMissing("0")},
    {"accent", &VnObject::border, ifMissing("0") | alias | only(column, compute, text)},
};

constexpr PropertyOf<VnFont> fontRows[] = {
    {"font.charset", &VnFont::charset, Effects::layout},
    {"font.face", &VnFont::face, Effects::layout},
    {"font.family", &VnFont::family, Effects::layout},
    {"font.height", &VnFont::height, Effects::layout},
    {"font.italic", &VnFont::italic, Effects::layout},
    {"font.pitch", &VnFont::pitch, Effects::layout},
    {"font.strikethrough", &VnFont::strikethrough, Effects::layout},
    {"font.weight", &VnFont::weight, Effects::layout},
    {"font.width", &VnFont::width, Effects::layout},
    {"font.underline", &VnFont::underline, Effects::layout},
    {"font.escapement", &VnFont::escapement, Effects::layout},
};

// This row is separate because only graphs write it.
constexpr PropertyOf<VnFont> orientationRows[] = {
    {"font.orientation", &VnFont::orientation, Effects::layout},
};

constexpr PropertyOf<VnBackground> backgroundRows[] = {
    {"background.mode", &VnBackground::mode},
    {"background.color", &VnBackground::color, Effects::paint},
};

constexpr PropertyOf<VnTextual> textualRows[] = {
    {fontRows, subrecord<&VnTextual::font>},
    {orientationRows, subrecord<&VnTextual::font>, {}, unwritten},
    {backgroundRows, subrecord<&VnTextual::background>},
};

constexpr PropertyOf<VnHtml> htmlRows[] = {
    {"html.link", &VnHtml::link},
    {"html.linkArgs", &VnHtml::linkArguments, blanksAround},
    {"html.linkTarget", &VnHtml::linkTarget},
    {"html.valueIsHtml", &VnHtml::valueIsHtml, unwritten | except(bitmap)},
    {"html.appendedHtml", &VnHtml::appendedHtml, unwritten},
};

}  // namespace vn::tables
