#pragma once
// The style classes of a page. Each distinct look becomes one class, which is named after the page's client object.

#include <map>
#include <string>

#include "vantile/html/element.h"
#include "vantile/html/settings.h"

namespace vn::html {

class Styles {
 public:
  Styles(const VnInstance& vantile, const Settings& settings);

  // Appends the attributes that give an element its class, position and tab index. `isControl` is set for input controls.
  void appendAttributes(std::string& out, const Element& element, bool isControl);

  // Returns the STYLE element with all classes used so far, or nothing for Styling::plain.
  std::string styleBlock() const;

 private:
  // Returns an attribute such as " CLASS=htmlvn2A".
  const std::string& classAttribute(const ElementLook& look);
  std::string positionOf(const Element& element) const;
  std::string classPrefix() const;
  std::string inheritanceRules() const;
  std::string widthRules() const;
  std::string controlRules() const;
  std::string gridRules() const;
  std::string growingRowRules() const;

  const VnInstance& vantile_;
  const Settings& settings_;
  std::map<ElementLook, std::string> classAttributes_;
  std::string rules_;
};

// The color as a style sheet names it. System colors have names only in Internet Explorer.
std::string colorText(Color color, Browser browser);

// A length with its unit, such as "0.250in". The length is in thousandths of an inch, but for a definition in pixels it has no unit.
std::string lengthText(const VnInstance& vantile, int length);

}  // namespace vn::html
