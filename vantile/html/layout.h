#pragma once
// What the layouts of a web page have in common. A layout says what a band becomes: rows of a table, or an element with a position.

#include <string>
#include <vector>

#include "vantile/expr/evaluation.h"
#include "vantile/html/element.h"
#include "vantile/html/pagewriter.h"
#include "vantile/html/walk.h"

namespace vn::html {

// A filled rectangle. What lies on it has its color.
struct Filling {
  Rect rect;
  Rect preciseRect;
  Color color;
};

// Returns the last filling that contains the place, which is compared with this member, or null.
const Filling* fillingBehind(const std::vector<Filling>& fillings, Rect Filling::*member, const Rect& place);

class PageLayout : public BandWriter {
 public:
  PageLayout(PageWriter& page, Evaluation& evaluation);

  // These write what encloses the whole page, and what encloses the bands within the form.
  virtual void beginPage() {}
  virtual void beginBands() = 0;
  virtual void endBands() = 0;

  // Returns the text of the page. `written` is everything that the Markup holds.
  virtual std::string complete(std::string written) = 0;

  void beginLine(RowRange line) override;
  void beginEdge(long row) override;

 protected:
  // Makes `row` the row for which expressions are evaluated and elements are named.
  void moveTo(long row);

  // The color of a band on the current row, as the definition gives it.
  Color colorOf(const VnBand& band) const;

  // The attributes with which a part of the page makes the current row that of the client object, too, when it is clicked. They are empty
  // if the page has no client object or cannot be edited.
  std::string rowEvents() const;

  // An element with nothing but the background of a band.
  Element backgroundOf(const VnBand& band) const;

  // Returns the filled rectangles that a band has on a line, in the order in which they are painted, measured in pixels of `scale`.
  std::vector<Filling> fillingsOf(const VnBand& band, RowRange line, const Scale& scale);

  PageWriter& page_;
  Evaluation& evaluation_;
  Elements elements_;
};

// The scale in which the elements of a page are measured.
Scale elementScale(const VnInstance& vantile, const Settings& settings);

}  // namespace vn::html
