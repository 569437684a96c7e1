// Bands, groups, and the columns whose repeated values stay blank.
#include "vantile/record/tables/common.h"

namespace vn {

constexpr PropertyOf<VnBand> heightProperties[] = {
    {"height", &VnBand::height, always | bands},
};
constexpr PropertyOf<VnBand> lookProperties[] = {
    {"color", &VnBand::color},
    {"pointer", &VnBand::pointer},
};

constexpr PropertyOptions written = when([](const VnInstance& vantile, const Record&) { return vantile.processing != richTextStyle; });
constexpr PropertyOf<VnBand> bandList[] = {
    {heightProperties, written},
    {lookProperties, inBands | written},
    {"height.autosize", &VnBand::heightAutosize, inBands | layout | only(VnBand::detail) | as(" @=%") | written},
    {"text", &VnBand::text,
     inDocuments | always | only(VnBand::header, VnBand::footer, VnBand::detail) | as("@=%") | inStyle<richTextStyle>},
};

constexpr PropertyOf<VnGroup> groupList[] = {
    {"level", &VnGroup::level, always},
    {heightProperties, part<&VnGroup::header>, "header."},
    {heightProperties, part<&VnGroup::trailer>, "trailer."},
    {"by", &VnGroup::by, required},
    {lookProperties, part<&VnGroup::header>, "header."},
    {lookProperties, part<&VnGroup::trailer>, "trailer."},
    {"sort", &VnGroup::sort, as(" @=%") | bareBackslash},
    {"newpage", &VnGroup::newPage},
    {"resetpagecount", &VnGroup::resetPageCount},
};

constexpr PropertyOf<VnInstance> sparseList[] = {
    {"names", &VnInstance::sparseNames, required | unlisted | as("@=%") | bareBackslash},
};

const PropertyTable& bandProperties(VnBand::Kind kind) {
  static const auto of = [](VnBand::Kind one) {
    VnBand fresh(one);
    return PropertyTable(bandList, fresh, as("@=% "), only(one).types);
  };
  static const PropertyTable header = of(VnBand::header), footer = of(VnBand::footer), detail = of(VnBand::detail),
                             others = of(VnBand::summary);
  return kind == VnBand::header ? header : kind == VnBand::footer ? footer : kind == VnBand::detail ? detail : others;
}

const PropertyTable& groupProperties() {
  static const PropertyTable table = tableOf(groupList, as("@=% "));
  return table;
}

const PropertyTable& sparseProperties() {
  static const PropertyTable table = tableOf(sparseList, {});
  return table;
}

}  // namespace vn
