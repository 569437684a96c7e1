// The step --generate, which prints a definition for a SELECT.
#include <strings.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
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
     "style(type=label left_margin=150 detail_top_margin=40 vertical_spread=40) vantile(units=2 label.width=2500 label.height=1000 "
     "label.columns=3 label.rows=10 label.columns.spacing=125 label.sheet=yes)"},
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

// Whoever empties a number, a date or a reference wants it to have no value.
constexpr std::string_view allowedEmptyItems = " column(edit.nilisnull=yes)";

// What A4 paper has between the margins, in the units of a definition that does not choose any.
constexpr int widestOnPaper = 3400;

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
  std::string aggregate;
};

bool holdsNumbers(VnWindow window, std::size_t column) {
  const int type = vnGetColumnType(window, int(column));
  return type == VNT_NUMBER || type >= VNT_DECIMAL;
}

SummaryLists summaryListsOf(VnWindow window, std::size_t minimumColumns) {
  const auto count = std::size_t(std::stoi(describeWindow(window, "vantile.column.count")));
  if (count < minimumColumns) {
    throw Failure{"the SELECT has too few columns",
                  "A crosstab needs those of its rows, one for its headers and one to sum up; a graph needs a category and a value."};
  }

  SummaryLists lists;
  for (std::size_t i = 1; i < count; i++) lists.groups.push_back(describeWindow(window, "#" + std::to_string(i) + ".name"));
  lists.value = describeWindow(window, "#" + std::to_string(count) + ".name");
  lists.aggregate = holdsNumbers(window, count) ? "sum" : "count";
  return lists;
}

std::string joinNames(std::span<const std::string> names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : ", ") + name;
  return text;
}

std::string propertyOf(VnWindow window, const std::string& column, const char* property) {
  return describeWindow(window, column + "." + property);
}

void scaleWidth(VnWindow window, const std::string& column, double factor) {
  const int width = int(std::stoi(propertyOf(window, column, "width")) * factor);
  vnModify(window, (column + ".width=" + std::to_string(width)).c_str());
}

// Returns the format of decimals without a stored one, or an empty text. Of the four places of money, the last two are shown only if they
// are used.
std::string decimalFormatOf(VnWindow source, const std::string& column, const std::string& wholePart) {
  int places = 0;
  const bool isDecimal = std::sscanf(propertyOf(source, column, "coltype").c_str(), "decimal(%d)", &places) == 1;
  if (!isDecimal || propertyOf(source, column, "format") != "[general]") return {};

  constexpr int placesAlwaysShown = 2;
  std::string format = wholePart + (places > 0 ? "." : "");
  for (int place = 1; place <= places; place++) format += place <= placesAlwaysShown ? '0' : '#';
  return format;
}

// The headings and totals of a crosstab take their formats from the columns of the statement.
void formatDecimals(VnWindow source, const SummaryLists& lists) {
  for (const std::string& group : lists.groups) {
    if (const std::string format = decimalFormatOf(source, group, "0"); !format.empty())
      vnModify(source, (group + ".format='" + format + "'").c_str());
  }

  const std::string format = decimalFormatOf(source, lists.value, "#,##0");
  if (!format.empty()) vnModify(source, (lists.value + ".format='" + format + "'").c_str());
}

// Every column of the rows but the last gets subtotals, whose headings repeat its value in bold, as in "4006381333931 Total".
void makeRoomForSubtotals(VnWindow source, const SummaryLists& lists) {
  for (std::size_t i = 1; i + 1 < lists.groups.size(); i++) {
    if (holdsNumbers(source, i)) scaleWidth(source, lists.groups[i - 1], 3 / 2.0);
  }
}

// Returns the statement that lets a column break its text into lines, with a blank before it. It is empty for edit styles that show a
// single line. The keyword of another style would replace the column's own, and with it the texts of its codes.
std::string breakingLines(VnWindow window, const std::string& column) {
  constexpr std::string_view stylesWithLines[] = {"edit", "ddlb", "ddvn"};
  const std::string style = propertyOf(window, column, "edit.style");
  const bool canBreak = std::ranges::find(stylesWithLines, style) != std::end(stylesWithLines);
  return canBreak ? " " + column + "." + style + ".autohscroll=no" : "";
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

// A date and time has a format that depends on its time, and names the column as the statement does. The crosstab has names of its own.
void copyDateTimeFormat(VnWindow source, VnWindow crosstab, const std::string& column) {
  constexpr std::string_view opening = "time(";
  std::string format = describeWindow(source, column + ".format");
  const std::size_t start = format.find(opening);
  if (start == format.npos) return;

  const std::size_t nameStart = start + opening.size();
  format.replace(nameStart, format.find(')', nameStart) - nameStart, column);
  vnModify(crosstab, (column + ".format=" + format).c_str());
}

// The columns of a crosstab grow until the largest number or the longest text fits, so they begin narrow.
constexpr int widthOfGrandTotal = 300;

// The crosstab takes the widths of its row columns, and of the title above them, from the source. The title needs room in the first column.
void narrowTexts(VnWindow source, const SummaryLists& lists) {
  constexpr int widthOfLetter = 32;
  int width = std::max(widthOfGrandTotal, widthOfLetter * int((lists.aggregate + " of " + lists.value).size()));
  for (const std::string& column : std::span(lists.groups).first(lists.groups.size() - 1)) {
    const bool isText = propertyOf(source, column, "coltype").starts_with("char");
    if (isText && std::stoi(propertyOf(source, column, "width")) > width)
      vnModify(source, (column + ".width=" + std::to_string(width)).c_str());
    width = widthOfGrandTotal;
  }
}

void narrowNumbers(VnWindow crosstab, const SummaryLists& lists) {
  const std::string total = "grand_" + lists.aggregate + "_" + lists.value;
  vnModify(crosstab, (lists.value + ".width=200 " + total + ".width=" + std::to_string(widthOfGrandTotal)).c_str());
}

// Numbers are aligned right, and so are the headings above them. A blank at the end would move a heading to the left.
void completeObjects(VnWindow source, VnWindow crosstab) {
  std::istringstream names(describeWindow(crosstab, "vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    copyDateTimeFormat(source, crosstab, name);

    const std::string heading = name + "_t";
    vnModify(crosstab, (heading + ".alignment='" + describeWindow(crosstab, name + ".alignment") + "'").c_str());
    if (describeWindow(crosstab, heading + ".text") == "Grand Total ") vnModify(crosstab, (heading + ".text='Grand Total'").c_str());
  }
}

std::string crosstabStatement(const SummaryLists& lists) {
  const std::span<const std::string> groups = lists.groups;
  return " crosstab(band=foreground rows=\"" + joinNames(groups.first(groups.size() - 1)) + "\" columns=\"" + groups.back() +
         "\" values=\"" + lists.aggregate + "(" + lists.value + " for crosstab)\" sourcenames=\"" + joinNames(groups) + ", " + lists.value +
         "\")";
}

// The engine generates the columns of the statement; this turns them into a crosstab whose headers follow the data.
std::string completeCrosstab(const std::string& syntax) {
  constexpr std::size_t minimumColumns = 3;
  const HiddenVantile columns(syntax);
  prepareForCrosstab(columns.window());
  const SummaryLists lists = summaryListsOf(columns.window(), minimumColumns);

  // A sum is no longer one of the listed values.
  vnModify(columns.window(), (lists.value + ".edit.codetable=no").c_str());
  const HiddenVantile source(describeWindow(columns.window(), "vantile.syntax") + crosstabStatement(lists));
  formatDecimals(source.window(), lists);
  makeRoomForSubtotals(source.window(), lists);
  narrowTexts(source.window(), lists);
  const VnWindow crosstab = vnCrosstabDefDynamic(source.vantile(), nullptr);
  completeObjects(source.window(), crosstab);
  narrowNumbers(crosstab, lists);
  const std::string text = describeWindow(crosstab, "vantile.syntax");
  vmDestroyWindow(crosstab);
  return text;
}

// Returns the width that the longest text of a column is likely to need in a label, or 0 if the column holds no texts.
int widthOfLongestText(VnWindow labels, const std::string& column) {
  constexpr int widthOfCapital = 78;
  constexpr int mostForTexts = 8000;
  int length = 0;
  std::sscanf(propertyOf(labels, column, "coltype").c_str(), "char(%d)", &length);
  return std::min(length, mostForTexts / widthOfCapital) * widthOfCapital;
}

// The fields of a label stand below each other and begin at the left, like an address. Longer texts are broken into lines, and a field
// takes only as many lines as its text needs. If the fields do not fit even without gaps, the sheet gets fewer and higher labels. Each
// field is as wide as the label, because the widths that the catalog stores are those of lists.
std::string completeLabels(const std::string& syntax) {
  const HiddenVantile labels(syntax);
  const auto number = [&](const std::string& property) { return std::stoi(describeWindow(labels.window(), property)); };
  const int room = number("vantile.label.width") - 2 * number("#1.x");

  // Columns are measured by the average of all letters, but the usual ones are narrower.
  constexpr int usualPercentage = 85;
  const int count = number("vantile.column.count");

  std::string changes;
  std::vector<int> heights;
  int totalHeight = 0;
  for (int i = 1; i <= count; i++) {
    const std::string column = "#" + std::to_string(i);
    const int width = std::max(number(column + ".width"), widthOfLongestText(labels.window(), column));
    const int lines = std::max((width * usualPercentage / 100 + room - 1) / room, 1);
    totalHeight += heights.emplace_back(number(column + ".height") * lines);
    changes += " " + column + ".alignment=0 " + column + ".width=" + std::to_string(room);
    changes += " " + column + ".height.autosize=yes " + column + ".slideup=directlyabove";
    if (lines > 1) changes += breakingLines(labels.window(), column);
  }

  const int usualHeight = number("vantile.label.height");
  const int sheetHeight = usualHeight * number("vantile.label.rows");
  const int rows = std::max(sheetHeight / std::max(totalHeight, usualHeight), 1);
  const int labelHeight = std::max(sheetHeight / rows, totalHeight);
  changes += " vantile.label.rows=" + std::to_string(rows) + " vantile.label.height=" + std::to_string(labelHeight);

  const int gap = std::min(number("#1.y"), (labelHeight - totalHeight) / (count + 1));
  int y = gap;
  for (int i = 1; i <= count; i++) {
    const std::string column = " #" + std::to_string(i);
    const int height = heights[std::size_t(i) - 1];
    changes += column + ".y=" + std::to_string(y) + column + ".height=" + std::to_string(height);
    y += height + gap;
  }
  vnModify(labels.window(), changes.c_str());
  return describeWindow(labels.window(), "vantile.syntax");
}

// A letter shows all lines of a text, such as those of an address.
std::string completeLetter(const std::string& syntax) {
  const HiddenVantile letter(syntax);
  std::string changes;
  for (int i = 1; i <= std::stoi(describeWindow(letter.window(), "vantile.column.count")); i++) {
    const std::string column = "#" + std::to_string(i);
    if (propertyOf(letter.window(), column, "coltype").starts_with("char")) changes += column + ".multiline=yes ";
  }
  vnModify(letter.window(), changes.c_str());
  return describeWindow(letter.window(), "vantile.syntax");
}

// In a form, the fields of long texts end with the paper. They grow with their texts, and whatever stands below them moves down. An empty
// text that grows has no height, so a frame behind it shows where somebody can type. It is as high as a text of one line, like the label.
std::string completeForm(const std::string& syntax) {
  const HiddenVantile form(syntax);
  const auto number = [&](const std::string& property) { return std::atoi(describeWindow(form.window(), property).c_str()); };

  std::string changes;
  std::string frames;
  for (int i = 1; i <= number("vantile.column.count"); i++) {
    const std::string column = "#" + std::to_string(i);
    const int x = number(column + ".x");
    const int room = widestOnPaper - x;
    const bool isTyped =
        propertyOf(form.window(), column, "coltype").starts_with("char") && propertyOf(form.window(), column, "edit.style") == "edit";
    if (!isTyped || number(column + ".width") <= room) continue;

    changes += column + ".width=" + std::to_string(room) + " " + column + ".height.autosize=yes " + column + ".edit.autohscroll=no ";
    frames += "\ngroupbox(band=detail slideup=allabove text='' border='5' background.mode='2' background.color='16777215' x='" +
              std::to_string(x) + "' y='" + std::to_string(number(column + ".y")) + "' width='" + std::to_string(room) + "' height='" +
              std::to_string(number(describeWindow(form.window(), column + ".name") + "_t.height")) + "')";
  }
  if (changes.empty()) return syntax;

  std::istringstream names(describeWindow(form.window(), "vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) changes += name + ".slideup=allabove ";
  vnModify(form.window(), (changes + "vantile.detail.height.autosize=yes").c_str());

  // Later objects are painted over earlier ones.
  std::string completed = describeWindow(form.window(), "vantile.syntax");
  return completed.insert(completed.find("\ntable("), frames);
}

// Returns the statement that labels an axis with a column's own name, without that of its table.
std::string labelAxis(VnWindow graph, const std::string& axis, const std::string& column) {
  const std::string name = toUtf8(describeWindow(graph, column + ".dbname").c_str());
  return toCodePage(" gr_1." + axis + ".label=" + quoteForModify(name.substr(name.rfind('.') + 1)));
}

// Returns the expression for a column as people read it, which is the text of a code where the column has a list of them.
std::string displayedValueOf(VnWindow graph, const std::string& column) {
  return describeWindow(graph, column + ".values").find('\t') == std::string::npos ? column : "lookupdisplay(" + column + ")";
}

// The name of a series is a text. That of a date has a time, which the legend shows only where there is one.
constexpr std::string_view legendOfDates =
    " gr_1.legend.dispattr.displayexpression=\"string(datetime(series), "
    "if(time(datetime(series)) = 00:00:00, '[shortdate]', '[shortdate] [time]'))\"";

// The first column gives the categories, and a second one before the value gives the series.
std::string completeGraph(const std::string& syntax) {
  constexpr std::size_t minimumColumns = 2;
  const HiddenVantile graph(syntax);
  const SummaryLists lists = summaryListsOf(graph.window(), minimumColumns);

  std::string changes = "gr_1.values='" + lists.aggregate + "(" + lists.value + " for graph)' gr_1.title=''";
  changes += labelAxis(graph.window(), "values", lists.value);
  constexpr const char* axes[] = {"category", "series"};
  for (std::size_t i = 0; i < std::min(lists.groups.size(), std::size(axes)); i++) {
    changes += std::string(" gr_1.") + axes[i] + "='" + displayedValueOf(graph.window(), lists.groups[i]) + "'";
    changes += labelAxis(graph.window(), axes[i], lists.groups[i]);
  }
  if (lists.groups.size() > 1 && describeWindow(graph.window(), lists.groups[1] + ".coltype") == "datetime") changes += legendOfDates;
  vnModify(graph.window(), changes.c_str());
  return describeWindow(graph.window(), "vantile.syntax");
}

bool canUpdate(const std::string& syntax) {
  const HiddenVantile vantile(syntax);
  return describeWindow(vantile.window(), "vantile.table.updatetable") != "?";
}

// "SELECT *" also finds columns whose names have letters that the code page lacks.
void reportUnnamedColumns(const std::string& syntax) {
  const HiddenVantile vantile(syntax);
  std::vector<std::string> names;
  const int count = std::stoi(describeWindow(vantile.window(), "vantile.column.count"));
  for (int i = 1; i <= count; i++) {
    const std::string column = "#" + std::to_string(i);
    const std::string name = toUtf8(describeWindow(vantile.window(), column + ".dbname").c_str());
    const bool isReadOnly = describeWindow(vantile.window(), column + ".update") == "no";
    if (isReadOnly && name.find('?') != name.npos) names.push_back(name);
  }
  if (names.empty()) return;
  std::fprintf(
      stderr,
      "The code page lacks letters in the names of these columns, so they can only be read: %s. To change them too, choose another "
      "code page with iCodePage in the section [intl] of win.ini.\n",
      joinNames(names).c_str());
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
  if (isWord(words[0], "label")) definition = completeLabels(definition);
  if (isWord(words[0], "letter")) definition = completeLetter(definition);
  if (isWord(words[0], "form")) definition = completeForm(definition);
  if (isWord(words[0], "crosstab")) definition = completeCrosstab(definition);
  if (isWord(words[0], "graph")) definition = completeGraph(definition);

  const bool hasButtons = std::ranges::any_of(stylesWithButtons, [&](const char* word) { return isWord(words[0], word); });
  if (hasButtons && canUpdate(definition)) {
    definition += buttons;
    reportUnnamedColumns(definition);
  }

  std::string text = toUtf8(definition.c_str());
  std::erase(text, '\r');
  std::puts(text.c_str());
}

}  // namespace app
