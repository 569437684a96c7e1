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
struct MaskPiece {
  std::string text;  // of places: their mask characters in lower case, "mm"; else one character that only stands there
  bool isPlace;
};
std::vector<MaskPiece> maskPieces(std::string_view mask, MaskKind);

class EditMask {  // immutable
 public:
  static std::optional<EditMask> compile(std::string_view mask, MaskKind);
  std::string show(const DbValue&) const;  // a null value is the empty text

 private:
  std::string showText(std::string_view value) const;

  std::vector<MaskPiece> pieces_;
  std::optional<DisplayFormat> format_;  // of any other value
};

}  // namespace vm
