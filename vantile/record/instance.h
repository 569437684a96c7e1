#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "hostapi/hostcontext.h"
#include "vantile/record/attr.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/stateslots.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

struct VnBand : Record {
  enum Kind { header, summary, footer, detail, background, foreground, groupHeader, groupTrailer };
  const Kind kind;
  int index, height{};  // index: of a header band or group, from 0
  bool heightAutosize{};
  IntAttr color;
  PointerAttr pointer;
  std::string text;
  std::vector<std::unique_ptr<VnObject>> objects;
  StateSlots state;
  explicit VnBand(Kind k, int i = 0) : kind(k), index(i) {}
};

struct VnGroupBy {
  std::vector<AnyAttr> keys;
};

struct VnGroupSort {
  VnSortList list;
};

struct VnGroup : Record {
  int level{};
  VnGroupBy by;
  VnGroupSort sort;
  bool newPage{}, resetPageCount{};
  VnBand header{VnBand::groupHeader}, trailer{VnBand::groupTrailer};
  StateSlots state;
};

struct VnPrint : Record {
  std::string documentName, fileName, pageRange;
  bool prompt{}, buttons{}, previewButtons{}, collate{true}, preview{}, previewRulers{}, clipText{};
  int orientation{}, marginLeft{}, marginRight{}, marginTop{}, marginBottom{}, paperSize{}, paperSource{},
      columns = 1, columnsWidth{}, color{}, copies{}, duplex{}, quality{}, scale{}, pageRangeInclude{}, previewZoom{};
};

struct VnLabel : Record {
  std::string name;
  int width{}, height{}, rows{}, rowsSpacing{}, columns{}, columnsSpacing{}, ellipseHeight{}, ellipseWidth{};
  bool topDown{}, sheet{};
  LabelShape shape = LabelShape::roundRectangle;
};

struct VnRichText : Record {
  int backColor = 0x40000000, inputFieldBackColor = 0x40000000;
  std::string initialFile;
  bool headerFooter{true}, popMenu{true}, wordWrap{true}, inputFieldNamesVisible{}, inputFieldsVisible{}, pictureFrame{}, tabsVisible{},
      returnsVisible{}, spacesVisible{}, tabBar{}, rulerBar{}, toolBar{}, displayOnly{};
};

struct VnHtmlTable : Record {
  IntAttr border, cellPadding, cellSpacing, width;
  BoolAttr generateCss, noWrap;
  std::string styleSheet;
};

struct VnHtmlGen : Record {
  BoolAttr generateJavaScript, clientEvents, clientValidation, clientComputedFields, clientFormatting, clientScriptable, firstOnPage,
      netscapeLayers;
  IntAttr pageSize, tabIndexBase;
  TextAttr selfLink, objectName, browser, htmlVersion, resourceBase, commonJsFile, dateJsFile, numberJsFile, stringJsFile, userJsFile;
  VnLinkArguments selfLinkArguments;
};

enum VnStyle { formStyle, gridStyle, labelStyle, graphStyle, crosstabStyle, compositeStyle, oleStyle, richTextStyle };
struct VnSettings : Record {  // the "vantile(" statement
  int units{}, timerInterval{}, color = 0x40000000;
  int processing = formStyle;  // a VnStyle
  int gridLines{}, gridColor = -1, rowResize{}, rowsPerDetail = 1, fontBias{}, zoom{};
  PointerAttr pointer;
  bool gridColumnMove{true}, selectedMouse{}, crosstabDynamic{}, htmlVn{}, noUserPrompt{};
  std::string messageTitle, oleClientClass, oleClientName;
  VnPrint print;
  VnLabel label;
  VnRichText richText;
};

struct VnInstance : VnSettings {
  std::unique_ptr<VnTable> table;                // null until "table("
  std::vector<std::unique_ptr<VnBand>> headers;  // one at least, by index
  VnBand summary{VnBand::summary}, footer{VnBand::footer}, detail{VnBand::detail};
  std::unique_ptr<VnBand> background, foreground;  // made for their first object
  std::vector<std::unique_ptr<VnGroup>> groups;    // the outermost first
  std::vector<std::unique_ptr<VnObject>> richTextColumns, richTextComputes;
  std::string sparseNames;
  std::optional<VnHtmlTable> htmlTable;
  std::optional<VnHtmlGen> htmlGen;
  int rightmostEdge{}, nextObjectId = 1000;
  bool showDefinition = false;  // Names and expressions are painted instead of values.
  vm::HostContext* host = nullptr;
  StateSlots state;  // behind all that it is about: it goes first

  VnInstance();
  // As written: background, headers, summary, footer, detail, foreground, header and trailer of each group.
  std::vector<VnBand*> bands() const;
  VnObject& addObject(VnBand& band, std::unique_ptr<VnObject> object);  // as the last of the band; names, columns and widestRight follow
  std::unique_ptr<VnObject> removeObject(VnObject& object);
  bool renameObject(VnObject& object, std::string_view name);  // false: another object has the name
  VnObject* findObject(std::string_view name) const;           // in any case
  std::vector<VnColumnObject*> columnObjects() const;          // in tab order, those without a tab stop last
  int objectCount(VnObjectType type) const { return objectCounts_[std::size_t(type)]; }

 private:
  void linkToColumn(VnObject& object);
  void unregisterName(const VnObject& object);
  struct NameHash : std::hash<std::string_view> {
    using is_transparent = void;  // a look-up makes no text
  };
  std::unordered_multimap<std::string, VnObject*, NameHash, std::equal_to<>> objectsByName_;
  std::array<int, 15> objectCounts_{};
};

// Calls `visit(VnObject&)` for every object, in the order in which the definition is written: band by band, then the columns and computed
// fields of a rich text document. The visitor must not add or remove objects.
template <class Visitor>
void forEachObject(const VnInstance& vantile, Visitor visit) {
  for (const VnBand* band : vantile.bands())
    for (const auto& object : band->objects) visit(*object);
  for (const auto& object : vantile.richTextColumns) visit(*object);
  for (const auto& object : vantile.richTextComputes) visit(*object);
}

// One table a statement.
const PropertyTable &vantileProperties(), &bandProperties(VnBand::Kind kind), &groupProperties(), &tableProperties(), &columnProperties(),
    &sparseProperties(), &htmlTableProperties(), &htmlGenProperties();

struct VantileGone {};  // thrown by every room above, right after the call that found the window gone

}  // namespace vn
