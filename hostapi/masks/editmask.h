#pragma once
// Edit masks: "###-##-####", "MM/DD/YYYY". They say what can be typed where, and how a value looks meanwhile.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/displayformat.h"

namespace vm {

enum class MaskKind { text = 1, number, date, time, dateTime, decimal };
struct MaskPiece {
  std::string text;  // of places: their mask characters in lower case, "mm"; else one character that only stands there
  bool isPlaceholder;
};
std::vector<MaskPiece> splitMask(std::string_view mask, MaskKind);

class EditMask {  // immutable
 public:
  static std::optional<EditMask> compile(std::string_view mask, MaskKind);
  std::string format(const DbValue&) const;  // a null value is the empty text

 private:
  std::string formatText(std::string_view value) const;

  std::vector<MaskPiece> pieces_;
  std::optional<DisplayFormat> format_;  // of any other value
};

}  // namespace vm
