#pragma once
// Edit masks: "###-##-####", "MM/DD/YYYY". They say what can be typed where, and how a value looks meanwhile.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/dbblock.h"
#include "hostapi/format.h"

namespace vm {

enum class MaskKind { text = 1, number, date, time, dateTime, decimal };
class EditMask {  // immutable
 public:
  static std::optional<EditMask> compile(std::string_view mask, MaskKind);
  std::string show(const DbValue&) const;  // a null value is the empty text

 private:
  struct Place {
    char kind;  // of a text's place: # ! ^ a x; 0: a literal
    std::string literal;
  };
  std::string showText(std::string_view value) const;

  std::vector<Place> places_;            // of a text
  std::optional<DisplayFormat> format_;  // of any other value
};

}  // namespace vm
