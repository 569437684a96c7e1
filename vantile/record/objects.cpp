#include "vantile/record/objects.h"

#include "vantile/record/tables/common.h"

namespace vn {

namespace {

struct Kind {
  std::string_view word;
  std::unique_ptr<VnObject> (*make)();
  PropertyList (*rows)();
};

template <class T>
std::unique_ptr<VnObject> make() {
  return std::make_unique<T>();
}

constexpr Kind kinds[] = {
    // by VnObjectType
    {"bitmap", make<VnBitmap>, bitmapRows},
    {"column", make<VnColumnObject>, columnRows},
    {"compute", make<VnCompute>, computeRows},
    {"ellipse", make<VnEllipse>, ellipseRows},
    {"line", make<VnLine>, lineRows},
    {"rectangle", make<VnRectangle>, rectangleRows},
    {"roundrectangle", make<VnRoundRectangle>, roundRectangleRows},
    {"text", make<VnText>, textRows},
    {"tableblob", make<VnTableBlob>, tableBlobRows},
    {"graph", make<VnGraph>, graphRows},
    {"crosstab", make<VnCrosstab>, crosstabRows},
    {"report", make<VnReport>, reportRows},
    {"ole", make<VnOle>, oleRows},
    {"button", make<VnButton>, buttonRows},
    {"groupbox", make<VnGroupBox>, groupBoxRows},
};

PropertyTable tableOf(VnObjectType type, const PropertyList& rows) { return {rows, *makeObject(type), as("@=% "), only(type).types}; }

}  // namespace

std::unique_ptr<VnObject> makeObject(VnObjectType type) { return kinds[std::size_t(type)].make(); }
std::string_view statementKeyword(VnObjectType type) { return kinds[std::size_t(type)].word; }

const PropertyTable& propertiesOf(VnObjectType type) {
  static std::optional<PropertyTable> tables[std::size(kinds)];
  auto& table = tables[std::size_t(type)];
  if (!table) table.emplace(tableOf(type, kinds[std::size_t(type)].rows()));
  return *table;
}

const PropertyTable& richTextPropertiesOf(VnObjectType type) {
  static const PropertyTable columns = tableOf(column, columnFieldRows()), computes = tableOf(compute, computedFieldRows());
  return type == column ? columns : computes;
}

}  // namespace vn
