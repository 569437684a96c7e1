// The form and label styles. A form consists of strips: when its fields reach the style's vertical size, the rest go on to their right.
#include <algorithm>
#include <span>

#include "hostapi/text.h"
#include "vantile/generate/layouts.h"
#include "vantile/generate/looks.h"
#include "vantile/generate/objects.h"

namespace vn::generator {
namespace {

using Strip = std::span<const Field>;

// The next strip begins at `x`, and the strips so far reach down to `bottom`.
struct FormCursor {
  long x = 0;
  long bottom = 0;
  int pass = 0;
  TabOrder tabOrder{};
};

// A given field has no label of its own. Its heading serves, and is measured in the font of the columns.
int labelHeightOf(const Draft& draft, const Field& field) {
  return field.label.empty() ? draft.sizeOf(field.heading, draft.columnFont).cy : draft.sizeOf(field.label, draft.textFont).cy;
}

int heightOfFormRow(const Draft& draft, const Field& field) { return std::max(draft.heightOf(field), labelHeightOf(draft, field)); }

// Returns as many of the fields as begin above the vertical size, but at least one.
Strip firstStripOf(const Draft& draft, Strip fields) {
  const Style& style = draft.style;
  long y = style.detailTopMargin;
  std::size_t count = 0;
  while (count < fields.size() && (count == 0 || style.verticalSize < 1 || y < style.verticalSize)) {
    y += heightOfFormRow(draft, fields[count++]) + style.verticalSpread;
  }
  return fields.first(count);
}

// `writeStrip` gets the strip, and all fields from there on.
void layOutStrips(Draft& draft, Strip fields, const auto& writeStrip) {
  const Style& style = draft.style;
  FormCursor cursor{.x = style.leftMargin};
  for (; cursor.pass < style.rowsPerDetail; cursor.pass++) {
    for (Strip rest = fields; !rest.empty();) {
      const Strip strip = firstStripOf(draft, rest);
      writeStrip(strip, rest, cursor);
      rest = rest.subspan(strip.size());
    }
    cursor.x += style.leftMargin;
  }
  draft << "\r\ndetail(height=" << cursor.bottom + style.detailBottomMargin << ")";
}

void writeDescribedStrip(Draft& draft, const Fields& fields, Strip strip, FormCursor& cursor) {
  const Style& style = draft.style;
  int columnWidth = 0;
  int leftLabelWidth = 0;
  int rightLabelWidth = 0;
  for (const Field& field : strip) {
    int& labelWidth = field.hasLabelOnRight ? rightLabelWidth : leftLabelWidth;
    labelWidth = std::max(labelWidth, draft.textWidth(field.label));
    columnWidth = std::max(columnWidth, draft.widthOf(field));
  }

  const long rightLabelX = cursor.x + leftLabelWidth + columnWidth + 2 * style.horizontalSpread;
  long y = style.detailTopMargin;
  for (const Field& field : strip) {
    if (!field.label.empty()) {
      const int height = labelHeightOf(draft, field);
      beginText(draft, "detail", field.label,
                field.hasLabelOnRight ? Place{rightLabelX, y, height, rightLabelWidth} : Place{cursor.x, y, height, leftLabelWidth});
      writeTextLook(draft);
      draft.writeName(field, NameOf::heading, cursor.pass);
      draft << ")";
    }
    beginColumn(draft, "detail", field,
                {cursor.x + leftLabelWidth + style.horizontalSpread / 2, y, draft.heightOf(field), draft.widthOf(field)});
    writeRowInDetail(draft, cursor.pass);
    cursor.tabOrder.writeNextIfEditable(draft, fields, field);
    endDescribedColumn(draft, field, cursor.pass);
    y += heightOfFormRow(draft, field) + style.verticalSpread;
  }
  cursor.bottom = std::max(cursor.bottom, y);
  cursor.x += style.horizontalSpread + columnWidth + leftLabelWidth + rightLabelWidth;
}

// Of the given fields in a form or list, only those of the type `number` are aligned right.
int alignmentInList(const Field& field) { return field.type.type == VnValueType::number ? rightAligned : leftAligned; }

// The strip is as wide as the widest of all remaining fields.
void writeGivenStrip(Draft& draft, Strip strip, Strip remaining, FormCursor& cursor) {
  const Style& style = draft.style;
  int columnWidth = 0;
  int labelWidth = 0;
  for (const Field& field : remaining) {
    labelWidth = std::max(labelWidth, draft.sizeOf(field.headingOrName(), draft.columnFont).cx);
    columnWidth = std::max(columnWidth, draft.widthOf(field));
  }
  labelWidth += draft.sizeOf(": ", draft.columnFont).cx;

  long y = style.detailTopMargin;
  for (const Field& field : strip) {
    const std::string label = field.heading.empty() ? vm::textToHeading(field.name) + ":" : field.heading;
    beginText(draft, "detail", label, {cursor.x, y, labelHeightOf(draft, field), labelWidth});
    writeTextLook(draft);
    endGivenText(draft, field, cursor.pass);

    beginColumn(draft, "detail", field, {cursor.x + labelWidth + style.horizontalSpread, y, draft.rowHeight(), draft.widthOf(field)});
    if (!style.isReport) cursor.tabOrder.writeNext(draft);
    writeGivenLook(draft, field, alignmentInList(field));
    draft << ")";
    y += heightOfFormRow(draft, field) + style.verticalSpread;
  }
  cursor.bottom = std::max(cursor.bottom, y);
  cursor.x += style.horizontalSpread + columnWidth + labelWidth;
}

}  // namespace

void layOutDescribedForm(Draft& draft, Fields& fields) {
  layOutStrips(draft, fields.all, [&](Strip strip, Strip, FormCursor& cursor) { writeDescribedStrip(draft, fields, strip, cursor); });
}

void layOutGivenForm(Draft& draft, Fields& fields) {
  std::erase_if(fields.all, std::mem_fn(&Field::isComputedField));
  layOutStrips(draft, fields.all,
               [&](Strip strip, Strip remaining, FormCursor& cursor) { writeGivenStrip(draft, strip, remaining, cursor); });
}

void layOutColumnList(Draft& draft, Fields& fields) {
  const Style& style = draft.style;
  std::erase_if(fields.all, std::mem_fn(&Field::isComputedField));
  long y = 0;
  for (const Field& field : fields.all) {
    beginColumn(draft, "detail", field, {style.leftMargin, y + style.detailTopMargin, draft.heightOf(field), draft.widthOf(field)});
    if (fields.areDescribed) {
      endDescribedColumn(draft, field, 0, EditLimits::omitted);
    } else {
      writeGivenLook(draft, field, alignmentInList(field));
      draft << "name=" << field.name << " )";
    }
    y += draft.heightOf(field) + style.verticalSpread;
  }
  draft << "\r\ndetail(height=" << y << ")";
}

}  // namespace vn::generator
