
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/writer.h"

namespace vn {
namespace {

// The writer ends lines with CR LF.
std::string withCrLf(std::string_view text) {
  std::string out;
  for (const char c : text) out += c == '\n' ? std::string("\r\n") : std::string(1, c);
  return out;
}

// Returns the text as the writer reproduces it after compiling, or the error message.
std::string roundTrip(std::string_view text) {
  const CompileResult compiled = compileSyntax(text);
  return compiled.vantile ? writeSyntax(*compiled.vantile) : compiled.error;
}

// The texts below are exactly what the writer produces, including the blanks.
constexpr std::string_view formDefinition = R"vn(release 8;
vantile(units=2 timer_interval=60 color=16777215 processing=0 pointer="Arrow!"  print.documentname="Staff ~"A~""  print.orientation=1 print.margin.left=110 print.margin.right=110 print.margin.top=97 print.margin.bottom=97 print.paper.size=9 print.paper.source=0 print.prompt=yes print.columns=2 print.columns.width=800 selected.mouse=no rows_per_detail=2)
header[1](height=89 color="536870912" )
header[2](height=12 )
summary(height=0 )
footer(height=4 pointer="Cross!" )
detail(height=120 color="0	if(salary > 10, 255, 0)"  height.autosize=yes)
table(column=(type=long key=yes identity=yes update=yes updatewhereclause=no criteria.dialog=yes name=emp_id dbname="emp.id"  )
column=(type=char(30) update=yes updatewhereclause=yes validation="len(name) > 0" validationmsg="'Give a ~~ name'" initial="none" name=name dbname="emp.name" 
 values="Miller	M/Smith//Sons	S"  )
column=(type=decimal(2) updatewhereclause=yes name=salary dbname="emp.~"sal\ary~""  )
column=(type=date updatewhereclause=yes name=note dbname=""  )
 retrieve="SELECT id, name, salary FROM emp WHERE dept = :dept AND note <> ':none'"
  language="en"
  insert.method.type = SP insert.method = "ins_emp" insert.method.arguments = ( ( "id", COLUMN=("emp.id", NEW, INOUT)), ( "now", COMPUTE=("stamp")), ( "x", EXPRESSION=("1 + 1")), ( "u", UNUSED) )
 delete.method.type = SQL delete.method = "del_emp"
 update="emp" updatewhere=1 updatekeyinplace=yes
  retrieve.asneeded=yes
  data.storage=disk
  arguments=(("dept", string), ("ids", numberlist))
 sort="name A, salary D"
 filter="salary > 10"
 )
group(level=1 header.height=20 trailer.height=30 by=("name"  ) header.color="255" trailer.pointer="Help!"  sort=" salary D "newpage=yes resetpagecount=yes )
text(name=t1 visible="1	if(salary > 1, 1, 0)" tag="" moveable=1 resizeable=1 slideleft=yes height.autosize=yes hidesnaked=1 slideup=allabove band=header[2] font.face="Arial" font.height="-10" background.mode="1" color="0" alignment="2" border="0" x="1" y="2" height="3" width="4" text="Name ~\ ~~" html.link="a.htm"  html.linkArgs="id=emp_id|mode=1" html.linkTarget="top" )
column(name=emp_id band=detail id=1 row_in_detail=2 x="1" y="2" height="3" width="4" format="[general]" edit.autohscroll=no edit.autoselect=yes edit.autovscroll=no edit.case=any edit.codetable=no edit.displayonly=no edit.hscrollbar=no edit.imemode=0 edit.limit=0 edit.password=no edit.vscrollbar=no edit.validatecode=no edit.nilisnull=no edit.required=no criteria.required=no criteria.override_edit=no crosstab.repeat=no tabsequence=10 )
compute(name=total band=trailer.1 x="1" y="2" height="3" width="4" format="0.00" expression="sum(salary for group 1)" crosstab.repeat=no )
sparse(names="name	emp_id")
htmltable(border="1" generateCSS="yes"  styleSheet="a.css" )
htmlgen(browser="x" pageSize="20"  selfLinkArgs="a=1" )
)vn";

constexpr std::string_view printSettings =
    " print.orientation=0 print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=0 "
    "print.paper.source=0";
constexpr std::string_view emptyBands = "header(height=0 )\nsummary(height=0 )\nfooter(height=0 )\ndetail(height=0 )\n";
constexpr std::string_view oneColumnTable = "table(column=(type=number updatewhereclause=yes name=a dbname=\"a\"  )\n)\n";

struct StyleCase {
  int number;
  std::string_view settings;
  std::string_view objects;
};
const StyleCase styleCases[] = {
    {gridStyle, " grid.lines=1 grid.columnmove=no selected.mouse=yes row.resize=1", ""},
    {labelStyle,
     " selected.mouse=no label.name=\"L ~\"7~\"\" label.width=100 label.height=50 label.rows=8 label.rows.spacing=1 label.columns=2 "
     "label.columns.spacing=3 label.topdown=yes label.sheet=no label.shape=oval label.ellipse_height=4 label.ellipse_width=5",
     ""},
    {graphStyle, " selected.mouse=no",
     "graph(name=gr_1 band=background x=\"1\" y=\"2\" height=\"3\" width=\"4\" graphtype=\"7\" title.dispattr.font.face=\"Arial\" "
     "series=\"a, a + 1\" "
     "values=\"sum(a for graph)\" category.label=\"C\"  range=0)\n"},
    {crosstabStyle, " grid.lines=0 selected.mouse=yes crosstab.dynamic=yes",
     "crosstab(columns=\"a\" rows=\"a\" values=\"sum(a for crosstab)\" sourcenames = \"b\" crosstabonly=no  band=foreground )\n"},
    {compositeStyle, " selected.mouse=no",
     "report(name=r1 band=detail x=\"1\" y=\"2\" height=\"3\" width=\"4\" trail_footer=yes dataobject=\"d_emp\" "
     "nest_arguments=\r((\"a\"),(\"if(a > 1, ~\"x~\", ~\"y~\")\")))\n"
     "report(name=r2 band=detail x=\"1\" y=\"2\" height=\"3\" width=\"4\" trail_footer=no dataobject=\"d_emp\" )\n"},
    {oleStyle, " selected.mouse=no",
     "ole(name=o1 band=foreground x=\"1\" y=\"2\" height=\"3\" width=\"4\" target=\"a\" clientname=\"c\" range=0 displaytype=0 "
     "activation=1 "
     "contentsallowed=0 linkupdateoptions=0 binaryindex=2 )\n"},
};

TEST(RoundTrip, ReproducesAWrittenDefinition) {
  const std::string text = withCrLf(formDefinition);
  EXPECT_EQ(roundTrip(text), text);
}

TEST(RoundTrip, ReproducesEveryPresentationStyle) {
  for (const StyleCase& style : styleCases) {
    const std::string head = "release 8;\nvantile(units=0 timer_interval=0 color=1073741824 processing=" + std::to_string(style.number);
    std::string text = withCrLf(head + std::string(printSettings) + std::string(style.settings) + ")\n" + std::string(emptyBands) +
                                std::string(oneColumnTable) + std::string(style.objects));

    // "nest_arguments=" is followed by a bare line feed, which the table gives as a carriage return to protect it from withCrLf.
    for (char& c : text)
      if (c == '\r' && (&c)[1] != '\n') c = '\n';
    std::string expected = text;
    if (style.number == crosstabStyle) expected.replace(expected.find("name=a"), 6, "name=b");
    EXPECT_EQ(roundTrip(text), expected);
  }
}

TEST(RoundTrip, PreservesRichTextDocumentsAndFields) {
  const std::string text =
      withCrLf(R"vn(release 8;
vantile(units=0 timer_interval=0 color=1073741824 processing=7)vn" +
               std::string(printSettings) +
               R"vn( selected.mouse=no richtext.inputfieldbackcolor=255 richtext.backcolor=1  richtext.wordwrap=no richtext.tabbar=yes)
 detail(text="{~\rtf1 ~"a~"}")
 header(text="")
 footer(text="f")
table(column=(type=number updatewhereclause=yes name=a dbname="a"  )
)
column(id=1 width="10" format="0" tabsequence=0 lineremove=yes multiline=no width.autosize=yes edit.codetable=yes )
column(id=1 format="0" tabsequence=0 lineremove=no multiline=no width.autosize=no ddlb.limit=0 )
column(id=1 format="0" tabsequence=0 lineremove=no multiline=no width.autosize=no editmask.codetable=yes editmask.mask="##" )
compute(name=c2 lineremove=no multiline=yes width.autosize=no format="0" expression="a + 2" )
compute(name=c1 lineremove=no multiline=no width.autosize=no format="0" expression="a + 1" )
)vn");
  const std::string once = roundTrip(text);

  // Each round trip reverses the order of the computed fields.
  EXPECT_LT(once.find("compute(name=c1"), once.find("compute(name=c2"));
  EXPECT_EQ(roundTrip(once), text);
}

TEST(RoundTrip, KeepsOnlyOneSourceOfRows) {
  const struct {
    std::string_view source;
    std::string_view expected;
  } cases[] = {
      {"unbound=\"\"", " unbound = \"yes\"\r\n "},
      {"unbound=\"yes\" procedure=\"p\"", " procedure=\"p\"\r\n "},
      {"procedure=\"p\" retrieve=\"select 1\"", " retrieve=\"select 1\"\r\n "},
  };
  for (const auto& [source, expected] : cases)
    EXPECT_NE(roundTrip("release 8; table(" + std::string(source) + ")").find("table(" + std::string(expected) + ")"), std::string::npos)
        << source;
}

TEST(RoundTrip, LeavesOutDroppedColumns) {
  const CompileResult compiled = compileSyntax(
      "release 8; table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\"))"
      "column(id=1 x=\"1\" y=\"1\" width=\"1\" height=\"1\") column(id=2 x=\"1\" y=\"1\" width=\"1\" height=\"1\")");
  compiled.vantile->table->columns[0].dropped = true;
  const CompileResult again = compileSyntax(writeSyntax(*compiled.vantile));
  ASSERT_TRUE(again.vantile);
  EXPECT_EQ(again.vantile->table->columns.size(), 1u);
  EXPECT_FALSE(again.vantile->findObject("a"));
  EXPECT_EQ(dynamic_cast<VnColumnObject&>(*again.vantile->findObject("b")).column.value, 1);
}

// Gives a property a value other than its default.
struct NonDefaultValue {
  const PropertyTable::Entry& property;
  void operator()(bool& value) const { value = !property.defaultValue; }
  void operator()(int& value) const { value = std::clamp(property.defaultValue + 1, property.options.minimum, property.options.maximum); }
  void operator()(char& value) const { value = '"'; }
  void operator()(std::string& value) const { value = property.options.has(PropertyFlag::asWord) ? "w" : "a\"b\\c~d"; }
  void operator()(SlideUp& value) const { value = SlideUp::directlyAbove; }
  void operator()(TextCase& value) const { value = TextCase::lower; }
  void operator()(VnColumnNumber& value) const { value.value = 1; }
  void operator()(VnNestArguments& value) const { value.values.emplace_back(attrValue("'x'")); }
  void operator()(VnLinkArguments& value) const { value.source = "x=1"; }
  template <AttrKind Kind>
  void operator()(Attr<Kind>& value) const {
    value = Attr<Kind>(attrValue("1"));
  }
  template <class T>
  void operator()(T&) const {}
  static std::shared_ptr<const AttrValue> attrValue(std::string source) {
    return std::make_shared<AttrValue>(AttrValue{std::move(source)});
  }
};

bool isWritten(const PropertyEntry& property) {
  return !property.options.has(PropertyFlag::unwritten) && !property.options.has(PropertyFlag::ignored);
}

void setAllProperties(VnObject& object, std::string_view style) {
  for (const PropertyTable::Entry& property : propertiesOf(object.type).entries()) {
    if (!isWritten(property) || (property.editStyle && property.editStyle->name != style)) continue;
    property.visitMember([&](auto member) { NonDefaultValue{property}(property.holderIn(object, IfAbsent::create)->*member); });
  }
  if (auto* column = cast<VnColumnObject>(&object))
    if (auto* box = std::get_if<VnCheckBox>(&column->style)) box->threeState = true;
}

TEST(RoundTrip, PreservesEveryPropertyOfEveryObject) {
  CompileResult compiled = compileSyntax("release 8; table(column=(type=blob name=w dbname=\"p\"))");
  ASSERT_TRUE(compiled.vantile);
  VnInstance& vantile = *compiled.vantile;
  vantile.foreground = std::make_unique<VnBand>(VnBand::foreground);
  for (int type = 0; type < int(objectTypeCount); ++type)
    for (const char* style : {"edit.", "ddlb.", "checkbox.", "radiobuttons.", "ddvn.", "editmask."}) {
      auto object = makeObject(VnObjectType(type));
      setAllProperties(*object, style);
      vantile.addObject(*vantile.foreground, std::move(object));
      if (VnObjectType(type) != VnObjectType::column) break;
    }

  // Only the objects are compared, because compiling the check box changes the code table of the column.
  const std::string text = writeSyntax(vantile);
  const std::string objects = text.substr(text.find("bitmap("));
  EXPECT_TRUE(roundTrip(text).ends_with(objects)) << roundTrip(text);

  for (const auto& object : vantile.foreground->objects)
    for (const PropertyTable::Entry& property : propertiesOf(object->type).entries())
      if (isWritten(property) && property.name != "row_in_detail") {
        const std::string phrase = property.name + (property.name == "sourcenames" ? " = " : "=");
        EXPECT_NE(text.find(phrase), std::string::npos) << phrase;
      }
}

// Saved definitions also contain the properties that are otherwise left out.
TEST(RoundTrip, EveryPropertyOfEveryStatementCanBeWritten) {
  struct Statement {
    const PropertyTable& table;
    std::function<std::shared_ptr<Record>()> construct;
  };
  std::vector<Statement> statements{
      {vantileProperties(), std::make_shared<VnInstance>}, {tableProperties(), std::make_shared<VnTable>},
      {columnProperties(), std::make_shared<VnColumn>},    {groupProperties(), std::make_shared<VnGroup>},
      {sparseProperties(), std::make_shared<VnInstance>},  {htmlTableProperties(), std::make_shared<VnHtmlTable>},
      {htmlGenProperties(), std::make_shared<VnHtmlGen>},
  };
  for (const VnBand::Kind kind : {VnBand::header, VnBand::footer, VnBand::detail, VnBand::summary})
    statements.push_back({bandProperties(kind), [kind] { return std::make_shared<VnBand>(kind); }});
  for (int type = 0; type < int(objectTypeCount); ++type)
    statements.push_back({propertiesOf(VnObjectType(type)), [type] { return makeObject(VnObjectType(type)); }});

  const VnInstance vantile;
  for (const auto& [table, construct] : statements)
    for (const PropertyTable::Entry& property : table.entries()) {
      const std::shared_ptr<Record> statement = construct();
      property.visitMember([&](auto member) { NonDefaultValue{property}(property.holderIn(*statement, IfAbsent::create)->*member); });
      const bool isWritten = !property.options.has(PropertyFlag::ignored) && !property.options.writeCondition &&
                             !hasDefaultValue(property, *statement) && formatProperty(vantile, property, *statement);
      std::string text;
      writeProperties(text, vantile, table, *statement, WrittenProperties::all);
      EXPECT_TRUE(!isWritten || text.find(property.name) != std::string::npos) << property.name;
    }
}

TEST(RoundTrip, DamagedTextIsRefusedOrPreserved) {
  std::mt19937 random(1);
  const auto below = [&](std::size_t limit) { return random() % limit; };
  constexpr std::size_t releaseSize = std::string_view("release 8;\r").size();
  const std::string whole = withCrLf(formDefinition);
  const std::string_view pieces[] = {"(", ")", "\"", "'", "~", "=", "\t", "\0", "[", "-", "99999999999", "text(", "\xff", "|"};
  for (int i = 0; i < 10000; ++i) {
    std::string text = whole;
    for (std::size_t changes = 1 + below(3); changes; --changes) {
      const std::size_t offset = releaseSize + below(text.size() - releaseSize + 1);
      const std::string_view piece = pieces[below(std::size(pieces))];
      switch (below(5)) {
        case 0:
          text.resize(offset);
          break;
        case 1:
          text.replace(offset, 1, 1, char(random()));
          break;
        case 2:
          text.erase(offset, below(40));
          break;
        case 3:
          text.insert(offset, piece);
          break;
        default:
          for (std::size_t copies = below(300); copies; --copies) text.insert(offset, piece);
      }
    }
    const CompileResult compiled = compileSyntax(text);
    if (!compiled.vantile) continue;
    const std::string once = writeSyntax(*compiled.vantile);
    ASSERT_EQ(roundTrip(once), once) << text;
  }
}

}  // namespace
}  // namespace vn
