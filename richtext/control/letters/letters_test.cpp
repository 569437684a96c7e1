// Rich text Vantiles through their exports, as an application and its user meet them. app/tests/letters.txt adds the database.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <regex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/controls/messagebox.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "platform/window/windowstate.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/printjob.h"
#include "richtext/control/letters/testing/letterfixture.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/testing/dialogsteps.h"
#include "richtext/control/tools/iconbar.h"

namespace richtext::control {
namespace {

using namespace platform;

constexpr int nameColumn = 1;
constexpr int debtColumn = 2;

const std::string reminder = R"({\rtf1\ansi Dear )" + rtfField("name") + ", you owe " + rtfField("debt") + ".}";

std::string letterDefinition(const std::string& body = reminder, const std::string& more = "") {
  return R"(release 8; vantile(units=2 processing=7 print.margin.left=1000 print.margin.top=1000) detail(text=")" + body + R"(")
    table(column=(type=char(2000) name=name dbname="name" initial="Nobody") column=(type=number name=debt dbname="debt"))
    data("Ida", 120.5, "Max", -3, "Zoe", null)
    column(id=1 name=name tabsequence=0 width.autosize=yes multiline=yes)
    column(id=2 name=debt tabsequence=10 width.autosize=yes format="0.00;[RED]-0.00;0;nothing"))" +
         more;
}

VnSynColumn textColumn(const char* name, int length, const char* expression = nullptr) {
  return {name, VNT_CHAR, length, 0, 0, nullptr, expression, nullptr};
}

std::string generateLetter(const std::vector<VnSynColumn>& columns) {
  const VnSynDesc description{nullptr, int(columns.size()), columns.data()};
  char* const syntax = vnSyntaxFromDesc(0, 0, &description, nullptr, nullptr, "style(type=richtext)", nullptr);
  const std::string definition = syntax ? syntax : "";
  vnSyntaxFree(0, syntax);
  return definition;
}

class Letters : public LetterFixture {
 protected:
  Letters() {
    current = this;
    openLetter(letterDefinition());
  }

  ~Letters() override { onNotification = nullptr; }

  void openLetter(const auto& definition) {
    LetterFixture::openLetter(definition);
    letter.sendMessage(VNM_CALLBACK, 0, param(reinterpret_cast<void*>(VnCallback(logNotification))));
    log.clear();
  }

  std::string describe(const std::string& request) const {
    char* const description = vnDescribe(letter.id(), request.c_str());
    const std::string result = description ? description : "";
    vnStgFree(0, description);
    return result;
  }

  Fields letterFields() const { return Fields(controlOf(letter)->engine); }

  // The first of two rows shows `text`. Whoever types that into the second one gives it the same value.
  void expectValueIfTypedIntoSecondRow(const std::string& text) {
    vnSetCurrentRowCol(letter.id(), 2, 1);
    person.type(text + "\r");
    EXPECT_TRUE(person.modals.empty());
    EXPECT_EQ(letterFields().value("value"), text);

    const std::string data = describe("vantile.data");
    EXPECT_EQ(data.substr(0, data.find('\r')), data.substr(data.find('\n') + 1));
  }

  std::string shown() const { return letterFields().value("name") + "/" + letterFields().value("debt"); }
  Param request(unsigned message, Param lParam = 0) const { return letter.sendMessage(message, 0, lParam); }
  bool hasRedOnPage(int page) const {
    const std::string number = std::to_string(page);
    return outputOf("pdftocairo -svg -f " + number + " -l " + number + " " + pdfPath + " - | tr -d ' '").find("rgb(100%,0%,0%)") !=
           std::string::npos;
  }

  // The program answers a key or a click with this, so that the user types there.
  int goToField(int row, int column) const {
    const platform::AnsweringInput scope(true);
    return vnSetCurrentRowCol(letter.id(), row, column);
  }

  void typeDebt(int row, const std::string& text) {
    goToField(row, debtColumn);
    log.clear();
    person.type(text);
  }

  Argument fullStateOf(Window vantile) { return takeBlob(vantile, VN_GetFullState); }
  std::string setFullState(const Argument& blob) { return callMethod(letter, VN_SetFullState, {blob}); }

  std::string takeLog() { return std::exchange(log, {}); }

  static void logNotification(VnWindow vantile, int code) {
    static const std::set<int> logged{VNN_ITEMCHANGED, VNN_ITEMERROR, VNN_ROWFOCUSCHANGED, VNN_PRINTSTART, VNN_PRINTPAGE, VNN_PRINTEND};
    char entry[40];
    std::snprintf(entry, sizeof entry, "%x(%ld) ", code, long(vnGetEventArg(vantile, 0)));
    if (logged.contains(code)) current->log += entry;
    if (const auto handler = current->onNotification) vnSetRC(vantile, handler(code));
  }

  static inline Letters* current = nullptr;
  std::string log;
  std::function<int(int code)> onNotification;
};

const std::string ida = "Dear Ida, you owe 120.50.|";
const std::string max = "Dear Max, you owe -3.00.|";
const std::string zoe = "Dear Zoe, you owe nothing.|";

TEST_F(Letters, PrintsOneDocumentForEachRow) {
  request(VNM_SCROLLTOROW, 2);
  ASSERT_EQ(print(), VN_OK);
  EXPECT_FALSE(hasRedOnPage(1));
  EXPECT_TRUE(hasRedOnPage(2));
  EXPECT_FALSE(hasRedOnPage(3));
  EXPECT_EQ(printed(), ida + max + zoe);
  EXPECT_EQ(shown(), "Max/-3.00");

  modify("vantile.print.page.range='3,1'");
  takeLog();
  ASSERT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), ida + zoe);
  EXPECT_EQ(takeLog(), "913(3) 914(1) 914(3) 915(2) ");

  modify("vantile.print.page.range='3 to 5'");
  ASSERT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), zoe);

  modify("vantile.print.page.range='' vantile.print.copies=2 vantile.print.collate=no vantile.print.page.rangeinclude=1");
  ASSERT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), max + max);
}

TEST(LetterSheets, FollowRangeParityAndCopies) {
  const struct {
    PrintSettings settings;
    const char* sheets;
  } cases[] = {
      {{.copies = 0}, "1.1 2.1 2.2 "},
      {{.copies = 2}, "1.1 2.1 2.2 1.1 2.1 2.2 "},
      {{.copies = 2, .collate = false}, "1.1 1.1 2.1 2.1 2.2 2.2 "},
      {{.range = "2-3", .parity = RTC_ODDPAGES}, "2.2 "},
      {{.range = "1,3-"}, "1.1 "},
  };
  for (const auto& [settings, expected] : cases) {
    std::string sheets;
    forEachSheet(std::vector{1, 2}, settings, [&](const Sheet& sheet) {
      sheets += std::to_string(sheet.row) + "." + std::to_string(sheet.page) + " ";
      return true;
    });
    EXPECT_EQ(sheets, expected);
  }
}

TEST_F(Letters, ALongerRowGetsItsPagesAndTheFooterCountsThem) {
  std::string body = R"({\rtf1\ansi )" + rtfField("name") + R"(\par)";
  for (int line = 0; line < 40; line++) body += R"(\par)";
  openLetter(letterDefinition(body + " end}", R"(footer(text="{\rtf1 )" + rtfField("sheet") +
                                                  R"x(}") compute(name=sheet expression="page() + ' of ' + pagecount()"))x"));
  std::string longName = "Max";
  for (int line = 0; line < 30; line++) longName += "\r\n ";
  vnSetItemString(letter.id(), 2, nameColumn, longName.c_str());

  ASSERT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), "Ida/end/1 of 4|Max/2 of 4|end/3 of 4|Zoe/end/4 of 4|");
}

// Another program may have filled the fields of a letter with examples.
TEST_F(Letters, FillEveryFieldOfANameWhateverItShowed) {
  std::string body = "{\\rtf1\\ansi ";
  for (const char* const example : {"Ann", "", "Bob", "??"}) body += R"({\field{\*\fldinst name}{\fldrslt )" + std::string(example) + "}}/";
  openLetter(letterDefinition(body + "}"));
  ASSERT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), "Ida/Ida/Ida/Ida/|Max/Max/Max/Max/|Zoe/Zoe/Zoe/Zoe/|");
}

// Other programs give their links and numbers the form of fields, too.
TEST_F(Letters, OnlyTheFieldsOfTheDefinitionShowRows) {
  const auto link = [](const std::string& text) { return R"({\field{\*\fldinst HYPERLINK shop.example}{\fldrslt )" + text + "}}"; };
  const std::string body = R"({\rtf1\ansi )" + link("terms") + "/" + link("prices") + "/" + rtfField("name") + "}";
  const std::string letters = "terms/prices/Ida|terms/prices/Max|terms/prices/Zoe|";
  const std::string path = pdfPath + ".rtf";
  std::ofstream(path) << body;

  const auto open = [&](bool replaces) {
    const vm::HostObject control = std::exchange(object, vm::HostObject{VMO_RICHTEXT});
    object.window = letter.id();
    EXPECT_EQ(call(rtcInsertDocument, {path, replaces}), "1");
    object = control;
  };
  const struct {
    const char* name;
    std::function<void()> load;
  } ways[] = {
      {"defined", [&] { openLetter(letterDefinition(body)); }},
      {"opened in place of another text", [&] { open(true); }},
      {"inserted in place of a text with the same link",
       [&] {
         openLetter(letterDefinition(R"({\rtf1\ansi )" + link("contract") + "}"));
         request(RTCM_SELECTALL);
         request(WM_CLEAR);
         open(false);
       }},
      {"set", [&] { ASSERT_EQ(modify("vantile.detail.text='" + body + "'"), 0); }},
  };
  for (const auto& [name, load] : ways) {
    SCOPED_TRACE(name);
    load();
    ASSERT_EQ(print(), VN_OK);
    EXPECT_EQ(printed(), letters);
  }
}

// The other program has stored what one of its own rows gives, such as the greeting of another person.
TEST_F(Letters, NeverShowWhatAnotherProgramHasMadeFromItsOwnRows) {
  const auto field = [](const std::string& instruction, const std::string& result) {
    return R"({\field{\*\fldinst )" + instruction + R"(}{\fldrslt )" + result + "}}";
  };
  const std::string title = field("MERGEFIELD title", "Ms");
  const struct {
    std::string text;
    const char* printed;
  } cases[] = {
      {field("{ IF }" + title + R"({ = ~"Ms~" ~"Dear Ms~" ~"Dear Mr~" })", "Dear Ms"), "??"},
      {field("{ IF }" + title + R"({ = ~"Ms~" })", R"(Dear {\b Ms} )" + field("MERGEFIELD name", "Ann") + R"(\par and)"), "??"},
      {field("IF" + title, ""), "??"},
      {R"({\field{\*\fldinst IF )" + title + "}}", "??"},
      {field("= " + field("{merge}{field fee}", "5") + " * 2", "10"), "??"},
      {field("MERGEFIELD fee", "5"), "??"},
      {field(R"(ADDRESSBLOCK \\f ~"<<_FIRST0_>>~")", R"(Ann\par Rome)"), "??"},
      {field("INCLUDEPICTURE " + title, R"({\pict\dibitmap0\picw1\pich1 00})"), "??"},

      // These say the same to everybody.
      {field("IF " + field("PAGE", "1") + " = 1", "first"), "first"},
      {field("HYPERLINK shop.example", "terms"), "terms"},
  };
  for (const auto& [text, expected] : cases) {
    openLetter(letterDefinition(R"({\rtf1\ansi )" + text + " " + field("MERGEFIELD name", "Ann") + "}"));
    ASSERT_EQ(print(), VN_OK);
    const std::string word = expected;
    EXPECT_EQ(printed(), word + " Ida|" + word + " Max|" + word + " Zoe|") << text;
  }
}

TEST_F(Letters, PartlyFormattedFieldsShowTheRows) {
  const struct {
    const char* instruction;
    const char* result;
  } cases[] = {
      {"MERGEFIELD name", R"(<<{\b name}>>)"},
      {"MERGEFIELD name", R"({\b <<}name\tab >>)"},
      {"name", R"(A{\fs40 n}n)"},
      {"MERGEFIELD name", R"(Ann\par{\i Lee})"},
  };
  for (const auto& [instruction, result] : cases) {
    openLetter(letterDefinition(R"({\rtf1\ansi Dear {\field{\*\fldinst )" + std::string(instruction) + R"(}{\fldrslt )" + result + "}},}"));
    ASSERT_EQ(print(), VN_OK);
    EXPECT_EQ(printed(), "Dear Ida,|Dear Max,|Dear Zoe,|") << result;
  }
}

TEST_F(Letters, FieldsWithinOtherContentsShowTheRows) {
  const auto field = [](const std::string& instruction, const std::string& result) {
    return R"({\field{\*\fldinst )" + instruction + R"(}{\fldrslt )" + result + "}}";
  };
  const std::string name = field("MERGEFIELD name", "Ann");
  const std::string link = field("HYPERLINK mailto:ann", "Write to " + name + " now");
  const struct {
    std::string text;
    const char* printed;
  } cases[] = {
      {link, "Write to Ida now"},
      {field("REF clause", "(" + link + ") " + name), "(Write to Ida now) Ida"},
      {field("REF clause", "for " + field("MERGEFIELD title", "Ms")), "for ??"},
      {field("MERGEFIELD name", "Ann " + field("HYPERLINK mailto:ann", "Lee") + "!"), "Ida"},
      {R"({\footnote\pard\plain{\super\chftn} See )" + link + R"(.\par})", "[See Write to Ida now.]"},
      {R"({\*\footnote\pard\fs16 )" + name + R"(\par\pard\qc See \par})", "[Ida See]"},
      {R"({\v to )" + name + "}<" + field(R"({\v MERGEFIELD name})", R"({\v Ann})") + ">", "<>"},
  };
  for (const auto& [text, expected] : cases) {
    openLetter(letterDefinition(R"({\rtf1\ansi )" + text + "}"));
    modify("vantile.print.page.range='1'");
    ASSERT_EQ(print(), VN_OK);
    EXPECT_EQ(printed(), std::string(expected) + "|") << text;
  }
}

// Other programs would compute these fields again, so they are saved as merge fields.
TEST_F(Letters, KeepTheWordsOfTheirOwnFieldsWhenTheyAreSaved) {
  const auto field = [](const std::string& name) { return R"({\field{\*\fldinst )" + name + R"(}{\fldrslt )" + name + "}} "; };
  openLetter(letterDefinition(R"({\rtf1\ansi )" + field("TITLE") + field("REF clause") + field("date") + field("FORMTEXT") +
                              rtfField("name") + "}"));
  for (int saved = 0; saved <= 2; saved++) {
    if (saved > 0) openLetter(describe("vantile.syntax") + R"(data("Ida", 1))");
    vnSetItemString(letter.id(), 1, nameColumn, "Ida");
    modify("vantile.print.page.range='1'");
    ASSERT_EQ(print(), VN_OK);
    EXPECT_EQ(printed(), "TITLE REF clause date FORMTEXT Ida|") << saved;
  }
}

TEST_F(Letters, FieldsLookAsTheirEntriesSay) {
  openLetter(letterDefinition(R"({\rtf1\ansi )" + rtfField("name") + R"(\par Debt: )" + rtfField("debt") + R"(\par end})"));
  ASSERT_EQ(modify("debt.lineremove=yes debt.visible='1~tif(debt > 0, 1, 0)' vantile.print.page.range='1-2'"), 0);
  print();
  EXPECT_EQ(printed(), "Ida/Debt: 120.50/end|Max/end|");

  modify("debt.lineremove=no name.width.autosize=no name.multiline=no name.width=2000");
  print();
  EXPECT_EQ(printed(), "Ida/Debt: 120.50/end|Max/Debt:/end|");
  ASSERT_TRUE(letterFields().locate(Fields::Location::first, "name"));
  EXPECT_NEAR(send(controlOf(letter)->engine, msg::fieldWidth), 2000, 2);
}

// A part of it would read as another one. A text is cut, also if it has only digits.
TEST_F(Letters, ANumberThatIsWiderThanItsFieldIsNotCut) {
  openLetter(letterDefinition(reminder, "compute(name=total expression='debt * 1000')"));
  modify("name.multiline=no");
  modify("vantile.detail.text='{\\rtf1\\ansi " + rtfField("name") + "/" + rtfField("debt") + "/" + rtfField("total") + "}'");
  vnSetItemString(letter.id(), 1, nameColumn, "2025 4711");
  for (const char* const alignment : {"0", "1"}) {
    for (const std::string entry : {"name", "debt", "total"})
      modify(entry + ".width.autosize=no " + entry + ".width=250 " + entry + ".alignment=" + alignment);
    modify("vantile.print.page.range='1'");
    ASSERT_EQ(print(), VN_OK);
    EXPECT_EQ(std::regex_replace(printed(), std::regex("[ /]*#+[ /]*"), "#"), "2025 4711##|") << alignment;
  }
}

TEST_F(Letters, AValueHasItsLinesWhateverEndsThem) {
  openLetter(letterDefinition(R"({\rtf1\ansi )" + rtfField("name") + "}"));
  modify("vantile.print.page.range='1' name.tabsequence=20");
  for (const char* const address : {"Ida\r\n12 High Street\r\nYork", "Ida\n12 High Street\nYork", "Ida\r12 High Street\rYork"}) {
    vnSetItemString(letter.id(), 1, nameColumn, address);
    print();
    EXPECT_EQ(printed(), "Ida/12 High Street/York|");

    goToField(1, nameColumn);
    log.clear();
    person.type(" ");
    ASSERT_TRUE(send(controlOf(letter)->engine, msg::isEditingField));
    request(VNM_ACCEPTTEXT);
    EXPECT_EQ(takeLog(), "") << "The user has entered the field, but has not changed it.";
  }
}

// The margins of the definition take the place of those of the document, and so does its orientation.
TEST_F(Letters, ArePrintedOnTheirOwnPageUnlessTheDefinitionNamesAnother) {
  const std::string upright = R"(\paperw11906\paperh16838\margl2880\margr1440\margt1440\margb1440)";
  const std::string across = R"(\landscape\paperw16838\paperh11906\margl2880\margr1440\margt1440\margb1440)";
  const std::string path = pdfPath + ".rtf";
  const struct {
    std::string page;
    const char* settings;

    // In points.
    int left;
    int top;

    bool isAcross;
  } cases[] = {
      {upright, "units=2", 144, 72, false},
      {upright, "units=2 print.margin.left=1000", 72, 72, false},
      {upright, "units=1 print.margin.top=192", 144, 144, false},
      {upright, "units=2 print.scale=50", 72, 36, false},
      {across, "units=3", 144, 72, true},
      {across, "units=3 print.orientation=2 print.margin.top=5080", 144, 144, false},
  };
  for (const auto& [page, settings, left, top, isAcross] : cases) {
    const std::string text = R"({\rtf1\ansi)" + page + " Dear " + rtfField("name") + "}";
    std::ofstream(path) << text;
    for (const std::string& source : {R"() detail(text=")" + text + "\")", "richtext.initialfile='" + path + "')"}) {
      SCOPED_TRACE(settings + source);
      openLetter("release 8; vantile(processing=7 " + std::string(settings) + " " + source +
                 R"(table(column=(type=char(9) name=name dbname="name")) data("Ida"))");
      for (const char* const preview : {"yes", "no"}) {
        ASSERT_EQ(modify("vantile.print.preview=" + std::string(preview)), 0);
        ASSERT_EQ(print(), VN_OK);
        const std::string words = outputOf("pdftotext -bbox " + pdfPath + " -");
        const auto numberAfter = [&](const std::string& name) { return std::atof(words.c_str() + words.find(name) + name.size()); };
        EXPECT_NEAR(numberAfter("xMin=\""), left, 1);
        EXPECT_NEAR(numberAfter("yMin=\""), top, 4);
        EXPECT_EQ(numberAfter("page width=\"") > numberAfter(" height=\""), isAcross);
      }
    }
  }
}

// Wherever it has been saved, each word of the letter, its header and its footer stays where it was on the sheet.
TEST_F(Letters, LookTheSameOnceTheyAreSaved) {
  const std::string page = R"(\paperw11906\paperh16838\margl2880\margr1440\margt2880\margb1440)";
  const std::string header = R"(\pard\fs16 Miller\par\pard\qr & Sons)";
  const std::string footer = R"(\pard\fs40 thanks)";
  const std::string text = R"(\pard\fs20 Dear customer,\par\pard\qr 3 March)";
  const std::string start = R"({\rtf1\ansi)" + page;
  const std::string file = pdfPath + ".rtf";
  std::ofstream(file) << start << R"(\headery720\footery360{\header)" << header << R"(\par}{\footer)" << footer << R"(\par})" << text
                      << "\\par}";

  const std::string library = std::filesystem::path(pdfPath).parent_path();
  const char* const libraries[] = {library.c_str()};
  const std::string report = pdfPath + ".hvr";
  const std::function<void()> saveAndOpen[] = {
      [&] { openLetter(describe("vantile.syntax") + "data(1)"); },
      [&] {
        ASSERT_EQ(vnSaveWindow(letter.id(), library.c_str(), "letter.vno"), 1);
        openLetter(vnLoadLibrary(libraries, 1, "letter.vno", nullptr));
      },
      [&] {
        ASSERT_GE(letter.sendMessage(VNM_SAVEAS, VNSAVE_REPORT, param(report.c_str())), 0);
        openLetter(vnLoadFile(report.c_str(), nullptr));
      },
  };
  const auto printedWords = [&] {
    EXPECT_EQ(print(), VN_OK);
    return outputOf("pdftotext -bbox " + pdfPath + " - | grep '<word'");
  };

  const struct {
    std::string source;

    // Where the header begins, in points.
    int top;
  } cases[] = {
      {"richtext.initialfile='" + file + "')", 36},
      {") detail(text=\"" + start + text + "}\") header(text=\"" + start + header + "}\") footer(text=\"" + start + footer + "}\")", 144},
  };
  for (const auto& [source, top] : cases) {
    for (const auto& reopen : saveAndOpen) {
      openLetter("release 8; vantile(units=3 processing=7 " + source + R"(table(column=(type=long name=id dbname="id")) data(1))");
      const std::string words = printedWords();
      EXPECT_TRUE(std::regex_search(words, std::regex("^ *<word xMin=\"144\\.[^>]*>Miller<"))) << words;
      EXPECT_NEAR(std::atof(words.c_str() + words.find("yMin=\"") + 6), top, 3);
      for (int saved = 1; saved <= 2; saved++) {
        reopen();
        EXPECT_EQ(printedWords(), words) << source << " " << &reopen - saveAndOpen << " " << saved;
      }
    }
  }
}

// An empty sheet for every customer would pass for a success.
TEST_F(Letters, TakeTheirTextFromTheFolderOfTheDefinitionAndPrintNothingWithoutIt) {
  const std::filesystem::path folder = std::filesystem::path(pdfPath).parent_path() / "letters";
  std::filesystem::create_directory(folder);
  std::ofstream(folder / "offer.rtf") << R"({\rtf1 Offer})";
  std::ofstream(folder / "offer.odt") << "PK\3\4";

  const struct {
    std::string file;
    bool isReadable;
  } cases[] = {{"offer.rtf", true}, {"none.rtf", false}, {"offer.odt", false}, {folder, false}};
  for (const auto& [file, isReadable] : cases) {
    SCOPED_TRACE(file);
    const std::string name = folder.string();
    const char* const libraries[] = {name.c_str()};
    const std::string source =
        "release 8; vantile(processing=7 richtext.initialfile='" + file + "') table(column=(type=long name=id dbname='id')) data(1)";
    VnVantile* const definition = vnCompile(source.c_str(), nullptr, nullptr, 0);
    ASSERT_EQ(vnSetLibrary(definition, libraries, 1), VN_OK);
    person.modals.clear();
    if (!isReadable) person.answer(IDOK);
    openLetter(definition);
    ASSERT_EQ(person.modals.size(), isReadable ? 0 : 1);
    EXPECT_TRUE(isReadable || person.modals[0].text.find(file) != std::string::npos);

    // A key must not fail in silence.
    person.modals.clear();
    if (!isReadable) person.answer(IDOK);
    person.press('P', MK_CONTROL);
    EXPECT_EQ(person.modals.size(), isReadable ? 0 : 1);
    EXPECT_EQ(printed(), isReadable ? "Offer|" : "no file");

    // Another window that takes over the letter misses the file, too.
    const Argument state = fullStateOf(letter);
    ASSERT_NE(setFullState(state), "-1");
    ASSERT_EQ(modify("vantile.print.filename='" + pdfPath + "'"), 0);
    letter.setFocus();
    EXPECT_EQ(print(), isReadable ? VN_OK : VNE_FAILED);
    EXPECT_EQ(printed(), isReadable ? "Offer|" : "no file");

    // A saved report still needs the file, and a text of the user's own does not.
    const std::string report = pdfPath + ".hvr";
    for (const char* const typed : {"", "Dear "}) {
      person.type(typed);
      EXPECT_EQ(print(), isReadable || *typed ? VN_OK : VNE_FAILED);
      EXPECT_EQ(printed(), isReadable ? std::string(typed) + "Offer|" : *typed ? "Dear|" : "no file");
      char* const problem = vnGetExceedPageMessage(letter.id());
      EXPECT_EQ(problem != nullptr, !isReadable && !*typed);
      vnStgFree(letter.id(), problem);
      ASSERT_GE(letter.sendMessage(VNM_SAVEAS, VNSAVE_REPORT, param(report.c_str())), 0);
      if (!isReadable && !*typed) person.answer(IDOK);
      openLetter(vnLoadFile(report.c_str(), nullptr));
    }
  }
}

// Other programs know only the fields of their form letters. Without them they would convert the letter without its values.
TEST_F(Letters, ADefinitionHasTheBareNamesOfFields) {
  const std::string path = pdfPath + ".rtf";
  std::ofstream(path) << R"({\rtf1\ansi Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt Ann}}})";
  for (const std::string& body : {std::string(), reminder}) {
    openLetter(letterDefinition(body));
    ASSERT_EQ(letter.sendMessage(RTCM_INSERTFILE, RTC_FILE_RTF, param(path.c_str())), 1);
    const std::string text = describe("vantile.detail.text");
    EXPECT_NE(text.find(" name}"), text.npos) << text;
    EXPECT_EQ(text.find("MERGEFIELD"), text.npos) << text;
  }
}

TEST_F(Letters, UndoGoesBackToTheTextOfTheDefinition) {
  openLetter(letterDefinition(R"({\rtf1\ansi One line\par})"));
  const auto firstPage = [&] {
    EXPECT_EQ(print(), VN_OK);
    const std::string pages = printed();
    return pages.substr(0, pages.find('|'));
  };
  person.press(VK_END, MK_SHIFT);
  person.press(VK_DELETE);
  person.type("new\rtext");
  EXPECT_EQ(firstPage(), "new/text");
  for (int step = 0; step < 6; step++) person.press('Z', MK_CONTROL);
  EXPECT_EQ(firstPage(), "One line");
}

TEST_F(Letters, TheOwnerAndTheUserCanStopAPrint) {
  onNotification = [&](int code) { return code == VNN_PRINTPAGE && vnGetEventArg(letter.id(), 0) == 2; };
  EXPECT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), ida + zoe);

  std::string progress;
  onNotification = [&](int code) {
    if (code != VNN_PRINTPAGE || vnGetEventArg(letter.id(), 0) != 2) return 0;

    EXPECT_EQ(print(), VNE_FAILED);
    for (const Window dialog : Window().children()) {
      if (!dialog.getDlgItem(IDCANCEL)) continue;
      progress = dialog.getDlgItem(2100).getWindowText();
      picture(dialog, "letter-cancel");
      dialog.postMessage(WM_COMMAND, IDCANCEL);
    }
    return 0;
  };
  EXPECT_EQ(request(VNM_PRINT), VNE_FAILED);
  EXPECT_EQ(progress, "Preparing page 1 of 3.");
  EXPECT_EQ(printed(), "no file");
  EXPECT_EQ(shown(), "Ida/120.50");

  onNotification = nullptr;
  modify("vantile.print.filename='/no/such/folder/letters.pdf'");
  EXPECT_EQ(print(), VNE_FAILED);
}

TEST_F(Letters, PreviewPaperAndAnOpenJob) {
  ASSERT_EQ(modify("vantile.print.orientation=1 vantile.print.preview=yes"), 0);
  EXPECT_GT(send(controlOf(letter)->engine, msg::paperSize).x, send(controlOf(letter)->engine, msg::paperSize).y);
  EXPECT_EQ(request(VNM_SCROLLNEXTROW), 2);
  EXPECT_EQ(shown(), "Max/-3.00");
  picture(letter, "letter-preview");

  Printer printer = *Printer::byName("PDF");
  printer.port = pdfPath;
  const auto job = printer.createDC({.paperSize = DMPAPER_A5});
  job->startDoc("twice");
  EXPECT_EQ(letter.sendMessage(VNM_PRINT, 0, param(job.get())), VN_OK);
  EXPECT_EQ(letter.sendMessage(VNM_PRINT, 0, param(job.get())), VN_OK);
  job->endDoc();
  EXPECT_EQ(printed(), ida + max + zoe + ida + max + zoe);
  EXPECT_EQ(describe("vantile.print.preview vantile.print.margin.left"), "yes\n1000");
}

TEST_F(Letters, SettingsThatAreChangedDuringThePreviewStay) {
  const std::string settings = "vantile.richtext.toolbar vantile.richtext.rulerbar vantile.print.margin.left";
  modify("vantile.richtext.toolbar=yes vantile.print.preview=yes");
  EXPECT_EQ(describe(settings), "yes\nno\n1000");

  modify("vantile.richtext.toolbar=no vantile.richtext.rulerbar=yes vantile.print.margin.left=2000");
  EXPECT_EQ(engineMargins(*controlOf(letter)).left, 2000);
  EXPECT_FALSE(letter.getDlgItem(rulerId)) << "the preview has no bars";
  modify("vantile.print.preview=no");
  EXPECT_EQ(describe(settings), "no\nyes\n2000");
  EXPECT_TRUE(letter.getDlgItem(rulerId));
}

TEST_F(Letters, MarginsThatTheUserChangesInThePreviewBelongToTheDefinition) {
  const std::string settings = "vantile.print.margin.left vantile.syntax.modified";
  modify("vantile.syntax.modified=no");
  letter.sendMessage(RTCM_PREVIEW, true);
  letter.sendMessage(RTCM_PREVIEW, false);
  EXPECT_EQ(describe(settings), "1000\nno");

  letter.sendMessage(RTCM_PREVIEW, true);
  send(controlOf(letter)->engine, msg::setLeftTopMargins, Pair{3000, engineMargins(*controlOf(letter)).top});
  letter.sendMessage(RTCM_PREVIEW, false);
  EXPECT_EQ(describe(settings), "3000\nyes");
}

TEST_F(Letters, AnotherUnitChangesNoLength) {
  modify("name.width=500");
  letter.sendMessage(RTCM_SETATTRIBUTE, RTCA_UNIT, RTC_UNIT_CENTIMETER);
  EXPECT_EQ(describe("vantile.units vantile.print.margin.left name.width"), "3\n2540\n1270");
}

TEST_F(Letters, TypedTextIsStoredUnlessItIsRefused) {
  const struct {
    const char* text;
    int reply;
    const char* log;
    const char* shown;
  } cases[] = {
      {"abc", 0, "200(1) ", "Ida/120.50"}, {"7", 1, "100(1) ", "Ida/120.50"}, {"7", 2, "100(1) ", "Ida/120.50"},
      {" ", 0, "", "Ida/120.50"},          {"99", 0, "100(1) ", "Ida/99.00"},
  };
  for (const auto& typed : cases) {
    onNotification = [&](int code) { return code == VNN_ITEMCHANGED ? typed.reply : 0; };
    EXPECT_EQ(request(VNM_MODIFIEDCOUNT), 0);
    typeDebt(1, typed.text);
    ASSERT_TRUE(send(controlOf(letter)->engine, msg::isEditingField));
    const bool isRefused = std::string(typed.log).starts_with("200");
    if (isRefused) person.answer(IDOK);
    person.press(VK_RETURN);
    EXPECT_EQ(person.modals.size(), isRefused ? 1u : 0u) << typed.text;
    if (isRefused) {
      EXPECT_EQ(person.modals[0].text, "Item '" + std::string(typed.text) + "' does not pass validation test.");
    }
    person.modals.clear();
    EXPECT_FALSE(send(controlOf(letter)->engine, msg::isEditingField));
    EXPECT_EQ(takeLog(), typed.log) << typed.text;
    EXPECT_EQ(shown(), typed.shown) << typed.text;
  }
  EXPECT_EQ(request(VNM_MODIFIEDCOUNT), 1);
  EXPECT_EQ(request(VNM_GETCOLUMN), debtColumn);
  EXPECT_EQ(vnSetCurrentRowCol(letter.id(), 1, nameColumn), VNE_FAILED);
}

// A field keeps the rules of a cell. vantile/window/editing/typedvalues_test.cpp has more formats.
TEST_F(Letters, TextOfOneRowGivesItsValueToAnother) {
  const struct {
    const char* type;
    const char* format;
    std::vector<const char*> values;
  } fields[] = {
      {"number", "#,##0.00 kg", {"-7", "1234.56", "1024"}},
      {"decimal(2)", "[currency]", {"-7", "1234.56", "12.5"}},
      {"long", "0 'pieces'", {"3", "2024"}},
      {"date", "dd/mm/yyyy", {"2024-02-06", "1949-05-06"}},
      {"date", "d-mmm-yyyy", {"2024-02-06", "1949-05-06"}},
      {"datetime", "dddd, d mmmm yyyy hh:mm", {"2024-02-06 17:30:00", "1949-05-06 00:00:00"}},
      {"char(10)", "(@@@@) @@@@@@", {"\"0316123456\"", "\"4312345678\"", "\"0316123\"", "\"031\""}},
  };
  forEachSeed(40, [&](RandomSource& random) {
    const vm::CountrySettings& country = random.pick(vm::countrySettings);
    const vm::ScopedCountry settings(country);
    const auto& field = random.pick(fields);
    const std::string given = random.pick(field.values);
    const std::string replaced = random.pick(field.values);
    SCOPED_TRACE(std::string(country.country) + ": " + field.format + ", " + given + " over " + replaced);
    openLetter("release 8; vantile(processing=7) detail(text=\"{\\rtf1 " + rtfField("value") + "}\") table(column=(type=" + field.type +
               " name=value dbname=\"value\")) data(" + given + ", " + replaced + ") column(id=1 name=value tabsequence=10 format=\"" +
               field.format + "\")");
    expectValueIfTypedIntoSecondRow(letterFields().value("value"));
  });
}

// The second row gets the value of the first one, by other ways of showing a value than a fixed format.
TEST_F(Letters, AFieldShowsTheTextOfACodeAndATimeWhereThereIsOne) {
  const struct {
    const char* column;
    const char* entry;
    const char* values;
    const char* typed;
  } cases[] = {
      {"type=number values='No~t0/Yes~t1'", "edit.codetable=yes", "1, 0", "Yes"},
      {"type=char(1) values='Person~tp/Company~tc'", "edit.codetable=yes", "'c', 'p'", "Company"},
      {"type=datetime", "format=\"[shortdate]~tif(time(value) = 00:00:00, 'd.m.yyyy', 'd.m.yyyy hh:mm')\"",
       "2025-02-05 00:00:00, 2025-02-06 14:30:00", "5.2.2025"},
  };
  for (const auto& [column, entry, values, typed] : cases) {
    openLetter("release 8; vantile(processing=7) detail(text=\"{\\rtf1 " + rtfField("value") + "}\") table(column=(" + column +
               " name=value dbname=\"value\")) data(" + values + ") column(id=1 name=value tabsequence=10 " + entry + ")");
    EXPECT_EQ(letterFields().value("value"), typed);
    vnSetCurrentRowCol(letter.id(), 2, 1);
    person.type(std::string(typed) + "\r");
    EXPECT_TRUE(person.modals.empty()) << typed;
    EXPECT_EQ(letterFields().value("value"), typed);

    const std::string data = describe("vantile.data");
    EXPECT_EQ(data.substr(0, data.find('\r')), data.substr(data.find('\n') + 1));
  }
}

// The second row gets the value of the first one, as the edit style of the field shows it.
TEST_F(Letters, AFieldShowsAndReadsTheTextOfAListOrItsFormat) {
  const std::string folder = std::getenv("VANTILE_DATA");
  std::ofstream(folder + "/teachers.vn")
      << "release 8; table(column=(type=long name=id dbname=\"id\") column=(type=char(20) name=name dbname=\"name\")) "
         "data(1, \"Oeztuerk\", 2, \"Moser\", null, \"nobody\") detail(height=10)";
  const std::string ofTeacher = "ddvn.name=teachers ddvn.datacolumn=id ddvn.displaycolumn=name";
  const struct {
    std::string type;
    std::string style;
    std::string values;
    std::string shown;
  } cases[] = {
      {"date", "editmask.mask='dd.mm.yyyy' format='yyyy-mm-dd'", "2014-03-05, 2015-12-11", "2014-03-05"},
      {"number", "editmask.mask='###' format='0.00'", "2.5, 7", "2.50"},
      {"number", "editmask.mask='0.0' format='0.000' editmask.useformat=yes", "2.5, 7", "2.500"},
      {"number", "editmask.mask='0.00' format='0.0%' editmask.useformat=yes", "0.25, 7", "25.0%"},
      {"char(10)", "editmask.mask='(####) ######'", "\"0316123456\", \"0664\"", "0316123456"},
      {"long values='one~t1/'", "editmask.mask='000' editmask.codetable=yes", "1, 2", "one"},
      {"long values='one~t1/'", "editmask.mask='000' editmask.codetable=yes", "2, 1", "2"},
      {"long", ofTeacher, "1, 2", "Oeztuerk"},
      {"long", ofTeacher, "2, null", "Moser"},
      {"long", ofTeacher, "null, 1", "nobody"},
      {"long", ofTeacher, "7, 1", "7"},
  };
  for (const auto& [type, style, values, text] : cases) {
    SCOPED_TRACE(type + " " + style + " " + values);
    const std::string definition = "release 8; vantile(processing=7) detail(text=\"{\\rtf1 " + rtfField("value") +
                                   "}\") table(column=(type=" + type + " name=value dbname=\"value\")) data(" + values +
                                   ") column(id=1 name=value tabsequence=10 " + style + ")";
    VnVantile* const vantile = vnCompile(definition.c_str(), nullptr, nullptr, 0);
    const char* const libraries[] = {folder.c_str()};
    ASSERT_TRUE(vantile);
    ASSERT_EQ(vnSetLibrary(vantile, libraries, 1), VN_OK);
    openLetter(vantile);
    EXPECT_EQ(letterFields().value("value"), text);

    expectValueIfTypedIntoSecondRow(text);

    // A saved letter still has the style.
    const std::string saved = describe("vantile.syntax");
    EXPECT_NE(saved.find(style.substr(0, style.find('='))), saved.npos) << saved;
  }
}

TEST_F(Letters, APasswordIsHiddenAndCannotBeTyped) {
  openLetter("release 8; vantile(processing=7) detail(text=\"{\\rtf1 " + rtfField("value") +
             "}\") table(column=(type=char(9) name=value dbname=\"value\")) data(\"secret\") "
             "column(id=1 name=value tabsequence=10 edit.password=yes)");
  EXPECT_EQ(letterFields().value("value"), "******");
  EXPECT_EQ(vnSetCurrentRowCol(letter.id(), 1, 1), VNE_FAILED);
}

TEST_F(Letters, ShowTheRowToWhichARequestLeads) {
  const struct {
    const char* name;
    std::function<void()> act;
    long row;
    const char* shown;
  } cases[] = {
      {"a new row at the end", [&] { EXPECT_EQ(request(VNM_INSERTROW), 4); }, 4, "Nobody/??"},
      {"the row before a deleted one", [&] { EXPECT_EQ(request(VNM_DELETEROW, 1), 1); }, 1, "Max/7.00"},
      {"the first sorted row",
       [&] {
         request(VNM_SETSORT, param("name D"));
         EXPECT_EQ(request(VNM_SORT), VN_OK);
       },
       1, "Zoe/nothing"},
      {"the first filtered row",
       [&] {
         request(VNM_SETFILTER, param("name <> 'Ida'"));
         EXPECT_EQ(request(VNM_FILTER), VN_OK);
       },
       1, "Max/7.00"},
      {"the next row", [&] { EXPECT_EQ(request(VNM_SCROLLNEXTROW), 3); }, 3, "Zoe/nothing"},
  };
  for (const auto& [name, act, row, expected] : cases) {
    SCOPED_TRACE(name);
    openLetter(letterDefinition());
    typeDebt(2, "7");
    act();
    EXPECT_EQ(request(VNM_GETROW), row);
    EXPECT_EQ(shown(), expected);
    char notification[40];
    std::snprintf(notification, sizeof notification, "%x(%ld) ", VNN_ROWFOCUSCHANGED, row);
    EXPECT_TRUE(takeLog().ends_with(notification));
  }
  EXPECT_EQ(caretOf(*controlOf(letter)), LinePosition{});
}

// The rest of a text is neither for the next customer nor for the letter of all.
TEST_F(Letters, RefuseKeysOnceARequestHasEndedAnEditUntilTheUserChoosesAPlace) {
  const std::function<void()> acts[] = {
      [&] { request(VNM_SCROLLNEXTROW); },
      [&] { request(VNM_SCROLLTOROW, 3); },
      [&] { request(VNM_INSERTROW); },
      [&] { request(VNM_DELETEROW, 2); },
      [&] { request(VNM_SORT); },
      [&] { request(VNM_FILTER); },
      [&] { print(); },
      [&] {
        modify("vantile.readonly=yes");
        modify("vantile.readonly=no");
      },
      [&] { letter.sendMessage(RTCM_PASTERTF, 0, param(R"({\rtf1 P.S.})")); },
      [&] { clickItem(person, letter.getDlgItem(iconBarId), styleGroupId); },
  };
  for (const auto& act : acts) {
    SCOPED_TRACE(&act - acts);
    openLetter(letterDefinition());
    modify("vantile.richtext.toolbar=yes");
    typeDebt(2, "5");
    act();
    const std::string data = describe("vantile.data");
    const std::string text = controlOf(letter)->engine.getWindowText();
    person.beeps = 0;
    person.type("75");
    person.press(VK_DELETE);
    person.press('V', MK_CONTROL);
    person.press(VK_BACK, MK_ALT);
    EXPECT_EQ(person.beeps, 5);
    for (const int key : {'A', 'C', 'S'}) person.press(key, MK_CONTROL);
    EXPECT_EQ(person.beeps, 5) << "These leave the text as it is.";
    person.type("6");
    EXPECT_EQ(person.beeps, 6);
    EXPECT_EQ(describe("vantile.data"), data);
    EXPECT_EQ(controlOf(letter)->engine.getWindowText(), text);

    person.press(VK_END);
    person.type("!");
    EXPECT_NE(controlOf(letter)->engine.getWindowText(), text);
  }

  // Also if nothing has been typed yet.
  openLetter(letterDefinition());
  typeDebt(2, "75\r");
  request(VNM_SCROLLNEXTROW);
  person.beeps = 0;
  person.type("80");
  EXPECT_EQ(person.beeps, 2);
  EXPECT_EQ(describe("vantile.data"), "Ida\t120.5\r\nMax\t75\r\nZoe\t");

  // What a program selects for the user is a place.
  typeDebt(3, "8\r");
  EXPECT_EQ(shown(), "Zoe/8.00");
}

// Nobody who has chosen Max's name means that of the next person.
TEST_F(Letters, AFieldOfARowThatIsGoneTakesNoKeys) {
  const Window list = createVantile(letterDefinition());
  const std::function<void()> acts[] = {
      [&] { request(VNM_DELETEROW, 2); },
      [&] { list.sendMessage(VNM_DELETEROW, 0, 2); },
      [&] {
        list.sendMessage(VNM_SETSORT, 0, param("name D"));
        list.sendMessage(VNM_SORT);
      },
  };
  for (const auto& act : acts) {
    SCOPED_TRACE(&act - acts);
    openLetter(letterDefinition());
    vnShareData(letter.id(), list.id());
    vnSetCurrentRowCol(letter.id(), 2, debtColumn);
    act();
    person.beeps = 0;
    person.type("7");
    EXPECT_EQ(person.beeps, 1);
    request(VNM_ACCEPTTEXT);
    EXPECT_EQ(describe("vantile.data").find('7'), std::string::npos);
    vnShareDataOff(list.id());
  }
}

TEST_F(Letters, TheCaretThatAProgramTakesAwayFromAFieldTakesNoKeys) {
  const std::function<void()> acts[] = {
      [&] {
        modify("vantile.print.preview=yes");
        modify("vantile.print.preview=no");
      },
      [&] { request(VNM_SCROLLPRIORPAGE); },
      [&] { letter.sendMessage(RTCM_PASTERTF, 0, param(R"({\rtf1 P.S.})")); },
  };
  for (const auto& act : acts) {
    SCOPED_TRACE(&act - acts);
    openLetter(letterDefinition(R"({\rtf1\ansi Dear )" + rtfField("name") + R"(\par Debt: )" + rtfField("debt") + "}"));
    vnSetCurrentRowCol(letter.id(), 2, debtColumn);
    act();
    const std::string text = controlOf(letter)->engine.getWindowText();
    person.beeps = 0;
    person.type("7");
    EXPECT_EQ(person.beeps, 1);
    EXPECT_EQ(controlOf(letter)->engine.getWindowText(), text);
  }

  // What leaves the caret where it is does not concern the user.
  goToField(2, debtColumn);
  describe("vantile.syntax vantile.detail.text");
  letter.sendMessage(RTCM_LINECOUNT);
  print();
  person.type("7\r");
  EXPECT_EQ(shown(), "Max/7.00");
}

// The line of an emptied field disappears, and the caret goes to the text of all letters.
TEST_F(Letters, AFieldThatDisappearsTakesNoKeysUntilTheUserMoves) {
  const struct {
    const char* name;
    std::function<void()> leave;
    int beeps;
    const char* text;
  } cases[] = {
      {"Enter", [&] { person.press(VK_RETURN); }, 2, "Dear Max\r\nDebt: nothing"},
      {"Ctrl+Tab", [&] { person.press(VK_TAB, MK_CONTROL); }, 0, "Dear 55\r\nDebt: nothing"},
      {"a click",
       [&] {
         person.click(letter, {2, 8});
       },
       0, "55Dear Max\r\nDebt: nothing"},
  };
  for (const auto& [name, leave, beeps, text] : cases) {
    SCOPED_TRACE(name);
    openLetter(letterDefinition(R"({\rtf1\ansi Dear )" + rtfField("name") + R"(\par Debt: )" + rtfField("debt") + "}"));
    modify("name.tabsequence=20 debt.lineremove=yes debt.visible='1~tif(isnull(debt), 0, 1)'");
    typeDebt(2, " ");
    person.press(VK_DELETE);
    person.beeps = 0;
    leave();
    person.type("55");
    EXPECT_EQ(person.beeps, beeps);
    request(VNM_ACCEPTTEXT);
    EXPECT_EQ(controlOf(letter)->engine.getWindowText(), text);
  }
}

TEST_F(Letters, ATextStaysWithItsRowWhateverTheOwnerOrAListDoes) {
  modify("name.tabsequence=20");
  const Window list = createVantile(letterDefinition());
  vnShareData(letter.id(), list.id());
  goToField(2, nameColumn);
  person.type("Ma");
  EXPECT_EQ(list.sendMessage(VNM_INSERTROW, 0, 1), 1);
  person.type("rie\r");
  EXPECT_EQ(describe("vantile.data"), "Nobody\t\r\nIda\t120.5\r\nMarie\t-3\r\nZoe\t");

  // The owner refuses a text and keeps the old value.
  onNotification = [](int code) { return code == VNN_ITEMCHANGED ? 1 : 0; };
  typeDebt(3, "5");
  EXPECT_EQ(request(VNM_SCROLLNEXTROW), 4);
  EXPECT_EQ(shown(), "Zoe/nothing");

  // Keys that are sent to the letter count like those that are pressed.
  onNotification = nullptr;
  goToField(3, debtColumn);
  for (const char digit : {'7', '5', '3'}) letter.sendMessage(WM_CHAR, digit);
  letter.sendMessage(WM_KEYDOWN, VK_RETURN);
  EXPECT_EQ(shown(), "Marie/753.00");
}

// The first half of a text has been stored with the row. The rest would replace it.
TEST_F(Letters, ATimerMayLeadTheUserBackButNotTheRestOfHisText) {
  for (const bool isTyping : {false, true}) {
    openLetter(letterDefinition());
    typeDebt(2, isTyping ? "7" : "7\r");
    doByClock(person, [&] {
      request(VNM_SORT);
      EXPECT_EQ(vnSetCurrentRowCol(letter.id(), 2, debtColumn), VN_OK);
    });
    person.beeps = 0;
    person.type("8\r");
    EXPECT_EQ(person.beeps, isTyping ? 2 : 0);
    EXPECT_EQ(shown(), isTyping ? "Max/7.00" : "Max/8.00");
  }
}

TEST_F(Letters, AnAcceptedTextGoesOnAndARefusedOneEnds) {
  modify("name.tabsequence=20");
  vnSetCurrentRowCol(letter.id(), 2, nameColumn);
  takeLog();
  for (const char* const part : {"Anna", " May", ""}) {
    person.type(part);
    EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
  }
  const std::string changes = takeLog();
  EXPECT_EQ(std::ranges::count(changes, '('), 2) << changes;
  EXPECT_EQ(describe("vantile.data"), "Ida\t120.5\r\nAnna May\t-3\r\nZoe\t");

  person.answer(IDOK);
  typeDebt(2, "x");
  EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
  EXPECT_EQ(shown(), "Anna May/-3.00");
}

TEST_F(Letters, KeysAndCommandsAtAFieldLeaveItsValue) {
  vnSetCurrentRowCol(letter.id(), 1, debtColumn);
  for (const int key : {VK_DELETE, VK_BACK}) person.press(key);
  setClipboardData({{CF_TEXT, "Mrs "}});
  const Window engine = controlOf(letter)->engine;
  for (const unsigned message : {WM_COPY, WM_CLEAR}) engine.sendMessage(message);
  EXPECT_EQ(engine.getWindowText(), "Dear Ida, you owe 120.50.");

  engine.sendMessage(WM_PASTE);
  EXPECT_EQ(engine.getWindowText(), "Dear Ida, you owe Mrs 120.50.");
}

TEST_F(Letters, ADeletionStopsAtALineThatTheRowHides) {
  openLetter(letterDefinition(R"({\rtf1\ansi first\par Fee )" + rtfField("debt") + R"(\par third\par last})"));
  modify("debt.lineremove=yes debt.visible='1~tif(debt > 0, 1, 0)'");
  request(VNM_SCROLLTOROW, 2);
  const Window engine = controlOf(letter)->engine;
  send(engine, msg::goTo, 0, 0);
  send(engine, msg::select, 2, 2);
  person.beeps = 0;
  engine.sendMessage(WM_CLEAR);
  EXPECT_EQ(person.beeps, 1);

  // The user sees the caret in front of the third line, and types there.
  person.type("The ");
  request(VNM_SCROLLTOROW, 1);
  EXPECT_EQ(engine.getWindowText(), "Fee 120.50\r\nThe third\r\nlast");
}

TEST_F(Letters, TypingGoesOnWhereTheTextWasAccepted) {
  openLetter(letterDefinition());
  modify("name.tabsequence=20");
  vnSetCurrentRowCol(letter.id(), 1, nameColumn);
  for (const char* const part : {"Anna-Maria", " Moser", "-Huber"}) {
    person.type(part);
    EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
    EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
  }
  person.press(VK_RETURN);
  EXPECT_EQ(shown(), "Anna-Maria Moser-Huber/120.50");

  // In another row, the text replaces the name, also if that is the same.
  vnSetItemString(letter.id(), 2, nameColumn, "Anna-Maria Moser-Huber");
  vnSetCurrentRowCol(letter.id(), 2, nameColumn);
  person.type("Max\r");
  EXPECT_EQ(shown(), "Max/-3.00");
}

TEST_F(Letters, AFieldThatIsDeletedFromTheTextComesBackAsItWas) {
  const std::function<void()> ways[] = {
      [&] {
        person.press(VK_RIGHT, MK_SHIFT);
        person.press(VK_DELETE);
      },
      [&] { request(RTCM_DELETE); },
      [&] { request(RTCM_DELETEFIELDS, param("debt")); },
  };
  for (const auto& deleteField : ways) {
    openLetter(letterDefinition());
    modify("debt.visible='1~tif(debt > 0, 1, 0)' vantile.print.page.range='1-2'");
    vnSetCurrentRowCol(letter.id(), 1, debtColumn);
    deleteField();
    print();
    EXPECT_EQ(printed(), "Dear Ida, you owe .|Dear Max, you owe .|");

    // The look of the field depends on the row, which is another one now.
    request(VNM_SCROLLTOROW, 2);
    person.press(VK_END);
    person.press('Z', MK_CONTROL);
    for (const char key : {'A', 'C'}) person.press(key, MK_CONTROL);
    EXPECT_EQ(std::string(getClipboardData(CF_TEXT).value_or("").c_str()), "Dear Max, you owe .");
    print();
    EXPECT_EQ(printed(), "Dear Ida, you owe 120.50.|Dear Max, you owe .|");
    typeDebt(1, "7\r");
    EXPECT_EQ(shown(), "Ida/7.00");
  }
}

TEST_F(Letters, APastedFieldLooksAsTheShownRowRequires) {
  modify("debt.visible='1~tif(debt > 0, 1, 0)'");
  for (const char key : {'A', 'X'}) person.press(key, MK_CONTROL);
  request(VNM_SCROLLTOROW, 2);
  for (const char key : {'V', 'A', 'C'}) person.press(key, MK_CONTROL);
  EXPECT_EQ(std::string(getClipboardData(CF_TEXT).value_or("").c_str()), "Dear Max, you owe .");
}

TEST_F(Letters, AnEmptiedNumberIsNull) {
  typeDebt(1, "5");
  person.press(VK_BACK);
  person.press(VK_RETURN);
  EXPECT_EQ(shown(), "Ida/nothing");
  EXPECT_EQ(request(VNM_MODIFIEDCOUNT), 1);
}

TEST_F(Letters, AnEmptiedTextIsNullIfItsEditStyleSaysSo) {
  for (const std::string style : {"edit.nilisnull=yes", "ddlb.limit=0 ddlb.nilisnull=yes"}) {
    const std::string definition = "release 8; vantile(processing=7) detail(text=\"{\\rtf1 " + rtfField("value") +
                                   "}\") table(column=(type=char(9) name=value dbname=\"value\")) column(id=1 name=value tabsequence=10 " +
                                   style + ")";
    openLetter(definition);
    openLetter(describe("vantile.syntax") + "data(\"a\")");
    vnSetCurrentRowCol(letter.id(), 1, 1);
    person.type(" ");
    person.press(VK_DELETE);
    person.press(VK_RETURN);
    EXPECT_EQ(describe("evaluate('isnull(value)', 1)"), "true") << style;
  }
}

TEST_F(Letters, ReadOnlyVantileTakesNoTextAndItsPointerReachesTheControl) {
  typeDebt(1, "8");
  ASSERT_EQ(modify("vantile.readonly=yes vantile.pointer='cross!'"), 0);
  EXPECT_EQ(vnSetCurrentRowCol(letter.id(), 1, debtColumn), VNE_FAILED);
  ASSERT_TRUE(letterFields().locate(Fields::Location::first, "debt"));
  person.type("7\r");
  EXPECT_EQ(shown(), "Ida/8.00");
  EXPECT_EQ(controlOf(letter)->pointerName, "CROSS!");

  modify("vantile.readonly=no");
  typeDebt(1, "7\r");
  EXPECT_EQ(shown(), "Ida/7.00");
}

TEST_F(Letters, OnlyTheKeyThatBeginsAnEditIsAnEditChange) {
  int changes = 0;
  onNotification = [&](int code) {
    changes += code == VNN_EDITCHANGED;
    return 0;
  };
  typeDebt(1, "55\r");
  EXPECT_EQ(changes, 1);

  ASSERT_TRUE(letterFields().locate(Fields::Location::first, "name"));
  person.type("x");
  EXPECT_EQ(changes, 1) << "the name cannot be edited";
}

TEST_F(Letters, TypedTextNeverReachesAnotherRow) {
  typeDebt(1, "5");
  request(VNM_SCROLLNEXTROW);
  typeDebt(2, "6");
  EXPECT_NE(describe("vantile.detail.text").find("you owe"), std::string::npos);
  request(VNM_DELETEROW);
  EXPECT_EQ(shown(), "Ida/5.00");
  request(VNM_SCROLLNEXTROW);
  EXPECT_EQ(shown(), "Zoe/nothing");

  // Neither the first row nor the end of all editing takes what was typed into the second.
  typeDebt(2, "7");
  request(RTCM_BINDROWS);
  person.press(VK_RETURN);
  EXPECT_EQ(shown(), "Ida/5.00");
  typeDebt(1, "8");
  modify("vantile.richtext.displayonly=yes");
  EXPECT_EQ(describe("vantile.data"), "Ida\t8\r\nZoe\t7");
}

TEST_F(Letters, ChangesOfTheRowsReachTheFields) {
  const double debt = 4;
  VnImportRequest import{};
  import.source = "Kim\t8";
  import.kind = VNIMPORT_STRING;
  const auto arrange = [&](unsigned setter, const char* text, unsigned message) {
    request(setter, param(text));
    request(message);
  };
  const struct {
    std::function<void()> change;
    const char* log;
    const char* shown;
  } steps[] = {
      {[&] { vnSetItemDouble(letter.id(), 1, debtColumn, &debt); }, "", "Ida/4.00"},
      {[&] { arrange(VNM_SETSORT, "name D", VNM_SORT); }, "800(1) ", "Zoe/nothing"},
      {[&] { arrange(VNM_SETFILTER, "debt < 0", VNM_FILTER); }, "800(1) ", "Max/-3.00"},
      {[&] { request(VNM_INSERTROW); }, "800(2) ", "Nobody/??"},
      {[&] { request(VNM_DELETEROW); }, "800(1) ", "Max/-3.00"},
      {[&] { request(VNM_DELETEROW); }, "800(0) ", "?\?/??"},
      {[&] { arrange(VNM_SETFILTER, "", VNM_FILTER); }, "800(1) ", "Zoe/nothing"},
      {[&] { request(VNM_RESET); }, "800(0) ", "?\?/??"},
      {[&] { request(VNM_IMPORT, param(&import)); }, "800(1) ", "Kim/8.00"},
  };
  for (const auto& step : steps) {
    step.change();
    EXPECT_EQ(shown(), step.shown);
    EXPECT_EQ(takeLog(), step.log) << step.shown;
  }
}

TEST_F(Letters, SharesTheRowsOfAnotherVantile) {
  const Window source = createVantile(R"(release 8; vantile(units=2) detail(height=200)
    table(column=(type=char(2000) name=name dbname="name") column=(type=number name=debt dbname="debt")) data("Al", 1.3860000000000001, "Bo", 2.5))");
  ASSERT_EQ(vnShareData(source.id(), letter.id()), VN_OK);
  request(VNM_SCROLLNEXTROW);
  source.sendMessage(VNM_INSERTROW, 0, 1);
  vnSetItemString(source.id(), 3, nameColumn, "Bob");
  EXPECT_EQ(shown(), "Bob/2.50");
  request(VNM_INSERTROW);
  EXPECT_EQ(source.sendMessage(VNM_ROWCOUNT), 4);
  vnShareDataOff(letter.id());
  EXPECT_EQ(shown(), "?\?/??");

  // A control of its own shows plain texts, and prints them.
  window.sendMessage(RTCM_PASTERTF, 0, param(reminder.c_str()));
  vm::HostObject vantile{VMO_VANTILE};
  vantile.window = source.id();
  ASSERT_EQ(call(rtcvnShareData, {&vantile}), "1");
  EXPECT_EQ(call(rtcScrollToRow, {3}), "1");
  EXPECT_EQ(call(rtcInputFieldGetData, {"debt"}), "2.5");

  // A document that is opened shows the current row instead of the values in its file.
  const std::string file = pdfPath + ".rtf";
  ASSERT_EQ(call(rtcSaveDocument, {file}), "1");
  call(rtcScrollToRow, {2});
  ASSERT_EQ(call(rtcInsertDocument, {file, true}), "1");
  EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "Al");

  PrinterChoice choice{*Printer::byName("PDF")};
  choice.printer.port = pdfPath;
  send(engine, msg::choosePrinter, &choice);
  EXPECT_EQ(call(rtcPrint, {1, "2-3", true, false}), "1");
  EXPECT_EQ(printed(), "Dear Al, you owe 1.386.|Dear Bob, you owe 2.5.|");
}

TEST_F(Letters, ScrollingToASharedRowShowsItAsItIsNow) {
  const Window source = createVantile(R"(release 8; vantile(units=2) detail(height=200)
    table(column=(type=char(9) name=name dbname="name")) data("Al", "Bo"))");
  window.sendMessage(RTCM_PASTERTF, 0, param(reminder.c_str()));
  vm::HostObject vantile{VMO_VANTILE};
  vantile.window = source.id();
  ASSERT_EQ(call(rtcvnShareData, {&vantile}), "1");

  vnSetItemString(source.id(), 2, nameColumn, "Bob");
  EXPECT_EQ(call(rtcScrollToRow, {99}), "1");
  EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "Bob");

  source.sendMessage(VNM_RESET);
  for (const int row : {1, 99}) EXPECT_EQ(call(rtcScrollToRow, {row}), "-1");
  EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "?\?");
  EXPECT_EQ(call(rtcScrollNextRow), "-1");
  EXPECT_EQ(call(rtcScrollPriorRow), "-1");
  EXPECT_EQ(call(rtcScrollNextPage), "1");
  EXPECT_EQ(call(rtcScrollPriorPage), "1");
}

TEST_F(Letters, TextsAndSettingsAreThoseOfTheControl) {
  for (const std::string setting : {"popmenu", "wordwrap", "inputfieldnamesvisible", "inputfieldsvisible", "pictureframe", "tabsvisible",
                                    "returnsvisible", "spacesvisible", "tabbar", "rulerbar", "toolbar", "displayonly"}) {
    const std::string property = "vantile.richtext." + setting;
    const std::string before = describe(property);
    for (const std::string& value : {std::string(before == "yes" ? "no" : "yes"), before}) {
      ASSERT_EQ(modify(property + "=" + value), 0);
      EXPECT_EQ(describe(property), value) << setting;
    }
  }
  letter.sendMessage(RTCM_SETATTRIBUTE, RTCA_BACKCOLOR, 255);
  EXPECT_EQ(describe("vantile.richtext.backcolor"), "255");

  // The old texts go although they begin with a field and cannot be edited.
  ASSERT_EQ(modify("vantile.richtext.displayonly=yes"), 0);
  for (const std::string word : {"old", "new"}) {
    for (const std::string band : {"header", "detail", "footer"})
      ASSERT_EQ(modify("vantile." + band + R"(.text='{\rtf1 )" + rtfField("name") + " " + word + " " + band + "}'"), 0);
  }
  EXPECT_NE(describe("vantile.header.text").find("new header"), std::string::npos);

  openLetter(describe("vantile.syntax") + R"(data("Kim", 1))");
  EXPECT_EQ(describe("vantile.richtext.backcolor vantile.richtext.displayonly"), "255\nyes");
  print();
  EXPECT_EQ(printed(), "Kim new header/Kim new detail/Kim new footer|");
}

// A definition is passed on to others.
TEST_F(Letters, TheWrittenDefinitionHoldsNoValuesOfARow) {
  openLetter(letterDefinition(R"({\rtf1 Dear )" + rtfField("name") + rtfField(R"(MERGEFIELD debt \\f ~" pounds~")") + "}") +
             "compute(name=sheet expression='name')");
  EXPECT_NE(describe("vantile.detail.text").find("120.50"), std::string::npos) << "Programs read the text of the current row.";

  const std::string written = describe("vantile.syntax");
  EXPECT_EQ(written.find("Ida"), std::string::npos) << written;
  EXPECT_EQ(written.find("120"), std::string::npos) << written;
  EXPECT_EQ(shown(), "Ida/120.50");

  openLetter(written + R"(data("Kim", 1))");
  print();
  EXPECT_EQ(printed(), "Dear Kim1.00|");
}

TEST_F(Letters, ACopiedLetterHasItsValuesElsewhereAndItsFieldsInALetter) {
  const Window engine = controlOf(letter)->engine;
  const auto copyLetter = [&] {
    send(engine, msg::selectAll);
    engine.sendMessage(WM_COPY);
    return getClipboardData(CF_TEXT);
  };
  EXPECT_EQ(copyLetter(), "Dear Ida, you owe 120.50.");

  engine.sendMessage(WM_PASTE);
  request(VNM_SCROLLNEXTROW);
  EXPECT_EQ(copyLetter(), "Dear Max, you owe -3.00.");
}

TEST_F(Letters, TheGeneratorMakesALetterAndLeavesTheClipboard) {
  setClipboardData({{CF_TEXT, "mine"}});
  const std::string definition = generateLetter({textColumn("emp_name", 10), textColumn("shout", 10, "upper(emp_name)")});
  EXPECT_EQ(definition.find("\\margl238"), std::string::npos) << definition;
  openLetter(definition + R"( data("Ida"))");
  print();
  EXPECT_EQ(printed(), "Emp Name: Ida/Shout: IDA|");
  EXPECT_EQ(getClipboardData(CF_TEXT), "mine");
}

// The document has the name in capitals, whose small letters end with another sigma.
TEST_F(Letters, AFieldMayHaveAGreekName) {
  const ScopedCodePage greek(1253);
  openLetter(generateLetter({textColumn("\xF4\xFC\xF0\xEF\xF2", 10)}) + R"( data("Ida"))");
  print();
  EXPECT_EQ(printed(), "Τόπος: Ida|");
}

TEST_F(Letters, AGeneratedLetterShowsALongTextWhole) {
  const std::string definition = generateLetter({textColumn("remark", 255)});
  const std::string withBlanks = "The goods were delivered on time. " + std::string(80, 'a') + " " + std::string(80, 'b') + " end";
  for (const std::string& remark : {withBlanks, std::string(255, 'm')}) {
    openLetter(definition + " data(\"" + remark + "\")");
    EXPECT_EQ(print(), VN_OK);
    std::string text = printed();
    std::string expected = "Remark: " + remark + "|";
    for (std::string* const compared : {&text, &expected}) std::erase_if(*compared, [](char byte) { return byte == '/' || byte == ' '; });
    EXPECT_EQ(text, expected);
  }
}

TEST_F(Letters, AFullStateReplacesALetterOrAForm) {
  const std::string initialFile = pdfPath + ".rtf";
  std::ofstream(initialFile) << R"({\rtf1\ansi File})";
  modify("vantile.richtext.initialfile='" + initialFile + "' vantile.richtext.toolbar=yes");
  typeDebt(2, "5\r");
  const Argument letterState = fullStateOf(letter);
  const Window form = createVantile(R"(release 8; vantile(units=2) detail(height=2000) table(column=(type=char(9) name=name dbname="name"))
    data("Al", "Bo") column(band=detail id=1 name=name x="0" y="0" width="900" height="200" tabsequence=10))");
  const Argument formState = fullStateOf(form);
  const auto printAll = [&] { return modify("vantile.print.filename='" + pdfPath + "'") == 0 && print() == VN_OK ? printed() : "failed"; };

  typeDebt(2, "6");
  ASSERT_EQ(setFullState(letterState), "1");
  EXPECT_EQ(shown(), "Max/5.00");
  EXPECT_EQ(request(VNM_MODIFIEDCOUNT), 1);
  EXPECT_EQ(getFocus(), controlOf(letter)->engine);

  // The windows of both classes show both styles.
  for (const Window target : {Window(letter), form}) {
    letter = target;
    letter.setFocus();
    ASSERT_NE(setFullState(formState), "-1");
    person.type("Cy\r");
    EXPECT_EQ(printAll(), "Cy/Bo|");

    ASSERT_EQ(setFullState(letterState), "2");
    typeDebt(2, "7\r");
    EXPECT_EQ(printAll(), ida + "Dear Max, you owe 7.00.|" + zoe);
    letter.destroyWindow();
  }
}

TEST_F(Letters, AFullStateMayArriveInAnyNotification) {
  const Argument state = fullStateOf(letter);
  for (int chosen = 1, count = 1; count >= chosen; chosen++) {
    count = 0;
    onNotification = [&](int) {
      if (++count == chosen) {
        EXPECT_EQ(setFullState(state), "1");
      }
      return 0;
    };
    typeDebt(2, "5\r");
    request(VNM_INSERTROW);
    request(VNM_DELETEROW);
    modify("vantile.print.preview=yes");
    request(VNM_PRINT);
    onNotification = nullptr;
    ASSERT_EQ(setFullState(state), "1");
    ASSERT_TRUE(letter.isWindowEnabled());
  }
  modify("vantile.print.filename='" + pdfPath + "'");
  print();
  EXPECT_EQ(printed(), ida + max + zoe);
}

TEST_F(Letters, TheUserCannotTypeIntoTheRowThatIsBeingPrinted) {
  typeDebt(1, "");
  onNotification = [&](int code) {
    if (code == VNN_PRINTPAGE && vnGetEventArg(letter.id(), 0) == 2) {
      person.click(letter, {560, 200});
      person.press(VK_HOME, MK_CONTROL);
      person.type("x");
    }
    return 0;
  };
  EXPECT_EQ(request(VNM_PRINT), VN_OK);
  EXPECT_EQ(printed(), ida + max + zoe);
  EXPECT_EQ(getFocus(), controlOf(letter)->engine);
}

TEST_F(Letters, ARowThatIsDeletedDuringThePrintIsLeftOut) {
  onNotification = [&](int code) {
    if (code == VNN_PRINTSTART) request(VNM_DELETEROW, 3);
    return 0;
  };
  EXPECT_EQ(print(), VN_OK);
  EXPECT_EQ(printed(), ida + max);
}

TEST_F(Letters, AFieldInTheHeaderIsEditedLikeOneInTheBody) {
  openLetter(letterDefinition(reminder, R"(header(text="{\rtf1 Debt )" + rtfField("debt") + "}\")"));
  letter.sendMessage(RTCM_SHOWHEADFOOT, true);
  ASSERT_TRUE(letterFields().locate(Fields::Location::first, "debt"));
  person.type("31\r");
  EXPECT_EQ(shown(), "Ida/31.00");

  // The text belongs to the row in which it was typed, also if the application has gone back to the body meanwhile.
  person.type("32");
  letter.sendMessage(RTCM_EDITBODY);
  request(VNM_SCROLLNEXTROW);
  EXPECT_EQ(shown(), "Max/-3.00");
  request(VNM_SCROLLPRIORROW);
  EXPECT_EQ(shown(), "Ida/32.00");
}

TEST_F(Letters, PrintsByKeyAndThroughThePrintDialog) {
  typeDebt(1, "5");
  person.press('P', MK_CONTROL);
  EXPECT_EQ(printed(), "Dear Ida, you owe 5.00.|" + max + zoe);

  for (const int button : {IDCANCEL, IDOK}) {
    takeLog();
    person.answer(button);
    EXPECT_EQ(request(VNM_PRINTDIALOG), VN_OK);
    EXPECT_EQ(takeLog(), button == IDOK ? "913(3) 914(1) 914(2) 914(3) 915(3) " : "");
  }
}

TEST_F(Letters, APrintWithoutAnyOfTheChosenPagesSaysSo) {
  const std::function<Param()> ways[] = {[&] { return letter.sendMessage(VNM_PRINT); },
                                         [&] {
                                           person.press('P', MK_CONTROL);
                                           return Param(VNE_FAILED);
                                         }};
  for (const char* const pages : {"range='4'", "range='1' vantile.print.page.rangeinclude=1"}) {
    modify("vantile.print.page." + std::string(pages));
    for (const auto& print : ways) {
      person.answer(IDOK);
      EXPECT_EQ(print(), VNE_FAILED) << pages;
      EXPECT_EQ(person.modals.back().text, "There are no such pages to print. The last one is page 3.") << pages;
      person.modals.clear();
    }
  }
}

TEST_F(Letters, APrintThatLeavesSomethingOutSaysSo) {
  const auto problem = [&] {
    char* const message = vnGetExceedPageMessage(letter.id());
    const std::string text = message ? message : "";
    vnStgFree(letter.id(), message);
    return text.substr(0, text.find('.'));
  };
  openLetter(letterDefinition(R"({\rtf1{\pict\wbitmap0\picw1\pich1\wbmbitspixel24\wbmwidthbytes4\picwgoal20000\pichgoal300 0000ff00}})"));
  EXPECT_EQ(problem(), "");
  EXPECT_EQ(print(), VNE_FAILED);
  EXPECT_EQ(problem(), "Part of the text or of a picture lies beyond the edge of the paper and is missing there");

  modify("vantile.detail.text='" + reminder + "'");
  EXPECT_EQ(print(), VN_OK);
  EXPECT_EQ(problem(), "");
}

// The owner checks a text once it is complete.
TEST_F(Letters, FunctionsReadTheFieldsWhileTheUserTypesWithoutStoringHalfAText) {
  object.window = letter.id();
  typeDebt(2, "5");
  EXPECT_EQ(call(rtcInputFieldGetData, {"name"}), "Max");
  EXPECT_EQ(call(rtcInputFieldCurrentName), "debt");
  person.type("0");
  EXPECT_EQ(log, "");
  EXPECT_EQ(call(rtcSelectText, {1, 1, 0, 0}), "1");
  EXPECT_EQ(shown(), "Max/50.00");

  typeDebt(2, "60");
  EXPECT_EQ(call(rtcScrollNextRow), "3");
  request(VNM_SCROLLPRIORROW);
  EXPECT_EQ(shown(), "Max/60.00");
}

TEST_F(Letters, TheProgramTakesTheUserToAnotherFieldOfTheSameRow) {
  const std::function<void()> calls[] = {[] {}, [&] { request(VNM_ACCEPTTEXT); }, [&] { request(VNM_SORT); }};
  for (const auto& call : calls) {
    openLetter(letterDefinition());
    modify("name.tabsequence=20");
    typeDebt(2, "50");
    call();
    EXPECT_EQ(goToField(2, nameColumn), VN_OK);
    EXPECT_EQ(request(VNM_GETCOLUMN), nameColumn);
    person.type("Moritz");
    EXPECT_EQ(goToField(2, debtColumn), VN_OK);
    person.type("60\r");
    EXPECT_EQ(describe("vantile.data"), "Ida\t120.5\r\nMoritz\t60\r\nZoe\t") << &call - calls;
  }
}

TEST_F(Letters, AWholeLineIsMovedWithItsEmptyFields) {
  openLetter(letterDefinition(R"({\rtf1\ansi )" + rtfField("debt") + " " + rtfField("name") + R"( owes\par Dear\par end})"));
  ASSERT_EQ(modify("debt.format='0.00'"), VN_OK);
  request(VNM_SCROLLTOROW, 3);
  person.drag(letter, {0, 8}, {0, 24});
  person.press('X', MK_CONTROL);
  person.press(VK_DOWN);
  person.press('V', MK_CONTROL);
  print();
  EXPECT_EQ(std::regex_replace(printed(), std::regex(" "), ""), "Dear/120.50Idaowes/end|Dear/-3.00Maxowes/end|Dear/Zoeowes/end|");
}

TEST_F(Letters, WhatIsTypedForAFieldDoesNotEnterANewText) {
  typeDebt(2, "50");
  ASSERT_EQ(modify("vantile.detail.text='{\\rtf1 New}'"), 0);
  person.type("789");
  EXPECT_EQ(describe("vantile.detail.text").find("789"), std::string::npos);

  person.press(VK_RIGHT);
  person.type("789");
  EXPECT_NE(describe("vantile.detail.text").find("789"), std::string::npos);
}

TEST_F(Letters, TextsOfAProgramAreReadAsTheFieldsShowThem) {
  const struct {
    const char* type;
    const char* format;
    const char* text;
    const char* value;
  } cases[] = {
      {"date", "dd.mm.yyyy", "05.03.2026", "2026-03-05"},
      {"char(20)", "(@@@@) @@@@@@", "(0316) 123456", "(0316) 123456"},
      {"long", "000-00", "123-45", "12345"},
  };
  for (const auto& [type, format, text, value] : cases) {
    openLetter(R"(release 8; vantile(units=2 processing=7) detail(text="{\rtf1 )" + rtfField("v") + R"(}") table(column=(type=)" + type +
               R"( name=v dbname="v")) column(id=1 name=v tabsequence=10 format=")" + format + R"("))");
    request(VNM_INSERTROW);
    EXPECT_EQ(vnSetItemText(letter.id(), 1, 1, text), VN_DONE);
    VnImportRequest import{};
    import.source = text;
    import.kind = VNIMPORT_STRING;
    EXPECT_EQ(request(VNM_IMPORT, param(&import)), 1);
    for (const int row : {1, 2}) {
      std::array<char, 40> stored{};
      vnGetItemString(letter.id(), row, 1, stored.data(), int(stored.size()), VNB_PRIMARY, 0);
      EXPECT_STREQ(stored.data(), value) << row;
    }
  }
}

TEST_F(Letters, TypedTextAndNewRowsKeepTheirPlacesWhileHandlersMoveRows) {
  int awaited = 0;
  std::function<void()> react;
  onNotification = [&](int code) {
    if (code == awaited) awaited = 0, react();
    return 0;
  };
  const auto whenever = [&](int code, const std::function<void()>& reaction) {
    awaited = code;
    react = reaction;
  };

  // The handler accepts the text, and deletes the row above it.
  typeDebt(3, "7");
  whenever(VNN_ITEMCHANGED, [&] { request(VNM_DELETEROW, 1); });
  EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
  EXPECT_EQ(describe("vantile.data"), "Max\t-3\r\nZoe\t7");

  // The letter arrives at the customer to whom the program goes, who has another number by then.
  openLetter(letterDefinition());
  typeDebt(2, "7");
  whenever(VNN_ITEMCHANGED, [&] { request(VNM_DELETEROW, 1); });
  vnSetCurrentRowCol(letter.id(), 3, debtColumn);
  EXPECT_EQ(shown(), "Zoe/nothing");

  whenever(VNN_ROWFOCUSCHANGED, [&] { request(VNM_DELETEROW, 1); });
  EXPECT_EQ(request(VNM_INSERTROW, 2), 1);
  whenever(VNN_ROWFOCUSCHANGED, [&] { request(VNM_DELETEROW, 1); });
  EXPECT_EQ(request(VNM_INSERTROW, 1), VNE_FAILED);

  // A list that shares the rows saves while it deletes one.
  const Window list = createVantile(letterDefinition());
  list.sendMessage(VNM_CALLBACK, 0, param(reinterpret_cast<void*>(VnCallback(logNotification))));
  ASSERT_EQ(vnShareData(list.id(), letter.id()), VN_OK);
  typeDebt(3, "8");
  whenever(VNN_ROWFOCUSCHANGED, [&] { request(VNM_ACCEPTTEXT); });
  EXPECT_EQ(list.sendMessage(VNM_DELETEROW, 0, 1), VN_DONE);
  EXPECT_EQ(describe("vantile.data"), "Max\t-3\r\nZoe\t8");
}

TEST_F(Letters, ANewerValueOfTheItemReplacesWhatWasTyped) {
  const double newer = 4;
  for (const bool isAccepted : {false, true}) {
    typeDebt(1, "7");
    if (isAccepted) request(VNM_ACCEPTTEXT);
    vnSetItemDouble(letter.id(), 1, debtColumn, &newer);
    EXPECT_EQ(shown(), "Ida/4.00");
    EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
    EXPECT_EQ(shown(), "Ida/4.00");
  }
}

TEST_F(Letters, APartnersValueReplacesATextThatWasAcceptedBefore) {
  const double newer = 4;
  for (const bool isAccepted : {false, true}) {
    openLetter(letterDefinition());
    typeDebt(2, "7");
    if (isAccepted) request(VNM_ACCEPTTEXT);

    const Window partner = createVantile(letterDefinition());
    callMethod(partner, VN_SetFullState, {fullStateOf(letter)});
    ASSERT_EQ(vnSetItemDouble(partner.id(), 2, debtColumn, &newer), VN_DONE);
    ASSERT_EQ(callMethod(letter, VN_SetChanges, {takeBlob(partner, VN_GetChanges)}), "0");

    for (int times = 0; times < 3; times++) EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
    EXPECT_EQ(describe("vantile.data"), isAccepted ? "Ida\t120.5\r\nMax\t4\r\nZoe\t" : "Ida\t120.5\r\nMax\t7\r\nZoe\t");
    partner.destroyWindow();
  }
}

// Whichever way the owner refuses a text, it does not come back with the next key or the next save.
TEST_F(Letters, ATextThatTheOwnerRefusesLeavesTheField) {
  const struct {
    const char* text;
    int code;
    int reply;
  } cases[] = {
      {"23", VNN_ITEMCHANGED, VNR_CHANGE_REJECT}, {"23", VNN_ITEMCHANGED, 2},
      {"xy", VNN_ITEMERROR, VNR_ERROR_NOMESSAGE}, {"xy", VNN_ITEMERROR, VNR_ERROR_ACCEPT},
      {"xy", VNN_ITEMERROR, VNR_ERROR_DISCARD},
  };
  for (const auto& refused : cases) {
    for (const unsigned message : {VNM_ACCEPTTEXT, VNM_SORT}) {
      openLetter(letterDefinition());
      typeDebt(1, refused.text);
      onNotification = [&](int code) { return code == refused.code ? refused.reply : 0; };
      EXPECT_EQ(request(message), VN_OK);
      onNotification = nullptr;
      EXPECT_EQ(request(VNM_ACCEPTTEXT), VN_OK);
      EXPECT_EQ(shown(), "Ida/120.50") << refused.text << refused.reply;

      goToField(1, debtColumn);
      person.type("5\r");
      EXPECT_EQ(shown(), "Ida/5.00") << refused.text << refused.reply;
    }
  }
}

// A form on the same rows discards its text as soon as somebody types another into the letter, and the letter does the same.
TEST_F(Letters, OfTwoTextsForOneItemTheLastThatWasTypedIsStored) {
  const std::string form = R"(release 8; vantile(units=1) detail(height=20) table(column=(type=char(2000) name=name dbname="name")
    column=(type=number name=debt dbname="debt")) column(id=2 name=debt x='2' y='1' width='80' height='16' tabsequence=10))";
  for (const bool isLetterLast : {false, true}) {
    for (const bool isLetterAcceptedFirst : {false, true}) {
      openLetter(letterDefinition());
      const Window list = createVantile(form);
      ASSERT_EQ(vnShareData(letter.id(), list.id()), VN_OK);
      const auto typeIntoList = [&](const char* text) {
        list.setFocus();
        vnSetCurrentRowCol(list.id(), 2, debtColumn);
        Window(list.sendMessage(VNM_GETEDITWINDOW)).sendMessage(EM_SETSEL, 0, -1);
        person.type(text);
      };
      const auto typeIntoLetter = [&](const char* text) {
        letter.setFocus();
        typeDebt(2, text);
      };
      isLetterLast ? typeIntoList("11") : typeIntoLetter("11");
      isLetterLast ? typeIntoLetter("22") : typeIntoList("22");

      for (const Window window : {isLetterAcceptedFirst ? letter : list, isLetterAcceptedFirst ? list : letter})
        EXPECT_EQ(window.sendMessage(VNM_ACCEPTTEXT) < 0, false);
      EXPECT_EQ(describe("vantile.data"), "Ida\t120.5\r\nMax\t22\r\nZoe\t") << isLetterLast << isLetterAcceptedFirst;
      vnShareDataOff(list.id());
    }
  }
}

TEST_F(Letters, PrintFailsOnAFullDiskAndWithoutAPrinter) {
  modify("vantile.print.filename='/dev/full'");
  EXPECT_EQ(print(), VNE_FAILED);

  const std::string settings = std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini";
  std::ofstream(settings) << "[devices]\nPDF=\n";
  openLetter(letterDefinition());
  EXPECT_EQ(print(), VNE_FAILED);
  typeDebt(2, "5\r");
  EXPECT_EQ(shown(), "Max/5.00");
  std::filesystem::remove(settings);
}

TEST_F(Letters, TheControlsOwnMessagesStoreAFieldAndNameAComputedOne) {
  letter.sendMessage(RTCM_STOREFIELD, *letterFields().find("debt"), param("8"));
  EXPECT_EQ(shown(), "Ida/8.00");
  EXPECT_EQ(takeLog(), "");

  RtcEntryInfo compute{};
  compute.name = "Twice";
  request(RTCM_ADDCOMPUTE, param(&compute));
  EXPECT_TRUE(letterFields().find("twice"));
  modify("create compute(name=twice expression='debt * 2')");
  EXPECT_EQ(letterFields().value("twice"), "16");
  modify("destroy twice");
  EXPECT_EQ(letterFields().value("twice"), "??");
}

// The owner destroys the window in the first notification, then in the second, and so on.
TEST_F(Letters, TheOwnerMayDestroyTheWindowInAnyNotification) {
  for (int fatal = 1;; fatal++) {
    onNotification = nullptr;
    openLetter(letterDefinition());
    int count = 0;
    onNotification = [&](int) {
      if (++count == fatal) letter.destroyWindow();
      return 0;
    };
    typeDebt(2, "5\r");
    typeDebt(1, "6");
    describe("vantile.syntax");
    typeDebt(1, "7");
    fullStateOf(letter);
    person.click(letter, {30, 8});
    request(VNM_INSERTROW);
    request(VNM_DELETEROW);
    modify("vantile.print.preview=yes");
    const bool existed = letter.isWindow();
    const Param result = request(VNM_PRINT);
    if (letter.isWindow()) break;
    if (existed) {
      EXPECT_EQ(result, VNE_FAILED);
    }
  }
}

TEST_F(Letters, RandomRequestsKeepTheFieldsOnTheCurrentRow) {
  constexpr unsigned requests[] = {VNM_INSERTROW,      VNM_INSERTROW,      VNM_DELETEROW,       VNM_SCROLLTOROW, VNM_SCROLLNEXTROW,
                                   VNM_SCROLLPRIORROW, VNM_SCROLLNEXTPAGE, VNM_SCROLLPRIORPAGE, VNM_SORT,        VNM_FILTER,
                                   VNM_ACCEPTTEXT,     VNM_RESTORETEXT,    RTCM_BINDROWS,       RTCM_ROWCHANGED, RTCM_ENTRIESCHANGED};
  const std::string statements[] = {"vantile.print.preview=yes",
                                    "vantile.print.preview=no",
                                    "vantile.print.preview=no",
                                    "vantile.table.sort='debt D'",
                                    "vantile.table.filter='debt > 0'",
                                    "debt.format='0'",
                                    "create compute(name=x expression='page()')",
                                    "destroy x",
                                    "vantile.detail.text='" + reminder + "'"};
  forEachSeed(10, [&](RandomSource& random) {
    openLetter(letterDefinition());
    for (int step = 0; step < 60; step++) {
      request(random.pick(requests), random.between(0, 4));
      if (random.oneIn(4)) modify(random.pick(statements));
      if (random.oneIn(4)) typeDebt(random.between(1, 3), "3");
      if (random.oneIn(9)) describe("vantile.syntax");
      if (random.oneIn(2)) continue;

      request(VNM_ACCEPTTEXT);
      request(VNM_RESTORETEXT);
      char name[20] = "??";
      if (request(VNM_ROWCOUNT) > 0) vnGetItemString(letter.id(), int(request(VNM_GETROW)), nameColumn, name, sizeof name, VNB_PRIMARY, 0);
      ASSERT_EQ(letterFields().value("name"), name) << step;
    }
  });
}

}  // namespace
}  // namespace richtext::control
