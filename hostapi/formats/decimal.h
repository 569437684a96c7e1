#pragma once
// Exact decimal numbers, as decimal and money columns hold them. There is no arithmetic here: expressions calculate with doubles.

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace vm {

// The value is units / 10^scale. Parsing allows 18 digits, but money values from a database may use all 64 bits.
struct Decimal {
  static constexpr int maxDigits = 18;

  std::int64_t units = 0;
  std::uint8_t scale = 0;

  // Parses a literal with a decimal point and an optional exponent. Returns nullopt if it is malformed or needs more than maxDigits digits.
  static std::optional<Decimal> parse(std::string_view text);

  // Returns the number with another scale, rounding halves away from zero, or nullopt if it does not fit.
  std::optional<Decimal> rescaled(int newScale) const;

  // Writes a decimal point and exactly `scale` places: "-0.50", "1.250".
  std::string toString() const;
  double toDouble() const;

  // The absolute value of `units`, which is exact even for the smallest one.
  std::uint64_t magnitude() const { return units < 0 ? 0 - static_cast<std::uint64_t>(units) : static_cast<std::uint64_t>(units); }

  // Convert to and from the layout that exported functions, files and blobs use. fromBytes() returns nullopt for invalid bytes.
  std::array<std::uint8_t, 16> toBytes() const;
  static std::optional<Decimal> fromBytes(std::span<const std::uint8_t, 16> bytes);

  // Numbers are compared by value, so 1.5 equals 1.50.
  friend std::strong_ordering operator<=>(const Decimal& a, const Decimal& b);
  friend bool operator==(const Decimal& a, const Decimal& b);
};

}  // namespace vm
