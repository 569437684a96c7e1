#pragma once
// The objects that a definition places in its bands: texts, columns, computed fields, lines and so on. They are plain data; the other
// modules parse, evaluate and paint them. Each member is named after its keyword, so "font.face" is `font.face` and "height.autosize" is
// `heightAutosize`. Lengths are in the units of the definition, and positions are relative to the object's band.

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/support/stateslots.h"
#include "vantile/record/attr.h"
#include "vantile/record/editstyles.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

struct VnFont : Record {
  IntAttr charset;
  TextAttr face;

  // 1 to 5 are Roman, Swiss, modern, script and decorative.
  IntAttr family;

  // A negative value is a size in points, and a positive one a length in the units of the definition.
  IntAttr height;

  IntAttr italic;

  // 1 is fixed, 2 is variable.
  IntAttr pitch;

  IntAttr strikethrough;

  // 400 is normal, 700 is bold.
  IntAttr weight;

  HorizontalAttr width;
  IntAttr underline;

  // The angles of the baseline and of the characters, in tenths of a degree.
  IntAttr escapement;
  IntAttr orientation;
};

struct VnBackground : Record {
  // 1 is transparent, 2 is opaque.
  IntAttr mode;
  IntAttr color;
};

struct VnBrush : Record {
  // 0 to 5 are patterns of lines and 6 is a solid fill. Any other value leaves the shape hollow.
  IntAttr hatch;

  IntAttr color;
};

struct VnPen : Record {
  // One of the PS_ constants of platform/draw/constants.h.
  IntAttr style;

  HorizontalAttr width;
  IntAttr color;
};

struct VnLinkArgument {
  std::string name;
  AnyAttr value;
};

// The arguments that are appended to a hyperlink, given as a text such as "id=emp_id|mode=1".
struct VnLinkArguments {
  std::string source;
  std::vector<VnLinkArgument> values;
};

// How an object appears in a generated web page.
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

constexpr std::size_t objectTypeCount = std::size_t(VnObjectType::groupBox) + 1;

// Which objects another object follows upwards when they shrink or are empty.
enum class SlideUp { no, allAbove, directlyAbove };

// What all objects have in common. Use cast<T>() to get at the rest.
struct VnObject : Record {
  explicit VnObject(VnObjectType type) : type(type) {}
  virtual ~VnObject() = default;

  // Returns a copy that shares the attribute values, belongs to no band and has no run-time state.
  virtual std::unique_ptr<VnObject> clone() const = 0;

  const VnObjectType type;

  // The band that owns the object. It is null for the columns and computed fields of a rich text Vantile, which are part of its document.
  VnBand* band = nullptr;

  // In lower case; may be empty. Change it with VnInstance::renameObject.
  std::string name;

  IntAttr visible;
  PointerAttr pointer;

  // A text for the application's own use.
  TextAttr tag;

  // The user may drag or resize the object.
  bool moveable = false;
  bool resizeable = false;

  // The object fills the window, whatever its own size.
  bool sizeToDisplay = false;

  bool rightToLeft = false;
  bool heightAutosize = false;
  bool widthAutosize = false;

  // The object closes the gap that the objects to its left or above it leave.
  bool slideLeft = false;
  SlideUp slideUp = SlideUp::no;

  // When a page is printed in newspaper columns, the object appears only in the first.
  bool hideSnaked = false;

  // Lines and crosstabs do not use these.
  HorizontalAttr x;
  VerticalAttr y;
  VerticalAttr height;
  HorizontalAttr width;

  // A VnBorderStyle. Lines, shapes and crosstabs have none.
  IntAttr border;

  // The label style has made this object as a copy of another, so it is left out of the written syntax.
  bool generated = false;

  platform::StateSlots state;
};

// The base of the objects that display text.
struct VnTextual : VnObject {
  using VnObject::VnObject;

  VnFont font;
  VnBackground background;
  IntAttr color;
};

// The base of rectangles and ellipses.
struct VnShape : VnObject {
  using VnObject::VnObject;

  VnPen pen;
  VnBrush brush;
  VnBackground background;
};

// Supplies the constructor and clone() of the object class `Derived`, and the constant that cast<Derived>() compares with.
template <class Derived, VnObjectType Type, class Base = VnObject>
struct TypedObject : Base {
  static constexpr VnObjectType kind = Type;

  TypedObject() : Base(Type) {}

  std::unique_ptr<VnObject> clone() const override {
    auto copy = std::make_unique<Derived>(static_cast<const Derived&>(*this));
    copy->band = nullptr;
    return copy;
  }
};

// Returns the object as a T, or null if it is null or has another type.
template <class T>
T* cast(VnObject* object) {
  return object && object->type == T::kind ? static_cast<T*>(object) : nullptr;
}

template <class T>
const T* cast(const VnObject* object) {
  return object && object->type == T::kind ? static_cast<const T*>(object) : nullptr;
}

// Returns a new object with default values.
std::unique_ptr<VnObject> makeObject(VnObjectType type);

// Returns the word that starts the object's statement, such as "roundrectangle".
std::string_view statementKeyword(VnObjectType type);

const PropertyTable& propertiesOf(VnObjectType type);

// Returns the shorter table with which a rich text Vantile writes its columns and computed fields. `type` must be one of these two.
const PropertyTable& richTextPropertiesOf(VnObjectType type);

struct VnText : TypedObject<VnText, VnObjectType::text, VnTextual> {
  // 0 is left, 1 right, 2 centered and 3 justified, here and in the other objects.
  IntAttr alignment;

  TextAttr text;
  VnHtml html;
};

// A computed field, which displays the value of an expression.
struct VnCompute : TypedObject<VnCompute, VnObjectType::compute, VnTextual> {
  FormatAttr format;
  AnyAttr expression;
  IntAttr alignment;
  VnHtml html;

  // These have the same meaning as in VnColumnObject.
  bool crosstabRepeat = false;
  bool lineRemove = false;
  bool multiLine = false;

  // The number under which the exported functions read the field as if it were a column; 0 if the numbers have run out.
  int computeId = 0;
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
  // The size of the ellipse that rounds the corners.
  VerticalAttr ellipseHeight;
  HorizontalAttr ellipseWidth;
};

// The number of a table column, from 1. It has its own type because the written syntax does not count dropped columns.
struct VnColumnNumber {
  int value = 0;
};

// An object that displays and edits the items of a table column. Several objects may display the same column.
struct VnColumnObject : TypedObject<VnColumnObject, VnObjectType::column, VnTextual> {
  VnColumnNumber column;

  // Which row the object displays when the detail band holds several rows; counted from 1.
  int rowInDetail = 1;

  // The position in the tab order. With 0 the column cannot become the current one.
  int tabSequence = 0;

  IntAttr alignment;

  // In rows where this is not 0, the item cannot be edited.
  IntAttr protect;

  FormatAttr format;
  VnHtml html;

  // The name under which a design tool stores the edit style; the engine does not use it.
  std::string editName;
  VnEditStyle style;

  // Alt with this character moves the focus to the column; 0 means none.
  char accelerator{};

  // The item is the file name of a picture, which is displayed instead of the text.
  bool bitmapName = false;

  // In query mode, the user must enter a criterion, and does so in a plain edit field regardless of the edit style.
  bool criteriaRequired = false;
  bool criteriaOverrideEdit = false;

  // In a crosstab, the object belongs to a value column or a subtotal, which appear once for each header.
  bool crosstabRepeat = false;

  // In a rich text document, the field may span several lines, and its line is removed if it is empty.
  bool multiLine = false;
  bool lineRemove = false;
};

struct VnButton : TypedObject<VnButton, VnObjectType::button, VnTextual> {
  // The picture on the button.
  TextAttr fileName;

  TextAttr text;

  // The built-in command that a click performs; 0 leaves it to the owner.
  IntAttr action;

  // 0 is centered, 1 top, 2 bottom, and 3 wraps the text over several lines.
  IntAttr vTextAlign;

  // 0 is centered, 1 left and 2 right.
  IntAttr hTextAlign;

  // These three apply to the picture and have the same meaning as in VnBitmap.
  IntAttr transparentColor;
  IntAttr rotation;
  IntAttr page;

  // The button displays the standard picture of its action.
  bool defaultPicture = false;

  // A click performs the action without notifying the owner.
  bool suppressEventProcessing = false;
};

struct VnBitmap : TypedObject<VnBitmap, VnObjectType::bitmap> {
  TextAttr fileName;
  IntAttr stretch;
  IntAttr invert;

  // The pixels of this color are not drawn.
  IntAttr transparentColor;

  // In degrees clockwise, rounded to the nearest quarter turn.
  IntAttr rotation;

  // The page to display from a picture file that has several.
  IntAttr page;

  VnHtml html;
};

// The expressions that supply the retrieval arguments of a nested report from the row of its parent.
struct VnNestArguments {
  std::vector<AnyAttr> values;
};

// A nested report: another definition, displayed inside a band of this one.
struct VnReport : TypedObject<VnReport, VnObjectType::report> {
  std::string criteria;

  // The name of the nested definition.
  std::string dataObject;

  VnNestArguments nestArguments;

  // The report's footer directly follows its last row instead of being placed at the bottom of the page.
  bool trailFooter = false;

  bool newPage = false;

  // The report's number, from 1, among the reports in all bands of the same kind.
  int reportIndex = 0;
};

// The expressions from which the crosstab style computes its columns, rows and values.
struct VnCrosstab : TypedObject<VnCrosstab, VnObjectType::crosstab> {
  ListAttr columns;
  ListAttr rows;
  ListAttr values;

  // The names of the source columns, separated by commas.
  std::string sourceNames;

  // The table columns keep their own names instead of taking the source names.
  bool crosstabOnly = false;
};

// An OLE object that is stored in a blob column of the database.
struct VnTableBlob : TypedObject<VnTableBlob, VnObjectType::tableBlob> {
  VnColumnNumber column;

  // The database table that holds the blob, and the WHERE condition that finds its row.
  std::string table;
  std::string keyClause;

  // A new blob is made from this file or of this class. At least one of them must be given.
  TextAttr templateFile;
  TextAttr oleClass;

  AnyAttr clientName;
};

// An OLE object that is embedded in the definition and may be fed with data from the rows.
struct VnOle : TypedObject<VnOle, VnObjectType::ole> {
  ListAttr groupBy;
  ListAttr target;
  std::string clientName;
  int range = 0;
  int displayType = 0;
  int activation = 0;
  int contentsAllowed = 0;
  int linkUpdateOptions = 0;
  int binaryIndex = 0;
  int oleType = 0;
};

// The appearance of one kind of text in a graph, "dispattr.".
struct VnDisplayText : Record {
  IntAttr alignment;
  IntAttr autoSize;
  IntAttr backColor;
  VnFont font;
  TextAttr format;
  IntAttr textColor;
  TextAttr displayExpression;
};

// One axis of a graph.
struct VnAxis : Record {
  IntAttr autoScale;
  IntAttr displayEveryNLabels;
  IntAttr dropLines;
  IntAttr frame;
  TextAttr label;
  IntAttr majorDivisions;
  IntAttr majorGridLine;
  IntAttr majorTic;
  NumberAttr maximumValue;
  NumberAttr minimumValue;
  DateTimeAttr maxValDateTime;
  DateTimeAttr minValDateTime;
  IntAttr minorDivisions;
  IntAttr minorGridLine;
  IntAttr minorTic;
  IntAttr originLine;
  IntAttr primaryLine;
  NumberAttr roundTo;
  IntAttr roundToUnit;
  IntAttr scaleType;
  IntAttr scaleValue;
  IntAttr secondaryLine;
  IntAttr shadeBackEdge;

  // These are "dispattr." and "labeldispattr.".
  VnDisplayText text;
  VnDisplayText labels;
};

struct VnGraph : TypedObject<VnGraph, VnObjectType::graph> {
  TextAttr title;
  ListAttr series;
  ListAttr category;
  ListAttr values;
  IntAttr graphType;
  IntAttr backColor;
  IntAttr color;
  IntAttr depth;
  IntAttr elevation;
  IntAttr legend;
  IntAttr overlapPercent;
  IntAttr perspective;
  IntAttr rotation;
  IntAttr shadeColor;
  IntAttr spacing;
  IntAttr seriesSort;
  IntAttr categorySort;
  VnDisplayText titleText;
  VnDisplayText pieText;
  VnDisplayText legendText;
  VnAxis seriesAxis;
  VnAxis categoryAxis;
  VnAxis valuesAxis;

  // Selects the rows that the graph displays: all, those of the page, or those of a group.
  int range = 0;
};

// Whether the object is a column object or a computed field, and so displays a value that depends on the row.
inline bool displaysValue(const VnObject& object) { return object.type == VnObjectType::column || object.type == VnObjectType::compute; }

}  // namespace vn
