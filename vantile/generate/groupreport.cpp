// The group style. Its header has the title, the date, and the headings between two bars.
#include <algorithm>
#include <string>

#include "platform/draw/device.h"
#include "vantile/generate/layouts.h"
#include "vantile/generate/looks.h"
#include "vantile/generate/objects.h"
#include "vantile/record/messages.h"

namespace vn::generator {
namespace {

// The date is as wide as this text.
constexpr std::string_view dateSample = "January 16, 1992         ";

class GroupReport {
 public:
  GroupReport(Draft& draft, const Fields& fields) : draft_(draft), style_(draft.style), fields_(fields) {
    // The date takes the line below the title.
    titleLines_ = style_.title ? 2 + int(std::ranges::count(*style_.title, '\n')) : 1;
    headerHeight_ = draft.textHeight(titleLines_ + headingLinesOf(fields)) + style_.unitsY(pixelsOfHundredths(8)) + headerMargins();
  }

  void write() {
    writeBands();
    long x = style_.leftMargin;
    for (const Field& field : fields_.all) {
      if (!field.isComputedField()) x += writeField(field, x) + style_.horizontalSpread;
    }

    writeBar(draft_.textHeight(titleLines_) + style_.unitsX(1), x);
    writeBar(headerHeight_ - style_.unitsY(barPixels() + 1), x);
    if (style_.title) writeTitle(*style_.title);
    writeDate();
  }

 private:
  // Converts hundredths of an inch.
  static int pixelsOfHundredths(int hundredths) { return platform::screenDevice().logPixelsY * hundredths / 100; }
  static int barPixels() { return pixelsOfHundredths(5); }

  int headerMargins() const { return style_.headerTopMargin + style_.headerBottomMargin; }
  bool isGrouped(const Field& field) const { return std::ranges::count(style_.groupColumns, &field - fields_.all.data() + 1) > 0; }
  bool hasSums(const Field& field) const { return field.isNumeric() && !isGrouped(field) && !field.isComputedField(); }

  void endInBold() {
    writeBoldLook(draft_);
    draft_ << ")";
  }

  void writeBands() {
    const bool hasAnySums = std::ranges::any_of(fields_.all, [&](const Field& field) { return hasSums(field); });
    const int totalsHeight = draft_.textHeight(1) * 3 / 2;
    int groupHeight = draft_.textHeight(1);
    int rowHeight = draft_.rowHeight();
    for (const Field& field : fields_.all) {
      rowHeight = std::max(rowHeight, field.height);
      if (isGrouped(field)) groupHeight = std::max(groupHeight, field.height);
    }

    if (hasAnySums) draft_ << "\r\nsummary(height=" << totalsHeight << ")";
    draft_ << "\r\nfooter(height=" << totalsHeight << ")";
    writePageNumber();
    draft_ << "\r\nheader(height=" << headerHeight_ << ")";
    draft_ << "\r\ngroup(level=1 header.height=" << groupHeight + headerMargins() << " trailer.height=" << (hasAnySums ? totalsHeight : 0);
    draft_ << " newpage=" << YesNo{style_.newPage} << " resetpagecount=" << YesNo{style_.resetPageCount} << " by=(";
    for (const int position : style_.groupColumns) draft_ << " " << Quoted{fields_.nameAt(position)};
    draft_ << "))\r\ndetail(height=" << rowHeight + style_.detailTopMargin + style_.detailBottomMargin << ")";
  }

  void writePageNumber() {
    const std::string page = message(Message::page);
    const std::string of = message(Message::of);
    const platform::Size size = draft_.sizeOf(page + " 99999 " + of + " 99999", draft_.textFont);
    draft_ << "\r\ncompute(band=footer " << Place{style_.unitsX(1), style_.unitsY(1), size.cy, size.cx} << "alignment=\"0\" ";
    draft_ << "expression=\"'" << page << " ' + page() + ' " << of << " ' + pagecount()\" ";
    endInBold();
  }

  // Returns the width that the column and its heading need.
  int writeField(const Field& field, long x) {
    const Place place{x, style_.detailTopMargin, draft_.heightOf(field), draft_.widthOf(field)};
    if (isGrouped(field)) {
      beginColumn(draft_, "header.1", field, place);
    } else {
      // A given column goes on in the line of the object before it.
      beginColumn(draft_, "detail", field, place, fields_.areDescribed ? "\r\n" : "");
    }
    if (fields_.areDescribed) {
      endDescribedColumn(draft_, field, 0);
    } else {
      writeGivenLook(draft_, field, field.alignment);
      draft_ << ")";
    }

    if (hasSums(field)) {
      writeSum(field, place, "trailer.1", "group 1");
      writeSum(field, place, "summary", "all");
    }
    const long headingY = draft_.textHeight(titleLines_) + style_.unitsY(platform::screenDevice().logPixelsY / 16) + style_.headerTopMargin;
    return fields_.areDescribed ? writeDescribedHeading(draft_, field, place, headingY, 0) : writeGivenHeading(field, place, headingY);
  }

  void writeSum(const Field& field, const Place& column, std::string_view band, std::string_view range) {
    draft_ << "\r\ncompute(band=" << band << " " << Place{column.x, column.y, draft_.rowHeight(), column.width} << "alignment=\"1\" ";
    draft_ << "expression=\"sum(" << field.name << " for " << range << ")\" ";
    writeBoldLook(draft_);
    if (!field.format.empty()) draft_ << "format=" << Quoted{field.format} << " ";
    draft_ << ")";
  }

  int writeGivenHeading(const Field& field, const Place& column, long y) {
    const platform::Size size = draft_.sizeOf(field.headingOrName(), draft_.textFont);
    const int width = std::max(size.cx, int(column.width));
    beginText(draft_, "header", field.headingOrName(), {column.x, y, size.cy, width});
    draft_ << "name=" << field.name << "_t ";
    writeTextLook(draft_);
    draft_ << ")";
    return width;
  }

  void writeBar(long y, long width) {
    draft_ << "\r\nrectangle(band=header x='0' y='" << y << "' height='" << style_.unitsY(barPixels()) << "' width='" << width;
    draft_ << "' brush.hatch='6' brush.color='0' pen.style='5' pen.width='10' pen.color='553648127' background.mode='1' "
              "background.color='553648127')";
  }

  void writeTitle(const std::string& title) {
    const platform::Size size = draft_.sizeOf(title, draft_.textFont);
    beginText(draft_, "header", asHeading(title), {0, style_.unitsY(1), size.cy, 2L * size.cx});
    draft_ << "alignment=\"0\" ";
    endInBold();
  }

  void writeDate() {
    const platform::Size size = draft_.sizeOf(dateSample, draft_.textFont);
    draft_ << "\r\ncompute(band=header " << Place{0, style_.unitsY((titleLines_ - 1L) * draft_.textFont.lineHeight + 1), size.cy, size.cx};
    draft_ << "alignment=\"0\" format='[shortdate]'expression=\"today()\" ";
    endInBold();
  }

  Draft& draft_;
  const Style& style_;
  const Fields& fields_;
  int titleLines_;
  int headerHeight_;
};

}  // namespace

void layOutGroupReport(Draft& draft, Fields& fields) { GroupReport(draft, fields).write(); }

}  // namespace vn::generator
