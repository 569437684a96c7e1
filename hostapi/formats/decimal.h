#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace vm {

struct Decimal {  // units / 10^scale, at most 18 digits; money uses the full 64 bits
  std::int64_t units = 0;
  std::uint8_t scale = 0;
  static std::optional<Decimal> parse(std::string_view);  // "." only; nothing beyond 18 digits
  std::optional<Decimal> rescaled(int scale) const;       // half away from zero; nothing when it does not fit
  std::string toString() const;                           // every decimal place, "-0.50", "1.250"
  double toDouble() const;
  std::array<std::uint8_t, 16> toBytes() const;  // as exported functions, files and blobs hold it
  static std::optional<Decimal> fromBytes(std::span<const std::uint8_t, 16>);
  friend std::strong_ordering operator<=>(const Decimal&, const Decimal&);
  friend bool operator==(const Decimal&, const Decimal&);  // 1.5 equals 1.50
};

}  // namespace vm
