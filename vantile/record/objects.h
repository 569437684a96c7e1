#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/record/attr.h"
#include "vantile/record/property.h"
#include "vantile/record/stateslots.h"
#include "vantile/record/value.h"

namespace vn {

struct VnFont : Record {
  IntAttr charset;
  TextAttr face;
  IntAttr family, height, italic, pitch, strikethrough, weight;
  HorizontalAttr width;
  IntAttr underline, escapement, orientation;
};

struct VnBackground : Record {
  IntAttr mode, color;
};

struct VnBrush : Record {
  IntAttr hatch, color;
};

struct VnPen : Record {
  IntAttr style;
  HorizontalAttr width;
  IntAttr color;
};

struct VnLinkArguments {  // "id=emp_id|mode=1"
  std::string source;
  std::vector<std::pair<std::string, AnyAttr>> values;
};

struct VnHtml : Record {
  TextAttr link;
  VnLinkArguments linkArguments;
  TextAttr linkTarget;
  BoolAttr valueIsHtml;
  TextAttr appendedHtml;
};

enum class VnObjectType {
  bitmap,
  column,
  compute,
  ellipse,
  line,
  rectangle,
  roundRectangle,
  text,
  tableBlob,
  graph,
  crosstab,
  report,
  ole,
  button,
  groupBox
};

struct VnObject : Record {
  const VnObjectType type;
  VnBand* band = nullptr;  // its owner; null for the entries of a rich text Vantile
  std::string name;
  IntAttr visible;
  PointerAttr pointer;
  TextAttr tag;
  bool moveable{}, sizeToDisplay{}, resizeable{}, rightToLeft{}, slideLeft{}, heightAutosize{}, widthAutosize{}, hideSnaked{};
  SlideUp slideUp = SlideUp::no;
  HorizontalAttr x;
  VerticalAttr y, height;
  HorizontalAttr width;  // of all but lines and crosstabs
  IntAttr border;        // of all but lines, shapes and crosstabs
  bool generated{};      // made by label style or crosstab: not written
  StateSlots state;
  explicit VnObject(VnObjectType t) : type(t) {}
  virtual ~VnObject() = default;
  virtual std::unique_ptr<VnObject> clone() const = 0;  // shares all values; in no band, without state
};

struct VnTextual : VnObject {
  using VnObject::VnObject;
  VnFont font;
  VnBackground background;
  IntAttr color;
};

struct VnShape : VnObject {
  using VnObject::VnObject;
  VnPen pen;
  VnBrush brush;
  VnBackground background;
};

template <class T, VnObjectType Type, class Base = VnObject>
struct TypedObject : Base {
  static constexpr VnObjectType kind = Type;
  TypedObject() : Base(Type) {}
  std::unique_ptr<VnObject> clone() const override {
    auto copy = std::make_unique<T>(static_cast<const T&>(*this));
    copy->band = nullptr;
    return copy;
  }
};

template <class T>
T* cast(VnObject* object) {  // null when it is of another type
  return object && object->type == T::kind ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* cast(const VnObject* object) {
  return object && object->type == T::kind ? static_cast<const T*>(object) : nullptr;
}
std::unique_ptr<VnObject> makeObject(VnObjectType type);
std::string_view statementKeyword(VnObjectType type);  // its statement word
const PropertyTable& propertiesOf(VnObjectType type);
const PropertyTable& richTextPropertiesOf(
    VnObjectType type);  // of columns and computed fields in a rich text Vantile, as they are written there

struct VnText : TypedObject<VnText, VnObjectType::text, VnTextual> {
  IntAttr alignment;
  TextAttr text;
  VnHtml html;
};

struct VnCompute : TypedObject<VnCompute, VnObjectType::compute, VnTextual> {
  FormatAttr format;
  AnyAttr expression;
  IntAttr alignment;
  VnHtml html;
  bool crosstabRepeat{}, lineRemove{}, multiLine{};
  int computeId{};
};

struct VnGroupBox : TypedObject<VnGroupBox, VnObjectType::groupBox, VnTextual> {
  TextAttr text;
};

struct VnLine : TypedObject<VnLine, VnObjectType::line> {
  VnBackground background;
  VnPen pen;
  HorizontalAttr x1;
  VerticalAttr y1;
  HorizontalAttr x2;
  VerticalAttr y2;
};

struct VnRectangle : TypedObject<VnRectangle, VnObjectType::rectangle, VnShape> {};
struct VnEllipse : TypedObject<VnEllipse, VnObjectType::ellipse, VnShape> {};
struct VnRoundRectangle : TypedObject<VnRoundRectangle, VnObjectType::roundRectangle, VnShape> {
  VerticalAttr ellipseHeight;
  HorizontalAttr ellipseWidth;
};

struct VnEdit : Record {
  FormatAttr format;
  bool focusRectangle{true}, autoHScroll{}, autoSelect{true}, autoVScroll{}, codeTable{}, displayOnly{}, hScrollBar{}, password{},
      vScrollBar{}, validateCode{}, nilIsNull{}, required{};
  TextCase textCase = TextCase::any;
  int imeMode{}, limit{};
};

struct VnDropDownList : Record {
  bool allowEdit{}, autoHScroll{}, showList{}, sorted{}, useAsBorder{}, vScrollBar{}, nilIsNull{}, required{};
  TextCase textCase = TextCase::any;
  int imeMode{}, limit{};
};

struct VnCheckBox : Record {
  bool leftText{}, scale{true}, threeD{};
  std::string text, on, off, other;
  bool threeState{};  // `other` was given, be it empty
};

struct VnRadioButtons : Record {
  int columns = 1;
  bool leftText{}, scale{true}, threeD{};
};

struct VnDropDownVantile : Record {
  std::string name, dataColumn, displayColumn;
  bool allowEdit{}, autoHScroll{}, autoRetrieve{true}, useAsBorder{true}, hScrollBar{}, hSplitScroll{}, nilIsNull{}, required{}, showList{},
      vScrollBar{};
  TextCase textCase = TextCase::any;
  int imeMode{}, limit{}, percentWidth = 100, lines{};
};

struct VnEditMask : Record {
  TextAttr mask;
  bool focusRectangle{true}, autoSkip{}, required{}, readOnly{}, codeTable{}, spin{}, useFormat{};
  int spinIncrement{}, imeMode{};
  std::string spinRange;
};

using VnEditStyle = std::variant<VnEdit, VnDropDownList, VnCheckBox, VnRadioButtons, VnDropDownVantile, VnEditMask>;
struct VnColumnNumber {  // of a table column, from 1; shown as its place among the written ones
  int value{};
};

struct VnColumnObject : TypedObject<VnColumnObject, VnObjectType::column, VnTextual> {
  VnColumnNumber column;
  int rowInDetail = 1, tabSequence{};
  IntAttr alignment, protect;
  FormatAttr format;
  VnHtml html;
  std::string editName;
  VnEditStyle style;
  char accelerator{};
  bool bitmapName{}, criteriaRequired{}, criteriaOverrideEdit{}, crosstabRepeat{}, multiLine{}, lineRemove{};
};

struct VnButton : TypedObject<VnButton, VnObjectType::button, VnTextual> {
  TextAttr fileName, text;
  IntAttr action, vTextAlign, hTextAlign, transparentColor, rotation, page;
  bool defaultPicture{}, suppressEventProcessing{};
};

struct VnBitmap : TypedObject<VnBitmap, VnObjectType::bitmap> {
  TextAttr fileName;
  IntAttr stretch, invert, transparentColor, rotation, page;
  VnHtml html;
};

struct VnNestArguments {
  std::vector<AnyAttr> values;
};

struct VnReport : TypedObject<VnReport, VnObjectType::report> {
  std::string criteria, dataObject;
  VnNestArguments nestArguments;
  bool trailFooter{}, newPage{};
  int reportIndex{};
};

struct VnCrosstab : TypedObject<VnCrosstab, VnObjectType::crosstab> {
  ListAttr columns, rows, values;
  std::string sourceNames;
  bool crosstabOnly{};
};

struct VnTableBlob : TypedObject<VnTableBlob, VnObjectType::tableBlob> {
  VnColumnNumber column;
  std::string table, keyClause;
  TextAttr templateFile, oleClass;
  AnyAttr clientName;
};

struct VnOle : TypedObject<VnOle, VnObjectType::ole> {
  ListAttr groupBy, target;
  std::string clientName;
  int range{}, displayType{}, activation{}, contentsAllowed{}, linkUpdateOptions{}, binaryIndex{}, oleType{};
};

struct VnDisplayText : Record {
  IntAttr alignment, autoSize, backColor;
  VnFont font;
  TextAttr format;
  IntAttr textColor;
  TextAttr displayExpression;
};

struct VnAxis : Record {
  IntAttr autoScale, displayEveryNLabels, dropLines, frame;
  TextAttr label;
  IntAttr majorDivisions, majorGridLine, majorTic;
  NumberAttr maximumValue, minimumValue;
  DateTimeAttr maxValDateTime, minValDateTime;
  IntAttr minorDivisions, minorGridLine, minorTic, originLine, primaryLine;
  NumberAttr roundTo;
  IntAttr roundToUnit, scaleType, scaleValue, secondaryLine, shadeBackEdge;
  VnDisplayText text, labels;
};

struct VnGraph : TypedObject<VnGraph, VnObjectType::graph> {
  TextAttr title;
  ListAttr series, category, values;
  IntAttr graphType, backColor, color, depth, elevation, legend, overlapPercent, perspective, rotation, shadeColor, spacing, seriesSort,
      categorySort;
  VnDisplayText titleText, pieText, legendText;
  VnAxis seriesAxis, categoryAxis, valuesAxis;
  int range{};
};

}  // namespace vn
