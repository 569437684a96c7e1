#include "vantile/html/script/compiledformats.h"

#include <algorithm>
#include <climits>
#include <iterator>
#include <string_view>

#include "vantile/html/escape.h"

namespace vn::html {

namespace {

using vm::DisplayFormat;
using PieceKind = DisplayFormat::PieceKind;

// The parts of dates are named after the members of the client's date objects.
struct PartName {
  PieceKind kind;
  std::string_view name;
};
constexpr PartName partNames[] = {
    {PieceKind::general, "general"},     {PieceKind::integerPart, "integer"},
    {PieceKind::digitGroup, "group"},    {PieceKind::decimalPoint, "point"},
    {PieceKind::fraction, "fraction"},   {PieceKind::exponent, "exponent"},
    {PieceKind::character, "character"}, {PieceKind::day, "day"},
    {PieceKind::month, "month"},         {PieceKind::year, "year"},
    {PieceKind::hour, "hour"},           {PieceKind::minute, "min"},
    {PieceKind::second, "sec"},          {PieceKind::subsecond, "msec"},
    {PieceKind::amPm, "amPm"},
};

// Writes an object of the script. Members that have the value of an absent one are left out.
class ScriptObject {
 public:
  void add(std::string_view name, std::string_view value) {
    text_ += (text_.empty() ? "" : ",") + std::string(name) + ":" + std::string(value);
  }
  void addText(std::string_view name, std::string_view value) { add(name, scriptLiteral(value)); }
  void addNumber(std::string_view name, int value) { add(name, value == INT_MAX ? "Infinity" : std::to_string(value)); }
  void addFlag(std::string_view name, bool value) {
    if (value) add(name, "true");
  }
  std::string text() const { return "{" + text_ + "}"; }

 private:
  std::string text_;
};

std::string pieceScript(const DisplayFormat::Piece& piece) {
  ScriptObject object;
  const auto* const part = std::ranges::find(partNames, piece.kind, &PartName::kind);
  if (part == std::end(partNames)) {
    object.addText("text", piece.text);
    return object.text();
  }
  object.addText("part", part->name);
  object.addNumber("width", piece.width);
  if (piece.maxDigits > 0) object.addNumber("maxDigits", piece.maxDigits);
  if (!piece.text.empty()) object.addText("text", piece.text);
  object.addFlag("showsPlus", piece.showsPlus);
  return object.text();
}

std::string digitMarksScript(const DisplayFormat::Section& section) {
  std::string marks;
  for (const DisplayFormat::DigitMark& mark : section.digitMarks) {
    ScriptObject object;
    object.addNumber("digitsBehind", mark.digitsBehind);
    object.addText("text", mark.text);
    marks += (marks.empty() ? "" : ",") + object.text();
  }
  return "[" + marks + "]";
}

std::string sectionScript(const DisplayFormat::Section& section) {
  std::string pieces;
  for (const DisplayFormat::Piece& piece : section.pieces) pieces += (pieces.empty() ? "" : ",") + pieceScript(piece);

  ScriptObject object;
  object.add("pieces", "[" + pieces + "]");
  object.addNumber("decimals", section.decimals);
  object.addNumber("mantissaDigits", section.mantissaDigits);
  object.addFlag("isGeneral", section.isGeneral);
  object.addFlag("isPercentage", section.isPercentage);
  if (!section.digitMarks.empty()) object.add("digitMarks", digitMarksScript(section));
  object.addFlag("groupsThousands", section.groupsThousands);
  object.addFlag("hasAmPm", section.hasAmPm);
  return object.text();
}

}  // namespace

std::string compiledFormatScript(const DisplayFormat& format) {
  std::string sections;
  for (const DisplayFormat::Section& section : format.sections()) sections += (sections.empty() ? "" : ",") + sectionScript(section);
  return "[" + sections + "]";
}

}  // namespace vn::html
