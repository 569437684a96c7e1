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
    {"abs", 138, [](double x) -> double { return std::fabs(x); }},
    {"acos", 275, [](double x) -> double { return std::acos(x); }},
    {"asc", 92, [](Text text) -> double { return text.empty() ? 0 : static_cast<unsigned char>(text[0]); }},
    {"asin", 274, [](double x) -> double { return std::asin(x); }},
    {"atan", 273, [](double x) -> double { return std::atan(x); }},
    {"ceiling", 108, [](double x) -> double { return std::ceil(x); }},
    {"cos", 109, [](double x) -> double { return std::cos(x); }},
    {"exp", 110, [](double x) -> double { return std::exp(x); }},
    {"fact", 111, [](double x) -> double { return factorial(x); }},
    {"int", 112, [](double x) -> double { return std::floor(x); }},
    {"integer", 165, [](Text text) -> double { return longNumber(text, -32768, 32767); }},
    {"lastpos", 272, [](Text text, Text searched, std::optional<double> limit) -> double { return lastPosition(text, searched, limit); }},
    {"len", 97, [](Text text) -> double { return double(text.size()); }},
    {"log", 113, [](double x) -> double { return std::log(x); }},
    {"logten", 114, [](double x) -> double { return std::log10(x); }},
    {"long", 163, [](Text text) -> double { return longNumber(text, -2147483648.0, 2147483647.0); }},
    {"mod", 115, [](double a, double b) -> double { return std::fmod(a, b); }},
    {"number", 142, [](Text text) -> double { return anyNumber(text); }},
    {"pi", 116, [](double x) -> double { return x * 3.141592653589793; }},
    {"pos", 101, [](Text text, Text searched, std::optional<double> start) -> double { return firstPosition(text, searched, start); }},
    {"rand", 117, [](double most) -> double { return randomUpTo(most); }},
    {"real", 164, [](Text text) -> double { return parseUserNumber(text).value_or(0); }},
    {"rgb", 269, [](double r, double g, double b) -> double { return colorPart(r) + 256 * colorPart(g) + 65536 * colorPart(b); }},
    {"round", 118, [](double x, double places) -> double { return roundTo(x, places); }},
    {"sign", 119, [](double x) -> double { return (x > 0) - (x < 0); }},
    {"sin", 120, [](double x) -> double { return std::sin(x); }},
    {"sqrt", 121, [](double x) -> double { return x < 0 ? nullNumber : std::sqrt(x); }},
    {"tan", 122, [](double x) -> double { return std::tan(x); }},
    {"truncate", 123, [](double x, double places) -> double { return truncateTo(x, places); }},
};

}  // namespace

const OperationTable numberFunctions = numberTable;

}  // namespace vn
