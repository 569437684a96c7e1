// Imports rows into a window and saves them as tables.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "platform/controls/controls.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/testing/fakedisplay.h"
#include "vantile/children/lookup.h"
#include "vantile/host/testing/readitems.h"
#include "vantile/record/messages.h"
#include "vantile/rows/transfer/import/import.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using platform::param;
using platform::scratchFile;
using platform::writeWholeFile;

constexpr const char* importedTable = R"(release 8; detail(height=20)
  table(column=(type=long name=id dbname="emp.id") column=(type=blob name=photo dbname="photo")
    column=(type=char(10) name=name dbname="" initial="new" values="Nobody	null!/Chief	Ann/")
    column=(type=number name=sal dbname="sal" validation="number(gettext()) >= 0 and if(isnull(id), 0, id) <> 13"))
  column(id=3 name=name x="0" y="0" height="18" width="80" tabsequence=10))";

// Returns the result and the rows, as in "2: 1,a,5|2,b,6".
std::string importInto(WindowFixture& fixture, const VnImportRequest& request) {
  const Param result = fixture.send(VNM_IMPORT, 0, param(&request));
  std::string rows = fixture.describe("vantile.data");
  std::erase(rows, '\r');
  std::ranges::replace(rows, '\t', ',');
  std::ranges::replace(rows, '\n', '|');
  return std::to_string(result) + ": " + rows;
}

std::string itemOrNull(const WindowFixture& fixture, int row, int column) {
  char text[100];
  const int status = vnGetItemString(fixture.window.id(), row, column, text, sizeof text, VNB_PRIMARY, /*original=*/0);
  return status == VNE_NULLITEM ? "null" : text;
}

VnImportRequest textRequest(const char* text) { return {text, VNIMPORT_STRING, 0, 0, 0, 0, 0}; }
VnImportRequest fileRequest(const std::string& file) { return {file.c_str(), VNIMPORT_FILE, 0, 0, 0, 0, 0}; }

// Two fields, a text of four characters and a date, with a deleted record between two others.
std::string smallDbaseFile() {
  const auto descriptor = [](char type, char length) {
    std::string bytes(32, '\0');
    bytes[0] = 'F';
    bytes[11] = type;
    bytes[16] = length;
    return bytes;
  };
  std::string header(32, '\0');
  header[0] = '\x83';
  header[8] = 99;
  header[10] = 13;
  return header + descriptor('C', 4) + descriptor('D', 8) + "\r??" + "  ab 20010315" + "*gone20010101" + " c   2001  15" + "\x1A";
}

// A dBase III file with one record, a truth value and a name. The second field is as long as the name.
std::string dbaseFileWith(char codePageMark, char truthValue, const std::string& name) {
  std::string file(32 + 2 * 32, '\0');
  file[0] = 3;
  file[8] = char(file.size() + 1);
  file[10] = char(2 + name.size());
  file[29] = codePageMark;
  file[32 + 11] = 'L';
  file[32 + 16] = 1;
  file[64 + 11] = 'C';
  file[64 + 16] = char(name.size());
  return file + "\r " + truthValue + name + "\x1A";
}

TEST(Import, ReadsTextsAndTruthValuesOfDbase) {
  const struct {
    char codePageMark, truthValue;
    const char *name, *expected;
  } cases[] = {
      {'\x02', 'T', "Bj\x94rn", "1: 1,Bj\xF6rn,"},  // code page 850
      {'\x03', 'F', "Bj\xF6rn", "1: 0,Bj\xF6rn,"},  // code page 1252
      {'\x04', 'T', "Bj\x9Arn", "1: 1,Bj\xF6rn,"},  // that of the Macintosh
      {'\x00', 'y', "Bj\xF6rn", "1: 1,Bj\xF6rn,"},  // no code page
      {'\x00', 'T', "Caf\xE9", "1: 1,Caf\xE9,"},
      {'\x03', 'T', "web\xADsite", "1: 1,web\xADsite,"},
      {'\x00', 'T', "M\x81ller", "-7: "},                         // The byte has no letter in the active code page.
      {'\x00', 'n', "Bj\xC3\xB6rn", "1: 0,Bj\xF6rn,"},            // UTF-8
      {'\x00', '?', "Bj\xC3\xB6rn \xC3", "1: ,Bj\xF6rn ,"},       // the same, cut to the length of the field
      {'\x03', 'T', "SK\xC5\x92S INN", "1: 1,SK\xC5\x92S INN,"},  // A quote stands behind the letter, which together look like UTF-8.
      {'\x03', 'T', "ANDR\xC9\x92S", "1: 1,ANDR\xC9\x92S,"},
      {'\x87', 'T', "2 \x9E 3", "1: 1,2 \xD7 3,"},  // code page 852
      {'\x88', 'T', "1\xD1", "1: 1,1\xAA,"},        // code page 857
      {'\x24', 'T', "Jo\x84o", "1: 1,Jo\xE3o,"},    // code page 860
      {'\x1C', 'T', "\x84ge", "1: 1,\xC2ge,"},      // code page 863
      {'\x6C', 'T', "\x84ge", "1: 1,\xC2ge,"},      // the same
      {'\x86', 'T', "\x80\x81", "-7: "},            // Greek letters, which the active code page lacks
      {'\xC9', 'T', "\xC0\xED\xED\xE0", "-7: "},    // Cyrillic ones
  };
  const std::string file = scratchFile("people.dbf");
  for (const auto& [codePageMark, truthValue, name, expected] : cases) {
    writeWholeFile(file, dbaseFileWith(codePageMark, truthValue, name));
    WindowFixture fixture(importedTable);
    EXPECT_EQ(importInto(fixture, fileRequest(file)), expected);
  }
}

TEST(Import, ADbaseFileWithoutACodePageIsInUtf8IfAllItsTextsAre) {
  const struct {
    const char *secondName, *expected;
  } cases[] = {
      {"J\xC3\xB6rg ", "2: 1,Bj\xF6rn,|0,J\xF6rg,"},
      {"J\xF6rgen", "2: 1,Bj\xC3\xB6rn,|0,J\xF6rgen,"},
  };
  const std::string file = scratchFile("mixed.dbf");
  for (const auto& [secondName, expected] : cases) {
    std::string bytes = dbaseFileWith('\0', 'T', "Bj\xC3\xB6rn");
    bytes.pop_back();
    writeWholeFile(file, bytes + " F" + secondName);
    WindowFixture fixture(importedTable);
    EXPECT_EQ(importInto(fixture, fileRequest(file)), expected);
  }
}

// Each file has an old record behind its end mark, and a truth value that is not set.
TEST(Import, ReadsEachTypeOfDbaseField) {
  const struct {
    char fieldType;
    const char *text, *columnType, *expected;
  } cases[] = {
      {'C', "  Till 1  ", "char(9)", "1: ?,Till 1"},
      {'F', "12.5", "decimal(2)", "1: ?,12,5"},
      {'F', "-1.25e+003", "number", "1: ?,-1250"},
      {'M', "   7", "char(9)", "1: ?,"},
      {'D', "20010315", "date", "1: ?,2001-03-15"},
      {'D', "00000000", "date", "1: ?,"},
      {'I', "\7xyz", "long", "1: ?,"},
  };
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\n");
  const std::string file = scratchFile("types.dbf");
  for (const auto& [fieldType, text, columnType, expected] : cases) {
    std::string bytes = dbaseFileWith('\0', '?', text);
    const std::size_t recordSize = 2 + std::string(text).size();
    bytes[64 + 11] = fieldType;
    writeWholeFile(file, bytes + std::string(recordSize - 1, '1'));
    WindowFixture fixture("release 8; table(column=(type=char(1) name=isPaid dbname='paid') column=(type=" + std::string(columnType) +
                          " name=item dbname='item'))");
    EXPECT_EQ(importInto(fixture, fileRequest(file)), expected) << fieldType;
  }
}

TEST(Import, TruthValuesOfDbaseCheckABox) {
  const struct {
    const char *type, *values, *expected;
  } cases[] = {
      {"char(1)", "checkbox.text='paid' checkbox.on='y' checkbox.off='n'", "y n "},
      {"number", "checkbox.text='paid' checkbox.on='0.5' checkbox.off='-1'", "0,5 -1 "},
      {"char(1)", "edit.limit=1", "T F "},
  };
  const vm::ScopedUserLocale german("sDecimal=,\n");
  const std::string file = scratchFile("box.dbf");
  for (const auto& [type, values, expected] : cases) {
    WindowFixture fixture("release 8; detail(height=20) table(column=(type=" + std::string(type) + " name=a dbname='a' initial='9'))" +
                          "column(id=1 name=a x='0' y='0' height='18' width='80' tabsequence=10 " + values + ")");
    std::string items;
    for (const char truthValue : {'T', 'F'}) {
      writeWholeFile(file, dbaseFileWith('\0', truthValue, "x"));
      fixture.send(VNM_RESET);
      importInto(fixture, fileRequest(file));
      items += fixture.describe("vantile.data") + " ";
    }
    EXPECT_EQ(items, expected) << values;
  }
}

// A date in the file is certain, whatever the column shows of it and whatever order the user's settings have.
TEST(Import, DatesOfDbaseAreTakenAsTheyAre) {
  const struct {
    const char *column, *look, *date, *expected;
  } cases[] = {
      {"type=date", "format='dd.mm.yyyy'", "20010305", "2001-03-05"},
      {"type=date", "format='m/d/yy'", "29991231", "2999-12-31"},
      {"type=date", "editmask.mask='dd.mm.yy'", "21001231", "2100-12-31"},
      {"type=date validation='year(date(gettext())) > 0'", "format='yy-mm-dd'", "30231124", "3023-11-24"},
      {"type=datetime", "format='dd.mm. hh:mm'", "20260501", "2026-05-01 00:00:00:000000"},
      {"type=datetime", "format='hh:mm'", "20260501", "2026-05-01 00:00:00:000000"},
      {"type=date", "format='m/d/yy'", "20261331", "null"},
  };
  const std::string file = scratchFile("born.dbf");
  for (const auto& [column, look, date, expected] : cases) {
    WindowFixture fixture(
        "release 8; detail(height=20) table(column=(type=char(9) name=name dbname='name') column=(" + std::string(column) +
        " name=born dbname='born')) column(id=2 name=born x='0' y='0' height='18' width='80' tabsequence=10 " + look + ")");
    writeWholeFile(file, std::string(smallDbaseFile()).replace(smallDbaseFile().find("20010315"), 8, date));
    importInto(fixture, fileRequest(file));
    EXPECT_EQ(fixture.item(1, 2), expected) << column << " " << look;
  }
}

TEST(Import, AppendsNewModifiedRowsAndKeepsTheCurrentCell) {
  WindowFixture fixture(importedTable);
  EXPECT_EQ(importInto(fixture, textRequest("9\t\"Li \"\"Bo\"\"\"\t12.5\r\n8\r\n")), "2: 9,Li \"Bo\",12.5|8,new,");
  EXPECT_EQ(vnGetItemStatus(fixture.window.id(), 1, 0, VNB_PRIMARY), VNST_NEWMODIFIED);
  EXPECT_EQ(fixture.currentCellName(), "1 name");

  fixture.send(VNM_SCROLLTOROW, 0, 2);
  fixture.editWindow().sendMessage(platform::EM_SETSEL, 0, -1);
  fixture.person.type("typed");
  platform::setClipboardData({{platform::CF_TEXT, "7"}});
  EXPECT_EQ(importInto(fixture, {nullptr, VNIMPORT_CLIPBOARD, 0, 0, 0, 0, 0}), "1: 9,Li \"Bo\",12.5|8,typed,|7,new,");
  EXPECT_EQ(fixture.currentCellName(), "2 name");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

// Passes each copied text back, as another program does that copies the same.
struct CopyingDisplay : platform::FakeDisplay {
  void writeClipboard(const std::string& text) override { copiedElsewhere = text; }
};

TEST(Import, TakesCopiedRowsUnchangedFromAnotherProgram) {
  const TestTable table{.columns = {{"a", "char(20)", "edit.displayonly=yes"}, {"b", "char(20)", "edit.displayonly=yes"}},
                        .data = R"('line~nfeed', '3~" pipe', 'both~r~nends', '~r', '~"quoted~"~r~n~n', 'x')"};
  for (const bool copiesCells : {false, true}) {
    WindowFixture fixture(table.definition());
    const CopyingDisplay display;
    if (copiesCells) {
      EXPECT_TRUE(fixture.modify("vantile.selected='1/3/a/b'"));
      fixture.person.press('C', platform::MK_CONTROL);
    } else {
      EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_CLIPBOARD), 3);
    }

    const VnImportRequest request{nullptr, VNIMPORT_CLIPBOARD, 0, 0, 0, 0, 0};
    EXPECT_EQ(fixture.send(VNM_IMPORT, 0, param(&request)), 3);
    for (int row = 1; row <= 3; row++)
      for (int column = 1; column <= 2; column++) EXPECT_EQ(fixture.item(row + 3, column), fixture.item(row, column)) << copiesCells;
  }
}

TEST(Import, ReadsTheRequestedPartOfAText) {
  const struct {
    VnImportRequest request;
    const char* expected;
  } cases[] = {
      {textRequest("1\t\t3\tmore\r2\n4\t\"a\"\t5"), "3: 1,new,3|2,new,|4,a,5"},
      {textRequest("1\tChief\n2\tNobody\n3\tNobody else"), "-9: 1,Ann,|2,,|3,new,"},
      {textRequest("\n1\r\n\n2\t\"\"\n\r\n\x1A"), "5: ,new,|1,new,|,new,|2,new,|,new,"},
      {textRequest("1\r\n2\r\n\x1A\x1A\r\n"), "2: 1,new,|2,new,"},
      {textRequest("1\t\"A\" size\n2\t3\" pipe"), R"(2: 1,"""A"" size",|2,3" pipe,)"},
      {textRequest("1\ta\n2\t\"open\n3\tc\n"), "-7: 1,a,"},
      {textRequest("1\ta\n2\t\"b\tc\" d\n3"), "-7: 1,a,"},
      {{"0\t\"skipped\nrow\"\n\"a\nb\"\t1\t\"c\nd\"\nx\t2\nx\t3", VNIMPORT_STRING, 2, 3, 2, 2, 0}, "2: 1,new,|2,new,"},
      {{"a\t5\t6", VNIMPORT_STRING, 0, 0, 0, 9, 2}, "1: ,a,5"},
      {{"1\n2", VNIMPORT_STRING, 2, 1, 0, 0, 0}, "0: "},
      {{"1\n2\n", VNIMPORT_STRING, 3, 0, 0, 0, 0}, "-1: "},
      {textRequest(""), "-1: "},
      {textRequest("\n"), "-1: "},
      {{"1", VNIMPORT_STRING, 0, 0, 3, 2, 0}, "-3: "},
      {{"1", VNIMPORT_STRING, 0, 0, 0, 0, 5}, "-3: "},
      {{"1", 4, 0, 0, 0, 0, 0}, "-4: "},
      {{nullptr, VNIMPORT_CLIPBOARD, 0, 0, 0, 0, 0}, "-2: "},
  };
  platform::setClipboardData({});
  for (const auto& [request, expected] : cases) {
    WindowFixture fixture(importedTable);
    EXPECT_EQ(importInto(fixture, request), expected);
  }
}

// Imports the text into a new Vantile and sets it in another row.
void expectGivenItem(const std::string& type, const std::string& look, const char* text, const std::string& expected) {
  WindowFixture fixture("release 8; detail(height=20) table(column=(type=" + type + " name=a dbname='a')) " +
                            "column(id=1 name=a x='0' y='0' height='18' width='80' tabsequence=10 " + look + ")",
                        {400, 200}, VNS_SILENT);
  const std::string line = std::string(text) + "\n";
  const VnImportRequest request = textRequest(line.c_str());
  const bool isImported = fixture.send(VNM_IMPORT, 0, param(&request)) == 1;
  EXPECT_EQ(isImported ? itemOrNull(fixture, 1, 1) : "refused", expected) << look << " " << text;

  const int row = int(fixture.send(VNM_INSERTROW));
  const bool isSet = vnSetItemText(fixture.window.id(), row, 1, text) == VN_DONE;
  EXPECT_EQ(isSet ? itemOrNull(fixture, row, 1) : "refused", expected) << "set " << look << " " << text;
}

// A text means the same in a file, after vnSetItemText and in a cell, where it would be pasted.
TEST(Import, ReadsWhatCellsShow) {
  const struct {
    const char *type, *look, *text, *expected;
  } cases[] = {
      {"number", "editmask.mask='#0.0%'", "19.0%", "19"},
      {"number", "editmask.mask='#0.0%'", "19%", "19"},
      {"number", "editmask.mask='#0.0%'", "19.125", "19.125"},  // as it is saved
      {"number", "editmask.mask='#0.0%'", "19.125%", "19.125"},
      {"number", "editmask.mask='(000) 000'", "(12) ", "12"},
      {"number", "editmask.mask='###-####'", "12-", "12"},
      {"number", "editmask.mask='###-####'", "555-1234", "5551234"},
      {"number", "editmask.mask='#,##0 k'", "1,025 k", "1025"},
      {"number", "editmask.mask='#,##0.00'", "$12.50", "12.5"},
      {"number", "format='#,##0-'", "1,012-", "1012"},
      {"number", "format='0.0%'", "25%", "0.25"},
      {"number", "format='0.0%'", "25", "25"},
      {"number", "format='0.0%'", "$0.25", "0.25"},
      {"number", "format='0.0%'", "(25%)", "-0.25"},
      {"number", "format=\"'share' 0.0%\"", "share 25%", "0.25"},
      {"long", "format='0%'", "3000000000", "refused"},  // too large, and no percentage
      {"real", "format='0%'", "1e39", "refused"},
      {"number", "format='#,##0;(#,##0)'", "(12)", "-12"},
      {"date", "format='dd.mm.yyyy'", "05.02.2024 00:00:00", "2024-02-05"},
      {"date", "format='dd.mm.yyyy'", "05.02.2024 00:00:01", "refused"},
      {"date", "format='dd.mm.yyyy'", "2024-02-05 00:00:00", "2024-02-05"},
      {"date", "format='dd.mm.yyyy'", "2024-02-05 00:00:01", "refused"},
      {"date", "", "2024-02-05 00:00", "2024-02-05"},
      {"date", "", "NULL!", "null"},
      {"char(9)", "", " AT", " AT"},
      {"char(9)", "ddlb.limit=0", " AT", " AT"},
  };
  for (const auto& [type, look, text, expected] : cases) {
    expectGivenItem(type, look, text, expected);
  }
}

TEST(Import, ReadsNegativeNumbersWithoutAZero) {
  for (const char* const type : {"number", "decimal(2)"}) {
    for (const char* const look : {"", "format='#,##0.00'", "editmask.mask='#,##0.00'"}) {
      const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\n");
      expectGivenItem(type, look, "-,50", "-0,5");
      const vm::ScopedUserLocale swiss("sDecimal=.\nsThousand=\u2019\n");
      expectGivenItem(type, look, "-.50", "-0.5");
    }
  }
}

TEST(Import, ReadsUtf8BehindAByteOrderMark) {
  const vm::ScopedUserLocale french("sDecimal=,\nsThousand=\u202F\n");
  const std::string file = scratchFile("marked.txt");
  WindowFixture fixture(importedTable);
  writeWholeFile(file, "\uFEFFNo\tName\tSalary\n1\tM\u00FCller?\t\"1\u202F234,5\"\n2\t\u0416\t3\n");
  EXPECT_EQ(importInto(fixture, {file.c_str(), VNIMPORT_FILE, 2, 2, 0, 0, 0}), "1: 1,M\xFCller?,1234,5");
  fixture.send(VNM_RESET);
  EXPECT_EQ(importInto(fixture, {file.c_str(), VNIMPORT_FILE, 2, 0, 0, 0, 0}), "-7: 1,M\xFCller?,1234,5") << "a letter is missing";
}

TEST(Import, ReportsWhatIsWrongWithAFile) {
  const auto patched = [](std::size_t offset, char byte) { return smallDbaseFile().replace(offset, 1, 1, byte); };
  const struct {
    const char* name;
    std::string bytes;
    int expected;
  } cases[] = {
      {"DATA.TXT", "a\nb", 2},
      {"empty.txt", "", VNIE_EMPTY},
      {"wide.txt", "\xFF\xFEx", VNIE_DAMAGED},
      {"data.csv", "a", VNIE_BADEXTENSION},
      {"txt", "a", VNIE_BADEXTENSION},
      {"version.dbf", patched(0, '\x30'), VNIE_BADVERSION},
      {"shortheader.dbf", patched(8, 64), VNIE_DAMAGED},
      {"longheader.dbf", patched(9, 1), VNIE_DAMAGED},
      {"shortrecord.dbf", patched(10, 12), VNIE_DAMAGED},
      {"cut.dbf", smallDbaseFile().substr(0, 120), VNIE_DAMAGED},
      {"norows.dbf", smallDbaseFile().substr(0, 99), VNIE_NOROW},
      {"fewrows.dbf", patched(4, 3).substr(0, 125), VNIE_DAMAGED},
      {"nomark.dbf", patched(4, 3).substr(0, 138), 2},
      {"oldcount.dbf", patched(4, 4), 2},
  };
  WindowFixture fixture(importedTable);
  const auto importNames = [&](const std::string& file) {
    const VnImportRequest request{file.c_str(), VNIMPORT_FILE, 0, 0, 1, 1, 3};
    return fixture.send(VNM_IMPORT, 0, param(&request));
  };
  for (const auto& [name, bytes, expected] : cases) {
    writeWholeFile(scratchFile(name), bytes);
    EXPECT_EQ(importNames(scratchFile(name)), expected) << name;
  }
  EXPECT_EQ(importNames(scratchFile("missing.txt")), VNIE_CANNOTOPEN);
  EXPECT_EQ(importNames(scratchFile("missing.dbf")), VNIE_CANNOTOPEN);
}

TEST(Import, AsksWhetherToGoOnAfterARefusedItem) {
  WindowFixture fixture(importedTable);
  fixture.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_NOMESSAGE; });
  for (const int button : {platform::IDYES, platform::IDYES, platform::IDNO}) fixture.person.answer(button);
  const VnImportRequest behindHeadings{"No\tName\nx\tfar too long\t1\n13\tb\t2\n4\tc\t3", VNIMPORT_STRING, 2, 0, 0, 0, 0};
  EXPECT_EQ(importInto(fixture, behindHeadings), "-9: ,new,1|13,b,");
  EXPECT_NE(fixture.owner->log.find("ITEMERROR (2, sal, 2)"), std::string::npos) << fixture.owner->log;
  EXPECT_EQ(fixture.person.modals.at(2).text, "Item validation error on IMPORT.  Continue IMPORT?");

  fixture.send(VNM_RESET);
  fixture.modify("vantile.nouserprompt=yes");
  EXPECT_EQ(importInto(fixture, textRequest("1\ta\t-1\n2")), "-9: 1,a,");
  EXPECT_EQ(fixture.person.modals.size(), 3u);
}

TEST(Import, FollowsItsRowWhateverTheOwnerDoes) {
  const struct {
    std::function<void(WindowFixture&)> action;
    const char* expected;
  } cases[] = {
      {[](WindowFixture& fixture) { fixture.send(VNM_INSERTROW, 0, 1); }, "2: ,new,|1,a,-1|2,new,"},
      {[](WindowFixture& fixture) { fixture.send(VNM_DELETEROW, 0, 1); }, "-9: "},
      {[](WindowFixture& fixture) {
         fixture.send(VNM_RESET);
         fixture.send(VNM_INSERTROW);
       },
       "-9: ,new,"},
      {[](WindowFixture& fixture) { fixture.window.destroyWindow(); }, "-1: "},
  };
  for (const auto& each : cases) {
    WindowFixture fixture(importedTable);
    fixture.owner->on(VNN_ITEMERROR, [&] {
      each.action(fixture);
      return VNR_ERROR_ACCEPT;
    });
    EXPECT_EQ(importInto(fixture, textRequest("1\ta\t-1\n2")), each.expected);
  }
}

TEST(Import, ItemsCanBeReadFromC) {
  const std::string file = scratchFile("any name");
  const auto read = [&](int (*readItems)(const char*, int, char*), int firstRow) {
    char text[100] = "";
    const int status = readItems(file.c_str(), firstRow, text);
    return text + std::to_string(status);
  };
  EXPECT_EQ(read(readTextItems, 1), "-5");
  writeWholeFile(file, "skipped\r\na\t\tb\tc\r\n\"d\te\"\r\n");
  EXPECT_EQ(read(readTextItems, 2), "a,,b;d\te,!,!;-1");

  writeWholeFile(file, smallDbaseFile());
  EXPECT_EQ(read(readDbaseItems, 0), "ab,03/15/2001,;c,01/15/2001,;-1");
  const vm::ScopedUserLocale dayFirst("iDate=1\n");
  EXPECT_EQ(read(readDbaseItems, 2), "c,15/01/2001,;-1");
}

TEST(Import, SurvivesDamagedDbaseFiles) {
  WindowFixture fixture(importedTable, {400, 200}, VNS_SILENT);
  const std::string file = scratchFile("damaged.dbf");
  importInto(fixture, textRequest("1\tAnn\t2.5\n2\tBo\t3"));
  ASSERT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_DBASE2, param(file.c_str())), 2);

  const auto vantile = makeVantile(importedTable);
  const auto owner = std::make_shared<FunctionOwner>();
  owner->handler = [](int, NotificationArgs) { return VNR_ERROR_DISCARD; };
  setOwner(*vantile, owner);
  const auto importBytes = [&](const std::string& bytes) {
    // Some file systems write a truncated file to the disk at once, which is far slower than creating a new one.
    std::filesystem::remove(file);
    std::ofstream(file, std::ios::binary) << bytes;
    const VnImportRequest request = fileRequest(file);
    const long result = importRows(*vantile, &request, valueForListedText);
    EXPECT_TRUE(result > 0 || result == VNIE_NOROW || result == VNIE_DAMAGED || result == VNIE_BADVERSION) << result;
  };
  for (const std::string& intact : {*platform::readFile(file), smallDbaseFile()}) {
    for (std::size_t size = 0; size < intact.size(); size++) importBytes(intact.substr(0, size));
    platform::forEachChangedByte(intact, importBytes);
  }
}

// Whatever rows an import makes of a text, writing them as text and importing that must give the same rows.
TEST(Import, RowsOfAnyTextComeBackFromTheirOwnText) {
  WindowFixture fixture("release 8; table(column=(type=char(999) name=a dbname='a') column=(type=char(999) name=b dbname='b'))");
  const auto importText = [&](const std::string& text) {
    fixture.send(VNM_RESET);
    const VnImportRequest request = textRequest(text.c_str());
    const Param result = fixture.send(VNM_IMPORT, 0, param(&request));
    EXPECT_TRUE(result == VNIE_DAMAGED || fixture.send(VNM_ROWCOUNT) == std::max<Param>(result, 0)) << result;
    return fixture.describe("vantile.data");
  };
  platform::forEachSeed(500, [&](platform::RandomSource& random) {
    constexpr const char* pieces[] = {"a", "b c", "\xE9", " ", ",", "'", "\t", "\t", "\n", "\r", "\r\n", "\"", "\"", "\"\""};
    std::string text;
    for (int count = random.between(1, 25); count > 0; count--) text += random.pick(pieces);

    const std::string rows = importText(text);
    EXPECT_EQ(importText(rows), rows) << text;
  });
}

TEST(SaveAs, RowsComeBackFromTextAndDbaseInAnyLocale) {
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\niDate=1\n");
  WindowFixture fixture(R"(release 8; table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n")
    column=(type=decimal(3) name=p dbname="p") column=(type=date name=d dbname="d")
    column=(type=long name=grade dbname="grade" values="1~t5/2~t4/3~t3/4~t2/5~t1"))
    data("a~tb", 12.125, 12.500, 2024-02-05, 4, null, 1000, null, null, 5))");
  const std::string original = fixture.describe("vantile.data");
  for (const int type : {VNSAVE_TEXT, VNSAVE_DBASE2, VNSAVE_DBASE3}) {
    const std::string file = scratchFile(type == VNSAVE_TEXT ? "rows.txt" : "rows.dbf");
    ASSERT_EQ(fixture.send(VNM_SAVEAS, type, param(file.c_str())), 2);
    fixture.send(VNM_RESET);
    importInto(fixture, fileRequest(file));
    EXPECT_EQ(fixture.describe("vantile.data"), original) << type;
  }
}

// Lists are often indented with blanks.
TEST(SaveAs, TextsComeBackWithTheirBlanks) {
  const std::vector<const char*> looks = {"",
                                          "format='[general]'",
                                          "format='[General];none'",
                                          "format='@@@-@@@'",
                                          "format='(@@@@) @@@@@@'",
                                          "format='- @'",
                                          "format=' @'",
                                          "format='@ kg'",
                                          "format='@@@@@@'"};
  const std::vector<const char*> pieces = {"Costs", "Material", "x", "7", "0316123456", " ", " ", "  ", "\xA0"};
  const std::string textFile = scratchFile("blanks.txt");
  const std::string csvFile = scratchFile("blanks.csv");
  const std::string dbaseFile = scratchFile("blanks.dbf");
  platform::forEachSeed(60, [&](platform::RandomSource& random) {
    const std::string look = random.pick(looks);
    WindowFixture fixture(
        "release 8; detail(height=20) table(column=(type=char(99) name=a dbname='a')) "
        "column(id=1 name=a x='0' y='0' height='18' width='80' tabsequence=10 " +
        look + ")");
    std::vector<std::string> texts;
    std::string lines;
    while (texts.size() < 20) {
      std::string text;
      for (int count = random.between(1, 6); count > 0; count--) text += random.pick(pieces);
      if (text.find_first_not_of(' ') == text.npos) continue;

      const int row = int(fixture.send(VNM_INSERTROW));
      ASSERT_EQ(vnSetItemText(fixture.window.id(), row, 1, text.c_str()), VN_DONE);
      EXPECT_EQ(itemOrNull(fixture, row, 1), text) << "set in " << look;
      lines += text + "\r\n";
      texts.push_back(std::move(text));
    }

    ASSERT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_CSV, param(csvFile.c_str())), 20);
    EXPECT_EQ(platform::readFile(csvFile), lines);
    for (const int type : {VNSAVE_TEXT, VNSAVE_DBASE3}) {
      const std::string& file = type == VNSAVE_TEXT ? textFile : dbaseFile;
      ASSERT_EQ(fixture.send(VNM_SAVEAS, type, param(file.c_str())), 20);
      fixture.send(VNM_RESET);
      importInto(fixture, fileRequest(file));

      // The texts of a dBase file lose the blanks around them.
      for (std::string& text : texts) text = type == VNSAVE_TEXT ? text : std::string(vm::trimSurroundingBlanks(text));
      for (std::size_t i = 0; i < texts.size(); i++) EXPECT_EQ(itemOrNull(fixture, int(i) + 1, 1), texts[i]) << file << " into " << look;
    }
  });
}

// A database fills a text of a fixed length up to the size of its column. Other blanks at its end are the user's own.
TEST(SaveAs, WritesTextsWithoutTheBlanksOfTheDatabase) {
  WindowFixture fixture(
      "release 8; table(column=(type=char(6) name=a dbname='a') column=(type=char(6) name=b dbname='b'))"
      "data('007   ', '7  ', '      ', null)");
  const struct {
    int type;
    const char* text;
  } cases[] = {
      {VNSAVE_TEXT, "007\t7  \r\n\t\r\n"},
      {VNSAVE_CSV, "007,7  \r\n,\r\n"},
      {VNSAVE_SQL, "INSERT INTO codes (a, b) VALUES ('007', '7  ')\r\nINSERT INTO codes (a, b) VALUES ('', NULL)\r\n"},
  };
  for (const auto& [type, text] : cases) {
    const std::string file = scratchFile("codes");
    ASSERT_EQ(fixture.send(VNM_SAVEAS, type, param(file.c_str())), 2);
    EXPECT_EQ(platform::readFile(file), text) << type;
  }
  EXPECT_EQ(fixture.describe("vantile.data"), "007\t7  \r\n\t");
}

// A blank line is no row.
TEST(SaveAs, EmptyItemsOfASingleColumnComeBack) {
  WindowFixture fixture("release 8; table(column=(type=char(9) name=a dbname='a')) data('b', null, '  ', 'c')");
  const std::string file = scratchFile("single.txt");
  ASSERT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_TEXT, param(file.c_str())), 4);
  fixture.send(VNM_RESET);
  EXPECT_EQ(importInto(fixture, fileRequest(file)), "4: b||  |c");
  EXPECT_EQ(itemOrNull(fixture, 2, 1), "null");
}

TEST(SaveAs, UserChoosesTheFileToSaveAndToImport) {
  WindowFixture fixture(importedTable);
  importInto(fixture, textRequest("1\ta\t5"));
  EXPECT_EQ(fixture.send(VNM_SAVEAS), VNE_NOFILE);
  EXPECT_EQ(fixture.send(VNM_IMPORT), 0);
  EXPECT_EQ(fixture.person.modals.size(), 2u);

  const auto chooseFile = [&](Window) { fixture.person.type(scratchFile("chosen.txt") + "\r"); };
  fixture.person.onNextModal(chooseFile);
  EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_TEXT), 1);
  fixture.person.onNextModal(chooseFile);
  EXPECT_EQ(fixture.send(VNM_IMPORT), 1);
  EXPECT_EQ(fixture.describe("vantile.data"), "1\ta\t5\r\n1\ta\t5");
}

TEST(SaveAs, UserLearnsWhyTheRowsWereNotSaved) {
  TestTable table;
  for (int number = 1; number <= 257; number++) table.columns.push_back({"c" + std::to_string(number), "long"});
  WindowFixture fixture(table.definition());
  fixture.send(VNM_INSERTROW);
  const std::string file = scratchFile("rows");
  const auto messageAfterSavingAs = [&](VnSaveType type) {
    fixture.person.onNextModal([&](Window) { fixture.person.type(file + "\r"); });
    fixture.person.answer(platform::IDOK);
    EXPECT_EQ(fixture.send(VNM_SAVEAS, type), VNE_FAILED);
    return fixture.person.modals.back().text;
  };
  EXPECT_EQ(messageAfterSavingAs(VNSAVE_EXCEL),
            "The rows were not saved in " + file + ".xls.\n\nThis format takes up to 256 columns, and there are 257.");

  const platform::ScopedFullDisk fullDisk(0);
  EXPECT_EQ(messageAfterSavingAs(VNSAVE_TEXT), "The rows were not saved in " + file + ".txt.\n\nFile too large");
}

TEST(SaveAs, WritesTheDisplayedRowsOfTheColumnsThatHaveValues) {
  WindowFixture fixture(importedTable);
  importInto(fixture, textRequest("1\ta\t5\n2\tb\t6"));
  fixture.send(VNM_SETFILTER, 0, param("id = 2"));
  fixture.send(VNM_FILTER);
  ASSERT_TRUE(fixture.modify("destroy column sal"));
  fixture.editWindow().sendMessage(platform::EM_SETSEL, 0, -1);
  fixture.person.type("typed");
  EXPECT_EQ(fixture.send(VNM_SAVEAS, -VNSAVE_CLIPBOARD), 1);
  EXPECT_EQ(platform::getClipboardData(platform::CF_TEXT), "id\tname\r\n2\ttyped\r\n");

  const std::string file = scratchFile("rows");
  constexpr int unknownType = 1000;
  EXPECT_EQ(fixture.send(VNM_SAVEAS, unknownType, param(file.c_str())), 1);
  EXPECT_TRUE(platform::readFile(file)->starts_with("\xD0\xCF"));
}

TEST(SaveAs, HostsFindTheFileTypesOfTheDialogUnderTheirMessageNumbers) {
  std::string fileTypes;
  for (int number = 271; number <= 274; number++) fileTypes += message(Message(number));

  int count = 0;
  std::istringstream parts(fileTypes);
  for (std::string name, pattern; std::getline(parts, name, '|') && std::getline(parts, pattern, '|'); count++) {
    const auto isMeant = [&](const SaveFormat& format) { return format.pattern == pattern && name.starts_with(format.name); };
    EXPECT_TRUE(std::ranges::any_of(saveFormats(), isMeant)) << name;
  }
  EXPECT_EQ(count, 21);
}

TEST(SaveAs, EachFormatWritesItsFile) {
  WindowFixture fixture(importedTable);
  importInto(fixture, textRequest("1\ta\t5"));
  for (const SaveFormat& format : saveFormats()) {
    const std::string file = scratchFile("format" + std::to_string(format.type));
    EXPECT_EQ(fixture.send(VNM_SAVEAS, format.type, param(file.c_str())), 1)
        << format.name << ": A format that holds a table of rows needs a row in hostapi/tablewriter.cpp too.";
    EXPECT_EQ(std::filesystem::exists(file), format.type != VNSAVE_CLIPBOARD) << format.name;
  }
}

TEST(SaveAs, FormatWithTheNextFreeNumberIsUsed) {
  const std::span<const SaveFormat> installed = saveFormats();
  const int nextFreeNumber = std::ranges::max(installed, {}, &SaveFormat::type).type + 1;
  std::vector<SaveFormat> formats(installed.begin(), installed.end());
  formats.push_back({nextFreeNumber, [](VnInstance&, std::string_view file, vm::Headings headings) {
                       writeWholeFile(std::string(file), headings == vm::Headings::with ? "with headings" : "without");
                       return true;
                     }});

  const WindowFixture fixture(importedTable);
  const std::string file = scratchFile("added");
  installSaveFormats(formats);
  EXPECT_EQ(fixture.send(VNM_SAVEAS, -nextFreeNumber, param(file.c_str())), 0);
  installSaveFormats(installed);
  EXPECT_EQ(platform::readFile(file), "with headings");
}

}  // namespace
}  // namespace vn
