// The crosstab style. Its first fields are the row headings, of which all but the last form a group, and the others are values.
#include <algorithm>
#include <string>

#include "vantile/generate/layouts.h"
#include "vantile/generate/looks.h"

namespace vn::generator {
namespace {

// The level of the summary band; groups count from 1.
constexpr int grandTotalLevel = 0;

void beginTotal(Draft& draft, int level, const Place& place, const std::string& expression) {
  draft << "\r\ncompute(band=" << (level == grandTotalLevel ? "summary" : "trailer." + std::to_string(level)) << " ";
  draft << place << "alignment=\"1\" expression=" << Quoted{expression};
}

void writeTotalLabel(Draft& draft, int level, const Field& field, const Place& place) {
  const Appearance& texts = draft.description.texts;
  Appearance appearance = draft.description.columns;
  if (texts.font) appearance.font = texts.font;

  if (level == grandTotalLevel) {
    beginTotal(draft, level, place, "\"Grand Total\"");
    if (!texts.backgroundMode.empty()) appearance.backgroundMode = texts.backgroundMode;
    if (!texts.backgroundColor.empty()) appearance.backgroundColor = texts.backgroundColor;
    if (!texts.color.empty()) appearance.color = texts.color;
  } else {
    // STRING writes a datetime at midnight as its date.
    const std::string value = field.type.type == VnValueType::dateTime ? "string(" + field.name + ")" : field.name;
    beginTotal(draft, level, place, value + " + \" Total\"");
    draft << " ";
  }
  writeBoldFont(draft, appearance);
  writeColors(draft, appearance);
  draft << ")";
}

// Counts are added up.
std::string totalExpression(const std::string& computation, const Field& field, int level) {
  const bool isCount = computation == "count";
  const std::string range = level == grandTotalLevel ? "all " : "group " + std::to_string(level) + (isCount ? " " : "");
  return (isCount ? "sum" : computation) + "(" + field.name + " for " + range + ")";
}

void writeTotal(Draft& draft, int level, const Field& field, const Place& place, const std::string& computation) {
  constexpr std::string_view totalled[] = {"sum", "max", "min", "count", "avg"};
  if (std::ranges::count(totalled, computation) == 0) return;

  beginTotal(draft, level, place, totalExpression(computation, field, level));
  draft << " ";
  if (field.look) {
    copyLookForTotal(draft, *field.look);
  } else {
    writeBoldFont(draft, draft.description.columns);
    writeColors(draft, draft.description.columns);
    if (level == grandTotalLevel) writeBorder(draft, draft.description.columns);
  }
  draft << ")";
}

std::string computationOfValue(const CrosstabSettings& crosstab, int value) {
  const int index = crosstab.valueCount > 0 ? value % crosstab.valueCount : value;
  return index < std::ssize(crosstab.computations) ? crosstab.computations[index] : std::string();
}

// Writes the trailer of the group of one row heading, if it has a group. The summary is written along with the first.
void writeTotalsOfRowHeading(Draft& draft, const Fields& fields, int rowHeading, int rowHeadings, int height) {
  const Style& style = draft.style;
  const bool hasGroup = rowHeading < rowHeadings - 1;
  long x = style.leftMargin;
  for (int index = 0; index < std::ssize(fields.all); index++) {
    const Field& field = fields.all[index];
    const Place place{x, style.detailTopMargin, height, std::max(field.width, draft.textWidth(field.headingOrName()))};
    if (index == rowHeading && hasGroup) writeTotalLabel(draft, rowHeading + 1, field, place);
    if (index == 0 && rowHeading == 0) writeTotalLabel(draft, grandTotalLevel, field, place);
    if (index >= rowHeadings) {
      const std::string computation = field.totalFunction.value_or(computationOfValue(style.crosstab, index - rowHeadings));
      if (hasGroup) writeTotal(draft, rowHeading + 1, field, place, computation);
      if (rowHeading == 0) writeTotal(draft, grandTotalLevel, field, place, computation);
    }
    x += place.width + style.horizontalSpread;
  }
}

}  // namespace

void layOutCrosstab(Draft& draft, Fields& fields) {
  layOutGivenTable(draft, fields);
  if (draft.style.crosstab.computations.empty()) return;

  const Description& description = draft.description;
  const int givenHeight = std::max(description.columns.height, description.texts.height);
  const long bandHeight = (givenHeight > 0 ? givenHeight : draft.textHeight(1)) * 3L / 2;
  draft << "\r\nsummary(height="
        << (description.source && description.source->summary.height > 1 ? description.source->summary.height : bandHeight) << ")";

  const int rowHeadings = std::min(draft.style.crosstab.rowCount, int(fields.all.size()));
  for (int rowHeading = 0; rowHeading < rowHeadings; rowHeading++) {
    if (rowHeading < rowHeadings - 1) {
      draft << "\r\ngroup(level=" << rowHeading + 1 << " header.height=1 trailer.height=" << bandHeight << "  by=( "
            << Quoted{fields.all[rowHeading].name} << "))";
    }
    writeTotalsOfRowHeading(draft, fields, rowHeading, rowHeadings, givenHeight > 0 ? givenHeight : draft.rowHeight());
  }
}

}  // namespace vn::generator
