#pragma once
// What expressions need to know about the window or the printed page. The window and the print job implement LayoutInfo; a Vantile that
// has no window is evaluated with NoWindowInfo.

#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"

namespace vn {

struct VnInstance;

// Rows are those of the primary buffer and count from 0. Columns and pages count from 1.
class LayoutInfo {
 public:
  virtual ~LayoutInfo() = default;

  // The page that holds `row`, and the number of pages. `row` may lie outside the buffer.
  virtual double page(long row) const = 0;
  virtual double pageCount(long row) const = 0;

  // The same for the sheets that lie side by side when a page is wider than the paper.
  virtual double pageAcross() const = 0;
  virtual double pageCountAcross() const = 0;

  // The height of an existing row in the units of the definition, or the null number if rows are not laid out.
  virtual double rowHeight(long row) const = 0;

  // The row of the current cell, or -1 if there is none.
  virtual long currentRow() const = 0;

  virtual bool isSelected(long row) const = 0;

  // The current date and time. A print job returns the time at which it started, so that all its pages agree.
  virtual VnDateTime now() const = 0;

  // The text that is being accepted, else the text in the edit window, or nullopt if no cell is being edited.
  virtual std::optional<std::string> editText() const = 0;

  // The result of a describe request, or nullopt if requests cannot be served.
  virtual std::optional<std::string> describe(std::string_view request) const = 0;
};

// Without a window everything is on one page, no row is current or selected, and nothing is edited.
class NoWindowInfo : public LayoutInfo {
 public:
  double page(long) const override { return 1; }
  double pageCount(long) const override { return 1; }
  double pageAcross() const override { return 1; }
  double pageCountAcross() const override { return 1; }
  double rowHeight(long) const override;
  long currentRow() const override { return -1; }
  bool isSelected(long) const override { return false; }
  VnDateTime now() const override;
  std::optional<std::string> editText() const override { return std::nullopt; }
  std::optional<std::string> describe(std::string_view) const override { return std::nullopt; }
};

// Returns the LayoutInfo that the window has put into the Vantile's state, or a NoWindowInfo if there is none.
const LayoutInfo& layoutInfoOf(const VnInstance& vantile);

}  // namespace vn
