#pragma once
// Factors for converting between pixels and physical lengths.

namespace platform {

constexpr int pointsPerInch = 72;
constexpr int tenthsOfMillimetrePerInch = 254;

// Dashes and patterns are defined in pixels at this resolution, and grow in proportion on finer devices.
constexpr int referenceDpi = 96;

}  // namespace platform
