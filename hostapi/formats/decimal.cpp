#include "hostapi/formats/decimal.h"

#include <charconv>

#include "hostapi/formats/digits.h"

namespace vm {

namespace {

constexpr int mostDigits = 18;

constexpr auto powers = [] {
  std::array<std::int64_t, mostDigits + 1> table{1};
  for (int i = 1; i <= mostDigits; i++) table[i] = table[i - 1] * 10;
  return table;
}();

}  // namespace

std::optional<Decimal> Decimal::parse(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);

  std::int64_t units = 0;
  int digits = 0, scale = 0;
  bool any = false, fraction = false;
  std::size_t place = 0;
  for (; place < text.size(); place++) {
    const char c = text[place];
    if (c == '.' && !fraction) {
      fraction = true;
    } else if (c >= '0' && c <= '9') {
      any = true;
      if (units != 0 || c != '0') digits++;
      if (digits > mostDigits) return std::nullopt;
      units = units * 10 + (c - '0');
      scale += fraction;
    } else {
      break;
    }
  }
  if (!any) return std::nullopt;

  if (place < text.size()) {
    int exponent = 0;
    std::string_view rest = text.substr(place);
    if (rest[0] != 'e' && rest[0] != 'E') return std::nullopt;
    rest.remove_prefix(rest.starts_with("e+") || rest.starts_with("E+") ? 2 : 1);
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), exponent);
    if (error != std::errc{} || end != rest.data() + rest.size() || std::abs(exponent) > 1000) return std::nullopt;
    scale -= exponent;
  }
  while (scale > mostDigits && units % 10 == 0 && units != 0) units /= 10, scale--;
  if (units == 0) scale = std::clamp(scale, 0, mostDigits);
  if (scale > mostDigits || digits - scale > mostDigits) return std::nullopt;
  if (scale < 0) {
    units *= powers[-scale];
    scale = 0;
  }
  return Decimal{negative ? -units : units, static_cast<std::uint8_t>(scale)};
}

std::optional<Decimal> Decimal::rescaled(int wanted) const {
  if (wanted < 0 || wanted > mostDigits) return std::nullopt;
  const auto newScale = static_cast<std::uint8_t>(wanted);
  if (wanted >= scale) {
    std::int64_t more = 0;
    if (__builtin_mul_overflow(units, powers[wanted - scale], &more)) return std::nullopt;
    return Decimal{more, newScale};
  }
  if (scale - wanted > mostDigits) return Decimal{0, newScale};
  const std::int64_t divisor = powers[scale - wanted], rest = units % divisor;
  const bool up = std::abs(rest) >= divisor - std::abs(rest);
  return Decimal{units / divisor + (up ? (units < 0 ? -1 : 1) : 0), newScale};
}

std::string Decimal::toString() const {
  const Digits digits(*this);
  std::string result;
  if (digits.negative) result += '-';
  const int whole = digits.isZero() ? 0 : digits.pointPosition;
  for (int place = std::min(whole - 1, 0); place < whole + scale; place++) {
    if (place == whole) result += '.';
    result += digits.digitAt(place);
  }
  return result;
}

double Decimal::toDouble() const {
  constexpr std::int64_t exact = std::int64_t{1} << 53;
  if (scale <= 15 && std::abs(units / 2) < exact / 2) return static_cast<double>(units) / static_cast<double>(powers[scale]);
  double value = 0;
  const std::string written = toString();
  std::from_chars(written.data(), written.data() + written.size(), value);
  return value;
}

// u16 sign (1 negative), u16 scale, u64 magnitude, four unused bytes; little-endian
std::array<std::uint8_t, 16> Decimal::toBytes() const {
  std::array<std::uint8_t, 16> bytes{};
  bytes[0] = units < 0;
  bytes[2] = scale;
  const auto magnitude = units < 0 ? 0 - static_cast<std::uint64_t>(units) : static_cast<std::uint64_t>(units);
  for (int i = 0; i < 8; i++) bytes[4 + i] = static_cast<std::uint8_t>(magnitude >> (8 * i));
  return bytes;
}

std::optional<Decimal> Decimal::fromBytes(std::span<const std::uint8_t, 16> bytes) {
  std::uint64_t magnitude = 0;
  for (int i = 0; i < 8; i++) magnitude |= static_cast<std::uint64_t>(bytes[4 + i]) << (8 * i);
  const std::uint64_t negative = bytes[0];
  const bool fits = bytes[0] <= 1 && bytes[1] == 0 && bytes[2] <= mostDigits && bytes[3] == 0 &&
                    magnitude <= static_cast<std::uint64_t>(std::numeric_limits<std::int64_t>::max()) + negative;
  if (!fits) return std::nullopt;
  return Decimal{static_cast<std::int64_t>(negative ? 0 - magnitude : magnitude), bytes[2]};
}

std::strong_ordering operator<=>(const Decimal& a, const Decimal& b) {
  if (a.scale == b.scale) return a.units <=> b.units;
  const int scale = std::max(a.scale, b.scale);
  using Wide = __int128;  // 64 bits and 18 digits more
  const auto widened = [scale](const Decimal& value) {
    return static_cast<Wide>(value.units) * powers[std::min(scale - value.scale, mostDigits)];
  };
  const Wide left = widened(a), right = widened(b);
  return left < right ? std::strong_ordering::less : left > right ? std::strong_ordering::greater : std::strong_ordering::equal;
}

bool operator==(const Decimal& a, const Decimal& b) { return (a <=> b) == 0; }

}  // namespace vm
