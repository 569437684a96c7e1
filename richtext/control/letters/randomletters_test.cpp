// Prints random letters, and compares them with the sentences that a person expects to read for each row.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/testing/seededruns.h"
#include "richtext/control/letters/testing/letterfixture.h"

namespace richtext::control {
namespace {

using platform::RandomSource;

using RandomLetters = LetterFixture;

const std::string lineEndOfValue = "~r~n";

struct Column {
  std::string name{};

  // A line with a null of this column is removed.
  bool removesLine = false;

  // All lines of a value are shown, and not only the first.
  bool isMultiLine = false;
};

using Row = std::vector<std::optional<std::string>>;

// A line consists of words and of column numbers.
struct Part {
  std::string words{};
  std::optional<int> column{};
};

using Line = std::vector<Part>;

std::string shownValue(const Column& column, const std::optional<std::string>& value) {
  return value ? value->substr(0, column.isMultiLine ? value->npos : value->find(lineEndOfValue)) : "";
}

// Returns what a person expects to read.
std::string expectedLetter(const std::vector<Line>& lines, const std::vector<Column>& columns, const Row& row) {
  std::string letter;
  for (const Line& line : lines) {
    const bool isRemoved =
        std::ranges::any_of(line, [&](const Part& part) { return part.column && columns[*part.column].removesLine && !row[*part.column]; });
    for (const Part& part : line) {
      if (!isRemoved) letter += part.column ? shownValue(columns[*part.column], row[*part.column]) : part.words;
    }
  }
  return letter + "|";
}

// Long words and lines are broken on paper, so only the characters are compared.
std::string withoutBlanks(std::string text) {
  for (std::size_t end = text.find(lineEndOfValue); end != text.npos; end = text.find(lineEndOfValue))
    text.erase(end, lineEndOfValue.size());
  std::erase_if(text, [](char byte) { return byte == '/' || byte == ' '; });
  return text;
}

std::string randomWords(RandomSource& random, int most) {
  constexpr std::array vocabulary{"we ",  "remind ", "you ",  "that ",       "your ", "invoice, ",
                                  "has ", "not ",    "been ", "well-paid. ", "(due)", ". "};
  std::string words;
  for (int count = random.between(0, most); count > 0; count--) words += random.pick(vocabulary);
  return words;
}

std::optional<std::string> randomValue(RandomSource& random) {
  switch (random.below(8)) {
    case 0:
    case 1:
      return std::nullopt;
    case 2:
      return "";
    case 3:
      return std::string(random.between(1, 200), 'm');
    case 4:
      return randomWords(random, 40);
    case 5:
      return randomWords(random, 20) + lineEndOfValue + randomWords(random, 20);
    default:
      return randomWords(random, 3);
  }
}

std::string entriesOf(const std::vector<Column>& columns) {
  std::string entries;
  for (const auto& [name, removesLine, isMultiLine] : columns) {
    entries += " column(id=" + std::to_string(name.back() - '0') + " name=" + name +
               " width.autosize=yes multiline=" + (isMultiLine ? "yes" : "no") + " lineremove=" + (removesLine ? "yes" : "no") +
               " visible=\"1~tif(isnull(" + name + "), 0, 1)\")";
  }
  return entries;
}

std::string randomBody(RandomSource& random, std::vector<Line>& lines, const std::vector<Column>& columns) {
  std::string body;
  for (Line& line : lines) {
    if (!body.empty()) body += random.oneIn(3) ? R"(\line )" : R"(\par )";
    for (int count = random.between(1, 6); count > 0; count--) {
      Part& part = line.emplace_back();
      if (random.oneIn(2)) {
        part.words = randomWords(random, 25);
        body += part.words;
      } else {
        part.column = random.between(0, int(columns.size()) - 1);
        body += rtfField(columns[*part.column].name);
      }
    }
  }
  return R"({\rtf1\ansi )" + body + "}";
}

TEST_F(RandomLetters, ReadAsAPersonExpectsForEachRow) {
  platform::forEachSeed(12, [&](RandomSource& random) {
    std::vector<Column> columns(4);
    std::string table;
    for (std::size_t index = 0; index < columns.size(); index++) {
      columns[index] = {.name = "value" + std::to_string(index + 1), .removesLine = random.oneIn(2), .isMultiLine = !random.oneIn(4)};
      table += " column=(type=char(2000) name=" + columns[index].name + " dbname=\"" + columns[index].name + "\")";
    }

    std::vector<Row> rows(random.between(1, 5));
    std::string data;
    for (Row& row : rows) {
      for (std::size_t column = 0; column < columns.size(); column++) {
        row.push_back(randomValue(random));
        data += (data.empty() ? "" : ", ") + (row.back() ? "\"" + *row.back() + "\"" : "null");
      }
    }

    std::vector<Line> lines(random.between(1, 7));
    const std::string body = randomBody(random, lines, columns);
    openLetter("release 8; vantile(units=2 processing=7 print.margin.left=1000 print.margin.right=1000) detail(text=\"" + body +
               "\") table(" + table + ") data(" + data + ")" + entriesOf(columns));

    // The second print follows a change of what a column does to its lines.
    for (int print = 1; print <= 2; print++) {
      ASSERT_EQ(this->print(), VN_OK);
      std::string expected;
      for (const Row& row : rows) expected += expectedLetter(lines, columns, row);
      ASSERT_EQ(withoutBlanks(printed()), withoutBlanks(expected)) << "print " << print << " of " << body;

      Column& changed = columns[random.below(columns.size())];
      changed.removesLine = !changed.removesLine;
      modify(changed.name + ".lineremove=" + (changed.removesLine ? "yes" : "no"));
    }
  });
}

// A part of a document by another word processor, and what a person expects to read there. A column in angle brackets stands for the row's
// value, a line feed for the end of a paragraph, and braces enclose the text of a box.
struct ForeignText {
  std::string rtf{};
  std::string shown{};
};

constexpr std::array letterColumns{"name", "city", "debt"};

std::string foreignField(const std::string& instruction, const std::string& result) {
  return R"({\field{\*\fldinst )" + instruction + R"(}{\fldrslt )" + result + "}}";
}

// The result is that of the customer for whom the document was merged last.
ForeignText randomMergeField(RandomSource& random) {
  const std::string column = random.pick(letterColumns);
  const std::string instructions[] = {"MERGEFIELD " + column, R"( MERGEFIELD  )" + column + R"( \\* MERGEFORMAT )",
                                      R"({\b MERGEFIELD }{\i )" + column + "}"};
  const std::string results[] = {"Ann", R"({\b An}n)", R"({\ul Ann)" + foreignField("HYPERLINK mailto:ann", "Lee") + "}", ""};
  const std::string& instruction = random.pick(instructions);
  return {foreignField(instruction, random.pick(results)), "<" + column + ">"};
}

// What a text stands in. Boxes and footnotes have neither in them.
enum class Surroundings { text, boxOrFootnote, hiddenText };

// What can enclose a text. "@" stands for that text.
struct Enclosure {
  std::string rtf{};
  std::string shown{};

  // If this is nullopt, the text has the surroundings of the enclosure.
  std::optional<Surroundings> within{};
};

const std::array enclosures{
    Enclosure{foreignField("HYPERLINK mailto:ann", "@"), "@"},
    Enclosure{foreignField("REF clause", "@"), "@"},
    Enclosure{R"({\b @})", "@"},
    Enclosure{R"({\v @})", "", Surroundings::hiddenText},
    Enclosure{R"({\deleted @})", "", Surroundings::hiddenText},
    Enclosure{R"({\footnote\pard\plain See @})", "[See @]", Surroundings::boxOrFootnote},
    Enclosure{R"({\shp{\*\shpinst{\sp{\sn shapeType}{\sv 202}}{\shptxt\pard\plain Box @\par}}})", "{Box @}", Surroundings::boxOrFootnote},
    Enclosure{R"({\*\do\dobxcolumn\dptxbx{\dptxbxtext\pard\plain Box @\par}})", "{Box @}", Surroundings::boxOrFootnote},
};

// Boxes stand behind the paragraph in which they are anchored.
std::string withBoxesBehindParagraphs(const std::string& text) {
  std::string result;
  std::string boxes;
  bool isInBox = false;
  for (const char byte : text + "\n") {
    if (byte == '{' || byte == '}') {
      isInBox = byte == '{';
    } else if (byte == '\n') {
      result += std::exchange(boxes, {});
    } else {
      (isInBox ? boxes : result) += byte;
    }
  }
  return result;
}

ForeignText randomForeignText(RandomSource& random, int depth, Surroundings surroundings);

std::string enclose(std::string pattern, const std::string& text) {
  const std::size_t place = pattern.find('@');
  return place == pattern.npos ? pattern : pattern.replace(place, 1, text);
}

ForeignText randomForeignPart(RandomSource& random, int depth, Surroundings surroundings) {
  if (depth == 0 || random.oneIn(4)) return randomMergeField(random);
  if (random.oneIn(8)) return {foreignField("MERGEFIELD unknown", "Ann"), "??"};

  const Enclosure& enclosure = random.pick(enclosures);
  if (enclosure.within == Surroundings::boxOrFootnote && surroundings != Surroundings::text) return randomMergeField(random);

  const auto [rtf, shown] = randomForeignText(random, depth - 1, enclosure.within.value_or(surroundings));
  return {enclose(enclosure.rtf, rtf),
          enclose(enclosure.shown, enclosure.within == Surroundings::boxOrFootnote ? withBoxesBehindParagraphs(shown) : shown)};
}

ForeignText randomForeignText(RandomSource& random, int depth, Surroundings surroundings) {
  ForeignText text;
  for (int count = random.between(1, 3); count > 0; count--) {
    const std::string words = randomWords(random, 3);
    const ForeignText part = randomForeignPart(random, depth, surroundings);
    text.rtf += words + part.rtf;
    text.shown += words + part.shown;
    if (surroundings == Surroundings::hiddenText || !random.oneIn(6)) continue;

    text.rtf += R"(\par Dear )";
    text.shown += "\nDear ";
  }
  return text;
}

TEST_F(RandomLetters, ShowTheirOwnRowWhereverAMergeFieldStands) {
  platform::forEachSeed(25, [&](RandomSource& random) {
    const ForeignText text = randomForeignText(random, 3, Surroundings::text);

    std::string data;
    std::string expected;
    for (int row = random.between(1, 4); row > 0; row--) {
      std::string letter = "Dear " + withBoxesBehindParagraphs(text.shown);
      for (const std::string column : letterColumns) {
        const std::string value = random.oneIn(6) ? "" : column.substr(0, 2) + std::to_string(random.between(1, 999));
        data += (data.empty() ? "\"" : ", \"") + value + "\"";
        for (std::size_t place = letter.find("<" + column); place != letter.npos; place = letter.find("<" + column))
          letter.replace(place, column.size() + 2, value);
      }
      expected += letter + "|";
    }

    std::string table;
    std::string columns;
    int id = 0;
    for (const std::string column : letterColumns) {
      table += " column=(type=char(20) name=" + column + " dbname=\"" + column + "\")";
      columns += " column(id=" + std::to_string(++id) + " name=" + column + " width.autosize=yes)";
    }
    openLetter("release 8; vantile(units=2 processing=7) detail(text=\"{\\rtf1\\ansi Dear " + text.rtf + "}\") table(" + table + ") data(" +
               data + ")" + columns);
    ASSERT_EQ(print(), VN_OK);
    ASSERT_EQ(withoutBlanks(printed()), withoutBlanks(expected)) << text.rtf << data;
  });
}

// Whatever the user does to the lines of the first letter, the lines that only the second one shows stay as they are. They copy nothing,
// because a copy has such lines, too.
TEST_F(RandomLetters, KeepTheLinesThatAnotherRowLeavesOut) {
  const std::string onlyInSecond[] = {"(First 7)", "(Second 7)", "(Third 7)"};
  platform::forEachSeed(25, [&](RandomSource& random) {
    std::string body = R"({\rtf1\ansi Heading)";
    for (const std::string& line : onlyInSecond) {
      for (int count = random.between(1, 3); count > 0; count--) body += R"(\par )" + randomWords(random, 12) + "x";
      body += R"(\par )" + line.substr(0, line.size() - 2) + rtfField("value") + ")";
    }
    openLetter("release 8; vantile(units=2 processing=7) detail(text=\"" + body + R"(\par Regards}"))" +
               R"( table(column=(type=long name=value dbname="value")) data(null, 7))" +
               R"( column(id=1 name=value width.autosize=yes lineremove=yes visible='1~tif(isnull(value), 0, 1)'))");

    // The heading stays above all selections, because whoever selects the whole text means the hidden lines, too.
    const auto anyPlace = [&] { return platform::Point{random.between(0, 400), random.between(24, 160)}; };
    std::string gestures;
    for (int count = random.between(2, 8); count > 0; count--) {
      const std::function<void()> all[] = {
          [&] { person.drag(letter, anyPlace(), anyPlace()); },
          [&] { person.drag(letter, anyPlace(), anyPlace()); },
          [&] { person.click(letter, anyPlace()); },
          [&] { person.press(platform::VK_DOWN, platform::MK_SHIFT); },
          [&] { person.press(platform::VK_END, platform::MK_SHIFT); },
          [&] { person.type("y"); },
          [&] { person.type("\r"); },
          [&] { person.press(platform::VK_DELETE); },
          [&] { person.press(platform::VK_BACK); },
          [&] { person.press('X', platform::MK_CONTROL); },
          [&] { person.press('V', platform::MK_CONTROL); },
          [&] { person.press(platform::VK_BACK, platform::MK_ALT); },
      };
      const std::size_t gesture = random.below(std::size(all));
      gestures += " " + std::to_string(gesture);
      all[gesture]();
    }

    ASSERT_EQ(print(), VN_OK);
    const std::string letters = printed();
    for (const std::string& line : onlyInSecond) {
      const std::size_t place = letters.find(line);
      ASSERT_NE(place, letters.npos) << line << " is missing after" << gestures << " in " << body << ": " << letters;
      ASSERT_EQ(letters.find(line, place + 1), letters.npos) << line << " stands there twice after" << gestures;
    }
  });
}

// Programs, and lists that share the rows, work on while somebody is typing.
TEST_F(RandomLetters, ATypedTextEndsUpInItsItemOrNowhere) {
  const std::string names[] = {"Ann", "Bo", "Cleo", "Dan"};
  const std::string typedTexts[] = {"Max", "Max M", "Max Muster"};
  const std::string definition =
      R"(release 8; vantile(units=2 processing=7) detail(text="{\rtf1\ansi Dear )" + rtfField("name") +
      R"(, goodbye.}") table(column=(type=long name=id dbname="id") column=(type=char(40) name=name dbname="name"))
    data(1, "Ann", 2, "Bo", 3, "Cleo", 4, "Dan") column(id=2 name=name tabsequence=10 width.autosize=yes))";
  constexpr int nameColumn = 2;
  platform::Window list;

  platform::forEachSeed(60, [&](RandomSource& random) {
    openLetter(definition);
    list.destroyWindow();
    list = createVantile(definition);
    ASSERT_EQ(vnShareData(letter.id(), list.id()), VN_OK);
    letter.setFocus();

    const auto ask = [&](unsigned message, platform::Param argument = 0) {
      (random.oneIn(2) ? letter : list).sendMessage(message, 0, argument);
    };
    const auto switchForAWhile = [&](const std::string& setting) {
      modify(setting + "=yes");
      person.type("x");
      modify(setting + "=no");
    };
    const std::function<void()> acts[] = {
        [] {},
        [&] { letter.sendMessage(VNM_ACCEPTTEXT); },
        [&] { vnStgFree(letter.id(), vnDescribe(letter.id(), "vantile.syntax")); },
        [&] { letter.sendMessage(VNM_RESTORETEXT); },
        [&] { letter.sendMessage(VNM_SCROLLTOROW, 0, random.between(1, 4)); },
        [&] { vnSetCurrentRowCol(letter.id(), random.between(1, 4), nameColumn); },
        [&] { ask(VNM_INSERTROW, random.between(0, 4)); },
        [&] { ask(VNM_DELETEROW, random.between(1, 4)); },
        [&] {
          ask(VNM_SETSORT, platform::param(random.pick(std::array{"id D", "name A"})));
          ask(VNM_SORT);
        },
        [&] {
          ask(VNM_SETFILTER, platform::param(random.pick(std::array{"id <> 1", "id > 2"})));
          ask(VNM_FILTER);
        },
        [&] { print(); },
        [&] { switchForAWhile("vantile.readonly"); },
        [&] { switchForAWhile("vantile.print.preview"); },
    };

    const int typedId = random.between(1, 4);
    ASSERT_EQ(vnSetCurrentRowCol(letter.id(), typedId, nameColumn), VN_OK);
    std::string steps = "customer " + std::to_string(typedId);
    for (const char* const piece : {"Max", " M", "uster"}) {
      person.type(piece);
      const std::size_t act = random.below(std::size(acts));
      steps += " " + std::to_string(act);
      acts[act]();
    }
    letter.sendMessage(VNM_ACCEPTTEXT);

    for (const int buffer : {VNB_PRIMARY, VNB_FILTERED}) {
      const auto count = letter.sendMessage(buffer == VNB_PRIMARY ? VNM_ROWCOUNT : VNM_FILTEREDCOUNT);
      for (int row = 1; row <= count; row++) {
        double id = 0;
        char name[50] = "";
        vnGetItemDouble(letter.id(), row, 1, &id, buffer, 0);
        vnGetItemString(letter.id(), row, nameColumn, name, sizeof name, buffer, 0);
        const bool isTyped = id == typedId && std::ranges::count(typedTexts, name) > 0;
        ASSERT_TRUE(isTyped || name == (id > 0 ? names[int(id) - 1] : "")) << name << " in row " << id << ": " << steps;
      }
    }
    char* const syntax = vnDescribe(letter.id(), "vantile.syntax");
    const std::string text = syntax;
    vnStgFree(letter.id(), syntax);
    ASSERT_NE(text.find("Dear "), text.npos);
    ASSERT_NE(text.find(", goodbye."), text.npos) << steps << text;
    ASSERT_EQ(text.find("uster"), text.npos) << steps;
  });
}

}  // namespace
}  // namespace richtext::control
