#include "vantile/generate/objects.h"

#include <algorithm>

#include "vantile/generate/editstyles.h"
#include "vantile/generate/looks.h"

namespace vn::generator {

bool isEditable(const Draft& draft, const Fields& fields, const Field& field) {
  const bool canChange = draft.style.isQuery || (!fields.updateTable.empty() && field.isWritable && !field.isIdentity);
  return canChange && field.type.type != VnValueType::timestamp;
}

void TabOrder::writeNextIfEditable(Draft& draft, const Fields& fields, const Field& field) {
  if (isEditable(draft, fields, field)) writeNext(draft);
}

void beginColumn(Draft& draft, std::string_view band, const Field& field, const Place& place, std::string_view separator) {
  draft << separator << "column(band=" << band << " id=" << field.id << " " << place;
}

void writeRowInDetail(Draft& draft, int pass) {
  if (draft.style.rowsPerDetail != 1) draft << "row_in_detail=" << pass + 1 << " ";
}

void endDescribedColumn(Draft& draft, const Field& field, int pass, EditLimits limits) {
  if (field.isBitmap) draft << "bitmapname=yes ";
  if (!field.format.empty()) draft << "format=" << Quoted{field.format} << " ";
  if (field.editStyle) {
    writeEditStyle(draft, *field.editStyle);
  } else if (limits == EditLimits::written) {
    if (field.type.type == VnValueType::character) draft << "edit.limit=" << (draft.style.isQuery ? 0 : field.type.size) << " ";
    if (field.textCase != TextCase::any) draft << "edit.case=" << (field.textCase == TextCase::upper ? "upper " : "lower ");
  }

  draft << "alignment=\"" << field.alignment << "\" ";
  writeColumnLook(draft, field);
  draft.writeName(field, NameOf::column, pass);
  draft << ")";
}

void writeGivenLook(Draft& draft, const Field& field, int alignment) {
  draft << "alignment=\"" << alignment << "\" ";
  writeColumnLook(draft, field);
}

void beginText(Draft& draft, std::string_view band, std::string_view text, const Place& place) {
  draft << "\r\ntext(band=" << band << " text=" << Quoted{text} << " " << place;
}

int writeDescribedHeading(Draft& draft, const Field& field, const Place& column, long y, int pass) {
  if (field.heading.empty()) return int(column.width);

  const platform::Size size = draft.sizeOf(field.heading, draft.textFont);
  const int width = std::max(size.cx, int(column.width));
  beginText(draft, "header", field.heading, {column.x, y, size.cy, width});
  writeTextLook(draft, field.headingAlignment);
  draft.writeName(field, NameOf::heading, pass);
  draft << ")";
  return width;
}

void endGivenText(Draft& draft, const Field& field, int pass) {
  draft << " name=" << field.name << "_t";
  if (draft.style.rowsPerDetail != 1) draft << "_" << pass + 1;
  draft << ")";
}

int headingLinesOf(const Fields& fields) {
  return fields.all.empty() ? 1 : std::ranges::max_element(fields.all, {}, &Field::headingLines)->headingLines;
}

}  // namespace vn::generator
