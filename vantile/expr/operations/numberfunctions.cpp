// The functions that return a number: mathematics, conversions from text, and positions in texts.

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <numbers>
#include <optional>
#include <string>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

// POS and LASTPOS treat larger position arguments as this one.
constexpr double maxSearchPosition = INT16_MAX;

double factorial(double n) {
  constexpr int largestThatFitsDouble = 170;
  if (n < 1 || n > largestThatFitsDouble || n != std::floor(n)) return nullNumber;

  long double product = 1;
  for (int factor = 2; factor <= int(n); factor++) product *= factor;
  return double(product);
}

// The result is a whole number from 1 to `limit`, or very rarely 0.
double randomUpTo(double limit) {
  constexpr int steps = 32768;
  return limit > 0 ? std::ceil(double(std::rand() % steps) / steps * limit) : nullNumber;
}

// Only the low eight bits of each component count.
double rgbColor(double red, double green, double blue) {
  const auto lowByte = [](double component) { return std::llround(std::fmod(std::trunc(component), 256)) & 0xFF; };
  return double(lowByte(red) | lowByte(green) << 8 | lowByte(blue) << 16);
}

// LONG and INTEGER return null for a number with a fraction or an exponent, but 0 for one out of range and for any other text.
double parseWholeNumber(Text text, double min, double max) {
  const auto literal = toNumberLiteral(UserText(text));
  if (!literal) return 0;
  if (literal->find_first_of(".eE") != std::string::npos) return nullNumber;

  const double value = parseLeadingNumber(ProgramText(*literal));
  return value < min || value > max ? 0 : value;
}

// Converts a byte offset to a character position from 1, and npos to 0.
double characterPosition(Text text, std::size_t offset) {
  return offset == Text::npos ? 0 : double(mbcs::charCount(text.substr(0, offset)) + 1);
}

double firstPosition(Text text, Text searched, std::optional<double> start) {
  const double first = std::min(start.value_or(1), maxSearchPosition);
  const std::size_t offset = mbcs::charsToBytes(text, first > 1 ? std::size_t(first) - 1 : 0);
  if (searched.empty() || offset >= text.size()) return 0;
  return characterPosition(text, mbcs::find(text, searched, offset));
}

// Only occurrences that lie wholly within the first `limit` characters count.
double lastPosition(Text text, Text searched, std::optional<double> limit) {
  if (searched.empty()) return 0;
  if (limit) text = text.substr(0, *limit >= 1 ? mbcs::charsToBytes(text, std::size_t(std::min(*limit, maxSearchPosition))) : 0);

  std::size_t last = Text::npos;
  std::size_t found = mbcs::find(text, searched, 0);
  while (found != Text::npos) {
    last = found;
    const std::size_t next = found + mbcs::charSize(text, found);
    found = next < text.size() ? mbcs::find(text, searched, next) : Text::npos;
  }
  return characterPosition(text, last);
}

constexpr OperationRow numberTable[] = {
    {"abs", OpCode::abs, [](double x) -> double { return std::fabs(x); }},
    {"acos", OpCode::acos, [](double x) -> double { return std::acos(x); }},
    {"asc", OpCode::asc, [](Text text) -> double { return text.empty() ? 0 : static_cast<unsigned char>(text[0]); }},
    {"asin", OpCode::asin, [](double x) -> double { return std::asin(x); }},
    {"atan", OpCode::atan, [](double x) -> double { return std::atan(x); }},
    {"ceiling", OpCode::ceiling, [](double x) -> double { return std::ceil(roundTo15Digits(x)); }},
    {"cos", OpCode::cos, [](double x) -> double { return std::cos(x); }},
    {"exp", OpCode::exp, [](double x) -> double { return std::exp(x); }},
    {"fact", OpCode::fact, [](double x) -> double { return factorial(x); }},
    {"int", OpCode::floor, [](double x) -> double { return std::floor(roundTo15Digits(x)); }},
    {"integer", OpCode::integerFromText, [](Text text) -> double { return parseWholeNumber(text, INT16_MIN, INT16_MAX); }},
    {"lastpos", OpCode::lastPos,
     [](Text text, Text searched, std::optional<double> limit) -> double { return lastPosition(text, searched, limit); }},
    {"len", OpCode::len, [](Text text) -> double { return double(text.size()); }},
    {"log", OpCode::log, [](double x) -> double { return std::log(x); }},
    {"logten", OpCode::logTen, [](double x) -> double { return std::log10(x); }},
    {"long", OpCode::longFromText, [](Text text) -> double { return parseWholeNumber(text, INT32_MIN, INT32_MAX); }},
    {"mod", OpCode::mod, [](double a, double b) -> double { return remainderOf(a, b); }},
    {"number", OpCode::numberFromText, [](Text text) -> double { return parseLeadingNumber(UserText(text)); }},
    {"pi", OpCode::pi, [](double x) -> double { return x * std::numbers::pi; }},
    {"pos", OpCode::pos,
     [](Text text, Text searched, std::optional<double> start) -> double { return firstPosition(text, searched, start); }},
    {"rand", OpCode::rand, Reads::other, [](double limit) -> double { return randomUpTo(limit); }},
    {"real", OpCode::realFromText, [](Text text) -> double { return parseNumber(UserText(text)).value_or(0); }},
    {"rgb", OpCode::rgb, [](double r, double g, double b) -> double { return rgbColor(r, g, b); }},
    {"round", OpCode::round, [](double x, double places) -> double { return roundToPlaces(x, places); }},
    {"sign", OpCode::sign, [](double x) -> double { return (x > 0) - (x < 0); }},
    {"sin", OpCode::sin, [](double x) -> double { return std::sin(x); }},
    {"sqrt", OpCode::sqrt, [](double x) -> double { return x < 0 ? nullNumber : std::sqrt(x); }},
    {"tan", OpCode::tan, [](double x) -> double { return std::tan(x); }},
    {"truncate", OpCode::truncate, [](double x, double places) -> double { return truncateToPlaces(x, places); }},
};

}  // namespace

const OperationTable numberFunctions = numberTable;

}  // namespace vn
