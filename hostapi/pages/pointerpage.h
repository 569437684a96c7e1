#pragma once
// The page of a property sheet on which the user chooses the shape of the mouse pointer, or types its name.

#include <functional>
#include <string>
#include <string_view>

#include "hostapi/pages/sheetpage.h"

namespace vm {

// Turns the name of an enumerated value into the form that the user sees: "ARROW!" becomes "Arrow!". Any other text stays as it is.
std::string nameToLabel(std::string_view name);

class PointerPage : public SheetPage {
 public:
  // This is called only if the user has changed the page.
  using Apply = std::function<void(const std::string& name)>;

  PointerPage(std::string name, Apply apply);
  void update() override;

 private:
  void fill() override;
  bool read() override;
  void command(int id, int code) override;
  void selectTypedName() const;

  std::string name_;
  Apply apply_;
};

}  // namespace vm
