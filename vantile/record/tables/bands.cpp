// The properties of the band statements, of "group(" and of "sparse(".
#include "vantile/record/tables/common.h"

namespace vn::tables {

constexpr PropertyOf<VnBand> heightRows[] = {
    {"height", &VnBand::height, alwaysWritten, Effects::bands},
};

constexpr PropertyOf<VnBand> appearanceRows[] = {
    {"color", &VnBand::color, Effects::paint},
    {"pointer", &VnBand::pointer},
};

constexpr PropertyOptions writtenUnlessRichText =
    writtenIf([](const VnInstance& vantile, const Record&) { return vantile.processing != richTextStyle; });

constexpr PropertyOf<VnBand> bandRows[] = {
    {heightRows, writtenUnlessRichText},
    {appearanceRows, except(VnBand::summary) | notInRichText | writtenUnlessRichText},
    {appearanceRows, only(VnBand::summary)},
    {"height.autosize", &VnBand::heightAutosize, only(VnBand::detail) | notInRichText | blankBefore | writtenUnlessRichText,
     Effects::layout},
    {"text", &VnBand::text, except(VnBand::summary) | richTextOnly | alwaysWritten | noBlanks | writtenInStyle<richTextStyle>},
};

PropertyTable makeBandTable(VnBand::Kind kind) {
  VnBand prototype(kind);
  return {bandRows, prototype, blankAfter | only(kind)};
}

constexpr PropertyOf<VnGroup> groupRows[] = {
    {"level", &VnGroup::level, alwaysWritten},
    {heightRows, subrecord<&VnGroup::header>, "header."},
    {heightRows, subrecord<&VnGroup::trailer>, "trailer."},
    {"by", &VnGroup::by, required},
    {appearanceRows, subrecord<&VnGroup::header>, "header."},
    {appearanceRows, subrecord<&VnGroup::trailer>, "trailer."},
    {"sort", &VnGroup::sort, blankBefore | plainBackslashes},
    {"newpage", &VnGroup::newPage},
    {"resetpagecount", &VnGroup::resetPageCount},
};

constexpr PropertyOf<VnInstance> sparseRows[] = {
    {"names", &VnInstance::sparseNames, required | unlisted | noBlanks | plainBackslashes},
};

}  // namespace vn::tables

namespace vn {

const PropertyTable& bandProperties(VnBand::Kind kind) {
  static const PropertyTable header = tables::makeBandTable(VnBand::header);
  static const PropertyTable footer = tables::makeBandTable(VnBand::footer);
  static const PropertyTable detail = tables::makeBandTable(VnBand::detail);
  static const PropertyTable summary = tables::makeBandTable(VnBand::summary);

  switch (kind) {
    case VnBand::header:
      return header;
    case VnBand::footer:
      return footer;
    case VnBand::detail:
      return detail;
    default:
      // The bands of groups and the two layers have the same properties as the summary.
      return summary;
  }
}

const PropertyTable& groupProperties() {
  static const PropertyTable table = tables::makeTable(tables::groupRows, tables::blankAfter);
  return table;
}

const PropertyTable& sparseProperties() {
  static const PropertyTable table = tables::makeTable(tables::sparseRows);
  return table;
}

}  // namespace vn
