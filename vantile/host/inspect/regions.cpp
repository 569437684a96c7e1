// The exported functions that walk the regions of a definition and the objects in them.
#include <vector>

#include "include/kqvne80info.h"
#include "vantile/host/inspect/members.h"

using namespace vn;
using namespace vn::inspect;

namespace {

struct BandRegion {
  const VnBand* band;
  VnInfoRegionKind kind;
  int number = 0;

  // This is set only for a group header.
  const VnGroup* group = nullptr;
};

const Members<VnInfoRegion> bandMembers = {
    {&VnInfoRegion::height, "height"},
    {&VnInfoRegion::heightAutosize, "height.autosize?"},
    {&VnInfoRegion::pointer, "pointer"},
    {&VnInfoRegion::color, "color"},
};

const Members<VnInfoRegion> groupMembers = {
    {&VnInfoRegion::by, "by"},
    {&VnInfoRegion::sort, "sort"},
    {&VnInfoRegion::newPage, "newpage"},
    {&VnInfoRegion::resetPageCount, "resetpagecount"},
};

std::vector<BandRegion> regionsInDisplayOrder(const VnInstance& vantile) {
  const auto& groups = vantile.groups;
  const int groupCount = int(groups.size());

  std::vector<BandRegion> regions;
  if (vantile.background) regions.push_back({vantile.background.get(), VNIK_BACKGROUND});
  for (const auto& header : vantile.headers) regions.push_back({header.get(), VNIK_HEADER, header->index});
  for (int i = 0; i < groupCount; ++i) regions.push_back({&groups[i]->header, VNIK_GROUPHEADER, i + 1, groups[i].get()});
  regions.push_back({&vantile.detail, VNIK_DETAIL});
  for (int i = 1; i <= groupCount; ++i) regions.push_back({&groups[groupCount - i]->trailer, VNIK_GROUPTRAILER, i});
  regions.push_back({&vantile.summary, VNIK_SUMMARY});
  regions.push_back({&vantile.footer, VNIK_FOOTER});
  if (vantile.foreground) regions.push_back({vantile.foreground.get(), VNIK_FOREGROUND});
  return regions;
}

}  // namespace

int vnInfoRegionFirst(VnInfoContext* context, VnInfoRegion* region) {
  inspectionOf(context).nextRegion = 0;
  return vnInfoRegionNext(context, region);
}

int vnInfoRegionNext(VnInfoContext* context, VnInfoRegion* region) {
  Inspection& inspection = inspectionOf(context);
  *region = {};
  inspection.band = nullptr;
  inspection.nextObject = 0;

  const std::vector<BandRegion> regions = regionsInDisplayOrder(inspection.vantile);
  if (inspection.nextRegion >= regions.size()) return 0;

  const BandRegion& next = regions[inspection.nextRegion++];
  inspection.band = next.band;
  region->kind = next.kind;
  region->number = next.number;
  fill({inspection, bandProperties(next.band->kind), *next.band}, bandMembers, *region);
  if (next.group) fill({inspection, groupProperties(), *next.group}, groupMembers, *region);
  return 1;
}

const void* vnInfoGetFirstObject(VnInfoContext* context) {
  inspectionOf(context).nextObject = 0;
  return vnInfoGetNextObject(context);
}

const void* vnInfoGetNextObject(VnInfoContext* context) {
  Inspection& inspection = inspectionOf(context);
  while (inspection.band && inspection.nextObject < inspection.band->objects.size()) {
    const VnObject* const object = inspection.band->objects[inspection.nextObject++].get();
    if (!object->generated) return object;
  }
  return nullptr;
}

// VnObjectType and VnInfoObjectType have the same values.
int vnInfoGetObjectType(VnInfoContext*, const void* object) { return object ? int(static_cast<const VnObject*>(object)->type) : -1; }
