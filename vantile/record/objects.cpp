#include "vantile/record/objects.h"

#include <iterator>
#include <optional>

#include "vantile/record/tables/common.h"

namespace vn {

namespace {

struct ObjectClass {
  std::string_view keyword;
  std::unique_ptr<VnObject> (*construct)();
  PropertyList (*rows)();
};

template <class T>
std::unique_ptr<VnObject> construct() {
  return std::make_unique<T>();
}

// In the order of VnObjectType.
constexpr ObjectClass objectClasses[] = {
    {"bitmap", construct<VnBitmap>, tables::rowsOfBitmap},
    {"column", construct<VnColumnObject>, tables::rowsOfColumn},
    {"compute", construct<VnCompute>, tables::rowsOfCompute},
    {"ellipse", construct<VnEllipse>, tables::rowsOfShape},
    {"line", construct<VnLine>, tables::rowsOfLine},
    {"rectangle", construct<VnRectangle>, tables::rowsOfShape},
    {"roundrectangle", construct<VnRoundRectangle>, tables::rowsOfRoundRectangle},
    {"text", construct<VnText>, tables::rowsOfText},
    {"tableblob", construct<VnTableBlob>, tables::rowsOfTableBlob},
    {"graph", construct<VnGraph>, tables::rowsOfGraph},
    {"crosstab", construct<VnCrosstab>, tables::rowsOfCrosstab},
    {"report", construct<VnReport>, tables::rowsOfReport},
    {"ole", construct<VnOle>, tables::rowsOfOle},
    {"button", construct<VnButton>, tables::rowsOfButton},
    {"groupbox", construct<VnGroupBox>, tables::rowsOfGroupBox},
};
static_assert(std::size(objectClasses) == objectTypeCount);

const ObjectClass& classOf(VnObjectType type) { return objectClasses[std::size_t(type)]; }

PropertyTable makeObjectTable(VnObjectType type, const PropertyList& rows) {
  return {rows, *makeObject(type), tables::blankAfter | tables::only(type)};
}

}  // namespace

std::unique_ptr<VnObject> makeObject(VnObjectType type) { return classOf(type).construct(); }

std::string_view statementKeyword(VnObjectType type) { return classOf(type).keyword; }

const PropertyTable& propertiesOf(VnObjectType type) {
  static std::optional<PropertyTable> cache[objectTypeCount];
  std::optional<PropertyTable>& table = cache[std::size_t(type)];
  if (!table) table.emplace(makeObjectTable(type, classOf(type).rows()));
  return *table;
}

const PropertyTable& richTextPropertiesOf(VnObjectType type) {
  static const PropertyTable columnTable = makeObjectTable(VnObjectType::column, tables::rowsOfRichTextColumn());
  static const PropertyTable computeTable = makeObjectTable(VnObjectType::compute, tables::rowsOfRichTextCompute());
  return type == VnObjectType::column ? columnTable : computeTable;
}

}  // namespace vn
