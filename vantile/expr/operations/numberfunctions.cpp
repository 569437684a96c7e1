#include <charconv>
#include <cstdlib>

#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

double factorial(double x) {
  if (x < 1 || x >= 171 || x != std::floor(x)) return nullNumber;
  long double product = 1;
  for (int i = 2; i <= int(x); i++) product *= i;
  return double(product);
}
double randomUpTo(double most) { return most > 0 ? std::ceil(std::rand() % 32768 / 32768.0 * most) : nullNumber; }

// Halves go away from zero, and so does a value that is a half but for its last bits: 2.675 gives 2.68.
double roundTo(double x, double places) {
  const double power = std::pow(10, places);
  const double sign = x < 0 ? -1 : 1;
  int exponent = 0;
  const double mantissa = std::frexp(std::fabs(x * power) + 0.5, &exponent);
  return sign * std::floor(std::ldexp(mantissa + 1e-16, exponent)) / power;
}
double truncateTo(double x, double places) {
  const double power = std::pow(10, places), scaled = x * power;
  return (scaled >= 0 ? std::floor(scaled + 5e-15) : std::ceil(scaled - 5e-15)) / power;
}
double colorPart(double x) { return double(std::llround(std::fmod(std::trunc(x), 4294967296.0)) & 255); }

// The number at the beginning of a text, 0 when there is none.
double leadingNumber(Text text) {
  const auto first = text.find_first_not_of(" \t\r\n+");
  double value = 0;
  if (first != Text::npos && (std::isdigit(static_cast<unsigned char>(text[first])) || text[first] == '-' || text[first] == '.')) {
    std::from_chars(text.data() + first, text.data() + text.size(), value);
  }
  return std::isfinite(value) ? value : 0;
}
double anyNumber(Text text) {
  const auto whole = parseUserNumber(text);
  return whole ? *whole : leadingNumber(text);
}
double longNumber(Text text, double low, double high) {
  const auto plain = normalizeUserNumber(text);
  if (!plain) return 0;
  if (plain->find_first_of(".eE") != std::string::npos) return nullNumber;
  const double value = leadingNumber(*plain);
  return value < low || value > high ? 0 : value;
}

double firstPosition(Text text, Text searched, std::optional<double> start) {
  const double from = start ? std::min(std::trunc(*start), 32767.0) : 1;
  const std::size_t skipped = mbcs::charsToBytes(text, from > 1 ? std::size_t(from) - 1 : 0);
  if (searched.empty() || skipped >= text.size()) return 0;
  const std::size_t found = mbcs::find(text, searched, skipped);
  return found == Text::npos ? 0 : double(mbcs::charCount(text.substr(0, found)) + 1);
}
double lastPosition(Text text, Text searched, std::optional<double> limit) {
  if (limit) text = text.substr(0, *limit >= 1 ? mbcs::charsToBytes(text, std::size_t(std::min(*limit, 32767.0))) : 0);
  if (searched.empty()) return 0;
  std::size_t last = Text::npos;
  for (std::size_t at = 0; at < text.size() && (at = mbcs::find(text, searched, at)) != Text::npos; at += mbcs::charSize(text, at))
    last = at;
  return last == Text::npos ? 0 : double(mbcs::charCount(text.substr(0, last)) + 1);
}

constexpr OperationRow numberTable[] = {
    {"abs", OpCode::abs, [](double x) -> double { return std::fabs(x); }},
    {"acos", OpCode::acos, [](double x) -> double { return std::acos(x); }},
    {"asc", OpCode::asc, [](Text text) -> double { return text.empty() ? 0 : static_cast<unsigned char>(text[0]); }},
    {"asin", OpCode::asin, [](double x) -> double { return std::asin(x); }},
    {"atan", OpCode::atan, [](double x) -> double { return std::atan(x); }},
    {"ceiling", OpCode::ceiling, [](double x) -> double { return std::ceil(x); }},
    {"cos", OpCode::cos, [](double x) -> double { return std::cos(x); }},
    {"exp", OpCode::exp, [](double x) -> double { return std::exp(x); }},
    {"fact", OpCode::fact, [](double x) -> double { return factorial(x); }},
    {"int", OpCode::floor, [](double x) -> double { return std::floor(x); }},
    {"integer", OpCode::integerFromText, [](Text text) -> double { return longNumber(text, -32768, 32767); }},
    {"lastpos", OpCode::lastPos,
     [](Text text, Text searched, std::optional<double> limit) -> double { return lastPosition(text, searched, limit); }},
    {"len", OpCode::len, [](Text text) -> double { return double(text.size()); }},
    {"log", OpCode::log, [](double x) -> double { return std::log(x); }},
    {"logten", OpCode::logTen, [](double x) -> double { return std::log10(x); }},
    {"long", OpCode::longFromText, [](Text text) -> double { return longNumber(text, -2147483648.0, 2147483647.0); }},
    {"mod", OpCode::mod, [](double a, double b) -> double { return std::fmod(a, b); }},
    {"number", OpCode::numberFromText, [](Text text) -> double { return anyNumber(text); }},
    {"pi", OpCode::pi, [](double x) -> double { return x * 3.141592653589793; }},
    {"pos", OpCode::pos,
     [](Text text, Text searched, std::optional<double> start) -> double { return firstPosition(text, searched, start); }},
    {"rand", OpCode::rand, [](double most) -> double { return randomUpTo(most); }},
    {"real", OpCode::realFromText, [](Text text) -> double { return parseUserNumber(text).value_or(0); }},
    {"rgb", OpCode::rgb, [](double r, double g, double b) -> double { return colorPart(r) + 256 * colorPart(g) + 65536 * colorPart(b); }},
    {"round", OpCode::round, [](double x, double places) -> double { return roundTo(x, places); }},
    {"sign", OpCode::sign, [](double x) -> double { return (x > 0) - (x < 0); }},
    {"sin", OpCode::sin, [](double x) -> double { return std::sin(x); }},
    {"sqrt", OpCode::sqrt, [](double x) -> double { return x < 0 ? nullNumber : std::sqrt(x); }},
    {"tan", OpCode::tan, [](double x) -> double { return std::tan(x); }},
    {"truncate", OpCode::truncate, [](double x, double places) -> double { return truncateTo(x, places); }},
};

}  // namespace

const OperationTable numberFunctions = numberTable;

}  // namespace vn
