#pragma once
// What has to be recalculated after a Vantile has changed. Every property declares the effects of setting it. A list of modify statements
// collects them, and the window brings itself up to date once, after the last statement.

namespace vn {

// A set of flags, combined with |.
enum class Effects : unsigned {
  none = 0,

  // The window has to be repainted. Every change implies this. A property that declares only this effect, such as a color, decides how
  // something looks but neither where it is nor what it says. Groups and row heights then remain valid.
  paint = 1 << 0,

  // Objects may have moved or changed their size, so row heights and page breaks may differ.
  layout = 1 << 1,

  // A band was added or has another height.
  bands = 1 << 2,

  // The zoom, the printer or the paper has changed, and with it every length in pixels.
  device = 1 << 3,

  // An object was created, destroyed or renamed, or the tab order has changed.
  names = 1 << 4,

  // The edit style or the code table of a column has changed.
  editWindows = 1 << 5,

  // The labels of the label style have to be arranged again.
  labels = 1 << 6,

  // The crosstab has to be computed again.
  crosstab = 1 << 7,
};

constexpr Effects operator|(Effects a, Effects b) { return Effects(unsigned(a) | unsigned(b)); }
constexpr Effects& operator|=(Effects& a, Effects b) { return a = a | b; }

// Returns whether `effects` contains at least one of `wanted`.
constexpr bool hasAny(Effects effects, Effects wanted) { return (unsigned(effects) & unsigned(wanted)) != 0; }

}  // namespace vn
