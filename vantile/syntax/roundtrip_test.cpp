#include <gtest/gtest.h>

#include <random>

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace vn {
namespace {

std::string withLineEnds(std::string_view text) {  // raw texts of a test end their lines as written definitions do
  std::string out;
  for (const char c : text) out += c == '\n' ? std::string("\r\n") : std::string(1, c);
  return out;
}

std::string written(std::string_view text) {
  const CompileResult compiled = compileSyntax(text);
  return compiled.vantile ? writeSyntax(*compiled.vantile) : compiled.error;
}

// Each text is what the writer makes of it, blanks included.
constexpr std::string_view form = R"vn(release 8;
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

constexpr std::string_view settings =
    " print.orientation=0 print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=0 "
    "print.paper.source=0";
constexpr std::string_view bands = "header(height=0 )\nsummary(height=0 )\nfooter(height=0 )\ndetail(height=0 )\n";
constexpr std::string_view table = "table(column=(type=number updatewhereclause=yes name=a dbname=\"a\"  )\n)\n";

struct Style {
  int number;
  std::string_view settings, rest;
};
const Style styles[] = {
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
     "nest_arguments=\r((\"a\"),(\"if(a > 1, ~\"x~\", ~\"y~\")\")))\n"},
    {oleStyle, " selected.mouse=no",
     "ole(name=o1 band=foreground x=\"1\" y=\"2\" height=\"3\" width=\"4\" target=\"a\" clientname=\"c\" range=0 displaytype=0 "
     "activation=1 "
     "contentsallowed=0 linkupdateoptions=0 binaryindex=2 )\n"},
};

TEST(Syntax, DefinitionsAreWrittenAsTheyWereWritten) {
  const std::string text = withLineEnds(form);
  EXPECT_EQ(written(text), text);
}

TEST(Syntax, EveryStyleIsWrittenAsItWasWritten) {
  for (const Style& style : styles) {
    const std::string head = "release 8;\nvantile(units=0 timer_interval=0 color=1073741824 processing=" + std::to_string(style.number);
    std::string text = withLineEnds(head + std::string(settings) + std::string(style.settings) + ")\n" + std::string(bands) +
                                    std::string(table) + std::string(style.rest));
    for (char& c : text)  // a list of arguments begins behind a line feed
      if (c == '\r' && (&c)[1] != '\n') c = '\n';
    std::string expected = text;
    if (style.number == crosstabStyle) expected.replace(expected.find("name=a"), 6, "name=b");
    EXPECT_EQ(written(text), expected);
  }
}

TEST(Syntax, RichTextKeepsItsDocumentsAndFields) {
  const std::string text =
      withLineEnds(R"vn(release 8;
vantile(units=0 timer_interval=0 color=1073741824 processing=7)vn" +
                   std::string(settings) +
                   R"vn( selected.mouse=no richtext.inputfieldbackcolor=255 richtext.backcolor=1  richtext.wordwrap=no richtext.tabbar=yes)
 detail(text="{~\rtf1 ~"a~"}")
 header(text="")
 footer(text="f")
table(column=(type=number updatewhereclause=yes name=a dbname="a"  )
)
column(id=1 width="10" format="0" tabsequence=0 lineremove=yes multiline=no width.autosize=yes )
compute(name=c2 lineremove=no multiline=yes width.autosize=no format="0" expression="a + 2" )
compute(name=c1 lineremove=no multiline=no width.autosize=no format="0" expression="a + 1" )
)vn");
  const std::string once = written(text);
  EXPECT_LT(once.find("compute(name=c1"), once.find("compute(name=c2"));  // fields come back in reverse order
  EXPECT_EQ(written(once), text);
}

TEST(Syntax, OneSourceOfRowsCounts) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"unbound=\"\"", " unbound = \"yes\"\r\n "},
      {"unbound=\"yes\" procedure=\"p\"", " procedure=\"p\"\r\n "},
      {"procedure=\"p\" retrieve=\"select 1\"", " retrieve=\"select 1\"\r\n "},
  };
  for (const auto& [source, expected] : cases)
    EXPECT_NE(written("release 8; table(" + std::string(source) + ")").find("table(" + std::string(expected) + ")"), std::string::npos)
        << source;
}

TEST(Syntax, DroppedColumnsAreLeftOut) {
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

// Gives every property that is written a value other than its default.
struct Fill {
  const PropertyTable::Entry& property;
  void operator()(bool& value) const { value = !property.defaultValue; }
  void operator()(int& value) const { value = std::clamp(property.defaultValue + 1, property.options.minimum, property.options.maximum); }
  void operator()(char& value) const { value = '"'; }
  void operator()(std::string& value) const { value = property.options.has(PropertyFlag::asWord) ? "w" : "a\"b\\c~d"; }
  void operator()(SlideUp& value) const { value = SlideUp::directlyAbove; }
  void operator()(TextCase& value) const { value = TextCase::lower; }
  void operator()(VnColumnNumber& value) const { value.value = 1; }
  void operator()(VnNestArguments& value) const { value.values.emplace_back(share("'x'")); }
  void operator()(VnLinkArguments& value) const { value.source = "x=1"; }
  template <AttrKind Kind>
  void operator()(Attr<Kind>& value) const {
    value = Attr<Kind>(share("1"));
  }
  template <class T>
  void operator()(T&) const {}
  static std::shared_ptr<const AttrValue> share(std::string source) { return std::make_shared<AttrValue>(AttrValue{std::move(source)}); }
};

bool isWritten(const PropertyEntry& property) {
  return !property.options.has(PropertyFlag::unwritten) && !property.options.has(PropertyFlag::ignored);
}

void fill(VnObject& object, std::string_view style) {
  for (const PropertyTable::Entry& property : propertiesOf(object.type).entries()) {
    if (!isWritten(property) || (property.editStyle && property.editStyle->name != style)) continue;
    property.visitMember([&](auto member) { Fill{property}(property.holderIn(object, IfAbsent::create)->*member); });
  }
  if (auto* column = cast<VnColumnObject>(&object))
    if (auto* box = std::get_if<VnCheckBox>(&column->style)) box->threeState = true;
}

TEST(Syntax, EveryPropertyOfEveryObjectComesBack) {
  CompileResult compiled = compileSyntax("release 8; table(column=(type=blob name=w dbname=\"p\"))");
  ASSERT_TRUE(compiled.vantile);
  VnInstance& vantile = *compiled.vantile;
  vantile.foreground = std::make_unique<VnBand>(VnBand::foreground);
  for (int type = 0; type <= int(VnObjectType::groupBox); ++type)
    for (const char* style : {"edit.", "ddlb.", "checkbox.", "radiobuttons.", "ddvn.", "editmask."}) {
      auto object = makeObject(VnObjectType(type));
      fill(*object, style);
      vantile.addObject(*vantile.foreground, std::move(object));
      if (VnObjectType(type) != VnObjectType::column) break;
    }
  const std::string text = writeSyntax(vantile), objects = text.substr(text.find("bitmap("));
  EXPECT_TRUE(written(text).ends_with(objects)) << written(text);  // the texts of the check box have gone into the table
  for (const auto& object : vantile.foreground->objects)
    for (const PropertyTable::Entry& property : propertiesOf(object->type).entries())
      if (isWritten(property) && property.name != "row_in_detail") {
        const std::string phrase = property.name + (property.name == "sourcenames" ? " = " : "=");
        EXPECT_NE(text.find(phrase), std::string::npos) << phrase;
      }
}

TEST(Syntax, DamagedTextsAreRefusedOrComeBack) {
  std::mt19937 random(1);
  const auto below = [&](std::size_t limit) { return random() % limit; };
  const std::string whole = withLineEnds(form);
  const std::string_view pieces[] = {"(", ")", "\"", "'", "~", "=", "\t", "\0", "[", "-", "99999999999", "text(", "\xff", "|"};
  for (int i = 0; i < 10000; ++i) {
    std::string text = whole;
    for (std::size_t changes = 1 + below(3); changes; --changes) {
      const std::size_t place = 11 + below(text.size() - 10);
      const std::string_view piece = pieces[below(std::size(pieces))];
      switch (below(5)) {
        case 0:
          text.resize(place);
          break;
        case 1:
          text.replace(place, 1, 1, char(random()));
          break;
        case 2:
          text.erase(place, below(40));
          break;
        case 3:
          text.insert(place, piece);
          break;
        default:
          for (std::size_t deep = below(300); deep; --deep) text.insert(place, piece);
      }
    }
    const CompileResult compiled = compileSyntax(text);
    if (!compiled.vantile) continue;
    const std::string once = writeSyntax(*compiled.vantile);
    ASSERT_EQ(written(once), once) << text;
  }
}

}  // namespace
}  // namespace vn
