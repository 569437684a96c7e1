// What stands before the text of a document: its fonts, colors and styles, and the information about it.
#include <cstdint>

#include "richtext/formats/rtf/characters.h"
#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

void onAsterisk(ReaderState& reader, int) {
  reader.group.contents.push_back({GroupContent::optionalPart});
  reader.report(Report::optionalBegin);
}

void onProgramVersion(ReaderState& reader, int number) {
  reader.isOfThisEngine = number >= firstEngineVersion;
  reader.report(Report::programVersion, number);
}

WordAction namesCodePage(int codePage) {
  return [codePage](ReaderState& reader, int) { reader.fonts.setCodePage(codePage); };
}

const WordTable documentWords{
    {"*", onAsterisk},
    {"ansicpg", [](ReaderState& reader, int number) { reader.fonts.setCodePage(number); }},
    {"mac", namesCodePage(macintoshCodePage)},
    {"nextfile", doNothing},
    {"pc", namesCodePage(437)},
    {"pca", namesCodePage(850)},
    {"rtf", doNothing},
    {"vern", onProgramVersion},
    {"version", reportsNumber<int>(Report::revision)},
};

// ---- Fonts

void onFontTable(ReaderState& reader, int) {
  reader.collectedText.clear();
  openContent(reader, Destination::fontTable, Report::fontTableBegin, {GroupContent::part, Report::fontTableEnd});
}

void onDefaultFont(ReaderState& reader, int number) {
  reader.fonts.setDefault(number);
  reader.group.chars.font = number;
  reader.report(Report::defaultFont, static_cast<std::uint16_t>(number));
}

WordAction setsFamily(Family family) {
  return [family](ReaderState& reader, int) { reader.fonts.setFamily(family); };
}

const WordTable fontWords{
    {"deff", onDefaultFont},
    {"fcharset", [](ReaderState& reader, int number) { reader.fonts.setCharSet(number); }},
    {"fdecor", setsFamily(decorativeFamily)},
    {"fmodern", setsFamily(modernFamily)},
    {"fnil", setsFamily(unknownFamily)},
    {"fonttbl", onFontTable},
    {"fprq", doNothing},
    {"froman", setsFamily(romanFamily)},
    {"fscript", setsFamily(scriptFamily)},
    {"fswiss", setsFamily(swissFamily)},
    {"ftech", setsFamily(technicalFamily)},
};

// ---- Colors and styles

void onBlue(ReaderState& reader, int blue) {
  const auto& [index, red, green] = reader.color;
  const ColorEntry entry{index, Color((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16)};
  reader.report(Report::color, pack(&entry));
}

const WordTable colorWords{
    {"blue", onBlue},
    {"colortbl", opens(Destination::colorTable, Report::colorTableBegin, {GroupContent::part, Report::colorTableEnd})},
    {"green", [](ReaderState& reader, int number) { reader.color.green = number; }},
    {"red", [](ReaderState& reader, int number) { reader.color.red = number; }},
};

const WordTable styleWords{
    {"s", setsStyle(&StyleEntry::number)},
    {"sbasedon", setsStyle(&StyleEntry::basedOn)},
    {"snext", setsStyle(&StyleEntry::next)},
    {"stylesheet", opens(Destination::styleSheet, Report::styleSheetBegin, {GroupContent::part, Report::styleSheetEnd})},
};

// ---- Information

WordAction collectsText(Report report) {
  return [report](ReaderState& reader, int) { collectContent(reader, Destination::infoText, {GroupContent::information, report}); };
}

WordAction collectsTime(Report report) {
  return [report](ReaderState& reader, int) { collectContent(reader, Destination::nowhere, {GroupContent::time, report}); };
}

WordAction setsTime(int DateTime::*member) {
  return [member](ReaderState& reader, int number) { reader.time.*member = number; };
}

const WordTable informationWords{
    {"author", collectsText(Report::author)},
    {"comment", doNothing},
    {"creatim", collectsTime(Report::created)},
    {"doccomm", collectsText(Report::comment)},
    {"dy", setsTime(&DateTime::day)},
    {"hr", setsTime(&DateTime::hour)},
    {"info", opens(Destination::nowhere, Report::infoBegin, {GroupContent::part, Report::infoEnd})},
    {"keywords", collectsText(Report::keywords)},
    {"min", setsTime(&DateTime::minute)},
    {"mo", setsTime(&DateTime::month)},
    {"operator", collectsText(Report::operatorName)},
    {"printim", collectsTime(Report::printed)},
    {"revtim", collectsTime(Report::saved)},
    {"sec", setsTime(&DateTime::second)},
    {"subject", collectsText(Report::subject)},
    {"title", collectsText(Report::title)},
    {"yr", setsTime(&DateTime::year)},
};

}  // namespace
}  // namespace richtext::rtf
