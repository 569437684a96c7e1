// The tabular, grid and query styles.
#include <algorithm>
#include <string>

#include "hostapi/text.h"
#include "vantile/generate/layouts.h"
#include "vantile/generate/looks.h"
#include "vantile/generate/objects.h"

namespace vn::generator {
namespace {

// The first and the last column of a crosstab must have room for a label as wide as this.
constexpr std::string_view grandTotalSample = "GrandWWWTotal";

// In a grid a column is as wide as its heading.
int columnWidthBelow(const Draft& draft, const Field& field, std::string_view heading) {
  const bool isGrid = draft.style.processing == gridStyle || draft.style.processing == crosstabStyle;
  return std::max(draft.widthOf(field), isGrid ? std::max(draft.textWidth(heading), widthInCallersFont(draft, heading)) : 0);
}

int headerHeightFor(const Draft& draft, int lines) {
  return draft.textHeight(lines) + draft.style.headerTopMargin + draft.style.headerBottomMargin;
}
int detailHeightFor(const Draft& draft, int rowHeight) { return rowHeight + draft.style.detailTopMargin + draft.style.detailBottomMargin; }

void writeGivenBands(Draft& draft, const Fields& fields) {
  const VnInstance* const source = draft.description.source;
  const auto headerHeight = [&](int number, int lines) {
    if (!source) return headerHeightFor(draft, lines);
    const VnBand* const sameNumber = draft.description.keepsHeaderHeights ? source->findHeader(number) : nullptr;
    return sameNumber ? sameNumber->height : source->headers.front()->height;
  };

  if (draft.style.headerBands <= 1) {
    draft << "\r\nheader(height=" << headerHeight(1, headingLinesOf(fields)) << ")";
  } else {
    for (int number = 1; number <= draft.style.headerBands; number++)
      draft << "\r\nheader[" << number << "](height=" << headerHeight(number, 1) << ")";
  }
  draft << "\r\ndetail(height=" << (source ? source->detail.height : detailHeightFor(draft, draft.rowHeight())) << ")";
}

void writeGivenCompute(Draft& draft, const Field& field, const Place& place) {
  const Appearance& columns = draft.description.columns;
  draft << place << "alignment=\"" << field.alignment << "\" ";
  writeBoldFont(draft, columns);
  writeColors(draft, columns);
  writeBorder(draft, columns);
  draft << " ";
}

void writeGivenTableColumn(Draft& draft, const Field& field, const Place& place, int pass, TabOrder& tabOrder) {
  const Style& style = draft.style;
  draft << "id=" << field.id << " " << place;
  writeRowInDetail(draft, pass);
  if (!style.isReport && style.presentation != Presentation::crosstab) tabOrder.writeNext(draft);
  writeGivenLook(draft, field, field.alignment);
}

// Returns the width of the object. A column is as wide as its look, and a computed field at least as wide as its place too.
int writeCopiedObject(Draft& draft, const Fields& fields, const Field& field, const Place& place, int pass) {
  const bool holdsGrandTotal = &field == (field.isComputedField() ? &fields.all.back() : &fields.all.front());
  const int leastWidth =
      std::max(field.isComputedField() ? int(place.width) : 0, holdsGrandTotal ? widthInCallersFont(draft, grandTotalSample) : 0);
  const int width = copyObject(draft, field, place.x, leastWidth);
  if (!field.isComputedField()) writeRowInDetail(draft, pass);
  draft << " ";
  return width;
}

// Returns the width of the object.
int writeGivenObject(Draft& draft, const Fields& fields, const Field& field, long x, int pass, TabOrder& tabOrder) {
  if (field.isComputedField()) {
    draft << "\r\ncompute(band=detail expression = " << Quoted{field.expression} << " ";
  } else {
    draft << "\r\ncolumn(band=detail ";
  }

  int width = columnWidthBelow(draft, field, field.headingOrName());
  const int givenHeight = draft.description.columns.height;
  const Place place{x, draft.style.detailTopMargin, givenHeight ? givenHeight : draft.rowHeight(), width};
  if (field.look) {
    width = writeCopiedObject(draft, fields, field, place, pass);
  } else if (field.isComputedField()) {
    writeGivenCompute(draft, field, place);
  } else {
    writeGivenTableColumn(draft, field, place, pass, tabOrder);
  }

  draft << "name=" << field.name;
  if (draft.style.rowsPerDetail != 1 && !field.isComputedField()) draft << "_" << pass + 1;
  draft << " )";
  return width;
}

// Returns the width of the heading, which is at least that of its column.
int writeGivenHeading(Draft& draft, const Field& field, long x, int pass) {
  const Style& style = draft.style;
  const platform::Size size = draft.sizeOf(field.headingOrName(), draft.textFont);
  const int givenHeight = draft.description.texts.height;
  const int width = std::max(size.cx, field.width);

  const std::string band = style.headerBands <= 1 ? "header" : "header[" + std::to_string(style.headerBands) + "]";
  beginText(draft, band, field.heading.empty() ? vm::textToHeading(field.name) : field.heading,
            {x, style.headerTopMargin, givenHeight ? givenHeight : size.cy, width});
  writeTextLook(draft);
  if (style.presentation == Presentation::crosstab) draft << " alignment=\"0\" ";
  endGivenText(draft, field, pass);
  return width;
}

}  // namespace

void layOutDescribedTable(Draft& draft, Fields& fields) {
  const Style& style = draft.style;
  int rowHeight = draft.rowHeight();
  for (const Field& field : fields.all) rowHeight = std::max(rowHeight, field.height);
  draft << "\r\nheader(height=" << headerHeightFor(draft, headingLinesOf(fields)) << ")";
  draft << "\r\ndetail(height=" << detailHeightFor(draft, rowHeight) << ")";

  TabOrder tabOrder;
  long x = style.leftMargin;
  for (int pass = 0; pass < style.rowsPerDetail; pass++) {
    for (const Field& field : fields.all) {
      const Place place{x, style.detailTopMargin, draft.heightOf(field), columnWidthBelow(draft, field, field.heading)};
      beginColumn(draft, "detail", field, place);
      writeRowInDetail(draft, pass);
      tabOrder.writeNextIfEditable(draft, fields, field);
      endDescribedColumn(draft, field, pass);
      x += writeDescribedHeading(draft, field, place, style.headerTopMargin, pass) + style.horizontalSpread;
    }
    x += style.leftMargin;
  }
}

void layOutGivenTable(Draft& draft, Fields& fields) {
  const Style& style = draft.style;
  writeGivenBands(draft, fields);

  TabOrder tabOrder;
  long x = style.leftMargin;
  for (int pass = 0; pass < style.rowsPerDetail; pass++) {
    for (Field& field : fields.all) {
      field.width = writeGivenObject(draft, fields, field, x, pass, tabOrder);
      x += writeGivenHeading(draft, field, x, pass) + style.horizontalSpread;
    }
    x += style.leftMargin;
  }
}

}  // namespace vn::generator
