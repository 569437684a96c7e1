// The step --generate, which prints a definition for a SELECT.
#include <strings.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <iterator>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/steps.h"
#include "app/windowlists.h"

namespace app {
namespace {

// The bare defaults of a style leave no gap between the columns and give labels no size. A single word therefore stands for a fuller text.
struct StyleWord {
  const char* word;
  std::string_view text;
};

constexpr StyleWord styleWords[] = {
    {"tabular", "style(type=tabular left_margin=37 horizontal_spread=55 header_top_margin=16 header_bottom_margin=20) text(border=4)"},
    {"grid", "style(type=grid)"},
    {"form",
     "style(type=form horizontal_spread=73 vertical_spread=32 detail_top_margin=40 detail_bottom_margin=24) column(border=5) "
     "text(background.mode=1) vantile(color=15790320)"},
    {"group", "style(type=group left_margin=5 horizontal_spread=55) group(1) text(alignment=0)"},
    {"label",
     "style(type=label left_margin=150 detail_top_margin=40 vertical_spread=40) vantile(units=2 label.width=2500 "
     "label.columns=3 label.columns.spacing=125 label.sheet=yes)"},
    {"letter",
     "style(type=richtext) vantile(units=3 print.margin.left=2500 print.margin.right=2500 print.margin.top=2500 print.margin.bottom=2500 "
     "richtext.headerfooter=yes richtext.wordwrap=yes)"},
    {"crosstab", "style(type=crosstab)"},
    {"graph", "style(type=graph)"},
};

// In the window and on the page of these styles, people can change the rows if the SELECT allows it. They need buttons for that.
constexpr const char* stylesWithButtons[] = {"tabular", "grid", "form"};

// Lengths are in the units of a definition that does not choose any. No paper shows buttons.
constexpr std::string_view buttons =
    "\nfooter(height=112)\n"
    R"(button(band=footer name=new_b text="&New" action="11" x="37" y="12" height="88" width="320" font.face="MS Sans Serif" font.height="-8"))"
    "\n"
    R"(button(band=footer name=delete_b text="&Delete" action="10" x="375" y="12" height="88" width="320" font.face="MS Sans Serif" font.height="-8"))"
    "\n"
    R"(button(band=footer name=save_b text="&Save" action="13" x="713" y="12" height="88" width="320" font.face="MS Sans Serif" font.height="-8"))";

// Whoever empties a number or a date wants it to have no value.
constexpr std::string_view allowedEmptyItems = " column(edit.nilisnull=yes)";

constexpr std::string_view boldHeadings = R"( text(font.face="MS Sans Serif" font.height=-8 font.weight=700 font.family=2 font.pitch=2))";

bool isWord(const std::string& style, const char* word) { return strcasecmp(word, style.c_str()) == 0; }

std::string styleTextOf(const std::string& style) {
  if (style.find('(') != style.npos) return style;

  const auto known = std::ranges::find_if(styleWords, [&](const StyleWord& entry) { return isWord(style, entry.word); });
  return (known == std::end(styleWords) ? "style(type=" + style + ")" : std::string(known->text)) + std::string(boldHeadings) +
         std::string(allowedEmptyItems);
}

// A window that nobody sees, with the Vantile of a definition. All texts are in the active code page.
class HiddenVantile {
 public:
  explicit HiddenVantile(const std::string& syntax) : frame_(vmFrame("", 1, 1)) {
    vantile_ = vnCompile(syntax.c_str(), nullptr, nullptr, 0);
    window_ = vnCreateWindow(0, "", VNS_CHILD, 0, 0, 1, 1, frame_, 1, 0, vantile_);
  }
  ~HiddenVantile() { vmDestroyWindow(frame_); }
  HiddenVantile(const HiddenVantile&) = delete;

  VnVantile* vantile() const { return vantile_; }
  VnWindow window() const { return window_; }

 private:
  std::intptr_t frame_;
  VnVantile* vantile_;
  VnWindow window_;
};

// How a crosstab or a graph uses the columns of its SELECT. The last column is summed up if it holds numbers, and otherwise counted.
struct SummaryLists {
  std::vector<std::string> groups;
  std::string value;
  std::string valueType;
  std::string aggregate;
};

SummaryLists summaryListsOf(VnWindow window, std::size_t minimumColumns) {
  const auto count = std::size_t(std::stoi(describeWindow(window, "vantile.column.count")));
  if (count < minimumColumns) {
    throw Failure{"the SELECT has too few columns",
                  "A crosstab needs those of its rows, one for its headers and one to sum up; a graph needs a category and a value."};
  }

  SummaryLists lists;
  for (std::size_t i = 1; i < count; i++) lists.groups.push_back(describeWindow(window, "#" + std::to_string(i) + ".name"));
  lists.value = describeWindow(window, "#" + std::to_string(count) + ".name");
  lists.valueType = describeWindow(window, "#" + std::to_string(count) + ".coltype");
  const int type = vnGetColumnType(window, int(count));
  lists.aggregate = type == VNT_NUMBER || type >= VNT_DECIMAL ? "sum" : "count";
  return lists;
}

std::string joinNames(std::span<const std::string> names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
  return text;
}

// A crosstab adds up decimals as floating-point numbers, whose last digits nobody wants to see. Its values and totals take their format and
// width from the column of the statement. Of the four places of money, the last two are shown only if they are used.
void formatDecimals(VnWindow source, const SummaryLists& lists) {
  int places = 0;
  const bool isDecimal = std::sscanf(lists.valueType.c_str(), "decimal(%d)", &places) == 1;
  if (!isDecimal || describeWindow(source, lists.value + ".format") != "[general]") return;

  constexpr int placesAlwaysShown = 2;
  std::string decimals = places > 0 ? "." : "";
  for (int place = 1; place <= places; place++) decimals += place <= placesAlwaysShown ? '0' : '#';

  // The usual width of a number has no room for thousands separators.
  const int width = std::stoi(describeWindow(source, lists.value + ".width")) * 4 / 3;
  vnModify(source, (lists.value + ".format='#,##0" + decimals + "' " + lists.value + ".width=" + std::to_string(width)).c_str());
}

// The lists of a crosstab cannot name a column by one of these words.
constexpr const char* reservedNames[] = {"column", "data", "not", "vantile"};

// The engine names a computed column after its position, but derives its heading from the alias. Here the alias becomes the name, unless
// the engine refuses it.
void renameForCrosstab(VnWindow source, const std::string& column) {
  const std::string name = describeWindow(source, column + ".name");
  const bool isComputed = describeWindow(source, column + ".dbname") == name;
  std::string newName = toUtf8((isComputed ? describeWindow(source, name + "_t.text") : name).c_str());
  std::ranges::replace(newName, ' ', '_');
  if (std::ranges::any_of(reservedNames, [&](const char* word) { return isWord(newName, word); })) newName += "_c";
  vnModify(source, (column + ".name=" + toCodePage(quoteForModify(newName))).c_str());
}

// A crosstab takes the heights of its headings from the source, where they may also have a line for the name of the table.
void prepareForCrosstab(VnWindow source) {
  vnModify(source, ("vantile.header.height=" + describeWindow(source, "vantile.detail.height")).c_str());

  const int count = std::stoi(describeWindow(source, "vantile.column.count"));
  for (int i = 1; i <= count; i++) {
    const std::string column = "#" + std::to_string(i);
    const std::string heading = describeWindow(source, column + ".name") + "_t";
    vnModify(source, (heading + ".height='" + describeWindow(source, column + ".height") + "'").c_str());
    renameForCrosstab(source, column);
  }
}

// Numbers are aligned right, and so are the headings above them. A blank at the end would move a heading to the left.
void alignHeadings(VnWindow crosstab) {
  std::istringstream names(describeWindow(crosstab, "vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    const std::string heading = name + "_t";
    vnModify(crosstab, (heading + ".alignment='" + describeWindow(crosstab, name + ".alignment") + "'").c_str());
    if (describeWindow(crosstab, heading + ".text") == "Grand Total ") vnModify(crosstab, (heading + ".text='Grand Total'").c_str());
  }
}

// The engine generates the columns of the statement; this turns them into a crosstab whose headers follow the data.
std::string completeCrosstab(const std::string& syntax) {
  constexpr std::size_t minimumColumns = 3;
  const HiddenVantile columns(syntax);
  prepareForCrosstab(columns.window());
  const SummaryLists lists = summaryListsOf(columns.window(), minimumColumns);
  const std::span<const std::string> groups = lists.groups;

  const HiddenVantile source(describeWindow(columns.window(), "vantile.syntax") + " crosstab(band=foreground rows=\"" +
                             joinNames(groups.first(groups.size() - 1)) + "\" columns=\"" + groups.back() + "\" values=\"" +
                             lists.aggregate + "(" + lists.value + " for crosstab)\" sourcenames=\"" + joinNames(groups) + ", " +
                             lists.value + "\")");
  formatDecimals(source.window(), lists);
  const VnWindow crosstab = vnCrosstabDefDynamic(source.vantile(), nullptr);
  alignHeadings(crosstab);
  const std::string text = describeWindow(crosstab, "vantile.syntax");
  vmDestroyWindow(crosstab);
  return text;
}

// Returns the statement that labels an axis with a column's own name, without that of its table.
std::string labelAxis(VnWindow graph, const std::string& axis, const std::string& column) {
  const std::string name = toUtf8(describeWindow(graph, column + ".dbname").c_str());
  return toCodePage(" gr_1." + axis + ".label=" + quoteForModify(name.substr(name.rfind('.') + 1)));
}

// The first column gives the categories, and a second one before the value gives the series.
std::string completeGraph(const std::string& syntax) {
  constexpr std::size_t minimumColumns = 2;
  const HiddenVantile graph(syntax);
  const SummaryLists lists = summaryListsOf(graph.window(), minimumColumns);

  std::string changes =
      "gr_1.category='" + lists.groups[0] + "' gr_1.values='" + lists.aggregate + "(" + lists.value + " for graph)' gr_1.title=''";
  changes += labelAxis(graph.window(), "category", lists.groups[0]) + labelAxis(graph.window(), "values", lists.value);
  if (lists.groups.size() > 1) changes += " gr_1.series='" + lists.groups[1] + "'" + labelAxis(graph.window(), "series", lists.groups[1]);
  vnModify(graph.window(), changes.c_str());
  return describeWindow(graph.window(), "vantile.syntax");
}

// A label is as high as its columns and a blank line, but at least an inch. The band at the end of the generated text is as high as the
// columns.
void setLabelHeight(std::string& definition) {
  constexpr std::string_view band = "detail(height=";
  constexpr std::string_view noHeight = "label.height=0";
  constexpr int inch = 1000;
  constexpr int blankLine = 160;
  const int columnsHeight = std::stoi(definition.substr(definition.rfind(band) + band.size()));
  definition.replace(definition.find(noHeight), noHeight.size(),
                     "label.height=" + std::to_string(std::max(columnsHeight + blankLine, inch)));
}

bool canUpdate(const std::string& syntax) {
  const HiddenVantile vantile(syntax);
  return describeWindow(vantile.window(), "vantile.table.updatetable") != "?";
}

}  // namespace

void generate(Session& session, Words words) {
  VmTransaction* const connection = session.connection();
  char error[VN_ERROR_SIZE];
  char* const syntax =
      vnSyntaxFromSQL(0, 0, connection, toCodePage(words[1]).c_str(), nullptr, toCodePage(styleTextOf(words[0])).c_str(), error);

  // A procedure has been run to find its columns.
  vmRollback(connection);
  if (!syntax) {
    throw Failure{
        *error ? toUtf8(error) : "this style cannot be generated",
        "Give one of the styles tabular, grid, form, group, label, letter, crosstab and graph, and a SELECT that runs with --sql.\n"
        "It can have up to 1000 columns; leave out those of a binary or image type."};
  }

  std::string definition = syntax;
  vnSyntaxFree(0, syntax);
  if (isWord(words[0], "crosstab")) definition = completeCrosstab(definition);
  if (isWord(words[0], "graph")) definition = completeGraph(definition);
  if (isWord(words[0], "label")) setLabelHeight(definition);

  const bool hasButtons = std::ranges::any_of(stylesWithButtons, [&](const char* word) { return isWord(words[0], word); });
  if (hasButtons && canUpdate(definition)) definition += buttons;

  std::string text = toUtf8(definition.c_str());
  std::erase(text, '\r');
  std::puts(text.c_str());
}

}  // namespace app
